// stubs/browser.cpp
//
// Stands in for what browser/ still lacks: pages get no pictures, sounds and texts, and no web.
#include "browser/caches.h"
#include "browser/external_url.h"
#include "browser/http/cache.h"
#include "browser/http/cookies.h"
#include "browser/http/server_page.h"
#include "browser/http/url.h"
#include "browser/session_log.h"
#include "browser/word_filter.h"
#include "core/files/file.h"

// Lets the browser run without its services: requests are refused, drawing leaves no mark, and
// lookups find nothing. Texts given for resolving, escaping or trimming pass through unchanged, so
// callers get their own input back. The one call that does real work is cache_ReadFile, which
// reads a file through file_Load.
void wordfilter_Load(const char*) {}

bool web_OpenExternal(const std::string&) { return false; }
void mnu_LaunchPendingURL() {}

const char* strc_Get(std::string_view, std::string_view) { return nullptr; }
void strc_Clear() {}

int sndc_Load(std::string_view) { return 0; }
void sndc_Play(std::string_view, const SndTrigPlayParams&, int) {}
void sndc_Clear() {}

Argb FontColors::Text(int) const { return normal.text; }
// Font 0 for any name, and the measuring calls below answer with an empty size.
int fontc_Find(std::string_view) { return 0; }
GSize fontc_Measure(int, std::string_view, PageScale, uint32_t) { return {}; }
GSize fontc_CharSize(int, char) { return {}; }
void fontc_Draw(int, std::string_view, GPoint, Argb, PageScale, uint32_t) {}
// Gives back the point where the line began, so text placed by the result starts at the same spot.
GPoint fontc_DrawLine(int, std::string_view, Argb, PageScale, const FontLine& line) { return line.at; }
void fontc_DrawWrapped(int, std::string_view, Argb, PageScale, const FontBox&) {}
FontLineCount fontc_CountLines(int, std::string_view, GSize, PageScale) { return {}; }
void fontc_Release() {}
void fontc_Clear() {}

void imgc_Init() {}
int imgc_Load(std::string_view, const ImageOptions&) { return 0; }
GSize imgc_Size(int) { return {}; }
void imgc_Draw(int, const gfx::Rect&, PageScale, int, Argb) {}
bool imgc_Select(int, uint32_t) { return false; }
int imgc_Compose(std::string_view, int, int, uint32_t, int) { return 0; }
int imgc_FromPixels(std::string_view, std::span<const Argb>, GSize, const ImageOptions&) { return 0; }
bool imgc_CopyRegion(int, int, GPoint, GSize) { return false; }
void imgc_Release() {}
void imgc_Clear() {}

// The waiter is dropped without being called, so false is the only answer the caller gets.
bool cache_Get(std::string_view, std::string_view, const CacheOptions&, CacheWaiter) { return false; }
bool cache_Post(std::string_view, std::string_view, std::string_view, CacheWaiter) { return false; }
void cache_Forget(std::string_view, std::string_view) {}
void cache_Poll() {}
void cache_Open() {}
void cache_Close() {}

std::optional<std::string> cache_ReadFile(std::string_view name) {
    const MemBytes bytes = file_Load(name);
    if (!bytes) return std::nullopt;
    // Copied into a string, because the loaded bytes are held by a local that ends with this
    // function.
    return std::string(AsText({bytes.data(), bytes.size()}));
}

void cookie_Clear() {}
void cookie_Set(std::string_view, std::string_view, std::string_view) {}
std::optional<std::string> cookie_Get(std::string_view) { return std::nullopt; }
std::vector<NamedValue> cookie_Match(std::string_view) { return {}; }
// Empty, since cookie_Set keeps nothing.
std::vector<uint8_t> cookie_Save(bool) { return {}; }
void cookie_Load(ByteSpan) {}

PageData page_Read(std::string_view) { return {}; }

bool UrlParts::IsWeb() const { return false; }
// The address is dropped, so the parts are empty and IsWeb is false for them.
UrlParts url_Split(std::string_view) { return {}; }
// The first argument plays no part: the reference comes back as it was given, even when it is only
// a piece of an address.
std::string url_Resolve(std::string_view, std::string_view reference) { return std::string(reference); }
std::string url_Escape(std::string_view text) { return std::string(text); }
std::string url_Unescape(std::string_view text) { return std::string(text); }

// npos even when the two texts are the same.
size_t web_FindNoCase(std::string_view, std::string_view) { return std::string_view::npos; }
std::string_view web_Trim(std::string_view text, std::string_view) { return text; }
bool web_WildMatch(std::string_view, std::string_view) { return false; }

void mlog_Start() {}
void mlog_Close() {}
void mlog_Write(std::string_view) {}
void mlog_WriteStamped(std::string_view) {}
void mlog_Dump(ByteSpan) {}

// browser/http/cookies.cpp
//
// The cookie file: the mark "2OOC", then for each cookie its key, its five texts with their lengths, and whether it is
// for secure connections only. The texts are scrambled under this machine's identity.
#include "browser/http/cookies.h"

#include <algorithm>
#include <array>

#include "browser/http/machine_id.h"
#include "browser/http/url.h"
#include "browser/session_log.h"
#include "core/files/scramble.h"
#include "core/text/strings.h"
#include "tarn/tarn_system.h"

namespace {

constexpr uint32_t kMark = 0x434F4F32;  // "2OOC"
constexpr std::string_view kPersistent = "PERSISTENT";
constexpr std::string_view kLogins[] = {"PERSISTENTEXPRESSLOGINDATA", "PERSISTENTREMEMBERLOGINDATA"};
constexpr size_t kLongestExpiry = 29;

// Of a domain's own, as web browsers have it. Those that go with every request have many times what a service keeps.
constexpr size_t kLongestCookie = 4096, kMostInAll = 2000;
constexpr ptrdiff_t kMostOfADomain = 50, kMostForAll = 1000;

constexpr uint32_t kServerKey = 0;  // of every cookie that a server sets; others come only from older files

struct StoredCookie : Cookie {
    uint32_t key = kServerKey;
};

std::vector<StoredCookie> g_cookies;

bool IsLogin(std::string_view name) {
    return std::ranges::any_of(kLogins, [&](std::string_view login) { return str_EqualNoCase(login, name); });
}

std::array<std::string Cookie::*, 5> StoredTexts() {
    return {&Cookie::name, &Cookie::value, &Cookie::expires, &Cookie::path, &Cookie::domain};
}

// Those that go with every request share one place.
std::string_view HomeOf(const Cookie& cookie) {
    return cookie_IsPersistent(cookie.name) ? cookie.domain : std::string_view();
}

bool SameHome(const Cookie& stored, const Cookie& fresh) { return str_EqualNoCase(HomeOf(stored), HomeOf(fresh)); }

bool SamePath(const Cookie& stored, const Cookie& fresh) {
    const auto whole = [](const Cookie& cookie) { return cookie.path.empty() ? "/" : std::string_view(cookie.path); };
    return str_EqualNoCase(whole(stored), whole(fresh));
}

// The oldest of a home makes room for its newest.
void Add(Cookie cookie) {
    const auto is_neighbour = [&](const StoredCookie& stored) { return SameHome(stored, cookie); };
    const ptrdiff_t most = cookie_IsPersistent(cookie.name) ? kMostOfADomain : kMostForAll;
    if (std::ranges::count_if(g_cookies, is_neighbour) >= most)
        g_cookies.erase(std::ranges::find_if(g_cookies, is_neighbour));
    if (g_cookies.size() < kMostInAll) g_cookies.push_back({std::move(cookie)});
}

std::string_view TakeUntil(std::string_view& text, std::string_view stops) {
    const std::string_view taken = text.substr(0, text.find_first_of(stops));
    text.remove_prefix(taken.size());
    return taken;
}

bool IsFor(const Cookie& cookie, std::string_view host) {
    return !cookie_IsPersistent(cookie.name) ||
           (!cookie.domain.empty() && str_EqualNoCase(cookie.domain, tarn_HostDomain(host)));
}

void AppendNumber(std::vector<uint8_t>& file, uint32_t number) {
    for (int shift = 0; shift < 32; shift += 8) file.push_back(static_cast<uint8_t>(number >> shift));
}

void AppendText(std::vector<uint8_t>& file, std::string_view text, std::string_view key) {
    AppendNumber(file, static_cast<uint32_t>(text.size()));
    const size_t start = file.size();
    file.insert(file.end(), text.begin(), text.end());
    scramble_Encode(std::span(file).subspan(start), key);
}

std::string ReadText(ByteReader& in, std::string_view key) {
    const ByteSpan scrambled = in.Take(in.U32());
    std::vector<uint8_t> text(scrambled.begin(), scrambled.end());
    scramble_Decode(text, key);
    return std::string(AsText(text));
}

}  // namespace

bool cookie_IsPersistent(std::string_view name) { return str_PrefixNoCase(name, kPersistent).has_value(); }

std::optional<Cookie> http_ParseCookie(std::string_view line) {
    line = line.substr(0, line.find_first_of("\r\n"));
    Cookie cookie;
    cookie.name = TakeUntil(line, "=");
    if (line.empty()) return std::nullopt;
    line.remove_prefix(1);
    cookie.value = TakeUntil(line, ";");

    while (!line.empty()) {
        line.remove_prefix(std::min(line.find_first_not_of("; \t"), line.size()));
        const std::string_view attribute = TakeUntil(line, "=;");
        const bool has_value = line.starts_with('=');
        line.remove_prefix(has_value);
        const std::string_view value = has_value ? TakeUntil(line, ";") : std::string_view();
        const struct {
            std::string_view name;
            std::string& text;
            size_t longest;
        } texts[] = {{"EXPIRES", cookie.expires, kLongestExpiry},
                     {"PATH", cookie.path, std::string_view::npos},
                     {"DOMAIN", cookie.domain, std::string_view::npos}};
        for (const auto& text : texts) {
            if (!str_PrefixNoCase(attribute, text.name)) continue;
            if (!has_value) return std::nullopt;
            text.text = value.substr(0, text.longest);
        }
        if (str_PrefixNoCase(attribute, "SECURE")) cookie.secure = true;
    }
    return cookie;
}

void cookie_Clear() { g_cookies.clear(); }

void cookie_Store(std::string_view url, Cookie cookie) {
    // The login that is remembered for one service must not reach another.
    if (cookie_IsPersistent(cookie.name)) cookie.domain = tarn_HostDomain(url_Split(url).host);
    if (cookie.name.size() + cookie.value.size() > kLongestCookie) return;

    const auto found = std::ranges::find_if(g_cookies, [&](const StoredCookie& stored) {
        return stored.key == kServerKey && str_EqualNoCase(stored.name, cookie.name) && SamePath(stored, cookie) &&
               SameHome(stored, cookie);
    });
    if (found == g_cookies.end()) return Add(std::move(cookie));
    const std::string logged = cookie_IsPersistent(cookie.name) ? "*" : cookie.value;  // his login is for no log
    mlog_WriteStamped("SET-COOKIE:" + cookie.name + "=" + logged + "\n");
    found->value = std::move(cookie.value);
}

void cookie_Set(std::string_view url, std::string_view name, std::string_view value) {
    Cookie cookie;
    cookie.name = name;
    cookie.value = value;
    cookie_Store(url, std::move(cookie));
}

std::vector<NamedValue> cookie_ForHost(std::string_view host) {
    std::vector<NamedValue> sent;
    for (const StoredCookie& cookie : g_cookies) {
        if (cookie.key == kServerKey && IsFor(cookie, host)) sent.push_back({cookie.name, cookie.value});
    }
    return sent;
}

std::optional<std::string> cookie_Get(std::string_view url, std::string_view name) {
    const std::string host = url_Split(url).host;
    for (const StoredCookie& cookie : g_cookies) {
        if (cookie.key == kServerKey && str_EqualNoCase(cookie.name, name) && IsFor(cookie, host)) return cookie.value;
    }
    return std::nullopt;
}

std::vector<NamedValue> cookie_Match(std::string_view url, std::string_view name_pattern) {
    const std::string host = url_Split(url).host;
    std::vector<NamedValue> matching;
    for (const StoredCookie& cookie : g_cookies) {
        if (cookie.key == kServerKey && IsFor(cookie, host) && web_WildMatch(cookie.name, name_pattern))
            matching.push_back({cookie.name, cookie.value});
    }
    return matching;
}

std::vector<uint8_t> cookie_Save(bool remember_login) {
    const std::string key = web_ScrambleKey(web_MachineId(pl_SystemVolume()));
    std::vector<uint8_t> file;
    AppendNumber(file, kMark);
    for (const StoredCookie& cookie : g_cookies) {
        if (!cookie_IsPersistent(cookie.name) || (!remember_login && IsLogin(cookie.name))) continue;
        AppendNumber(file, cookie.key);
        for (const auto text : StoredTexts()) AppendText(file, cookie.*text, key);
        AppendNumber(file, cookie.secure);
    }
    return file;
}

void cookie_Load(ByteSpan bytes) {
    constexpr uint32_t kNoBucket = 255;  // of the 255 that the keys were once spread over
    ByteReader in(bytes);
    if (in.U32() != kMark) return;
    const std::string key = web_ScrambleKey(web_MachineId(pl_SystemVolume()));
    while (in.Left() > 0) {
        StoredCookie cookie;
        cookie.key = in.U32();
        for (const auto text : StoredTexts()) cookie.*text = ReadText(in, key);
        cookie.secure = in.U32() != 0;
        if (!in.Ok()) return;
        if ((cookie.key & 0xFF) != kNoBucket) g_cookies.push_back(std::move(cookie));
    }
}

// browser/menu_online.cpp
//
// What the browser fetches and sends. Anybody between the server and the player can write these pages: they name no
// local files, and what they build stays marked as remote.
#include <algorithm>
#include <charconv>

#include "browser/external_url.h"
#include "browser/http/cache.h"
#include "browser/http/cookies.h"
#include "browser/http/server_page.h"
#include "browser/http/url.h"
#include "browser/menu.h"
#include "browser/page_template.h"
#include "browser/session_log.h"
#include "core/text/strings.h"
#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/time.h"
#include "tarn/tarn_system.h"

namespace {

constexpr char kCookieFile[] = "vh_cdata.coo";
constexpr size_t kCookieFileHead = 4;        // whether the login is remembered
constexpr int kLongestDelay = 24 * 60 * 60;  // seconds
constexpr int kMostPagesAtOnce = 16;         // or pages that open two others would never come to an end

// Pages ask for the desktop's browser in their addresses.
bool WantsExternalBrowser(std::string_view url) {
    return web_FindNoCase(url, "external_browser=1") != std::string_view::npos ||
           web_FindNoCase(url, "commercial_browser=1") != std::string_view::npos;
}

PageOrigin OriginOf(std::string_view url) {
    return str_EqualNoCase(url_Split(url).scheme, "file") ? PageOrigin::kLocal : PageOrigin::kRemote;
}

// What a server sends, as the game reads its pages: in code page 1252, and with the numbers of characters in decimal.
// Web frameworks write "&#x27;" for an apostrophe, or "&amp;#x27;" where it is escaped twice.
std::string FromServer(std::string_view received) {
    const std::string text = pl_FromUtf8(received);
    std::string_view rest = text;
    std::string read;
    for (size_t at; (at = web_FindNoCase(rest, "#x")) != std::string_view::npos;) {
        const std::string_view before = rest.substr(0, at);
        read += before;
        rest.remove_prefix(at);
        uint32_t code = 0;
        const char* const end = std::from_chars(rest.data() + 2, rest.data() + rest.size(), code, 16).ptr;
        const size_t length = end - rest.data();
        const bool is_reference = code != 0 && (before.ends_with('&') || before.ends_with("&amp;"));
        read += is_reference ? "#" + std::to_string(code) : std::string(rest.substr(0, length));
        rest.remove_prefix(length);
    }
    return read.append(rest);
}

std::string_view TitleStart(std::string_view title) {
    const auto begins = [](char c) { return c == '[' || (str_UpperChar(c) >= 'A' && str_UpperChar(c) <= 'Z'); };
    return title.substr(std::ranges::find_if(title, begins) - title.begin());
}

}  // namespace

void _GameMenu::OpenURL(std::string_view address, bool external, PageOrigin origin) {
    const std::string url(web_Trim(address));
    mlog_WriteStamped("OPEN URL: " + url + "\n");
    if (external || WantsExternalBrowser(url)) {
        SaveCookies(kCookieFile);
        web_OpenExternal(url_Resolve(base_url_, url));
        return;
    }
    if (pages_in_flight_ >= kMostPagesAtOnce) return;
    CacheOptions options;
    options.may_read_file = origin == PageOrigin::kLocal;
    if (!cache_Get(base_url_, url, options, BeginPage())) OnPageReply(url, {});
}

CacheWaiter _GameMenu::BeginPage() {
    ++pages_in_flight_;
    return [this, stopped = loads_stopped_](std::string_view from, ByteSpan reply) {
        if (stopped == loads_stopped_) OnPageReply(from, AsText(reply));
    };
}

void _GameMenu::StopLoading() {
    cache_StopPages();
    pages_in_flight_ = 0;
    ++loads_stopped_;
    CancelRefresh();
}

void _GameMenu::SubmitForm(std::string_view url, int form) {
    if (!current_ || pages_in_flight_ >= kMostPagesAtOnce) return;
    std::string body;
    for (const _Window* window : current_->windows) window->AppendFormData(form, body, true);
    const std::string_view fields = std::string_view(body).substr(std::min<size_t>(body.size(), 1));
    if (!cache_Post(base_url_, url, fields, BeginPage())) OnPageReply(url, {});
}

void _GameMenu::OnPageReply(std::string_view url, std::string_view reply) {
    pages_in_flight_ = std::max(pages_in_flight_ - 1, 0);
    if (reply.empty()) {
        RaiseEvent(kFetchFailed, {{}, {}, 1});
        return;
    }
    const PageData page = page_Read(FromServer(reply));
    refresh_url_ = page.refresh_url;
    refresh_tick_ = pl_Ticks() + std::clamp(page.refresh_seconds, 0, kLongestDelay) * 1000;
    for (const NamedValue& global : page.globals) SetVariable(global.name, global.value);
    base_url_ = url;

    const std::string_view title = TitleStart(page.title);
    if (str_PrefixNoCase(title, "[NK=") || str_PrefixNoCase(title, "[HOSTKEY=")) {
        RaiseEvent(kJoinTitle, {{}, page.title});
    } else if (str_PrefixNoCase(title, "[RESTARTVH")) {
        RaiseEvent(kRestartTitle, {{}, page.title});
    }
    if (page.template_name.empty()) return;

    mlog_WriteStamped("PW3 DATA: " + page.template_name + "\n");
    CacheOptions options;
    options.may_read_file = OriginOf(url) == PageOrigin::kLocal;
    const auto on_template = [this, values = template_ValuesOf(page), stopped = loads_stopped_](std::string_view from,
                                                                                                ByteSpan text) {
        if (stopped != loads_stopped_) return;
        if (text.empty()) RaiseEvent(kFetchFailed, {{}, {}, 1});
        ApplyTemplate(FromServer(AsText(text)), values, OriginOf(from));
    };
    if (!cache_Get(base_url_, page.template_name, options, on_template)) on_template(page.template_name, {});
}

void _GameMenu::Refresh() {
    if (!refresh_url_.empty()) {
        if (static_cast<int32_t>(pl_Ticks() - refresh_tick_) < 0) return;
        OpenURL(std::exchange(refresh_url_, {}), false, OriginOf(base_url_));
    } else if (!pending_base_url_.empty() && pages_in_flight_ == 0) {
        base_url_ = std::exchange(pending_base_url_, {});
    }
}

// The server list

void _GameMenu::LoadServerList(std::string_view url, bool then_ping) {
    for (const std::string& earlier : {list_url_, url_Resolve(base_url_, url)}) cache_Forget({}, earlier);
    list_url_ = url_Resolve(base_url_, url);
    pings_.Stop();
    pings_.RemoveAll();
    ping_after_load_ = then_ping;
    servers_ = {};
    server_stream_ = {};
    Broadcast(MenuNotice::kServersCleared);
    CacheOptions options;
    options.progress = true;
    const auto on_data = [this](std::string_view, ByteSpan received) { ReadServerList(received); };
    if (!cache_Get(base_url_, url, options, on_data)) ReadServerList({});
}

void _GameMenu::ReadServerList(ByteSpan received) {
    if (received.empty()) RaiseEvent(kFetchFailed, {{}, {}, 1});
    while (const auto event = server_stream_.Next(received, servers_)) {
        const bool cleared = event == ServerStreamEvent::kCleared;
        Broadcast(cleared ? MenuNotice::kServersCleared : MenuNotice::kServersRead);
        if (event == ServerStreamEvent::kEnded && ping_after_load_) PingServers();
    }
}

void _GameMenu::PingServers() {
    pings_.Stop();
    pings_.RemoveAll();
    for (size_t i = 0; i < servers_.records.size(); ++i) {
        pings_.AddEntry(tarn_IpToText(servers_.records[i].address), static_cast<int32_t>(i));
    }
    pings_.Start();
}

void _GameMenu::CollectPings() {
    for (const TarnPingReport& report : pings_.Update()) {
        if (static_cast<size_t>(report.user_value) >= servers_.pings.size()) continue;
        int& ping = servers_.pings[report.user_value];
        ping = report.result == TarnPingResult::kOk         ? static_cast<int>(report.round_trip)
               : report.result == TarnPingResult::kTimedOut ? kPingTimedOut
                                                            : kPingFailed;
        Broadcast(MenuNotice::kPingArrived);
    }
}

void _GameMenu::SetLanSessions(std::vector<LanSession> sessions) {
    lan_sessions_ = std::move(sessions);
    Broadcast(MenuNotice::kLanCleared);
}

// Cookies

std::optional<std::string> _GameMenu::GetCookie(std::string_view name) const { return cookie_Get(base_url_, name); }

std::vector<NamedValue> _GameMenu::CollectCookies(std::string_view name_pattern) const {
    return cookie_Match(base_url_, name_pattern);
}

void _GameMenu::SetCookie(std::string_view name, std::string_view value) { cookie_Set(base_url_, name, value); }

bool _GameMenu::SaveCookies(std::string_view file) const {
    const bool remember = !str_EqualNoCase(GetVariable("REMEMBER_LOGIN").value_or(""), "UNCHECKED");
    std::vector<uint8_t> bytes = cookie_Save(remember);
    bytes.insert(bytes.begin(), {remember, 0, 0, 0});
    return pl_WriteFile(file, bytes, PlReaders::kOwnerOnly);
}

bool _GameMenu::LoadCookies(std::string_view file) {
    const std::optional<std::vector<uint8_t>> bytes = pl_ReadFile(file);
    if (!bytes || bytes->size() < kCookieFileHead) return false;
    cookie_Load(ByteSpan(*bytes).subspan(kCookieFileHead));
    return true;
}

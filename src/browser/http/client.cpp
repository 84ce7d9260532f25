// browser/http/client.cpp
#include "browser/http/client.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "browser/http/answer.h"
#include "browser/http/cookies.h"
#include "browser/http/dates.h"
#include "browser/http/url.h"
#include "browser/session_log.h"
#include "core/text/strings.h"
#include "platform/host_names.h"
#include "platform/sockets.h"
#include "platform/time.h"
#include "tarn/tarn_system.h"

namespace {

constexpr size_t kRequestsPerPoll = 5;
constexpr size_t kBytesPerPoll = 1 << 20;  // of one request, so that a fast server does not hold up the frame
constexpr int kMostRedirects = 10;
constexpr uint16_t kHttpPort = 80;

enum class Step { kResolve, kConnect, kSend, kReceive, kDone };

struct HttpRequest {
    uint32_t number = 0;
    std::string url;
    std::optional<std::string> form_body;  // of a POST
    HttpOptions options;
    HttpWaiter waiter;
    int redirects = 0;

    Step step = Step::kResolve;
    UrlParts parts;
    std::optional<PlHostLookup> lookup;
    uint32_t address = 0;
    PlStream stream;
    std::string unsent;
    HttpAnswer answer;
    std::optional<uint32_t> last_progress;  // ticks; none while it waits in the queue
};

// Shared, because an answer may cancel the request that it answers.
std::vector<std::shared_ptr<HttpRequest>> g_requests;
std::map<std::string, uint32_t, std::less<>> g_hosts;
uint32_t g_last_number = 0;

void Queue(HttpRequest request) {
    request.parts = url_Split(request.url);
    g_requests.push_back(std::make_shared<HttpRequest>(std::move(request)));
}

bool CanFetch(const UrlParts& parts) { return parts.IsWeb() && !parts.host.empty(); }

void End(HttpRequest& request, HttpResponse response) {
    request.step = Step::kDone;
    response.request = request.number;
    response.url = request.url;
    response.complete = true;
    // Moved out, so that what the waiter holds lives until it returns.
    if (const HttpWaiter waiter = std::exchange(request.waiter, nullptr)) waiter(response);
}

void Fail(HttpRequest& request) {
    g_hosts.erase(request.parts.host);  // it may have moved
    End(request, {.status = kHttpFailed});
}

// The request's text. In the log's copy the values of persistent cookies and of forms are stars.

enum class Secrets { kWritten, kMasked };

// Line ends would let an address or a cookie write lines of its own into the head.
std::string HeadText(std::string_view text) {
    std::string clean;
    for (const char c : text) {
        if (c == ' ') clean += "%20";
        if (static_cast<uint8_t>(c) > ' ') clean += c;
    }
    return clean;
}

std::string CookieLine(const HttpRequest& request, Secrets secrets) {
    std::string line;
    for (const NamedValue& cookie : cookie_ForHost(request.parts.host)) {
        const bool masked = secrets == Secrets::kMasked && cookie_IsPersistent(cookie.name);
        std::string value = masked ? "*" : cookie.value;
        std::erase_if(value, [](char c) { return c == '\r' || c == '\n'; });
        line += (line.empty() ? "Cookie: " : "; ") + HeadText(cookie.name) + "=" + value;
    }
    return line.empty() ? line : line + "\r\n";
}

std::string MaskForm(std::string_view body) {
    std::string masked;
    while (!body.empty()) {
        const std::string_view field = body.substr(0, body.find('&'));
        masked += std::string(field.substr(0, field.find('='))) + "=*&";
        body.remove_prefix(std::min(field.size() + 1, body.size()));
    }
    return masked;
}

// Keeps servers on the way from answering out of their memory.
std::string CacheBreaker(const HttpRequest& request) {
    const auto host = static_cast<int32_t>(__builtin_bswap32(request.address));
    return (request.parts.query.empty() ? "?nocachefix=" : "&nocachefix=") +
           std::to_string(static_cast<int32_t>(pl_Ticks())) + std::to_string(host);
}

// "Host:" has no port, and a form's address no query, on purpose.
std::string RequestText(const HttpRequest& request, Secrets secrets) {
    constexpr char kAgent[] = "Accept-Language: en\r\nUser-Agent: Tharbonic Pagewell 2.0\r\n";
    const std::string path = HeadText(request.parts.path), host = HeadText(request.parts.host);
    const std::string whole_path = path.empty() ? "/" : path.starts_with('/') ? path : "/" + path;
    if (request.form_body) {
        const std::string& body = *request.form_body;
        return "POST " + whole_path + " HTTP/1.0\r\nHost: " + host + "\r\nAccept: text/html\r\n" + kAgent +
               "Content-Length: " + std::to_string(body.size()) +
               "\r\nContent-type: application/x-www-form-urlencoded\r\n" + CookieLine(request, secrets) + "\r\n" +
               (secrets == Secrets::kMasked ? MaskForm(body) : body);
    }
    std::string text = "GET " + whole_path;
    if (!path.empty()) text += HeadText(request.parts.query) + CacheBreaker(request);
    text += " HTTP/1.0\r\nHost: " + host + "\r\nAccept: image/jpeg, image/x-pcx, image/pcx, image/png, text/html\r\n" +
            kAgent;
    if (request.options.if_modified_since != 0)
        text += "If-Modified-Since: " + http_FormatDate(request.options.if_modified_since) + "\r\n";
    return text + "Pragma: no-cache\r\n" + CookieLine(request, secrets) + "\r\n";
}

// The steps of a request. Each does what can be done now.

void Resolve(HttpRequest& request) {
    const std::string& host = request.parts.host;
    if (const std::optional<uint32_t> address = tarn_ParseIp(host)) {
        request.address = *address;
    } else if (const auto known = g_hosts.find(host); known != g_hosts.end()) {
        request.address = known->second;
    } else if (!request.lookup) {
        request.lookup.emplace(host);
        return;
    } else if (!request.lookup->IsDone()) {
        return;
    } else if (const std::optional<uint32_t> found = request.lookup->Address()) {
        request.address = g_hosts[host] = *found;
    } else {
        return Fail(request);
    }
    request.step = Step::kConnect;
}

// The log keeps the numbers that its readers know.
int LoggedCode(int system_error) {
    switch (system_error) {
        case ECONNREFUSED: return 10061;
        case ETIMEDOUT: return 10060;
        case ECONNRESET: return 10054;
        default: return system_error;
    }
}
constexpr int kLoggedWouldBlock = 10035;

void LogError(const HttpRequest& request, const char* title, int code) {
    request.answer.LogHeadless();
    char line[64];
    std::snprintf(line, sizeof line, "%s%08x\n", title, static_cast<unsigned>(code));
    mlog_WriteStamped(line);
}

void FailOfSocket(HttpRequest& request) {
    LogError(request, "SOCKET ERROR:", LoggedCode(request.stream.ErrorCode()));
    Fail(request);
}

void Connect(HttpRequest& request) {
    if (!request.stream) {
        const std::string& port = request.parts.port;
        const auto number = static_cast<uint16_t>(port.empty() ? kHttpPort : sys_ParseInt(port));
        request.stream = PlStream::Connect({request.address, number});
    }
    switch (request.stream.State()) {
        case PlStreamState::kConnecting: return;
        case PlStreamState::kOpen: break;
        default: return FailOfSocket(request);
    }
    request.unsent = RequestText(request, Secrets::kWritten);
    request.step = Step::kSend;
    mlog_WriteStamped("SENT DATA\n");
    mlog_Dump(AsBytes(RequestText(request, Secrets::kMasked)));
}

void Send(HttpRequest& request) {
    const size_t sent = request.stream.Send(AsBytes(request.unsent));
    request.unsent.erase(0, sent);
    if (sent > 0) request.last_progress = pl_Ticks();
    if (request.stream.State() == PlStreamState::kFailed) return FailOfSocket(request);
    if (request.unsent.empty()) request.step = Step::kReceive;
}

// The waiter gets the document that stands elsewhere, or a failure.
void FollowRedirect(HttpRequest& request, const std::string& location) {
    HttpRequest next;
    next.number = request.number;
    next.url = url_Resolve(request.url, location);
    next.options.serial = request.options.serial;
    next.redirects = request.redirects + 1;
    if (next.redirects > kMostRedirects || !CanFetch(url_Split(next.url))) return Fail(request);
    next.waiter = std::exchange(request.waiter, nullptr);
    request.step = Step::kDone;
    Queue(std::move(next));
}

void Finish(HttpRequest& request) {
    const HttpHead head = request.answer.Head();
    for (const Cookie& cookie : head.cookies) cookie_Store(request.url, cookie);  // many set them with a redirect
    if (!head.location.empty()) return FollowRedirect(request, head.location);
    End(request, {.status = head.status, .last_modified = head.last_modified, .body = request.answer.Body()});
}

void Receive(HttpRequest& request) {
    uint8_t buffer[16384];
    size_t received = 0;
    while (received < kBytesPerPoll && !request.answer.IsWhole() && !request.answer.IsBroken()) {
        const size_t size = request.stream.Receive(buffer);
        if (size == 0) break;
        request.answer.Append({buffer, size});
        received += size;
    }
    if (received > 0) request.last_progress = pl_Ticks();

    const PlStreamState state = request.stream.State();
    if (state == PlStreamState::kFailed) return FailOfSocket(request);
    if (state == PlStreamState::kClosedByPeer) request.answer.Close();
    if (request.answer.IsBroken()) return Fail(request);

    const bool has_news = received > 0 && request.answer.HasHead() && !request.answer.Body().empty();
    if (has_news && request.options.progress) {
        const HttpWaiter waiter = request.waiter;  // it may cancel the request
        waiter({.request = request.number, .url = request.url, .body = request.answer.Body()});
    }
    if (request.step == Step::kReceive && request.answer.IsWhole()) Finish(request);
}

void Advance(HttpRequest& request) {
    if (!request.last_progress) request.last_progress = pl_Ticks();
    if (request.step != Step::kDone && pl_Ticks() - *request.last_progress >= kHttpMostSilence) {
        LogError(request, "SOCKET ERROR (TIMEOUT):", kLoggedWouldBlock);
        return Fail(request);
    }
    switch (request.step) {
        case Step::kResolve: return Resolve(request);
        case Step::kConnect: return Connect(request);
        case Step::kSend: return Send(request);
        case Step::kReceive: return Receive(request);
        case Step::kDone: return;
    }
}

}  // namespace

uint32_t http_Get(std::string_view url, const HttpOptions& options, HttpWaiter waiter) {
    if (!CanFetch(url_Split(url))) return 0;
    Queue({.number = ++g_last_number, .url = std::string(url), .options = options, .waiter = std::move(waiter)});
    return g_last_number;
}

uint32_t http_Post(std::string_view url, std::string_view form_body, HttpWaiter waiter) {
    const UrlParts parts = url_Split(url);
    if (!CanFetch(parts) || str_EqualNoCase(parts.scheme, "https")) return 0;
    Queue({.number = ++g_last_number,
           .url = std::string(url),
           .form_body = std::string(form_body),
           .options = {.serial = true},
           .waiter = std::move(waiter)});
    return g_last_number;
}

void http_Cancel(uint32_t number) {
    for (const auto& request : g_requests) {
        if (request->number == number) request->step = Step::kDone;
    }
}

void http_CancelAll() {
    for (const auto& request : g_requests) request->step = Step::kDone;
    g_requests.clear();
    g_hosts.clear();
}

void http_Poll() {
    const auto first = g_requests.begin();
    const std::vector<std::shared_ptr<HttpRequest>> visited(first,
                                                            first + std::min(g_requests.size(), kRequestsPerPoll));
    bool serial_under_way = false;
    for (const auto& request : visited) {
        if (request->options.serial && std::exchange(serial_under_way, true)) continue;
        Advance(*request);
    }
    std::erase_if(g_requests, [](const auto& request) { return request->step == Step::kDone; });
    // The others have their turn next: pictures whose server is silent would keep a page waiting.
    std::ranges::stable_partition(g_requests, [&](const auto& request) {
        return request->options.serial || std::ranges::find(visited, request) == visited.end();
    });
}

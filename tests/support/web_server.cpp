// tests/support/web_server.cpp
#include "tests/support/web_server.h"

#include <chrono>
#include <thread>

#include "browser/http/cache.h"
#include "browser/web_text.h"

namespace {

constexpr std::chrono::seconds kPatience(20);

// A form's body is as long as its head says.
bool IsWhole(const std::string& request) {
    const size_t head_end = request.find("\r\n\r\n");
    if (head_end == std::string::npos) return false;
    const size_t length = web_FindNoCase(request, "Content-Length: ");
    const size_t body = length == std::string::npos ? 0 : std::stoul(request.substr(length + 16));
    return request.size() >= head_end + 4 + body;
}

}  // namespace

WebServer::WebServer(Answer answer) : answer_(std::move(answer)), listener_(PlListener::Open({kPlLoopback, 0})) {}

std::string WebServer::Url(std::string_view path) const {
    return "http://127.0.0.1:" + std::to_string(listener_.LocalAddress().port) + std::string(path);
}

void WebServer::Serve() {
    while (std::optional<PlStream> stream = listener_.Accept()) visitors_.push_back({std::move(*stream)});
    for (Visitor& visitor : visitors_) Serve(visitor);
    std::erase_if(visitors_,
                  [&](const Visitor& visitor) { return closes && visitor.answered && visitor.unsent.empty(); });
}

void WebServer::Serve(Visitor& visitor) {
    uint8_t buffer[4096];
    while (const size_t size = visitor.stream.Receive(buffer)) visitor.request += AsText({buffer, size});
    if (!visitor.answered && IsWhole(visitor.request)) {
        requests.push_back(visitor.request);
        visitor.unsent = answer_(visitor.request);
        visitor.answered = true;
    }
    const std::string_view next = std::string_view(visitor.unsent).substr(0, bytes_at_once);
    visitor.unsent.erase(0, visitor.stream.Send(AsBytes(next)));
}

bool WebServer::ServeUntil(const std::function<bool()>& done) {
    const auto start = std::chrono::steady_clock::now();
    while (!done()) {
        if (std::chrono::steady_clock::now() - start > kPatience) return false;
        Serve();
        cache_Poll();
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    return true;
}

// browser/http/answer.cpp
#include "browser/http/answer.h"

#include <algorithm>
#include <charconv>
#include <ctime>

#include "browser/http/client.h"
#include "browser/http/dates.h"
#include "browser/session_log.h"
#include "core/text/strings.h"

namespace {

constexpr std::string_view kHeadEnd = "\r\n\r\n";
constexpr int kMoved = 301, kFound = 302, kNoContent = 204;
constexpr int kNoHead = 100;  // the status of an answer that never had one
constexpr size_t kLongestHead = 64 * 1024;

std::string_view TakeLine(std::string_view& text) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(text.find_first_not_of("\r\n", end), text.size()));
    return line;
}

// Calls visit(value) for each line "name: value".
template <class Visitor>
void ForEachLine(std::string_view head, std::string_view name, Visitor visit) {
    while (!head.empty()) {
        const std::optional<std::string_view> rest = str_PrefixNoCase(TakeLine(head), name);
        if (rest && rest->find_first_not_of(" \t:") != rest->find_first_not_of(" \t"))
            visit(rest->substr(std::min(rest->find_first_not_of(" \t:"), rest->size())));
    }
}

std::string_view ValueOf(std::string_view head, std::string_view name) {
    std::string_view value;
    ForEachLine(head, name, [&](std::string_view line) {
        if (value.empty()) value = line;
    });
    return value;
}

int StatusOf(std::string_view head) {
    const size_t blank = std::min(head.find(' '), head.size());
    return sys_ParseInt(head.substr(std::min(head.find_first_not_of(' ', blank), head.size()), 3));
}

// The values of persistent cookies are not for the log.
std::string MaskLogins(std::string_view head) {
    std::string masked;
    while (!head.empty()) {
        const std::string_view line = TakeLine(head);
        const std::string_view cookie = ValueOf(line, "SET-COOKIE");
        masked += cookie_IsPersistent(cookie) ? line.substr(0, line.find('=')) : line;
        masked += "\r\n";
    }
    return masked;
}

// Of a head that ends in another way than it should; all of the text when it doesn't end.
size_t OddHeadLength(std::string_view text) {
    for (const std::string_view end : {"\n\r\n\r", "\r\r", "\n\n"}) {
        if (const size_t at = text.find(end); at != std::string_view::npos) return at + end.size();
    }
    return text.size();
}

}  // namespace

void HttpAnswer::Append(ByteSpan bytes) {
    const size_t before = body_.size();
    body_ += AsText(bytes);
    if (body_.size() > kHttpMostBytes) {
        broken_ = true;
        return;
    }
    if (has_head_) {
        mlog_Dump(bytes);
    } else if (str_PrefixNoCase(body_, "HTTP")) {
        // The empty line may have begun in the bytes before.
        const size_t end = body_.find(kHeadEnd, before - std::min(before, kHeadEnd.size() - 1));
        if (end != std::string::npos) {
            SplitHead(end + kHeadEnd.size());
            mlog_WriteStamped("RECEIVED DATA\nFOUND MIME HEADER\n");
            mlog_Dump(AsBytes(MaskLogins(head_)));
            mlog_Dump(AsBytes(body_));
        }
    }
    CheckLength();
    if (whole_) mlog_WriteStamped("SOCKET CLOSED BY CLIENT\n");
}

void HttpAnswer::SplitHead(size_t head_length) {
    broken_ = head_length > kLongestHead;
    head_ = body_.substr(0, std::min(head_length, kLongestHead));
    body_.erase(0, head_length);
    has_head_ = true;

    const int status = StatusOf(head_);
    const std::string_view promised = ValueOf(head_, "CONTENT-LENGTH");
    size_t length = 0;
    if (status == kHttpNotModified || status == kNoContent) {
        length_ = 0;  // such an answer has no document, whatever length it names
    } else if (std::from_chars(promised.data(), promised.data() + promised.size(), length).ec == std::errc()) {
        length_ = length;
        broken_ = broken_ || length > kHttpMostBytes;
    }
}

void HttpAnswer::CheckLength() {
    if (!length_ || body_.size() < *length_) return;
    body_.resize(*length_);
    whole_ = true;
}

void HttpAnswer::Close() {
    if (whole_) return;
    LogHeadless();
    mlog_WriteStamped("SOCKET CLOSED BY SERVER\n");
    if (!has_head_ && str_PrefixNoCase(body_, "HTTP")) {
        SplitHead(OddHeadLength(body_));
        CheckLength();
    }
    // Cut short: what is there must not pass for the document.
    broken_ = broken_ || (length_ && body_.size() < *length_);
    whole_ = !broken_;
}

void HttpAnswer::LogHeadless() const {
    if (has_head_ || body_.empty()) return;
    mlog_WriteStamped("RECEIVED DATA\n");
    mlog_Dump(AsBytes(MaskLogins(body_)));
}

HttpHead HttpAnswer::Head() const {
    if (!has_head_) return {.status = kNoHead};
    HttpHead head = {.status = StatusOf(head_)};
    if (head.status == kMoved || head.status == kFound) {
        const std::string_view location = ValueOf(head_, "LOCATION");
        head.location = location.substr(0, location.find_first_of(" \t"));
    }
    if (head.status == kHttpNotModified) return head;
    const std::string_view modified = ValueOf(head_, "LAST-MODIFIED");
    head.last_modified = modified.empty() ? std::time(nullptr) : http_ParseDate(modified);
    ForEachLine(head_, "SET-COOKIE", [&](std::string_view line) {
        if (std::optional<Cookie> cookie = http_ParseCookie(line)) head.cookies.push_back(std::move(*cookie));
    });
    return head;
}

// browser/http/answer.h
//
// What a web server answers, as it arrives: a head of lines, an empty line, then the document. Servers lie about
// lengths, stop in the middle and send without end, so each is checked as the bytes come in.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "browser/http/cookies.h"
#include "core/byte_reader.h"

struct HttpHead {
    int status = 0;
    int64_t last_modified = 0;  // seconds since 1970; the present for a server that does not say
    std::string location;       // of a document that has moved
    std::vector<Cookie> cookies;
};

class HttpAnswer {
public:
    void Append(ByteSpan bytes);
    void Close();  // the server has closed the connection

    // What has come is logged with its head, which may hold logins; without one, when nothing more will come.
    void LogHeadless() const;

    bool HasHead() const { return has_head_; }
    bool IsWhole() const { return whole_; }
    bool IsBroken() const { return broken_; }  // too long, or shorter than it was to be

    HttpHead Head() const;
    const std::string& Body() const { return body_; }

private:
    void SplitHead(size_t head_length);
    void CheckLength();

    std::string head_, body_;
    std::optional<size_t> length_;  // that the head promises
    bool has_head_ = false, whole_ = false, broken_ = false;
};

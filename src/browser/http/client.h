// browser/http/client.h
//
// The HTTP/1.0 client behind browser/http/cache.h, which is its only user. It is driven by polling and never waits:
// each poll takes the first few requests of the queue one step further. Every request ends with exactly one answer,
// unless it is cancelled.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

inline constexpr size_t kHttpMostBytes = 16 << 20;    // a longer answer is a failure
inline constexpr uint32_t kHttpMostSilence = 60'000;  // milliseconds without progress

struct HttpResponse {
    uint32_t request = 0;
    std::string_view url;  // where the document was found, in the end
    int status = 0;
    int64_t last_modified = 0;  // seconds since 1970
    std::string_view body;      // empty after a failure
    bool complete = false;      // false for progress: more is coming
};
using HttpWaiter = std::function<void(const HttpResponse& response)>;

inline constexpr int kHttpOk = 200, kHttpNotModified = 304;
inline constexpr int kHttpFailed = 500;  // also when there was no server, or its answer broke off

struct HttpOptions {
    int64_t if_modified_since = 0;  // seconds since 1970; 0: unconditionally
    bool serial = false;            // waits for earlier ones of its kind
    bool progress = false;          // the waiter hears of every part that arrives
};

// The number of the request; 0, and no answer, for an address that is not a web one.
uint32_t http_Get(std::string_view url, const HttpOptions& options, HttpWaiter waiter);

// Also 0 for "https": nothing here encrypts, and a form may hold a password.
uint32_t http_Post(std::string_view url, std::string_view form_body, HttpWaiter waiter);

void http_Cancel(uint32_t request);
void http_CancelAll();  // and forgets the addresses of the hosts
void http_Poll();

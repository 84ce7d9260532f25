// tests/support/web_server.h
//
// A web server on 127.0.0.1 that says exactly what a test wants it to say, sound or not:
//
//     WebServer server([](const std::string& request) { return "HTTP/1.0 200
//     OK\r\n\r\nhello"; }); cache_Get({}, server.Url("/a.txt"), {}, waiter);
//     EXPECT_TRUE(server.ServeUntil([&] { return answered; }));
//
// It has no thread: ServeUntil polls it and the browser's client in turn.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/sockets.h"

class WebServer {
public:
    using Answer = std::function<std::string(const std::string& request)>;
    explicit WebServer(Answer answer);

    std::string Url(std::string_view path) const;

    // False when it takes longer than any sound test would.
    bool ServeUntil(const std::function<bool()>& done);
    void Serve();  // what can be done now

    std::vector<std::string> requests;  // whole, in their order
    bool closes = true;                 // after an answer
    size_t bytes_at_once = SIZE_MAX;    // of an answer, each time it is served

private:
    struct Visitor {
        PlStream stream;
        std::string request;
        std::string unsent;
        bool answered = false;
    };
    void Serve(Visitor& visitor);

    Answer answer_;
    PlListener listener_;
    std::vector<Visitor> visitors_;
};

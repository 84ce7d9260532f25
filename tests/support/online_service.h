// tests/support/online_service.h
//
// A small online service on 127.0.0.1: the gate and the hub, the address for statistics, and a web server with a page
// to log in on, one with the list of servers, and those that begin a game. It shows how a real one would work
// (docs/online.md). Its thread serves from Start on, which comes after the other machines were made:
//
//     OnlineService service;
//     OtherMachine host({.switches = service.Switches()});
//     service.Start();
#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "netgame/online/question.h"
#include "tests/support/web_server.h"

class OnlineService {
public:
    OnlineService();
    void Start();

    std::string Switches() const;  // for a command line that finds it

    // Returns when the service has looked at its sockets since: what was sent by now is answered, however busy the
    // machine is. Other machines may wait so too.
    void HaveTurn() const;

    // The only account.
    static constexpr char kName[] = "wren", kPassword[] = "galley", kCharacter[] = "Quay-Wren";

    // What the game has told so far.
    struct Heard {
        std::vector<VhuLines> hosts;    // as each last described his game
        std::vector<VhuLines> players;  // who said what he plays
        std::vector<VhuLines> statistics;
        std::vector<std::string> logins;  // the forms
    };
    Heard GetHeard() const;
    void Forget();  // all of it

    std::atomic<bool> answers = true;   // else the gate and the hub are silent
    std::atomic<bool> refuses = false;  // what hosts tell the hub

private:
    void Serve();
    VhuLines Answer(const VhuLines& question);
    void TakeHost(const VhuLines& host);
    std::string Page(const std::string& request);
    std::string LogIn(const std::string& form) const;
    std::string ServerListOf() const;
    std::string JoinTitle(size_t host) const;

    PlDatagramSocket socket_;
    WebServer web_;
    mutable std::mutex lock_;  // of `heard_`
    Heard heard_;
    std::atomic<uint32_t>* turns_;  // in memory that the other machines share
    std::jthread thread_;
};

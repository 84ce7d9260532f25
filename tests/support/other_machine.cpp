// tests/support/other_machine.cpp
#include "tests/support/other_machine.h"

#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <vector>

namespace {

struct Order {
    void* routine;
    size_t size;
};

}  // namespace

OtherMachine::OtherMachine(const PlayOptions& options) {
    int ends[2];
    std::fflush(nullptr);
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0 || (pid_ = fork()) < 0)
        throw std::runtime_error("no second process");
    socket_ = ends[pid_ == 0];
    close(ends[pid_ != 0]);
    if (pid_ == 0) Serve(options);
}

OtherMachine::~OtherMachine() {
    close(socket_);
    int status = -1;
    waitpid(pid_, &status, 0);
    EXPECT_EQ(status, 0) << "something has failed on the other machine: see above";
}

void OtherMachine::Serve(const PlayOptions& options) {
    alarm(kMostSecondsOfATest);
    {
        ScriptedPlayer player(options);
        for (Order order; Read(socket_, &order, sizeof order);) {
            std::vector<std::byte> arguments(order.size);
            Read(socket_, arguments.data(), arguments.size());
            reinterpret_cast<Routine>(order.routine)(player, arguments.data(), socket_);
        }
    }
    std::fflush(nullptr);
    _exit(testing::Test::HasFailure());
}

void OtherMachine::Ask(Routine routine, const void* arguments, size_t size) {
    const Order order = {reinterpret_cast<void*>(routine), size};
    Write(socket_, &order, sizeof order);
    Write(socket_, arguments, size);
}

void OtherMachine::Receive(void* answer, size_t size) {
    if (!Read(socket_, answer, size)) throw std::runtime_error("the other machine has gone");
}

void OtherMachine::Write(int to, const void* bytes, size_t size) {
    for (const char* at = static_cast<const char*>(bytes); size > 0;) {
        const ssize_t written = send(to, at, size, MSG_NOSIGNAL);
        if (written <= 0) return;
        at += written;
        size -= static_cast<size_t>(written);
    }
}

bool OtherMachine::Read(int from, void* bytes, size_t size) {
    for (char* at = static_cast<char*>(bytes); size > 0;) {
        const ssize_t got = read(from, at, size);
        if (got <= 0) return false;
        at += got;
        size -= static_cast<size_t>(got);
    }
    return true;
}

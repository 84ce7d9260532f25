#include "platform/sockets.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <vector>

#include "platform/time.h"

namespace {

bool Soon(auto condition) {
    for (int waits = 0; waits < 5000; ++waits, pl_Sleep(1)) {
        if (condition()) return true;
    }
    return false;
}

// Whether the system soon asks a silent peer if he is still there, so that there is time to ask again when a bad line
// loses the question. Left to itself it waits two hours.
bool IsWatched(const PlStream& stream) {
    char ends[40];
    std::snprintf(ends, sizeof ends, " 0100007F:%04X 0100007F:%04X ", stream.LocalAddress().port, stream.Peer().port);
    std::ifstream connections("/proc/self/net/tcp");
    for (std::string line; std::getline(connections, line);) {
        const size_t timer = line.find(" 02:");  // with the hundredths of a second that are left
        if (line.find(ends) != std::string::npos && timer != std::string::npos)
            return std::stoi(line.substr(timer + 4, 8), nullptr, 16) < 1500;
    }
    return false;
}

TEST(Sockets, AStreamCarriesMoreThanItsBuffersHoldWithoutWaiting) {
    const PlListener listener = PlListener::Open({kPlLoopback});
    EXPECT_FALSE(listener.Accept());
    EXPECT_FALSE(PlListener::Open(listener.LocalAddress()));
    PlStream client = PlStream::Connect(listener.LocalAddress());
    std::optional<PlStream> server;
    ASSERT_TRUE(Soon([&] { return (server = listener.Accept()).has_value(); }));
    EXPECT_EQ(server->Peer(), client.LocalAddress());
    EXPECT_TRUE(IsWatched(*server) && IsWatched(client));

    std::vector<uint8_t> bytes(1 << 20, 7);
    size_t sent = 0, received = 0;
    while (const size_t taken = client.Send(bytes)) sent += taken;
    EXPECT_EQ(client.State(), PlStreamState::kOpen);
    client = PlStream();
    EXPECT_TRUE(Soon([&] { return received += server->Receive(bytes), server->State() != PlStreamState::kOpen; }));
    EXPECT_EQ(std::pair(received, server->State()), std::pair(sent, PlStreamState::kClosedByPeer));
}

// Writing to a peer that has gone must not kill the program with a signal.
TEST(Sockets, AStreamFailsWhenNobodyListensOrThePeerHasGone) {
    PlListener listener = PlListener::Open({kPlLoopback});
    const PlAddress address = listener.LocalAddress();
    PlStream abandoned = PlStream::Connect(address);
    ASSERT_TRUE(Soon([&] { return listener.Accept().has_value(); }));
    const uint8_t byte[] = {1};
    EXPECT_TRUE(Soon([&] { return abandoned.Send(byte), abandoned.State() == PlStreamState::kFailed; }));

    listener = PlListener();
    PlStream refused = PlStream::Connect(address);
    EXPECT_TRUE(Soon([&] { return refused.State() == PlStreamState::kFailed; }));
    EXPECT_NE(refused.ErrorCode(), 0);
}

}  // namespace

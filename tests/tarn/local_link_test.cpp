#include <gmock/gmock.h>

#include <string>

#include "tarn/tarn_np_manager.h"

namespace {

std::string g_heard;

void Client(TarnNPConnection&, uint8_t, ByteSpan body) { g_heard += "client:" + std::string(AsText(body)) + ' '; }

void Host(TarnNPConnection& from, uint8_t id, ByteSpan body) {
    g_heard += "host:" + std::string(AsText(body)) + ' ';
    id == 0 ? from.Close() : void(from.SendMessage(id, body));
}

struct LocalLink : testing::Test {
    LocalLink() { g_heard.clear(); }
    TarnNPManager manager;
    TarnLocalLink link = manager.OpenLocalLink(Host, Client);
};

// A saved game would otherwise be laid over a mission that has only half started.
TEST_F(LocalLink, AMessageWaitsForAPumpAndItsAnswerForTheNext) {
    link.client_end->SendMessage(1, AsBytes("a"));
    link.client_end->SendMessage(1, AsBytes("b"));
    EXPECT_EQ(g_heard, "");
    manager.Pump();
    EXPECT_EQ(g_heard, "host:a host:b ");
    manager.Pump();
    EXPECT_EQ(g_heard, "host:a host:b client:a client:b ");
}

TEST_F(LocalLink, AReceiverMayCloseIt) {
    link.client_end->SendMessage(0, AsBytes("bye"));
    link.client_end->SendMessage(1, AsBytes("late"));
    link.host_end.reset();
    manager.Pump();
    manager.Pump();
    EXPECT_EQ(g_heard, "host:bye ");
    EXPECT_FALSE(link.client_end->SendMessage(1, {}));
}

}  // namespace

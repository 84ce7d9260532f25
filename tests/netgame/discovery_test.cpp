#include "netgame/discovery.h"

#include <gtest/gtest.h>

#include "netgame/sessions.h"
#include "server/settings.h"
#include "tarn/tarn_np_manager.h"
#include "tests/support/own_address.h"
#include "tests/support/scratch_folder.h"

namespace {

struct Discovery : testing::Test {
    Discovery() {
        net_Init();
        GameCfg.mpipaddressstring = tarn_IpToText(OwnLoopback());
    }
    ~Discovery() override {
        net_Shutdown();
        GameCfg = ServerSettings = {};
        NetGame = {};
    }

    const ScratchFolder folder;  // a host keeps a log and a list there
};

TEST_F(Discovery, AHostTakesTheFirstFreePortAndIsFoundThereUntilItCloses) {
    const PlDatagramSocket other_host = PlDatagramSocket::OpenUdp({OwnLoopback()});
    const int32_t taken = other_host.LocalAddress().port;
    GameCfg.lan_server_ports = {taken, taken};
    EXPECT_FALSE(net_SetUpSocket(SocketMode::kLanHost));
    GameCfg.lan_server_ports = GameCfg.lan_search_ports = {taken, taken + 19};
    ASSERT_TRUE(net_SetUpSocket(SocketMode::kLanHost));

    net_SetConnectType(ConnectType::kLan);
    net_SetRole(SessionRole::kPlayingHost);
    ServerSettings.mphostgamepassword = "secret";
    ASSERT_EQ(net_CreateSession({"Evening", 16, GameType::kFlagball}, {"Wren"}), CreateResult::kOk);
    const auto search = [] {
        net_ClearDiscoveredSessions();
        net_StartSessionSearch({OwnLoopback()});
        for (int i = 0; i < 3; ++i) net_Pump();
        return net_DiscoveredSessions().size();
    };
    ASSERT_EQ(search(), 1u);
    const TarnNPSession& found = net_DiscoveredSessions()[0];
    EXPECT_EQ(std::tuple(found.record.name.view(), found.record.players, found.record.max_players, found.record.flags),
              std::tuple("Evening", 1, 16, 0x8u));
    EXPECT_GT(found.address.port, taken);
    EXPECT_EQ(net_FindSessionByName(found.IdText()), &found);

    net_CloseConnection();
    EXPECT_EQ(search(), 0u);
}

TEST_F(Discovery, WhoseAddressHasChangedStillFindsGames) {
    GameCfg.mpipaddressstring = "192.0.2.1";
    EXPECT_TRUE(net_SetUpSocket(SocketMode::kLanClient));
    EXPECT_FALSE(net_SetUpSocket(SocketMode::kLanHost));
}

}  // namespace

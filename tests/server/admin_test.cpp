// The remote administration, as a client on this machine meets it.
#include "server/administration/admin.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "netgame/net_game.h"
#include "platform/files.h"
#include "platform/sockets.h"
#include "platform/time.h"
#include "server/rules/rotation.h"
#include "session/messages.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "tarn/admin_login.h"
#include "tests/support/own_address.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

const AdminUser& Wren() {
    static const AdminUser user = *admin_MakeUser("wren", "heron");  // takes its second once
    return user;
}

struct Administration : testing::Test {
    Administration() {
        GameCfg.mpipaddressstring = tarn_IpToText(OwnLoopback());
        std::filesystem::create_symlink("elsewhere.txt", "admin_log.txt");
        Listen("127.0.*.1");
    }
    ~Administration() override {
        admin_Close();
        server_MissionCycleReset();
        GameCfg = {};
        NetGame = {};
    }

    void Listen(const std::string& from) {
        folder.PutText("admin.cfg", "[USER]\nwren " + admin_ToHex(Wren().salt) + ' ' + admin_ToHex(Wren().key) +
                                        "\n[IP]\n" + from + '\n');
        admin_LoadConfig("admin.cfg");
        admin_Listen(address.port);
    }

    // Everything that the server says to these lines.
    std::string Ask(PlStream& stream, const std::string& lines) const {
        std::array<uint8_t, 4096> buffer;
        std::string heard;
        size_t sent = 0;
        for (int quiet = 0; quiet < 30; ++quiet, pl_Sleep(1)) {
            if (sent < lines.size()) sent += stream.Send(AsBytes(lines).subspan(sent));
            admin_Frame();
            const size_t size = stream.Receive(buffer);
            heard.append(buffer.begin(), buffer.begin() + size);
            if (size > 0) quiet = 0;
        }
        return heard;
    }

    static std::string LoginFor(const std::string& salt_line, const std::string& password) {
        const std::string salt = salt_line.substr(5, 32), challenge = salt_line.substr(38, 64);
        return "LOGIN " + admin_MakeLogin("wren", password, salt, challenge).value_or("") + '\n';
    }

    const ScratchFolder folder;
    const PlAddress address = {OwnLoopback(), 7600};
};

TEST_F(Administration, HeLogsInChoosesTheNextMissionAndZeroesTheScores) {
    server_MissionCycleAdd({.file_name = "a.bms"});
    server_MissionCycleAdd({.file_name = "b.bms"});
    server_MissionCycleAdd({.file_name = "c.bms"});
    PlStream stream = PlStream::Connect(address);
    EXPECT_EQ(Ask(stream, "NEXTMISSION c.bms\n"), "NO log in first\n");
    const std::string login = LoginFor(Ask(stream, "USER wren\n"), "heron");
    EXPECT_EQ(Ask(stream, login), "OK\n");
    EXPECT_EQ(Ask(stream, "NEXTMISSION x.bms\nNEXTMISSION C.bms\nZEROSCORE\nREBOOT\n"),
              "NO such mission in the rotation\nOK\nNO game is hosted\nNO such command\n");
    EXPECT_EQ(server_MissionCycleNext()->file_name, "c.bms");
    EXPECT_THAT(Ask(stream, "CMD   version\n"), testing::AllOf(StartsWith("OK\n- Version"), HasSubstr("\n")));

    // "stat" has a line for each player, and the console's panel keeps only forty.
    for (int player = 0; player < 64; ++player) msg_Answer("player " + std::to_string(player));
    EXPECT_THAT(Ask(stream, ""), testing::AllOf(StartsWith("- player 0\n"), HasSubstr("- player 63\n")));

    const std::string log = folder.Read("elsewhere.txt");
    EXPECT_THAT(log, HasSubstr("127.0.0.1 : wren : CMD version"));
    EXPECT_THAT(log, Not(HasSubstr(login.substr(6, 40))));

    PlStream replay = PlStream::Connect(address);
    Ask(replay, "USER wren\n");
    EXPECT_EQ(Ask(replay, login), "NO login\n") << "a login is good for one challenge only";
}

TEST_F(Administration, AProgramBesideTheServerDoesNotEmptyItsLog) {
    const std::string log = folder.Read("elsewhere.txt");
    EXPECT_THAT(log, HasSubstr("listening"));
    EXPECT_FALSE(pl_Open("admin_log.txt", PlMode::kAppendExclusive)) << "nobody could tell that it is in use";
    admin_Close();
    const PlFile servers = pl_Open("admin_log.txt", PlMode::kAppendExclusive);
    Listen("127.0.*.1");
    EXPECT_THAT(folder.Read("elsewhere.txt"), StartsWith(log));
}

TEST_F(Administration, ThreeWrongLoginsShutTheAddressOut) {
    PlStream stream = PlStream::Connect(address);
    const std::string unknown = Ask(stream, "USER robin\n");
    EXPECT_EQ(unknown.size(), Ask(stream, "USER wren\n").size());
    EXPECT_EQ(unknown.substr(0, 37), Ask(stream, "USER robin\n").substr(0, 37)) << "as if there were such a user";
    EXPECT_EQ(Ask(stream, LoginFor(Ask(stream, "USER wren\n"), "Heron")), "NO login\n");
    EXPECT_EQ(Ask(stream, "LOGIN\nLOGIN 00\nLOGIN 00\n"), "NO login\nNO login\n");
    EXPECT_EQ(stream.State(), PlStreamState::kClosedByPeer);
    PlStream again = PlStream::Connect(address);
    EXPECT_EQ(Ask(again, "USER wren\n"), "");
}

// What breaks without it: eight silent lines keep every administrator out.
TEST_F(Administration, StrangersMakeRoomAndAnAdministratorKeepsHisPlace) {
    std::vector<PlStream> strangers(16);
    const auto come = [&](size_t first) {
        for (PlStream& stranger : std::span(strangers).subspan(first, 8))
            Ask(stranger = PlStream::Connect(address), "");
    };
    come(0);
    PlStream stream = PlStream::Connect(address);
    EXPECT_EQ(Ask(stream, LoginFor(Ask(stream, "USER wren\n"), "heron")), "OK\n");
    come(8);
    EXPECT_EQ(Ask(stream, "ZEROSCORE\n"), "NO game is hosted\n");
    Ask(strangers[0], "");
    EXPECT_NE(strangers[0].State(), PlStreamState::kOpen);
}

TEST_F(Administration, ItTakesNoEndlessLineAndNobodyFromElsewhere) {
    PlStream stream = PlStream::Connect(address);
    EXPECT_EQ(Ask(stream, std::string(5000, 'x')), "");
    EXPECT_NE(stream.State(), PlStreamState::kOpen);

    Listen("10.*.*.*");
    stream = PlStream::Connect(address);
    EXPECT_EQ(Ask(stream, "USER wren\n"), "");
}

}  // namespace

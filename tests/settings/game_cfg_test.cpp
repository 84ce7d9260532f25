#include "settings/game_cfg.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include "core/files/seeds.h"
#include "settings/join_params.h"
#include "settings/weapon_list.h"
#include "tests/support/scratch_folder.h"

using testing::HasSubstr;

namespace {

struct GameCfgFile : testing::Test {
    GameCfgFile() {
        GameCfg = {};
        folder.PutText("weapon.def", "weapon WPN_M4AUTO\nloadout_selectable 1\nend\nweapon WPN_SECRET\nend\n");
        wpndef_Load();
    }
    ~GameCfgFile() override { GameCfg = {}; }

    void Load(const std::string& lines) const {
        folder.PutText("game.cfg", "version = 26\n" + lines);
        cfg_Load();
    }

    ScratchFolder folder;
};

TEST_F(GameCfgFile, ValuesOutOfRangeAreMended) {
    const struct {
        const char* line;
        const int32_t& field;
        int32_t expected;
    } cases[] = {
        {"startdelay = 500", GameCfg.startdelay, 300},
        {"LANMODE = 7", GameCfg.lanmode, 2},
        {"vhisptype = -1", GameCfg.vhisptype, 18},
        {"vhisptype = 19", GameCfg.vhisptype, 0},
        {"mpmaxplayers = \"80\"", GameCfg.mpmaxplayers, 64},
        {"mpmaxpacketsize = \"50\"", GameCfg.mpmaxpacketsize, 100},
        {"mpmaxpacketsize = \"0\"", GameCfg.mpmaxpacketsize, 1300},
        {"player_index = 5", GameCfg.player_index, 0},
        {"water_quality = 0", GameCfg.quality.water_quality, 1},
        {"game_res = 12\nhw3d_res800x600 = 1", GameCfg.game_res, 2},
        {"game_res = 2\nhw3d_res800x600 = 2", GameCfg.game_res, 1},
        {"avail_wpn_m4auto = 0", GameCfg.avail_wpn[1], 0},
        {"avail_wpn_unknown = 0", GameCfg.avail_wpn[0], 3},
    };
    for (const auto& c : cases) {
        Load(c.line);
        EXPECT_EQ(c.field, c.expected) << c.line;
    }
    Load("gamma = 3.0\ngame_name = \"\"\njoin_password = 12345678901234567890");
    EXPECT_EQ(std::tuple(GameCfg.gamma, GameCfg.game_name, GameCfg.join_password),
              std::tuple(2.0f, "!Untitled", "1234567890123456"));
}

TEST_F(GameCfgFile, AFileOfAnotherVersionIsIgnoredAsAWhole) {
    for (const char* head : {"", "version = 25\n"}) {
        folder.PutText("game.cfg", std::string(head) + "max_kills = 7\nplayer_index = 3\n");
        EXPECT_THAT(ErrorsOf([] { cfg_Load(CfgMistakes::kReported); }), HasSubstr("kept as game.cfg.old"));
        EXPECT_EQ(std::pair(GameCfg.max_kills, GameCfg.player_index), std::pair(50, 0));
        EXPECT_EQ(folder.Read("game.cfg.old"), folder.Read("game.cfg"));
    }
}

TEST_F(GameCfgFile, ALineThatSetsNothingOrOnlyPartOfItIsReported) {
    folder.PutText("game.cfg",
                   "version = 26\nmax_kill = 7\nmax_kills=7\nmax_score 7\njoin_password = \"\"\n"
                   "game_name = Our Server\nmpvoting_percent = 0,5\nmpvoting = yes\ntime_limit =\n");
    const std::string errors = ErrorsOf([] { cfg_Load(CfgMistakes::kReported); });
    EXPECT_EQ(std::ranges::count(errors, '\n'), 7) << errors;
    EXPECT_EQ(std::pair(GameCfg.max_kills, GameCfg.max_score), std::pair(50, 5));

    folder.PutText("game.cfg",
                   "version = 26\nmpmaxplayers = \"100\"\nmphostgamepassword = \"seventeen letters\"\n"
                   "game_name = \"The server of us at the Anchor, York\"\nservermsg = \"Hi\"\n");
    EXPECT_EQ(ErrorsOf([] { cfg_Load(CfgMistakes::kReported); }),
              "game.cfg, line 2, \"100\": taken as 64, for it is out of range\n"
              "game.cfg, line 3, \"mphostgamepassword\": only the first 16 characters of its value count\n"
              "game.cfg, line 4, \"game_name\": only the first 31 characters of its value count\n");
    ASSERT_TRUE(cfg_Write());
    EXPECT_EQ(ErrorsOf([] { cfg_Load(CfgMistakes::kReported); }), "") << "its own file is in order";
}

TEST_F(GameCfgFile, IsWrittenInItsColumnsForItsOwnerAlone) {
    folder.PutText("game.cfg", "");
    GameCfg.windowed = 1;
    ASSERT_TRUE(cfg_Write());
    const std::string text = folder.Read("game.cfg");
    EXPECT_TRUE(
        text.starts_with("// game.cfg\r\n//\r\n\r\n// GENERAL\r\nversion           = 26\r\n\r\n// DISPLAY\r\n"));
    for (const char* line :
         {"\nwindowed             = 1\r", "\ngamma                = 1.0\r", "\nmplanserverportmax = \"32787\"\r",
          "\nmpvoting_percent        = 0.660000\r", "\navail_wpn_M4AUTO           = 3\r\n\r\n// MAP"}) {
        EXPECT_THAT(text, HasSubstr(line));
    }
    struct stat status = {};
    stat("game.cfg", &status);
    EXPECT_EQ(status.st_mode & 0777, 0600u);
}

TEST_F(GameCfgFile, WhatWasWrittenIsReadBack) {
    cfg_Defaults();
    GameCfg.tested_modes = 0x105;
    GameCfg.game_res = 9;
    GameCfg.quality.water_quality = 3;
    GameCfg.game_name = "K\xF6ln";
    GameCfg.servermsg = "Say \"hi\"; see http://x, twice\nmpreset = 1";
    GameCfg.lan_client_ports = {1, 2, 3, true};
    GameCfg.avail_class[kClassSniper] = kClassNever;
    GameCfg.avail_wpn[1] = kWeaponInArmoury;
    GameCfg.enable_slotmachine = 1;
    ASSERT_TRUE(cfg_Write());
    const std::string first = folder.Read("game.cfg");
    EXPECT_THAT(first, HasSubstr("\"K\xC3\xB6ln\""));  // as editors want it

    GameCfg = {};
    cfg_Load();
    EXPECT_EQ(GameCfg.game_name, "K\xF6ln");
    EXPECT_EQ(GameCfg.servermsg, "Say 'hi'; see http://x, twice mpreset = 1");
    EXPECT_EQ(std::tuple(GameCfg.game_res, GameCfg.lan_client_ports.delta, GameCfg.enable_slotmachine),
              std::tuple(9, 3, 1));
    ASSERT_TRUE(cfg_Write());
    EXPECT_EQ(folder.Read("game.cfg"), first);
}

// A guest plays on the host's expansion, and may change his own options meanwhile.
TEST_F(GameCfgFile, WhatAHostAllowsGoesByTheWeaponsNames) {
    Load("avail_wpn_M4AUTO = 0\n");
    const std::string own = folder.Read("weapon.def");
    folder.PutText("weapon.def", "weapon WPN_SKIS\nloadout_selectable 1\nend\nweapon WPN_M4AUTO\nend\n");
    cfg_LoadWeaponList();
    EXPECT_EQ(GameCfg.avail_wpn[1], kWeaponByMission);
    ASSERT_TRUE(cfg_Write());
    cfg_Load();
    folder.Put("weapon.def", std::vector<uint8_t>(own.begin(), own.end()));
    cfg_LoadWeaponList();
    EXPECT_EQ(GameCfg.avail_wpn[1], kWeaponNever);
}

// Who has played as another user once finds a file that is closed to him. An administrator can read every file, so
// here a folder stands in for it.
TEST_F(GameCfgFile, OneThatMayNotBeReadIsLeftAlone) {
    mkdir("game.cfg", 0700);
    const auto load_and_write = [] {
        cfg_Load(CfgMistakes::kReported);
        std::exit(cfg_Write());
    };
    EXPECT_EXIT(load_and_write(), testing::ExitedWithCode(0), "you may not read it");
}

TEST_F(GameCfgFile, MpresetEndsTheProgram) { EXPECT_EXIT(Load("mpreset = \"1\""), testing::ExitedWithCode(0), ""); }

std::string Hidden(std::string text, std::string_view key) {
    for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(text[i] - '0' + key[i % key.size()]);
    return text;
}

TEST(JoinParams, AreDecodedAndCut) {
    const std::string place = Hidden(
        "192.168.100.200:32768"
        "999",
        kJoinAddressKey);
    const auto join = cfg_ParseJoinParams("x?NK=" + place + "&CK=" + Hidden("4711", kJoinCheckKey) +
                                          "&NI=" + std::string(99, 'n') + "&LN=12&GS=srv]");
    ASSERT_TRUE(join);
    EXPECT_EQ(std::tuple(join->address, join->port, join->check, join->ni.size(), join->number, join->server_id),
              std::tuple("192.168.100.200", "32768", "4711", 63u, 12, "srv"));
    EXPECT_EQ(cfg_ParseJoinParams("[NK=a&HOSTKEY=abc]d&e")->host_key, "abc");
    EXPECT_FALSE(cfg_ParseJoinParams("CK=1"));
}

}  // namespace

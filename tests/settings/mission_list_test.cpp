#include "settings/mission_list.h"

#include <gmock/gmock.h>

#include "core/files/file.h"
#include "core/files/pff.h"
#include "mission/loadout.h"
#include "netgame/net_game.h"
#include "server/settings.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "settings/weapon_list.h"
#include "tests/support/mission_text.h"
#include "tools/archive_writer.h"

using namespace std::literals;

namespace {

struct MissionList : testing::Test {
    MissionList() {
        folder.PutText("weapon.def", R"(
weapon WPN_RIFLE
  loadout_selectable 1
  loadout_subclasses 1
  weapon_class primary
  teamfilter blue
  charfilter medic gunner
  action fire
    clipsize 99
  end
  clipsize 30
end
weapon WPN_RIFLE_GL
  loadout_selectable 1
  clipsize 1
end
weapon WPN_KNIFE
end
)");
        wpndef_Load();
        profile_Load();
    }
    ~MissionList() override {
        missionlist_Free();
        GameCfg = {};
        GameRecord = {};
        NetGame = {};
    }

    void Put(const std::string& name, std::string_view more = "") const {
        PutMission(folder, name, "name \"Of " + name + "\"\nterrain isle1\nstart 280 -560\n" + std::string(more));
    }

    Bytes Take(const std::string& file) const {
        const std::string bytes = folder.Read(file);
        pl_Delete(file);
        return {bytes.begin(), bytes.end()};
    }

    ScratchFolder folder;
};

TEST_F(MissionList, AVariantTakesOnlyItsClipsAndFollowsItsWeaponsAvailability) {
    const auto rows = wpndef_Rows();
    ASSERT_EQ(rows.size(), 4u);
    EXPECT_EQ(
        std::tuple(rows[1].clip_size, rows[1].weapon_class, rows[1].team_filter.Bits(), rows[1].char_filter.Bits()),
        std::tuple(30, WeaponClass::kPrimary, 2u, 5u));
    EXPECT_EQ(std::tuple(rows[2].clip_size, rows[2].selectable, rows[3].is_variant), std::tuple(1, false, false));
    const WeaponAvailability values = wpndef_SetAvailability(
        "wpn_rifle\0-1\0WPN_RIFLE_GL\0"
        "0\0WPN_GONE\0"
        "0\0"sv);
    EXPECT_THAT(std::span(values).first(4), testing::ElementsAre(1, 3, 3, 1));
}

TEST_F(MissionList, HoldsTheFolderAndTheArchivesByName) {
    Put("a", "game coop\n");
    const Bytes mission = Take("a.bms");
    folder.Put("missions.pff", EncodeArchive({{"A.bms", mission}, {"b.bms", mission}, {"x.y.bms", mission}}));
    Take("a.bin");
    Put("b");
    Put("c.d");
    Put("c");
    Take("c.bms");  // leaves the texts of all that is called "c" up to its first dot
    folder.PutText("broken.bms", "no mission");
    PffArchive* archive = pff_Open("missions.pff");
    file_SetArchive(3, archive);
    ErrorsOf(missionlist_Build);
    file_ClearArchives();
    pff_Close(archive);

    std::vector<std::tuple<std::string, std::string, bool, GameType>> listed;
    for (const MissionInfo& m : missionlist_Entries())
        listed.emplace_back(m.file_name, m.title, m.loose_file, m.game_type);
    EXPECT_THAT(listed, testing::ElementsAre(std::tuple("A.BMS", "Of a", false, GameType::kCoopVariant),
                                             std::tuple("b.bms", "Of b", true, GameType::kCoop),
                                             std::tuple("B.BMS", "Of a", false, GameType::kCoopVariant),
                                             std::tuple("c.d.bms", "Of c", true, GameType::kCoop)));
    EXPECT_EQ(missionlist_Find("b.bms", false)->title, "Of a") << "it would be played with the other's weapons";
}

TEST_F(MissionList, AHighScoreIsKeptWhateverTheMissionIsCalled) {
    Put("my, own;one");
    missionlist_Build();
    missionlist_Entries()[0].hi_score = 1200;
    ASSERT_TRUE(hiscore_Save());
    missionlist_Build();
    hiscore_Load();
    EXPECT_EQ(missionlist_Entries()[0].hi_score, 1200);
}

TEST_F(MissionList, TheMissionThatWasWonIsNotedAndNotTheOneItLeadsTo) {
    Put("first");
    Put("second");
    missionlist_Build();
    for (int i = 0; MissionInfo & mission : missionlist_Entries()) mission.list_index = i++;
    RunningMissionName = "first.bms";
    GameRecord.mission_file = "second.bms";
    MissionRun.result = MissionResult::kWon;
    profile_RecordGameEnd();
    const auto& completed = profile_Active().completed;
    EXPECT_EQ(std::pair(completed[0][0], completed[1][0]), (std::pair<uint8_t, uint8_t>(1, 0)));
    RunningMissionName = "";
    MissionRun = {};
}

TEST_F(MissionList, AloneTheMissionAndTheProfileDecideAndOnlineTheHostsSettings) {
    Put("m", "weapon WPN_RIFLE\n");
    missionlist_Build();
    GameRecord.mission_file = "M.BMS";
    GameRecord.loose_file = true;
    profile_Active().realism.no_scope_drift = 1;
    profile_ActiveLoadouts().sides[0].char_class = 200;
    GameCfg.avail_wpn[1] = kWeaponNever;
    GameCfg.avail_class[kClassSniper] = kClassNever;
    GameCfg.max_kills = 500;
    GameCfg.mpmaxplayers = 16;
    const auto applied = [] {
        cfg_ApplyToGame();
        return std::tuple(loadout_Read(GameRecord.loadout)[0].weapon, GameRecord.sides[0].char_class,
                          GameRecord.realism.no_scope_drift, GameRecord.weapon_availability[1], GameRecord.class_mask,
                          NetGame.max_players);
    };

    net_SetRole(SessionRole::kPlayingHost);
    EXPECT_EQ(applied(), std::tuple("WPN_RIFLE", 1, 1, kWeaponAlways, 0x3FF, 1));
    EXPECT_EQ(std::pair(GameCfg.mpmaxplayers, GameCfg.mpattrib), std::pair(16, 14850)) << "the host's own stay";

    net_SetRole(SessionRole::kDedicated);
    net_SetConnectType(ConnectType::kLan);
    EXPECT_EQ(applied(), std::tuple("WPN_M4AUTO", kClassEngineer, 0, kWeaponNever, 0x3BF, 17));
    EXPECT_EQ(ServerSettings.max_kills, kNoScoreLimit);

    // Whoever comes as what the host forbids is the next thing that he allows.
    EXPECT_EQ(loadout_AllowedClass(kClassSniper), kClassGunner);
    GameRecord.class_mask = 1 << kClassMedic;
    EXPECT_EQ(loadout_AllowedClass(kClassEngineer), kClassMedic);
}

}  // namespace

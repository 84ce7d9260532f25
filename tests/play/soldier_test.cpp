// The player's own body, moved by the keys and the mouse.
#include <gmock/gmock.h>

#include "characters/animation/actions.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "netgame/game_standing.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "tools/island/storage_writer.h"
#include "tools/picture.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr int32_t kNorth = kQuarterTurn, kSouth = -kQuarterTurn;

double InMetres(int32_t length) { return length / 65536.0; }

// A single soldier with a carbine on the island.
class Recruit : public ScriptedPlayer {
public:
    explicit Recruit(const std::string& mission, const Bytes& other_heights = {}) {
        if (!other_heights.empty()) Folder().Put("isle1.lod", other_heights);
        PutMission(Folder(), "drill", "terrain isle1\nhour 10\nweapon WPN_CARBINE\n" + mission);
        if (!StartMission("drill.bms")) throw std::runtime_error("the mission does not start");
    }

    FixVec3 Position() const { return Soldier().loc.pos; }
    bool Is(DcbFlag flag) const { return Soldier().flags.Has(flag); }
    double PelvisHeight() const { return InMetres(Position().z - polytrn_GetHeightInterp(Position().x, Position().y)); }
    double EyeHeight() const { return PelvisHeight() + InMetres(Soldier().view_offset.z); }

    // Metres a second with the key held, once he is under way.
    FixVec3 PaceWith(int key) {
        Hold(key);
        Wait(Seconds(1));
        const FixVec3 from = Position();
        Wait(125);
        const FixVec3 way = Position() - from;
        Release(key);
        Wait(Seconds(1));
        return math_ShiftRight(way, 1);
    }

    void TakePosture(int key) {
        Press(key);
        Wait(Seconds(1));
    }
};

}  // namespace

PLAY(Soldier, RunsWalksCrouchesCrawlsAndRolls) {
    Recruit player("start 264 -660");
    player.Wait(Seconds(1));
    EXPECT_NEAR(player.PelvisHeight(), 0.94, 0.03);
    EXPECT_NEAR(player.EyeHeight(), 1.65, 0.1);

    EXPECT_NEAR(InMetres(player.PaceWith('W').y), 4.5, 0.2);
    EXPECT_NEAR(InMetres(player.PaceWith('S').y), -1.5, 0.2);
    EXPECT_NEAR(InMetres(player.PaceWith('A').x), -1.5, 0.2);
    player.Click(Button::kRight);
    EXPECT_NEAR(InMetres(player.PaceWith('W').y), 1.5, 0.2) << "nobody runs with the sights up";
    player.Click(Button::kRight);

    player.TakePosture('X');
    EXPECT_NEAR(player.EyeHeight(), 1.1, 0.15);
    EXPECT_NEAR(InMetres(player.PaceWith('W').y), 1, 0.3);

    player.TakePosture('Z');
    EXPECT_LT(player.EyeHeight(), 0.6);
    EXPECT_NEAR(InMetres(player.PaceWith('W').y), 0.5, 0.2);
    const FixVec3 before_the_roll = player.Position();
    player.Hold('E');
    EXPECT_TRUE(player.WaitUntil([&] { return player.Soldier().anim_request == kAnimRollRight; }, 8));
    player.Release('E');
    const auto lies_still = [&] { return player.Soldier().anim_request == kAnimIdleProne; };
    EXPECT_TRUE(player.WaitUntil(lies_still, Seconds(2)));
    EXPECT_NEAR(player.Soldier().head_roll / double{kOneDegree}, 0, 6) << "he sees the world upside down";
    EXPECT_GT(InMetres(player.Position().x - before_the_roll.x), 0.5);
    EXPECT_NEAR(InMetres(player.PaceWith('E').x), 0.95, 0.1) << "with the key held he rolls on";
    EXPECT_TRUE(player.WaitUntil(lies_still, Seconds(2)));

    player.TakePosture('C');
    EXPECT_NEAR(player.EyeHeight(), 1.65, 0.1);
}

PLAY(Soldier, LeansAndJumpsOnceForEachPress) {
    Recruit player("start 264 -660");
    player.Wait(Seconds(1));
    const FixVec3 upright = player.Soldier().view_offset;
    player.Hold('Q');
    player.Wait(Seconds(2));
    EXPECT_NEAR(player.Soldier().lean / double{kOneDegree}, -67.5, 0.5);
    EXPECT_LT(InMetres(player.Soldier().view_offset.x - upright.x), -0.25);
    player.Picture("leaning");
    player.Release('Q');
    player.Wait(Seconds(2));

    player.Hold(' ');
    double highest = 0;
    int jumps = 0;
    for (int tick = 0; tick < Seconds(4); ++tick) {
        const bool was_airborne = player.Is(kAirborne);
        player.Wait(1);
        jumps += player.Is(kAirborne) && !was_airborne;
        highest = std::max(highest, player.PelvisHeight());
    }
    EXPECT_EQ(jumps, 1);
    EXPECT_NEAR(highest, 0.94 + 1.16, 0.15);
    EXPECT_EQ(player.Soldier().hit_points, player.Soldier().def->hit_points);
}

PLAY(Soldier, SwimsDivesAndWadesAshore) {
    Recruit player("start 262 -790 heading 180");
    const auto eye_over_water = [&] {
        return InMetres(player.Position().z + player.Soldier().view_offset.z - EnvDef.water_level);
    };
    player.Hold('W');
    ASSERT_TRUE(player.WaitUntil([&] { return player.Is(kInWater); }, Seconds(60), 4));
    ASSERT_TRUE(player.WaitUntil([&] { return player.PelvisHeight() > 4; }, Seconds(120), 16));
    EXPECT_EQ(player.Soldier().anim_request, kAnimSwimForward);
    EXPECT_NEAR(eye_over_water(), 0.2, 0.2);
    player.Picture("swimming");

    player.Face(kSouth, math_Degrees(-60));
    player.Wait(Seconds(3));
    EXPECT_LT(eye_over_water(), -1.5);
    EXPECT_GT(GameStanding.breath_used, 4);
    player.Face(kNorth);
    player.Picture("diving");
    player.Release('W');
    EXPECT_TRUE(player.WaitUntil([&] { return eye_over_water() > 0; }, Seconds(20))) << "he floats up by himself";
    player.Wait(2);
    EXPECT_EQ(GameStanding.breath_used, 0);

    player.Hold('W');
    ASSERT_TRUE(player.WaitUntil([&] { return !player.Is(kInWater); }, Seconds(150), 16));
    player.Wait(Seconds(2));
    EXPECT_EQ(player.Soldier().anim_request, kAnimRun3);
}

PLAY(Soldier, ClimbsALadderUpAndDown) {
    Recruit player("start 264 -656\nplace Lookout 264 -650 heading 180 key 1");
    const DCB& tower = *dcb_FindByKey(1);
    const auto feet = [&] { return InMetres(player.Position().z - tower.loc.pos.z) - 0.94; };

    player.Face(kNorth, math_Degrees(-5));
    player.Hold('W');
    player.Wait(Seconds(2));
    EXPECT_FALSE(player.Is(kOnLadder)) << "he has to look up";
    player.Face(kNorth, math_Degrees(30));
    ASSERT_TRUE(player.WaitUntil([&] { return feet() > 2; }, Seconds(5)));

    player.Release('W');
    player.Wait(Seconds(0.5));
    const double rung = feet();
    player.Wait(Seconds(3));
    EXPECT_TRUE(player.Is(kOnLadder));
    EXPECT_NEAR(feet(), rung, 0.02);
    player.Picture("on_the_ladder");

    player.Hold('W');
    ASSERT_TRUE(player.WaitUntil([&] { return !player.Is(kOnLadder); }, Seconds(8)));
    player.Release('W');
    player.Wait(Seconds(2));
    EXPECT_NEAR(feet(), 5, 0.05);
    EXPECT_EQ(player.Soldier().parent, &tower);
    EXPECT_NEAR(player.Soldier().loc.pitch, 0, kOneDegree) << "his view comes level";
    player.Picture("on_the_lookout");

    player.Face(kSouth, math_Degrees(-30));
    player.Hold('W');
    ASSERT_TRUE(player.WaitUntil([&] { return player.Is(kOnLadder); }, Seconds(3)));
    ASSERT_TRUE(player.WaitUntil([&] { return !player.Is(kOnLadder); }, Seconds(10)));
    EXPECT_NEAR(player.PelvisHeight(), 0.94, 0.1);
    EXPECT_EQ(player.Soldier().hit_points, player.Soldier().def->hit_points);
}

PLAY(Soldier, LandsUnhurtByParachute) {
    Recruit player("weapon WPN_PARACHUTE\nstart 264 -660 above 120");
    ASSERT_TRUE(player.WaitUntil([&] { return player.Is(kParachuteOpen); }, Seconds(3)));
    player.Hold('W');
    player.Wait(Seconds(3));
    EXPECT_NEAR(InMetres(player.Soldier().vel.z) * 62.5, -6.8, 0.6);
    player.Face(kNorth, math_Degrees(70));
    player.Picture("canopy_from_below");
    player.Face(kNorth);
    player.Picture("under_the_canopy");

    ASSERT_TRUE(player.WaitUntil([&] { return !player.Is(kAirborne); }));
    EXPECT_GT(InMetres(player.Position().y), -660 + 50) << "he steers it";
    player.Wait(Seconds(2));
    EXPECT_EQ(player.Soldier().hit_points, player.Soldier().def->hit_points);
    EXPECT_FALSE(player.Is(kParachuteOpen));
    EXPECT_THAT(player.Soldier().canopy, testing::Each(0));
    EXPECT_FALSE(player.Soldier().flags2.Has(DcbFlag2::kHasParachute)) << "it serves once";
}

PLAY(Soldier, IsHurtByALongFallAndHealedByAZone) {
    Recruit player("start 264 -660 above 8.5\nzone heal 4 254 -650 274 -630");
    const int whole = player.Soldier().def->hit_points;
    player.Wait(Seconds(4));
    const int hurt = player.Soldier().hit_points;
    EXPECT_THAT(hurt, testing::AllOf(testing::Gt(0), testing::Lt(whole - 20)));
    player.Wait(Seconds(4));
    EXPECT_EQ(player.Soldier().hit_points, hurt);

    ASSERT_TRUE(player.WalkTo(Metres(264, -640)));
    EXPECT_TRUE(player.WaitUntil([&] { return player.Soldier().hit_points == whole; }, Seconds(12), 16));
    player.Wait(Seconds(1));
    EXPECT_EQ(player.Soldier().hit_points, whole);
}

PLAY(Soldier, SlidesDownACliffAndCannotClimbIt) {
    // A plateau whose southern edge, at y = -500, falls by 8 m in 5.
    Grid<uint16_t> heights(1024, 1024, 0);
    for (size_t i = 0; i < heights.cells.size(); ++i) {
        const int beyond_the_edge = static_cast<int>(i / 1024) - 500;
        heights.cells[i] = static_cast<uint16_t>(40 * 256 - 410 * std::clamp(beyond_the_edge, 0, 5));
    }
    Recruit player("start 264 -501 z 38.4", PackLodStorage(heights.cells, {}));
    ASSERT_TRUE(player.WaitUntil([&] { return player.Is(kSliding); }, Seconds(1)));
    ASSERT_TRUE(player.WaitUntil([&] { return player.Position().y < math_FloatToFix(-504.5); }, Seconds(8)));

    player.Hold('W');
    for (int attempt = 0; attempt < 10; ++attempt) {
        player.Press(' ');
        player.Wait(Seconds(0.8));
        EXPECT_LT(InMetres(player.Position().y), -503);
    }
}

// The house's door is on its east side, and its walls are 0.3 m thick.
PLAY(Soldier, CannotPassAWallHoweverHeRunsAtIt) {
    Recruit player("start 256 -650\nplace House 264 -650 heading 90 key 1");
    const DCB& house = *dcb_FindByKey(1);
    const auto is_inside = [&] {
        const FixVec3 at = player.Position() - house.loc.pos;
        return std::abs(InMetres(at.x)) < 2.7 && std::abs(InMetres(at.y)) < 3.7;
    };
    const auto is_past_the_wall = [&] {
        return InMetres(player.Position().x - house.loc.pos.x) > -2.7;
    };  // or its corner

    for (const int posture : {'C', 'X', 'Z'}) {
        for (const double aside : {0.0, 1.3, -2.2, 3.5, -3.7}) {
            player.TakePosture('C');
            ASSERT_TRUE(player.WalkTo(house.loc.pos + Metres(posture == 'C' ? -7 : -4, aside / 2), 0.4));
            player.Press(posture);
            player.Face(math_Bearing(house.loc.pos + Metres(-2.7, aside) - player.Position()));
            player.Hold('W');
            for (int attempt = 0; attempt < 5 && !player.WaitUntil(is_past_the_wall, Seconds(0.7), 2); ++attempt) {
                if (attempt % 2) player.Press(' ');
            }
            ASSERT_FALSE(is_inside()) << char(posture) << ' ' << aside;
            player.Release('W');
        }
    }

    player.TakePosture('C');
    for (const FixVec3 corner : {Metres(-5, -6), Metres(6, -6), Metres(6, 0), Metres(1, 0)}) {
        ASSERT_TRUE(player.WalkTo(house.loc.pos + corner, 0.4));
    }
    EXPECT_TRUE(is_inside()) << "the door lets him in";
    EXPECT_NE(player.Soldier().interior_refs[0], 0u);
    EXPECT_EQ(player.Soldier().parent, &house);
}

PLAY(Soldier, HisAimSwaysAndLessWhenHeLies) {
    Recruit player("start 264 -660");
    const auto sway = [&] {
        player.Wait(Seconds(3));
        int32_t most = 0;
        for (int tick = 0; tick < Seconds(12); tick += 8) {
            const int32_t before = player.Soldier().loc.pitch;
            player.Wait(8);
            most = std::max(most, math_Abs(player.Soldier().loc.pitch - before));
        }
        return most;
    };
    EXPECT_EQ(sway(), 0) << "from the hip";
    player.Click(Button::kRight);
    const int32_t standing = sway();
    player.Press('Z');
    const int32_t lying = sway();
    ASSERT_TRUE(LocalPlayer.aimed);
    EXPECT_GT(lying, 0);
    EXPECT_LT(lying, standing * 3 / 4);
}

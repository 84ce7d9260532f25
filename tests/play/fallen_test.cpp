// How the dead lie, and what he sees who has got up again.
#include "characters/animation/skeleton.h"
#include "characters/chase_camera.h"
#include "code/dcb_pool.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "render/models/gpm_model.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "terrain/query.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"

namespace {

// North of the farm, where the ground rises by a third.
FixVec3 FindHillside() {
    for (int x = 200; x < 600; x += 3) {
        for (int y = -480; y < -200; y += 3) {
            const auto rise = [&](int from) {
                const FixVec3 low = Metres(x, y + from), high = Metres(x, y + from + 4);
                return (polytrn_GetHeightInterp(high.x, high.y) - polytrn_GetHeightInterp(low.x, low.y)) /
                       (4.0 * kFixOne);
            };
            if (std::abs(rise(-4) - 0.35) < 0.04 && std::abs(rise(0) - 0.35) < 0.04) return Metres(x, y);
        }
    }
    throw std::runtime_error("the island has no such hillside");
}

void PutOnGround(DCB& person, FixVec3 place) {
    person.loc.pos = person.prev_loc.pos = {place.x, place.y, polytrn_GetHeightInterp(place.x, place.y) + kFixOne};
}

void ExpectLevelView() {
    EXPECT_LT(math_Abs(ChaseCamera.view.pitch), math_Degrees(3));
    EXPECT_LT(math_Abs(ChaseCamera.view.roll), math_Degrees(3));
}

}  // namespace

PLAY(Fallen, LieAlongTheSlopeWhicheverWayTheyFall) {
    ScriptedPlayer player({.ticks_per_frame = 30});
    std::string mission = "terrain isle1\nhour 10\nstart 262 -700\n";
    for (int i = 0; i < 4; ++i)
        mission += "place \"Galesworn Rifleman\" " + std::to_string(270 + 5 * i) + " -700 blind\n";
    PutMission(player.Folder(), "hill", mission);
    ASSERT_TRUE(player.StartMission("hill.bms"));

    const FixVec3 hillside = FindHillside();
    PutOnGround(player.Soldier(), hillside + Metres(7, 0));
    int side = 0;
    for (PersonDcb& enemy : dcb_People()) {
        if (&enemy == &player.Soldier()) continue;
        PutOnGround(enemy, hillside + Metres(side % 2 * 3 - 1.5, side / 2 * 3 - 1.5));
        enemy.death_action = kAnimDeathBullet + side++;
        enemy.hit_points = 0;
    }
    player.Wait(Seconds(4));
    player.AimAt({hillside.x, hillside.y, polytrn_GetHeightInterp(hillside.x, hillside.y)});
    player.Picture("fallen_on_a_slope");

    for (const PersonDcb& enemy : dcb_People()) {
        if (&enemy == &player.Soldier()) continue;
        BoneMatrices bones;
        anim_ComputeBones(bones, enemy);
        for (const BodyPart part : {kPartHead, kPartPelvis, kPartLeftFoot, kPartRightFoot}) {
            const FixVec3 at =
                math_VecFromD3D(mtx_TransformPoint(bones[part], enemy.graphic->levels[0]->sub_objects[part].pivot));
            EXPECT_NEAR(at.z - polytrn_GetHeightInterp(at.x, at.y), 0.13 * kFixOne, 0.15 * kFixOne)
                << anim_ActionName(enemy.anim_request) << part;
        }
    }
}

PLAY(Fallen, SeesNoSlantingWorldWhenHeIsBack) {
    ScriptedPlayer player;
    ASSERT_TRUE(HostMission(player, "name \"The Hill\"\ngame team_deathmatch\nterrain isle1\nstart 262 -700",
                            SessionRole::kPlayingHost));
    PutOnGround(player.Soldier(), FindHillside());
    player.Soldier().loc.yaw = 0;  // along the slope
    player.Soldier().hit_points = 0;
    player.Wait(Seconds(4));
    ASSERT_GT(math_Abs(player.Soldier().loc.roll), math_Degrees(10));
    server_RespawnPlayer(*server_LocalPlayer(), 0);
    player.Wait(4);
    player.Picture("back_from_the_slope");
    ExpectLevelView();
}

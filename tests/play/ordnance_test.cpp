// What the player's rounds and ordnance do, played in the field above the south beach. He looks along y.
#include "characters/animation/actions.h"
#include "characters/animation/body_parts.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "code/weapons/weapondef.h"
#include "hud/marks/hit_directions.h"
#include "mission/placement_rec.h"
#include "server/players.h"
#include "session/game_record.h"
#include "terrain/query.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "tests/support/seen_effects.h"
#include "weapons/collision/posed_hull.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

// Enemies that stand where they are put, and notice nothing.
std::string Dummy(const std::string& place, int key) {
    return "place \"Galesworn Rifleman\" " + place + " heading 180 side 2 blind guard key " + std::to_string(key) +
           "\n";
}

DCB& Object(int key) { return *dcb_FindByKey(key); }
bool IsDown(int key) { return !dcb_FindByKey(key) || Object(key).hit_points <= 0; }
bool IsUnhurt(int key) { return Object(key).hit_points == Object(key).def->hit_points; }

FixVec3 Bone(int key, BodyPart bone) {
    const PosedHull skeleton(Object(key));
    return math_TransformPoint(skeleton.Matrix(bone), skeleton.Shape(bone).centre);
}

const RoundSlot* RoundInFlight(std::string_view ammo) {
    for (const RoundSlot& round : rounds_GetTable()) {
        if (rounds_IsActive(round) && round.ammo_type == ammo_FindByName(ammo)) return &round;
    }
    return nullptr;
}

class PlayerInField : public ScriptedPlayer {
public:
    PlayerInField(const std::string& weapon, const std::string& more) {
        PutMission(
            Folder(), "field",
            "terrain isle1\nhour 11\nweapon WPN_PISTOL\nweapon " + weapon + "\nstart 262 -660 heading 0\n" + more);
        if (!StartMission("field.bms")) throw std::runtime_error("the mission does not start");
        Wait(Seconds(1));
        EXPECT_TRUE(Take(weapon));
    }

    void RaiseSights() {
        Click(Button::kRight);
        Wait(Seconds(1));
    }

    void ShootAt(FixVec3 point) {
        EXPECT_TRUE(AimAt(point));
        Click();
        Wait(Seconds(1));
    }

    // Answers the round once it is on its way.
    const RoundSlot& Launch(std::string_view ammo) {
        Click();
        if (!WaitUntil([&] { return RoundInFlight(ammo) != nullptr; }, Seconds(3)))
            throw std::runtime_error("nothing is fired");
        return *RoundInFlight(ammo);
    }

    void WaitForEndOf(const RoundSlot& round) {
        EXPECT_TRUE(WaitUntil([&] { return !rounds_IsActive(round); }, Seconds(30), 4));
        Wait(4);
    }
};

}  // namespace

PLAY(Shooting, GoesThroughAPaneAndNotThroughTheWallBesideIt) {
    PlayerInField player("WPN_CARBINE", "place \"Glazed Wall\" 262 -652 heading 0 key 9\n" + Dummy("262 -650", 1) +
                                            Dummy("264.2 -650", 2));
    player.Picture("pane_whole");
    player.RaiseSights();
    player.ShootAt(Bone(2, kPartHead));
    EXPECT_TRUE(IsUnhurt(2));
    EXPECT_EQ(Object(9).hit_parts, 0u);
    player.ShootAt(Bone(1, kPartHead));
    EXPECT_TRUE(IsDown(1));
    EXPECT_EQ(Object(9).hit_parts, PartBit(1));
}

PLAY(Shooting, OneShotKillsInTheHeadAndNotInTheFoot) {
    PlayerInField player("WPN_CARBINE", Dummy("260 -650", 1) + Dummy("264 -650", 2));
    player.RaiseSights();
    player.ShootAt(Bone(1, kPartLeftFoot));
    EXPECT_FALSE(IsUnhurt(1) || IsDown(1));
    player.ShootAt(Bone(2, kPartHead));
    EXPECT_TRUE(IsDown(2));
}

// When this fails, a bullet that misses him makes no sound either.
PLAY(Shooting, ARoundThatPassesHimShowsFromWhere) {
    PlayerInField player("WPN_CARBINE", Dummy("262 -620", 1));
    const FixVec3 muzzle = Object(1).loc.pos + Metres(0, 0, 1);
    const FixVec3 way = player.Soldier().loc.pos + Metres(2, 0, 1) - muzzle;
    rounds_Fire({.loc = {muzzle, math_Bearing(way), math_Elevation(way)},
                 .shooter = &Object(1),
                 .ammo = ammo_FindByName("AMMO_556")});
    EXPECT_TRUE(player.WaitUntil([] { return hud_LitHitRings(kQuarterTurn).wide.missed.any(); }, 10));
}

// The sun's rays are traced like any line, and his eye lies within his own sphere.
PLAY(Shooting, TheSunDazzlesHimUnlessARoofIsInTheWay) {
    PlayerInField player("WPN_CARBINE", "place House 262 -650 heading 180\n");
    const auto stare = [&] {
        player.Face(math_Bearing(env_SunDirection()), math_Elevation(env_SunDirection()));
        for (int frame = 0; frame < 60; ++frame) player.Wait(1);
        return sky_GlareAmount(false).flash;
    };
    EXPECT_GT(stare(), 100);
    ASSERT_TRUE(player.WalkTo(Metres(262, -650), 0.5));
    EXPECT_EQ(stare(), 0);
}

PLAY(Ordnance, TheKnifeKillsOnlyAtArmsLength) {
    PlayerInField player("WPN_KNIFE", Dummy("262 -656", 1));
    player.ShootAt(Bone(1, kPartChest));
    EXPECT_TRUE(IsUnhurt(1));
    ASSERT_TRUE(player.WalkTo(Object(1).loc.pos, 1.5));
    player.Picture("knife");
    player.ShootAt(Bone(1, kPartChest));
    EXPECT_TRUE(IsDown(1) && Object(1).flags2.Has(DcbFlag2::kKnifed));
}

// The house hides the enemy; the wall beyond its corner throws the grenade back to him.
PLAY(Ordnance, AGrenadeGoesRoundACorner) {
    PlayerInField player(
        "WPN_GRENADE",
        "place House 258.4 -650 heading 90\nplace \"Glazed Wall\" 263.6 -642 heading 60\n" + Dummy("257.5 -644", 1));
    player.AimAt(Metres(262.3, -641, 0) +
                 FixVec3{0, 0, polytrn_GetHeightInterp(262 << 16, -641 << 16) + 13 * kFixOne / 2});
    const RoundSlot& grenade = player.Launch("AMMO_GRENADE");
    player.Wait(10);
    player.Picture("grenade");
    player.WaitForEndOf(grenade);
    EXPECT_TRUE(los_TraceSimple(player.Soldier().loc.pos, grenade.loc.pos + Metres(0, 0, 1), nullptr).hit);
    EXPECT_TRUE(IsDown(1));
    EXPECT_EQ(player.Soldier().hit_points, player.Soldier().def->hit_points);
}

PLAY(Ordnance, AStunGrenadeDazesAndDoesNotKill) {
    PlayerInField player("WPN_GRENADEFB", Dummy("262 -644", 1));
    player.AimAt(Object(1).loc.pos - Metres(0, 2, 0));
    player.WaitForEndOf(player.Launch("AMMO_STUN"));
    player.Wait(Seconds(1));
    EXPECT_EQ(Object(1).anim_request, kAnimBurn);
    EXPECT_FALSE(IsDown(1));
}

PLAY(Ordnance, ASatchelWaitsForItsDetonator) {
    PlayerInField player("WPN_SATCHEL", "place \"Gun Truck\" 262 -654 heading 90 side 2 key 1\n");
    player.WaitForEndOf(player.Launch("satchel"));
    player.AimAt(Object(1).loc.pos);
    player.Picture("satchel");
    ASSERT_TRUE(player.WalkTo(Metres(262, -680)));
    EXPECT_TRUE(player.Take("WPN_DETONATOR"));
    EXPECT_TRUE(IsUnhurt(1));
    player.ShootAt(Object(1).loc.pos);
    EXPECT_TRUE(IsDown(1));
}

PLAY(Ordnance, AnEnemyWalksIntoAClaymore) {
    PlayerInField player("WPN_CLAYMORE",
                         "route 1 once 262 -630, 262 -670\nplace \"Galesworn Rifleman\" 262 -622 heading 180 side 2 "
                         "blind route 1 key 1\n");
    const RoundSlot& claymore = player.Launch("claymore");
    player.WaitForEndOf(claymore);
    const FixVec3 laid = claymore.loc.pos;
    player.AimAt(laid);
    player.Picture("claymore");
    EXPECT_TRUE(IsUnhurt(1));
    ASSERT_TRUE(player.WaitUntil([] { return IsDown(1); }, Seconds(60), 4));
    EXPECT_NEAR(math_FlatLength(Object(1).loc.pos - laid), 6 * kFixOne, kFixOne);
    EXPECT_EQ(Object(1).killer, &player.Soldier());
    EXPECT_EQ(player.Soldier().hit_points, player.Soldier().def->hit_points);
}

PLAY(Ordnance, ARocketDestroysACar) {
    PlayerInField player("WPN_LAUNCHER", "place \"Scout Car\" 262 -620 heading 90 side 2 key 1\n");
    player.RaiseSights();
    player.AimAt(Object(1).loc.pos + Metres(0, 0, 0.8));
    const RoundSlot& rocket = player.Launch("AMMO_ROCKET");
    player.Wait(3);
    player.Picture("rocket");
    player.WaitForEndOf(rocket);
    EXPECT_TRUE(IsDown(1));
}

PLAY(Ordnance, ARocketIsSeenToExplodeOnTheManItStrikes) {
    PlayerInField player("WPN_LAUNCHER", Dummy("262 -635", 1));
    GameRecord.no_blood = true;  // which hides his wound alone
    player.RaiseSights();
    player.AimAt(Bone(1, kPartChest));
    player.WaitForEndOf(player.Launch("AMMO_ROCKET"));
    EXPECT_TRUE(IsEffectSeen("Effect_LargeAirExp"));
    player.Picture("rocket_on_man");
    EXPECT_TRUE(IsDown(1));
}

PLAY(Ordnance, AMortarShellComesDownWhereItWasForetold) {
    PlayerInField player("WPN_MORTAR", Dummy("262 -520", 1));
    const auto beyond = [] { return LocalPlayer.impact_point.y - Object(1).loc.pos.y; };
    for (int nudge = 0; nudge < 400 && beyond() < -kFixOne; ++nudge) {
        player.MoveMouse(0, -2);
        player.Wait(2);
    }
    const FixVec3 foretold = LocalPlayer.impact_point;
    ASSERT_LT(math_Distance(foretold, Object(1).loc.pos), 3 * kFixOne);
    player.Picture("mortar");
    const RoundSlot& shell = player.Launch("AMMO_60MM_MORTAR");
    player.WaitForEndOf(shell);
    EXPECT_LT(math_Distance(shell.loc.pos, foretold), 12 * kFixOne);
    EXPECT_TRUE(IsDown(1));
}

PLAY(Ordnance, TheSeekerFiresOnlyWithALockAndThenFindsItsTarget) {
    PlayerInField player("WPN_SEEKER", "place \"Scout Car\" 262 -540 heading 90 side 2 key 1\n");
    player.RaiseSights();
    player.Face(math_Degrees(130), math_Degrees(10));
    player.Wait(Seconds(1));
    player.Click();
    player.Wait(Seconds(1));
    EXPECT_EQ(rounds_CountActive(), 0);

    player.AimAt(Object(1).loc.pos + Metres(8, 0, 14));
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().placement_rec->lock_on; }, Seconds(5)));
    player.WaitForEndOf(player.Launch("AMMO_SEEKER"));
    EXPECT_TRUE(IsDown(1));
}

PLAY(Ordnance, ABarrageFallsWhereHeCalledIt) {
    std::string camp;
    for (int i = 0; i < 25; ++i)
        camp += Dummy(std::to_string(202 + i % 5 * 30) + " " + std::to_string(-715 + i / 5 * 30), i + 1);
    PlayerInField player("WPN_RADIO", camp);
    player.Soldier().flags.Set(DcbFlag::kIndestructible);  // he stays to watch
    const RoundSlot& barrage = player.Launch("AMMO_BARRAGE");
    player.Wait(Seconds(11));
    EXPECT_EQ(RoundInFlight("ARTYRND"), nullptr);
    player.WaitForEndOf(barrage);
    EXPECT_EQ(rounds_CountActive(), 10);
    EXPECT_TRUE(player.WaitUntil([] { return rounds_CountActive() == 0; }, Seconds(15), 8));
    int down = 0;
    for (int key = 1; key <= 25; ++key) down += IsDown(key);
    EXPECT_GE(down, 5);
    EXPECT_EQ(server_FindPlayerByObject(player.Soldier())->shot_count, 1) << "the shells count in his statistics";
}

PLAY(Ordnance, AMissionsSquibWalksItsShotsToItsMarker) {
    PlayerInField player("WPN_CARBINE",
                         "place Effect 272 -645 above 8 as far_end\nplace \"Strafing Run\" 252 -645 above 8 heading 90 "
                         "as run aims_at far_end\n" +
                             Dummy("255 -645", 1) + Dummy("271 -645", 2) + Dummy("262 -640", 3) +
                             "when always after 4 do destroy run\n");
    ASSERT_TRUE(player.WaitUntil([] { return !IsUnhurt(1); }, Seconds(6)));
    EXPECT_TRUE(IsUnhurt(2));
    player.Wait(Seconds(2));
    EXPECT_FALSE(IsUnhurt(2));
    EXPECT_TRUE(IsUnhurt(3));
}

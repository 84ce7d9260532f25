// tests/characters/animation/skeleton_test.cpp
//
// The skeleton's rules, and the sample soldiers' clips as the game plays them.
#include "characters/animation/skeleton.h"

#include <gmock/gmock.h>

#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "tests/support/armoury.h"
#include "tools/models/body_frame.h"

namespace {

using testing::ElementsAre;

// In metres and the world's axes.
Vec3 InWorld(Vec3 device) { return {device.z, -device.x, device.y}; }
Vec3 InDevice(Vec3 world) { return {-world.y, world.z, world.x}; }

class Skeleton : public testing::Test {
protected:
    Skeleton() { animmap_Init(); }

    // Without a map he is at rest.
    DCB& Soldier(std::string_view model, std::string_view map = "") {
        DCB& soldier = pools_.Add(PoolId::kPeople);
        soldier.graphic = modelgpm_LoadByName(model);
        soldier.hit_points = 100;
        soldier.flags.SetIf(model == "soldier", DcbFlag::kPlayer);
        if (!map.empty()) anim_AttachToDcb(soldier, *animmap_Load(map, 0));
        return soldier;
    }

    // On flat ground at height 0, moved by his clip alone.
    static void Tick(DCB& soldier, int32_t action, int32_t upper, int ticks = 1) {
        soldier.anim_request = action;
        soldier.anim_upper_request = upper;
        for (; ticks > 0; --ticks) {
            const AnimMotion motion = anim_UpdateDcb(soldier);
            soldier.loc.pos = {soldier.loc.pos.x + motion.x, soldier.loc.pos.y + motion.y, motion.h};
        }
    }

    static Vec3 Place(const DCB& soldier, int part, Vec3 at_rest) {
        BoneMatrices bones;
        anim_ComputeBones(bones, soldier);
        return InWorld(mtx_TransformPoint(bones[part], InDevice(at_rest)));
    }

    static std::vector<long> YawsOfParts(const DCB& soldier) {
        std::vector<long> yaws;
        for (int part = 0; part < kBodyPartCount; ++part) {
            const Vec3 ahead = Place(soldier, part, {1, 0, 0}) - Place(soldier, part, {});
            yaws.push_back(std::lround(std::atan2(ahead.y, ahead.x) * 180 / std::numbers::pi));
        }
        return yaws;
    }

    SampleGame game_;
    ArmouryScope scope_;
    ObjectPools pools_;
};

TEST_F(Skeleton, TwistsFromHipsToHandsAndEachLegStepsByItself) {
    DCB& soldier = Soldier("soldier");
    soldier.anim_request = kAnimIdle;
    soldier.loc.yaw = math_Degrees(40);
    soldier.step_yaw_a = math_Degrees(-7);
    soldier.step_yaw_b = math_Degrees(9);
    EXPECT_THAT(YawsOfParts(soldier),
                ElementsAre(0, 20, 30, 30, 30, 30, 30, -7, 9, 30, 30, -7, 9, 30, 40, 30, 30, -7, 9));

    soldier.anim_request = kAnimIdleProne;
    EXPECT_THAT(YawsOfParts(soldier), ElementsAre(0, 0, 0, 0, 0, 30, 30, -7, 9, 30, 30, -7, 9, 0, 40, 30, 30, -7, 9));

    ItemDefS mount = {};
    soldier.controlled = &pools_.Add(PoolId::kVehicles, &mount);
    soldier.ride_state = SeatKind::kDriver;
    EXPECT_THAT(YawsOfParts(soldier), ElementsAre(0, 0, 0, 0, 0, 0, 0, -7, 9, 0, 0, -7, 9, 40, 40, 0, 0, -7, 9));
    soldier.ride_state = SeatKind::kGunner;
    EXPECT_THAT(YawsOfParts(soldier),
                ElementsAre(0, 0, 0, -10, -10, -10, -10, -7, 9, -10, -10, -7, 9, 40, 40, -10, -10, -7, 9));
    mount.sounds.phrase_set = 3;
    EXPECT_THAT(YawsOfParts(soldier), ElementsAre(0, 0, 0, 0, 0, 0, 0, -7, 9, 0, 0, -7, 9, 0, 0, 0, 0, -7, 9));
}

TEST_F(Skeleton, HisEyeGoesWithHisPlaceAndHisView) {
    DCB& soldier = Soldier("soldier");
    soldier.loc.pos = {10 * kFixOne, 20 * kFixOne, kFixOne};
    const auto off = [&](Vec3 expected) {
        return vec_Length(InWorld(mtx_Translation(anim_ComputeBodyPoints(soldier).head)) - expected);
    };
    EXPECT_LT(off({10.105f, 20, 1.77f}), 0.001f);
    soldier.loc.yaw = soldier.prev_loc.yaw = kQuarterTurn;
    EXPECT_LT(off({10, 20.105f, 1.77f}), 0.001f);
    soldier.loc.pitch = math_Degrees(30);
    EXPECT_LT(off({10, 20.017f, 1.8f}), 0.001f);
}

TEST_F(Skeleton, OnlyAPlayerShowsHisUpperLayerAndALostPartIsNotAnimated) {
    for (const char* model : {"soldier", "guardrifle"}) {
        DCB& soldier = Soldier(model, "soldier");
        Tick(soldier, kAnimIdle, kAnimIdle, 20);
        const float low = Place(soldier, kPartLeftHand, models::kWrist).z;
        Tick(soldier, kAnimIdle, kAnimBinoculars, 20);
        EXPECT_EQ(Place(soldier, kPartLeftHand, models::kWrist).z - low > 0.2f, soldier.flags.Has(DcbFlag::kPlayer));

        soldier.hit_parts = PartBit(kPartChest);
        EXPECT_EQ(YawsOfParts(soldier)[kPartChest], 0);
    }
}

// The builder has its own copy of how a weapon lies in the hand. Were they to differ, it would point askew.
TEST_F(Skeleton, AComputerSoldiersMuzzleIsWhereAPlayersWouldBe) {
    DCB &computer = Soldier("guardrifle", "soldier"), &player = Soldier("soldier", "soldier");
    for (const int32_t action : {kAnimIdle3, kAnimIdleProne, kAnimRun3, kAnimReload}) {
        for (DCB* soldier : {&computer, &player}) Tick(*soldier, action, action, 40);
        const FixVec3 muzzle = math_TransformPoint(math_MatFromD3D(anim_ComputeBodyPoints(player).held),
                                                   modelgpm_LoadByName("rifle")->userpoints[0].position);
        EXPECT_LT(math_Length(soldier_GetAttachPlacement(computer, 1).pos - muzzle), kFixOne / 100) << action;
    }
    EXPECT_EQ(soldier_GetAttachPlacement(computer, 2), computer.loc);
}

TEST_F(Skeleton, OnLevelGroundFeetNeitherSlideNorSink) {
    std::vector<int32_t> gaits = {kAnimJogForward, kAnimIdle, kAnimIdleCrouch};
    for (int32_t action = kAnimWalkForward; action < kAnimProneForward; ++action) gaits.push_back(action);
    for (const int32_t action : gaits) {
        SCOPED_TRACE(anim_ActionName(action));
        DCB& soldier = Soldier("soldier", "soldier");
        Tick(soldier, action, action, 20);
        float lowest = 1, most_slip = 0;
        for (const float along : {-0.075f, 0.185f}) {  // heel and toes
            const auto sole = [&] {
                return Place(soldier, kPartLeftFoot, {models::kAnkle.x + along, models::kAnkle.y, models::kSoles});
            };
            std::optional<Vec3> set_down;
            for (int tick = 0; tick < 128; ++tick) {
                Tick(soldier, action, action);
                const Vec3 now = sole();
                lowest = std::min(lowest, now.z);
                if (now.z > 0.003f)
                    set_down.reset();
                else if (set_down)
                    most_slip = std::max(most_slip, vec_Length(now - *set_down));
                else
                    set_down = now;
            }
        }
        EXPECT_NEAR(lowest, -0.005f, 0.01f);
        EXPECT_LT(most_slip, 0.04f);
    }
}

TEST_F(Skeleton, TheDeadEndFlatOnTheGroundAwayFromTheShot) {
    constexpr Vec3 kAway[] = {{-1, 0, 0}, {0, 1, 0}, {1, 0, 0}, {0, -1, 0}};
    for (int32_t action = kAnimDeathGrenade; action <= kAnimLastDeath; ++action) {
        SCOPED_TRACE(anim_ActionName(action));
        DCB& soldier = Soldier("guardrifle", "rifleman");
        Tick(soldier, action, action, 120);
        for (int part = 0; part < kBodyPartCount; ++part) {
            EXPECT_NEAR(Place(soldier, part, models::kSkeleton[part].pivot).z, 0.16f, 0.15f) << part;
        }
        EXPECT_GT(vec_Dot(Place(soldier, kPartHead, models::kSkeleton[kPartHead].pivot), kAway[action % 4]), 1);
    }
}

}  // namespace

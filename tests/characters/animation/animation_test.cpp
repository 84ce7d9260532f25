// tests/characters/animation/animation_test.cpp
//
// Bone files, maps and layers: what plays when, and how it moves the body.
#include <gmock/gmock.h>
#include <zlib.h>

#include "characters/animation/pose.h"
#include "core/math/math_float.h"
#include "tests/support/damage.h"
#include "tests/support/object_pools.h"
#include "tests/support/scratch_folder.h"
#include "tools/clips/clip.h"

namespace {

using testing::ElementsAre;

// One bone at rest, walking at 1.5 m a second. Laid out by hand, so that it does not depend on our own writer.
Bytes SmallestFile(uint32_t rate = 31, uint32_t frames = 32, uint16_t flags = 1) {
    ByteWriter out;
    for (const uint32_t word : {0u, 0u, rate, frames, uint32_t{flags}, 1u, 80u,  180u,   276u, 1u,
                                0u, 0u, 0u,   0u,     frames,          0u, 228u, frames, 0u,   80u}) {
        out.U32(word);
    }
    out.Text("ROOT", 64);
    for (const int entry : {1, 0, 0, 0, 1, 0, 0, 0, 1}) out.F32(entry);
    for (const uint32_t word : {1, 224, 192}) out.U32(word);
    for (int key = 0; key < 2; ++key) out.Write(Quat{0, 0, 0, 1});
    out.U32(frames);
    for (int key = 0; key < 2; ++key) out.Write(RootKey{0, 0, 0.048f, 0.95f, 1.525f, AnimMarker::kLeftFoot});
    out.U32(0);
    out.U32(80);
    return out.bytes;
}

// It is told from others by its height.
clips::Clip Still(float height, int frames = 4, bool loops = true, int bones = 1) {
    return {.loops = loops,
            .frames = std::vector(frames + 1,
                                  clips::ClipFrame{.bones = std::vector<models::Frame>(bones), .height = height})};
}

class Animation : public testing::Test {
protected:
    ~Animation() override { animmap_Shutdown(); }

    void Put(const std::string& name, const clips::Clip& clip) const {
        folder_.Put(name + ".bad", clips::EncodeClip(clip));
    }

    PersonDcb& Soldier(std::string_view map_text) {
        folder_.PutText("man.adm", map_text);
        animmap_Init();
        DCB& soldier = pools_.Add(PoolId::kPeople);
        anim_AttachToDcb(soldier, *animmap_Load("MAN.3di", 0));
        return *AsPerson(&soldier);
    }

    static AnimMotion Play(DCB& soldier, int32_t action, int ticks) {
        soldier.anim_request = action;
        for (; ticks > 1; --ticks) anim_UpdateDcb(soldier);
        return anim_UpdateDcb(soldier);
    }

    static float Playing(const DCB& soldier) { return soldier.anim_main->file->root_keys[0].h; }

    ScratchFolder folder_;
    ObjectPools pools_;
};

// Maps, scripts and other machines name actions by these.
TEST_F(Animation, TheActionsHaveTheirAgreedNamesAndAttributes) {
    std::string names;
    ByteWriter words;
    for (int32_t action = 0; action < kAnimActionCount; ++action) {
        names.append(action > 0 ? "\n" : "").append(anim_ActionName(action));
        words.U32(anim_Flags(action).Bits());
    }
    EXPECT_EQ(crc32(0, AsBytes(names).data(), names.size()), 0x094E8F3Eu);
    EXPECT_EQ(crc32(0, words.bytes.data(), words.Size()), 0x5E360719u);

    EXPECT_EQ(anim_FindActionName("12345Walk_FORWARD"), kAnimWalkForward);
    for (const char* name : {"", "idle", "anim_", "anim_EOF"}) EXPECT_EQ(anim_FindActionName(name), -1) << name;
    EXPECT_EQ(anim_ActionName(252), "idle");
}

TEST_F(Animation, AWalkBlendsInAndThenMovesHimAtItsPace) {
    const Bytes walk = SmallestFile();
    ASSERT_EQ(crc32(0, walk.data(), walk.size()), 0xC2AFD42Du);
    folder_.Put("walk.bad", walk);
    Put("stand", Still(0.95f));
    DCB& soldier = Soldier("anim_reset stand\nanim_walk_forward walk.xyz");

    std::vector<int32_t> steps;
    AnimMotion last;
    for (int tick = 0; tick < 62; ++tick) steps.push_back((last = Play(soldier, kAnimWalkForward, 1)).x);
    EXPECT_THAT(std::span(steps).first(3), ElementsAre(104, 209, 314));
    EXPECT_EQ(std::accumulate(steps.begin(), steps.end(), 0), 86460);
    EXPECT_EQ(std::tuple(last.x, last.y, last.z, last.h, last.p, last.markers.Bits()),
              std::tuple(1572, 0, 0, 62259, 108134, 1u));
}

TEST_F(Animation, ATrackWrapsOrIsHeldAtItsEnd) {
    const struct {
        uint32_t rate, frames;
        uint16_t flags;
        int ticks;
        float phase;
        bool moves;
    } cases[] = {{30, 30, 1, 62, 0.99999928f, true},
                 {30, 30, 1, 63, 0.0161283f, true},
                 {31, 32, 1, 64, 0, true},
                 {30, 30, 0, 99, 0.99999f, false},
                 {0, 30, 1, 99, 0, true}};
    for (const auto& c : cases) {
        folder_.Put("clip.bad", SmallestFile(c.rate, c.frames, c.flags));
        const auto file = bonefile_LoadBonesFile("clip.bad");
        BonePlayer player;
        bone_StartTrack(player, *file);
        for (int tick = 0; tick < c.ticks; ++tick) bone_StepPlayer(player);
        EXPECT_NEAR(player.current.phase, c.phase, 1e-7) << c.ticks;
        EXPECT_EQ(bone_SamplePlayer(player).z != 0, c.moves);
        EXPECT_NEAR(bone_SamplePlayer(player).h, 0.95f, 1e-6);
    }
}

TEST_F(Animation, VariantsTakeTurnsAmongAllSoldiersOfAMapAndAtEveryLoop) {
    for (const int n : {1, 2, 3, 9}) Put("v" + std::to_string(n), Still(n, 16));
    DCB& first = Soldier("anim_reset v1 v9\nanim_idle v1 v2 /v9\nanim_idle v3\nanim_nonsense v1\nanim_stop");
    DCB& second = Soldier("");
    EXPECT_EQ(Playing(first), 9);
    EXPECT_FALSE(anim_HasAction(first, kAnimStop));

    Play(first, kAnimIdle, 1);
    Play(second, kAnimIdle, 1);
    EXPECT_EQ(std::pair(Playing(first), Playing(second)), std::pair(3.0f, 2.0f));
    Play(first, kAnimIdle, 31);
    EXPECT_EQ(std::pair(Playing(first), first.anim_main->player.blend_ticks), std::pair(1.0f, 8));

    Play(first, 300, 1);  // from a damaged message
    EXPECT_EQ(first.anim_request, kAnimIdle);
    Play(first, kAnimStop, 1);
    EXPECT_EQ(Playing(first), 9);
}

TEST_F(Animation, ARunnerDivesThroughTheTransitionOnlyWhereHisMapHasOne) {
    Put("any", Still(1));
    Put("dive", Still(2, 10, false));
    DCB& soldier = Soldier("anim_reset any\nanim_run2prone dive");
    Play(soldier, kAnimRun3, 20);
    Play(soldier, kAnimProneForward, 1);
    EXPECT_EQ(std::pair(soldier.anim_request, soldier.anim_queued), std::pair(+kAnimRunToProne, +kAnimProneForward));

    int ticks = 1;
    for (; soldier.anim_main->action != kAnimProneForward && ticks < 99; ++ticks) anim_UpdateDcb(soldier);
    EXPECT_EQ(std::pair(ticks, soldier.anim_queued), std::pair(22, 0));

    Play(soldier, kAnimWalkForward, 20);
    Play(soldier, kAnimCrouchForward, 1);
    EXPECT_EQ(std::pair(soldier.anim_main->action, soldier.anim_main->player.blend_ticks),
              std::pair(+kAnimCrouchForward, 14));
}

// Else he would hang in the air when he kneels, or stay at the foot of a ladder.
TEST_F(Animation, HeSinksWithHisPelvisButClimbsByTheRootKeys) {
    clips::Clip climb = Still(1);
    for (clips::ClipFrame& frame : climb.frames) frame.velocity.z = 1;
    Put("climb", climb);
    Put("stand", Still(1));
    Put("kneel", Still(0.5f));
    DCB& soldier = Soldier("anim_reset stand\nanim_idle_crouch kneel\nanim_climb_up climb");
    Play(soldier, kAnimIdle, 20);
    int32_t sunk = 0;
    for (int tick = 0; tick < 20; ++tick) sunk += Play(soldier, kAnimIdleCrouch, 1).z;
    EXPECT_EQ(sunk, -kFixOne / 2);
    EXPECT_EQ(Play(soldier, kAnimClimbUp, 20).z, 1048);
}

TEST_F(Animation, WhoLiesDiesWhereHeLies) {
    clips::Clip forwards = Still(1, 20, false);
    for (int frame = 0; frame <= 20; ++frame) forwards.frames[frame].height = 1 - 0.045f * static_cast<float>(frame);
    Put("forwards", forwards);
    Put("backwards", Still(2, 20, false));
    Put("stand", Still(1));
    Put("prone", Still(0.1f));
    DCB& soldier = Soldier(
        "anim_reset stand\nanim_idle_prone prone\nanim_death_bullet_head_forward backwards\n"
        "anim_death_bullet_head_back forwards");
    Play(soldier, kAnimIdleProne, 20);
    int32_t risen = 0;
    for (int tick = 0; tick < 40; ++tick) {
        risen += Play(soldier, anim_FindActionName("anim_death_bullet_head_forward"), 1).z;
        EXPECT_LT(risen, kFixOne / 8) << tick;
    }
}

TEST_F(Animation, WhatIsMissingFallsBackOnTheDefaultMapAndTheFailsafeFile) {
    EXPECT_EQ(animmap_Load("man", 0), nullptr);
    Put("walk", Still(2));
    folder_.PutText("default.adm", "anim_walk_forward walk\nanim_idle gone");
    animmap_Init();
    EXPECT_EQ(animmap_Load("man", 0), nullptr) << "nothing can stand in for \"reset\"";

    animmap_Shutdown();
    Put("failsafe", Still(7));
    animmap_Init();
    AnimLayer& layer = *animmap_AddLayer(*animmap_Load("man", 0));
    EXPECT_EQ(layer.map, animmap_Load("woman", 0));
    EXPECT_EQ(layer.file->root_keys[0].h, 7);
    anim_StartSlot(layer, kAnimIdle);
    EXPECT_EQ(layer.file->root_keys[0].h, 7);
    EXPECT_EQ(anim_ActionTicks(layer, kAnimWalkForward), 9);

    Bytes large = SmallestFile();
    for (const size_t size : {kLargestBoneFile, kLargestBoneFile + 1}) {
        large.resize(size);
        folder_.Put("large.bad", large);
        EXPECT_EQ(bonefile_LoadBonesFile("large.bad") != nullptr, size == kLargestBoneFile);
    }
}

TEST_F(Animation, ACopyPlaysOnByItselfAndEverythingIsGivenBackAtTheEnd) {
    Put("any", Still(1));
    const size_t before = HeapBytesInUse();
    DCB& soldier = Soldier("anim_reset any");
    Play(soldier, kAnimIdle, 3);
    DCB copy = soldier;
    anim_UnshareLayers(copy);
    anim_DetachFromDcb(soldier);
    EXPECT_EQ(copy.anim_main->player.blend_ticks, 7);
    anim_UpdateDcb(copy);

    animmap_Shutdown();
    anim_DetachFromDcb(copy);
    EXPECT_EQ(HeapBytesInUse(), before);
}

TEST_F(Animation, APoseRunsFromKeyToKeyAndBonesThatABlendLacksAreAtRest) {
    clips::Clip turning = Still(1, 2, false, 2);
    turning.has_positions = true;
    turning.frames[1].bones[0] = turning.frames[1].bones[1] = {{2, 0, 0}, models::Angles(90)};
    Put("turn", turning);
    Put("few", Still(1));
    DCB& soldier = Soldier("anim_reset turn\nanim_idle few");
    const auto nose = [&](int bone) {
        BoneMatrices bones;
        bone_EvaluatePose(soldier.anim_main->player, bones);
        const FixVec3 at = math_VecFromD3D(mtx_TransformPoint(bone_ToModelAxes(bones[bone]), {0, 0, 1}));
        return std::pair(std::lround(at.x / 655.36), std::lround(at.y / 655.36));
    };
    EXPECT_EQ(nose(1), std::pair(300l, 0l)) << "at the very start it has the place of frame 1";
    anim_UpdateDcb(soldier);
    EXPECT_EQ(nose(1), std::pair(171l, 71l));
    Play(soldier, kAnimIdle, 1);
    EXPECT_EQ(nose(0), std::pair(216l, 99l));
    EXPECT_EQ(nose(1), std::pair(100l, 0l));
}

void PlayThrough(DCB& soldier) {
    BoneMatrices bones;
    for (int tick = 0; tick < 24; ++tick) {
        if (tick % 8 == 0) soldier.anim_request = tick == 8 ? kAnimWalkForward : kAnimIdle;
        anim_UpdateDcb(soldier);
        anim_PoseInModelAxes(*soldier.anim_main, bones);
        bone_FireFrameEvents(soldier.anim_main->player);
    }
    anim_ActionTicks(*soldier.anim_main, kAnimIdle);
    bone_FindByName(*soldier.anim_main->file, "root");
}

TEST_F(Animation, DamagedBoneFilesAndMapsDoNoHarm) {
    const std::string map = "anim_reset clip\r\nanim_idle clip other\r\nanim_walk_forward other / clip\r\n";
    clips::Clip moving = Still(1, 2, true, 2);
    moving.has_positions = true;
    moving.frames[1].bones[1].turn = models::Angles(40);
    Put("other", Still(1, 2, true, 3));
    DCB& soldier = pools_.Add(PoolId::kPeople);
    int played = 0, refused = 0;
    const auto try_with = [&](const std::string& name) {
        return [&, name](const Bytes& bytes) {
            folder_.Put(name, bytes);
            animmap_Init();
            AnimMap* read = animmap_Load("man", 0);
            ++(read ? played : refused);
            if (read) anim_AttachToDcb(soldier, *read), PlayThrough(soldier);
            anim_DetachFromDcb(soldier);
            animmap_Shutdown();
        };
    };
    folder_.Put("man.adm", AsBytes(map));
    ErrorsOf([&] {
        ForEachDamage(SmallestFile(), try_with("clip.bad"));
        ForEachDamage(clips::EncodeClip(moving), try_with("clip.bad"));
        Put("clip", moving);
        ForEachDamage(ToBytes(map), try_with("man.adm"));
    });
    EXPECT_GT(played, 1000);
    EXPECT_GT(refused, 800);
}

}  // namespace

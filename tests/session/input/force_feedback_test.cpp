// No machine here has a joystick with motors, so these look at what a device is told.
#include "session/input/force_feedback.h"

#include <gmock/gmock.h>

#include "core/math/math.h"
#include "platform/shared_block.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

class ForceFeedback : public testing::Test {
protected:
    ForceFeedback() {
        math_InitSinTable();
        for (int number = 0; FfEffect & effect : device.effects) effect.number = number++;
        ff_UseDevice(&device);
        GameCfg.force_feedback = true;
        profile_Active().controls.force_feedback = 1;
        ffb_Frame(0);
    }
    ~ForceFeedback() override {
        ffb_Clear();
        ff_Shutdown();
    }

    const FfEffect& Effect(FfEffectKind kind) const { return device.effects[kind]; }

    FfDevice device;
};

TEST_F(ForceFeedback, ForcesAreLimitedAndThoseThatLastAreSentOnlyWhenTheyChange) {
    for (int count = 0; count < 2; ++count) {
        ff_SetConstantForce(3000, 4000);
        ff_SetRumble(12000);
    }
    EXPECT_EQ(Effect(kFfSteady).force, (PlForce{3000, 4000, 5000, kForever}));
    EXPECT_EQ(Effect(kFfRumble).force.magnitude, kFullForce);
    EXPECT_EQ(Effect(kFfSteady).starts + Effect(kFfRumble).starts, 2);

    ff_Kick(0, 6000, 200'000, true);
    EXPECT_EQ(Effect(kFfKick).force, (PlForce{0, 6000, 6000, 100'000}));
    EXPECT_EQ(Effect(kFfShake).force, (PlForce{0, 0, 3000, 200'000, 200'000}));

    ff_StopAll();
    for (const FfEffect& effect : device.effects) EXPECT_EQ(effect.force.magnitude, 0);
}

TEST_F(ForceFeedback, AnEventKicksOnceAndTheRumbleFollowsItsConditions) {
    ffb_Frame(99);
    FfStatus = {.hit_strength = 1, .hit_timer = kFfRaised, .rumble1 = 1, .rumble3 = 1};
    for (const uint32_t tick : {100, 100, 109}) ffb_Frame(tick);
    EXPECT_EQ(Effect(kFfKick).starts, 1);
    EXPECT_EQ(Effect(kFfShake).force.magnitude, kFullForce / 2);
    EXPECT_EQ(FfStatus.hit_timer, 245);
    EXPECT_EQ(Effect(kFfRumble).force.magnitude, 0);
    ffb_Frame(114);
    EXPECT_EQ(Effect(kFfRumble).force.magnitude, 7000);

    profile_Active().controls.force_feedback = 0;
    FfStatus.timer4 = kFfRaised;
    ffb_Frame(115);
    EXPECT_EQ(Effect(kFfKick).starts, 1);
}

TEST(SharedBlock, IsSeenByWhoeverKnowsItsName) {
    const std::string name = "galesworn test " + std::to_string(getpid());
    const PlSharedBlock writer(name, 44), reader(name, 44);
    ASSERT_EQ(writer.Bytes().size(), 44u);
    writer.Bytes()[43] = 7;
    EXPECT_EQ(reader.Bytes()[43], 7);
}

}  // namespace

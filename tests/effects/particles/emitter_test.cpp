#include <gtest/gtest.h>

#include <cmath>

#include "code/dcb.h"
#include "core/math/math_float.h"
#include "effects/particles/quad_batch.h"
#include "tests/effects/particles/particle_stage.h"
#include "tests/support/scratch_folder.h"

namespace {

const std::string kOnce = "emit_dur = 1;emit_rate = 1;gravity = 0;";
const std::string kFade = "[tabledef];{;id = half;tl1 = 128, 128, 128, 128, 128, 128, 128, 128;};";
constexpr ParticleCamera kCamera = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -10}};

std::array<ParticleVertex, 4> QuadOf(ParticleSystem& system, size_t index = 0) {
    std::array<ParticleVertex, 4> corners;
    ptl_BuildQuad(system, system.particles.at(index), kCamera, corners);
    return corners;
}

TEST(Emitter, KeepsItsRateAndEndsWithItsLastParticle) {
    ParticleStage stage(kFade + Emitter("plain", "") + Emitter("curved", "emit_rate_func = half"));
    const ParticleSystem& system = stage.Start("plain");
    EXPECT_EQ(std::tuple(system.capacity, system.clock.left, system.clock.interval), std::tuple(7u, 20, 0.5f));
    EXPECT_EQ(stage.Start("curved").capacity, 13u);
    stage.Run(110);
    EXPECT_EQ(system.particles.size(), 4u);
    stage.Run(660);
    EXPECT_EQ(ptl_InstanceCount(), 1);
    stage.Run(20);
    EXPECT_EQ(ptl_InstanceCount(), 0);
}

// Otherwise a cloud that grows slowly twitches.
TEST(Emitter, AParticleGrowsSteadilyAlongItsCurve) {
    ParticleStage stage("[tabledef];{;id = rising;tl1 = 0, 32, 64, 96, 128, 160, 192, 224;};" +
                        Emitter("cloud", kOnce + "age = 256;scale_func = rising;graphic1 = a, blend"));
    const ParticleSystem& system = stage.Start("cloud");
    float size = 0;
    for (int i = 0; i < 40; ++i) {
        stage.Run(10);
        EXPECT_GT(ptl_Shown(system.particles.at(0), kNeutralTint).scale, size) << i;
        size = ptl_Shown(system.particles.at(0), kNeutralTint).scale;
    }
}

TEST(Emitter, ABurstIsSpreadEvenlyAroundTheEffectsDirection) {
    ParticleStage stage(Emitter("fan", kOnce + "flags = EMITVECTOR BURSTDISTRIBUTE;emit_burst = 4;speed = 2;"
                                               "spread = 30;spread_skip = 30"));
    const ParticleSystem& system = *ptl_SpawnEffect({.name = "fan", .direction = FixVec3{kFixOne, 0, 0}})->systems[0];
    stage.Run(1);
    ASSERT_EQ(system.particles.size(), 4u);
    Vec3 sum = {};
    for (const Particle& particle : system.particles) sum += particle.velocity;
    EXPECT_NEAR(vec_Length(sum - Vec3{0, 0, 4 * std::sqrt(3.0f)}), 0, 0.001);
}

TEST(Emitter, ParticlesFallDriftOrbitAndFollow) {
    const struct {
        const char* keys;
        Vec3 after_a_second;
    } cases[] = {
        {"gravity = 100", {0, -4.9f, 0}},
        {"speed = 2;drag = 100", {0, 1.26f, 0}},
        {"flags = GLOBALWIND", {3, 0, 0}},
        {"flags = POSITIONRELATIVE", {0, 0, 5}},
        {"move = GRAVITATE;y_offset = 10;gravity = 100;gravity_mask = 1, 0.5, 1", {0, 7.55f, 0}},
        {"move = NORMAL ORBIT;flags = SIGNEDROTATIONS;orbital_axis = 1, 0, 0;orbitalspeed = 90;y_offset = 2",
         {2, 0, 5}},
        {"move = ORBIT;flags = SIGNEDROTATIONS;orbital_axis = 1, 0, 0;orbitalspeed = 90;y_offset = 2", {2, 0, 5}},
        {"move = none;speed = 9", {0, 0, 0}},
    };
    for (const auto& c : cases) {
        ParticleStage stage(Emitter("one", kOnce + "spread = 0;" + c.keys));
        ptl_Manager()->world.wind = {3, 0, 0};
        const bool orbits = std::string_view(c.keys).find("ORBIT") != std::string_view::npos;
        ParticleSystem& system = stage.Start("one", {orbits ? 5 * kFixOne : 0, 0, 0});
        stage.Run(1);
        if (system.Has(PtlFlag::kPositionRelative)) system.MoveTo({0, 0, 5});
        stage.Run(63);
        EXPECT_NEAR(vec_Length(system.particles.at(0).position - c.after_a_second), 0, 0.05) << c.keys;
        const bool moves = system.def.move.HasAny({PtlMove::kNormal, PtlMove::kGravitate});
        EXPECT_NEAR(system.def.age - system.particles[0].life, moves ? 1 : 0, 0.05) << c.keys;
    }
}

TEST(Emitter, ABubbleBurstsIntoItsChildAtTheSurface) {
    ParticleStage stage(Emitter("bubble", kOnce + "flags = BELOWH20 ONMYDEATH;child_id = spray;speed = 4;spread = 0") +
                        Emitter("spray", "emit_burst = 5;gravity = 0;age = 0.5;child_id = bubble"));
    ptl_SetWaterLevel(2 * kFixOne, true);
    const ParticleSystem& spray = *stage.Start("bubble").child;
    EXPECT_EQ(spray.child, nullptr);
    stage.Run(30);
    EXPECT_TRUE(spray.particles.empty());
    stage.Run(10);
    ASSERT_EQ(spray.particles.size(), 5u);
    EXPECT_NEAR(spray.particles[0].position.y, 2, 0.1);
    stage.Run(40);
    EXPECT_EQ(ptl_InstanceCount(), 0);
}

TEST(Emitter, QuadsHaveTheirColourSizeAndHeading) {
    ParticleStage stage(kFade +
                        Emitter("spark", kOnce + "flags = TOPALIGN;scale = 2;z_offset = 2;alpha_func = half;"
                                                 "color1 = 128, 64, 200;color2 =;color3 =;color4 =;graphic1 = a"));
    ptl_Manager()->world.ambient_tint = 0xFFFF80FF;
    ParticleSystem& system = stage.Start("spark");
    stage.Run(1);
    system.particles[0].velocity = {0, 3, 0};
    EXPECT_EQ(QuadOf(system)[0].diffuse, 0x7FFF40FFu);
    EXPECT_EQ(QuadOf(system)[2].position, (Vec3{1, 1, -2}));
    system.particles[0].velocity = {3, 0, 7};
    EXPECT_NEAR(vec_Length(QuadOf(system)[2].position - Vec3{1, -1, -2}), 0, 0.001);
}

TEST(EffectInstances, AnUnknownNameIsReportedOnceAndGetsTheStandIn) {
    ParticleStage stage(Emitter("stockeffect", ""));
    int32_t number = 0;
    EXPECT_EQ(ErrorsOf([&] { number = ptl_FindEffect("Effect_New"); }),
              "There is no particle effect \"Effect_New\": \"stockeffect\" takes its place.\n");
    EXPECT_EQ(ErrorsOf([&] { EXPECT_EQ(ptl_FindEffect("EFFECT_NEW"), number); }), "");
    EXPECT_EQ(ptl_SpawnEffectAt({}, number)->systems.size(), 1u);
    EXPECT_EQ(ptl_SpawnEffectAt({}, number + 1), nullptr);
    EXPECT_EQ(ptl_SpawnEffect({.name = "Effect_Other"}), nullptr);
}

TEST(EffectInstances, AnEndlessOneLivesUntilItIsStoppedAndThenLeavesNothing) {
    ParticleStage stage(Emitter("smoke", "flags = FOREVEREMIT;emit_dur = 0.1;age = 0.1"));
    DCB wreck = {};
    EffectInstance* kept =
        ptl_SpawnEffect({.name = "smoke", .owner = &wreck, .free_hook = ptl_ClearKeeper, .hook_argument = &kept});
    wreck.effect = kept;
    stage.Run(300);
    ASSERT_NE(kept, nullptr);
    ptl_StopObjectEffect(wreck, ptl_FindEffect("smoke"));
    stage.Run(10);
    EXPECT_EQ(kept, nullptr);
    EXPECT_EQ(wreck.effect, nullptr);
    EXPECT_EQ(ptl_Manager()->world.pool_bytes_left, kParticlePoolBytes);
}

TEST(EffectInstances, FullPoolsRefuseAndRecover) {
    ParticleStage stage(Emitter("big", kOnce + "emit_burst = 10;emit_maxoverride = 1000;age = 0.1"));
    for (int round = 0; round < 2; ++round) {
        for (size_t i = 0; i < kMaxEffectInstances; ++i) ASSERT_NE(ptl_SpawnEffect({.name = "big"}), nullptr);
        EXPECT_EQ(ptl_SpawnEffect({.name = "big"}), nullptr);
        stage.Run(1);
        EXPECT_EQ(ptl_ParticleCount(), 10 * (kParticlePoolBytes / 72000));
        stage.Run(10);
        EXPECT_EQ(ptl_InstanceCount(), 0);
    }
}

void PlayWhateverIsThere(const std::string& definitions) {
    ParticleStage stage(definitions);
    for (const EffectDef& effect : stage.Library().effects) ptl_SpawnEffect({.name = effect.name});
    for (int tick = 0; tick < 4; ++tick) {
        stage.Run(1);
        for (const EffectInstance* instance : ptl_Manager()->live) {
            for (const auto& system : instance->systems) {
                if (!system->particles.empty()) QuadOf(*system);
            }
        }
    }
    ptl_KillAll();
    ASSERT_EQ(ptl_Manager()->world.pool_bytes_left, kParticlePoolBytes);
}

// The sanitizers and the clock are the judges.
TEST(Emitter, NoFileHangsOrCrashesIt) {
    const std::string both = "scale_func = half;graphic1 = a, bump;g1_flip_frames = 3;bump_scale = 1";
    const auto file = [&](const std::string& parent, const std::string& child) {
        return kFade + Emitter("a", "flags = FOREVEREMIT TOPALIGN;child_id = b;emit_rate = 90;" + both + ";" + parent) +
               Emitter("b", "emit_rate = 90;emit_shape = 1;" + both + ";" + child);
    };
    for (const std::string key :
         {"emit_rate", "emit_rate_adj", "emit_dur", "emit_delay", "emit_burst", "emit_maxoverride", "age", "age_adj",
          "speed", "alpha", "bump_scale", "g1_flip_rate", "g1_flip_frames"}) {
        for (const std::string value : {"0", "-1", "1000000000", "-1000000000", "1e39"}) {
            PlayWhateverIsThere(file(key + " = " + value, ""));
            PlayWhateverIsThere(file("", key + " = " + value));
        }
    }
    const std::string sound = file("", "");
    for (size_t at = 0; at < sound.size(); ++at) {
        PlayWhateverIsThere(sound.substr(0, at));
        for (const char wrong : {'9', ';', '\xFF'}) PlayWhateverIsThere(std::string(sound).replace(at, 1, 1, wrong));
    }
}

}  // namespace

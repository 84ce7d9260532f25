// tests/picture/shadows/shadow_test.cpp
//
// When these fail, soldiers float without shadows, or the shadows go to those whom nobody looks at.
#include "picture/shadows/shadow.h"

#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "picture/shadows/casters.h"
#include "render/view.h"
#include "settings/game_cfg.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/island_view.h"
#include "tests/support/test_device.h"

namespace {

const ShadowEntry& EntryOf(const DCB& object) { return Shadows.entries.at(object.shadow_id & 0x7FFF); }

TEST(Shadows, GoToTheNearestBeforeTheCameraAndAreRedrawnInTurns) {
    const IslandView island(test::Drawing::Recorded, [] { GameCfg.quality.shadow_quality = 1; });
    std::vector<DCB*> ahead;
    for (int metres = 2; metres <= 60; metres += 2)
        ahead.push_back(&island.Place("Scout Car", EyeAt(250 + metres, -500, 0, 0)));
    const DCB& behind = island.Place("Scout Car", EyeAt(239, -500, 0, 0));  // counts as 55 m ahead
    const auto draw = [&] { island.DrawFrame(EyeAt(250, -500, 13, 0)); };

    draw();
    for (size_t i = 0; i < ahead.size(); ++i) {
        EXPECT_EQ(EntryOf(*ahead[i]).grid_slot.has_value(), i < 24) << i;
        EXPECT_EQ(EntryOf(*ahead[i]).target, i < 12 ? std::optional<int>(i) : std::nullopt) << i;
    }
    EXPECT_FALSE(EntryOf(behind).grid_slot);
    EXPECT_EQ(shadow_GetStats().casters_drawn, 12);

    int redrawn = 0;
    for (int frame = 0; frame < 8; ++frame, redrawn += shadow_GetStats().casters_drawn) draw();
    EXPECT_EQ(redrawn, 12);

    for (DCB* car : std::span(ahead).subspan(3)) shadow_Free(*car);
    ahead[0]->flags.Set(DcbFlag::kHidden);
    ahead[1]->loc.pos.x = Metres(330.01, 0, 0).x;
    draw();
    EXPECT_FALSE(EntryOf(*ahead[0]).grid_slot || EntryOf(*ahead[1]).grid_slot);
    EXPECT_EQ(EntryOf(*ahead[2]).target, 0);
    EXPECT_EQ(EntryOf(behind).target, 1);
}

TEST(Shadows, TheTableHolds256AndUsesFreedEntriesAgain) {
    shadow_SetQuality(2);
    std::vector<DCB> objects(257, DCB{.type_index = 1});
    for (DCB& object : objects) object.shadow_id = shadow_Register(object);
    EXPECT_EQ(objects[256].shadow_id, kNoShadow);
    EXPECT_EQ(shadow_Register(objects[7]), objects[7].shadow_id);
    shadow_Free(objects[9]);
    EXPECT_EQ(shadow_Register(objects[256]), objects[9].shadow_id);
    shadow_SetQuality(0);
}

TEST(Shadows, FallAwayFromTheLightAndFadeWithDistance) {
    const IslandView island(test::Drawing::OpenGL, [] { GameCfg.quality.shadow_quality = 3; });
    island.SetHour(8);
    EnvDef.iris_percent = 0;
    DCB& truck = island.Place("Gun Truck", EyeAt(255, -520, 0, 90));
    const FixVec3 foot = truck.loc.pos;

    // How much of the ground's green the truck takes away at a spot, as seen from so high above it.
    const auto darkening = [&](FixVec3 spot, int height) {
        const auto green = [&](bool with_truck) {
            truck.flags.SetIf(!with_truck, DcbFlag::kHidden);
            const gfx::Picture picture = island.Look({spot + FixVec3{0, 0, height * kFixOne}, 0, -kQuarterTurn, 0});
            return static_cast<double>(picture.At(320, 240) >> 8 & 255);
        };
        const double lit = green(false);
        return 1 - green(true) / lit;
    };
    const FixVec3 sunwards = math_AlongYaw(math_Bearing(env_LightDirectionFixed()), kFixOne * 2);
    const double near = darkening(foot - sunwards, 20);
    EXPECT_GT(near, 0.2);
    EXPECT_NEAR(darkening(foot + sunwards, 20), 0, 0.02);
    EXPECT_NEAR(darkening(foot - sunwards, 60), near / 2, 0.05);
    EXPECT_NEAR(darkening(foot - sunwards, 81), 0, 0.02);

    island.SetHour(23);  // a lamp on the other side outshines the moon
    light_Create(12 * kFixOne, foot - sunwards - sunwards + FixVec3{0, 0, 4 * kFixOne}, kLightForever, 0xFFFFFF,
                 LightMode::kSteady);
    shadow_Update(truck.shadow_id, truck);
    EXPECT_NE(EntryOf(truck).light, kNoLight);
    EXPECT_GT(darkening(foot + sunwards, 20), 0.1);
}

TEST(Shadows, AreTheItemsPictureForThoseBeyondTheTwelveNearest) {
    const IslandView island(test::Drawing::OpenGL, [] { GameCfg.quality.shadow_quality = 3; });
    island.SetHour(12);
    EnvDef.iris_percent = 0;
    DCB& truck = island.Place("Gun Truck", EyeAt(255, -520, 0, 90));
    truck.def->shadow_params = {12, 12, 0, 0};
    for (int i = 0; i < 12; ++i) island.Place("Scout Car", EyeAt(258, -532, 0, 0));  // right below the eye

    const auto green = [&](bool with_truck) {
        truck.flags.SetIf(!with_truck, DcbFlag::kHidden);
        // On the ground beside the truck.
        const gfx::Picture picture =
            island.Look({truck.loc.pos + Metres(3, -12, 14), kQuarterTurn, -math_Degrees(49), 0});
        return static_cast<double>(picture.At(320, 240) >> 8 & 255);
    };
    const double lit = green(false);
    EXPECT_LT(green(true), 0.8 * lit);
    EXPECT_TRUE(EntryOf(truck).grid_slot && !EntryOf(truck).target);
}

}  // namespace

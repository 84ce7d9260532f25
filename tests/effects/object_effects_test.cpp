// tests/effects/object_effects_test.cpp
//
// When these fail, lamps burn on where their house has gone, or a turret fires from where its barrel once was.
#include "effects/object_effects.h"

#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "render/lights/lights.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "tests/support/island_view.h"

namespace {

auto LightsInUse() {
    return std::ranges::count_if(light_Records(),
                                 [](const WorldLight& light) { return light.flags.Has(LightFlag::kInUse); });
}

TEST(ObjectEffects, LampsAndFlashesComeAndGoWithTheirObject) {
    const IslandView island(test::Drawing::Recorded);
    DCB& station = island.Place("Relay Station", EyeAt(255, -500, 0, 90));
    obj_CreateModelLights(station);
    obj_CreateModelLights(station);  // as a restart does
    ASSERT_EQ(LightsInUse(), 5);
    const WorldLight& in_the_hall = light_Records()[0];
    EXPECT_LT(math_Distance(in_the_hall.position - station.loc.pos, Metres(0, 2.6, 2)), 64);
    EXPECT_EQ(std::pair(in_the_hall.owner, in_the_hall.owner_room), std::pair(static_cast<const DCB*>(&station), 1));
    obj_FreeLights(station);
    EXPECT_EQ(LightsInUse(), 0);

    obj_CreateModelLights(station);
    light_ClearAll();
    DCB& soldier = island.Place("Galesworn Rifleman", EyeAt(240, -500, 1, 0));
    for (const double x : {1, 2}) c4fx_AttachEmitter(soldier, Metres(x, 0, 0));
    obj_FreeLights(station);
    ASSERT_EQ(LightsInUse(), 1) << "the flash has the number that a lamp had";
    EXPECT_EQ(light_Find(soldier.light)->position, Metres(2, 0, 0));

    light_EndFrame();
    for (int tick = 0; tick < 6; ++tick) light_UpdateTimers();
    EXPECT_EQ(light_FindShining(soldier.light), nullptr);
    c4fx_AttachEmitter(soldier, {});
    EXPECT_NE(light_FindShining(soldier.light), nullptr);
}

TEST(ObjectEffects, LampsGoWithTheirObjectAndOutWithIt) {
    const IslandView island(test::Drawing::Recorded);
    DCB& mast = island.Place("Radio Mast", EyeAt(255, -500, 0, 90));
    obj_CreateModelLights(mast);
    c4fx_AttachEmitter(mast, {});  // the flash of a gun on it has a light of its own
    mast.loc.pos += Metres(3, 0, 0);
    obj_UpdateLamps();
    const WorldLight& lamp = light_Records()[0];
    EXPECT_LT(math_FlatLength(lamp.position - mast.loc.pos), kFixOne);
    EXPECT_TRUE(lamp.Shines());
    mast.flags.Set(DcbFlag::kDead);
    obj_UpdateLamps();
    EXPECT_FALSE(lamp.Shines());
    obj_FreeLights(mast);
    EXPECT_EQ(LightsInUse(), 0);
}

TEST(ObjectEffects, APointTurnsWithThePartThatItSitsOn) {
    const IslandView island(test::Drawing::Recorded);
    DCB& car = island.Place("Scout Car", EyeAt(255, -500, 0, 90));
    const GpmModel& model = *car.graphic;
    const FixVec3 hub = math_VecFromD3D(model.levels[0]->sub_objects[1].pivot);
    const FixMatrix world = math_MatFromPlacement(car.loc);
    const GpmUserpoint on_top = {.position = hub + Metres(0, 0, 0.3), .direction = Metres(0, 0, 1), .sub_object = 1};

    ControlRegisters[ControlDriver("VEHICLE_STEERING")].value = 0;
    ControlRegisters[ControlDriver("VEHICLE_WHEELS")].value = kFixOne / 4;
    const NodePoint rolled = c4fx_NodeTransform(model, on_top, world, car);
    EXPECT_LT(math_Distance(rolled.position, math_TransformPoint(world, hub + Metres(0.3, 0, 0))), 256);
    EXPECT_LT(math_Distance(rolled.direction, Metres(0, 1, 0)), 256);
    EXPECT_EQ(c4fx_NodeMatrix(model, kGpmNoSubObject, world), world);
}

}  // namespace

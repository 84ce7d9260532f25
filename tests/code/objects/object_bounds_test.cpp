// tests/code/objects/object_bounds_test.cpp
#include "code/objects/object_bounds.h"

#include <gtest/gtest.h>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "render/models/gpm_model.h"
#include "tests/support/model_scene.h"
#include "weapons/collide.h"

namespace {

TEST(ObjectBounds, TheSphereHoldsTheScaledBox) {
    constexpr int32_t kMost = INT32_MAX;
    const struct {
        GpmBox box;
        int own_scale, item_scale;
        Vec3 centre;
        float radius;
    } cases[] = {
        {{Metres({-1, -1, -1}), Metres({1, 1, 1})}, 2, 5, {}, 3.4641f},
        {{Metres({0, -4, 2}), Metres({6, 4, 2})}, 0, 0, {3, 0, 2}, 5},
        {{Metres({0, -4, 2}), Metres({6, 4, 2})}, 0, 3, {9, 0, 6}, 15},
        {{Metres({-20000, 0, 0}), Metres({20000, 0, 0})}, 0, 0, {}, 20000},
        {{{kMost, kMost, kMost}, {-kMost, -kMost, -kMost}}, 0, 0, {}, 28377.92f},  // an empty hull
    };
    for (const auto& c : cases) {
        GpmModel model;
        model.collision.box = c.box;
        ItemDefS item = {};
        item.scale = c.item_scale * kFixOne;
        DCB object = {};
        object.def = &item;
        object.graphic = &model;
        object.own_scale = c.own_scale * kFixOne;
        render_CalcObjectSphere(object);
        EXPECT_EQ(object.sphere_centre, Metres(c.centre)) << &c - cases;
        EXPECT_NEAR(math_FixToFloat(object.sphere_radius), c.radius, 0.01) << &c - cases;
    }
}

TEST(ObjectBounds, StaticHullsWithADoorToTheOutsideAreMarked) {
    const GpmOccluder occluders[] = {{GpmOccluderKind::kInteriorPortal}, {GpmOccluderKind::kExteriorPortal}};
    GpmModel with_door, closed, plain;
    with_door.occluders = occluders;
    closed.occluders = std::span(occluders).first(1);

    DCB house = {}, bunker = {}, rock = {}, truck = {};
    house.graphic = truck.graphic = &with_door;
    bunker.graphic = &closed;
    rock.graphic = &plain;
    bunker.exterior_portal = rock.exterior_portal = 1;
    for (DCB* object : {&house, &bunker, &rock, &truck}) CollideSet.statics.Add({object});
    CollideSet.building_count = 3;
    render_FlagOccluderKinds();
    collide_ClearLists();
    EXPECT_TRUE(house.exterior_portal && rock.exterior_portal);
    EXPECT_FALSE(bunker.exterior_portal || truck.exterior_portal);
}

}  // namespace

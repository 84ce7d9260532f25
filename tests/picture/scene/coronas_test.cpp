// The glow round world lights.
#include "picture/scene/coronas.h"

#include <gtest/gtest.h>

#include "code/dcb.h"
#include "core/math/math_float.h"
#include "effects/effect_draw.h"
#include "picture/scene/visibility.h"
#include "render/lights/lights.h"
#include "tests/support/model_scene.h"
#include "tests/support/object_pools.h"

namespace {

LightHandle Lamp(Vec3 at, int radius, Argb color = 0xFFFFFF) {
    return light_Create(radius * kFixOne, Metres(at), kLightForever, color, LightMode::kSteady);
}

class Coronas : public testing::Test {
protected:
    std::vector<EffectVertex> Draw(CoronaRooms rooms = CoronaRooms::kAll) {
        scene.glib.calls.Clear();
        light_DrawCoronas(rooms);
        std::vector<EffectVertex> vertices;
        for (const gfx::RecordedDraw& draw : scene.glib.calls.draws) {
            EXPECT_FALSE(draw.state.Get(gfx::RS::ZWriteEnable));
            for (const EffectVertex& vertex : draw.Vertices<EffectVertex>()) vertices.push_back(vertex);
        }
        return vertices;
    }

    ModelScene scene;
};

TEST_F(Coronas, AreThreeShrinkingSquaresThatFadeCloseToTheCamera) {
    Lamp({8, 0, 0}, 10, 0xFF8000);
    const std::vector<EffectVertex> vertices = Draw();
    ASSERT_EQ(vertices.size(), 18u);
    const Vec3 top_left[] = {{-5, 5, 7.008f}, {-3.3f, 3.3f, 5.008f}, {-2.178f, 2.178f, 3.008f}};
    for (int i = 0; i < 3; ++i) EXPECT_LT(vec_Length(vertices[6 * i].position - top_left[i]), 0.001f) << i;
    EXPECT_EQ(vertices[0].diffuse, 0x0F0700u);
    EXPECT_EQ(vertices[12].diffuse, 0x090400u);

    light_FrameUpdate();
    EXPECT_NEAR(Draw()[0].position.z, 6.992f, 0.001f);
}

TEST_F(Coronas, ShowOnlyOnLightsThatAreNearAheadAndInSight) {
    const ObjectPools pools;
    const DCB &house = pools.Add(PoolId::kStatics), &car = pools.Add(PoolId::kVehicles);
    BuildingVisibility[0] = 0b011;
    const struct {
        float ahead;
        FlagSet<LightFlag> flags;
        const DCB* owner;
        int room;
        bool shows;
    } cases[] = {
        {100 - 1 / 128.0f, {}, nullptr, 0, true},
        {100.01f, {}, nullptr, 0, false},
        {0.02f, {}, nullptr, 0, false},
        {-5, {}, nullptr, 0, false},
        {5, LightFlag::kNoCorona, nullptr, 0, false},
        {5, LightFlag::kDark, nullptr, 0, false},
        {5, {}, &house, 1, true},
        {5, {}, &house, 2, false},
        {5, {}, &car, 2, true},
    };
    for (const auto& c : cases) {
        const LightHandle lamp = Lamp({c.ahead, 0, 0}, 2);
        light_SetFlags({}, lamp, c.flags);
        light_SetOwner(lamp, c.owner, c.room);
        EXPECT_EQ(!Draw(CoronaRooms::kVisibleOnly).empty(), c.shows) << &c - cases;
        light_Free(lamp);
    }
}

TEST_F(Coronas, AnyNumberOfThemIsDrawnUnlessLightsAreSuppressed) {
    for (int i = 0; i < 23; ++i) Lamp({20, 0, 0}, 2);
    EXPECT_EQ(Draw().size(), 23u * 18);
    light_SetSuppressed(true);
    EXPECT_TRUE(Draw().empty());
}

}  // namespace

// tests/render/lights/lights_test.cpp
#include "render/lights/lights.h"

#include <gmock/gmock.h>

#include "code/dcb.h"
#include "glib/device/caps.h"
#include "platform/gfx/adapters.h"
#include "render/context.h"
#include "render/lights/light_selection.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_controller.h"
#include "tests/support/model_scene.h"

namespace {

using enum LightMode;
using testing::ElementsAre;
using testing::IsEmpty;

// Lights, group switches and RenderContext are global, so the table is emptied on both sides of a
// test and the context is put back to its defaults. Otherwise one test's lamps would hold the
// first records of the next, and the handles expected below would shift.
class WorldLights : public testing::Test {
protected:
    WorldLights() { light_ClearAll(); }
    ~WorldLights() override {
        light_ClearAll();
        RenderContext = {};
    }

    // Place and radius are in metres; the product with kFixOne makes the radius fixed point. The
    // lamp is steady and has no end, so only place and reach decide what happens to it.
    static LightHandle Lamp(Vec3 at, int radius = 8) {
        return light_Create(radius * kFixOne, Metres(at), kLightForever, 0xFFFFFF, kSteady);
    }
    static LightHandle Timed(LightMode mode, int ticks) { return light_Create(kFixOne, {}, ticks, 0xFFFFFF, mode); }
    static void Tick(int ticks) {
        while (ticks-- > 0) light_UpdateTimers();
    }
    // The box is 2 m on a side, so a lamp at x = 9 with the usual radius of 8 just touches its
    // face at x = 1.
    static void SelectAtOrigin() { light_SelectForBox(Metres({-1, -1, -1}), Metres({1, 1, 1})); }

    std::vector<LightHandle> SwitchedOn() const {
        std::vector<LightHandle> lights;
        // World lights begin at device slot 6: slot 6 is record 0, whose handle is 0x8000.
        for (const int slot : glib.Device().State().enabled_lights) lights.push_back(light_HandleOf(slot - 6));
        return lights;
    }

    test::GLibSession glib;
};

TEST_F(WorldLights, AgeAsTheirModeSays) {
    // Two negative values, which no case expects as an intensity, tell a freed record from one
    // that still exists but gives no light.
    constexpr float kFree = -2, kDark = -1;
    const struct {
        LightMode mode;
        int lifetime, ticks;
        float intensity;
    } cases[] = {
        {kSteady, 31, 30, 1},       {kSteady, 31, 31, kFree},       {kFading, 31, 1, 30 / 31.0f},
        {kFading, 31, 31, kFree},   {kFadeAndStay, 31, 40, kDark},  {kFading, kLightForever, 100, 1},
        {kFadeOnceSeen, 31, 20, 1}, {kFadeOnceSeen, 31, 40, kDark}, {kFading, 0, 1, 0},
    };
    for (const auto& c : cases) {
        // Lights of earlier cases may still be in the table and age along; each case looks up its
        // own handle alone.
        const LightHandle handle = Timed(c.mode, c.lifetime);
        Tick(c.ticks);
        const WorldLight* light = light_Find(handle);
        EXPECT_FLOAT_EQ(!light ? kFree : !light->Shines() ? kDark : light->intensity, c.intensity) << &c - cases;
    }
}

// However slowly frames are drawn, a muzzle flash is seen, and at its brightest.
TEST_F(WorldLights, FlashesWaitForAFrame) {
    // Both are given 10 ticks. After 6 ticks and the end of a frame 4 are left, and the fade is
    // measured from there: one more tick leaves 3 of 4, hence 0.75.
    const LightHandle flash = Timed(kOneFrame, 10), fade = Timed(kFadeOnceSeen, 10);
    Tick(6);
    EXPECT_TRUE(light_FindShining(flash));
    light_EndFrame();
    Tick(1);
    EXPECT_TRUE(light_Find(flash) && !light_FindShining(flash));
    EXPECT_FLOAT_EQ(light_Find(fade)->intensity, 0.75f);

    // The flash has gone dark but keeps its record, so a new intensity lights it again. The limit
    // of 0.001 itself still counts as shining.
    light_SetIntensity(flash, 0.001f);
    EXPECT_TRUE(light_FindShining(flash));
    light_SetIntensity(flash, 0.0009f);
    EXPECT_FALSE(light_FindShining(flash));
}

TEST_F(WorldLights, RecordsAreUsedAgainUntilTheTableIsFull) {
    for (int i = 0; i < kMaxWorldLights; ++i) ASSERT_EQ(Lamp({}), 0x8000 | i);
    EXPECT_EQ(Lamp({}), kNoLight);

    DCB owner = {};
    // A record that is used again must forget its owner, or the new lamp would shine on that owner
    // alone.
    light_SetOwner(0x8007, &owner, 3);
    light_Free(0x8007);
    EXPECT_EQ(Lamp({}), 0x8007);
    EXPECT_EQ(light_Find(0x8007)->owner, nullptr);

    // With records 2 and up freed, the span of records shrinks to the two lamps left, so loops
    // over it stay short.
    for (int i = 2; i < kMaxWorldLights; ++i) light_Free(light_HandleOf(i));
    Tick(1);
    EXPECT_EQ(light_Records().size(), 2u);
}

// A revived record would never be freed, and over an evening the table would fill up.
TEST_F(WorldLights, HandlesThatNameNoLightChangeNothing) {
    // The tick ends the second light, so its handle names a free record. 0xFFFF has the top bit of
    // a handle, but would be record 0x7FFF.
    const LightHandle lamp = Lamp({1, 2, 3}), expired = Timed(kSteady, 1);
    Tick(1);
    for (const LightHandle handle : {kNoLight, expired, LightHandle{0xFFFF}}) {
        light_SetFlags({}, handle, LightFlag::kNoCorona);
        light_SetIntensity(handle, 0);
        light_Move(handle, {});
        light_EnableOne(handle);
        EXPECT_FALSE(light_LightsModels(handle) || light_LightsTerrain(handle) || light_IsInContext(handle));
    }
    light_Free(kNoLight);
    EXPECT_EQ(light_FindShining(lamp)->position, Metres({1, 2, 3}));
    EXPECT_THAT(SwitchedOn(), IsEmpty());
    // New lamps take the first free record, so getting the expired handle again shows that none of
    // the calls above revived it.
    EXPECT_EQ(Lamp({}), expired);
}

// The street lamp has no owner and shines in each case. The room's lamp needs its building and
// room 2: where the room is 0, the sub-object is taken as the room, as in the fourth case, but a
// room of 1 overrules it, as in the third.
TEST_F(WorldLights, OwnedOnesShineOnlyOnTheirOwnerOrInTheirRoom) {
    DCB house = {}, soldier = {};
    const LightHandle street = Lamp({}), room_two = Lamp({}), torch = Lamp({});
    light_SetOwner(room_two, &house, 2);
    light_SetOwner(torch, &soldier, 0);
    const struct {
        const DCB* building;
        int room;
        const DCB* object;
        int sub_object;
        std::vector<LightHandle> shining;
    } cases[] = {
        {nullptr, 0, nullptr, 0, {street}}, {&house, 2, &soldier, 0, {street, room_two, torch}},
        {&house, 1, nullptr, 2, {street}},  {&house, 0, nullptr, 2, {street, room_two}},
        {&house, 0, nullptr, 0, {street}},
    };
    for (const auto& c : cases) {
        light_SetInteriorContext(c.building, c.room);
        light_SetOwnerContext(c.object, c.sub_object);
        // Filtering switches lights off, so each case selects anew, and only after both contexts
        // are set.
        SelectAtOrigin();
        light_FilterSelected();
        EXPECT_EQ(SwitchedOn(), c.shining) << &c - cases;
    }
}

TEST_F(WorldLights, GroupSwitchesReachTheModelsWithTheNextFrame) {
    light_SetGroupSwitch(false, 2);
    light_SetGroupSwitch(false, 4);
    const LightSwitches saved = light_SaveSwitches();
    // Clearing turns all groups on again, so the zero found below can only come from the restored
    // copy, carried to the registers by light_FrameUpdate.
    light_ClearAll();
    EXPECT_THAT(light_SaveSwitches(), testing::Each(kFixOne));
    light_RestoreSwitches(saved);
    light_FrameUpdate();
    EXPECT_EQ(ControlRegisters[34].value, kFixOne);
    EXPECT_EQ(ControlRegisters[35].value, 0);
}

TEST_F(WorldLights, SelectionTakesThoseThatTouchTheBoxNearestFirst) {
    // Distances from the origin are 300, 200 and 9, then 2, 2 and, after the move, 1. The two at 2
    // m keep the order in which they were created.
    const LightHandle farther = Lamp({0, 300, 0}, 400), far = Lamp({200, 0, 0}, 400), touching = Lamp({9, 0, 0});
    const LightHandle first = Lamp({0, 0, 2}), tied = Lamp({0, -2, 0}), moved = Lamp({90, 0, 0});
    light_Move(moved, Metres({1, 0, 0}));
    // Left out for three reasons: 9.01 - 8 ends just short of the box, a radius of 0 and an
    // intensity of 0.
    Lamp({9.01f, 0, 0});
    Lamp({}, 0);
    light_SetIntensity(Lamp({}), 0);

    SelectAtOrigin();
    EXPECT_THAT(light_Selected(), ElementsAre(moved, first, tied, touching, far, farther));
    // Six are selected but the device gets the nearest four, listed here by slot and so in order
    // of creation.
    EXPECT_THAT(SwitchedOn(), ElementsAre(touching, first, tied, moved));

    // Here both distant lamps reach the point, from 10 m and about 352 m, and the limit of 1 keeps
    // the nearer.
    EXPECT_THAT(light_FindInBox(Metres({0, 290, 0}), Metres({0, 290, 0}), 1), ElementsAre(farther));
    // Suppressing empties the selection but leaves the device's lights as they were.
    light_SetSuppressed(true);
    SelectAtOrigin();
    EXPECT_THAT(light_Selected(), IsEmpty());
    EXPECT_THAT(light_FindInBox({}, {}, 16), IsEmpty());
    EXPECT_EQ(SwitchedOn().size(), 4u);
}

TEST_F(WorldLights, OfACrowdOnlyTheFirstInTheTableCount) {
    // Each lamp is 5 cm nearer than the one before, so the nearest of all come last in the table.
    // Those switched on are 59 to 62, the nearest of the first 63, while light_FindInBox gathers
    // 64.
    for (int i = 0; i < 100; ++i) Lamp({5 - i * 0.05f, 0, 0});
    SelectAtOrigin();
    EXPECT_THAT(SwitchedOn(), ElementsAre(0x8000 | 59, 0x8000 | 60, 0x8000 | 61, 0x8000 | 62));
    EXPECT_EQ(light_FindInBox({}, {}, 100).size(), 64u);
}

TEST_F(WorldLights, OneThatExpiresWhileSwitchedOnIsStillSwitchedOff) {
    Timed(kSteady, 1);
    SelectAtOrigin();
    Tick(2);
    // The record is already free, so switching off must go by the device's slot and not by finding
    // the light.
    light_DisableD3DLights();
    EXPECT_THAT(SwitchedOn(), IsEmpty());
}

TEST_F(WorldLights, DeviceAndShadersGetTheSameLight) {
    const LightHandle lamp = Lamp({1, 2, 3});
    light_SetD3DLights();
    const gfx::Light& light = glib.Device().State().lights.at(6).light;
    EXPECT_EQ(light.diffuse, (gfx::ColorF{1.494140625f, 1.494140625f, 1.494140625f, 0}));
    // Model axes become device axes as (-y, z, x), so (1, 2, 3) turns into (-2, 3, 1).
    EXPECT_THAT(light.position, ElementsAre(-2, 3, 1));
    EXPECT_EQ(light.range, 10);
    EXPECT_THAT(light.attenuation, ElementsAre(1, 0, 0.15f));

    const GpmColorController flickering = {kGpmSourceRegister, ControlDriver("FLICKER"), 0, 0x000000, 0xFFFFFF};
    RenderContext.flicker_index = 250;
    // The lamp's offset of 18 added to 250 wraps to entry 12. Only that entry is set to one half,
    // so reading a neighbour would show.
    RenderContext.flicker[(4 + 8 + 6 + 250) % 256] = kFixOne / 2;
    light_SetAnimator(lamp, &flickering);
    light_SetTint(0x804020);
    const LightShaderParams params = *light_GetShaderParams(lamp);
    // The fourth component is one over the radius, 1 / 8.
    EXPECT_EQ(params.position, (Vec4{-2, 3, 1, 0.125f}));
    EXPECT_EQ(params.color, (Vec4{0.99609375f, 0.498046875f, 0.2490234375f, 1}));
    EXPECT_EQ(params.attenuation, (Vec4{1, 0, 0.15f, 1}));
}

TEST(WorldLightsOfACard, AreRefusedWhereTheDriverCannotDrawThem) {
    // The profile has to be set before the session that reads it, which is why this test does
    // without the fixture. It is put back at once so that later sessions get the usual card.
    gfx::SetNullAdapterProfile({.id = {.vendor_id = 0x10DE, .device_id = 0x0110}});
    const test::GLibSession glib;
    gfx::SetNullAdapterProfile({});
    ASSERT_TRUE(GLib::GetDisplayCaps().multilight_workaround);
    EXPECT_EQ(light_Create(kFixOne, {}, kLightForever, 0xFFFFFF, kSteady), kNoLight);
}

}  // namespace

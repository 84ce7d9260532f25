// tests/render/models/controllers_test.cpp
#include "render/models/controllers.h"

#include <gtest/gtest.h>

#include <numbers>

#include "core/math/math_float.h"
#include "render/context.h"
#include "render/drawing/material_setup.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"
#include "render/models/waveforms.h"

namespace {

constexpr uint8_t kRegister = 40;

// The value sits in the start field; the end is not needed.
constexpr GpmController Constant(int16_t value) { return {kGpmSourceConstant, 0, 0, value, 0}; }

testing::AssertionResult IsAt(Vec3 found, Vec3 expected) {
    if (vec_Length(found - expected) < 0.001f) return testing::AssertionSuccess();
    return testing::AssertionFailure() << found.x << " " << found.y << " " << found.z;
}

TEST(Waveforms, HaveTheirShapes) {
    const struct {
        uint32_t type, phase;
        int32_t value;
    } cases[] = {
        {0, 0x4000, 0},          {1, 0x7FFF, 255 * 256}, {1, 0x8000, 0},
        {2, 0x0000, 127 * 256},  {2, 0xC000, 0},         {3, 0x8000, 254 * 256},
        {4, 0x12FF, 0x1200},     {5, 0x1200, 0xED00},    {8, 0x2000, 180 * 256},
        {9, 0x1000, 180 * 256},  {9, 0x4000, 0},         {12, 0x4000, 0},
        {0x34, 0x11200, 0x1200}, {10, 0x8A00, 2 * 256},  {10, 0x8A80, (2 + 7) * 128},
    };
    // Type 0x34 gives the same as type 4, so only the low bits choose the shape, and the phase
    // 0x11200 wraps to 0x1200. Type 10 blends neighbouring entries: halfway between 2 and 7 lies
    // (2 + 7) / 2, times 256.
    const WaveTables& tables = wave_SharedTables();
    for (const auto& c : cases) EXPECT_EQ(wave_Lookup(c.type, tables, c.phase), c.value) << &c - cases;
}

TEST(Controllers, FollowTheirSource) {
    // At 1000 ms a rate of 64 has run a quarter of a cycle, since 256 is one cycle a second.
    ControllerClock = 1000;
    ControlRegisters[kRegister].value = kFixOne / 4;
    const struct {
        GpmController controller;
        float scalar, value;
    } cases[] = {
        {{0, 0, 0, 51, 255}, 1, 0},
        {{15, 0, 0, 51, 255}, 1, 0},
        {{24, 0, 0, 51, 255}, 0.2f, 51 * 256},
        {{113, kRegister, 0, 51, 255}, 0.4f, 102 * 256},
        {{17, 0, 64, 0, 255}, 0.99609375f, 255 * 255},   // a quarter into the square wave
        {{17, 64, 64, 0, 255}, 0, 0},                    // and with an offset, half
        {{114, 0, 0, 0, 255}, 127 / 256.0f, 127 * 255},  // the sine
    };
    // Scalar and value answer differently without a source: 1, which changes nothing in a product,
    // and 0. With the register at a quarter, 51 to 255 gives 51 + 204 / 4 = 102, which is 0.4 of
    // 255 as a scalar and 102 * 256 as a value.
    for (const auto& c : cases) {
        EXPECT_FLOAT_EQ(modelgpm_EvalScalarCtrl(c.controller), c.scalar) << &c - cases;
        EXPECT_FLOAT_EQ(modelgpm_EvalValueCtrl(c.controller), c.value) << &c - cases;
    }

    EXPECT_EQ(modelgpm_GetControllerRGB({0, 0, 0, 0x123456, 0}), 0u);
    EXPECT_EQ(modelgpm_GetControllerRGB({24, 0, 0, 0xFF123456, 0}), 0x123456u);
    // Each channel is blended by itself: a quarter of the way, 0x80 falls to 0x60, 0 rises to
    // 0x10, and 0x10 stays.
    EXPECT_EQ(modelgpm_GetControllerRGB({114, kRegister, 0, 0x800010, 0x004010}), 0x601010u);
    // Channels are held between 0 and 1, and 127.5 is cut to 0x7F.
    EXPECT_EQ(color_FromFloatRGB(1.5f, -1, 0.5f), 0xFF007Fu);
}

// A server runs for weeks, and so does its host's picture.
TEST(Controllers, KeepTimeAfterDaysOfRunning) {
    // This clock no longer fits a signed 32-bit number, and its product with the rate does not fit
    // an unsigned one. At one cycle a second, the 250 ms past the full second must still come out
    // as exactly a quarter.
    ControllerClock = 4'000'000'250;
    EXPECT_FLOAT_EQ(modelgpm_EvalValueCtrl({20, 0, 256, 0, 256}), 0.25f * 65536);
}

TEST(Controllers, MoveTextures) {
    ControlRegisters[kRegister].value = kFixOne / 4;
    const auto by_register = [](uint8_t source) { return GpmController{source, kRegister, 0, 0, kGpmUnit}; };
    // Rate 64 over one second is a quarter, the same as the register's value, so both kinds of
    // source move by equal amounts.
    const auto running = [](uint8_t source) { return GpmController{source, 0, 64, 0, kGpmUnit}; };
    const struct {
        GpmController u, v;
        float new_u, new_v;  // of (1, 0.5), after one second
    } cases[] = {
        {{}, {}, 1, 0.5f},
        {running(16), running(17), 1.25f, 0.25f},
        {running(32), running(32), 0.5f, 0},
        {running(33), running(33), 0.5f, 1},
        {running(18), {}, 0, 0.5f},
        {running(48 + 4), running(64 + 4), 0.25f, 0.75f},
        {running(80 + 4), running(96 + 4), 1.125f, 0.125f},
        {by_register(113), by_register(114), 0.25f, 0.75f},
        {by_register(116), by_register(115), 0.25f, 0.75f},
        {by_register(117), by_register(117), 0.5f, 0},
    };
    for (const auto& c : cases) {
        // The third component of 1 brings in the matrix's third row, where a texture's offset is
        // kept. Sources 32 and 33 turn a quarter about the middle of the texture: (1, 0.5) goes to
        // (0.5, 0) one way and to (0.5, 1) the other.
        const Vec3 moved = mtx_RotateVector(modelgpm_CalcTexMatrix(c.u, 256, c.v), {1, 0.5f, 1});
        EXPECT_TRUE(IsAt(moved, {c.new_u, c.new_v, 1})) << &c - cases;
    }
}

TEST(Controllers, ChooseATexturesFrame) {
    GpmMaterial material = {.frame_count = 4, .frame_period_ms = 100, .frame_register = kRegister};
    // 650 ms are 6 periods of 100, and 6 modulo 4 frames is 2.
    ControllerClock = 650;
    EXPECT_EQ(mdltex_CurrentFrame(material), 2);

    using enum RegisterMode;
    material.frame_source = GpmFrameSource::kRegister;
    // A fraction is scaled by the four frames and held within 0 to 3, so a full kFixOne shows the
    // last frame. A count wraps in both directions: 5 becomes 1 and -1 becomes 3. An unknown mode
    // shows frame 0.
    const std::pair<ControlRegister, int> cases[] = {
        {{kFixOne / 2, kFraction}, 2},
        {{kFixOne, kFraction}, 3},
        {{-kFixOne, kFraction}, 0},
        {{5, kCount}, 1},
        {{-1, kCount}, 3},
        {{5, RegisterMode{2}}, 0},
    };
    for (const auto& [state, frame] : cases) {
        ControlRegisters[kRegister] = state;
        EXPECT_EQ(mdltex_CurrentFrame(material), frame) << state.value;
    }
    // The registers are global, so the mode set here must not reach the next test.
    ControlRegisters[kRegister] = {};
}

// Else both sides would wear the first team's colours.
TEST(Controllers, ATeamsOrCamouflagesNumberIsItsFrame) {
    for (const uint8_t number : {ControlDriver("TEX_TEAM"), ControlDriver("TEX_CAMO1"), ControlDriver("TEX_CAMO3")}) {
        // Only the value is written, so the register's own mode decides. Read as a fraction, 2
        // would be next to nothing and choose frame 0.
        ControlRegisters[number].value = 2;
        EXPECT_EQ(mdltex_CurrentFrame(
                      {.frame_count = 4, .frame_source = GpmFrameSource::kRegister, .frame_register = number}),
                  2);
        ControlRegisters[number].value = 0;
    }
}

// A body, an arm that is joined to it at (1, 0, 0), and a hand at (3, 0, 0).
class SubObjects : public testing::Test {
protected:
    SubObjects() {
        level.sub_objects = mem_AllocArray<GpmSubObject>(3, "parts");
        level.anims = mem_AllocArray<GpmSubObjAnim>(3, "anims");
        level.sub_objects[1].pivot = {1, 0, 0};
        level.sub_objects[2].pivot = {3, 0, 0};
        // Part 1 is moved about its pivot; part 2 hangs on it as its parent. Source names the
        // input matrix that places a part.
        level.anims[1] = {.animated = true, .source = 1};
        level.anims[2] = {.parent = 1, .source = 2};
    }

    // A single input places all parts, whatever their source says.
    Vec3 Posed(int part, Vec3 point, const Mat4& input = kMat4Identity) const {
        return mtx_TransformPoint(modelgpm_CalcSubObjMatrices(level, {&input, 1}, nullptr)[part], point);
    }

    GpmRModel level;
};

TEST_F(SubObjects, TurnScaleAndSlideAboutTheirPivots) {
    using enum GpmRotationKind;
    // Seen from the pivot (1, 0, 0), the point is at (1, 1, 0). The first angle turns it about y
    // to (0, 1, -1), and the second then about x to (0, 1, 1). Reversed, x comes first, giving (1,
    // 0, 1) and then (1, 0, -1).
    constexpr GpmController kQuarter = Constant(kGpmFullTurn / 4), kDouble = Constant(2 * kGpmUnit);
    // Entry 0 stays empty because index 0 means no free matrix. Entry 1 turns the offset (1, 1, 0)
    // to (-1, 1, 0), the angle makes (0, 1, 1) of that, and the inverse brings it back to (1, 0,
    // 1), hence (2, 0, 1).
    const Mat4 free_matrices[] = {{}, mat4_RotationZ(std::numbers::pi_v<float> / 2)};
    level.matrices = free_matrices;
    const struct {
        GpmSubObjAnim anim;
        Vec3 expected;  // of (2, 1, 0)
    } cases[] = {
        {{.rotation_kind = kAngles, .rotation = {kQuarter}}, {1, 1, -1}},
        {{.rotation_kind = kAngles, .rotation = {kQuarter, kQuarter}}, {1, 1, 1}},
        {{.rotation_kind = kAngles, .reversed = true, .rotation = {kQuarter, kQuarter}}, {2, 0, -1}},
        {{.rotation_kind = kAngles, .rotation = {{{}, {}, kQuarter}}}, {0, 1, 0}},
        {{.rotation_kind = kAngles, .free_matrix = 1, .rotation = {kQuarter}}, {2, 0, 1}},
        {{.scale_kind = GpmScaleKind::kUniform, .scale = {kDouble}}, {3, 2, 0}},
        {{.scale_kind = GpmScaleKind::kPerAxis, .scale = {{{}, kDouble}}}, {2, 2, 0}},
        {{.slide_kind = GpmSlideKind::kAlongZ, .slide = kDouble}, {2, 1, 2}},
    };
    const Mat4 world = math_Mat4MulF(mat4_RotationY(0.7f), mat4_Translation({100, 5, -30}));
    for (const auto& c : cases) {
        level.anims[1] = c.anim;
        // The case replaces the whole record, so the two fields that each case needs are set
        // again.
        level.anims[1].animated = true;
        level.anims[1].source = 1;
        EXPECT_TRUE(IsAt(Posed(1, {2, 1, 0}), c.expected)) << &c - cases;
        // The wheels stay on the car, wherever it is.
        EXPECT_TRUE(IsAt(Posed(1, {2, 1, 0}, world), mtx_TransformPoint(world, c.expected))) << &c - cases;
    }
}

TEST_F(SubObjects, AParentCarriesItsChildsPivotButDoesNotTurnIt) {
    level.anims[1].rotation_kind = GpmRotationKind::kAngles;
    level.anims[1].rotation[0] = Constant(kGpmFullTurn / 4);
    // The child's pivot lies 2 from the parent's and is swung to (1, 0, -2). The point keeps its
    // offset of (1, 0, 0) from there, which gives (2, 0, -2).
    EXPECT_TRUE(IsAt(Posed(2, {4, 0, 0}), {2, 0, -2}));
}

// Bones, and the crown of a broken tree, are placed by their own inputs.
TEST_F(SubObjects, APartKeepsTheOffsetOfItsOwnInput) {
    const Mat4 inputs[] = {mat4_Translation({100, 0, 0}), mat4_Translation({103, 0, 0}), mat4_Translation({103, 1, 0})};
    const auto placed = modelgpm_CalcSubObjMatrices(level, inputs, nullptr);
    EXPECT_TRUE(IsAt(mtx_TransformPoint(placed[1], {}), {103, 0, 0}));
    EXPECT_TRUE(IsAt(mtx_TransformPoint(placed[2], {}), {103, 1, 0}));
}

TEST_F(SubObjects, FaceTheCameraAboutTheirPivot) {
    const float degrees_45 = std::numbers::pi_v<float> / 4;
    // Pitched by 45 degrees, then turned by 90. The full rotation takes the offset (1, 1, 0) to
    // (0.7071, 0.7071, -1), added to the pivot at (11, 0, 0). The upright kind leaves the pitch
    // out: (1, 1, 1) becomes (1, 1, -1) and keeps its height.
    RenderContext.camera_rotation = math_Mat4MulF(mat4_RotationX(degrees_45), mat4_RotationY(2 * degrees_45));
    const Mat4 world = mat4_Translation({10, 0, 0});
    level.anims[1].rotation_kind = GpmRotationKind::kFaceCamera;
    EXPECT_TRUE(IsAt(Posed(1, {2, 1, 0}, world), {11.7071f, 0.7071f, -1}));
    level.anims[1].rotation_kind = GpmRotationKind::kUprightToCamera;
    EXPECT_TRUE(IsAt(Posed(1, {2, 1, 1}, world), {12, 1, -1}));
}

// A severed arm must not grow back.
TEST_F(SubObjects, HiddenPartsStayHidden) {
    Mat4 inputs[] = {kMat4Identity, kMat4Identity, kMat4Identity};
    HidePart(inputs[1]);
    const Mat4 instance = mat4_Translation({0, 7, 0});
    // Levels with and without animation records must both keep the mark of a hidden part, even
    // when an instance matrix is applied on top.
    for (const bool animated : {true, false}) {
        if (!animated) level.anims = {};
        EXPECT_TRUE(IsHiddenPart(modelgpm_CalcSubObjMatrices(level, inputs, nullptr)[1]));
        const auto placed = modelgpm_CalcSubObjMatrices(level, inputs, &instance);
        EXPECT_TRUE(IsHiddenPart(placed[1]));
        EXPECT_EQ(placed[2], instance);
    }
}

// A gun rides on a part of its carrier, whose matrix has just been computed here.
TEST_F(SubObjects, MayBePlacedByTheAnswerBefore) {
    const Mat4 world = mat4_Translation({10, 0, 0});
    GpmRModel gun;
    gun.sub_objects = mem_AllocArray<GpmSubObject>(100, "parts");

    // The pointer leads into the storage of the last answer, which the next call writes over and,
    // for 100 parts, may have to enlarge. The call must therefore read its inputs before it
    // touches that storage.
    const Mat4* arm = &modelgpm_CalcSubObjMatrices(level, {&world, 1}, nullptr)[1];
    EXPECT_EQ(modelgpm_CalcSubObjMatrices(gun, {}, arm)[99], world);
    // Computed again because the call before has replaced the answer. Input and instance are now
    // the same matrix, and the two shifts of 10 add up to 20.
    arm = &modelgpm_CalcSubObjMatrices(level, {&world, 1}, nullptr)[1];
    EXPECT_EQ(modelgpm_CalcSubObjMatrices(gun, {arm, 1}, arm)[99], mat4_Translation({20, 0, 0}));
}

TEST_F(SubObjects, MayBeMoreThanSixtyFour) {
    level.sub_objects = mem_AllocArray<GpmSubObject>(200, "parts");
    level.anims = {};
    EXPECT_TRUE(IsAt(Posed(199, {}, mat4_Translation({1, 2, 3})), {1, 2, 3}));
}

}  // namespace

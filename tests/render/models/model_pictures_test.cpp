// Models from their files to the screen, on a real device.
#include <gmock/gmock.h>

#include <set>

#include "core/math/math_float.h"
#include "render/context.h"
#include "render/drawing/effect_library.h"
#include "render/drawing/screen_quads.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "tests/support/model_scene.h"
#include "tests/support/test_device.h"

namespace {

using Pixels = std::vector<uint32_t>;

// Pixel (48, 36) is the middle of the picture, where the tests look for whatever the camera points
// at.
constexpr int kWidth = 96, kHeight = 72;

// Both pictures must have the same size, as the length of the first rules the loop. The default
// tolerance lets small differences in shading pass.
int CountDiffering(const Pixels& a, const Pixels& b, int tolerance = 12) {
    int count = 0;
    for (size_t i = 0; i < a.size(); ++i) count += test::ColorDistance(a[i], b[i]) > tolerance;
    return count;
}

// With no tolerance, a pixel counts as drawn as soon as it differs from the background at all.
int CountDrawn(const Pixels& pixels) {
    return CountDiffering(pixels, Pixels(pixels.size(), ModelScene::kBackground), 0);
}

class ModelPictures : public testing::Test, public ModelScene {
protected:
    ModelPictures() : ModelScene(test::Drawing::OpenGL, {kWidth, kHeight}) {}

    // Draws a whole frame with this one model and reads it back. The model may be null, as it is
    // for a file that cannot be loaded; the frame then stays empty.
    Pixels Picture(GpmModel* model, Vec3 at, uint32_t flags = 0) {
        Begin();
        Add(model, at, 0, flags);
        End();
        return glib.Pixels();
    }

    // A cube of two metres, of one plain colour.
    GpmModel& Cube(bool skinned = false) {
        models::ModelPlan plan("cube", "gnrc");
        plan.skinned = skinned;
        plan.AddLevels({0}).front().Add(models::kKhaki, models::Box({-1, -1, -1}, {1, 1, 1}));
        // The two kinds have different names because the cache knows models by name.
        return Load(ModelFile(plan), skinned ? "skinned" : "rigid");
    }

    // A failed check prints the colour that was found, in hexadecimal like the expected ones.
    testing::AssertionResult Shows(int x, int y, Argb expected) const {
        if (test::ColorDistance(glib.Pixel(x, y), expected) <= 3) return testing::AssertionSuccess();
        return testing::AssertionFailure() << (testing::Message() << std::hex << glib.Pixel(x, y));
    }
};

// The cube's edge is towards the camera: the left of the picture shows its -x face, the right its -y face.
TEST_F(ModelPictures, SunSkyAndLampsLightTheSideThatFacesThem) {
    Look({-4, -4, 3}, {0, 0, 0}, 50);
    const auto expect_faces = [&](Argb left, Argb right, Argb top) {
        for (const bool skinned : {false, true}) {
            Picture(&Cube(skinned), {});
            EXPECT_TRUE(Shows(38, 42, left)) << skinned;
            EXPECT_TRUE(Shows(58, 42, right)) << skinned;
            EXPECT_TRUE(Shows(48, 22, top)) << skinned;
        }
    };
    // The paint is 0x9C8C66 and light counts double. The sun shines along +x, so only the -x face
    // gets red: 2 x 0.5 of 0x9C. The sky gives the top all of its green, 0x8C, and the upright
    // sides half of it, 0x46.
    light = {.sun_on = true, .sun_color = {0.5f}, .sun_direction = math_VecToD3D({kFixOne, 0, 0}), .upper = {0, 0.5f}};
    expect_faces(0x9C4600, 0x004600, 0x008C00);

    // The sun and sky are switched off first, so that what remains on the faces comes from the
    // lamp alone.
    light = {};
    light_SetFlags({}, light_Create(100 * kFixOne, Metres({0, -51, 0}), -1, 0x0000FF, LightMode::kSteady),
                   LightFlag::kNoCorona);
    // The lamp is 50 metres in front of the -y face, and the other two are turned away from it. 3
    // / 3.4 of 0x66 (102) is 90, or 0x5A.
    expect_faces(0, 0x00005A, 0);  // 2 x 1.5 / (1 + 15 x (50 / 125)^2) of the paint's blue
}

TEST_F(ModelPictures, TheSkinnedSoldierBendsLikeTheRigidOne) {
    Look({1, 2.2f, 0}, {0, 0, 0}, 70);
    const auto posed = [&](const char* name, float knee) {
        GpmRModel* level = modelgpm_LoadByName(name)->levels[0].get();
        const Vec3 pivot = level->sub_objects[12].pivot;
        std::vector<Mat4> bones(level->sub_objects.size(), kMat4Identity);
        // Moves the pivot to the origin, turns, and moves back, so the pivot itself stays in
        // place. Bone 18 gets the same matrix and swings along with bone 12 as one piece.
        bones[12] = bones[18] =
            math_Mat4MulF(math_Mat4MulF(mat4_Translation(-pivot), mat4_RotationX(knee)), mat4_Translation(pivot));
        Begin();
        drawlist_DrawModel(level, 0, SceneDrawList, bones, nullptr, 0);
        End();
        return glib.Pixels();
    };
    const Pixels bent = posed("soldiers", 1.5f);
    const int moved = CountDiffering(bent, posed("soldiers", 0));
    // Makes sure that the bend is visible at all, as otherwise the comparison below would say
    // nothing.
    EXPECT_GT(moved, 50);
    EXPECT_LT(CountDiffering(bent, posed("soldier", 1.5f)), moved / 3);  // they differ at the knee
}

// The sample soldier uses only two of the four.
TEST_F(ModelPictures, EachBlendWeightGoesWithItsOwnIndex) {
    models::ModelPlan plan("cube", "gnrc");
    plan.skinned = true;
    plan.AddPart({.pivot = {9, 9, 9}});
    models::Level& level = plan.AddLevels({0}).front();
    // The same box hangs on both bones, so the level uses both matrices. The vertices' own weights
    // and indices are replaced below.
    for (const int bone : {0, 1}) level.Add(models::kKhaki, models::Box({-1, -1, -1}, {1, 1, 1}), bone);
    ModelFile file(plan);
    const Mat4 bones[] = {mat4_Translation({0, 0, -50}), mat4_Translation({0, 0, 5})};  // behind the eye, and before it

    for (int weight = 0; weight < 4; ++weight) {
        // Only three weights are stored, and the fourth is what they leave of 1. In the last round
        // all three are zero, so the whole weight falls to the fourth index.
        std::array<float, 3> weights = {};
        std::array<uint8_t, 4> indices = {};
        if (weight < 3) weights[weight] = 1;
        // Only the index that goes with the full weight names bone 1. If weights and indices were
        // paired wrongly, the vertices would follow bone 0 behind the eye and the middle would
        // stay empty.
        indices[weight] = 1;
        for (size_t vertex = 12; vertex < file.leaves["VERT"].size(); vertex += sizeof(GpmSkinVertex))
            file.Set("VERT", vertex + 12, weights).Set("VERT", vertex + 24, indices);
        Begin();
        drawlist_DrawModel(Load(file).levels[0].get(), 0, SceneDrawList, bones, nullptr, 0);
        End();
        EXPECT_TRUE(Shows(48, 36, 0x9C8C66)) << weight;
    }
}

TEST_F(ModelPictures, TheCarsWheelsTurnOnTheirAxles) {
    Look({40, 25, 0.4f}, {40, 20, 0.4f}, 55);
    const auto rolled = [&](int32_t share) {
        ControlRegisters[ControlDriver("VEHICLE_WHEELS")].value = share;
        return Picture(modelgpm_LoadByName("car"), {40, 20, 0});
    };
    // The register holds a share of a full turn: a ninth is 40 degrees, and kFixOne brings the
    // wheel back to where it began, so that picture must equal the one at rest.
    const Pixels turned = rolled(kFixOne / 9), round = rolled(kFixOne), still = rolled(0);
    EXPECT_GT(CountDiffering(still, turned), 15);
    // A wheel that turns on its axle covers about the same area as before. One that turned about
    // another point would leave its place and change the count.
    EXPECT_NEAR(CountDrawn(still), CountDrawn(turned), 15);
    EXPECT_LT(CountDiffering(still, round), 3);
}

TEST_F(ModelPictures, WhatIsUnderWaterIsCutFromTheReflection) {
    // The first coordinate that comes out is the height + 0.5 - 7, which is 0.5 at a height of 7.
    // The eye and the cube's middle are at that height, so the cut runs through the middle row:
    // row 30 is kept and row 42 is gone.
    SceneDrawList.clip_matrix = {{{}, {1, 0, 0, 0}, {}, {0.5f - 7, 0, 0, 1}}};
    Look({0, 3, 7}, {5, 3, 7});
    Picture(&Cube(), {5, 3, 7}, kDrawClipped);
    EXPECT_TRUE(Shows(48, 30, 0x9C8C66));
    EXPECT_TRUE(Shows(48, 42, kBackground));
}

TEST_F(ModelPictures, MissingThingsAreReplacedAndReportedOnce) {
    ModelFile file(BoxPlan());  // its texture does not exist
    file.Set("MTRL", 8, std::to_array("Velvet"));
    Pixels box, nothing;
    const std::string log = ErrorsOf([&] {
        GpmModel& model = Load(file);
        // Every frame meets the missing things again, yet the log ends with three lines, one for
        // each of them.
        for (int frame = 0; frame < 3; ++frame) {
            box = Picture(&model, {1.3f, 0, 0});
            nothing = Picture(modelgpm_LoadByName("nowhere"), {5, 0, 0});
        }
    });
    EXPECT_EQ(CountDrawn(nothing), 0);
    EXPECT_THAT(std::set(box.begin(), box.end()), testing::IsSupersetOf({0x303030u, 0x505050u}));
    // The box is so near that it fills the picture. The replaced texture and effect must therefore
    // draw every pixel, not leave holes.
    EXPECT_EQ(CountDrawn(box), kWidth * kHeight);
    EXPECT_EQ(std::ranges::count(log, '\n'), 3) << log;
    for (const char* name : {"box.tga", "Velvet", "nowhere"}) EXPECT_THAT(log, testing::HasSubstr(name));
}

// Effects set the device's states behind the graphics library's back.
TEST_F(ModelPictures, FlashesAndVeilsCoverTheViewAfterModels) {
    Begin();
    render_DrawScreenFlash(0, FlashMode::kBlend);
    Add(&Cube(), {5, 0, 0});
    // Models are queued when they are added. Without the flush the veil would be drawn first and
    // the cube would not be under it.
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
    render_DrawUnderwaterVeil(0x80, 0x0000FF, true);
    // A veil of 0x80 halves the paint and adds half of blue: 0x9C to 0x4E, 0x8C to 0x46, and 0x66
    // to 0x33 + 0x80 = 0xB3.
    EXPECT_TRUE(Shows(48, 36, 0x4E46B3));

    render_DrawScreenFlash(0xFFFF0000, FlashMode::kDamage);  // there is no vignette
    // Multiplies what is already there: red is halved from 0x4E to 0x27, green stays 0x46 and blue
    // becomes 0. The damage flash before it has left no trace.
    render_DrawScreenFlash(0xFF80FF00, FlashMode::kMultiply);
    EXPECT_TRUE(Shows(48, 36, 0x274600));
    EXPECT_TRUE(Shows(kWidth - 1, kHeight - 1, 0x082000));

    // The quad covers columns 0 and 1, and column 2 is the first that keeps its colour, so the
    // quad is neither shifted nor widened by a pixel.
    render_DrawColorQuad(0xFF000000, 0, 0, 2, 2);
    EXPECT_TRUE(Shows(1, 1, 0));
    EXPECT_TRUE(Shows(2, 1, 0x082000));
}

}  // namespace

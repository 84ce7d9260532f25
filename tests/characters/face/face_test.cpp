// tests/characters/face/face_test.cpp
//
// When these fail, a damaged face file ends the game, or soldiers stare with the wrong face or none.
#include "characters/face.h"

#include "characters/face/face_slots.h"
#include "code/dcb.h"
#include "core/math/geometry.h"
#include "glib/textures/render_target.h"
#include "terrain/plants/foliage.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "tests/support/damage.h"
#include "tests/support/island_view.h"
#include "tests/support/test_device.h"
#include "tools/game_files.h"

namespace {

constexpr std::string_view kSmallFace = R"(; a comment
basetexture art\Small.bmp
eyetexture eye mask
triangles 3
tri 0 0 1 2
tri 1 0 1 3
tri -1 0 0 0
tri 2 2 1 0
vertices 3
vertex 0 0.1 0.2 A
vertex 1 0.5,0.5 "b"
vertex 2 0.9 0.8 "the chin"
vertex 3 1 1 A
eyesize 0.05 0.07
gestures 2
gesture 0 NORMAL
gesture 1 Happy
parameters 33
parameters 2
parm 0 0.1 0 a
parm 1 0 -0.2 B
parm 2 1 1 C
)";

class FaceFiles : public testing::Test {
protected:
    FaceFiles() { folder_.PutText("small.grm", kSmallFace); }
    ~FaceFiles() override { face_ClearAll(); }

    ScratchFolder folder_;
};

TEST_F(FaceFiles, LinkVerticesToGesturesByNameAndReadBackAsTheyWereSaved) {
    const GrmFace face = grm_Load("small.grm").value();
    EXPECT_EQ(face.triangles, (std::vector<std::array<int32_t, 3>>{{0, 1, 2}, {2, 1, 0}}));
    EXPECT_EQ(face.eye_size, (GPointF{0.05f, 0.07f}));
    const GrmGesture* happy = grm_FindGesture(face, "HAPPY");
    const GPointF expected[] = {{0.125f, 0.2f}, {0.5f, 0.45f}, {0.9f, 0.8f}};
    for (size_t i = 0; i < 3; ++i) {
        const GPointF moved = grm_MovedVertex(face.vertices.at(i), &face.gestures[0], happy, 0.25f);
        EXPECT_NEAR(moved.x, expected[i].x, 1e-6);
        EXPECT_NEAR(moved.y, expected[i].y, 1e-6);
    }

    ASSERT_TRUE(grm_Save(face, "copy.grm"));
    EXPECT_EQ(grm_Format(grm_Load("copy.grm").value()), grm_Format(face));
    EXPECT_NE(grm_Format(face).find("    vertex    1  0.5000  0.5000  b\r\n"), std::string::npos);

    EXPECT_EQ(face_LoadGrm("missing"), -1);
    EXPECT_EQ(face_LoadGrm("models\\SMALL.3di"), 0);
    EXPECT_EQ(face_LoadGrm("small"), 0);
}

TEST_F(FaceFiles, SurviveAnyDamage) {
    ForEachDamage(WithCrLf(kSmallFace), [&](const Bytes& file) {
        folder_.Put("small.grm", file);
        const GrmFace face = grm_Load("small.grm").value_or(GrmFace());
        for (const auto& triangle : face.triangles) {
            for (const int32_t corner : triangle)
                grm_MovedVertex(face.vertices.at(corner), grm_FindGesture(face, "HAPPY"), nullptr, 0.5f);
        }
    });
}

TEST_F(FaceFiles, ExpressionsBlendOverEightTicksAndTheDeadRollTheirEyes) {
    DCB soldier = {};
    const FaceHandle handle = soldier.face_id = face_LoadGrmForModel(soldier, "small");
    const FaceSlot& slot = *face_Slot(handle);
    const auto tick = [](int ticks) {
        while (ticks-- > 0) face_Update();
    };
    face_SetAnimState(handle, face_StateByAction(47));
    tick(6);
    EXPECT_EQ(std::tuple(slot.previous, slot.current, slot.progress),
              std::tuple(FaceState::kNormal, FaceState::kHappy, 0.5f));

    face_QueueState(handle, face_StateByName("fear").value(), 20);
    face_FixEyes(handle, 1, -1, 30);
    tick(30);
    EXPECT_EQ(slot.current, FaceState::kFear);
    EXPECT_NEAR(slot.eyes.x, 1, 0.01);
    tick(10);
    EXPECT_EQ(slot.current, FaceState::kHappy);

    soldier.flags.Set(DcbFlag::kDead);
    tick(200);
    EXPECT_EQ(slot.current, FaceState::kSurprise);
    EXPECT_NEAR(slot.eyes.y, -2.2, 0.01);

    for (size_t more = 1; more < kMaxFaceSlots; ++more) EXPECT_NE(face_LoadGrmForModel(soldier, "small"), kNoFace);
    EXPECT_EQ(face_LoadGrmForModel(soldier, "small"), kNoFace);
}

TEST(Faces, TheNearestThreeAreDrawnAndTheirHeadsWearThem) {
    const IslandView island(test::Drawing::OpenGL);
    island.SetHour(9);
    EnvDef.iris_percent = 0;
    foliage_Release();  // nothing but the face may move
    sky_Release();
    std::vector<DCB*> soldiers;
    for (const double x : {250, 255, 253, 251})
        soldiers.push_back(&island.Place("Galesworn Rifleman", EyeAt(x, -500 + 255 - x, 0.95, 0)));
    DCB& nearest = *soldiers[1];
    const Placement eye = {nearest.loc.pos + Metres(0.45, 0, 0.7), kHalfTurn};

    const auto showing = [&](FaceState state) {
        face_SetAnimState(nearest.face_id, state);
        face_FixEyes(nearest.face_id, 0, 0, 100);
        for (int tick = 0; tick < 20; ++tick) face_Update();
        return island.Look(eye);
    };
    const gfx::Picture calm = showing(FaceState::kNormal);
    EXPECT_EQ(PixelsThatDiffer(showing(FaceState::kNormal), calm), 0);
    EXPECT_GT(PixelsThatDiffer(showing(FaceState::kSurprise), calm), 500);

    for (size_t i = 0; const int size : {0, 256, 128, 64}) {
        face_SetCurrent(soldiers[i++]->face_id);
        EXPECT_EQ(CurrentFace.color ? CurrentFace.color->Width() : 0, size);
    }
}

}  // namespace

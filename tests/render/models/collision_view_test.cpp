// tests/render/models/collision_view_test.cpp
#include "render/models/collision_view.h"

#include <gmock/gmock.h>

#include "core/math/math_float.h"
#include "picture/video/video.h"
#include "render/models/gpm_model.h"
#include "tests/support/model_stage.h"

namespace {

// Laid over the recorded vertex bytes, so the members must keep the order in which the drawing
// code writes them.
struct Vertex {
    Vec3 position, normal;
    Argb color;
};

TEST(CollisionView, DrawsEveryFaceOnceInTheColourOfItsSurface) {
    ModelStage stage;
    models::ModelPlan plan = BoxPlan();
    const models::Mesh box = models::Box({1, 2, 3}, {2, 3, 4});
    plan.AddScreen(SurfaceKind::kDirt, box);
    plan.AddScreen(SurfaceKind::kGlass, box, plan.AddPart({}));
    // The flesh box shares part 1 with the glass one, so one part holds two surfaces that must not
    // take each other's colour.
    plan.AddScreen(SurfaceKind::kFlesh, box, 1);
    const GpmModel& model = stage.Load(ModelFile(plan));
    stage.glib.BeginFrame();
    EXPECT_EQ(modelgpm_DrawCollision(model, kMat4Identity, vid_GeneralVertices()),
              GERR_FAIL);  // the shared buffer does not exist yet

    ASSERT_EQ(vid_GeneralVertices().Init(44, 50), GERR_OK);
    EXPECT_EQ(modelgpm_DrawCollision(model, mat4_Translation({0, 0, 9}), vid_GeneralVertices()), GERR_OK);
    vid_GeneralVertices().Release();
    EXPECT_EQ(stage.glib.Device().GetTransform(gfx::Xf::World), mat4_Translation({0, 0, 9}));
    EXPECT_EQ(stage.glib.calls.draws.size(), 3u);

    std::map<Argb, int> faces_by_color;
    for (const gfx::RecordedDraw& draw : stage.glib.calls.draws) {
        const std::vector<Vertex> v = draw.Vertices<Vertex>();
        for (size_t i = 0; i < v.size(); i += 3) {
            ++faces_by_color[v[i].color];
            const Vec3 normal = vec_Cross(v[i + 1].position - v[i].position, v[i + 2].position - v[i].position);
            // In device axes, (-y, z, x), the box is centred on (-2.5, 3.5, 1.5). Half a unit
            // square gives a cross product of length 1, and each face lies 0.5 from the centre, so
            // the product is 0.5, and positive only if the triangle winds outwards.
            EXPECT_EQ(vec_Dot(normal, v[i].position - Vec3{-2.5f, 3.5f, 1.5f}), 0.5f) << "outwards, on the box";
        }
    }
    // Six sides of two triangles make 12 for each box.
    EXPECT_EQ(faces_by_color, (std::map<Argb, int>{{0xFF806000, 12}, {0x80C0C0FF, 12}, {0xFF000000, 12}}));
}

}  // namespace

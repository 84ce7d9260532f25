// tests/render/models/occluder_planes_test.cpp
#include "render/models/occluder_planes.h"

#include <gmock/gmock.h>

#include "core/math/math_float.h"
#include "render/models/gpm_model.h"
#include "render/models/gpm_reader.h"
#include "tests/support/model_file.h"
#include "tests/support/scratch_folder.h"

namespace {

class OccluderPlanes : public testing::Test {
protected:
    OccluderPlanes() {
        models::ModelPlan plan = BoxPlan();
        plan.AddOccluder(models::Box({-1, -1, -1}, {1, 1, 1}));
        folder.Put("box.3di", WriteModel(plan));
        EXPECT_EQ(modelgpm_ReadFile("box.3di", model).fault, "");
    }

    GpmOccluderPlanes From(Vec3 eye, size_t silhouette_room = 8, size_t back_room = 8) {
        // A quarter turn, which leaves the cube as it is, then 10 m along Z.
        const Mat4 transform = {{{0, 0, -1, 0}, {0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 10, 1}}};
        silhouette.resize(silhouette_room);
        back.resize(back_room);
        return modelgpm_OccluderPlanes(transform, model.occluders[0], eye, silhouette, back);
    }

    ScratchFolder folder;
    GpmModel model;
    std::vector<Plane> silhouette, back;
};

bool IsWithin(std::span<const Plane> planes, Vec3 point) {
    return std::ranges::all_of(planes, [&](const Plane& plane) { return plane_DistanceF(plane, point) < 0; });
}

TEST_F(OccluderPlanes, BoundWhatACubeHides) {
    const Vec3 centre = {0, 0, 10};
    const struct {
        Vec3 eye;
        size_t silhouette, back;
    } cases[] = {{{0, 0, 0}, 4, 5}, {{8, 0, 0}, 6, 4}, {{8, -8, 20}, 6, 3}, {centre, 0, 6}};
    for (const auto& c : cases) {
        const GpmOccluderPlanes planes = From(c.eye);
        EXPECT_EQ(planes.silhouette.size(), c.silhouette);
        EXPECT_EQ(planes.back.size(), c.back);
        EXPECT_TRUE(IsWithin(planes.silhouette, centre + (centre - c.eye) * 3));
        for (const Plane& plane : planes.silhouette) EXPECT_NEAR(plane_DistanceF(plane, c.eye), 0, 1e-4);
        for (const Plane& plane : planes.back) EXPECT_NEAR(plane_DistanceF(plane, centre), -1, 1e-4);
    }

    // The near face, 9 m away, covers 2 m to each side at twice that distance.
    EXPECT_TRUE(IsWithin(From({}).silhouette, {1.99f, -1.99f, 18}));
    EXPECT_FALSE(IsWithin(From({}).silhouette, {2.01f, 0, 18}));
}

// With some planes left out it would hide what can be seen.
TEST_F(OccluderPlanes, AreNoneWhenThereIsTooLittleRoom) {
    const auto count = [](GpmOccluderPlanes planes) { return planes.silhouette.size() + planes.back.size(); };
    EXPECT_EQ(count(From({}, 4, 5)), 9u);
    EXPECT_EQ(count(From({}, 3, 5)), 0u);
    EXPECT_EQ(count(From({}, 4, 4)), 0u);

    // Loose triangles that face the eye, with three edges of their own each.
    const std::vector<Vec3> vertices(128, Vec3{0, 0, 1});
    const Plane facing = {0, 0, -1, 1};
    std::vector<GpmOccluderFace> faces;
    for (int i = 2; i < 45; ++i)
        faces.push_back({.edges = {gpm_MakeEdge(0, i), gpm_MakeEdge(1, i), gpm_MakeEdge(i, 99)}});
    silhouette.resize(200);
    for (const size_t face_count : {42, 43}) {
        const GpmOccluder loose = {
            .vertices = vertices, .planes = {&facing, 1}, .faces = std::span(faces).first(face_count)};
        EXPECT_EQ(count(modelgpm_OccluderPlanes(kMat4Identity, loose, {}, silhouette, back)),
                  face_count == 42 ? 126u : 0u);
    }
}

}  // namespace

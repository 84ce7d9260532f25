// tests/tools/sample_models_test.cpp
//
// The sample game's models as the game sees them, against what drawing, collision and animation rely on.
#include <gmock/gmock.h>

#include <cmath>

#include "code/avatars/avatars.h"
#include "code/items/itemdef.h"
#include "core/files/seeds.h"
#include "core/math/math_float.h"
#include "render/drawing/material_binding.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "tests/support/model_stage.h"
#include "tools/models/recipes.h"

namespace {

using testing::ElementsAre;

class SampleModels : public testing::Test, public ModelStage {
protected:
    static std::vector<const GpmModel*> All() {
        std::vector<const GpmModel*> all;
        for (const models::ModelPlan& plan : models::AllPlans()) all.push_back(&Named(plan.name));
        return all;
    }

    static const GpmModel& Named(const std::string& name) {
        if (const GpmModel* model = modelgpm_LoadByName(name)) return *model;
        throw std::runtime_error(name + " does not load");
    }
};

template <class Normal>
int64_t Distance(const Normal& n, int32_t d, FixVec3 p) {
    return ((int64_t{n.x} * p.x + int64_t{n.y} * p.y + int64_t{n.z} * p.z) >> 14) + d;
}

bool Holds(const GpmCVolume& volume, FixVec3 point) {
    return std::ranges::all_of(volume.planes, [&](const GpmCPlane& p) { return Distance(p, p.distance, point) <= 0; });
}

// The share of the level's area that is wound against its normals, and would be culled when it should be seen.
float ShareInsideOut(const GpmRModel& level) {
    float all = 0, wrong = 0;
    for (const GpmStrip& strip : level.strips) {
        for (uint32_t i = 0; !strip.material->two_sided && i < strip.index_count; i += 3) {
            const auto corner = [&](int k) {
                return level.Vertex(strip.base_vertex + level.indices[strip.first_index + i + k]);
            };
            const GpmVertex a = corner(0), b = corner(1), c = corner(2);
            const Vec3 across = vec_Cross(b.position - a.position, c.position - a.position);
            all += vec_Length(across);
            if (vec_Dot(across, a.normal + b.normal + c.normal) < 0) wrong += vec_Length(across);
        }
    }
    return all > 0 ? wrong / all : 0;
}

TEST_F(SampleModels, AreCompleteAndFaceOutwards) {
    const std::vector<const GpmModel*> all = All();
    EXPECT_EQ(ErrorsOf(modelgpm_RebindAllTextures), "");
    for (const GpmModel* model : all) {
        SCOPED_TRACE(model->name);
        EXPECT_TRUE(objdraw_IsClass(model->render_tags[0]));
        EXPECT_EQ(model->switch_sizes[model->level_count - 1], 0);
        for (int i = 0; i < model->level_count; ++i) {
            const GpmRModel& level = *model->levels[i];
            // The oak's leaves are lit as one crown, so their normals are not their faces'.
            if (model->name != std::string("oak")) {
                EXPECT_LT(ShareInsideOut(level), 0.001f);
            }
            if (i == 0) continue;
            EXPECT_LT(level.switch_size, model->levels[i - 1]->switch_size);
            EXPECT_LT(level.indices.size(), model->levels[i - 1]->indices.size());
        }
    }
}

// A misspelt name would leave that item invisible, and without a hull.
TEST_F(SampleModels, IncludeEveryOneThatAnItemOrAnAvatarNames) {
    const std::string errors = ErrorsOf([] {
        ASSERT_TRUE(item_LoadAll("items.def", kTextSeed) && combo_LoadDefs());
        for (const ItemDefS& item : ItemDef) {
            for (const auto& name : {item.graphicName, item.enemyName, item.huskName, item.huskFinalName,
                                     item.huskShadowName, item.displayName}) {
                modelgpm_LoadByName(name);
            }
        }
        for (const CamoKind camo : {CamoKind::kDesert, CamoKind::kJungle, CamoKind::kArctic}) combo_SetupModel(camo);
    });
    EXPECT_EQ(errors, "");
    EXPECT_FALSE(modelgpm_LoadedModels().empty());
    item_FreeAll();
}

TEST_F(SampleModels, HullsAgreeWithThemselves) {
    for (const GpmModel* model : All()) {
        SCOPED_TRACE(model->name);
        for (const GpmCVolume& volume : model->collision.volumes) {
            const FixVec3 sum = volume.box.min + volume.box.max;
            EXPECT_TRUE(Holds(volume, {sum.x / 2, sum.y / 2, sum.z / 2}));
            EXPECT_FALSE(Holds(volume, {sum.x / 2, sum.y / 2, volume.box.max.z + 0x400}));
        }
        for (const GpmCObject& object : model->collision.objects) {
            for (const GpmCFace& face : object.faces) {
                for (const uint16_t index : face.vertices) {
                    const GpmCVertex& v = object.vertices[index];
                    const FixVec3 point = {v.x << 8, v.y << 8, v.z << 8};
                    ASSERT_NEAR(Distance(object.normals[face.normal], face.distance, point), 0, 0x40);
                    ASSERT_LE(vec_Length(math_VecToD3D(point - object.centre)) * kFixOne, object.radius + 4);
                }
            }
        }
    }
}

TEST_F(SampleModels, TheHouseIsEnteredThroughItsDoorway) {
    const GpmModel& house = Named("house");
    const auto kind_at = [&](float x, float y) {
        const FixVec3 point = {static_cast<int32_t>(x * kFixOne), static_cast<int32_t>(y * kFixOne), kFixOne * 3 / 2};
        const auto found = std::ranges::find_if(house.collision.volumes, [&](const auto& v) {
            return v.kind != GpmVolumeKind::kVehicleSolid && Holds(v, point);
        });
        return found == house.collision.volumes.end() ? GpmVolumeKind::kPlain : found->kind;
    };
    EXPECT_EQ(kind_at(2.6f, 0), GpmVolumeKind::kPlain);
    EXPECT_EQ(kind_at(2.6f, 1), GpmVolumeKind::kSolid);
    EXPECT_EQ(kind_at(1, 0), GpmVolumeKind::kInterior);
    EXPECT_EQ(house.collision.objects[1].volumes.back().flags, 6u);
    EXPECT_EQ(house.lights[0].sub_object, 1);

    int portals = 0;
    for (const GpmOccluder& portal : house.occluders) {
        if (portal.kind != GpmOccluderKind::kExteriorPortal) continue;
        ++portals;
        EXPECT_EQ(std::pair(+portal.room_a, +portal.room_b), std::pair(1, 0));
        ASSERT_EQ(portal.planes.size(), 1u);
        EXPECT_LT(plane_DistanceF(portal.planes[0], {0, 1, 0}), -2) << "the normal must point out of the room";
        for (const GpmOccluderFace& face : portal.faces) {
            const Vec3 a = portal.vertices[face.vertices[0]], b = portal.vertices[face.vertices[1]];
            EXPECT_GT(plane_DistanceF(portal.planes[0], a + vec_Cross(b - a, portal.vertices[face.vertices[2]] - a)),
                      0);
        }
    }
    EXPECT_EQ(portals, 5);
}

TEST_F(SampleModels, TheCarRestsAndRollsOnItsWheels) {
    const GpmModel& car = Named("car");
    const GpmRModel& level = *car.levels[0];
    ASSERT_EQ(level.anims.size(), 5u);
    const GpmFootprint& print = car.collision.lower_footprint;
    for (int wheel = 1; wheel <= 4; ++wheel) {
        const GpmController& roll = level.anims[wheel].rotation[1];
        EXPECT_EQ(std::tuple(+roll.source, +roll.index, +roll.end),
                  std::tuple(113, ControlDriver("VEHICLE_WHEELS"), 16384));
        EXPECT_EQ(level.anims[wheel].source, wheel);
        const FixVec3 hub = car.collision.objects[wheel].pivot;
        EXPECT_NEAR(hub.x, wheel <= 2 ? print.max_x - hub.z : print.min_x + hub.z, 2);
        EXPECT_NEAR(hub.y, wheel % 2 ? print.max_y : print.min_y, kFixOne / 7);
    }
    EXPECT_EQ(modelgpm_MatchUserpoints(&car, "sitex"), 0b11100);
}

TEST_F(SampleModels, SoldiersHaveTheAgreedSkeleton) {
    for (const char* name : {"soldier", "soldierb", "soldiers"}) {
        const GpmModel& soldier = Named(name);
        std::vector<int> parents, hull_parents, on_the_right;
        for (int i = 0; const GpmSubObject& part : soldier.levels[0]->sub_objects) {
            parents.push_back(part.parent);
            hull_parents.push_back(soldier.collision.objects[i].parent);
            if (part.pivot.x > 0) on_the_right.push_back(i);
            ++i;
        }
        EXPECT_THAT(parents, ElementsAre(0, 0, 1, 2, 2, 3, 4, 0, 0, 5, 6, 7, 8, 2, 13, 10, 9, 11, 12));
        EXPECT_EQ(hull_parents, parents);
        EXPECT_THAT(on_the_right, ElementsAre(3, 5, 7, 9, 11, 16, 17));
    }
}

// A wrong palette slot flings a vertex across the screen as soon as the soldier moves.
TEST_F(SampleModels, SkinFollowsTheBonesThatItLiesOn) {
    const GpmModel& soldier = Named("soldiers");
    const GpmRModel& level = *soldier.levels[0];
    int shared = 0;
    for (const GpmStrip& strip : level.strips) {
        for (uint32_t i = strip.base_vertex; i < strip.base_vertex + strip.vertex_count; ++i) {
            const auto vertex = ByteReader(std::span(level.vertex_data).subspan(i * 56)).Read<GpmSkinVertex>();
            ASSERT_FLOAT_EQ(vertex.blend_weights[0] + vertex.blend_weights[1], 1);
            ASSERT_LT(std::ranges::max(vertex.blend_indices), strip.palette_size);
            const int bone = strip.palette[vertex.blend_indices[0]], other = strip.palette[vertex.blend_indices[1]];
            const GpmBox& box = soldier.collision.objects[bone].box;
            const FixVec3 p = math_VecFromD3D(vertex.position);
            ASSERT_TRUE(p.y > box.min.y - 4 && p.y < box.max.y + 4 && p.z > box.min.z - 4 && p.z < box.max.z + 4);
            if (vertex.blend_weights[1] == 0) continue;
            ASSERT_TRUE(level.sub_objects[bone].parent == other || level.sub_objects[other].parent == bone);
            ++shared;
        }
    }
    EXPECT_GT(shared, 0);
}

// The terrain takes the first batch for the whole plant. With up to 18 vertices it has room for a hundred cells of
// them, twice as many as one can see at a time.
TEST_F(SampleModels, FoliageIsOneSmallBatch) {
    for (const char* name : {"grass", "bush"}) {
        const GpmRModel& level = *Named(name).levels[0];
        EXPECT_EQ(level.strips[0].index_count, level.indices.size());
        EXPECT_LE(level.vertex_count, 18u);
    }
}

}  // namespace

// effects/scars/mesh_scars.cpp
#include <algorithm>
#include <cmath>
#include <list>
#include <vector>

#include "code/dcb_pool.h"
#include "effects/scars/scar_kinds.h"
#include "picture/scene/shown_model.h"
#include "weapons/collision/posed_hull.h"

using ScarTriangle = std::array<ScarCorner, 3>;  // in the model's frame

struct ScarMeshBlock {
    FixVec3 position;
    int texture;
    std::array<std::vector<ScarTriangle>, kGpmMaxLevels> levels;
};

struct ScarMesh {
    DCB* owner;
    std::vector<ScarMeshBlock> blocks;
    size_t bytes = 0;
};

namespace {

constexpr size_t kMostBytes = 1 << 20;
constexpr float kFacingAway = -0.25f;

// Where a scar is put, in the model's frame.
struct Stamp {
    Vec3 centre, normal;
    float size;
};

std::list<ScarMesh> g_meshes;  // that which was added to last is at the back

// A copy of an object has its pointer too, so that is not followed.
std::list<ScarMesh>::iterator MeshOf(const DCB& object) {
    return std::ranges::find(g_meshes, &object, &ScarMesh::owner);
}

bool Reaches(const Stamp& stamp, const std::array<GpmVertex, 3>& corners) {
    for (const auto axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
        const auto [least, most] =
            std::minmax({corners[0].position.*axis, corners[1].position.*axis, corners[2].position.*axis});
        if (least > stamp.centre.*axis + stamp.size || most < stamp.centre.*axis - stamp.size) return false;
    }
    return vec_Dot(corners[0].normal + corners[1].normal + corners[2].normal, stamp.normal) / 3 >= kFacingAway;
}

// Along the axis that the triangle faces most.
ScarTriangle scar_ProjectUV(const Stamp& stamp, const std::array<GpmVertex, 3>& corners) {
    const Vec3 first = corners[0].position;
    const Vec3 n = vec_Normalize(vec_Cross(corners[1].position - first, corners[2].position - first));
    const Vec3 middle = stamp.centre - n * vec_Dot(stamp.centre - first, n);
    const bool along_x = std::abs(n.x) > std::max(std::abs(n.y), std::abs(n.z)),
               along_y = !along_x && std::abs(n.y) >= std::abs(n.z);
    ScarTriangle triangle;
    std::ranges::transform(corners, triangle.begin(), [&](const GpmVertex& corner) {
        const Vec3 off = (middle - corner.position) * (1 / stamp.size);
        return ScarCorner{corner.position, (along_x ? off.z : off.x) + 0.5f, (along_y ? off.z : off.y) + 0.5f};
    });
    return triangle;
}

void CopyTriangles(const GpmRModel& mesh, const GpmStrip& batch, const Stamp& stamp, std::vector<ScarTriangle>& out) {
    const bool is_strip = batch.primitive == gfx::Prim::TriangleStrip;
    for (size_t at = 0; at + 3 <= batch.index_count; at += is_strip ? 1 : 3) {
        const uint16_t* index = &mesh.indices[batch.first_index + at];
        if (index[0] == index[1] || index[1] == index[2] || index[0] == index[2]) continue;
        std::array<GpmVertex, 3> corners;
        for (int i = 0; i < 3; ++i) corners[i] = mesh.Vertex(batch.base_vertex + index[i]);
        if (is_strip && at % 2 != 0) std::swap(corners[0], corners[1]);
        if (Reaches(stamp, corners)) out.push_back(scar_ProjectUV(stamp, corners));
    }
}

// Answers the bytes that it takes.
size_t Fill(ScarMeshBlock& block, const GpmModel& model, size_t part, const Stamp& stamp) {
    size_t bytes = sizeof block;
    for (int level = 0; level < model.level_count; ++level) {
        const GpmRModel* mesh = model.levels[level].get();
        if (!mesh || part >= mesh->sub_objects.size()) continue;
        for (const auto batches : {mesh->sub_objects[part].opaque, mesh->sub_objects[part].blended}) {
            for (const GpmStrip& batch : batches) CopyTriangles(*mesh, batch, stamp, block.levels[level]);
        }
        bytes += block.levels[level].size() * sizeof(ScarTriangle);
    }
    return bytes;
}

// The last to go is the one that was just added to.
void scar_EvictOldest() {
    size_t bytes = 0;
    for (const ScarMesh& mesh : g_meshes) bytes += mesh.bytes;
    for (; bytes > kMostBytes; scar_FreeObjectMesh(*g_meshes.front().owner)) bytes -= g_meshes.front().bytes;
}

}  // namespace

bool scar_BuildObjectMesh(const RoundQuery& hit, DCB& object, FixVec3 position, int key) {
    const GpmModel* model = object.graphic;
    if (!model || model->IsSkinned() || dcb_PoolIndexOf(&object, PoolId::kStatics) < 0) return false;
    const PosedHull hull(object);
    const std::optional<FixVec3> normal = scar_FaceNormal(hull, hit, position);
    auto mesh = MeshOf(object);
    const bool known = mesh != g_meshes.end();
    if (!normal || !scar_HasTexture(key) ||
        (known && std::ranges::count(mesh->blocks, position, &ScarMeshBlock::position) != 0))
        return false;

    if (!known) mesh = g_meshes.insert(mesh, {&object});
    g_meshes.splice(g_meshes.end(), g_meshes, mesh);
    object.scar_mesh = &*mesh;
    const FixVec3 centre =
        mtx_TransformPointFixed(math_MatInverseScaled(dcb_BuildMatrix(object), hull_ScaleOf(object)), position);
    const int32_t size = math_DivFix(scar_SizeByType(key), hull_ScaleOf(object));
    const Stamp stamp = {math_VecToD3D(centre), math_VecToD3D(*normal), math_FixToFloat(size)};
    mesh->bytes += Fill(mesh->blocks.emplace_back(position, *scar_PickTexture(key)), *model, hit.hit_subowner, stamp);
    scar_EvictOldest();
    return object.scar_mesh != nullptr;
}

void scar_FreeObjectMesh(DCB& object) {
    g_meshes.remove_if([&](const ScarMesh& mesh) { return mesh.owner == &object; });
    object.scar_mesh = nullptr;
}

void scar_ClearMeshes() { g_meshes.clear(); }

// The object itself only goes into the draw list now, so its scars wait for the decals' pass.
void scar_DrawObject(DCB& object, int level) {
    const auto mesh = MeshOf(object);
    if (mesh == g_meshes.end() || object.flags.HasAny({DcbFlag::kDead, DcbFlag::kHusk}))
        return scar_FreeObjectMesh(object);
    const Mat4 world = render_WorldMatrix(object);
    for (const ScarMeshBlock& block : mesh->blocks) {
        for (ScarTriangle triangle : block.levels[level]) {
            for (ScarCorner& corner : triangle) corner.position = mtx_TransformPoint(world, corner.position);
            scar_AddTriangle(block.texture, triangle);
        }
    }
}

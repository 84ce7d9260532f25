// terrain/ground/tile_shadows.cpp
#include "terrain/ground/tile_shadows.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/lights/light_selection.h"
#include "render/models/gpm_model.h"
#include "terrain/ground/tile_painter.h"
#include "terrain/query.h"

namespace {

// A lower sun counts as this high, which keeps shadows within four times the height of what throws them.
constexpr float kLowestLight = 0.25f;
constexpr int kFinestTileDepth = 4;

// Where a point one unit above the ground has its shadow, seen from its foot.
Vec3 ShadowOffset(Vec3 to_light) {
    const float up = std::max(to_light.y, kLowestLight);
    return {-to_light.x / up, 0, -to_light.z / up};
}

GpmModel* ShadowModel(const DCB& object) {
    return object.flags.Has(DcbFlag::kHusk) && object.graphicx ? object.graphicx : object.graphic;
}

int32_t ScaleOf(const DCB& object) { return object.def->scale != 0 ? object.def->scale : kFixOne; }

int32_t HeightAboveGround(const DCB& object) {
    return object.loc.pos.z - polytrn_GetHeight(object.loc.pos.x, object.loc.pos.y);
}

bool ThrowsShadow(const DCB& object) {
    return object.def && !object.def->attrib.Has(ItemAttrib::kNoShadow) && !object.flags.Has(DcbFlag::kHidden) &&
           !object.flags.Has(DcbFlag::kNoShadow) && ShadowModel(object);
}

// From the object's foot to the farthest that the shadow of its top can lie.
GroundRect ShadowArea(const DCB& object, FixVec3 offset) {
    const int32_t radius = math_MulFix(ShadowModel(object)->radius, ScaleOf(object));
    const int32_t top = radius + std::max(HeightAboveGround(object), 0);
    const int32_t tip_x = math_MulFix(offset.x, top), tip_y = math_MulFix(offset.y, top);
    const FixVec3 foot = object.loc.pos;
    return {foot.x - radius + std::min(tip_x, 0), foot.y - radius + std::min(tip_y, 0),
            foot.x + radius + std::max(tip_x, 0), foot.y + radius + std::max(tip_y, 0)};
}

}  // namespace

std::vector<const DCB*> polytrn_FindShadowCasters(const PatchPlace& place, Vec3 to_light) {
    const GroundRect area = polytrn_TileArea(place);
    const FixVec3 offset = math_VecFromD3D(ShadowOffset(to_light));
    std::vector<const DCB*> casters;
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (casters.size() == kMaxShadowCasters) return casters;
            if (!ThrowsShadow(object)) continue;
            if (pool == PoolId::kVehicles && !object.def->attrib2.Has(ItemAttrib2::kStaticShadow)) continue;
            if (ShadowArea(object, offset).Touches(area)) casters.push_back(&object);
        }
    }
    return casters;
}

void polytrn_DrawShadowCasters(std::span<const DCB* const> casters, const PatchPlace& place, Vec3 to_light) {
    const Vec3 offset = ShadowOffset(to_light);
    render_SetTileViewProj({offset.x, 1, offset.z}, static_cast<float>(place.Size()) / 2);
    GLib::SetCullFlip(false);
    light_ClearSelection();

    const GroundRect area = polytrn_TileArea(place);
    const int32_t half_size = place.Size() / 2 * kFixOne;
    for (const DCB* object : casters) {
        Placement placement = object->loc;
        placement.pos = {placement.pos.x - (area.x0 + half_size), placement.pos.y - (area.y0 + half_size),
                         HeightAboveGround(*object)};
        const Mat4 world = math_D3DMatFromPlacementScaled(placement, ScaleOf(*object));
        const GpmModel& model = *ShadowModel(*object);
        const int level = place.depth < kFinestTileDepth && model.levels[1] ? 1 : 0;
        drawlist_DrawModel(model.levels[level].get(), 0, SceneDrawList, {&world, 1}, nullptr, kDrawShadow);
    }
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
}

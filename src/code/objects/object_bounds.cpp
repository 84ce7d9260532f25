// code/objects/object_bounds.cpp
#include "code/objects/object_bounds.h"

#include <algorithm>
#include <cmath>

#include "code/dcb.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/math.h"
#include "picture/scene/portals.h"
#include "picture/scene/visibility.h"
#include "render/models/gpm_model.h"
#include "weapons/collide.h"

namespace {

constexpr int32_t kBoxLimit = 16384 * kFixOne;  // keeps the inverted box of an empty hull finite
constexpr double kLargestRadius = 32767.0 * kFixOne;

struct Extent {
    int32_t centre;
    double half;
};

Extent ExtentOf(int32_t min, int32_t max) {
    const int64_t low = std::min(min, kBoxLimit), high = std::max(max, -kBoxLimit);
    const int64_t centre = low + ((high - low) >> 1);
    return {static_cast<int32_t>(centre), static_cast<double>(high - centre)};
}

bool HasOpenPortal(const DCB& object) {
    const std::span<const GpmOccluder> occluders = object.graphic->occluders;
    for (size_t i = 0; i < occluders.size(); ++i) {
        if (occluders[i].kind == GpmOccluderKind::kExteriorPortal && !render_IsPortalLinked(object, i)) return true;
    }
    return false;
}

}  // namespace

void render_CalcObjectSphere(DCB& object) {
    if (!object.graphic) return;
    const GpmBox& box = object.graphic->collision.box;
    const Extent x = ExtentOf(box.min.x, box.max.x), y = ExtentOf(box.min.y, box.max.y),
                 z = ExtentOf(box.min.z, box.max.z);
    const int32_t radius = math_Trunc(std::min(std::hypot(x.half, y.half, z.half), kLargestRadius));

    const int32_t scale = object.own_scale != 0 || !object.def ? object.own_scale : object.def->scale;
    const auto scaled = [scale](int32_t length) { return scale != 0 ? math_MulFixRound(length, scale) : length; };
    object.sphere_centre = {scaled(x.centre), scaled(y.centre), scaled(z.centre)};
    object.sphere_radius = scaled(radius);
}

void render_FlagOccluderKinds() {
    for (const CollideRow& row : CollideSet.Buildings()) {
        DCB* object = row.object;
        if (object->graphic && !object->graphic->occluders.empty()) object->exterior_portal = HasOpenPortal(*object);
    }
}

bool render_IsRoomVisible(const DCB* object, int room) {
    const int slot = dcb_PoolIndexOf(object, PoolId::kStatics);
    return slot < 0 || (BuildingVisibility[slot] >> (room & 31) & 1) != 0;
}

// ai/bound_guns.cpp
#include "ai/bound_guns.h"

#include "ai/ai_record.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "render/models/gpm_model.h"
#include "vehicles/crew.h"

namespace {

// Null when none is left.
const GpmUserpoint* TakeNearest(AiMounts& free, const FixMatrix& frame, FixVec3 gun) {
    if (free.count == 0) return nullptr;
    const std::span points = std::span(free.points).first(free.count--);
    const auto distance = [&](const GpmUserpoint* point) {
        return math_Length(math_TransformPoint(frame, point->position) - gun);
    };
    const auto nearest = std::ranges::min_element(points, {}, distance);
    std::rotate(nearest, nearest + 1, points.end());
    return points.back();
}

}  // namespace

void ai_BindGuns(DCB& vehicle) {
    AiRecord& ai = *vehicle.ai;
    AiMounts free = ai_FindMounts(vehicle.graphic, {"agun"});
    const FixMatrix frame = dcb_BuildMatrix(vehicle);
    ai.gun_count = 0;
    for (DCB& gun : dcb_Vehicles()) {
        if (&gun == &vehicle || gun.gun_group == 0 || gun.gun_group != vehicle.gun_group) continue;
        if (ai.gun_count < std::ssize(ai.guns)) ai.guns[ai.gun_count++] = {TakeNearest(free, frame, gun.loc.pos), &gun};
    }
    if (ai.gun_count == 0) return;
    ai.gun_mover = vehicle.def->move_fn;
    vehicle.move_fn = aiveh_PlaceBoundGuns;
}

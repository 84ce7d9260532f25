// vehicles/start_place.cpp
#include "vehicles/start_place.h"

#include <algorithm>

#include "ai/ai_record.h"
#include "code/classtables.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "mission/placement_rec.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/hull_traces.h"

void vehicle_Settle(DCB& vehicle) {
    if (!vehicle.move_fn || vehicle.move_fn == movefn_Null || !vehicle.def->attrib.Has(ItemAttrib::kPlayerControl))
        return;
    const int32_t support_z = objhull_DropTest(vehicle, {0, 0, kFixOne}, 16 * kFixOne);
    vehicle.loc.pos.z = env_AboveWater(support_z + (vehicle.ai ? vehicle.ai->ground_offset : 0));
    vehicle.ground_z = vehicle.loc.pos.z;
    vehicle.flags.Set(DcbFlag::kKeptAwake);
    vehicle.home_team = vehicle.team;
    vehicle.move_fn(vehicle);

    vehicle.start_parent = vehicle.parent;
    vehicle.start_loc = vehicle.parent ? dcb_WorldToLocal(vehicle.loc, vehicle.parent->loc) : vehicle.loc;
    // The mission's seconds are a count here, on purpose.
    if (vehicle.placement_rec) vehicle.respawn_count = vehicle.placement_rec->respawn_time / kTicksPerSecond;
}

void vehicle_SettleAll() {
    collide_GatherObjects();
    collide_GatherPairs();
    for (DCB& vehicle : dcb_Vehicles()) {
        if (vehicle.def) vehicle_Settle(vehicle);
    }
}

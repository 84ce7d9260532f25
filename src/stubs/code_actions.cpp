// stubs/code_actions.cpp
//
// Stands in for power-ups, and for the barrels of mounted guns: these fire from their own origin.
#include "code/dcb.h"
#include "code/powerup.h"
#include "code/weapons/mounted_weapon.h"
#include "core/math/math.h"

void powerup_pickup(const ItemAction&, ActionSubject, DCB*) {}
void powerup_respawn(const ItemAction&, ActionSubject, DCB*) {}

MountPose objwpn_GetMountMatrix(InvSlot*, DCB& object, const GpmUserpoint*) {
    const FixMatrix matrix = math_MatFromPlacement(object.loc);
    return {object.loc, math_MatAxis(matrix, Axis::kX), matrix};
}

MountPose objwpn_GetMuzzleMatrix(DCB& object) { return objwpn_GetMountMatrix(nullptr, object, nullptr); }

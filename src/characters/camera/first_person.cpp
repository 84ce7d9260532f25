// characters/camera/first_person.cpp
#include <algorithm>

#include "characters/camera/views.h"
#include "characters/chase_camera.h"
#include "code/items/itemdef.h"
#include "code/seats/gunner.h"
#include "code/weapons/mounted_weapon.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kEyeSetBack = 0x3000;           // so that a wall that he leans on does not cut into the view
constexpr int32_t kAboveTheGround = kFixOne / 4;  // nearer, the picture would cut into it
constexpr int32_t kStrongestShake = 64;

// An item with a cockpit has a view of its own.
bool HasOwnView(const DCB& object) {
    return object.def && object.def->display_point != 0 && object.def->input.view_point;
}

// Who fires his vehicle's weapon from a gun on it looks along that weapon.
Placement OwnView(DCB& controlled) {
    DCB* vehicle = dcb_IsVehicle(controlled) ? nullptr : objwpn_WeaponLender(controlled);
    DCB& shown = vehicle && vehicle->def && vehicle->def->input.view_point ? *vehicle : controlled;
    return shown.def->input.view_point(shown);
}

bool IsMountedGun(const DCB* object) {
    return object && object->def && object->def->attrib.Has(ItemAttrib::kEWeap) &&
           !object->def->attrib.Has(ItemAttrib::kPlayerControl);
}

bool IsTurningOver(const DCB* ridden) {
    const VehicleDcb* vehicle = AsVehicle(ridden);
    return vehicle && dcb_IsVehicle(*vehicle) && (vehicle->tumbling || vehicle->crashed);
}

Placement EyeView(Placement view, const DCB& player) {
    if (IsTurningOver(player.controlled)) {  // the eye stays above the seat, wherever that points but into the ground
        ChaseCamera.eye_reach = std::max(ChaseCamera.eye_reach, math_Length(player.view_offset));
        view.pos +=
            math_Scale(math_MatAxis(math_MatFromPlacement(player.controlled->loc), Axis::kZ), ChaseCamera.eye_reach);
        view.pos.z = std::max(view.pos.z, polytrn_GetHeightInterp(view.pos.x, view.pos.y) + kAboveTheGround);
        return view;
    }
    ChaseCamera.eye_reach = 0;
    view.pos += player.view_offset;
    view.pitch += 2 * player.recoil;
    view.roll = (player.lean >> 2) + player.head_roll;
    view.pos = math_TransformPoint(math_MatFromPlacement(view), {-kEyeSetBack, 0, 0});
    return view;
}

Placement SteadyView(DCB& target, DCB& player) {
    Placement view = target.loc;
    if (!target.def) return view;
    if (player.controlled && HasOwnView(*player.controlled)) return OwnView(*player.controlled);
    if (dcb_IsPerson(target))
        return IsMountedGun(player.controlled) ? objwpn_GunnerView(player) : EyeView(view, player);
    view.pos.z += kFixOne;
    return view;
}

// Each angle follows other bits of the environment's random word, smoothed.
void Shake(Placement& view) {
    const int32_t hurt = std::min(LocalPlayer.hurt_level, kStrongestShake);
    if (hurt == 0) return;
    const auto shaken = [hurt](int32_t& filter, int dropped_bits) {
        filter = (7 * filter + (static_cast<int32_t>(EnvDef.random_state << dropped_bits) >> 5)) >> 3;
        return static_cast<int32_t>(int64_t{filter} * hurt >> 6);
    };
    view.roll += shaken(ChaseCamera.shake_roll, 1);
    view.pitch += shaken(ChaseCamera.shake_pitch, 17);
    view.yaw += shaken(ChaseCamera.shake_yaw, 9);
}

}  // namespace

Placement camera_FirstPersonView(DCB& target) {
    Placement view = SteadyView(target, *LocalPlayer.dcb);
    Shake(view);
    return view;
}

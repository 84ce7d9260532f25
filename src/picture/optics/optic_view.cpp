// picture/optics/optic_view.cpp
//
// Whether the local player looks through his weapon's optic.
#include "characters/chase_camera.h"
#include "characters/soldier/body.h"
#include "code/dcb.h"
#include "code/weapons/weapondef.h"
#include "picture/optics/optics.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"

namespace {

bool HasEyeAtOptic(const DCB& player, const WeaponDef& weapon) {
    if (ChaseCamera.IsOutside()) return false;
    if (weapon.Has(WeaponFlag::kForceScoped)) return true;
    if (player.flags.HasAny({DcbFlag::kDead, DcbFlag::kAirborne})) return false;
    if (player_GetScopeZoom()) return true;

    // Sights can be kept up on the move and in the water; a scope cannot.
    const bool eye_is_wet =
        env_IsUnderWater(player.loc.pos.z + player.view_offset.z) && !player.flags.Has(DcbFlag::kInWater);
    return player_GetWeaponZoom() && !player.control_bits.Has(Control::kMoving) && !eye_is_wet;
}

}  // namespace

bool render_IsOpticView() {
    const DCB* player = LocalPlayer.dcb;
    const WeaponDef* weapon = player_HeldWeapon();
    if (!player || !weapon || soldier_Steers(*player)) return false;
    if (player_IsReloading() && !player_WeaponFlagCheck()) return false;
    return HasEyeAtOptic(*player, *weapon);
}

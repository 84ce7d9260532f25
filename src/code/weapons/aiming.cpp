// code/weapons/aiming.cpp
#include "code/weapons/aiming.h"

#include "code/items/itemdef.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kSnapMargin = 0x1FFFF;

int64_t WholeSquare(int32_t length) { return (int64_t{length >> 8} * (length >> 8) + 0x8000) >> 16; }

int32_t WholeRoot(int64_t square) {
    return std::min(static_cast<int32_t>(std::sqrt(square)), int32_t{INT16_MAX}) << 16;
}

}  // namespace

Aim objwpn_AimAngles(const FixMatrix& frame, FixVec3 target) {
    const FixVec3 local = mtx_TransformPointFixed(math_MatTransposeInv(frame), target);
    const int64_t ground_square = WholeSquare(local.x) + WholeSquare(local.y);
    const int32_t ground_distance = WholeRoot(ground_square);
    return {ground_distance, WholeRoot(ground_square + WholeSquare(local.z)), math_Bearing(local),
            math_Atan2(local.z, ground_distance)};
}

Aim objwpn_AimAt(const Placement& from, FixVec3 target) {
    return objwpn_AimAngles(math_MatFromPlacement(from), target);
}

AimLimits objwpn_AimLimits(const InvSlot* slot, const DCB& gun) {
    if (!slot) return {};
    const VehicleDcb* record = objwpn_IsMountedGun(gun) ? AsVehicle(&gun) : nullptr;
    const AttachedWeapon* mount = record && slot->holder != &gun ? objwpn_MountOn(slot->holder, *record) : nullptr;
    if (mount && mount->limits != decltype(mount->limits){})
        return {mount->limits[0], mount->limits[1], mount->limits[2], mount->limits[3]};

    const WeaponDef* weapon = slot->weapon;
    return weapon ? AimLimits{weapon->pitch_max, weapon->pitch_min, weapon->yaw_range, -weapon->yaw_range}
                  : AimLimits{};
}

bool objwpn_Clamp(int32_t& angle, int32_t upper, int32_t lower) {
    const bool above = angle > int64_t{upper} - kSnapMargin;
    if (above) angle = upper;
    const bool below = angle < int64_t{lower} + kSnapMargin;
    if (below) angle = lower;
    return above || below;
}

bool objwpn_FlagTest(FlagSet<WeaponFlag> flags, const InvSlot* slot) {
    if (!slot || !slot->weapon || !slot->weapon->flags.HasAny(flags)) return false;
    const bool needs_aim = slot->weapon->Has(WeaponFlag::kOnlyScoped) && slot->holder && player_IsLocal(*slot->holder);
    return !needs_aim || LocalPlayer.aimed;
}

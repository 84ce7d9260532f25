// hud/context.cpp
#include "hud/context.h"

#include <algorithm>
#include <optional>

#include "ai/ai_record.h"
#include "code/ammo/ammo_counts.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "code/objects/frames.h"
#include "code/objects/hit_points.h"
#include "code/objects/objectives.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapondef.h"
#include "core/math/math.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/layout.h"
#include "hud/map/marker_tables.h"
#include "hud/markers.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "render/models/control_drivers.h"
#include "session/session.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "vehicles/service_point.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kFarthestFarp = 0x40000000;
constexpr int32_t kMostHeat = 0xFFFF;
constexpr int32_t kSpotTicks = 8 * kTicksPerSecond;
constexpr uint8_t kHelicopterUnit = 3;
constexpr int32_t kGroundIsSought = 40 * kFixOne;

std::array<HudTracked, 64> g_tracked;
size_t g_tracked_count = 0;

float g_smooth_hit_points = 0, g_smooth_mana = 0;

void CountAmmunition(HudContextState& hud) {
    const WeaponDef& weapon = *hud.weapon;
    if (hud.slot->IsSwitching() || hud.slot->state == WeaponState::kSwitchRank || weapon.clip_size == kNotCounted) {
        hud.reserve = hud.loaded = kNotCounted;
        return;
    }
    hud.reserve = inv_GetAmmoCount(*hud.object, weapon.ammo_class);
    if (weapon.rounds_per_unit != 0) hud.reserve /= weapon.rounds_per_unit;
    hud.loaded = inv_LoadedRounds(*hud.slot, *hud.object);
    if (weapon.clip_size == 1) hud.reserve += hud.loaded;
}

void FillWeapon(HudContextState& hud) {
    InvSlot* slot = hud.object->cur_slot;
    if (!slot || !slot->weapon) return;
    hud.slot = slot;
    hud.weapon = slot->weapon;
    hud.heat = std::clamp(wpn_HeatLevel(*slot), 0, kMostHeat);
    CountAmmunition(hud);
}

StanceIcon GunnerIcon(const WeaponDef* weapon) {
    const bool names_one = weapon && weapon->emplaced_stance >= 1 && weapon->emplaced_stance <= kStanceIcons;
    return names_one ? static_cast<StanceIcon>(weapon->emplaced_stance - 1) : StanceIcon::kGunner;
}

// A helicopter looks for the ground only a short way down. From higher up there is the terrain's height.
int32_t HeightAboveGround(const DCB& helicopter) {
    const FixVec3 at = helicopter.loc.pos;
    const int32_t height = std::max(at.z - helicopter.ground_z, 0);
    if (height < kGroundIsSought) return height;
    const int32_t terrain = std::max(polytrn_GetHeightInterp(at.x, at.y), EnvDef.water_level);
    return std::max(height, at.z - terrain - helicopter.ai->ground_offset);
}

void FillFlight(HudContextState& hud) {
    const DCB& vehicle = *hud.vehicle;
    if (vehicle.def->unit_type != kHelicopterUnit || !vehicle.ai) return;
    hud.height_above_ground = HeightAboveGround(vehicle);
    hud.altitude = vehicle.loc.pos.z;
    hud.climb = vehicle.vel.z;
}

void FillSeat(HudContextState& hud) {
    const DCB& rider = *hud.object;
    if (!rider.controlled || !rider.controlled->def) return;
    hud.vehicle = rider.controlled;
    hud.seat = rider.ride_state;
    switch (hud.seat) {
        case SeatKind::kPassenger: hud.stance = StanceIcon::kSeated; break;
        case SeatKind::kController:
        case SeatKind::kDriver:
            FillFlight(hud);
            hud.stance = StanceIcon::kSeated;
            hud.gear = rider.control_bits.Has(Control::kHalfSpeed)      ? Gear::kMedium
                       : rider.control_bits.Has(Control::kQuarterSpeed) ? Gear::kLow
                                                                        : Gear::kHigh;
            break;
        case SeatKind::kGunner:
            hud.stance = GunnerIcon(hud.weapon);
            if (DCB* carrier = hud.vehicle->parent; carrier && dcb_IsVehicle(*carrier)) hud.vehicle = carrier;
            break;
        default: hud.gear = Gear::kHigh;
    }
}

void FillStance(HudContextState& hud) {
    const DCB& soldier = *hud.object;
    if (soldier.control_bits.Has(Control::kProne)) hud.stance = StanceIcon::kProne;
    if (soldier.control_bits.Has(Control::kCrouch)) hud.stance = StanceIcon::kCrouching;
    FillSeat(hud);
    if (!soldier.placement_rec) return;
    if (soldier.flags.Has(DcbFlag::kOnGuard)) hud.stance = StanceIcon::kSeated;
    if (soldier.flags.Has(DcbFlag::kParachuteOpen)) hud.stance = StanceIcon::kHarness;
}

void FillAim(HudContextState& hud) {
    if (const PlacementRec* lock = hud.object->placement_rec) {
        hud.locked = lock->lock_on;
        hud.target = lock->lock_target;
        hud.lock_target = hud.target != nullptr;
    }
    const PersonDcb* soldier = AsPerson(hud.object);
    if (!soldier) return;
    if (!hud.target) hud.target = soldier->look_target;
    hud.aim_distance = hud_Distance(soldier->loc.pos, soldier->aim_point);
}

// A carried flag is where its carrier is. One that an enemy carries can't be followed.
std::optional<FixVec3> PlaceOf(const DCB& goal, int team) {
    if (!goal.holder || !dcb_IsGameFlag(goal)) return goal.loc.pos;
    return goal.holder->team == team ? std::optional(goal.holder->loc.pos) : std::nullopt;
}

void FillGoal(HudContextState& hud) {
    const auto goals = std::span(LocalPlayer.goal_list).first(std::clamp(LocalPlayer.goal_count, 0, kMaxGoals));
    const auto found = std::ranges::find(goals, LocalPlayer.goal);
    if (!LocalPlayer.goal || found == goals.end()) return;
    const std::optional<FixVec3> place = PlaceOf(*LocalPlayer.goal, hud.team);
    if (!place) return;
    hud.goal_number = static_cast<uint8_t>(found - goals.begin() + 1);
    hud.goal = *place;
}

void FillFarp(HudContextState& hud) {
    int32_t nearest = kFarthestFarp;
    for (const DCB* farp : dcb_Farps()) {
        const int32_t distance = hud_GroundDistance(farp->loc.pos, hud.object->loc.pos);
        if (distance >= nearest || !dcb_ServesTeam(*farp, hud.team)) continue;
        nearest = distance;
        hud.has_farp = true;
        hud.farp = farp->loc.pos;
    }
}

int32_t GaugeShare(float value, int16_t most) {
    return most == 0 ? 0 : math_FloatToFix(std::clamp(value / most, 0.0f, 1.0f));
}

}  // namespace

HudContextState dcb_FillHudInfo(DCB& object) {
    HudContextState hud = {
        .object = &object, .team = object.team, .health = std::clamp(hud_HealthFraction(object), 0, kFixOne)};
    FillWeapon(hud);
    FillStance(hud);
    FillAim(hud);
    FillGoal(hud);
    FillFarp(hud);
    return hud;
}

bool hud_IsFriend(const DCB& soldier) {
    return &soldier == HudContext.object || (NetGame.HasSides() && soldier.team == HudContext.team);
}

int32_t hud_HealthFraction(const DCB& object) {
    const int32_t most = dcb_GetMaxHitPoints(object);
    return static_cast<int32_t>(int64_t{object.hit_points} * kFixOne / (most != 0 ? most : 1));
}

void hud_SmoothPlayerValues() {
    if (!LocalPlayer.dcb) return;
    g_smooth_hit_points = (g_smooth_hit_points * 7 + LocalPlayer.dcb->hit_points) * 0.125f;
    g_smooth_mana = (g_smooth_mana * 7 + LocalPlayer.dcb->ammo_class1) * 0.125f;
}

void hud_UpdateModelGauges() {
    const ItemDefS* item = LocalPlayer.dcb ? LocalPlayer.dcb->def : nullptr;
    if (!item) return;
    ControlRegisters[ControlDriver("HUD_HEALTH")].value = GaugeShare(g_smooth_hit_points, item->hit_points);
    ControlRegisters[ControlDriver("HUD_MANA")].value = GaugeShare(g_smooth_mana, item->mana);
}

void hud_SetTargetObject(DCB* object) {
    if (!object || !LocalPlayer.dcb || player_IsLocal(*object) || object->flags.Has(DcbFlag::kHidden)) return;
    const PersonDcb* soldier = AsPerson(object);
    const bool has_called = soldier && soldier->marked == 1;
    HudSpot = {object, object->loc.pos, object->team == LocalPlayer.dcb->team || object->team == kNoTeam,
               has_called ? kHudLightBlue : kHudWhite};
    HudTargetTicks = has_called ? soldier->marked_time * kTicksPerSecond : kSpotTicks;
}

uint8_t hud_SpotAlpha() {
    constexpr int32_t kFadeTicks = 3 * kTicksPerSecond;
    return HudSpot.object ? static_cast<uint8_t>(std::clamp(HudTargetTicks, 0, kFadeTicks) * 255 / kFadeTicks) : 0;
}

void hud_UpdateTrackedObject(const DCB& object) {
    size_t index = 0;
    while (index < g_tracked_count && g_tracked[index].object != &object) ++index;
    if (index == g_tracked.size()) return;
    g_tracked[index] = {&object, object.loc.pos};
    g_tracked_count = std::max(g_tracked_count, index + 1);
}

std::span<const HudTracked> hud_TrackedObjects() { return std::span(g_tracked).first(g_tracked_count); }

void hud_ClearTrackedObjects() { g_tracked_count = 0; }

void hud_ForgetObject(const DCB& object) {
    for (DCB** link : {&hud_ViewObject, &hud_CrosshairObject, &hud_GoalMarkerObject, &HudContext.target}) {
        if (*link == &object) *link = nullptr;
    }
    if (HudContext.object == &object || HudContext.vehicle == &object) HudContext = {};
    if (HudSpot.object == &object) {
        HudSpot = {};
        HudTargetTicks = 0;
    }
    hud_ForgetMarkersOf(object);
}

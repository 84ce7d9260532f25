// vehicles/wrecks/death_states.cpp
//
// A vehicle's AI from its last hit point to its return. `state_timer` counts the thoughts of a dead one.
#include "ai/combat.h"
#include "ai/messages.h"
#include "ai/route.h"
#include "ai/states.h"
#include "ai/targets.h"
#include "characters/ground.h"
#include "code/ammo/ammodef.h"
#include "code/classes/movers.h"
#include "code/dcb_pool.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/weapons/gun_groups.h"
#include "core/text/strings.h"
#include "effects/effect_instance.h"
#include "effects/scars.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "server/settings.h"
#include "session/session.h"
#include "terrain/query.h"
#include "vehicles/body/body.h"
#include "vehicles/recoil.h"
#include "vehicles/wrecks/wreck_parts.h"
#include "weapons/collide.h"
#include "weapons/hull_traces.h"

using enum DcbFlag;

namespace {

constexpr int32_t kDyingClimb = 1336;
constexpr int32_t kStillMoving = 1023;
constexpr int32_t kRespawnThinks = 21;
constexpr uint32_t kTicksToHearOfAll = 2 * kTicksPerSecond;
constexpr int32_t kFarAway = 5000 * kFixOne, kFarBelow = 1000 * kFixOne;
constexpr int32_t kRespawnDrop = 16 * kFixOne;
constexpr int32_t kRespawnFall = -501;  // too fast to be taken for standing

void Announce(const DCB& vehicle) {
    if (NetGame.IsNetworkHost()) server_SendPlayerState(vehicle, 0);
}

// What is dead at its first thought on the machine of one who has just joined, or as soon as he hears of it, fell
// before he came.
Wrecking HowItEnds(const DCB& vehicle) {
    const bool is_news = gameTick > kTicksToHearOfAll && vehicle.ai->think_count > 1;
    return NetGame.IsClient() && !is_news ? Wrecking::kQuiet : Wrecking::kSeen;
}

void WreckOnce(DCB& vehicle) {
    if (vehicle.flags.Has(kHusk)) return;
    aiveh_Wreck(vehicle, HowItEnds(vehicle));
    Announce(vehicle);
}

void ReportDead(DCB& vehicle) { ai_PostMessage(*vehicle.ai, {AiMessageKind::kDead}); }

// A cannon's shells leave it in one piece until it strikes the ground.
bool WasShotByCannon(const DCB& aircraft) {
    return aircraft.kill_ammo && str_EqualNoCase(aircraft.kill_ammo->name.c_str(), "20mm");
}

void KillBoundGuns(AiRecord& ai) {
    for (const BoundGun& bound : std::span(ai.guns).first(ai.gun_count)) {
        DCB* gun = bound.gun;
        if (!gun || gun->hit_points <= 0) continue;
        gun->hit_points = 0;
        if (gun->ai_fn) gun->ai_fn(*gun, ThinkEvent::kRoundHit, {});
    }
}

void Die(DCB& vehicle) {
    vehicle.state_timer = 0;
    vehicle.team = kNoTeam;
    vehicle.flags.Set({kDead, kHusk});
    if (vehicle.death_tick == 0) vehicle.death_tick = static_cast<int32_t>(gameTick);
    ai_ForgetDcb(vehicle);
    ai_SetTarget(vehicle, nullptr);
    vehicle.ai->think_interval = kTicksPerSecond;
}

// It goes elsewhere at once. Who stood on it, and what lies on it, such as the flag that its driver carried, stay
// behind.
void ShakeOff(const DCB& vehicle) {
    for (DCB& person : dcb_People()) {
        if (person.parent == &vehicle) person.parent = nullptr;
    }
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& thing : dcb_Objects(pool)) {
            if (thing.parent != &vehicle || (thing.move_fn != move_FollowLink && thing.move_fn != move_Generic))
                continue;
            thing.parent = nullptr;
            thing.move_fn = item_FallStep;
        }
    }
}

// Out of everybody's sight, until its bay calls it back.
void ParkAway(DCB& vehicle) {
    ShakeOff(vehicle);
    FixVec3& pos = vehicle.loc.pos;
    pos += {kFarAway, kFarAway, 0};
    pos.z = polytrn_GetHeightInterp(pos.x, pos.y) - kFarBelow;
    vehicle.prev_loc = vehicle.loc;
    vehicle.mat = dcb_BuildMatrix(vehicle);
}

// It does not wait for who has parked there: it then stands on him.
void Respawn(DCB& vehicle) {
    DCB* base = vehicle.start_parent;
    if (base && base->flags.Has(kDead)) return;
    if (vehicle.respawn_count > 1) --vehicle.respawn_count;
    vehicle.loc = base ? dcb_LocalToWorld(vehicle.start_loc, base->loc) : vehicle.start_loc;
    vehicle.parent = base;
    if (const PlacementRec* orders = vehicle.placement_rec)
        vehicle.ai->target = {GoalKind::kWaypoint, orders->order, orders->order_key};
    vehicle.team = vehicle.home_team;  // its mind begins as that of a wreck, on purpose, and alarms its side once more
    aiveh_Restore(vehicle);
}

void AwaitReturn(DCB& vehicle) {
    ++vehicle.state_timer;
    if (!NetGame.is_host || !vehicle.def->attrib.Has(ItemAttrib::kPlayerControl)) return;
    if (vehicle.flags.Has(kFromTemplate) || ServerSettings.unlimited_vehicles == 0)
        return server_RemoveObject(&vehicle);  // at once, on purpose
    // The count is of its lives, on purpose: 3 bring it back twice.
    if (vehicle.state_timer < kRespawnThinks || vehicle.respawn_count == 1) return;
    if (!vehicle.flags2.Has(DcbFlag2::kParkedAway)) return Respawn(vehicle);
    if (vehicle.state_timer == kRespawnThinks) ParkAway(vehicle);
}

void TakeItemAnew(DCB& vehicle) {
    dcb_EnableItemType(vehicle.type_index);
    const ItemDefS& item = *vehicle.def;
    vehicle.graphic = item.graphic;
    vehicle.graphicx = item.graphicx;
    vehicle.husk_final = item.husk_final;
    vehicle.move_fn = item.move_fn;
    if (item.ai.init) item.ai.init(vehicle);  // binds its guns to that routine
    vehicle.team = vehicle.home_team;

    // What the mission had made of it is over, on purpose: disabled, indestructible, without a shadow.
    vehicle.flags = FlagSet<DcbFlag>::FromBits(vehicle.flags.Bits() & static_cast<uint32_t>(kVehicleItem));
    vehicle.flags.Set(kAirborne);
    vehicle.flags.SetIf(item.attrib.Has(ItemAttrib::kNoTarget), kNoTarget);
    vehicle.hit_points = item.hit_points;
    vehicle.ammo_class1 = item.mana;
    vehicle.death_tick = vehicle.state_timer = 0;
    vehicle.destroy_delay = item.destroy_timing[0];
    vehicle.hidden_parts = vehicle.hit_parts = vehicle.bounces = 0;
    vehicle.killer = nullptr;
    vehicle.kill_ammo = nullptr;
    if (!item.attrib.Has(ItemAttrib::kPlayerControl)) return;
    vehicle.holder = nullptr;
    vehicle.seat_riders.fill(kNoHandle);
}

void BringToRest(VehicleDcb& v) {
    aiveh_ResetBlend(v);
    v.vel = {0, 0, kRespawnFall};
    v.spin = {};
    v.tumbling = v.tumble_ground = v.tumble_rest = v.crashed = v.unsettled = v.hard_landing = v.on_ground = 0;
    v.wheelie = v.hand_brake = v.no_fx = 0;
    v.wheels_down = 1;
    v.speed = v.speed_change = v.steer = v.spring_energy = v.rotor_speed = v.rotor_accel = 0;
    v.wheel_air = v.wheel_offset = {};
    v.wheel_springs = {};
    v.slide_dir = v.recoil_dir = {};
}

void ClearCommands(AiRecord& ai) {
    ai.ai_heading_copy = ai.want_speed = ai.key_turn = ai.lift_height = ai.climb_rate = ai.turn_step = 0;
    ai.next_state = ai.state == AiState::kHeloDead ? AiState::kHeloPretty : AiState::kGroundPretty;
}

void SetDown(DCB& vehicle) {
    ShakeOff(vehicle);
    collide_GatherPairs();
    const int32_t ground =
        objhull_DropTest(vehicle, kUpward, kRespawnDrop) + (vehicle.ai ? vehicle.ai->ground_offset : 0);
    vehicle.loc.pos.z = env_AboveWater(ground);
    vehicle.prev_loc = vehicle.loc;
    vehicle.mat = dcb_BuildMatrix(vehicle);
    vehicle.flags.Set(kStatic);
    ShakeOff(vehicle);
}

}  // namespace

void aiveh_Restore(DCB& object) {
    VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle) return;
    aiveh_StopEffects(object);
    ptl_DetachFromObject(object);
    TakeItemAnew(object);
    BringToRest(*vehicle);
    if (object.ai) ClearCommands(*object.ai);
    SetDown(object);
}

void aiveh_HeloDyingEnter(DCB& vehicle) {
    scar_RemoveObject(vehicle);
    const int32_t ground = ai_GroundHeight(vehicle, 0);
    const Wrecking how = HowItEnds(vehicle);
    const bool falls = !WasShotByCannon(vehicle) && ground < vehicle.loc.pos.z;
    if (!vehicle.flags.Has(kHusk) && (falls || how == Wrecking::kQuiet)) {
        aiveh_DestroyHelicopter(vehicle, true, how);
        Announce(vehicle);
    }
    ai_RaiseAlarm(vehicle);
    vehicle.ai->think_interval = kCalmThinkTicks;
    vehicle.ai->climb_rate = kDyingClimb;
    if (vehicle.loc.pos.z < ground) ReportDead(vehicle);
}

void aiveh_HeloDyingThink(DCB& vehicle) {
    AiRecord& ai = *vehicle.ai;
    if (ai_GroundHeight(vehicle, 0) >= vehicle.loc.pos.z || vehicle.loc.pos == vehicle.prev_loc.pos) {
        vehicle.vel.z = 0;
        return ReportDead(vehicle);
    }
    ai.climb_rate += kDyingClimb;
    ai.goal = {{ai.goal.pos.x, ai.goal.pos.y, -1000}, vehicle.loc.yaw + INT32_MAX};
    ai.ai_speed = ai.patrol_speed;
}

void aiveh_HeloDeadEnter(DCB& vehicle) {
    if (!vehicle.flags.Has(kHusk)) {
        aiveh_DestroyHelicopter(vehicle, vehicle.loc.pos.z >= ai_GroundHeight(vehicle, 0) - kFixOne / 4,
                                HowItEnds(vehicle));
        Announce(vehicle);
    }
    ai_RaiseAlarm(vehicle);  // while it still has a side
    Die(vehicle);
}

void aiveh_HeloDeadThink(DCB& vehicle) { AwaitReturn(vehicle); }

void aiveh_GroundDyingEnter(DCB& vehicle) {
    scar_RemoveObject(vehicle);
    WreckOnce(vehicle);
    KillBoundGuns(*vehicle.ai);
    ai_RaiseAlarm(vehicle);
    vehicle.ai->think_interval = kCalmThinkTicks;
    if (math_FlatLength(vehicle.vel) < kSlidingSpeed) ReportDead(vehicle);
}

void aiveh_GroundDyingThink(DCB& vehicle) {
    if (math_FlatLength(vehicle.vel) < kSlidingSpeed ||
        math_WithinBox(vehicle.loc.pos - vehicle.prev_loc.pos, kStillMoving))
        return ReportDead(vehicle);
    AiRecord& ai = *vehicle.ai;
    ai.goal.pitch = ai.goal.roll = ai.want_speed = ai.ai_speed = 0;
}

void aiveh_GroundDeadEnter(DCB& vehicle) {
    ai_RaiseAlarm(vehicle);
    WreckOnce(vehicle);
    Die(vehicle);
}

void aiveh_GroundDeadThink(DCB& vehicle) { AwaitReturn(vehicle); }

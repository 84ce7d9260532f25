// characters/world_update.cpp
#include "characters/world_update.h"

#include "ai/messages.h"
#include "characters/face.h"
#include "characters/soldier/body.h"
#include "cine/cinematics.h"
#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/objects/wreck_stages.h"
#include "code/weapons/gun_groups.h"
#include "effects/debris.h"
#include "effects/effect_instance.h"
#include "effects/ripples.h"
#include "effects/wash.h"
#include "effects/weather.h"
#include "hud/context.h"
#include "hud/hud.h"
#include "hud/markers.h"
#include "mission/events/reinforcements.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "picture/shadows/shadow.h"
#include "render/view.h"
#include "server/objects.h"
#include "session/session.h"
#include "weapons/collide.h"
#include "weapons/impacts.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

constexpr int kMarkerTurns = 64;
constexpr int kCarriersPulledForward = 3;
constexpr int kMostCarriers = 19;  // between a rider and his vehicle
constexpr uint32_t kWakeTicks = 4;

bool Moves(const DCB& object) { return object.move_fn && object.move_fn != movefn_Null; }

void Think(DCB& object) {
    if (object.ai_fn) object.ai_fn(object, ThinkEvent::kThink, {});
}

void MoveWithEffect(DCB& object) {
    object.move_fn(object);
    if (object.effect) ptl_FollowObject(object);
}

void MoveShadow(DCB& object) {
    if (object.shadow_id != kNoShadow && shadow_IsOn()) shadow_Update(object.shadow_id, object);
}

// Vehicles

// What it rides on has to have moved before it.
void UpdateWithCarriers(DCB& object, int carriers) {
    if (carriers > 0 && object.parent && !object.parent->updated) UpdateWithCarriers(*object.parent, carriers - 1);
    if (!object.updated) obj_UpdateOne(&object);
}

void UpdateVehicles() {
    for (DCB& object : dcb_Vehicles()) object.updated = false;
    for (DCB& object : dcb_Vehicles()) {
        if (!object.updated) UpdateWithCarriers(object, kCarriersPulledForward);
    }
}

// Behind the summary the world stands still, but a player does not hang in the air.
void UpdatePlayersVehicles() {
    for (DCB& object : dcb_Vehicles()) {
        object.prev_loc = object.loc;
        if (object.holder && object.holder->flags.Has(DcbFlag::kPlayer)) obj_UpdateOne(&object);
    }
}

void StepSystems() {
    event_InsertionsFrame();
    face_Update();
    weather_Step(SceneCamera.position);
    debris_Tick();
    hud_SmoothPlayerValues();
    if (HudTargetTicks != 0) --HudTargetTicks;
    ai_MessagesFrame();
    ripple_Animate();
    cine_Frame();
    wash_Update();
    hud_ClearTrackedObjects();  // those that still fly report again
    rounds_UpdateAll();
    rounds_ProcessImpacts();
}

// Static things and markers

void VisitShare(PoolId id, uint32_t tick, int turns, void (*visit)(DCB&)) {
    const DcbPool pool = dcb_Pool(id);
    for (int slot = static_cast<int>(tick % turns); slot < pool.used; slot += turns) {
        if (DCB& object = *pool.Slot(slot); object.type_index != 0) visit(object);
    }
}

void VisitStatic(DCB& object) {
    if (object.think_timer > 0) {
        object.think_timer -= kStaticTurns;
    } else {
        collide_ResolveObject(object);
        if (!object.ai_fn) object.think_timer = kTicksPerSecond;
        Think(object);
    }
    if (object.def && Moves(object)) MoveWithEffect(object);
    wreck_Settle(object);
}

void VisitMarker(DCB& marker) {
    if (marker.think_timer <= 0) {
        Think(marker);
    } else if (marker.ai_fn) {
        marker.think_timer -= kMarkerTurns;
    }
    if (marker.move_fn) marker.move_fn(marker);
}

void GatherCollisions() {
    collide_GatherObjects();
    if (CollideSet.ticks_since_pairs < kTicksBetweenPairs) {
        ++CollideSet.ticks_since_pairs;
    } else {
        collide_GatherPairs();
    }
}

// People

VehicleDcb* VehicleUnder(const DCB& rider) {
    DCB* carrier = rider.parent;
    for (int links = 0; links < kMostCarriers && carrier && carrier->def; ++links, carrier = carrier->parent) {
        if (dcb_IsVehicle(*carrier)) return AsVehicle(carrier);
    }
    return nullptr;
}

bool IsOccupied(const DCB& vehicle) {
    if (std::ranges::any_of(vehicle.seat_riders, [](DcbHandle rider) { return rider != kNoHandle; })) return true;
    if (vehicle.gun_group == 0) return false;
    for (const DCB* gun : GunGroups[vehicle.gun_group].members) {
        const bool aboard = gun != &vehicle && gun->type_index != 0 && gun->parent == &vehicle;
        if (aboard && !gun->flags.Has(DcbFlag::kHidden) && dcb_HasAttrib(*gun, ItemAttrib::kEWeap) && gun->holder)
            return true;
    }
    return false;
}

bool TakesSideOf(const DCB& vehicle, const DCB& rider) {
    if (!dcb_HasAttrib(vehicle, ItemAttrib::kPlayerControl) || dcb_HasAttrib(vehicle, ItemAttrib::kSpawnPoint))
        return false;
    // One that a side has called for stays its own, on purpose, whoever drives it.
    if (vehicle.flags.HasAny({DcbFlag::kFromTemplate, DcbFlag::kDead})) return false;
    const bool team_mates = vehicle.team == rider.team && NetGame.HasSides();
    return rider.controlled || team_mates || !IsOccupied(vehicle);
}

void Ride(const DCB& rider, uint32_t tick) {
    VehicleDcb* vehicle = VehicleUnder(rider);
    if (!vehicle) return;
    if (TakesSideOf(*vehicle, rider)) {
        vehicle->team = rider.team;
        if (vehicle->placement_rec && rider.placement_rec) {
            vehicle->placement_rec->flags.SetIf(placement_Has(rider, PlacementFlag::kHostileToAll),
                                                PlacementFlag::kHostileToAll);
        }
    }
    if (tick % kWakeTicks == 0) {
        vehicle->flags.Set(DcbFlag::kKeptAwake);
        vehicle->active_tick = static_cast<int32_t>(tick);
    }
}

void UpdatePeople(uint32_t tick) {
    for (DCB& person : dcb_People()) {
        if (!Moves(person)) continue;
        MoveWithEffect(person);
        if (!soldier_IsDead(person)) Ride(person, tick);
        MoveShadow(person);
        if (person.face_id != kNoFace) face_SetPosition(person.face_id, person);
    }
}

}  // namespace

void obj_UpdateAll(uint32_t tick) {
    if (SessionClock.paused || (NetGame.has_local_player && !LocalPlayer.dcb)) return;

    const bool epilogue = SessionClock.frozen;
    if (epilogue) {
        UpdatePlayersVehicles();
    } else {
        UpdateVehicles();
        StepSystems();
        VisitShare(PoolId::kStatics, tick, kStaticTurns, VisitStatic);
        animstate_Frame();
        VisitShare(PoolId::kMarkers, tick, kMarkerTurns, VisitMarker);
    }
    GatherCollisions();
    UpdatePeople(tick);

    if (epilogue) {
        cine_Frame();
    } else {
        ++WorldTicks;
    }
}

void obj_UpdateOne(DCB* object) {
    if (!object) return;
    object->updated = true;
    if (object->type_index == 0) return;

    if (object->death_timer != 0 && --object->death_timer == 0) return server_RemoveObject(object);

    if (object->think_timer <= 0) {
        collide_ResolveObject(*object);
        Think(*object);
    }
    if (Moves(*object)) {
        MoveWithEffect(*object);
        MoveShadow(*object);
    }
    if (object->type_index == 0) return;
    wreck_Settle(*object);
    --object->think_timer;
}

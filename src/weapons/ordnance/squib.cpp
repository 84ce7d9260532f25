// weapons/ordnance/squib.cpp
//
// Fire without a shooter. A squib is a marker; when the mission sets it off, a copy of it walks to its target marker
// and shoots down at every step.
#include "audio/positional.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "code/weapons/weapondef.h"
#include "core/random.h"
#include "mission/events/events.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "session/game_record.h"
#include "terrain/query.h"
#include "weapons/impacts.h"
#include "weapons/line_of_sight.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kAsleep = 0x7FFFFFF;  // as `think_timer`
constexpr int32_t kShotRange = 100 * kFixOne;

int32_t Now() { return static_cast<int32_t>(gameTick); }

// Its ammunition, when it has one, counts before its weapon's.
const auto& AmmoNameOf(const ItemDefS& item) { return item.ammo_closeattack; }

DCB* FindMarker(int32_t key) {
    for (DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (marker.ssn == key) return &marker;
    }
    return nullptr;
}

// The way to the marker, turned to point down; the squib's own yaw slants it sideways.
FixVec3 ShotDirection(const DCB& squib, FixVec3 way) {
    const FixVec3 along = way == FixVec3{} ? FixVec3{0, kFixOne, 0} : math_NormalizeFixed(way);
    const bool eastward = along.x > 0;
    const int32_t heading = squib.loc.yaw + math_Bearing(along) + (eastward ? 0 : math_Degrees(180));
    const FixVec3 ahead = mtx_TransformFixed(math_MatFromPlacement({.yaw = -heading}), along);
    return mtx_TransformFixed(math_MatFromPlacement({.pitch = math_Degrees(eastward ? -90 : 90)}), ahead);
}

void PlanWalk(DCB& squib, const DCB& marker) {
    const ItemDefS& item = *squib.def;
    SquibTail& walk = squib.squib;
    const FixVec3 way = marker.loc.pos - squib.loc.pos;
    const int32_t distance = math_Length(way);
    const int32_t steps = item.squib_distance > 0 ? distance / item.squib_distance : 0;

    walk.next_key = marker.def && !AmmoNameOf(*marker.def).empty() ? marker.ssn : marker.target_key;
    walk.steps = std::max(steps, 1);
    walk.step = steps != 0 ? FixVec3{way.x / steps, way.y / steps, way.z / steps} : FixVec3{};
    walk.last_shot = Now();
    walk.rate = std::max(item.squib_interval, 1);
    walk.cursor = squib.loc.pos;
    walk.dir = ShotDirection(squib, way);
    walk.apex = squib.loc.pos + math_ShiftRight(way, 1) - math_Scale(walk.dir, 2 * distance);
    walk.weapon = wpn_GetRecord(squib.weapon_index);
    if (!AmmoNameOf(item).empty()) walk.ammo_index = static_cast<int16_t>(ammo_FindByName(AmmoNameOf(item).view()));
}

void SendWalker(const DCB& squib) {
    DCB* walker = squib.squib.ammo_index != 0 ? dcb_PoolFindFree(PoolId::kVehicles, Reuse::kYes) : nullptr;
    if (!walker) return;
    dcb_ClearRecord(*walker);
    *walker = squib;
    walker->death_tick = std::max(Now(), 1);

    // These stay the marker's when the copy is freed.
    walker->placement_rec = nullptr;
    walker->effect = nullptr;
    walker->light = 0;
}

void Hurt(DCB& person, const SegmentTrace& shot, int ammo_index) {
    RoundSlot round = {};
    round.ammo_type = ammo_index;
    round.loc.pos = shot.start;
    round.vel = math_Scale(shot.dir, rounds_PerTick(ammo_GetDef(ammo_index).velocity));
    RoundQuery hit = {Segment(shot)};
    hit.hit_material = SurfaceKind::kFlesh;
    rounds_ComputeDamage(person, hit, round);
}

void Shoot(const SquibTail& walk) {
    math_Rand16();
    const Scatter error = rounds_Scatter(walk.error, static_cast<int32_t>(math_RandState), 0, ScatterShape::kRound);
    const FixVec3 direction = mtx_TransformFixed(math_MatFromPlacement({{}, error.yaw, error.pitch}), walk.dir);
    std::optional<SegmentTrace> shot = los_InitSegment(walk.cursor, walk.cursor + math_Scale(direction, kShotRange), 0);
    if (!shot) return;

    // Each hit shortens the shot, so the last is the nearest.
    ImpactTag tag = ImpactTag::kNone;
    if (const std::optional<int32_t> ground = rounds_TerrainCrossing(*shot)) {
        shot->CutAt(shot->At(*ground));
        tag = rounds_TagOf(polytrn_GetTileAttr(shot->end.x, shot->end.y));
    }
    if (const std::optional<int32_t> water = rounds_WaterCrossing(*shot)) {
        shot->CutAt(shot->At(*water));
        tag = ImpactTag::kWater;
    }
    if (!los_TracePool(PoolId::kPeople, *shot, false)) tag = ImpactTag::kFlesh;
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles}) {
        if (!los_TracePool(pool, *shot, false)) tag = ImpactTag::kObject;
    }

    if (tag == ImpactTag::kFlesh) Hurt(*shot->hit_dcb, *shot, walk.ammo_index);
    if (tag != ImpactTag::kNone) rounds_ShowStrike(ammo_GetDef(walk.ammo_index), tag, shot->end, direction);
}

void EndWalk(DCB& walker) {
    const SquibTail walk = walker.squib;
    const FixVec3 position = walker.loc.pos;
    dcb_Free(&walker);
    if (walk.next_key != 0) return mission_TriggerObject(walk.next_key);
    if (walk.weapon) sfx_Play3DFar(position, walk.weapon->trail_off.set, nullptr);
}

}  // namespace

void ord_InitSquib(DCB& squib) {
    squib.squib.error = squib.def->squib_error;
    squib.weapon_index = static_cast<uint8_t>(wpn_GetIndexByName(squib.def->primary_weapon.view()));
    if (const WeaponDef* weapon = wpn_GetRecord(squib.weapon_index))
        squib.ammo_type = squib.squib.ammo_index = static_cast<int16_t>(std::max(weapon->round_type, 0));
}

void ord_AiSquib(DCB& squib, ThinkEvent event, const ObjectHit&) {
    squib.think_timer = kAsleep;
    if (event != ThinkEvent::kDestroyed) return;
    squib.squib.next_key = 0;
    if (NetGame.IsNetworkHost()) server_SendPlayerState(squib, 0);
    if (const DCB* marker = FindMarker(squib.target_key)) {
        PlanWalk(squib, *marker);
        SendWalker(squib);
    }
}

void ord_MoveSquib(DCB& walker) {
    SquibTail& walk = walker.squib;
    if (walker.death_tick == 0 || walk.rate < 1) return;

    for (; Now() - walk.last_shot >= walk.rate; walk.last_shot += walk.rate) {
        Shoot(walk);
        walk.cursor += walk.step;
        if (walk.steps-- == 0) return EndWalk(walker);  // after one shot more than `steps`, on purpose
        const SoundSet* report =
            walk.weapon ? walk.weapon->Action(WeaponState::kFire).sound : ammo_GetDef(walk.ammo_index).launch_sound;
        sfx_Play3DFar(walker.loc.pos, report, &walker);
    }

    const bool tracers_off = NetGame.networked && GameRecord.attributes.Has(GameAttribute::kNoTracers);
    if (walk.weapon && !tracers_off)
        sfx_PlayAttachedEx(walker, walk.weapon->fire_loop.set, {.position = walk.apex, .lifetime = 10});
}

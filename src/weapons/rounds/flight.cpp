// weapons/rounds/flight.cpp
//
// One tick of one round.
#include "audio/positional.h"
#include "audio/sound_system.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "effects/effect_instance.h"
#include "effects/trails.h"
#include "netgame/net_game.h"
#include "render/lights/lights.h"
#include "render/models/control_drivers.h"
#include "render/view.h"
#include "server/players.h"
#include "server/settings.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/impacts.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kBelowAnyGround = -kFixOne;
constexpr int32_t kSlowestInWater = kFixOne / 4;
constexpr int32_t kFatBulletRadius = kFixOne / 10;

// A tracer grows with the way it has made in a tick, and widens with its distance so that it is still seen.
constexpr int32_t kShortestTracer = 2114, kLongestTracer = 1353001;
constexpr int32_t kThinTracerRange = 10 * kFixOne, kWidestTracerRange = 1280 * kFixOne;
constexpr int32_t kThinnerThroughOptics = 4;

bool HasClassRoutine(const RoundSlot& round) { return round.move_fn && round.move_fn != movefn_Null; }

void Age(RoundSlot& round) {
    if (round.think_timer > 0) --round.think_timer;
}

void Detonate(RoundSlot& round, const AMMODEF& ammo) {
    if (ammo.kz_type != KillZone::kNone) {
        rounds_AddImpactAt(round.loc, ammo, round.holder, nullptr, round.attacker_id);
        FlagSet<ImpactPlay> play = ImpactPlay::kSound;
        play.SetIf(!round.ammo_flags.Has(AmmoFlag::kSplashed), ImpactPlay::kEffect);
        ammo_PlayImpact(ImpactTag::kObject, ammo, {.pos = round.loc.pos, .play = play, .source = &round});
    }
    rounds_Free(round);
}

void ShowFlight(RoundSlot& round, const AMMODEF& ammo, bool quenched) {
    if (round.effect) {
        quenched ? ptl_DetachFromObject(round) : ptl_FollowObject(round);
    } else if (ammo.flight_effect != 0 && round.think_timer > 0 && !quenched) {
        round.effect = ptl_SpawnEffectAt(round.loc.pos, ammo.flight_effect, &round);
    }
    if (round.trail) trail_AddPoint(round.trail, rounds_TrailPoint(round));
}

void MoveByItself(RoundSlot& round, const AMMODEF& ammo) {
    if (HasClassRoutine(round)) {
        round.move_fn(round);
        collide_ResolveObject(round);
    }
    if (!round.ammo_flags.Has(AmmoFlag::kNoAge)) Age(round);
    if (round.loc.pos.z < kWorldFloor) rounds_Free(round);
    if (!rounds_IsActive(round)) return;
    ShowFlight(round, ammo, round.ammo_flags.Has(AmmoFlag::kClipWaterFx) && env_IsUnderWater(round.loc.pos.z));
    light_Move(round.light, round.loc.pos);
}

// The host makes up for the lag of other machines' players.
int32_t RadiusAgainstPeople(const RoundSlot& round) {
    const DCB* shooter = round.holder;
    const bool is_fat = NetGame.IsNetworkHost() && ServerSettings.fatbullets && shooter &&
                        shooter->flags.Has(DcbFlag::kPlayer) && !player_IsLocal(*shooter);
    return is_fat ? std::max(round.radius, kFatBulletRadius) : round.radius;
}

enum class Obstacle { kNone, kTerrain, kWater, kObject, kPerson };

struct Nearest {
    Obstacle kind;
    int32_t distance;

    bool Take(Obstacle other, std::optional<int32_t> at) {
        if (!at || *at >= distance) return false;
        *this = {other, *at};
        return true;
    }
};

std::optional<int32_t> HitDistance(const RoundQuery& query) {
    return query.hit ? std::optional(query.hit_distance) : std::nullopt;
}

// How far the place that was hit moves along with the round in a tick.
int32_t Pursuit(const DCB& object, const RoundQuery& hit) {
    if (!dcb_IsVehicle(object)) return 0;
    const FixVec3 offset = hit.HitPoint() - object.loc.pos;
    const FixVec3 motion = object.loc.pos - object.prev_loc.pos + dcb_TurnedWith(object, offset) - offset;
    return std::max(math_Dot(motion, hit.dir), 0);
}

// It comes out so far behind the surface that a truck which drives away can't catch up with it, to be hit again.
FixVec3 HitObjectAndGoOn(RoundSlot& round, const RoundQuery& hit) {
    const int32_t behind = kSkinDepth + Pursuit(*hit.hit_dcb, hit);
    rounds_HitObject(round, hit.At(hit.hit_distance - kSkinDepth), hit);
    return hit.At(hit.hit_distance + behind);
}

// It goes on through the rest of him without hitting him again.
FixVec3 HitPersonAndGoOn(RoundSlot& round, const RoundQuery& hit) {
    rounds_HitPerson(round, hit.At(hit.hit_distance - kSkinDepth), hit);
    if (rounds_IsActive(round)) round.ignore_obj = hit.hit_dcb;
    return hit.At(hit.hit_distance + kSkinDepth);
}

// Deals with the nearest thing in its way, and answers where it gets to.
FixVec3 Travel(RoundSlot& round, const RoundQuery& path) {
    // One more than its length: what it just reaches is hit now, because the next step starts behind it.
    Nearest nearest = {Obstacle::kNone, path.length + 1};
    if (!round.ammo_flags.Has(AmmoFlag::kNoCollide) && !round.flags.Has(DcbFlag::kIndoors))
        nearest.Take(Obstacle::kTerrain, rounds_TerrainCrossing(path));
    nearest.Take(Obstacle::kWater, rounds_WaterCrossing(path));
    RoundQuery objects = path, people = path;
    nearest.Take(Obstacle::kObject, HitDistance(rounds_HitTestWorld(objects)));
    nearest.Take(Obstacle::kPerson, HitDistance(rounds_HitTestDynamic(people, RadiusAgainstPeople(round))));

    switch (nearest.kind) {
        case Obstacle::kNone: return path.end;
        case Obstacle::kObject: return HitObjectAndGoOn(round, objects);
        case Obstacle::kPerson: return HitPersonAndGoOn(round, people);
        case Obstacle::kTerrain: rounds_HitTerrain(round, path.At(nearest.distance - kSkinDepth)); break;
        case Obstacle::kWater: rounds_HitWater(round, path.At(nearest.distance - kSkinDepth), path.dir); break;
    }
    return path.At(nearest.distance + kSkinDepth);
}

bool PassesListener(const RoundSlot& round, const AMMODEF& ammo, FixVec3 from, FixVec3 to) {
    if (round.ammo_flags.HasAny({AmmoFlag::kFGrenade, AmmoFlag::kInternal})) return false;
    const auto is_near = [&](int32_t listener, int32_t a, int32_t b) {
        return std::min(math_Abs(a - listener), math_Abs(b - listener)) < ammo.passing_range;
    };
    return is_near(sfx_Listener.pos.x, from.x, to.x) && is_near(sfx_Listener.pos.y, from.y, to.y);
}

void Fly(RoundSlot& round, const AMMODEF& ammo) {
    const RoundQuery path = rounds_QueryFor(round, round.loc.pos, round.loc.pos + round.vel);
    if (path.end.z < kWorldFloor) return rounds_Free(round);
    if (env_IsUnderWater(path.start.z) && path.length < kSlowestInWater) round.think_timer = round.type_index = 0;
    if (path.length == 0) {
        round.vel.z -= kRoundGravity;
        return;
    }

    const FixVec3 reached = Travel(round, path);
    if (rounds_IsActive(round)) ShowFlight(round, ammo, false);
    if (PassesListener(round, ammo, path.start, reached)) rounds_NearMiss(round, path);
    round.prev_loc = round.loc;
    round.loc.pos = reached;
    light_Move(round.light, reached);

    if (HasClassRoutine(round)) return;
    if (!round.ammo_flags.Has(AmmoFlag::kNoGravity)) round.vel.z -= kRoundGravity;
    rounds_ApplyDrag(0, round, true);
}

int32_t RegisterValue(int32_t value, int32_t least, int32_t most) {
    if (value <= least) return 0;
    return value >= most ? kFixOne - 1 : math_DivFix(value - least, most);  // by `most`, not by the span, on purpose
}

}  // namespace

void rounds_Step(RoundSlot& round) {
    collide_Count(CollisionCounter::kRoundSteps);
    if (round.ammo_type < 0 || round.ammo_type >= std::ssize(ammo_Defs()) || round.think_timer < 1)
        return rounds_Free(round);

    const AMMODEF& ammo = rounds_AmmoOf(round);
    round.hidden_parts >>= 1;
    if (round.ammo_flags.Has(AmmoFlag::kDetonateNow)) return Detonate(round, ammo);
    if (sfx_SoundOn) rounds_PlayFlightSound(round);
    if (round.ammo_flags.Has(AmmoFlag::kUseOwnMove)) return MoveByItself(round, ammo);

    if (HasClassRoutine(round)) round.move_fn(round);
    if (!round.flags.Has(DcbFlag::kDead)) {
        if (!round.ammo_flags.Has(AmmoFlag::kNoCollide) && round.loc.pos.z < kBelowAnyGround) return rounds_Free(round);
        Fly(round, ammo);
    }
    Age(round);
}

RoundQuery rounds_QueryFor(const RoundSlot& round, FixVec3 from, FixVec3 to) {
    RoundQuery query = {Segment::Between(from, to)};
    query.query_flags = rounds_AmmoOf(round).flags;
    query.skip[3] = round.ignore_obj;

    const DCB* shooter = round.holder;
    if (!shooter || round.ammo_flags.Has(AmmoFlag::kShrapnel)) return query;
    query.skip[0] = shooter;
    const SeatKind seat = shooter->ride_state;
    // A passenger's vehicle is his rounds' `ignore_obj`. They meet its guns, on purpose: he must shoot past them.
    if (!shooter->controlled || seat == SeatKind::kOnFoot || seat == SeatKind::kPassenger) return query;
    query.skip[1] = shooter->controlled;
    if (seat == SeatKind::kGunner) query.skip[2] = shooter->controlled->parent;
    return query;
}

void rounds_PlayFlightSound(const RoundSlot& round) {
    const AMMODEF& ammo = rounds_AmmoOf(round);
    if (const SoundSet* sound = ammo_EffectOf(ammo, ImpactTag::kMove).sound) {
        sfx_PlayAttachedEx(round, sound,
                           {.position = round.loc.pos, .velocity = round.vel, .doppler_divisor = ammo.doppler_divisor});
    }
}

FixVec3 rounds_TrailPoint(const RoundSlot& round) {
    const TrailWobble wobble = trail_Wobble(round.trail);
    if (wobble.rate == 0 || wobble.amplitude == 0) return round.loc.pos;
    const int32_t swing = math_MulRot(math_Sin(wobble.rate * gameTick), wobble.amplitude);
    return math_TransformPoint(math_MatFromPlacement(round.loc), {0, swing, swing});
}

void rounds_SetTracerRegisters(const DCB& round) {
    const int32_t way = std::min(math_Length(round.vel), math_Distance(round.loc.pos, round.prev_loc.pos));
    ControlRegisters[ControlDriver("TRACER_SCALE")].value = RegisterValue(way, kShortestTracer, kLongestTracer);

    const int32_t range = math_Distance(round.loc.pos, SceneCamera.position);
    int32_t width = RegisterValue(range, kThinTracerRange, kWidestTracerRange);
    if (player_GetWeaponZoom()) width /= kThinnerThroughOptics;
    if (LocalPlayer.binocular_view) width /= kThinnerThroughOptics;
    ControlRegisters[ControlDriver("TRACER_WIDTH")].value = width;
}

// weapons/rounds/kill_zones.cpp
//
// The list of pending kill zones, and whom each of them reaches. What it does to them is in kill_zone_effects.cpp.
#include "audio/positional.h"
#include "characters/hit_reaction.h"
#include "code/avatars/charattr.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/text/strings.h"
#include "effects/effect_instance.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/rules/scoring.h"
#include "weapons/collision/posed_hull.h"
#include "weapons/line_of_sight.h"
#include "weapons/player/hurt.h"
#include "weapons/rounds/kill_zone_effects.h"

namespace {

constexpr float kRadiusAtUserpoint = 5;
constexpr int32_t kKnifeBonus = kFixOne;

// A blast starts right at a surface, or a little within it. So much of its way is free, and so high above the ground.
constexpr int32_t kBlastClearance = kFixOne / 4, kKnifeClearance = kFixOne / 8;

std::array<ImpactRecord, kMaxImpacts> g_impacts;
size_t g_impact_count = 0;

bool OwnerHas(const ImpactRecord& impact, Ability ability) {
    return impact.owner && charattr_HasFlag(impact.owner->char_class, ability);
}

// 0 when it does nothing.
int32_t RadiusOf(const ImpactRecord& impact) {
    if (impact.kz_type == KillZone::kNone || impact.kz_type > KillZone::kSlash) return 0;
    if (impact.kz_type == KillZone::kMedic && !OwnerHas(impact, Ability::kMedic)) return 0;
    if (impact.radius != 0) return math_FloatToFix(impact.radius);
    if (impact.kz_type == KillZone::kRadiusBlast && impact.owner) return impact.owner->bound_radius;
    const bool reaches_further = impact.kz_type == KillZone::kKnife && OwnerHas(impact, Ability::kKnifeBonus);
    return impact.ammo->kz_maxradius + (reaches_further ? kKnifeBonus : 0);
}

bool IsShieldedByVehicle(const DCB& person) {
    const DCB* seat = person.controlled;
    if (!seat || person.ride_state == SeatKind::kOnFoot) return false;
    if (person.ride_state == SeatKind::kGunner) return seat->parent && dcb_IsVehicle(*seat->parent);
    return !seat->def || dcb_IsVehicle(*seat);
}

// Walls count at their full thickness: made thinner by the clearance, an ordinary one would be gone.
bool IsUncovered(LineEnd victim, FixVec3 centre, int32_t clearance) {
    const Segment way = Segment::Between(centre, victim.point);
    return los_TerrainClear(victim, {centre}, -clearance) &&
           los_TraceObject(victim, {way.At(std::min(clearance, way.length))}, 0, false);
}

class Zone {
public:
    // The record is read as it goes: an object that is freed meanwhile is taken out of it.
    Zone(const ImpactRecord& impact, int32_t radius)
        : impact_(impact), ammo_(*impact.ammo), radius_(radius), killer_(rounds_KillerBehind(impact.owner)) {}

    void Apply() {
        if (!ammo_.flags.Has(AmmoFlag::kNoOItems)) ForEach(PoolId::kPeople, 2 * radius_, &Zone::ReachPerson);
        if (Is(KillZone::kKnife) || Is(KillZone::kMedic) || ammo_GetDamage(ammo_) == 0) return;
        if (!ammo_.flags.Has(AmmoFlag::kNoMItems)) ForEach(PoolId::kVehicles, radius_, &Zone::ReachMover);
        if (!ammo_.flags.Has(AmmoFlag::kNoDItems)) ForEach(PoolId::kStatics, radius_, &Zone::ReachStatic);
    }

private:
    bool Is(KillZone type) const { return impact_.kz_type == type; }
    FixVec3 Centre() const { return impact_.loc.pos; }
    FixVec3 OffsetOf(const DCB& object) const { return object.loc.pos - Centre(); }
    int32_t GapTo(const DCB& object) const { return std::max(math_Length(OffsetOf(object)) - object.bound_radius, 0); }

    void ForEach(PoolId pool, int32_t reach, void (Zone::*visit)(DCB&)) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.flags.Has(DcbFlag::kHidden) || !object.def) continue;
            if (math_WithinSphere(OffsetOf(object), object.bound_radius + reach)) (this->*visit)(object);
        }
    }

    bool IsInSlice(const DCB& object) const {
        if (Is(KillZone::kKnife)) {
            // Over a network he may have stood in front a moment ago.
            if (NetGame.networked && math_Length(OffsetOf(object)) <= ammo_.kz_minradius) return true;
        } else if (ammo_.kz_half_angle == 0) {
            return true;
        }
        return math_AngleBetween(math_Bearing(OffsetOf(object)), impact_.loc.yaw) <= ammo_.kz_half_angle;
    }

    void Strike(DCB& victim, int32_t distance) {
        victim.attacker_id = impact_.attacker_id;
        if (Is(KillZone::kKnife)) {
            rounds_KzKnife(victim, impact_);
        } else if (Is(KillZone::kMedic)) {
            rounds_KzMedic(victim, impact_);
        } else {
            rounds_KzBlast(victim, impact_, distance, radius_);
        }
        if (victim.def && !victim.killer) victim.killer = killer_;
    }

    // People

    bool IsAimedAt(const DCB& person) const {
        const DCB* owner = impact_.owner;
        if (!IsInSlice(person)) return false;
        if (!owner || !(Is(KillZone::kKnife) || Is(KillZone::kSlash))) return true;
        if (&person == owner) return false;
        return Is(KillZone::kKnife) || !owner->placement_rec || owner->placement_rec->lock_target == &person;
    }

    // In the air he falls out of it instead.
    bool BlowsUpUnder(const DCB& person) const {
        const DCB* vehicle = person.controlled;
        return vehicle && vehicle == impact_.owner && !vehicle->flags.Has(DcbFlag::kAirborne);
    }

    bool IsExposed(DCB& person) const {
        if (!Is(KillZone::kMedic) && &person != killer_ && rounds_IsFriendlyHit(person, killer_)) return false;
        if (ammo_.kz_damage == 0 || Is(KillZone::kRadiusBlast) || BlowsUpUnder(person)) return true;
        if (!Is(KillZone::kKnife) && IsShieldedByVehicle(person)) return false;

        // What he sits in counts as cover like anything else.
        DCB* seat = std::exchange(person.controlled, nullptr);
        const int32_t clearance = Is(KillZone::kKnife) ? kKnifeClearance : kBlastClearance;
        const bool in_sight = IsUncovered({person.loc.pos, &person}, Centre(), clearance);
        person.controlled = seat;
        return in_sight;
    }

    void ThrowAbout(DCB& person) const {
        soldier_HitKnockback(ammo_.secondary_anim, person, Knockback{ammo_.kz_physics}, Centre(), impact_.owner);
        sfx_Play3DFull(&person, ammo_.kz_sound, person.loc.pos);
        if (ammo_.secondary_effect == 0) return;
        ptl_DetachFromObject(person);
        person.effect = ptl_SpawnEffectAt(person.loc.pos, ammo_.secondary_effect, &person);
    }

    void ReachPerson(DCB& person) {
        const bool shielded = person.no_damage != 0;
        if (!shielded) {
            if (!IsAimedAt(person)) return;
            if (!Is(KillZone::kMedic)) soldier_HitReaction(person, &ammo_, impact_.owner);
            if (GapTo(person) > radius_ || !IsExposed(person)) return;
            ThrowAbout(person);
        }
        person.attacker_id = impact_.attacker_id;
        if (!Is(KillZone::kMedic) && ammo_GetDamage(ammo_) == 0) return;

        if (person.flags.Has(DcbFlag::kPlayer) && !person.flags.Has(DcbFlag::kDead) && !Is(KillZone::kMedic)) {
            if (!shielded) player_TellHurt(person, impact_.owner, Centre());
            server_ScorePlayerEvent(impact_.owner, person);
        }
        if (!shielded) Strike(person, GapTo(person));
    }

    // Things

    bool IsSpared(const DCB& thing) const {
        const bool is_own_objective = NetGame.networked && impact_.owner && impact_.owner->team == thing.team &&
                                      thing.def->attrib.Has(ItemAttrib::kSearchAndDestroy);
        return is_own_objective || !IsInSlice(thing) || rounds_IsFriendlyHit(thing, killer_);
    }

    void ReachMover(DCB& mover) {
        if (mover.flags.Has(DcbFlag::kIndestructible) || mover.bound_radius == 0 || IsSpared(mover)) return;
        const FixVec3 up = {0, 0, kBlastClearance};
        if (!IsUncovered({mover.loc.pos + up, &mover}, Centre() + up, kBlastClearance)) return;

        // A tree falls away from where it was last.
        if (mover.hit_points > 0 && aifn_NameOf(mover.ai_fn) == "tree") mover.prev_loc.pos = Centre();
        Strike(mover, GapTo(mover));
    }

    void ReachStatic(DCB& thing) {
        if (!thing.graphic || IsSpared(thing)) return;
        if (const int32_t gap = hull_GapTo(thing, Centre()); gap <= radius_) Strike(thing, gap);
    }

    const ImpactRecord& impact_;
    const AMMODEF& ammo_;
    const int32_t radius_;
    DCB* const killer_;
};

}  // namespace

void rounds_AddImpact(FixVec3 position, const AMMODEF& ammo, DCB* owner, int16_t attacker_id, float radius) {
    if (NetGame.IsClient()) return;
    if (ImpactRecord* impact = rounds_NewImpact())
        *impact = {{position}, ammo.kz_type, &ammo, owner, nullptr, attacker_id, radius};
}

void rounds_AddImpactAt(const Placement& loc, const AMMODEF& ammo, DCB* owner, DCB* target, int16_t attacker_id) {
    if (ImpactRecord* impact = rounds_NewImpact()) *impact = {loc, ammo.kz_type, &ammo, owner, target, attacker_id};
}

void rounds_AddImpactAtNode(DCB& object, const AMMODEF& ammo, const GpmModel* model, std::string_view point_name,
                            int16_t attacker_id) {
    const FixMatrix to_world = dcb_BuildMatrix(object);
    bool has_point = false;
    for (int number = 1; const GpmUserpoint* point = dcb_Userpoint(model, number); ++number) {
        if (!str_EqualNoCase(point->name, point_name)) continue;
        rounds_AddImpact(math_TransformPoint(to_world, point->position), ammo, &object, attacker_id,
                         kRadiusAtUserpoint);
        has_point = true;
    }
    if (has_point) return;
    const float radius =
        object.def && object.def->kz != 0 ? object.def->kz : math_FixToFloat(object.bound_radius & -kFixOne);
    rounds_AddImpact(object.loc.pos, ammo, &object, attacker_id, radius);
}

ImpactRecord* rounds_NewImpact() {
    if (g_impact_count == g_impacts.size()) return nullptr;
    return &(g_impacts[g_impact_count++] = {});
}

std::span<ImpactRecord> rounds_PendingImpacts() { return std::span(g_impacts).first(g_impact_count); }

void rounds_ClearImpacts() { g_impact_count = 0; }

// What they set off meanwhile is dropped with them, on purpose: a hut that a blast brings down does not blow up its
// neighbours. Charges wait for their next thought, so as to be added in time.
void rounds_ProcessImpacts() {
    for (const ImpactRecord& impact : rounds_PendingImpacts()) {
        if (const int32_t radius = impact.ammo ? RadiusOf(impact) : 0; radius > 0) Zone(impact, radius).Apply();
    }
    rounds_ClearImpacts();
}

int32_t ammo_GetDamage(const AMMODEF& ammo) { return NetGame.IsClient() ? 0 : ammo.kz_damage; }

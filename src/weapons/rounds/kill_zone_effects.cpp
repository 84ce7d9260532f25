// weapons/rounds/kill_zone_effects.cpp
#include "weapons/rounds/kill_zone_effects.h"

#include "code/ammo/ammo_effects.h"
#include "code/items/itemdef.h"
#include "code/objects/hit_points.h"
#include "code/objects/reactions.h"
#include "core/random.h"
#include "netgame/net_game.h"
#include "server/players/medics.h"
#include "server/rules/scoring.h"
#include "server/settings.h"
#include "weapons/collision/posed_hull.h"
#include "weapons/player/hurt.h"

namespace {

constexpr int kLongestChainOfKillers = 2;
constexpr uint32_t kDetachablePart = 0x2;  // in a hull part's `file_word`
constexpr int16_t kImmune = -1;            // as an armour class

// Where the death poses take him to have been hit.
constexpr int kBlastedPart = 1, kStabbedPart = 2;

// Between these distances one in four is thrown head over heels.
constexpr int32_t kThrownFrom = 4 * kFixOne, kThrownTo = 8 * kFixOne;
constexpr int32_t kThrownChance = 0x4000;

// 0 = from the front, 2 = from behind.
int QuadrantOf(const DCB& victim, FixVec3 source) {
    return static_cast<uint32_t>(victim.loc.yaw - math_Bearing(source - victim.loc.pos) + kQuarterTurn / 2) >> 30;
}

bool IsBlastProof(const DCB& victim, const ImpactRecord& impact) {
    const ItemDefS& item = *victim.def;
    if (victim.flags.HasAny({DcbFlag::kDead, DcbFlag::kIndestructible}) || item.armor_blasts == kImmune) return true;
    if (NetGame.IsClient()) return true;
    const bool is_goal = item.attrib.Has(ItemAttrib::kSearchAndDestroy);
    if (NetGame.networked && item.type == ItemType::kBuilding && !is_goal && !ServerSettings.destroybuild) return true;
    return is_goal && impact.owner && impact.owner->team == victim.team;
}

int32_t BlastDamage(DCB& victim, const ImpactRecord& impact, int32_t distance, int32_t radius) {
    const AMMODEF& ammo = *impact.ammo;
    if (victim.def->armor_blasts > ammo.penetration_kz || victim.no_damage != 0) return 0;

    int32_t damage = ammo_GetDamage(ammo);
    if (distance > ammo.kz_minradius && impact.kz_type != KillZone::kRadiusBlast)
        damage =
            math_MulFixRound(damage, kFixOne - math_DivFix(distance - ammo.kz_minradius, radius - ammo.kz_minradius));
    damage = rounds_ReduceByRiders(victim, damage);
    return victim.def->attrib.Has(ItemAttrib::kNoDie) ? std::min(damage, victim.hit_points - 1) : damage;
}

// The victim has hit points. The kill is scored before he is told, which may be the end of him.
void Wound(DCB& victim, const ImpactRecord& impact, int32_t damage, ThinkEvent event) {
    if (damage > 0 && dcb_IsPerson(victim)) server_ConfirmHit(impact.owner, victim);
    victim.killer = rounds_KillerBehind(impact.owner);
    victim.kill_ammo = const_cast<AMMODEF*>(impact.ammo);
    victim.hit_points = static_cast<int16_t>(std::max<int32_t>(victim.hit_points - damage, INT16_MIN));
    if (victim.hit_points < 1)
        server_ScoreTeamEvent(victim, event == ThinkEvent::kKnife ? impact.owner : victim.killer);
    if (victim.ai_fn) victim.ai_fn(victim, event, {});
}

void Blast(DCB& victim, const ImpactRecord& impact, int32_t damage) {
    Wound(victim, impact, std::min<int32_t>(damage, victim.hit_points), ThinkEvent::kBlast);
}

void TearOffParts(DCB& victim, FixVec3 centre, int32_t radius) {
    const std::span<const GpmCObject> parts = hull_ModelOf(victim)->collision.objects;
    for (int index = 0; index < std::ssize(parts); ++index) {
        if (!(parts[index].file_word & kDetachablePart)) continue;
        const PosedHull hull(victim);  // anew for each: the sound poses it too
        if (index >= hull.PartCount()) return;
        const FixVec3 middle = FixBox{parts[index].box.min, parts[index].box.max}.Centre();
        const FixVec3 place = math_TransformPoint(hull.Matrix(index), middle);
        if (!math_WithinBox(place - centre, radius)) continue;
        dcb_PartHitSound(index, victim, place);
        victim.hit_parts |= PartBit(index);
    }
}

DeathKind KindOfDeath(const DCB& soldier, const ImpactRecord& impact) {
    const int32_t distance = math_Distance(soldier.loc.pos, impact.loc.pos);
    const bool thrown = distance >= kThrownFrom && distance < kThrownTo && math_Rand16C() < kThrownChance;
    if (impact.kz_type == KillZone::kSlash) return DeathKind::kSecondPlain;
    return thrown ? DeathKind::kFirstPlain : DeathKind::kByDirection;
}

void BlastSoldier(PersonDcb& soldier, const ImpactRecord& impact, int32_t damage) {
    const FixVec3 centre = impact.loc.pos;
    const int32_t pose = dcb_DeathPoseId(kBlastedPart, QuadrantOf(soldier, centre), KindOfDeath(soldier, impact));
    if (damage > 0 && soldier.hit_points > 0) {
        soldier.death_action = pose;
        Blast(soldier, impact, damage);
        // Told of the blast already, he feels its wound as a second hit, on purpose.
        if (soldier.flags.Has(DcbFlag::kPlayer)) player_TellHurt(soldier, impact.owner, centre);
    }
    ammo_PlayImpact(ImpactTag::kFlesh, *impact.ammo,
                    {.pos = centre, .play = ImpactPlay::kSound, .surface_obj = &soldier});
}

}  // namespace

void rounds_KzBlast(DCB& victim, const ImpactRecord& impact, int32_t distance, int32_t radius) {
    if (IsBlastProof(victim, impact) || distance > radius || !victim.graphic) return;
    const int32_t damage = BlastDamage(victim, impact, distance, radius);
    if (PersonDcb* soldier = AsPerson(&victim); soldier && dcb_IsPerson(victim))
        return BlastSoldier(*soldier, impact, damage);

    TearOffParts(victim, impact.loc.pos, radius);
    if (victim.hit_points > 0) Blast(victim, impact, damage);
}

void rounds_KzKnife(DCB& victim, const ImpactRecord& impact) {
    PersonDcb* soldier = AsPerson(&victim);
    if (!soldier || !dcb_IsPerson(victim) || &victim == impact.owner || victim.hit_points < 1) return;
    if (victim.flags.HasAny({DcbFlag::kDead, DcbFlag::kIndestructible})) return;

    soldier->death_action = dcb_DeathPoseId(kStabbedPart, QuadrantOf(victim, impact.loc.pos), DeathKind::kByPart);
    victim.flags2.Set(DcbFlag2::kKnifed);
    Wound(victim, impact, ammo_GetDamage(*impact.ammo), ThinkEvent::kKnife);
}

void rounds_KzMedic(DCB& patient, const ImpactRecord& impact) {
    DCB* medic = impact.owner;
    const PersonDcb* soldier = AsPerson(&patient);
    if (NetGame.IsClient() || !soldier || !dcb_IsPerson(patient)) return;
    if (!medic || medic == &patient || medic->flags.Has(DcbFlag::kDead)) return;
    if (!NetGame.HasSides() || medic->team != patient.team) return;

    if (patient.flags.Has(DcbFlag::kDead)) {
        server_MedicRevive(patient, medic);
    } else if (patient.hit_points < dcb_GetMaxHitPoints(patient)) {
        server_MedicHeal(*medic, patient);
    }
}

DCB* rounds_KillerBehind(DCB* owner) {
    for (int step = 0; step < kLongestChainOfKillers; ++step) {
        if (!owner || owner->hit_points > 0 || owner->flags.Has(DcbFlag::kPlayer)) break;
        owner = owner->killer;
    }
    return owner;
}

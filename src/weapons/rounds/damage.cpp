// weapons/rounds/damage.cpp
//
// What a round takes from what it hits, and who is spared.
#include "code/items/itemdef.h"
#include "code/seats/seats.h"
#include "code/weapons/placed_charges.h"
#include "mission/events/relations.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/rules/scoring.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "weapons/impacts.h"
#include "weapons/player/hurt.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kMomentumPerHitPoint = 875;  // grains x metres a second
constexpr int32_t kOneShotKillDamage = 2000;
constexpr int32_t kTicksOfDragInBody = 35;
constexpr int32_t kLeastFeltDamage = 6;
constexpr int32_t kFarBack = 1000 * kFixOne;
constexpr int16_t kImmune = -1;                      // as an armour class
constexpr double kVariantFactors[] = {1, 0.9, 1.1};  // against soldiers

struct BodyZone {
    int last_bone;
    double factor;
    bool armoured = false;
    bool head = false;
};

constexpr BodyZone kBodyZones[] = {
    {4, 1.25, true},       // trunk
    {8, 1},                // upper arms and thighs
    {12, 0.75},            // forearms and shins
    {14, 3, false, true},  // neck and head
    {18, 0.5},             // hands and feet
};
constexpr BodyZone kElsewhere = {.factor = 1};

// A person whose item is "Landable" has another skeleton.
constexpr int kOtherHeadBones[] = {2, 3, 6, 7};
constexpr BodyZone kOtherHead = {.factor = 6, .head = true};

const BodyZone& ZoneOf(const DCB& target, const RoundQuery& hit) {
    if (!dcb_IsPerson(target)) return kElsewhere;
    if (target.def->attrib.Has(ItemAttrib::kLandable))
        return std::ranges::count(kOtherHeadBones, hit.hit_subowner) ? kOtherHead : kElsewhere;
    for (const BodyZone& zone : kBodyZones) {
        if (hit.hit_bone <= zone.last_bone) return zone;
    }
    return kElsewhere;
}

bool AnyHitKills() { return NetGame.networked && ServerSettings.oneshotonekill; }

// Which of the ammunition's three kinds the shooter has chosen.
size_t VariantOf(const RoundSlot& round) {
    const SrvPlayer* player = round.holder ? server_FindPlayerByObject(*round.holder) : nullptr;
    const size_t variant = player ? player->ammo_variant[static_cast<uint8_t>(round.ammo_type)] : 0;
    return variant < std::size(kVariantFactors) ? variant : 0;
}

int32_t AfterArmourClass(DCB& target, const AMMODEF& ammo, int32_t damage) {
    const ItemDefS& item = *target.def;
    if (target.flags.Has(DcbFlag::kIndestructible) || target.no_damage != 0) return 0;
    if (item.armor_rounds == kImmune || ammo.penetration_impact < item.armor_rounds) return 0;
    const int32_t most = target.hit_points - (item.attrib.Has(ItemAttrib::kNoDie) ? 1 : 0);
    return std::max(std::min(rounds_ReduceByRiders(target, damage), most), 0);
}

void Blame(DCB& target, const RoundSlot& round) {
    target.killer = round.holder;
    target.kill_ammo = &ammo_GetDef(round.ammo_type);
}

void Tell(DCB& target, ThinkEvent event, const ObjectHit& hit) {
    if (target.ai_fn) target.ai_fn(target, event, hit);
}

void Kill(DCB& target, const ObjectHit& hit, RoundSlot& round) {
    if (!target.flags.Has(DcbFlag::kDead)) server_ScoreTeamEvent(target, round.holder);
    if (NetGame.IsClient() || !target.flags.Has(DcbFlag::kPlayer)) return;
    if (++round.hits > 1) target.flags2.Set(DcbFlag2::kSharedKill);
    target.attacker_id = round.attacker_id;
    Blame(target, round);
    Tell(target, ThinkEvent::kDestroyed, hit);
}

// A player keeps the mark until his next thought, as several rounds may have part in his death.
void MarkHeadShot(DCB& target, bool head) {
    if (head || !target.flags.Has(DcbFlag::kPlayer)) target.flags2.SetIf(head, DcbFlag2::kHeadShot);
}

void Hurt(DCB& target, int32_t damage, const RoundQuery& path, RoundSlot& round) {
    // One that bounces off counts too, on purpose: missions take it for an attack, and whoever fired last answers for
    // its end.
    if (round.holder && !NetGame.IsClient()) event_NoteDamaging(*round.holder, target);
    if (damage > 0 && dcb_IsPerson(target)) server_ConfirmHit(round.holder, target);
    const ObjectHit hit = {&round, path.hit_subowner, damage};

    const auto left = static_cast<int16_t>(target.hit_points - damage);
    if (target.hit_points > 0 && left <= 0) Kill(target, hit, round);
    if (!target.def) return;  // it has removed itself
    target.hit_points = std::min(target.hit_points, left);

    if (dcb_IsVehicle(target) || !target.def->attrib.Has(ItemAttrib::kEWeap)) Blame(target, round);
    Tell(target, ThinkEvent::kRoundHit, hit);
    // The mark points back along its path, to a place that he can't run past while he sees it.
    if (target.flags.Has(DcbFlag::kPlayer) && !target.flags.Has(DcbFlag::kDead) && damage >= kLeastFeltDamage)
        player_TellHurt(target, &round, path.At(-kFarBack));
}

}  // namespace

bool rounds_ComputeDamage(DCB& target, const RoundQuery& hit, RoundSlot& round) {
    if (!target.def) return false;
    const AMMODEF& ammo = rounds_AmmoOf(round);
    const int32_t damage = AfterArmourClass(target, ammo, rounds_HitDamage(round, hit, ammo, target));
    if (!rounds_IsFriendlyHit(target, round.holder)) {
        if (!NetGame.IsClient()) MarkHeadShot(target, !AnyHitKills() && ZoneOf(target, hit).head);
        Hurt(target, damage, hit, round);
    }
    return rounds_EnergyToPass(hit.hit_material) == 0;
}

int32_t rounds_HitDamage(RoundSlot& round, const RoundQuery& hit, const AMMODEF& ammo, DCB& target) {
    if (NetGame.IsClient()) return 0;
    if (AnyHitKills()) return kOneShotKillDamage;

    const BodyZone& zone = ZoneOf(target, hit);
    const size_t variant = VariantOf(round);
    const bool meets_vest = zone.armoured && target.flags2.Has(DcbFlag2::kBodyArmour);
    if (meets_vest) rounds_Penetrate(round, ammo.armor_density[variant]);

    const int64_t momentum = int64_t{ammo.weight_in_grains} * rounds_MetresASecond(math_Length(round.vel));
    int32_t damage = math_Trunc(static_cast<double>(momentum / kMomentumPerHitPoint) * zone.factor);
    if (dcb_IsPerson(target)) {
        damage = math_Trunc(damage * kVariantFactors[variant]);
        if (meets_vest) rounds_Penetrate(round, ammo.armor_density[variant]);  // on its way out
        rounds_ApplyDrag(kTicksOfDragInBody, round, true);
    }
    damage = std::max(damage, ammo.min_damage);
    return ammo.max_damage > 0 ? std::min(damage, ammo.max_damage) : damage;
}

bool rounds_IsFriendlyHit(const DCB& target, const DCB* shooter) {
    if (!shooter || shooter->team != target.team) return false;
    if (placement_Has(*shooter, PlacementFlag::kHostileToAll) || placement_Has(target, PlacementFlag::kHostileToAll) ||
        objwpn_IsPlacedCharge(target))
        return false;
    return !shooter->flags.Has(DcbFlag::kPlayer) || GameRecord.attributes.Has(GameAttribute::kNoFriendlyFire);
}

int32_t rounds_ReduceByRiders(DCB& vehicle, int32_t damage) {
    if (!dcb_IsVehicle(vehicle) || damage <= 0) return damage;
    const int riders = seat_CountRiders(vehicle);
    if (riders < 2) return damage;
    const float share = std::min(static_cast<float>(riders) * vehicle.def->damage_share, vehicle.def->max_damage_share);
    return damage - static_cast<int32_t>(std::lround(static_cast<float>(damage) * share));
}

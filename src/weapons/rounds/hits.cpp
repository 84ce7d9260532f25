// weapons/rounds/hits.cpp
//
// What is seen and heard when a round meets something, and whether it flies on.
#include "audio/positional.h"
#include "code/avatars/charattr.h"
#include "code/items/itemdef.h"
#include "code/objects/reactions.h"
#include "code/weapons/weapondef.h"
#include "effects/effect_instance.h"
#include "hud/markers.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "terrain/ground/scorches.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/impacts.h"
#include "weapons/local_player.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kSplashLead = 0x6000;
constexpr int kWaterSpeedShift = 3;
constexpr int kLastArmouredBone = 4;
constexpr uint8_t kRockedUnitTypes[] = {1, 2, 5, 6, 8, 12};

// The kinds of hud_AddHitDirection.
constexpr int32_t kShotAt = 1, kSnipedAt = 3;
constexpr int32_t kPrimaryCategory = 3;

bool IsArmed(const RoundSlot& round) { return rounds_Age(round) >= rounds_AmmoOf(round).arm_age; }

bool Explodes(const RoundSlot& round) { return rounds_AmmoOf(round).kz_type != KillZone::kNone && IsArmed(round); }

// Whose effects it plays when it is a dud; null when it is armed or names none.
const AMMODEF* DudAmmo(const RoundSlot& round) {
    const AMMODEF& ammo = rounds_AmmoOf(round);
    const int index = IsArmed(round) || ammo.unarmed_ammo.empty() ? 0 : ammo_FindByName(ammo.unarmed_ammo.view());
    return index != 0 ? &ammo_GetDef(index) : nullptr;
}

const AMMODEF& ShownAmmo(const RoundSlot& round) {
    const AMMODEF* dud = DudAmmo(round);
    return dud ? *dud : rounds_AmmoOf(round);
}

void Explode(const RoundSlot& round, FixVec3 point, DCB* target) {
    Placement centre = round.loc;
    centre.pos = point;
    rounds_AddImpactAt(centre, rounds_AmmoOf(round), round.holder, target, round.attacker_id);
}

// The player's own squad does not bleed until it is serious. All players share a group, his enemies too.
bool ShowsBlood(const DCB& person) {
    const DCB* own = LocalPlayer.dcb;
    const bool of_his_squad =
        own && own->mission_group == person.mission_group && own->team == person.team && NetGame.HasSides();
    return !of_his_squad || !person.def || person.hit_points < person.def->hit_points / 2;
}

void ShowWound(const AMMODEF& ammo, const DCB& person, ImpactDesc impact) {
    if (GameRecord.no_blood) impact.play.Clear(ImpactPlay::kEffect);
    if (!player_IsLocal(person)) {
        if (ShowsBlood(person)) ammo_PlayImpact(ImpactTag::kFlesh, ammo, impact);
        return;
    }
    const DCB* shooter = impact.source->holder;
    if (shooter && shooter->team == person.team && NetGame.HasSides()) impact.play = {};
    ammo_PlayImpact(ImpactTag::kPlayer, ammo, impact);
}

// A gun on a vehicle has no hit points of its own.
DCB& TargetBehind(DCB& struck) {
    return dcb_IsEWeapCarrier(struck) && struck.parent && dcb_IsVehicle(*struck.parent) ? *struck.parent : struck;
}

void Shake(DCB& target, const RoundSlot& round, FixVec3 point, const RoundQuery& hit) {
    if (PlacementRec* record = target.placement_rec) {
        record->hit_vel = round.vel;
    }
    if (target.flags.Has(DcbFlag::kHusk)) return;

    if (hit.hit_material == SurfaceKind::kGlass && target.def->type == ItemType::kBuilding) {
        dcb_PartHitSound(hit.hit_subowner, target, point);
        target.hit_parts |= PartBit(hit.hit_subowner);
    }
    if (std::ranges::count(kRockedUnitTypes, target.def->unit_type))
        dcb_ApplyVehicleImpact(point, target, hit.dir, round.mass);
}

void ShowObjectHit(const DCB& target, const RoundSlot& round, FixVec3 point, const RoundQuery& hit) {
    if (target.flags.Has(DcbFlag::kDead) && (dcb_IsPerson(target) || hit.hit_material == SurfaceKind::kFlesh)) return;
    const ImpactDesc impact = {point, -hit.dir, kSeenAndHeard, hit.hit_dcb, &hit, &round};
    ammo_PlayImpact(rounds_TagOf(hit.hit_material), ShownAmmo(round), impact);
    if (player_IsLocal(target)) ammo_PlayImpact(ImpactTag::kPlayer, ShownAmmo(round), impact);
}

bool IsSniper(const DCB& shooter) {
    const WeaponDef* weapon = wpn_GetRecord(shooter.weapon_index);
    return shooter.char_class == kClassSniper && weapon && weapon->category == kPrimaryCategory;
}

}  // namespace

void rounds_HitTerrain(RoundSlot& round, FixVec3 point) {
    if (Explodes(round)) {
        Explode(round, point, nullptr);
    } else if (rounds_AmmoOf(round).kz_type != KillZone::kNone && !DudAmmo(round)) {
        return rounds_Free(round);
    }

    const AMMODEF& shown = ShownAmmo(round);
    const FixVec3 on_ground = {point.x, point.y, polytrn_GetHeightInterp(point.x, point.y)};
    ammo_PlayImpact(rounds_TagOf(polytrn_GetTileAttr(point.x, point.y)), shown,
                    {.pos = on_ground, .play = kSeenAndHeard, .source = &round});
    polytrn_AddScorchByType(point.x, shown.scorch_id, point.y);
    rounds_Free(round);
}

void rounds_HitWater(RoundSlot& round, FixVec3 point, FixVec3 direction) {
    const AMMODEF& ammo = rounds_AmmoOf(round);
    const bool explodes = Explodes(round);
    round.think_timer /= 2;
    if (explodes && rounds_Age(round) > ammo.arm_age) Explode(round, point, nullptr);
    round.vel = math_ShiftRight(round.vel, kWaterSpeedShift);

    FixVec3 splash = point + math_Scale(direction, kSplashLead);
    splash.z = EnvDef.water_level;
    ammo_PlayImpact(ImpactTag::kWater, ammo, {.pos = splash, .play = kSeenAndHeard});
    if (round.ammo_flags.Has(AmmoFlag::kClipWater)) rounds_Free(round);
}

void rounds_HitObject(RoundSlot& round, FixVec3 point, const RoundQuery& hit) {
    const bool explodes = Explodes(round);
    DCB& target = TargetBehind(*hit.hit_dcb);
    if (target.def) {
        ShowObjectHit(target, round, point, hit);
        Shake(target, round, point, hit);
        rounds_LoseEnergy(rounds_EnergyToPass(hit.hit_material), round);
    }
    if (rounds_ComputeDamage(target, hit, round)) {
        if (explodes) Explode(round, point, target.def ? &target : nullptr);
        round.think_timer = 0;
    }
    if (round.think_timer < 1) rounds_Free(round);
}

void rounds_HitPerson(RoundSlot& round, FixVec3 point, const RoundQuery& hit) {
    DCB& person = *hit.hit_dcb;
    const bool was_alive = !person.flags.Has(DcbFlag::kDead);
    const bool explodes = Explodes(round) && rounds_AmmoOf(round).kz_damage != 0;
    const AMMODEF& shown = ShownAmmo(round);
    const ImpactDesc impact = {point, -hit.dir, kSeenAndHeard, &person, &hit, &round};
    if (was_alive && round.holder) round.holder->flags2.Set(DcbFlag2::kHasHitSomeone);

    if (round.think_timer > 0) {
        if (!round.ammo_flags.Has(AmmoFlag::kIgnoreDamage) && rounds_ComputeDamage(person, hit, round))
            round.think_timer = 0;
        if (hit.hit_bone <= kLastArmouredBone && person.flags2.Has(DcbFlag2::kBodyArmour))
            ammo_PlayImpact(ImpactTag::kBodyArmor, shown, impact);
    }
    if (was_alive) ShowWound(shown, person, impact);

    if (explodes) {
        // The rows for people only bleed.
        ammo_PlayImpact(ImpactTag::kObject, shown, {.pos = point, .play = kSeenAndHeard, .source = &round});
        if (!NetGame.IsClient()) Explode(round, point, &person);
        round.think_timer = 0;
    }
    if (round.think_timer < 1) rounds_Free(round);
}

void rounds_NearMiss(RoundSlot& round, const RoundQuery& path) {
    const AMMODEF& ammo = rounds_AmmoOf(round);
    const int32_t along = path.Along(sfx_Listener.pos);
    if (!LocalPlayer.dcb || along < 0 || along >= ammo.passing_range) return;
    if (along < kFixOne && round.holder == path.skip[0]) return;

    ammo_PlayImpact(ImpactTag::kZip, ammo, {.pos = path.At(along), .play = ImpactPlay::kSound});
    round.ammo_flags.Set(AmmoFlag::kInternal);

    const DCB* shooter = round.holder;
    if (!shooter || ammo.flags.Has(AmmoFlag::kSilenced)) return;
    if (shooter->team != LocalPlayer.dcb->team || !NetGame.HasSides())
        hud_AddHitDirection(shooter->loc.pos, shooter, IsSniper(*shooter) ? kSnipedAt : kShotAt);
}

ImpactTag rounds_KnifeTrace(const FireRequest& request, const AMMODEF& ammo) {
    std::optional<RoundQuery> stab =
        rounds_InitQuery(request.loc.pos, math_DirFromAngles(request.loc, ammo.kz_maxradius));
    if (!stab) return ImpactTag::kNone;
    stab->skip[0] = request.shooter;

    ImpactTag tag = ImpactTag::kNone;
    int32_t reach = stab->length + 1;
    const auto strike = [&](std::optional<int32_t> distance, ImpactTag what) {
        if (!distance || *distance >= reach) return;
        reach = *distance;
        tag = what;
    };
    strike(rounds_TerrainCrossing(*stab), rounds_TagOf(polytrn_GetTileAttr(stab->end.x, stab->end.y)));
    strike(rounds_WaterCrossing(*stab), ImpactTag::kWater);

    // People are usually modelled without faces, or with the default surface on them.
    if (rounds_HitTestObjects(CollideSet.people, *stab, FaceSides::kUnlessOneSided).hit ||
        rounds_HitTestDynamic(*stab, 0).hit) {
        const SurfaceKind surface = stab->hit_material == SurfaceKind::kDirt ? SurfaceKind::kFlesh : stab->hit_material;
        strike(stab->hit_distance, rounds_TagOf(surface));
    }
    if (rounds_HitTestWorld(*stab).hit) strike(stab->hit_distance, rounds_TagOf(stab->hit_material));

    if (tag != ImpactTag::kNone) rounds_ShowStrike(ammo, tag, stab->At(reach), stab->dir);
    return tag;
}

void rounds_ShowStrike(const AMMODEF& ammo, ImpactTag tag, FixVec3 point, FixVec3 direction) {
    if (tag == ImpactTag::kWater) point.z = EnvDef.water_level;  // from under it, the sea would cover the splash
    const AmmoEffect& effect = ammo_EffectOf(ammo, tag);
    ptl_SpawnEffectAt(point, effect.particle, nullptr, direction);
    sfx_Play3DFull(nullptr, effect.sound, point);
}

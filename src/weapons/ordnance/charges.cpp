// weapons/ordnance/charges.cpp
//
// Satchels, claymores and vehicle mines once they lie still: the host makes an object of each, which waits.
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/netstream.h"
#include "code/objects/lifetime.h"
#include "code/objects/sensors.h"
#include "code/weapons/placed_charges.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "render/lights/lights.h"
#include "server/objects.h"
#include "terrain/sky/env_def.h"
#include "weapons/ordnance.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds/round_steps.h"

namespace {

constexpr int32_t kWaitForHost = 4 * kTicksPerSecond;  // so long a client's round stands in for the object
constexpr int32_t kDeepWater = 3 * kFixOne;
constexpr size_t kMessageBytes = 32;

uint16_t TypeIdOf(int32_t item) {
    return item > 0 && item < ItemDef.Count() ? static_cast<uint16_t>(ItemDef[item].type_id) : 0;
}

void Announce(const DCB& charge, Audience audience) {
    std::array<uint8_t, kMessageBytes> body = {};
    BoundedWriter out(body);
    const AMMODEF& ammo = rounds_AmmoOf(charge);
    out.U16(TypeIdOf(charge.type_index));
    out.U16(dcb_GetHandle(charge.holder));
    out.U16(TypeIdOf(ammo.friend_tracer_item));
    out.U16(TypeIdOf(ammo.foe_tracer_item));
    out.U16(dcb_GetHandle(&charge));
    out.U16(dcb_GetHandle(charge.parent));
    for (const int32_t coordinate : {charge.loc.pos.x, charge.loc.pos.y, charge.loc.pos.z}) out.I32(coordinate);
    for (const int32_t angle : {charge.loc.yaw, charge.loc.pitch, charge.loc.roll})
        out.I16(static_cast<int16_t>(angle >> 16));
    net_SendMessage(audience, ServerPlacedCharge{{.body = body}});
}

using Sensor = bool (*)(const DCB& charge, int32_t range, int32_t half_angle);

// Never at the moment that it is hit: a kill zone added within another would be dropped.
bool GoesOff(const DCB& charge, ThinkEvent event, Sensor sensor) {
    if (NetGame.IsClient()) return event == ThinkEvent::kDestroyed;
    if (event != ThinkEvent::kThink) return false;
    const AMMODEF& ammo = rounds_AmmoOf(charge);
    return charge.hit_points < 1 || (sensor && sensor(charge, ammo.kz_minradius, ammo.kz_half_angle));
}

void Fire(const DCB& charge, int ammo) {
    rounds_Fire({.loc = charge.loc, .shooter = charge.holder, .ammo = ammo, .attacker_id = charge.attacker_id});
}

void ShowBlast(const DCB& charge, int ammo) {
    ammo_PlayImpact(ImpactTag::kObject, ammo_GetDef(ammo),
                    {.pos = charge.loc.pos, .play = kSeenAndHeard, .source = &charge});
}

void Remove(DCB& charge) {
    charge.holder = nullptr;
    if (NetGame.IsNetworkHost()) server_SendPlayerState(charge, 0);
    dcb_Free(&charge);
}

bool IsDeep(FixVec3 position) { return env_IsUnderWater(position.z + kDeepWater); }

}  // namespace

void ord_PlaceCharge(RoundSlot& round, int most_per_owner) {
    DCB* charge = NetGame.IsClient() ? nullptr : dcb_Clone(round);
    if (!charge) {
        round.ammo_flags.Clear(AmmoFlag::kNoAge);
        round.think_timer = kWaitForHost;
        return;
    }
    objwpn_CopyObject(round, *charge);

    // These end with the round.
    if (charge->effect == round.effect) charge->effect = nullptr;
    if (charge->light == round.light) charge->light = kNoLight;

    Announce(*charge, kToOthers);
    if (charge->holder) server_FindNearestOfKind(*charge->holder, charge->def->type_id, most_per_owner);
}

void ord_TellOfCharges(const SrvPlayer& newcomer) {
    for (const VehicleDcb& object : dcb_Vehicles()) {
        if (objwpn_IsPlacedCharge(object)) Announce(object, ToPlayer(newcomer));
    }
}

void ord_AiSatchel(DCB& charge, ThinkEvent event, const ObjectHit&) {
    if (!GoesOff(charge, event, nullptr)) return;
    Fire(charge, SpecialAmmo.satchel_boom);
    if (IsDeep(charge.loc.pos)) {
        ord_ShowBlastInWater(ammo_GetDef(SpecialAmmo.satchel_boom), charge.loc.pos);
    } else {
        ShowBlast(charge, SpecialAmmo.satchel_boom);
    }
    Remove(charge);
}

void ord_AiClaymore(DCB& charge, ThinkEvent event, const ObjectHit&) {
    if (!GoesOff(charge, event, dcb_SensorConeHasEnemy)) return;
    Fire(charge, SpecialAmmo.claymore_shrapnel);
    Fire(charge, SpecialAmmo.claymore_kill_zone);
    ShowBlast(charge, SpecialAmmo.claymore_kill_zone);
    Remove(charge);
}

void ord_AiVehicleMine(DCB& charge, ThinkEvent event, const ObjectHit&) {
    if (!GoesOff(charge, event, dcb_SensorConeHasVehicle)) return;
    Fire(charge, SpecialAmmo.vehicle_mine_kill_zone);
    ShowBlast(charge, SpecialAmmo.vehicle_mine_kill_zone);
    Remove(charge);
}

void ord_ShowBlastInWater(const AMMODEF& ammo, FixVec3 position) {
    const ImpactTag seen_from_above = IsDeep(position) ? ImpactTag::kUnderwaterSurface : ImpactTag::kUnderwaterShallow;
    ammo_PlayImpact(seen_from_above, ammo,
                    {.pos = {position.x, position.y, EnvDef.water_level}, .play = kSeenAndHeard});
    if (IsDeep(position)) ammo_PlayImpact(ImpactTag::kUnderwaterDeep, ammo, {.pos = position, .play = kSeenAndHeard});
}

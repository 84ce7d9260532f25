// code/classes/powerup.cpp
//
// Power-ups in the world (code/powerup.h). Their definitions are read in code/classes/powerup_file.cpp.
#include "code/powerup.h"

#include <utility>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "characters/world_update.h"
#include "code/ammo/ammo_class.h"
#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/def_line.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "code/objects/reactions.h"
#include "code/weapons/inventory.h"
#include "code/weapons/mounted_weapon.h"
#include "effects/effect_instance.h"
#include "effects/object_effects.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "server/players/player_life.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int32_t kNotWaiting = -1;  // as `pu_countdown`
constexpr int32_t kForEver = -1;     // as `pu_respawns`
constexpr int32_t kPlenty = INT16_MAX;
constexpr int kFirstDeclaredClass = 11;
constexpr int32_t kRefusalPause = 186;

void BeginAnew(DCB& powerup, const PowerupDef* def) {
    powerup.pu_countdown = kNotWaiting;
    powerup.pu_respawns = def && def->max_respawns > 0 ? def->max_respawns - 1 : kForEver;
}

// False, and the object is freed, without a definition.
bool Bind(DCB& powerup) {
    PowerupDef* def = powerup.def ? powerup_FindDef(powerup.def->powerup_def) : nullptr;
    if (!def) {
        dcb_Free(&powerup);
        return false;
    }
    powerup.move_fn = powerup_Tick;
    powerup.pu_def = def;
    powerup.pu_pickup = def->pickup;
    powerup.pu_respawn = def->respawn;
    powerup.pu_fx = static_cast<uint16_t>(powerup.def->effects.fx.effect);
    powerup.pu_fx_point = static_cast<uint8_t>(dcb_FirstEffectPoint(powerup));
    return true;
}

void ShowIdleEffect(DCB& powerup) {
    if (powerup.pu_fx == 0 || powerup.effect) return;
    powerup.effect =
        dcb_SpawnEffectAtPoint(powerup, powerup.pu_fx, dcb_Userpoint(powerup.graphic, powerup.pu_fx_point));
}

void Vanish(DCB& powerup) {
    powerup.graphic = nullptr;
    ptl_InstanceFree(std::exchange(powerup.effect, nullptr));
    obj_FreeLights(powerup);
}

// Each of these is false when he has no use for it.

bool GiveWeapon(DCB& powerup, DCB& taker) {
    const int32_t weapon = powerup.pu_def->weapon;
    if (weapon <= 0) return true;
    if (inv_HasStartRounds(weapon, taker)) return false;
    powerup.weapon_index = static_cast<uint8_t>(weapon);
    if (player_IsLocal(taker) && LocalPlayer.slots) inv_GiveWeapon(powerup, *LocalPlayer.slots, taker);
    if (NetGame.is_host) server_SendPickup(powerup, taker);
    return true;
}

bool Rearm(const PowerupDef& def, DCB& taker) {
    if (!def.all_ammo) return true;
    if (inv_HasStartRounds(kEveryWeapon, taker)) return false;
    player_Rearm(taker);
    return true;
}

bool Heals(const PowerupDef& def) { return def.hit_points > 0 || def.hit_points == kPowerupFills; }

bool RefusesHealing(const PowerupDef& def, const DCB& taker) {
    if (!Heals(def) || taker.hit_points < dcb_GetMaxHitPoints(taker)) return false;
    if (player_IsLocal(taker) && sfx_MarkRecent(sfx_RefusalSound(), kRefusalPause)) sfx_PlayUI(sfx_RefusalSound());
    return true;
}

bool Heal(const PowerupDef& def, DCB& taker) {
    if (!Heals(def) || NetGame.IsClient()) return true;  // the host tells each what he has left
    if (RefusesHealing(def, taker)) return false;
    // Added points may lift him above his maximum, on purpose.
    const int64_t healed =
        def.hit_points == kPowerupFills ? dcb_GetMaxHitPoints(taker) : int64_t{taker.hit_points} + def.hit_points;
    taker.hit_points = static_cast<int16_t>(std::min<int64_t>(healed, INT16_MAX));
    return true;
}

void FillPouches(const PowerupDef& def, DCB& taker) {
    const auto add = [&](int32_t amount, int ammo_class) {
        if (amount != 0) inv_AddAmmo(amount == kPowerupFills ? kPlenty : amount, taker, ammo_class);
    };
    if (taker.ammo_class1 >= 0) {
        if (def.mana == kPowerupFills) taker.ammo_class1 = 0;
        add(def.mana, kManaClass);
    }
    // The classes that are always there are left out, on purpose.
    for (int ammo_class = kFirstDeclaredClass; ammo_class <= ammo_ClassCount(); ++ammo_class)
        add(def.ammo[ammo_class], ammo_class);
}

void Play(const ItemAction& action, const DCB& actor) {
    action_PlaySound(action, actor, actor.loc.pos);
    ptl_SpawnEffectAt(actor.loc.pos, action.particle);
}

}  // namespace

void powerup_InitClass(ItemDefS& item) {
    item.type = ItemType::kObject;
    item.attrib.Set({ItemAttrib::kMovecb, ItemAttrib::kPowerup});
    item.armor_rounds = item.armor_blasts = -1;
    item.hit_points = item.mana = 0;
    item.move_fn = powerup_Tick;
    item.ai.init = powerup_InitDcb;
}

void powerup_Respawn(DCB& powerup) {
    if (!Bind(powerup)) return;
    BeginAnew(powerup, powerup.pu_def);
    ShowIdleEffect(powerup);
}

void powerup_ResetAll() {
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (!object.def || !object.def->attrib.Has(ItemAttrib::kPowerup)) continue;
            powerup_Respawn(object);
            if (object.def && object.def->ai.init) object.def->ai.init(object);
        }
    }
}

void powerup_Await(DCB& powerup, int32_t ticks) {
    powerup.pu_countdown = ticks;
    Vanish(powerup);
}

void powerup_Touch(DCB& powerup, DCB& taker) {
    if (taker.flags.Has(DcbFlag::kDead)) return;
    if (!NetGame.IsClient()) return powerup_Take(powerup, taker);
    if (powerup.pu_def && powerup.pu_countdown <= 0) RefusesHealing(*powerup.pu_def, taker);
}

void powerup_Take(DCB& powerup, DCB& taker) {
    if (NetGame.IsClient()) powerup.pu_countdown = kNotWaiting;  // it is back on the host, if not yet here
    if (const ItemAction* action = powerup.pu_pickup) action->routine(*action, {.powerup = &powerup}, &taker);
}

void powerup_pickup(const ItemAction& action, ActionSubject subject, DCB* actor) {
    if (!actor || !subject.powerup || !subject.powerup->pu_def || subject.powerup->pu_countdown > 0) return;
    DCB& powerup = *subject.powerup;
    const PowerupDef& def = *powerup.pu_def;
    // When a later one of these refuses, he keeps what the earlier ones gave, on purpose.
    if (!GiveWeapon(powerup, *actor) || !Rearm(def, *actor) || !Heal(def, *actor)) return;
    net_SendMessage(kToOthers, ServerPowerupTaken{.powerup = dcb_GetHandle(&powerup), .taker = dcb_GetHandle(actor)});
    FillPouches(def, *actor);
    action_ShowText(action, *actor);
    Play(action, *actor);

    // A guest may have counted fewer returns than the host, who has the last word.
    if (def.respawn_time <= 0 || powerup.pu_respawns == 0)
        return NetGame.is_host ? server_RemoveObject(&powerup) : dcb_Free(&powerup);
    powerup_Await(powerup,
                  static_cast<int32_t>(std::min<int64_t>(int64_t{def.respawn_time} * kDefTicksPerSecond, INT32_MAX)));
}

void powerup_respawn(const ItemAction& action, ActionSubject subject, DCB* actor) {
    DCB* powerup = subject.powerup;
    if (!powerup || !powerup->def) return;
    powerup->graphic = powerup->def->graphic;
    Play(action, actor ? *actor : *powerup);
    obj_CreateModelLights(*powerup);
}

void powerup_InitDcb(DCB& powerup) {
    if (!powerup.def) return;
    const PowerupDef* def = powerup_FindDef(powerup.def->powerup_def);
    if (def) powerup.weapon_index = def->weapon > 0 ? static_cast<uint8_t>(def->weapon) : kNoWeapon;
    powerup.move_fn = powerup_Tick;
    powerup.ai_fn = aifn_Park;
    BeginAnew(powerup, def);
}

// Nothing announces a return, so every machine counts for itself.
void powerup_Tick(DCB& powerup) {
    if (powerup.pu_respawns == 0 || powerup.pu_countdown <= 0) return;
    powerup.pu_countdown -= dcb_PoolIndexOf(&powerup, PoolId::kStatics) >= 0 ? kStaticTurns : 1;
    if (powerup.pu_countdown > 0) return;
    powerup.pu_countdown = kNotWaiting;
    if (powerup.pu_respawns > 0) --powerup.pu_respawns;
    if (const ItemAction* action = powerup.pu_respawn) action->routine(*action, {.powerup = &powerup}, &powerup);
    ShowIdleEffect(powerup);
}

void powerup_Restore(DCB& powerup, SavedObject&, SavePhase phase) {
    if (phase != SavePhase::kAfterReading || !Bind(powerup)) return;
    powerup.pu_countdown > 0 ? Vanish(powerup) : ShowIdleEffect(powerup);
}

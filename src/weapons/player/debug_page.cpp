// weapons/player/debug_page.cpp
#include "weapons/player/debug_page.h"

#include "code/ammo/ammo_counts.h"
#include "code/weapons/weapondef.h"
#include "mission/debug_page.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

std::string_view NameOf(const WeaponDef* weapon) {
    return weapon && !weapon->name.empty() ? weapon->name.view() : "Unknown";
}

int Number(WeaponState state) { return static_cast<int>(state); }

}  // namespace

void weapon_DebugDump() {
    DCB* soldier = LocalPlayer.dcb;
    if (!soldier || !soldier->cur_slot) return;
    const InvSlot& slot = *soldier->cur_slot;
    const WeaponDef* weapon = wpn_GetRecord(soldier->weapon_index);

    DebugText text;
    text.Line("Weapon(id %d): %s", {soldier->weapon_index, NameOf(weapon)});
    text.Line("PlayerData   : %s", {NameOf(slot.weapon)});
    text.Line("UserWeapHold   : %s", {soldier->prev_slot ? NameOf(soldier->prev_slot->weapon) : "NULL"});
    if (const SrvPlayer* player = NetGame.is_host ? server_FindPlayerByObject(*soldier) : nullptr) {
        text.Line("ServerPlayer   : %s", {player->name.view()});
        text.Line("Shots Fired  : %d", {player->shot_count});
    }

    const int32_t rounds = weapon ? inv_GetAmmoCount(*soldier, weapon->ammo_class) : kUnlimitedAmmo;
    const int32_t cost = weapon ? weapon->rounds_per_unit : 0;
    text.Line("Ammo Remaining : %d", {rounds});
    text.Line("Ammo cost : %d", {cost});
    text.Line("Shots Remaining : %d", {rounds != kUnlimitedAmmo && cost != 0 ? rounds / cost : rounds});
    text.Line("Last,Current,Next Action : %d,%d,%d ",
              {Number(slot.action_effect_state), Number(slot.state), Number(slot.request)});
    text.Line("mglooptime : %d ", {slot.fire_loop_ticks});
    text.Line("active rounds : %d ", {rounds_CountActive()});
}

// weapons/player/debug_page.cpp
#include "weapons/player/debug_page.h"

#include "code/ammo/ammo_counts.h"
#include "code/weapons/weapondef.h"
#include "core/text/text.h"
#include "mission/debug_page.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

constexpr Argb kWhite = 0xFFFFFFFF;
constexpr int kLeft = 10, kLineHeight = 20;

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

    int y = 0;
    const auto line = [&](std::string_view format, std::initializer_list<TextArgument> values) {
        debug_DrawText(kWhite, kLeft, y += kLineHeight, text_Format(format, values));
    };
    line("Weapon(id %d): %s", {soldier->weapon_index, NameOf(weapon)});
    line("PlayerData   : %s", {NameOf(slot.weapon)});
    line("UserWeapHold   : %s", {soldier->prev_slot ? NameOf(soldier->prev_slot->weapon) : "NULL"});
    if (const SrvPlayer* player = NetGame.is_host ? server_FindPlayerByObject(*soldier) : nullptr) {
        line("ServerPlayer   : %s", {player->name.view()});
        line("Shots Fired  : %d", {player->shot_count});
    }

    const int32_t rounds = weapon ? inv_GetAmmoCount(*soldier, weapon->ammo_class) : kUnlimitedAmmo;
    const int32_t cost = weapon ? weapon->rounds_per_unit : 0;
    line("Ammo Remaining : %d", {rounds});
    line("Ammo cost : %d", {cost});
    line("Shots Remaining : %d", {rounds != kUnlimitedAmmo && cost != 0 ? rounds / cost : rounds});
    line("Last,Current,Next Action : %d,%d,%d ",
         {Number(slot.action_effect_state), Number(slot.state), Number(slot.request)});
    line("mglooptime : %d ", {slot.fire_loop_ticks});
    line("active rounds : %d ", {rounds_CountActive()});
}

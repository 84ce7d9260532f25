// netgame/client_requests.cpp
#include "netgame/client_requests.h"

#include "code/dcb_pool.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapondef.h"
#include "netgame/check_values.h"
#include "netgame/client.h"
#include "netgame/fired_rounds.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "netgame/weapon_messages.h"
#include "server/targets.h"
#include "session/game_record.h"
#include "session/session_info.h"
#include "weapons/local_player.h"

// Turns what the player does into messages for the host and, for shots and reloads, also acts on
// this machine. Objects go as handles from dcb_GetHandle, and indexes are narrowed to the width of
// their field, so callers must pass values that fit. client_SendFire splits by role: a client
// fires through client_FireForHost, any other machine hands the shot to server_ClientFiredRound.
// Entering the game is a fixed sequence, in which the local state and player entry are set before
// the first message leaves.
void client_SendEnterGame() {
    ClientSession.state = PlayerState::kPlaying;
    ClientPlayerEntry& entry = client_PlayerList[NetGame.local_player_no];
    entry.soldier = LocalPlayer.dcb;
    entry.team = LocalPlayer.dcb ? LocalPlayer.dcb->team : kNoTeam;
    net_SendToHost(ClientEnterGame{.name = AsFixedText{GameRecord.player_name}, .version = kGameProtocolVersion});
    if (!NetGame.IsClient()) return;
    net_SendToHost(net_CheckValues(SessionInfo.mission_file));
    // By now the state is kPlaying and the player's own entry is filled, so whatever runs from
    // here finds both set.
    client_TakeEarlyMessages();
    net_SendToHost(ClientRequestGameSummary{});
}

void client_SendRecruit(uint8_t player_no) {
    net_SendToHost(ClientRecruit{.player_no = player_no, .leader = NetGame.local_player_no});
}

void client_SendOrder(std::string_view text, const OrderRecipients& to) {
    net_SendToHost(ClientIssueOrder{.text = AsFixedText{text}, .kind = to.kind, .members = to.members});
}

void client_SendCreateWaypoint(uint8_t to, const DCB& waypoint) {
    net_SendToHost(ClientCreateWaypoint{.to = to,
                                        .waypoint = {.handle = dcb_GetHandle(&waypoint),
                                                     .x = waypoint.loc.pos.x,
                                                     .y = waypoint.loc.pos.y,
                                                     .name = AsFixedText{waypoint.name}}});
}

void client_SendRemoveWaypoint(const DCB& waypoint) {
    net_SendToHost(ClientRemoveWaypoint{.waypoint = dcb_GetHandle(&waypoint)});
}

void client_SendDropWeapon(const DCB& soldier, int weapon_index, FixVec3 pos) {
    const WeaponDef* weapon = wpn_GetRecord(weapon_index);
    // An index without a record sends nothing, since the item type comes from the record.
    if (!weapon) return;
    net_SendToHost(ClientDropWeapon{.soldier = dcb_GetHandle(&soldier),
                                    .item_type = static_cast<uint16_t>(weapon->pickup_type_id),
                                    .weapon_index = static_cast<uint8_t>(weapon_index),
                                    .pos = pos,
                                    .yaw = soldier.loc.yaw,
                                    .pitch = soldier.loc.pitch,
                                    .indoors = soldier.flags.Has(DcbFlag::kIndoors)});
}

void msg_SendObjectRequest(const DCB& object, int part) {
    net_SendToHost(ClientRequestPart{.object = dcb_GetHandle(&object), .part = static_cast<uint8_t>(part)});
}

void client_SendFire(const Shot& shot) {
    NetGame.IsClient() ? client_FireForHost(shot) : server_ClientFiredRound(shot);
}

void client_FireForHost(const Shot& shot) {
    // The round must be fired before it is described: net_DescribeShot takes its id and angles
    // from the slot returned here.
    const RoundSlot* round = net_FireShot(shot, static_cast<int16_t>(net_GetLocalConnectionId()));
    // Shots of others that are fired here, or that have no shooter, are not reported.
    if (shot.shooter && player_IsLocal(*shot.shooter))
        net_SendToHost(ClientFireRound{.round = net_DescribeShot(shot, round)});
}

void client_SendLoadout(int slot_number, int team, int char_class, const LoadoutText& loadout) {
    if (!NetGame.networked) return;
    size_t used = loadout.chars.size();
    while (used > 0 && loadout.chars[used - 1] == '\0') --used;
    // Keeps up to two of the zeros behind the last used character. With 5 characters used, 7 are
    // sent; an empty loadout sends 2 zeros; a full buffer goes as it is, because the minimum stops
    // at its size.
    const std::span<const char> text = std::span(loadout.chars).first(std::min(used + 2, loadout.chars.size()));
    net_SendToHost(ClientSetLoadout{.team = static_cast<int8_t>(team),
                                    .char_class = static_cast<uint8_t>(char_class),
                                    .slot_number = static_cast<int16_t>(slot_number),
                                    .loadout = AsBytes({text.data(), text.size()})});
}

// A client fills its own clip too, without waiting for the host.
void client_SendReload(DCB& holder, int slot_number) {
    // When this machine is no client, repacking the clips below is the whole reload.
    if (NetGame.IsClient()) {
        net_SendToHost(
            ClientReload{.holder = dcb_GetHandle(&holder), .slot_number = static_cast<int16_t>(slot_number)});
    }
    inv_RepackClips(slot_number, holder);
}

// server/requests.cpp
//
// What the host does about the players' messages. The sender is always the connection, never a field of the body, and
// an object that a body names must be the sender's own.
#include <algorithm>
#include <utility>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/state_messages.h"
#include "code/seats/seats.h"
#include "code/vehicle_spawn_list.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/switches.h"
#include "netgame/check_values.h"
#include "netgame/messages/joining.h"
#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/receivers.h"
#include "platform/time.h"
#include "server/administration/bans.h"
#include "server/administration/host_commands.h"
#include "server/administration/votes.h"
#include "server/host.h"
#include "server/joining/loading.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/players/chat.h"
#include "server/players/dropped_weapons.h"
#include "server/players/medics.h"
#include "server/players/player_entries.h"
#include "server/players/player_life.h"
#include "server/players/respawning.h"
#include "server/players/spawn_points.h"
#include "server/players/squads.h"
#include "server/players/teams.h"
#include "server/settings.h"
#include "server/targets.h"
#include "server/vehicles/rearming.h"
#include "server/vehicles/vehicle_delivery.h"
#include "server/world_state.h"
#include "session/game_text.h"
#include "session/score/game_summary.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/collide.h"

namespace {

constexpr int32_t kDropReach = 3 * kFixOne;
constexpr int32_t kSeatReach = 8 * kFixOne;

// What he may cost the others: a share of the host's time and of its line, by the millisecond. The busiest fight takes
// a tenth of it. What goes beyond is dropped.
constexpr uint32_t kWorkInAMs = 8, kSentInAMs = 8;
constexpr int32_t kMostWorkAhead = 10'000, kMostSentAhead = 48'000;

constexpr int32_t kToldToOne = 64, kToldToAll = 64 * kToldToOne, kLine = 64 * 128;

// The dearer a request, the sooner it has to wait: who has talked too much still moves, shoots and boards. None costs
// more than half of what he may be ahead, or a leader could not give orders to a large squad.
bool Pays(SrvPlayer& player, int32_t work, int32_t sent) {
    const auto spend = [now = pl_Ticks()](Allowance& allowance, int32_t cost, int32_t most_ahead, uint32_t in_a_ms) {
        cost = std::min(cost, most_ahead / 2);
        return allowance.Spend(cost, most_ahead - cost, now * in_a_ms);
    };
    return player.IsLocal() || (spend(player.work, work, kMostWorkAhead, kWorkInAMs) &&
                                spend(player.sent, sent, kMostSentAhead, kSentInAMs));
}

bool IsHisSoldier(const SrvPlayer& player, uint16_t handle) { return dcb_FromHandle(handle) == player.soldier; }
bool IsAlive(const SrvPlayer& player) { return !player.soldier->flags.Has(DcbFlag::kDead); }

// Loading a mission

void OnRequestSessionInfo(SrvPlayer& player, const ClientRequestSessionInfo&) { server_SendSessionInfo(player); }
void OnRequestSessionSetup(SrvPlayer& player, const ClientRequestSessionSetup&) { server_SendSessionSetup(player); }
void OnRequestMission(SrvPlayer& player, const ClientRequestMission&) { server_SendMission(player); }
void OnRequestWorld(SrvPlayer& player, const ClientRequestWorld&) { server_SendWorld(player); }

// Once in a mission, for the host reads the mission's file to know its own. Without its world he means the last one,
// which ended while he still loaded it.
void OnCheckValues(SrvPlayer& player, const ClientCheckValues& values) {
    if (player.IsLocal() || !player.has_world || std::exchange(player.is_checked, true)) return;
    const WrongData wrong = net_CompareData(values, net_CheckValues(GameRecord.mission_file));
    const bool may_stay = sys_StartSwitches.no_punt;
    auto& counts = may_stay ? Server.wrong_data_let_in : Server.wrong_data_punted;
    for (size_t kind = 0; kind < wrong.size(); ++kind) counts[kind] += wrong[kind];
    if (std::ranges::count(wrong, true) > 0 && !may_stay)
        server_Punt(player, NetReason::kOtherFiles, "", "other game files");
}

// The session

// Only the host's own player has the host's rights.
void OnConsoleCommand(SrvPlayer& player, const ClientConsoleCommand& command) {
    if (player.IsLocal() && server_RunCommand(command.line)) return;
    net_SendMessage(ToPlayer(player), ServerConsoleAnswer{.text = command.line});
}

void OnEnterGame(SrvPlayer& player, const ClientEnterGame&) {
    if (player.IsInGame()) return;
    // He has loaded another mission than this: the word of its start reached him at a bad moment.
    if (!player.IsLocal() && !player.has_world) return net_SendMessage(ToPlayer(player), ServerMissionStart{});
    player.state = PlayerState::kPlaying;
    player.has_entered = true;
    player.choosing = NetGame.networked && ServerSettings.choosespawnonbegin != 0 && !player.spectating;
    server_LetFallenLie(player);
    if (DCB* soldier = player.LiveSoldier()) {
        soldier->flags.SetIf(player.spectating || player.choosing, DcbFlag::kHidden);
        server_HurryState(*soldier);
    }
    collide_GatherObjects();
    collide_GatherPairs();
    player.IsLocal() ? spectate_Switch(player.spectating) : server_SendWelcome(player);
    server_ExplainTeam(player);
}

void OnStartMission(SrvPlayer& player, const ClientStartMission&) {
    if (player.IsLocal()) net_SendMessage(ToPlayer(player), ServerMissionStart{});
}

void OnRequestGameSummary(SrvPlayer& player, const ClientRequestGameSummary&) {
    stats_GameSummary();
    std::array<uint8_t, kTarnMaxMessage> buffer;
    BoundedWriter out(buffer);
    if (stats_PackGameSummary(GameSummary, out))
        net_SendMessage(ToPlayer(player), ServerGameSummary{{.body = out.Written()}});
}

// Talking

void OnChat(SrvPlayer& player, const ClientChat& chat) { server_RelayChat(player, chat.channel, chat.text); }
void OnRadioSpot(SrvPlayer& player, const ClientRadioSpot& radio) { server_RelayVoice(player, radio.entry, false); }
void OnRadioMacro(SrvPlayer& player, const ClientRadioMacro& emote) { server_RelayVoice(player, emote.entry, true); }

void OnVoteKick(SrvPlayer& player, const ClientVoteKick& vote) { server_VoteKick(player, vote.player_no); }

// His soldier

void OnObjectState(SrvPlayer& player, const ClientObjectState& state) {
    objsync_ServerUnpackObject(&player.soldier, state.body);
}

void OnRespawn(SrvPlayer& player, const ClientRespawn& request) { server_AskForRespawn(player, request.point); }

void OnSpectatorRespawn(SrvPlayer& player, const ClientSpectatorRespawn&) { server_AskToWatch(player); }

void OnSetViewMode(SrvPlayer& player, const ClientSetViewMode& request) {
    using enum Posture;
    const bool known = request.posture == kCrouch || request.posture == kProne || request.posture == kStand;
    if (known && IsAlive(player)) server_SetPosture(player, request.posture);
}

// Weapons

void OnFireRound(SrvPlayer& player, const ClientFireRound& shot) { server_TakeRemoteShot(player, shot.round); }

// What he asks for in the middle of a fight holds from his next life on.
void OnSetLoadout(SrvPlayer& player, const ClientSetLoadout& request) {
    LoadoutText loadout = {};
    const size_t size = std::min(request.loadout.size(), loadout.chars.size() - 2);
    std::copy_n(request.loadout.begin(), size, loadout.chars.begin());
    const auto char_class = static_cast<int>(request.char_class);
    if (char_class >= kClassMedic && char_class <= kClassEngineer && (GameRecord.class_mask >> char_class & 1))
        player.sides[game_SideOfTeam(player.team)].char_class = request.char_class;
    player.loadout = server_AllowedLoadout(player, loadout);

    const DCB* soldier = player.LiveSoldier();
    const bool fights = player.IsInGame() && !player.choosing;
    const bool at_armoury = soldier && soldier->flags.Has(DcbFlag::kInArmoury) && gameTick >= player.armoury_opens;
    if (!soldier) return;
    if (fights && !at_armoury) return server_SendInventory(player, false);  // he has put down what he had
    server_RefreshLoadout(player);
    if (fights && NetGame.networked)
        player.armoury_opens = gameTick + std::max(ServerSettings.armory_reuse_time, 0) * kTicksPerSecond;
}

void OnUseVehicleWeapon(SrvPlayer& player, const ClientUseVehicleWeapon& request) {
    VehicleDcb* gun = AsVehicle(objwpn_MannedGun(*player.soldier));
    if (!gun || !gun->gun_role.Has(GunRole::kServesGunner) || !gun->parent || !objwpn_IsMountedGun(*gun->parent))
        return;
    gun->gun_mode.SetIf(request.vehicles_weapon != 0, GunMode::kUseParentWeapon);

    InvSlot* slot = objwpn_GetMountedSlot(*gun);
    if (!slot) return;
    slot->holder = player.soldier;
    player.soldier->cur_slot = slot;
    player.soldier->weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(slot->weapon));
    if (player.IsLocal()) return client_TakeUpSlot(*slot);
    server_TellGunRounds(*gun);
}

void OnDropWeapon(SrvPlayer& player, const ClientDropWeapon& drop) {
    const WeaponDef* weapon = wpn_GetRecord(drop.weapon_index);
    if (!weapon || !IsHisSoldier(player, drop.soldier) || !IsAlive(player) || player.soldier->controlled) return;
    if (math_WithinBox(drop.pos - player.soldier->loc.pos, kDropReach)) server_DropWeapon(player, *weapon, drop.pos);
}

void OnReload(SrvPlayer& player, const ClientReload& request) {
    DCB* holder = dcb_FromHandle(request.holder);
    const bool his = holder && (holder == player.soldier || holder == objwpn_MannedGun(*player.soldier));
    if (his) server_TakeReload(player, *holder, request.slot_number);
}

// Squads

void OnRequestFireteamInfo(SrvPlayer& player, const ClientRequestFireteamInfo&) { server_SendPlayerList(player); }

void OnRecruit(SrvPlayer& player, const ClientRecruit& request) {
    if (request.leader == player.number) server_Recruit(player, request.player_no);
}

void OnJoinFireteam(SrvPlayer& player, const ClientJoinFireteam& request) {
    server_JoinSquad(player, request.player_no);
}

void OnSetFireteams(SrvPlayer& player, const ClientSetFireteams& request) {
    if (Pays(player, 0, request.members.count * kToldToAll))
        server_SetFireTeam(player, request.fire_team, request.members.Items());
}

void OnIssueOrder(SrvPlayer& player, const ClientIssueOrder& order) {
    server_RelayOrder(player, order.text, order.kind, order.members.Items());
}

void OnGoCode(SrvPlayer& player, const ClientGoCode& go) {
    if (go.player_no == player.number) server_RelayGoCode(player, go.code);
}

// One who joins his squad is sent all that he has.
void OnCreateWaypoint(SrvPlayer& player, const ClientCreateWaypoint& created) {
    if (created.to != kWholeSquad || Pays(player, 0, kToldToAll))
        server_RelayWaypoint(player, created.to, created.waypoint);
}

void OnRemoveWaypoint(SrvPlayer& player, const ClientRemoveWaypoint& removal) {
    server_RelayWaypointRemoval(player, removal.waypoint);
}

void OnChangeTeam(SrvPlayer& player, const ClientChangeTeam&) { server_ChangeTeam(player); }

void OnCallMedic(SrvPlayer& player, const ClientCallMedic& call) {
    if (IsHisSoldier(player, call.soldier)) server_CallMedic(player);
}

void OnAutoMedic(SrvPlayer& player, const ClientAutoMedic& option) { player.auto_medic = option.calls; }

// Vehicles and other objects

// He changes over within his vehicle, or boards what is near. Either may have moved on since he asked.
bool IsInReach(const DCB& soldier, const SeatRequest& request) {
    DCB* carrier = dcb_FromHandle(request.carrier);
    if (!carrier || !carrier->def) return false;
    return (soldier.controlled && seat_VehicleOf(soldier.controlled) == seat_VehicleOf(carrier)) ||
           math_WithinSphere(seat_MountMatrix(*carrier, request.point) - soldier.loc.pos, kSeatReach);
}

// These two are taken unread, since one that is cut short must not count as ending in zeros.

void OnEnterSeat(SrvPlayer& player, const RawMessage<ClientEnterSeat::kId>& message) {
    const std::optional<SeatRequest> request = seat_ReadRequest(message.body);
    if (!request || !IsHisSoldier(player, request->rider) || !IsInReach(*player.soldier, *request)) return;
    if (!seat_EnterRequest(*request)) return;
    DCB& seat = *player.soldier->controlled;
    player.reloads.erase(objwpn_GetMountedSlot(seat));  // a gun that is left ends its reload at once
    server_TellGunRounds(seat);
}

void OnLeaveSeat(SrvPlayer& player, const RawMessage<ClientLeaveSeat::kId>& message) {
    const std::optional<SeatRequest> request = seat_ReadRequest(message.body);
    if (request && IsHisSoldier(player, request->rider)) seat_Leave(player.soldier->controlled, *player.soldier);
}

void OnRequestVehicleList(SrvPlayer& player, const ClientRequestVehicleList&) {
    const auto byte = [](int32_t count) {
        return static_cast<uint8_t>(std::min<int32_t>(count, ServerVehicleList::kUnlimited));
    };
    ServerVehicleList list = {};
    for (const VehicleSpawnEntry& entry : spawnlist_Entries()) {
        const VehicleCount count = spawn_VehiclesFor(player.team, entry.type_id);
        list.vehicles.Add({static_cast<uint32_t>(entry.type_id), byte(count.left), byte(count.total)});
    }
    net_SendMessage(ToPlayer(player), list);
}

// Where others are he learns from the world's states, and no sooner by asking for them.
bool MayAskFor(SrvPlayer& player, const DCB& object) {
    if (!object.flags.Has(DcbFlag::kPlayer) || &object == player.soldier) return true;
    const uint32_t long_ago = gameTick - kLongestSilence;
    const auto last = player.described_at.try_emplace(dcb_GetHandle(&object), long_ago).first;
    if (gameTick - last->second < kLongestSilence) return false;
    last->second = gameTick;
    return true;
}

void OnRequestObject(SrvPlayer& player, const ClientRequestObject& request) {
    const DCB* object = dcb_FromHandle(request.object);
    if (player.has_world && object && object->type_index != 0 && MayAskFor(player, *object))
        server_SendObject(player, *object);
}

void OnRequestVehicle(SrvPlayer& player, const ClientRequestVehicle& request) {
    const DCB* bay = dcb_FromHandle(request.bay);
    if (!bay || bay != player.soldier->parent || !IsAlive(player)) return;
    const Delivery delivery = server_DeliverVehicle(*bay, request.entry, player.team);
    if (delivery == Delivery::kNoneLeft) server_TellPlayer(player, text_Get("Server", "STRSRV_NOVEHICLE"));
    if (delivery == Delivery::kWayBlocked) server_TellPlayer(player, text_Get("Server", "STRSRV_BAYBLOCKED"));
}

void OnRequestPart(SrvPlayer& player, const ClientRequestPart& request) {
    const DCB* object = dcb_FromHandle(request.object);
    const bool exists = object && object->def && request.part >= 1 && request.part <= object->def->doors.count;
    if (exists) server_SendPartState(*object, request.part, &player);
}

// What each request costs, for everything that it sets going in a full game: the host's time in microseconds, and the
// bytes that it has to send because of it. Some cost more the more of the others they concern, and say so themselves.
struct Request {
    MessageRow<SrvPlayer&> row;
    int32_t work, sent;
};

template <auto kHandler>
constexpr Request For(Needs needs, int32_t work, int32_t sent = 0) {
    return {MessageRow<SrvPlayer&>::For<kHandler>(needs), work, sent};
}

constexpr Request kRequests[] = {
    For<OnConsoleCommand>(Needs::kNothing, 5, 300),
    For<OnRequestSessionInfo>(Needs::kMissionLater, 20),  // these four are counted (server/joining/loading.h)
    For<OnRequestSessionSetup>(Needs::kMissionLater, 20),
    For<OnRequestMission>(Needs::kMissionLater, 100),
    For<OnRequestWorld>(Needs::kMissionLater, 3000),
    For<OnEnterGame>(Needs::kMissionLater, 500, kToldToAll),
    For<OnCheckValues>(Needs::kMissionLater, 5),
    For<OnSetLoadout>(Needs::kMissionLater, 200, 300),
    For<OnStartMission>(Needs::kMission, 5),
    For<OnRequestGameSummary>(Needs::kNothing, 20, 500),
    For<OnChat>(Needs::kCompany, 60, kLine),
    For<OnVoteKick>(Needs::kCompany, 30, kLine),
    For<OnRequestFireteamInfo>(Needs::kCompany, 50, kToldToAll),
    For<OnRecruit>(Needs::kCompany, 50, kToldToAll),
    For<OnJoinFireteam>(Needs::kCompany, 50, kToldToAll),
    For<OnSetFireteams>(Needs::kCompany, 5),
    For<OnIssueOrder>(Needs::kSoldier, 60, kLine),
    For<OnGoCode>(Needs::kSoldier, 30, kLine),
    For<OnCreateWaypoint>(Needs::kSoldier, 40, 8 * kToldToOne),  // he reads a line of it, too
    For<OnRemoveWaypoint>(Needs::kSoldier, 30, kToldToOne),
    For<OnChangeTeam>(Needs::kPresence, 50, kToldToAll),
    For<OnCallMedic>(Needs::kSoldier, 50, kToldToAll),
    For<OnAutoMedic>(Needs::kNothing, 5),
    For<OnRadioSpot>(Needs::kSoldier, 60, kLine),
    For<OnRadioMacro>(Needs::kSoldier, 60, kLine),
    For<OnObjectState>(Needs::kPresence, 5),
    For<OnRespawn>(Needs::kPresence, 20, 300),
    For<OnSpectatorRespawn>(Needs::kPresence, 20),
    For<OnSetViewMode>(Needs::kPresence, 5, kToldToOne),
    For<OnFireRound>(Needs::kSoldier, 20),  // told to all, but never faster than the weapon fires
    For<OnUseVehicleWeapon>(Needs::kSoldier, 5),
    For<OnDropWeapon>(Needs::kSoldier, 50, kToldToAll),
    For<OnReload>(Needs::kSoldier, 5),
    For<OnEnterSeat>(Needs::kSoldier, 20, kToldToOne),
    For<OnLeaveSeat>(Needs::kSoldier, 20, kToldToOne),
    For<OnRequestVehicleList>(Needs::kPresence, 20, 300),
    For<OnRequestObject>(Needs::kMission, 10, 150),
    For<OnRequestPart>(Needs::kMission, 5, kToldToOne),
    For<OnRequestVehicle>(Needs::kSoldier, 100, kToldToAll),
};
static_assert(net_HasOneRowEach(kRequests, [](const Request& request) { return request.row.id; }));

bool Holds(Needs needs, const SrvPlayer& player) {
    if (needs == Needs::kNothing) return true;
    if (needs == Needs::kCompany) return player.IsInGame();
    if (!Server.mission_running) return false;
    const DCB* soldier = player.IsInGame() ? player.LiveSoldier() : nullptr;
    if (needs == Needs::kSoldier) return soldier && !soldier->flags.Has(DcbFlag::kHidden);
    return needs != Needs::kPresence || soldier;
}

constexpr size_t kMostEarlyRequests = 64;

}  // namespace

void server_Receive(TarnNPConnection& from, uint8_t id, ByteSpan body) {
    SrvPlayer* player = server_FindPlayerByConnection(from);
    net_NoteForCrashDump(from, id, body);
    const bool is_own = !player && from.State() == TarnState::kLocal;  // of a host without a player
    if (is_own && id == ClientChat::kId) {
        const auto chat = tarn_ReadFields<ClientChat>(body);
        return server_SpeakToTeam(chat.channel, chat.text);
    }
    const auto request = std::ranges::find(kRequests, id, [](const Request& known) { return known.row.id; });
    if (!player || request == std::end(kRequests)) return;
    const Needs needs = request->row.needs;
    const bool waits = needs == Needs::kMissionLater && (!Server.mission_running || !player->early_requests.empty());
    if (waits && player->early_requests.size() < kMostEarlyRequests) {
        player->early_requests.push_back({id, {body.begin(), body.end()}});
    } else if (!waits && Holds(needs, *player) && Pays(*player, request->work, request->sent)) {
        request->row.handle(*player, body);
    }
}

void server_AnswerEarlyRequests() {
    if (!Server.mission_running) return;
    for (SrvPlayer* player : server_Players()) {
        for (const TarnMessage& request : std::exchange(player->early_requests, {}))
            server_Receive(*player->connection, request.id, request.body);
    }
}

// server/joining/joining.cpp
#include "server/joining/joining.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>

#include "code/avatars/avatars.h"
#include "code/dcb.h"
#include "core/files/expansion.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "mission/loadout.h"
#include "netgame/messages/joining.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "netgame/online/service.h"
#include "netgame/sessions.h"
#include "platform/time.h"
#include "server/administration/bans.h"
#include "server/administration/server_log.h"
#include "server/host.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/players/player_entries.h"
#include "server/players/respawning.h"
#include "server/players/squads.h"
#include "server/rules/rotation.h"
#include "server/settings.h"
#include "session/game_text.h"
#include "session/player_name.h"
#include "session/position_history.h"
#include "tarn/tarn_system.h"

namespace {

constexpr uint32_t kMsBetweenQueueNotes = 1000;
constexpr uint32_t kArrivalMs = 16'000;

struct Applicant {
    TarnConnectionRef connection;
    JoinRecord player;
    std::string machine_id;
    bool returns;  // his line had broken, and his place is still his

    uint32_t Ip() const { return connection->Link()->Peer().ip; }
};

struct Arrival {
    uint32_t ip, at;
};

std::deque<Applicant> g_queue;
std::deque<Arrival> g_arrivals;  // of the last seconds
uint32_t g_queue_told_at = 0;
uint32_t g_wanted_at = 0;  // somebody found the game full

// One who is out watches only until the next mission, and his place stays his.
int CountPlayers(bool spectating) {
    return static_cast<int>(std::ranges::count_if(
        server_Players(), [=](const SrvPlayer* player) { return player->OnlyWatches() == spectating; }));
}

// The dedicated server's own place is not for players. Those who watch leave the players' places alone.
int FreePlaces(bool to_watch) {
    const int records = kMaxPlayers - static_cast<int>(server_Players().size());
    const int to_play = NetGame.max_players - !NetGame.has_local_player - CountPlayers(false);
    if (!to_watch) return std::min(to_play, records);
    const int32_t most = ServerSettings.mpnumspectatorsmax;
    const int others = records - std::max(to_play, 0);
    return most < 0 ? others : std::min(most - CountPlayers(true), others);
}

// One address may have more than half of the places while nobody else wants them. One who is alone at his never has too
// many.
bool IsCrowd(ptrdiff_t players, bool watch) {
    return players > std::max(1, (CountPlayers(watch) + std::max(FreePlaces(watch), 0)) / 2);
}

// The last comer of an address that has too many; null when none has. A host who plays sees himself whom he has in his
// game: he may have set its places for friends who live together.
const SrvPlayer* LastOfACrowd(bool watch) {
    if (!NetGame.IsDedicated()) return nullptr;
    std::map<uint32_t, std::vector<const SrvPlayer*>> by_address;
    for (const SrvPlayer* player : server_Players()) {
        if (player->OnlyWatches() == watch) by_address[player->Ip()].push_back(player);
    }
    const auto crowd = std::ranges::find_if(
        by_address, [=](const auto& address) { return IsCrowd(std::ssize(address.second), watch); });
    if (crowd == by_address.end()) return nullptr;
    return *std::ranges::min_element(crowd->second, {},
                                     [now = pl_Ticks()](const SrvPlayer* player) { return now - player->came_at; });
}

bool DoOthersWait(uint32_t ip, bool watch) {
    return std::ranges::any_of(
        g_queue, [=](const Applicant& other) { return other.player.spectate == watch && other.Ip() != ip; });
}

// He has no place before the next tick.
void MakeRoom(bool watch) {
    if (Server.locked || g_queue.empty() || FreePlaces(watch) > 0) return;
    const SrvPlayer* last = LastOfACrowd(watch);
    if (!last || !DoOthersWait(last->Ip(), watch)) return;
    server_Punt(*last, NetReason::kPunted,
                text_GetAlt("Server", "STRSRV_CROWD",
                            "Others were waiting, and your address had more than half of the places."),
                "one of too many from his address");
}

// Those of one address who have not come into the game yet never take more than half of the free places, and so many of
// them come in a while. Who returns has left a place free.
bool MayComeIn(const Applicant& applicant) {
    constexpr int kMostArrivals = 16;
    const uint32_t ip = applicant.Ip();
    const bool watches = applicant.player.spectate;
    if (std::ranges::count(g_arrivals, ip, &Arrival::ip) >= kMostArrivals) return false;
    if (applicant.returns) return FreePlaces(watches) > 0;
    if (Server.locked) return false;
    const auto of_his_address = std::ranges::count_if(server_Players(), [=](const SrvPlayer* player) {
        return player->Ip() == ip && player->OnlyWatches() == watches;
    });
    if (IsCrowd(of_his_address + 1, watches) && DoOthersWait(ip, watches)) return false;
    const auto newcomers = std::ranges::count_if(server_Players(), [=](const SrvPlayer* player) {
        return player->Ip() == ip && player->spectating == watches && !player->has_entered;
    });
    return newcomers < FreePlaces(watches);
}

// Those of one address take up to a quarter of the queue.
bool MayWait(uint32_t ip) {
    const auto most = std::max<ptrdiff_t>(ServerSettings.mplineupqueuesize / 4, 4);
    return std::ranges::count(g_queue, ip, &Applicant::Ip) < most;
}

bool Knows(const PlSha256& proof, uint64_t challenge, std::string_view password) {
    return password.empty() || pl_IsSameHash(proof, net_ProvePassword(challenge, password));
}

// The sides whose password he knows, or which have none: 0 none, 3 both, else the only one.
int OpenSides(const JoinRequest& request, uint64_t challenge) {
    return Knows(request.side_password, challenge, ServerSettings.mphostsidepassworda) |
           Knows(request.side_password, challenge, ServerSettings.mphostsidepasswordb) << 1;
}

// See SrvPlayer. Who knows the only password there is belongs to those who have it, unless he asks for the others.
int ClanOf(int open_sides, int wanted_team) {
    if (ServerSettings.mphostsidepassworda == ServerSettings.mphostsidepasswordb) return 0;
    if (open_sides != 3) return open_sides;
    const int protected_side = ServerSettings.mphostsidepassworda.empty() ? 2 : 1;
    return wanted_team == 1 || wanted_team == 2 ? server_SideOfClan(wanted_team) : protected_side;
}

// Those who want to play and those who want to watch wait apart.
ptrdiff_t QueueLength(bool to_watch) {
    return std::ranges::count_if(g_queue,
                                 [=](const Applicant& applicant) { return applicant.player.spectate == to_watch; });
}

// One whose line has broken comes back before the host has given him up.
bool IsMissed(const SrvPlayer& player) {
    constexpr uint32_t kMsUntilMissed = 3000;
    const TarnUdpLink* link = player.connection->Link();
    return link && (!player.connection->IsOpen() || link->SilentMs() >= kMsUntilMissed);
}

// Who plays from that machine, unless any number may.
SrvPlayer* FindMachine(std::string_view machine_id) {
    if (machine_id.empty() || !ServerSettings.mphostpuntplayerswithsamepcids) return nullptr;
    const auto found = std::ranges::find(server_Players(), machine_id, &SrvPlayer::machine_id);
    return found == server_Players().end() ? nullptr : *found;
}

NetReason Judge(const JoinRequest& request, uint64_t challenge, uint32_t ip) {
    if (server_IsBarred(ip, request.machine_id)) return NetReason::kBarred;
    const SrvPlayer* same_machine = FindMachine(request.machine_id);
    if (same_machine && !IsMissed(*same_machine)) return NetReason::kSameMachine;
    if (request.version != kGameProtocolVersion) return NetReason::kOtherVersion;
    if (!str_EqualNoCase(request.expansion, sys_ExpansionFolder) ||
        request.expansion_version != sys_ExpansionFiles().version)
        return NetReason::kOtherExpansion;
    if (!Knows(request.game_password, challenge, ServerSettings.mphostgamepassword)) return NetReason::kPassword;
    if (!request.spectate) {
        if (OpenSides(request, challenge) == 0) return NetReason::kSidePassword;
    } else if (ServerSettings.mpnumspectatorsmax == 0) {
        return NetReason::kNoSpectators;
    } else if (!Knows(request.spectator_password, challenge, ServerSettings.mphostspectatorpassword)) {
        return NetReason::kSpectatorPassword;
    }
    if (same_machine) return NetReason::kNone;
    if (Server.locked) return NetReason::kLocked;
    if (!MayWait(ip)) return NetReason::kFull;
    if (FreePlaces(request.spectate) > 0) return NetReason::kNone;
    if (!request.spectate) g_wanted_at = pl_Ticks();
    if (const SrvPlayer* last = LastOfACrowd(request.spectate); last && last->Ip() != ip) return NetReason::kNone;
    const ptrdiff_t longest = ServerSettings.mplineupqueuesize;
    return ServerSettings.mpuselineupqueue && QueueLength(request.spectate) < longest ? NetReason::kNone
                                                                                      : NetReason::kFull;
}

// What he says of himself goes into lists, logs and other players' screens.
JoinRequest Clean(JoinRequest request) {
    std::string machine_id(request.machine_id.view());
    std::erase_if(machine_id, [](char c) { return !str_IsDigit(c) && str_LowerChar(c) == str_UpperChar(c); });
    request.machine_id = machine_id;
    request.name = name_Clean(request.name);
    return request;
}

bool IsTaken(std::string_view name) {
    return std::ranges::any_of(server_Players(),
                               [=](const SrvPlayer* player) { return name_ReadsLike(player->name, name); });
}

// Players of one name are told apart by a number.
std::string NameInGame(const std::string& name) {
    std::string marked = name;
    for (int number = 2; IsTaken(marked); ++number) marked = text_Format("%s (%d)", {name, number});
    return marked;
}

JoinRecord RecordOf(const JoinRequest& request, uint64_t challenge) {
    const int wanted_team = std::clamp<int>(request.wanted_team, -1, 2);
    JoinRecord record = {.player_name = std::string(request.name.view()),
                         .wanted_team = wanted_team,
                         .clan = ClanOf(OpenSides(request, challenge), wanted_team),
                         .spectate = request.spectate,
                         .auto_medic = request.auto_medic,
                         .online_id = request.online_id};
    for (size_t side = 0; side < record.sides.size(); ++side) {
        const SideChoiceFields& choice = request.sides[side];
        const int wanted_class = std::clamp<int>(choice.char_class, kClassMedic, kClassEngineer);
        const auto char_class = static_cast<uint8_t>(loadout_AllowedClass(wanted_class));
        const ComboObj* combo = combo_Find(choice.avatar);
        if (!combo) combo = combo_FirstForSide(static_cast<Alignment>(side));
        record.sides[side] = {char_class, combo ? combo_CodeOf(*combo) : choice.avatar, choice.voice};
    }
    return record;
}

void LetIn(Applicant& applicant) {
    applicant.player.player_name = NameInGame(applicant.player.player_name);
    SrvPlayer* player = server_PlayerAdd(applicant.player, applicant.connection);
    if (!player) return applicant.connection->Close({.code = static_cast<int32_t>(NetReason::kFull)});
    player->machine_id = applicant.machine_id;
    net_SendMessage(ToPlayer(*player), ServerAdmission{.player_no = player->number});
    server_AnnouncePlayer(*player);
    if (player->online_id != 0) vhu_SendHostUpdate();  // which asks the service whether he has it
    g_arrivals.push_back({applicant.Ip(), pl_Ticks()});
    server_Log(text_Format("%s has come from %s", {player->name.view(), tarn_IpToText(applicant.Ip())}));
}

// Who tries one word after the other has a line a minute.
void NoteWrongPassword(uint32_t ip) {
    constexpr uint32_t kMsBetweenNotes = 60'000;
    static Arrival last = {};
    if (last.ip == ip && pl_Ticks() - last.at < kMsBetweenNotes) return;
    last = {ip, pl_Ticks()};
    server_Log(text_Format("somebody at %s did not know the password", {tarn_IpToText(ip)}));
}

void TellPlaces() {
    const uint32_t now = pl_Ticks();
    if (now - g_queue_told_at < kMsBetweenQueueNotes) return;
    g_queue_told_at = now;
    std::array<uint16_t, 2> places = {};
    for (const Applicant& applicant : g_queue) {
        const bool watches = applicant.player.spectate;
        const PackedMessage note(
            ServerQueuePlace{.place = ++places[watches], .length = static_cast<uint16_t>(QueueLength(watches))});
        applicant.connection->SendMessage(ServerQueuePlace::kId, note.Bytes());
    }
}

}  // namespace

TarnVerdict server_AdmitPlayer(const TarnApplicant& applicant) {
    const JoinRequest request = Clean(tarn_ReadFields<JoinRequest>(applicant.request));
    const uint32_t ip = applicant.connection->Link()->Peer().ip;
    const JoinAnswer answer = {Judge(request, applicant.challenge, ip)};
    if (answer.reason == NetReason::kPassword) NoteWrongPassword(ip);
    const PackedMessage packed(answer);
    const TarnVerdict verdict = {answer.reason == NetReason::kNone, {packed.Bytes().begin(), packed.Bytes().end()}};
    if (verdict.accepted) {
        const SrvPlayer* missed = FindMachine(request.machine_id);
        if (missed) missed->connection->Close({.code = static_cast<int32_t>(NetReason::kSameMachine)});
        g_queue.insert(missed ? g_queue.begin() : g_queue.end(),
                       Applicant{applicant.connection, RecordOf(request, applicant.challenge),
                                 std::string(request.machine_id.view()), missed != nullptr});
        server_TickJoining();
    }
    return verdict;
}

void server_TickJoining() {
    if (!NetGame.IsNetworkHost()) return;
    std::vector<SrvPlayer*> gone;
    std::ranges::copy_if(server_Players(), std::back_inserter(gone),
                         [](const SrvPlayer* player) { return !player->connection->IsOpen(); });
    for (SrvPlayer* player : gone) server_DropPlayer(*player);

    std::erase_if(g_queue, [](const Applicant& applicant) { return !applicant.connection->IsOpen(); });
    std::erase_if(g_arrivals, [now = pl_Ticks()](const Arrival& arrival) { return now - arrival.at >= kArrivalMs; });
    for (auto next = g_queue.begin(); next != g_queue.end();) {
        const bool comes = MayComeIn(*next);
        if (comes) LetIn(*next);
        next = comes ? g_queue.erase(next) : next + 1;
    }
    for (const bool watch : {false, true}) MakeRoom(watch);
    TellPlaces();
}

void server_JudgePlaces() {
    constexpr int32_t kSecondsToLoad = 180, kSecondsToStandStill = 300;
    constexpr uint32_t kWantedMs = 30'000;
    const bool is_full = FreePlaces(false) <= 0;
    const bool wanted =
        is_full && (QueueLength(false) > 0 || (g_wanted_at != 0 && pl_Ticks() - g_wanted_at < kWantedMs));
    for (SrvPlayer* player : server_Players()) {
        if (player->IsLocal()) continue;
        const DCB* soldier = player->IsInGame() ? player->LiveSoldier() : nullptr;
        player->seconds_loading = player->IsInGame() ? 0 : player->seconds_loading + 1;
        // Who lies fallen for the rest of the mission can do nothing.
        const bool may_act = soldier && !player->spectating && !Server.halted &&
                             (!soldier->flags.Has(DcbFlag::kDead) || server_MayComeBack());
        const bool is_still = may_act && soldier->loc == player->stood_at;
        player->seconds_still = is_still ? player->seconds_still + 1 : 0;
        if (soldier) player->stood_at = soldier->loc;
        if (player->seconds_loading > kSecondsToLoad) {
            server_Punt(*player, NetReason::kPunted,
                        text_GetAlt("Server", "STRSRV_SLOWLOAD", "You have taken too long to load the mission."),
                        "too long to load");
        } else if (wanted && player->seconds_still > kSecondsToStandStill) {
            server_Punt(
                *player, NetReason::kPunted,
                text_GetAlt("Server", "STRSRV_IDLE", "Others were waiting for your place, and you did nothing."),
                "did nothing while others waited");
        }
    }
}

void server_CloseQueue() {
    for (const Applicant& applicant : std::exchange(g_queue, {}))
        applicant.connection->Close({.code = static_cast<int32_t>(NetReason::kGameEnded)});
    g_arrivals.clear();
    g_wanted_at = 0;
}

void server_DropPlayer(SrvPlayer& player) {
    server_Log(text_Format("%s has gone", {player.name.view()}));
    server_NoteFallen(player);
    server_LeaveSquads(player);
    if (const DCB* soldier = player.LiveSoldier()) trackrec_WritePrem(*soldier);
    server_RemoveObject(player.LiveSoldier());
    server_AnnounceDeparture(player);
    server_PlayerRemove(player, NetReason::kLeft);
}

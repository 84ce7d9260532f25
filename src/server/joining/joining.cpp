// server/joining/joining.cpp
#include "server/joining/joining.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "code/avatars/avatars.h"
#include "core/files/expansion.h"
#include "core/text/strings.h"
#include "mission/loadout.h"
#include "netgame/messages/joining.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "netgame/sessions.h"
#include "platform/time.h"
#include "server/administration/bans.h"
#include "server/host.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/players/player_entries.h"
#include "server/players/squads.h"
#include "server/settings.h"

namespace {

constexpr uint32_t kMsBetweenQueueNotes = 1000;

struct Applicant {
    TarnConnectionRef connection;
    JoinRecord player;
    std::string machine_id;
};

std::deque<Applicant> g_queue;
uint32_t g_queue_told_at = 0;

// One who is out watches only until the next mission, and his place stays his.
int CountPlayers(bool spectating) {
    return static_cast<int>(std::ranges::count_if(server_Players(), [=](const SrvPlayer* player) {
        return (player->spectating && !player->is_out) == spectating;
    }));
}

// The dedicated server's own place is not for players.
bool HasRoom(bool for_spectator) {
    if (server_Players().size() >= kMaxPlayers) return false;
    if (!for_spectator) return CountPlayers(false) < NetGame.max_players - !NetGame.has_local_player;
    const int32_t most = ServerSettings.mpnumspectatorsmax;
    return most < 0 || CountPlayers(true) < most;
}

bool Knows(const PlSha256& proof, uint64_t challenge, std::string_view password) {
    return password.empty() || pl_IsSameHash(proof, net_ProvePassword(challenge, password));
}

// The sides whose password he knows, or which have none: 0 none, 3 both, else the only one.
int OpenSides(const JoinRequest& request, uint64_t challenge) {
    return Knows(request.side_password, challenge, ServerSettings.mphostsidepassworda) |
           Knows(request.side_password, challenge, ServerSettings.mphostsidepasswordb) << 1;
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
    if (Server.locked) return NetReason::kLocked;
    if (g_queue.empty() && HasRoom(request.spectate)) return NetReason::kNone;
    const auto longest = static_cast<size_t>(std::max(ServerSettings.mplineupqueuesize, 0));
    return ServerSettings.mpuselineupqueue && g_queue.size() < longest ? NetReason::kNone : NetReason::kFull;
}

// Control characters would let him write as somebody else.
std::string CleanName(std::string_view name) {
    std::string clean(name);
    std::erase_if(clean, [](char c) { return static_cast<uint8_t>(c) < ' ' || c == '<' || c == '>'; });
    return clean.empty() ? "Player" : clean;
}

JoinRecord RecordOf(const JoinRequest& request, uint64_t challenge) {
    const int open = OpenSides(request, challenge);
    JoinRecord record = {.player_name = CleanName(request.name),
                         .wanted_team = open == 3 ? std::clamp<int>(request.wanted_team, -1, 2) : open,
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

void LetIn(const Applicant& applicant) {
    SrvPlayer* player = server_PlayerAdd(applicant.player, applicant.connection);
    if (!player) return applicant.connection->Close({.code = static_cast<int32_t>(NetReason::kFull)});
    player->machine_id = applicant.machine_id;
    net_SendMessage(ToPlayer(*player), ServerAdmission{.player_no = player->number});
    server_AnnouncePlayer(*player);
}

void TellPlaces() {
    const uint32_t now = pl_Ticks();
    if (now - g_queue_told_at < kMsBetweenQueueNotes) return;
    g_queue_told_at = now;
    uint16_t place = 0;
    for (const Applicant& applicant : g_queue) {
        const PackedMessage note(ServerQueuePlace{.place = ++place, .length = static_cast<uint16_t>(g_queue.size())});
        applicant.connection->SendMessage(ServerQueuePlace::kId, note.Bytes());
    }
}

}  // namespace

TarnVerdict server_AdmitPlayer(const TarnApplicant& applicant) {
    const auto request = tarn_ReadFields<JoinRequest>(applicant.request);
    const JoinAnswer answer = {Judge(request, applicant.challenge, applicant.connection->Link()->Peer().ip)};
    const PackedMessage packed(answer);
    const TarnVerdict verdict = {answer.reason == NetReason::kNone, {packed.Bytes().begin(), packed.Bytes().end()}};
    if (verdict.accepted) {
        if (const SrvPlayer* missed = FindMachine(request.machine_id))
            missed->connection->Close({.code = static_cast<int32_t>(NetReason::kSameMachine)});
        g_queue.push_back(
            {applicant.connection, RecordOf(request, applicant.challenge), std::string(request.machine_id.view())});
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
    while (!g_queue.empty() && HasRoom(g_queue.front().player.spectate)) {
        LetIn(g_queue.front());
        g_queue.pop_front();
    }
    TellPlaces();
}

void server_CloseQueue() {
    for (const Applicant& applicant : std::exchange(g_queue, {}))
        applicant.connection->Close({.code = static_cast<int32_t>(NetReason::kGameEnded)});
}

void server_DropPlayer(SrvPlayer& player) {
    server_LeaveSquads(player);
    server_RemoveObject(player.LiveSoldier());
    server_AnnounceDeparture(player);
    server_PlayerRemove(player, NetReason::kLeft);
}

// server/administration/votes.cpp
#include "server/administration/votes.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <string>
#include <vector>

#include "core/text/text.h"
#include "netgame/messages/joining.h"
#include "platform/time.h"
#include "server/administration/bans.h"
#include "server/players.h"
#include "server/players/chat.h"
#include "server/settings.h"
#include "session/game_text.h"

namespace {

// By `net_id`: a number may be somebody else's by now.
struct Vote {
    int32_t voter, against;
    uint32_t from;  // an address has one vote, or a single machine could outvote everybody
    uint32_t at;
};

std::vector<Vote> g_votes;

bool IsHere(int32_t net_id) {
    return std::ranges::find(server_Players(), net_id, &SrvPlayer::net_id) != server_Players().end();
}

void ForgetOldVotes(uint32_t now) {
    const auto period = static_cast<uint32_t>(std::clamp(ServerSettings.mpvoting_period, 0, 86400)) * 1000;
    std::erase_if(g_votes, [&](const Vote& vote) { return now - vote.at > period || !IsHere(vote.voter); });
}

int CountVoters() {
    std::set<uint32_t> addresses;
    for (const SrvPlayer* player : server_Players()) {
        if (player->IsInGame() && !player->OnlyWatches()) addresses.insert(player->Ip());
    }
    return static_cast<int>(addresses.size());
}

}  // namespace

void server_VoteKick(SrvPlayer& voter, int player_no) {
    const SrvPlayer* named = server_FindPlayerByNumber(player_no);
    const int voters = CountVoters();
    if (voter.OnlyWatches() || !named || named == &voter) return;
    if (!ServerSettings.mpvoting || named->IsLocal())
        return server_TellPlayer(voter, text_Get("Server", "STRSRV_NOVOTE"));
    if (voters < ServerSettings.mpvoting_min_players) {
        const char* form = text_Get("Server", "STRSRV_FEWVOTERS");
        return server_TellPlayer(voter, text_Format(form, {ServerSettings.mpvoting_min_players}));
    }

    const uint32_t now = pl_Ticks();
    ForgetOldVotes(now);
    std::erase_if(g_votes, [&](const Vote& vote) { return vote.from == voter.Ip(); });
    g_votes.push_back({voter.net_id, named->net_id, voter.Ip(), now});
    const auto votes = std::ranges::count(g_votes, named->net_id, &Vote::against);
    constexpr float kRounding = 0.001f;  // 60 per cent of 25 are a little more than 15 in a float
    const float share = server_Share(ServerSettings.mpvoting_percent) * static_cast<float>(voters);
    const auto needed = static_cast<int>(std::ceil(share - kRounding));
    const std::string news = text_Format(text_Get("Server", "STRSRV_VOTE"),
                                         {voter.name.view(), named->name.view(), static_cast<int>(votes), needed});
    for (const SrvPlayer* player : server_Players()) {
        if (player->IsInGame() && (!voter.muted || player == &voter)) server_TellPlayer(*player, news);
    }
    if (votes < needed) return;
    server_Punt(*named, NetReason::kPunted, text_Get("Server", "STRSRV_VOTEDOUT"), "voted out");
    std::erase_if(g_votes, [&](const Vote& vote) { return vote.against == named->net_id; });
}

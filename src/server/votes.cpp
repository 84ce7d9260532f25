// server/votes.cpp
#include "server/votes.h"

#include <algorithm>
#include <vector>

#include "netgame/messages/joining.h"
#include "platform/time.h"
#include "server/bans.h"
#include "server/players.h"
#include "server/settings.h"

namespace {

// By `net_id`: a number may be somebody else's by now.
struct Vote {
    int32_t voter, against;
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

}  // namespace

void server_VoteKick(const SrvPlayer& voter, int player_no) {
    const SrvPlayer* named = server_FindPlayerByNumber(player_no);
    const auto players = std::ranges::count(server_Players(), false, &SrvPlayer::spectating);
    if (!ServerSettings.mpvoting || players < ServerSettings.mpvoting_min_players || voter.spectating || !named ||
        named == &voter || named->IsLocal())
        return;

    const uint32_t now = pl_Ticks();
    ForgetOldVotes(now);
    std::erase_if(g_votes, [&](const Vote& vote) { return vote.voter == voter.net_id; });
    g_votes.push_back({voter.net_id, named->net_id, now});
    const auto votes = std::ranges::count(g_votes, named->net_id, &Vote::against);
    if (static_cast<float>(votes) < ServerSettings.mpvoting_percent * static_cast<float>(players)) return;
    server_Punt(*named, NetReason::kPunted, "the players have voted", "voted out");
    std::erase_if(g_votes, [&](const Vote& vote) { return vote.against == named->net_id; });
}

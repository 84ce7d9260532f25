// server/rules/score_list.cpp
#include "server/rules/score_list.h"

#include <utility>

#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "session/session.h"

namespace {

constexpr uint32_t kTicksBetweenNews = 2 * kTicksPerSecond;

// Fills one message after the other.
class CellSender {
public:
    explicit CellSender(const Audience& to) : to_(to) {}
    ~CellSender() { Send(); }

    void Add(const SrvPlayer& player, ScoreField field, int32_t value) {
        const ServerScores::Cell cell = {player.number, static_cast<uint8_t>(field), value};
        if (scores_.cells.Add(cell)) return;
        Send();
        scores_.cells.Add(cell);
    }

private:
    void Send() {
        if (scores_.cells.count > 0) net_SendMessage(to_, scores_);
        scores_ = {};
    }

    Audience to_;
    ServerScores scores_ = {};
};

}  // namespace

void server_TickScores() {
    if (!NetGame.IsNetworkHost() || gameTick % kTicksBetweenNews != 0) return;
    CellSender sender(kToPlayers);
    for (SrvPlayer* player : server_Players()) {
        for (const ScoreColumn& column : hud_ScoreTable) {
            const int32_t value = stats_GetFieldValue(player->stats, column.field);
            if (std::exchange(player->told_scores[static_cast<size_t>(column.field)], value) != value)
                sender.Add(*player, column.field, value);
        }
    }
}

void server_SendScores(const SrvPlayer& to) {
    CellSender sender(ToPlayer(to));
    for (const SrvPlayer* player : server_Players()) {
        for (const ScoreColumn& column : hud_ScoreTable) {
            const int32_t value = player->told_scores[static_cast<size_t>(column.field)];
            if (value != 0) sender.Add(*player, column.field, value);
        }
    }
}

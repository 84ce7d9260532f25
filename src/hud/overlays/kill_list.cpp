// hud/overlays/kill_list.cpp
#include "hud/kill_list.h"

#include <algorithm>
#include <span>
#include <tuple>
#include <utility>
#include <vector>

#include "code/dcb.h"
#include "core/text/text.h"
#include "hud/draw.h"
#include "hud/overlays/overlay.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "session/overlays.h"
#include "session/score/score_rules.h"
#include "session/score/score_texts.h"

namespace {

constexpr int32_t kLeft = 40, kTop = 90, kRight = 984;
constexpr int32_t kNameLeft = 72, kColumnsLeft = 270, kColumnsRight = 960;
constexpr int32_t kTitleTop = 114, kRowStep = 22, kGap = 10;
constexpr int kRowsOnPage = 20;

using Player = const ClientPlayerEntry*;

// Who fell for good and looks on still has his side and his score.
bool OnlyWatches(Player player) { return player->spectator && player->team == kNoTeam; }

// Team by team, and the best first: where everybody plays for himself, who is winning. Spectators stand at the end.
std::vector<Player> ListPlayers() {
    std::vector<Player> players;
    for (const ClientPlayerEntry& entry : client_PlayerList) {
        if (entry.in_use) players.push_back(&entry);
    }
    const size_t first = hud_ScoreTable.empty() ? 0 : static_cast<size_t>(hud_ScoreTable[0].field);
    const auto deciding = static_cast<size_t>(score_DecidingField(NetGame.game_type));
    std::ranges::stable_sort(players, std::ranges::less(), [=](Player player) {
        const int32_t place = NetGame.IsTeamGame() ? player->team : -player->ScoreIn(deciding);
        return std::tuple(OnlyWatches(player), place, -player->ScoreIn(first));
    });
    return players;
}

int PagesFor(size_t players) { return std::max(static_cast<int>(players + kRowsOnPage - 1) / kRowsOnPage, 1); }

// The numbers of their fields.
std::vector<int> ShownColumns() {
    std::vector<int> fields;
    for (const ScoreColumn& column : hud_ScoreTable) {
        if (column.shown || OverlayState.advanced_statistics) fields.push_back(static_cast<int>(column.field));
    }
    return fields;
}

Argb ColorOf(Player player) {
    if (player == &client_PlayerList[NetGame.local_player_no]) return kHudWhite;
    if (OnlyWatches(player)) return kHudGrey;
    return hud_TeamColor(NetGame.IsTeamGame() ? player->team : 0);
}

std::string NameOf(Player player) {
    return player->clan_tag.empty() ? std::string(player->name.view())
                                    : text_Format("%s <%s>", {player->name.view(), player->clan_tag.view()});
}

class Columns {
public:
    explicit Columns(std::vector<int> fields)
        : fields_(std::move(fields)),
          width_((kColumnsRight - kColumnsLeft) / std::max(static_cast<int32_t>(fields_.size()), 1)) {}

    // Then the titles stand on two lines by turns.
    bool AreNarrow() const { return width_ < 100; }

    void DrawTitles() const {
        const TitleLength length = OverlayState.advanced_statistics ? TitleLength::kShort : TitleLength::kFull;
        for (int32_t i = 0; i < std::ssize(fields_); ++i) {
            const int32_t y = kTitleTop + (AreNarrow() && i % 2 == 0 ? kRowStep : 0);
            Draw(i, y, kHudYellow, score_ColumnTitle(fields_[i], length));
        }
    }

    void DrawScores(Player player, int32_t y) const {
        for (int32_t i = 0; i < std::ssize(fields_); ++i) {
            const int32_t value = player->ScoreIn(static_cast<size_t>(fields_[i]));
            Draw(i, y, ColorOf(player), score_CellText(fields_[i], value));
        }
    }

private:
    void Draw(int32_t column, int32_t y, Argb color, std::string_view text) const {
        font_DrawCentreScaled(GameFonts.bold, {kColumnsLeft + width_ * column + width_ / 2, y}, color, text);
    }

    std::vector<int> fields_;  // numbers of ScoreField
    int32_t width_;
};

}  // namespace

void client_ToggleKillList() {
    const bool opens = !ClientSession.kill_list_shown;
    input_ClearState();
    ClientSession.kill_list_shown = opens;
    ClientSession.kill_list_page = 0;
}

void hud_CyclePage(int step) {
    const int pages = PagesFor(ListPlayers().size());
    ClientSession.kill_list_page = (std::min(ClientSession.kill_list_page, pages - 1) + step + pages) % pages;
}

void client_KillListDraw() {
    const std::vector<Player> players = ListPlayers();
    const int pages = PagesFor(players.size()), page = std::min(ClientSession.kill_list_page, pages - 1);
    const size_t first = static_cast<size_t>(page) * kRowsOnPage;
    const std::span shown = std::span(players).subspan(first, std::min<size_t>(players.size() - first, kRowsOnPage));
    const Columns columns(ShownColumns());

    int32_t y = kTitleTop + (columns.AreNarrow() ? 2 : 1) * kRowStep + kGap;
    const int32_t rows = static_cast<int32_t>(shown.size()) + (pages > 1 ? 2 : 0);
    hud_DrawOverlayBox({kLeft, kTop, kRight, y + rows * kRowStep + kGap}, hud_OverlayText("STROVER_KILLLIST"));
    columns.DrawTitles();
    for (const Player player : shown) {
        font_DrawLeftScaled(GameFonts.bold, {kNameLeft, y}, ColorOf(player), NameOf(player), kFontNoTags);
        if (!OnlyWatches(player)) columns.DrawScores(player, y);
        y += kRowStep;
    }
    if (pages > 1) {
        font_DrawCentreScaled(GameFonts.bold, {(kLeft + kRight) / 2, y + kRowStep}, kHudWhite,
                              text_Format(text_GetAlt2("Text", "PAGE", "!Page %i of %i"), {page + 1, pages}));
    }
}

// session/score/score_texts.cpp
#include "session/score/score_texts.h"

#include "core/text/text.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "session/score/score_rules.h"

namespace {

constexpr int kFirst = static_cast<int>(ScoreField::kSuicides), kLast = static_cast<int>(ScoreField::kLfpTakeovers);

// The last three columns have the short texts of others.
int ShortTextOf(int field) { return field == 30 ? 33 : field == 31 ? 27 : field == 32 ? 34 : field; }

}  // namespace

std::string score_ColumnTitle(int field, TitleLength length) {
    if (field < kFirst || field > kLast) return text_Format("Unk entry %d", {field});
    const std::string key = length == TitleLength::kFull
                                ? text_Format("STROVER_STATFIELD%02d", {field})
                                : text_Format("STROVER_STATFIELDSMALL%02d", {ShortTextOf(field)});
    return text_GetAlt("Overlays", key, ('!' + key).c_str());
}

std::string score_CellText(int field, int32_t value) {
    if (field < kFirst || field > kLast) return "??";
    const auto what = static_cast<ScoreField>(field);
    if (value == -1 && what != ScoreField::kExperience) return "-";  // players can lose experience
    if (what == ScoreField::kSecondsInZone) return text_Format("%2i:%02i", {value / 60, value % 60});
    return std::to_string(value);
}

std::string score_StandingText(int32_t score) {
    return game_IsKingOfTheHill(NetGame.game_type) ? text_Format("%d:%02d", {score / 60, score % 60})
                                                   : std::to_string(score);
}

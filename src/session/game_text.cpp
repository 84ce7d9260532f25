// session/game_text.cpp
#include "session/game_text.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/text/strings.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "session/game_flags.h"
#include "session/messages.h"

namespace {

constexpr uint32_t kMissionTableOwner = 12288;

struct GameTypeItems {
    GameType type;
    const char* abbreviation;
    const char* long_name;
    const char* loading_text;
};

constexpr GameTypeItems kGameTypeItems[] = {
    {GameType::kDeathmatch, "DM", "STROVER29", "LTGT_DM"},
    {GameType::kTeamDeathmatch, "TDM", "STROVER64", "LTGT_TDM"},
    {GameType::kKingOfTheHill, "KOTH", "STROVER30", "LTGT_KOTH"},
    {GameType::kTeamKingOfTheHill, "TKOTH", "STROVER48", "LTGT_TKOTH"},
    {GameType::kCaptureTheFlag, "CTF", "STROVER31", "LTGT_CTF"},
    {GameType::kSearchAndDestroy, "SD", "STROVER56", "LTGT_SD"},
    {GameType::kAttackAndDefend, "AD", "STROVER57", "LTGT_AD"},
    {GameType::kFlagball, "FB", "STROVER58", "LTGT_FB"},
    {GameType::kDeathmatchVariant, "FM", nullptr, nullptr},
    {GameType::kAdvanceAndSecure, "AAS", "STROVER92", "LTGT_AAS"},
    {GameType::kConquerAndControl, "CAC", "STROVER93", "LTGT_CAC"},
    {GameType::kCoop, "COOP", "STROVER28", "LTGT_COOP"},
    {GameType::kCoopVariant, "COOP", "STROVER28", "LTGT_COOP"},
};

const char* Or(const char* text, const char* fallback) { return text ? text : fallback; }

}  // namespace

const char* text_Get(std::string_view group, std::string_view item) { return text_GetAlt(group, item, ""); }

const char* text_GetAlt(std::string_view group, std::string_view item, const char* fallback) {
    if (game_Flags.Has(GameFlag::kTextMarkers)) return "&";
    return Or(text_Find(GameTexts.main.get(), group, item), fallback);
}

const char* text_GetAlt2(std::string_view group, std::string_view item, const char* fallback) {
    return GameTexts.main ? Or(text_Find(GameTexts.key_help.get(), group, item), fallback) : fallback;
}

std::string text_GetMenu(std::string_view group, std::string_view item) {
    const char* text = text_Find(GameTexts.menu.get(), group, item);
    return text ? text : text_Format("??%s??", {item});
}

const char* text_GetExtra(std::string_view group, std::string_view item) {
    return Or(text_Find(GameTexts.mission.get(), group, item), "");
}

const char* text_GetMission(std::string_view item) {
    return Or(text_FindItem(GameTexts.mission.get(), item), Or(text_FindItem(GameTexts.main.get(), item), ""));
}

void game_LoadMissionStrings(std::string_view mission_file) {
    GameTexts.mission.reset();
    const std::string own = sys_ChangeExt(FileExt("bin"), mission_file);
    GameTexts.mission = text_LoadResource(file_Exists(own) ? own : "medmssn.bin", kMissionTableOwner);
}

const char* game_GameTypeName(GameType type, GameTypeForm form) {
    const auto row = std::ranges::find(kGameTypeItems, type, &GameTypeItems::type);
    if (row == std::end(kGameTypeItems)) return "";
    if (form == GameTypeForm::kAbbreviated) return text_Get("GateTypeAbbrev", row->abbreviation);
    if (!row->long_name) return "";
    return form == GameTypeForm::kLong ? text_Get("Overlays", row->long_name)
                                       : text_Get("LoadingText", row->loading_text);
}

bool game_ShowTriggeredText(std::string_view item) {
    const std::string_view text = text_GetExtra("Triggered Text", item);
    if (text.empty()) return false;
    msg_AddConsoleLine(text);
    if (NetGame.IsNetworkHost()) server_SendHudMessage(0, item);
    return true;
}

bool game_ShowTriggeredText(int32_t id) { return game_ShowTriggeredText(text_Format("ID%03i", {id})); }

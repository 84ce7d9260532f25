// hud/overlays/voice_macros.cpp
#include "hud/voice_macros.h"

#include "audio/sound_banks.h"
#include "audio/sound_profiles.h"
#include "code/avatars/charattr.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/weapons/weapondef.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "hud/instruments/message_lines.h"
#include "hud/map/radar.h"
#include "hud/overlays/overlay.h"
#include "netgame/capture_progress.h"
#include "netgame/net_game.h"
#include "session/messages.h"
#include "weapons/local_player.h"

namespace {

constexpr int kEntries = 10;

// Lines that are shared, some under another number on purpose. Later pairs see what earlier ones have made.
// clang-format off
constexpr std::pair<std::string_view, std::string_view> kSharedLines[] = {
    {"EMO_DB_3", "EMO_BT_1"},          {"EMO_DB_PASS1", "EMO_WL_PASS3"},  {"EMO_DB_PASS2", "EMO_WL_PASS1"},
    {"EMO_TN_1", "EMO_BT_2"},          {"EMO_TN_2", "EMO_BT_1"},          {"EMO_TN_50CAL1", "EMO_TN_COMM1"},
    {"EMO_TN_50CAL2", "EMO_TN_COMM2"}, {"EMO_TN_50CAL3", "EMO_TN_COMM3"}, {"EMO_TN_GUNN1", "EMO_WL_50CAL2"},
    {"EMO_TN_GUNN2", "EMO_ENG2"},      {"EMO_TN_GUNN3", "EMO_WL_50CAL3"}, {"RAD_DB_1", "RAD_WL_1"},
    {"RAD_DB_2", "RAD_WL_2"},          {"RAD_DB_PASS1", "RAD_WL_1"},      {"RAD_DB_PASS2", "RAD_WL_PASS2"},
    {"RAD_TN_2", "RAD_WL_2"},          {"RAD_TN_50CAL1", "RAD_TN_COMM1"}, {"RAD_TN_50CAL2", "RAD_TN_COMM2"},
};

constexpr struct {
    std::string_view keys;  // after "RAD_", each between blanks
    MacroRecord record;
} kRadioActions[] = {
    {" 6 ",                                     {1, {500, 0, 0}}},
    {" MEDIC1 ",                                {2, {500, 0, 0}}},
    {" MEDIC2 ",                                {2, {8000, 0, 0}}},
    {" ENG1 ENG2 ",                             {3, {1500, 0, 0}}},
    {" BT_2 HO_2 ",                             {4, {1000, 0, 0}}},
    {" WL_2 TN_1 TN_COMM2 ",                    {5, {1000, 0, 0}}},
    {" BT_50CAL2 BT_M602 BT_MK192 BT_PASS2 ",   {6, {0, 0, 0}}},
    {" GUNNER1 GUNNER2 ",                       {7, {1000, 30, 3}}},
    {" HO_MG1 TN_GUNN1 TN_GUNN2 WL_30MM1 WL_50CAL1 WL_MK191 BT_MK191 BT_50CAL1 WL_1 BT_1 BT_M601 BT_PASS1 HO_1 HO_PASS1"
     " HO_PASS2 WL_MK192 WL_PASS1 WL_PASS2 WL_30MM2 TN_COMM1 ", {7, {1000, 0, 0}}},
    {" 7 RIFLE1 RIFLE2 ",                       {-1, {0, 30, 3}}},
};
// clang-format on

// Those that are the same for everybody.
int CommonEntries(MacroKind kind) { return kind == MacroKind::kRadio ? 8 : 7; }

// Empty for a unit type without lines of its own.
std::string VehicleCode(const DCB* vehicle) {
    constexpr const char* kByUnitType[] = {"",    "WL_", "TN_", "HO_", "HO_", "BT_", "BT_",
                                           "BT_", "BT_", "",    "",    "",    "DB_"};
    const size_t type = vehicle && vehicle->def ? vehicle->def->unit_type : 0;
    return type < std::size(kByUnitType) ? kByUnitType[type] : "";
}

// Null when the game has no lines for where he stands.
const char* GameCode(const DCB& soldier) {
    using enum GameType;
    switch (NetGame.game_type) {
        case kDeathmatch:
        case kKingOfTheHill: return "MP_DM";
        case kTeamDeathmatch: return "MP_TDM";
        case kDeathmatchVariant:
        case kFlagball: return "MP_FB";
        case kCaptureTheFlag: return "MP_CTF";
        case kAttackAndDefend: return "MP_AD";
        case kTeamKingOfTheHill: return hud_ZoneDepth(soldier) ? "MP_TKTH" : nullptr;
        case kSearchAndDestroy: return hud_ZoneDepth(soldier) ? "MP_S&D" : nullptr;
        case kAdvanceAndSecure: return obj_NearestProgressEntry(soldier.loc.pos, false) ? "MP_A&S" : nullptr;
        default: return nullptr;
    }
}

std::string Situation(const DCB& soldier) {
    constexpr const char* kClasses[] = {"MEDIC", "SNIPER", "GUNNER", "RIFLE"};
    const std::string vehicle = VehicleCode(soldier.controlled);
    switch (soldier.ride_state) {
        case SeatKind::kPassenger: return (vehicle.empty() || vehicle == "TN_" ? "WL_" : vehicle) + "PASS";
        case SeatKind::kController:
        case SeatKind::kDriver: return vehicle.empty() ? "WL_" : vehicle;
        case SeatKind::kGunner: {
            const WeaponDef* gun = soldier.cur_slot ? soldier.cur_slot->weapon : nullptr;
            const char* token = !gun ? "" : gun->voice_macro.empty() ? gun->name.c_str() : gun->voice_macro.c_str();
            return VehicleCode(soldier.controlled ? soldier.controlled->parent : nullptr) + token;
        }
        default: break;
    }
    if (const char* game = GameCode(soldier)) return game;
    return soldier.char_class >= kClassMedic && soldier.char_class <= kClassRifleman
               ? kClasses[soldier.char_class - kClassMedic]
               : "ENG";
}

void DrawMenu(MacroKind kind, const char* title_item, const char* fallback) {
    if (!LocalPlayer.dcb) return;
    const std::string title = hud_GetMacroText(title_item);
    hud_DrawOverlayBox({128, 180, 896, 550}, title == title_item ? fallback : title);
    for (int entry = 1; entry <= kEntries; ++entry) {
        font_DrawLeftScaled(
            GameFonts.bold, {200, 225 + 30 * (entry - 1)}, entry <= CommonEntries(kind) ? kHudGreen : kHudYellow,
            text_Format("%i - %s", {entry % 10, hud_GetMacroText(hud_MacroKey(*LocalPlayer.dcb, entry, kind))}));
    }
}

}  // namespace

std::string hud_MacroKey(const DCB& speaker, int entry, MacroKind kind) {
    const int own = entry - CommonEntries(kind);
    std::string key = kind == MacroKind::kRadio ? "RAD_" : "EMO_";
    key += own > 0 ? Situation(speaker) + std::to_string(own) : std::to_string(entry);
    for (const auto& [ending, shared] : kSharedLines) {
        if (const auto start = str_SuffixNoCase(key, ending)) key = std::string(*start).append(shared);
    }
    return key;
}

const SoundSet* hud_BuildMacroMessage(const DCB& speaker, int entry, MacroKind kind) {
    if (entry < 1 || entry > kEntries) return nullptr;
    const std::string key = hud_MacroKey(speaker, entry, kind), line = hud_GetMacroText(key);
    msg_AddChatLine(speaker.name.empty() ? line : text_Format("%s: %s", {speaker.name.view(), line}));
    return sfx_FindSound(text_Format("%s_%s", {sfx_VoiceSetName(&speaker), key}));
}

const MacroRecord* hud_FindMacroMessage(const DCB& speaker, int entry) {
    const std::string word = " " + str_UpperCopy(hud_MacroKey(speaker, entry, MacroKind::kRadio)).substr(4) + " ";
    for (const auto& action : kRadioActions) {
        if (action.keys.find(word) != std::string_view::npos) return &action.record;
    }
    return nullptr;
}

void hud_DrawEmoteMenu() { DrawMenu(MacroKind::kEmote, "EMOTES_TITLE", "!EMOTES_Title"); }
void hud_DrawRadioMenu() { DrawMenu(MacroKind::kRadio, "RADIO_TITLE", "!Radio_Title"); }

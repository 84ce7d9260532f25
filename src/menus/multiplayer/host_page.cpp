// menus/multiplayer/host_page.cpp
//
// Setting up a game that this machine hosts. A mission is either on offer or in the rotation; in the lists its number
// goes with it.
#include <algorithm>
#include <ranges>
#include <vector>

#include "browser/controls/list.h"
#include "browser/controls/spin_list.h"
#include "browser/controls/table.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "menus/movies.h"
#include "menus/multiplayer/hosting.h"
#include "menus/multiplayer/pages.h"
#include "menus/online/online.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/weapon_list.h"

namespace {

constexpr char kScreen[] = "MULTI_PLAYER_HOST";
constexpr int kAllGameTypes = 255;
constexpr int kStateColumn = 1;                  // of the classes and the weapons
constexpr int kTypeColumn = 1, kSwapColumn = 2;  // of the rotation

int g_game_type = kAllGameTypes;  // that the missions on offer are of

// The settings, by window

struct TextRow {
    const char* window;
    std::string GameSettings::*text;
    size_t most;
};
constexpr TextRow kTexts[] = {
    {"GAME_NAME", &GameSettings::game_name, 31},        {"SERVER_PASSWORD", &GameSettings::mphostgamepassword, 16},
    {"SERVER_MESSAGE", &GameSettings::servermsg, 127},  {"BLUE_PW", &GameSettings::mphostsidepassworda, 16},
    {"RED_PW", &GameSettings::mphostsidepasswordb, 16}, {"SPECTATOR_PW", &GameSettings::mphostspectatorpassword, 16},
};

struct NumberRow {
    const char* window;
    int32_t GameSettings::*number;
};
constexpr NumberRow kNumbers[] = {
    {"SERVERTYPE", &GameSettings::dedicated},
    {"CONNECTIONSPEED", &GameSettings::vhisptype},
    {"REPLAY", &GameSettings::replay},
    {"DELAY", &GameSettings::startdelay},
    {"RESPAWN", &GameSettings::timeout},
    {"TIME", &GameSettings::time_limit},
    {"KILL_LIMIT", &GameSettings::max_kills},
    {"MAX_SCORE", &GameSettings::max_score},
    {"MAX_KOTH", &GameSettings::koth_limit},
    {"MAX_PLAYERS", &GameSettings::mpmaxplayers},
    {"MAX_FF_KILLS", &GameSettings::numallowablefriendlykills},
    {"TAKEOVER_TIME", &GameSettings::teamchange_time},
    {"LFP_TAKEOVER", &GameSettings::mp_lfp_takeoverspeed},
    {"ALLOW_AI", &GameSettings::enable_ai},
};

struct AttributeRow {
    const char* window;
    GameAttribute attribute;
    bool forbids;  // the page says "on" when it is not set
};
constexpr AttributeRow kAttributes[] = {
    {"TEAM_FF", GameAttribute::kNoFriendlyFire, true},
    {"FRIENDLY_TAG", GameAttribute::kNoFriendlyTags, true},
    {"FF_WARNING", GameAttribute::kNoFriendlyFireWarning, true},
    {"TRACERS", GameAttribute::kNoTracers, true},
    {"TEAM_CHOOSE", GameAttribute::kTeamChange, false},
    {"CLAYMORE_PREF", GameAttribute::kTeamTriggersClaymores, false},
};

void ShowNumber(const char* window, int32_t number) {
    if (auto* spin = menu_Find<_SpinListWnd>(kScreen, window)) {
        spin->SelectByValue(number);
    } else if (auto* field = menu_Find<_StaticWnd>(kScreen, window)) {
        field->SetTextInt(number);
    }
}

int32_t ReadNumber(const char* window, int32_t otherwise) {
    if (const auto* spin = menu_Find<_SpinListWnd>(kScreen, window)) return spin->GetSelectedValue();
    const auto* field = menu_Find<_StaticWnd>(kScreen, window);
    return field ? field->GetTextInt() : otherwise;
}

// Spectators may be limited to a number, which the page leaves as it is.
constexpr int32_t kAnyNumberOfSpectators = -1;

int32_t SpectatorsFor(bool allowed) {
    if (!allowed) return 0;
    return GameCfg.mpnumspectatorsmax == 0 ? kAnyNumberOfSpectators : GameCfg.mpnumspectatorsmax;
}

// How many players a connection carries, by its number in the list of speeds.
void ShowRecommendation(int32_t speed) {
    constexpr int kPlayers[] = {1, 2, 2, 2, 3, 3, 4, 5, 6, 8, 9, 11, 14, 16, 21, 23, 26, 32, 64};
    const int players = speed >= 0 && speed < std::ssize(kPlayers) ? kPlayers[speed] : 0;
    menu_SetText(kScreen, "STATIC_MAXPLAYERS_RECOMMENDATION", text_Format(menu_PageText("MAX_PLAYERS"), {players}));
}

void OnSpeed(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndSpinChanged) ShowRecommendation(static_cast<int32_t>(static_cast<const ItemMsg&>(message).value));
}

// The service lists games by country: the first three letters of an item.
constexpr size_t kCountryLetters = 3;

void ShowCountry() {
    auto* places = menu_Find<_SpinListWnd>(kScreen, "GAME_LOCATION");
    const std::string_view own = std::string_view(GameCfg.country).substr(0, kCountryLetters);
    for (int item = 0; places && item < places->GetItemCount(); ++item) {
        if (str_EqualNoCase(places->GetItemText(item), own)) return places->SetSelectedIndex(item);
    }
}

void FillPage() {
    for (const TextRow& row : kTexts) menu_SetText(kScreen, row.window, GameCfg.*row.text);
    for (const NumberRow& row : kNumbers) ShowNumber(row.window, GameCfg.*row.number);
    const auto attributes = FlagSet<GameAttribute>::FromBits(static_cast<uint32_t>(GameCfg.mpattrib));
    for (const AttributeRow& row : kAttributes) ShowNumber(row.window, attributes.Has(row.attribute) != row.forbids);
    ShowNumber("ALLOW_SPECTATORS", GameCfg.mpnumspectatorsmax != 0);
    ShowNumber("TOD_CONTINUITY", GameCfg.mptodcontinuity);
    ShowNumber("SERVER_LANONLY", GameCfg.mpvestrahubhostlanonly);
    ShowCountry();
    ShowRecommendation(GameCfg.vhisptype);
}

void ReadPage() {
    for (const TextRow& row : kTexts) {
        if (!menu_Find<_StaticWnd>(kScreen, row.window)) continue;
        GameCfg.*row.text = cfg_Storable(menu_GetText(kScreen, row.window).substr(0, row.most));
    }
    for (const NumberRow& row : kNumbers) GameCfg.*row.number = ReadNumber(row.window, GameCfg.*row.number);
    auto attributes = FlagSet<GameAttribute>::FromBits(static_cast<uint32_t>(GameCfg.mpattrib));
    for (const AttributeRow& row : kAttributes) {
        const bool says_yes = ReadNumber(row.window, attributes.Has(row.attribute) != row.forbids) != 0;
        attributes.SetIf(says_yes != row.forbids, row.attribute);
    }
    GameCfg.mpattrib = static_cast<int32_t>(attributes.Bits());
    GameCfg.mpnumspectatorsmax = SpectatorsFor(ReadNumber("ALLOW_SPECTATORS", GameCfg.mpnumspectatorsmax) != 0);
    GameCfg.mptodcontinuity = ReadNumber("TOD_CONTINUITY", GameCfg.mptodcontinuity) != 0;
    GameCfg.mpvestrahubhostlanonly = ReadNumber("SERVER_LANONLY", GameCfg.mpvestrahubhostlanonly) != 0;
    if (const auto* places = menu_Find<_SpinListWnd>(kScreen, "GAME_LOCATION"))
        GameCfg.country = std::string_view(places->GetSelectedText()).substr(0, kCountryLetters);
    cfg_Clamp();
}

// What players may be and carry

_TableWnd* Table(const char* window) { return menu_Find<_TableWnd>(kScreen, window); }

// The classes below the medic are those of games for one player.
void CheckStart() {
    const _TableWnd* rotation = Table("SELECTED_MISSIONS");
    const bool has_class = std::ranges::any_of(GameCfg.avail_class | std::views::drop(kClassMedic),
                                               [](int32_t value) { return value != kClassNever; });
    menu_Enable(kScreen, "START_GAME", has_class && rotation && rotation->GetRowCount() > 0);
}

// A table of names with what is allowed of each. A click leads to the next value.
struct AvailabilityTable {
    const char* window;
    std::span<int32_t> values;  // by the rows' values
    std::span<const char* const> texts;

    std::string TextOf(int32_t value) const {
        if (value == -1) return text_GetMenu("Menu", texts.back());
        const bool is_known = value >= 0 && value < std::ssize(texts);
        return text_GetMenu("Menu", texts[is_known ? value : kWeaponAlways]);
    }
    void AddRow(std::string_view name, int number) const {
        if (_TableWnd* table = Table(window))
            table->SetCellText(table->AddRow(name, number), TextOf(values[number]), kStateColumn);
    }
    void SetRow(_TableWnd& table, int row, int32_t value) const {
        values[table.GetRowValue(row)] = value;
        table.SetCellText(row, TextOf(value), kStateColumn);
    }
    void SetAll(int32_t value) const {
        _TableWnd* table = Table(window);
        for (int row = 0; table && row < table->GetRowCount(); ++row) SetRow(*table, row, value);
    }
    void OnCell(const CellMsg& cell) const {
        _TableWnd* table = Table(window);
        const bool pressed = cell.mouse == kWndLeftDown || cell.mouse == kWndLeftDouble;
        if (!table || !pressed || cell.row < 0 || cell.column != kStateColumn) return;
        const int32_t next = values[table->GetRowValue(cell.row)] + 1;
        SetRow(*table, cell.row, next < std::ssize(texts) ? next : 0);
    }
};

constexpr const char* kClassStates[] = {"NEVER", "ALWAYS", "MISSION"};
constexpr const char* kWeaponStates[] = {"NEVER", "ALWAYS", "ARMORY", "MISSION"};
const AvailabilityTable kClasses = {"CLASS_LIST", GameCfg.avail_class, kClassStates};
const AvailabilityTable kWeapons = {"WEAPON_LIST", GameCfg.avail_wpn, kWeaponStates};

void ListClasses() {
    if (_TableWnd* table = Table(kClasses.window)) table->DeleteRow(-1);
    for (int number = kClassMedic; number <= kClassEngineer; ++number) kClasses.AddRow(menu_ClassName(number), number);
}

void ListWeapons() {
    if (_TableWnd* table = Table(kWeapons.window)) table->DeleteRow(-1);
    const std::span<const LoadoutWeapon> weapons = wpndef_Rows();
    for (int number = 0; number < std::ssize(weapons); ++number) {
        const LoadoutWeapon& weapon = weapons[number];
        if (weapon.selectable) kWeapons.AddRow(weapon.menu_text.empty() ? weapon.name : weapon.menu_text, number);
    }
}

void OnClassCell(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndCellEvent) return;
    kClasses.OnCell(static_cast<const CellMsg&>(message));
    CheckStart();
}

void OnWeaponCell(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndCellEvent) kWeapons.OnCell(static_cast<const CellMsg&>(message));
}

void OnAllClasses(WndCode code, const WndMsg&, intptr_t value) {
    if (code != kWndActivate) return;
    GameCfg.avail_class.fill(static_cast<int32_t>(value));
    kClasses.SetAll(static_cast<int32_t>(value));
    CheckStart();
}

void OnAllWeapons(WndCode code, const WndMsg&, intptr_t value) {
    if (code == kWndActivate) kWeapons.SetAll(static_cast<int32_t>(value));
}

// The missions

_ListWnd* Offered() { return menu_Find<_ListWnd>(kScreen, "MISSION_LIST"); }
MissionInfo& MissionAt(intptr_t number) { return missionlist_Entries()[number]; }

// The value of its item in the list of game types.
int FilterOf(GameType type) {
    constexpr int kTypes = 13;
    for (int number = 1; number < kTypes; ++number) {
        if (game_TypeFromNumber(number) == type) return number;
    }
    return 0;
}

bool IsOffered(const MissionInfo& mission) {
    return !mission.selected && (g_game_type == kAllGameTypes || g_game_type == FilterOf(mission.game_type));
}

void ShowOffered() {
    _ListWnd* list = Offered();
    for (int item = 0; list && item < list->GetItemCount(); ++item) {
        list->ShowItem(item, IsOffered(MissionAt(list->GetItemValue(item))));
    }
}

void ShowSwap(_TableWnd& rotation, int row) {
    const bool swaps = MissionAt(rotation.GetRowValue(row)).repeat;
    rotation.SetCellText(row, swaps ? "1" : "0", kSwapColumn);
}

void AddToRotation(int number) {
    _TableWnd* rotation = Table("SELECTED_MISSIONS");
    if (!rotation) return;
    MissionInfo& mission = MissionAt(number);
    const int row = rotation->AddRow(host_TitleOf(mission), number);
    rotation->SetCellText(row, game_GameTypeName(mission.game_type, GameTypeForm::kLong), kTypeColumn);
    mission.selected = true;
    ShowSwap(*rotation, row);
}

void AddChosen() {
    const _ListWnd* list = Offered();
    for (int item = 0; list && item < list->GetItemCount(); ++item) {
        const auto number = static_cast<int>(list->GetItemValue(item));
        if (!list->IsItemSelected(item) || MissionAt(number).selected) continue;
        MissionAt(number).repeat = host_CanSwapSides(MissionAt(number));
        AddToRotation(number);
    }
    ShowOffered();
    CheckStart();
}

void RemoveChosen() {
    _TableWnd* rotation = Table("SELECTED_MISSIONS");
    for (int row = rotation ? rotation->GetRowCount() - 1 : -1; row >= 0; --row) {
        if (!rotation->IsRowSelected(row)) continue;
        MissionAt(rotation->GetRowValue(row)).selected = false;
        rotation->DeleteRow(row);
    }
    _ListWnd* list = Offered();
    for (int item = 0; list && item < list->GetItemCount(); ++item) list->SelectItem(item, false);
    ShowOffered();
    CheckStart();
}

void OnAdd(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) AddChosen();
}

void OnRemove(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) RemoveChosen();
}

// The first click of the two has chosen the item, the second takes that back.
void OnOffered(WndCode code, const WndMsg& message, intptr_t) {
    _ListWnd* list = Offered();
    if (code != kWndItemChosen || !list) return;
    list->SelectItem(static_cast<const ItemMsg&>(message).index);
    AddChosen();
}

void OnRotationCell(WndCode code, const WndMsg& message, intptr_t) {
    _TableWnd* rotation = Table("SELECTED_MISSIONS");
    if (code != kWndCellEvent || !rotation) return;
    const auto& cell = static_cast<const CellMsg&>(message);
    const bool twice = cell.mouse == kWndLeftDouble;
    if (cell.row < 0 || cell.row >= rotation->GetRowCount() || (cell.mouse != kWndLeftDown && !twice)) return;
    if (cell.column == kSwapColumn) {
        MissionInfo& mission = MissionAt(rotation->GetRowValue(cell.row));
        mission.repeat = host_CanSwapSides(mission) && !mission.repeat;
        ShowSwap(*rotation, cell.row);
    } else if (twice) {
        rotation->SelectRow(-1, false);
        rotation->SelectRow(cell.row);
        RemoveChosen();
    }
}

void OnGameType(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndSpinChanged) return;
    g_game_type = static_cast<int>(static_cast<const ItemMsg&>(message).value);
    ShowOffered();
    if (_ListWnd* list = Offered()) list->ScrollTo(0);
}

// Unless the list of missions has changed: then none of them is selected any more.
void KeepRotation() {
    std::vector<int> missions = hostpage_Missions();
    const std::span<MissionInfo> listed = missionlist_Entries();
    std::erase_if(missions, [&](int number) { return number >= std::ssize(listed) || !listed[number].selected; });
    for (MissionInfo& mission : listed) mission.selected = false;
    if (_TableWnd* rotation = Table("SELECTED_MISSIONS")) rotation->DeleteRow(-1);
    for (const int number : missions) AddToRotation(number);
}

// The missions that can be hosted, and the game types that there are among them.
void ListMissions() {
    _ListWnd* list = Offered();
    auto* types = menu_Find<_SpinListWnd>(kScreen, "GAME_TYPE");
    const auto show_type = [&](int value, bool shown) {
        for (int item = 0; types && item < types->GetItemCount(); ++item) {
            if (value == kAllGameTypes || types->GetItemValue(item) == value) types->ShowItem(item, shown);
        }
    };
    if (list) list->DeleteItem(-1);
    show_type(kAllGameTypes, false);
    const std::span<const MissionInfo> missions = missionlist_Entries();
    for (int number = 0; number < std::ssize(missions); ++number) {
        if (!host_CanHost(missions[number])) continue;
        if (list) list->AddItem(host_TitleOf(missions[number]), number);
        show_type(FilterOf(missions[number].game_type), true);
    }
    for (int item = 0; types && item < types->GetItemCount(); ++item) {
        if (types->GetItemValue(item) == kAllGameTypes) types->ShowItem(item, true);
    }
    ShowNumber("GAME_TYPE", g_game_type);
    ShowOffered();
}

// The page

bool IsOnline() { return GameCfg.networkconnecttype == static_cast<int32_t>(ConnectType::kOnline); }

void OnStart(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    ReadPage();
    IsOnline() ? online_AskToHost() : host_Start(hostpage_Missions(), ConnectType::kLan);
}

// The settings keep what he entered.
void OnBack(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) ReadPage();
}

void Load() {
    g_game_type = kAllGameTypes;
    menu_Listen(kScreen, {{"START_GAME", kWndActivate, OnStart},
                          {"BACK", kWndActivate, OnBack},
                          {"GAME_TYPE", kWndSpinChanged, OnGameType},
                          {"CONNECTIONSPEED", kWndSpinChanged, OnSpeed},
                          {"MISSION_LIST", kWndItemChosen, OnOffered},
                          {"SELECTED_MISSIONS", kWndCellEvent, OnRotationCell},
                          {"ADD_MISSIONS", kWndActivate, OnAdd},
                          {"REMOVE_MISSIONS", kWndActivate, OnRemove},
                          {"CLASS_LIST", kWndCellEvent, OnClassCell},
                          {"CLASS_ALWAYS", kWndActivate, OnAllClasses, kClassAlways},
                          {"CLASS_NEVER", kWndActivate, OnAllClasses, kClassNever},
                          {"CLASS_MISSION", kWndActivate, OnAllClasses, kClassByMission},
                          {"WEAPON_LIST", kWndCellEvent, OnWeaponCell},
                          {"WPN_ALWAYS", kWndActivate, OnAllWeapons, kWeaponAlways},
                          {"WPN_NEVER", kWndActivate, OnAllWeapons, kWeaponNever},
                          {"WPN_ARMORY", kWndActivate, OnAllWeapons, kWeaponInArmoury},
                          {"WPN_MISSION", kWndActivate, OnAllWeapons, kWeaponByMission}});
    menu_SetChecked(kScreen, "RADIO_TAB_HOST_GENERAL", true);
}

void Show() {
    for (const char* window : {"STATIC_GAME_LOCATION", "GAME_LOCATION", "STATIC_SERVER_LANONLY", "SERVER_LANONLY"})
        menu_Show(kScreen, window, IsOnline());
    FillPage();
    ListClasses();
    ListWeapons();
    KeepRotation();
    ListMissions();
    CheckStart();
    menu_ShowBackgroundMovies(false, true);
}

}  // namespace

const MenuPage kHostPage = {.screen = kScreen, .load = Load, .show = Show};

std::vector<int> hostpage_Missions() {
    std::vector<int> missions;
    const _TableWnd* rotation = Table("SELECTED_MISSIONS");
    for (int row = 0; rotation && row < rotation->GetRowCount(); ++row)
        missions.push_back(static_cast<int>(rotation->GetRowValue(row)));
    return missions;
}

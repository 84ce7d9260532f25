// menus/pages/death_page.cpp
#include "menus/pages/death_page.h"

#include <algorithm>
#include <vector>

#include "browser/controls/list.h"
#include "cine/cinematics.h"
#include "code/dcb_pool.h"
#include "code/objects/objectives.h"
#include "core/math/geometry.h"
#include "core/text/text.h"
#include "hud/context.h"
#include "hud/map/marker_tables.h"
#include "hud/map/radar.h"
#include "hud/marks/objective_panels.h"
#include "hud/overlays/overlay.h"
#include "menus/in_game_menu.h"
#include "menus/map_view.h"
#include "netgame/capture_progress.h"
#include "netgame/client.h"
#include "netgame/game_standing.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/input_frame.h"
#include "session/input/key_names.h"
#include "session/input/player_state.h"
#include "session/overlays.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr char kScreen[] = "DEATH";
constexpr char kRed[] = "<cFF4040>", kRedTeam[] = "<cFF0000>", kBlueTeam[] = "<c0000FF>";
constexpr intptr_t kNoPlace = -1;  // as an item's value; else that of the action that asks to come back there
constexpr int kMostNamesAtAPoint = 8;
constexpr int32_t kTicksToSeeHimselfFall = 240;
constexpr int32_t kRoomAroundPlayer = 20 * kFixOne;

MapView g_map;
bool g_loaded = false;

struct Item {
    std::string text;
    intptr_t value;
    bool operator==(const Item&) const = default;
};
std::vector<Item> g_items;  // as the list has them

std::string Overlay(const char* item) { return text_Get("Overlays", item); }

int8_t OwnTeam() { return LocalPlayer.dcb ? LocalPlayer.dcb->team : kNoTeam; }
bool IsDead() { return LocalPlayer.dcb && LocalPlayer.dcb->flags.Has(DcbFlag::kDead); }
bool IsOutForGood() { return IsDead() && GameRecord.permanent_death; }

// The map

bool IsOwnPoint(const DCB& point) { return point.team == OwnTeam() && !point.flags.Has(DcbFlag::kDead); }

bool IsFullyHeld(const DCB& point) {
    const ProgressEntry* progress = obj_FindProgressEntry(point);
    return !progress || progress->camp.value >= progress->camp.total;
}

// All spawn points, the map's origin and his body, with half as much round them. The player is in the middle where the
// farthest map has no room for that.
void FrameMap() {
    const _Window* page = menu_Find<_Window>(kScreen, "DEATH_SHROUD");
    if (!page || !LocalPlayer.dcb) return;
    const FixVec3 here = LocalPlayer.dcb->loc.pos;
    const std::span<DCB* const> points = dcb_Objectives();
    FixBox box = FixBox::Around(here, points.empty() ? 0 : kRoomAroundPlayer);
    if (!points.empty()) {
        const FixBox round_points = dcb_ObjectiveRect();
        box = {FixBox::Between(box.min, round_points.min).min, FixBox::Between(box.max, round_points.max).max};
    }
    const auto size = static_cast<float>(std::max(box.max.x - box.min.x, box.max.y - box.min.y));
    if (size == 0) {
        g_map = {};
        return;
    }
    const auto side = static_cast<float>(std::max({page->Width(), page->Height(), 1}));
    g_map.zoom = std::clamp(size / (0.4f * side) / kFixOne * 1.5f, kNearestMap, kFarthestMap);
    const bool too_large = g_map.zoom == kFarthestMap;
    g_map.pan = too_large ? FixVec3{} : FixVec3{box.Centre().x - here.x, box.Centre().y - here.y, 0};
}

void OnMapDraw(WndCode code, const WndMsg& message, intptr_t) {
    const _Window* window = menu_Find<_Window>(kScreen, "MAP");
    if (code != kWndCustomDraw || !window || !LocalPlayer.dcb) return;
    // The map takes its viewer from the display, which a newcomer has not seen yet, nor the fallen on their new side.
    if (!HudContext.object || HudContext.team != LocalPlayer.dcb->team) HudContext = dcb_FillHudInfo(*LocalPlayer.dcb);
    const WndRect& pixels = static_cast<const RectMsg&>(message).rect;
    const float units = static_cast<float>(window->Width()) / static_cast<float>(pixels.right - pixels.left);
    hud_DrawMenuMap(pixels, LocalPlayer.dcb->loc.pos + g_map.pan, mapview_MetresPerUnit(g_map, *window).x * units);
}

void OnMapMouse(WndCode code, const WndMsg& message, intptr_t) {
    if (const _Window* window = menu_Find<_Window>(kScreen, "MAP")) mapview_OnMouse(g_map, *window, code, message);
}

// The places to come back at

Item Home(const char* color) {
    return {text_Format("%s'%s' %s", {color, text_GetMenu("Menu", "DEFAULT_SPAWN_KEY"), text_GetMenu("Menu", "HOME")}),
            0};
}

// Below the item of their place, with a gap behind them.
void InsertWaiting(std::vector<Item>& items, size_t place, uint16_t point) {
    std::vector<Item> names;
    for (const ServerSpawnPoints::Waiting& waiting : ClientSession.spawns.waiting.Items()) {
        const ClientPlayerEntry* player = client_EntryAt(waiting.player_no);
        if (!player || waiting.point != point || std::ssize(names) == kMostNamesAtAPoint) continue;
        const bool himself = waiting.player_no == NetGame.local_player_no;
        names.push_back(
            {himself ? text_Format("<b>%s** %s **", {kRed, player->name.view()}) : std::string(player->name),
             kNoPlace});
    }
    names.push_back({"", kNoPlace});
    items.insert(items.begin() + static_cast<ptrdiff_t>(place) + 1, names.begin(), names.end());
}

std::vector<Item> ListPlaces() {
    const char* color = OwnTeam() == 2 ? kRedTeam : kBlueTeam;
    std::vector<Item> items = {Home(color)};
    for (const DCB* point : dcb_Objectives()) {
        const int index = dcb_ObjectiveIndex(point);
        if (IsOwnPoint(*point) && IsFullyHeld(*point))
            items.push_back({text_Format("%s'%c' %s", {color, 'A' + index, hud_PointName(*point)}), index + 1});
    }
    std::ranges::stable_sort(items, {}, &Item::text);
    for (const DCB* point : dcb_Objectives()) {
        if (!IsOwnPoint(*point)) continue;
        const auto item = std::ranges::find(items, intptr_t{dcb_ObjectiveIndex(point) + 1}, &Item::value);
        InsertWaiting(items, item == items.end() ? 0 : item - items.begin(), dcb_GetHandle(point));
    }
    return items;
}

// Only when it has changed, so that it keeps still under the mouse.
void ShowPlaces() {
    _ListWnd* list = menu_ListOf(kScreen, "SPAWNPOINTS_LIST");
    std::vector<Item> items = ListPlaces();
    if (!list || items == g_items) return;
    const int top = list->GetTop();
    list->DeleteItem(-1);
    for (const Item& item : items) list->AddItem(item.text, item.value);
    list->ScrollTo(std::min(top, list->GetItemCount() - 1));
    g_items = std::move(items);
}

void OnPlace(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndItemPressed) return;
    const intptr_t value = static_cast<const ItemMsg&>(message).value;
    if (value != kNoPlace) input_QueueAction({kActionRestart, static_cast<int32_t>(value)});
}

// Texts

// Hidden while it is empty.
void Say(const char* window, const std::string& text) {
    menu_SetText(kScreen, window, text);
    menu_Show(kScreen, window, !text.empty());
}

std::string Countdown(const char* item, int32_t seconds) {
    return seconds > 0 ? text_Format("%s  %s%i", {Overlay(item), kRed, seconds}) : "";
}

std::string ChosenPointText() {
    const DCB* point = dcb_FromHandle(ClientSession.chosen_spawn);
    const int index = point ? dcb_ObjectiveIndex(point) : -1;
    if (index < 0) return "";
    const std::string name = text_GetExtra("WPNames", text_Format("STRWPNAME%03d", {index + 1}));
    const std::string shown = name.empty() ? text_Format("%c", {'A' + index}) : "'" + name + "'";
    return text_Format("%s:  %s%d", {shown, kRed, point->zone_others});
}

std::string TeamName() {
    return OwnTeam() == 1 ? Overlay("STROVER_BLUETEAM") : OwnTeam() == 2 ? Overlay("STROVER_REDTEAM") : "Unknown";
}

std::string Greeting() {
    if (IsDead()) return Overlay("STROVER_FALLEN");
    if (!NetGame.IsTeamGame() || OwnTeam() == kNoTeam)
        return text_Format(Overlay("STROVER_WELCOMESPAWN"), {GameRecord.player_name});
    return text_Format(Overlay("STROVER_INITIALSPAWN"), {GameRecord.player_name, TeamName()});
}

const char* HowToReturn() {
    if (!dcb_Objectives().empty()) return "STROVER_RESPAWN1";
    if (OwnTeam() == kNoTeam && NetGame.IsTeamGame()) return "STROVER_SPECTATORSPAWN";
    if (!game_IsCoop(NetGame.game_type)) return "STROVER_RESPAWN3";
    return NetGame.game_type == GameType::kCoopVariant || !IsDead() ? "STROVER_RESPAWN4" : "STROVER_RESPAWN5";
}

void ShowInstructions() {
    const bool chooses = ClientSession.spawns.may_choose;
    const std::string first = chooses ? Overlay("STROVER_RESPAWN2") : Greeting();
    Say("STATIC_INSTRUCTIONS_MSG", game_IsCoop(NetGame.game_type) ? "" : first);
    Say("STATIC_INSTRUCTIONS2_MSG", Overlay(chooses ? "STROVER_RESPAWN1" : HowToReturn()));
}

void ShowMedic() {
    const ClientPlayerEntry* own = client_EntryAt(NetGame.local_player_no);
    const bool waits = own && own->revive_seconds > 0;
    Say("STATIC_MEDIC_MSG1", own ? Countdown("STROVER_MEDICTIMER", own->revive_seconds) : "");
    menu_Show(kScreen, "MEDIC_BOX", waits);
    Say("STATIC_CALLMEDIC_MSG",
        waits ? text_Format(Overlay("STROVER_CALLMEDIC"), {key_PromptText(KeyActions[kActionCallMedic])}) : "");
}

void ShowReturn() {
    const ServerSpawnPoints& spawns = ClientSession.spawns;
    ShowMedic();
    Say("STATIC_RESPAWN_MSG1",
        spawns.seconds_to_lie > 0 ? Countdown("STROVER_PENALTYTIMER", spawns.seconds_to_lie) : ChosenPointText());
    Say("STATIC_PSPRESPAWN_MSG1", Countdown("STROVER_PSPRESPAWN", spawns.seconds_at_point));
    ShowPlaces();
    ShowInstructions();
}

void ShowEndOfHisGame() {
    Say("STATIC_INSTRUCTIONS_MSG", Overlay("STROVER_PERMANENTDEATH"));
    Say("STATIC_INSTRUCTIONS2_MSG",
        Overlay(GameRecord.spectators_allowed ? "STROVER_SPECTATORSPAWN" : "STROVER_NORESPAWN"));
    if (missionTimer < 0) {  // or they would still say where he first came in
        for (const char* window : {"STATIC_RESPAWN_MSG1", "STATIC_PSPRESPAWN_MSG1"}) Say(window, "");
        return;
    }
    const int32_t seconds = missionTimer / kTicksPerSecond;
    Say("STATIC_RESPAWN_MSG1", text_Format("%s %s%i:%02i:%02i", {Overlay("STROVER50"), kRed, seconds / 3600,
                                                                 seconds / 60 % 60, seconds % 60}));
    Say("STATIC_PSPRESPAWN_MSG1",
        text_Format("%s %s%i", {text_Get("Client", "STRCLI25"), kRed, GameStanding.survivors}));
}

// What else he can do

void OnConfirm(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    menu_ResetFlags();
    key_DoAction({kActionExit});
}

// While he is asked whether he wants to leave, keys mean nothing else.
template <bool kKeysAct>
void OnQuestion(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) Menu.keys_in_menu = kKeysAct;
}

void OnSwapTeams(WndCode code, const WndMsg&, intptr_t) {
    constexpr int32_t kFiveMinutes = 300 * kTicksPerSecond;  // what only his old side saw goes from the map
    if (code != kWndActivate) return;
    net_SendToHost(ClientChangeTeam{});
    hud_AgeMarkers(kFiveMinutes);
}

void Load() {
    g_loaded = true;
    menu_Listen(kScreen, {{"MAP", kWndCustomDraw, OnMapDraw},
                          {"MAP", kWndMouseMove, OnMapMouse},
                          {"CHAT_MSGS", kWndCustomDraw, menu_DrawChat},
                          {"CONFIRM_YES", kWndActivate, OnConfirm},
                          {"CONFIRM_NO", kWndActivate, OnQuestion<true>},
                          {"HIDDEN_BACK", kWndActivate, OnQuestion<false>},
                          {"SWAP_TEAMS", kWndActivate, OnSwapTeams},
                          {"SPAWNPOINTS_LIST", kWndItemPressed, OnPlace}});
}

// With its outermost window, named like the screen, goes the mouse pointer.
void ShowPage(bool shown) {
    for (const char* window : {kScreen, "DEATH_SHROUD"}) menu_Show(kScreen, window, shown);
}

void Show() {
    Menu.keys_in_menu = true;
    menu_PrepareLeaveQuestion(kScreen);  // a new life may have come before his answer
    g_items.clear();
    if (_ListWnd* list = menu_ListOf(kScreen, "SPAWNPOINTS_LIST")) list->DeleteItem(-1);
    for (const char* window : {"STATIC_MEDIC_MSG1", "STATIC_CALLMEDIC_MSG", "STATIC_INSTRUCTIONS2_MSG",
                               "STATIC_LIST_TITLE", "SPAWNPOINTS_LIST", "MEDIC_BOX"})
        menu_Show(kScreen, window, !IsOutForGood());
    ShowPage(false);
    FrameMap();
    menu_Show(kScreen, "SWAP_TEAMS",
              NetGame.networked && NetGame.IsTeamGame() && !game_IsCoop(NetGame.game_type) && OwnTeam() != kNoTeam &&
                  !IsOutForGood() && GameRecord.attributes.Has(GameAttribute::kTeamChange));
    menu_SetText(kScreen, "BRIEFING", hud_RulesText(true));
}

void Release() { g_loaded = false; }
void Hide() { Menu.keys_in_menu = false; }

}  // namespace

bool death_IsWaiting() {
    return (NetGame.networked || game_DebugFlags & kDebugDeathMenu) && (ClientSession.respawn_wait || IsDead());
}

void death_OpenOrClose() {
    if (!LocalPlayer.dcb || cine_CoversScreen()) return;
    if (!death_IsWaiting() || input_ShowsServerScreen()) {
        if (!OverlayState.pages.death) return;
        menu_ResetFlags();
    } else {
        if (OverlayState.pages.death || menu_IsOpenInGame() || MissionRun.end_sequence) return;
        menu_OpenInGame(kDeathPage);
        OverlayState.pages.death = true;
    }
    menu_InGameToggle();  // at once, so that the next picture shows it
}

void death_Update() {
    const _Window* page = g_loaded ? menu_Find<_Window>(kScreen, "DEATH_SHROUD") : nullptr;
    const int32_t since_death = static_cast<int32_t>(gameTick) - LocalPlayer.death_tick;
    if (!page || (!ClientSession.respawn_wait && since_death <= kTicksToSeeHimselfFall)) return;
    const OverlayFlags& shown = OverlayState;
    const bool reads = shown.help || shown.help_map || shown.briefing || shown.goals;  // they lie below the page
    ShowPage(!reads);
    if (IsOutForGood()) {
        ShowEndOfHisGame();
    } else if (IsDead() || ClientSession.respawn_wait) {
        ShowReturn();
    }
}

const MenuPage kDeathPageCode = {.screen = kScreen, .load = Load, .release = Release, .show = Show, .hide = Hide};

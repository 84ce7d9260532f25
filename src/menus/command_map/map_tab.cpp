// menus/command_map/map_tab.cpp
//
// The map, which the orders' tab has too. The player places his waypoints on it and takes them away again.
#include <algorithm>

#include "code/dcb.h"
#include "hud/map/radar.h"
#include "menus/command_map/tabs.h"
#include "menus/command_map/waypoints.h"
#include "menus/map_view.h"
#include "session/screens/game_fonts.h"
#include "weapons/local_player.h"

namespace {

constexpr const char* kScreen = kCommandMapScreen;
constexpr size_t kLongestName = 31;
constexpr int kGap = 5;  // page units between the waypoint and the button that removes it

// The windows that show one of these on either tab.
struct Layer {
    const char *on_map, *on_orders;
    bool shown = true;
};

struct MapTab {
    MapView view;
    Layer grid = {"GRID", "ORDERS_GRID"};
    Layer waypoints = {"WAYPOINTS", "ORDERS_WAYPOINTS"};
    Layer texts = {"TEXT", "ORDERS_TEXT"};

    const char* window = nullptr;  // that the shown tab has
    bool places_waypoint = false;  // the next click does
    FixVec3 new_place = {};        // of the one whose name he types
    DCB* under_mouse = nullptr;    // a waypoint
};
MapTab g_tab;

_Window* Map() { return g_tab.window ? menu_Find<_Window>(kScreen, g_tab.window) : nullptr; }
_Window* RemoveButton() { return menu_Find<_Window>(kScreen, "USERWP_CLOSE"); }

FixVec3 Centre() { return LocalPlayer.dcb->loc.pos + g_tab.view.pan; }

FixVec3 PlaceAt(const _Window& map, GPoint on_screen) {
    const GPoint at = map.ScreenToClient(on_screen);
    const GPointF metres = mapview_MetresPerUnit(g_tab.view, map);
    const auto away = [](int units, float each) {
        return static_cast<int32_t>(static_cast<float>(units) * each * kFixOne);
    };
    return Centre() + FixVec3{away(at.x - map.Width() / 2, metres.x), away(map.Height() / 2 - at.y, metres.y), 0};
}

// In page units.
GPoint PointOf(const _Window& map, FixVec3 place) {
    const FixVec3 away = place - Centre();
    const WndRect area = map.ScreenRect();
    const GPointF metres = mapview_MetresPerUnit(g_tab.view, map);
    const auto units = [](int32_t length, float each) {
        return static_cast<int>(static_cast<float>(length) / (each * kFixOne));
    };
    return {area.left + map.Width() / 2 + units(away.x, metres.x),
            area.top + map.Height() / 2 - units(away.y, metres.y)};
}

// A waypoint with its name, and the room for the button that removes it.
WndRect LabelOf(const _Window& map, const DCB& waypoint) {
    const GPoint at = PointOf(map, waypoint.loc.pos);
    const GSize text = font_Measure(GameFonts.bold, waypoint.name);
    const WndRect pixels = map.ToPixels({0, 0, 1000, 1000});
    const _Window* button = RemoveButton();
    return {at.x - kGap - (button ? button->Width() : 0), at.y, at.x + text.width * 1000 / std::max(pixels.right, 1),
            at.y + text.height * 1000 / std::max(pixels.bottom, 1)};
}

void FindWaypointUnder(const _Window& map, GPoint mouse) {
    const auto is_under = [&](const DCB* waypoint) {
        const WndRect label = LabelOf(map, *waypoint);
        return mouse.x >= label.left && mouse.x < label.right && mouse.y >= label.top && mouse.y < label.bottom;
    };
    const auto found = std::ranges::find_if(waypoints_Own(), is_under);
    g_tab.under_mouse = found == waypoints_Own().end() ? nullptr : *found;
}

void PlaceRemoveButton(const _Window& map) {
    _Window* button = RemoveButton();
    if (!button) return;
    button->Show(g_tab.under_mouse != nullptr);
    if (!g_tab.under_mouse || !button->GetParent()) return;
    const GPoint at = PointOf(map, g_tab.under_mouse->loc.pos);
    button->MoveTo(button->GetParent()->ScreenToClient({at.x - kGap - button->Width(), at.y}));
    button->BringToFront();  // the orders' tab has come there with its lists
}

void Draw(const _Window& map, const gfx::Rect& pixels) {
    hud_DrawMapView({.window = pixels,
                     .grid = g_tab.grid.shown,
                     .waypoint_names = g_tab.waypoints.shown,
                     .labels = g_tab.texts.shown,
                     .crosses_player = !LocalPlayer.dcb->flags.Has(DcbFlag::kDead),
                     .centre = Centre(),
                     .scale = g_tab.view.zoom});
    PlaceRemoveButton(map);
}

void AskForName(const _Window& map, GPoint at) {
    if (waypoints_Own().size() == kMostUserWaypoints) return;
    g_tab.new_place = PlaceAt(map, at);
    auto* dialog = menu_Find<_Window>(kScreen, "WAYPOINTNAME_DLG");
    if (!dialog || !dialog->GetParent()) return;
    const WndRect area = map.ScreenRect();
    const int left =
        std::clamp(at.x - dialog->Width() / 2, area.left, std::max(area.right - dialog->Width(), area.left));
    dialog->MoveTo(dialog->GetParent()->ScreenToClient({left, at.y - dialog->Height() / 2}));
    dialog->Show();
    if (auto* name = menu_Find<_Window>(kScreen, "WPNAME")) name->SetFocus();
}

void OnMapDraw(WndCode code, const WndMsg& message, intptr_t) {
    const _Window* map = Map();
    if (code == kWndCustomDraw && map && LocalPlayer.dcb) Draw(*map, static_cast<const RectMsg&>(message).rect);
}

void OnMapMouse(WndCode code, const WndMsg& message, intptr_t) {
    const _Window* map = Map();
    if (!map || !LocalPlayer.dcb) return;
    if ((code == kWndLeftDown || code == kWndLeftDouble) && g_tab.places_waypoint)
        return AskForName(*map, static_cast<const MouseMsg&>(message).at);
    mapview_OnMouse(g_tab.view, *map, code, message);
    if (code == kWndMouseMove && g_tab.view.drag == MapView::Drag::kNone)
        FindWaypointUnder(*map, static_cast<const MouseMsg&>(message).at);
}

void OnZoom(WndCode code, const WndMsg&, intptr_t direction) {
    if (code == kWndActivate) mapview_Zoom(g_tab.view, static_cast<int>(direction));
}

void ShowLayer(const Layer& layer) {
    for (const char* box : {layer.on_map, layer.on_orders}) menu_SetChecked(kScreen, box, layer.shown);
}

template <Layer MapTab::*kLayer>
void OnLayer(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndActivate) return;
    Layer& layer = g_tab.*kLayer;
    layer.shown = menu_IsChecked(kScreen, message.name);
    ShowLayer(layer);
}

// Waypoints

void StopPlacing() {
    g_tab.places_waypoint = false;
    menu_SetChecked(kScreen, "CREATE_WAYPOINTS", false);
}

void OnPlace(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) g_tab.places_waypoint = !g_tab.places_waypoint;
}

void OnNameKey(WndCode code, const WndMsg&, intptr_t) {
    auto* ok = menu_Find<_Window>(kScreen, "WPNAME_OK");
    if (code == kWndTextEntered && ok) ok->Click();
}

void OnNameOk(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    waypoints_Place(g_tab.new_place.x, g_tab.new_place.y, menu_GetText(kScreen, "WPNAME").substr(0, kLongestName));
    menu_SetText(kScreen, "WPNAME", "");
    StopPlacing();
}

void OnNameCancel(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) StopPlacing();
}

void OnRemove(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate || !g_tab.under_mouse) return;
    waypoints_Remove(*g_tab.under_mouse);
    g_tab.under_mouse = nullptr;
}

void OnClear(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    waypoints_RemoveAll();
    g_tab.under_mouse = nullptr;
}

void OnTab(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) maptab_Use("MAP");
}

}  // namespace

void maptab_Load() {
    g_tab = {};
    menu_Listen(kScreen, {{"USERWP_CLOSE", kWndActivate, OnRemove},
                          {"WPNAME", kWndTextEntered, OnNameKey},
                          {"WPNAME_OK", kWndActivate, OnNameOk},
                          {"WPNAME_CANCEL", kWndActivate, OnNameCancel},
                          {"CLEAR_WAYPOINTS", kWndActivate, OnClear},
                          {"CREATE_WAYPOINTS", kWndActivate, OnPlace},
                          {"RADIO_TAB_MAP", kWndActivate, OnTab}});
    for (const char* map : {"MAP", "ORDERS_MAP"})
        menu_Listen(kScreen, {{map, kWndCustomDraw, OnMapDraw}, {map, kWndMouseMove, OnMapMouse}});
    for (const char* button : {"ZOOMIN", "ORDERS_ZOOMIN"}) menu_Listen(kScreen, {{button, kWndActivate, OnZoom, 1}});
    for (const char* button : {"ZOOMOUT", "ORDERS_ZOOMOUT"}) menu_Listen(kScreen, {{button, kWndActivate, OnZoom, -1}});
    for (const bool orders : {false, true}) {
        const auto box = [&](const Layer& layer) { return orders ? layer.on_orders : layer.on_map; };
        menu_Listen(kScreen, {{box(g_tab.grid), kWndActivate, OnLayer<&MapTab::grid>},
                              {box(g_tab.waypoints), kWndActivate, OnLayer<&MapTab::waypoints>},
                              {box(g_tab.texts), kWndActivate, OnLayer<&MapTab::texts>}});
    }
}

void maptab_Show() {
    for (const Layer& layer : {g_tab.grid, g_tab.waypoints, g_tab.texts}) ShowLayer(layer);
    maptab_Use("MAP");
}

void maptab_Use(const char* window) {
    g_tab.window = window;
    g_tab.under_mouse = nullptr;
    _Window* button = RemoveButton();
    if (!button) return;
    button->Show(false);
    if (const _Window* map = Map()) button->SetClipRect(map->ScreenRect());
}

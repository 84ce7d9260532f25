// menus/command_map/command_map.cpp
#include "menus/command_map/command_map.h"

#include "glib/glib.h"
#include "glib/materials/material.h"
#include "menus/command_map/tabs.h"
#include "menus/command_map/waypoints.h"
#include "menus/in_game_menu.h"
#include "session/game_text.h"
#include "session/overlays.h"

namespace {

constexpr Argb kTitleBand = 0xFF002040, kOutline = 0xFF7F7F7F;

void OnOk(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    OverlayState.pages.command_map = false;
    menu_ResetFlags();
}

void Load() {
    menu_Listen(kCommandMapScreen, {{"OK", kWndActivate, OnOk}});
    maptab_Load();
    squadtab_Load();
    orderstab_Load();
    playerstab_Load();
}

void Show() {
    menu_SetChecked(kCommandMapScreen, "RADIO_TAB_MAP", true);
    maptab_Show();
    squadtab_Show();
    playerstab_Show();
}

void OutlinePixels(Argb color, const WndRect& area) {
    cmap_FillPixels(color, {area.left, area.top, area.right, area.top + 1});
    cmap_FillPixels(color, {area.left, area.bottom - 1, area.right, area.bottom});
    cmap_FillPixels(color, {area.left, area.top, area.left + 1, area.bottom});
    cmap_FillPixels(color, {area.right - 1, area.top, area.right, area.bottom});
}

}  // namespace

const MenuPage kCommandMapPageCode = {.screen = kCommandMapScreen, .load = Load, .show = Show};

std::string cmap_Text(std::string_view key) {
    const char* text = text_Find(GameTexts.menu.get(), "menu", key);
    return std::string(text ? text : key);
}

void cmap_FillPixels(Argb color, const WndRect& area) {
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended));
    GLib::SetDrawColor(color);
    GLib::DrawRect(kWholeTexture, {static_cast<float>(area.left), static_cast<float>(area.top),
                                   static_cast<float>(area.right), static_cast<float>(area.bottom)});
}

void cmap_ForgetPlans() {
    waypoints_Forget();
    orderstab_Forget();
}

const CellMsg* DrawnTable::Pressed(WndCode code, const WndMsg& message) {
    if (code != kWndCellEvent) return nullptr;
    const auto& cell = static_cast<const CellMsg&>(message);
    row_ = cell.row;
    column_ = cell.column;
    return cell.row >= 0 && (cell.mouse == kWndLeftDown || cell.mouse == kWndLeftDouble) ? &cell : nullptr;
}

void DrawnTable::Draw(const CellMsg& cell, void (*between)(_TableWnd&, const CellMsg&)) {
    _TableWnd* table = Find();
    if (!table) return;
    const WndRect& area = cell.pixels;
    if (cell.row < 0) cmap_FillPixels(kTitleBand, {area.left, area.top + 1, area.right, area.bottom});
    table->DrawCell(cell.row, cell.column, _TableWnd::kRowLook);
    if (between && cell.row >= 0) between(*table, cell);
    table->DrawCell(cell.row, cell.column, _TableWnd::kContent);
    if (cell.row >= 0 && cell.row == row_ && cell.column == column_ && table->IsMouseOver())
        OutlinePixels(kOutline, cell.pixels);
}

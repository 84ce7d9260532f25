// menus/player/item_database.cpp
#include "menus/player/item_database.h"

#include "browser/controls/list.h"
#include "glib/textures/texture.h"
#include "menus/player/model_view.h"
#include "render/context.h"
#include "render/models/model_cache.h"

namespace {

constexpr char kScreen[] = "ITEM_DATABASE";
constexpr float kFarPlane = 1000;

struct Item {
    const char* model;
    ModelMotion motion;
    const char* name;
};
constexpr Item kItems[] = {
    {"Dbuggy1.3di", ModelMotion::kWheels, "Dune Buggy"},
    {"Datv1.3di", ModelMotion::kWheels, "ATV"},
    {"Dsuv1.3di", ModelMotion::kWheels, "SUV"},
    {"Dhum1.3di", ModelMotion::kWheels, "HMMWV"},
    {"DTruck1.3di", ModelMotion::kWheels, "Transport Truck"},
    {"DAH61.3di", ModelMotion::kRotors, "Little Bird"},
    {"Dchnk1.3di", ModelMotion::kRotors, "Chinook"},
    {"Dzdiac1.3di", ModelMotion::kNone, "Zodiac"},
    {"Dlcac1.3di", ModelMotion::kNone, "LCAC"},
    {"Dmrk51.3di", ModelMotion::kNone, "Mark V"},
    {"M9K_3rd.3di", ModelMotion::kNone, "Knife"},
    {"colt_3rd.3di", ModelMotion::kNone, "Colt 45"},
    {"M9_3RD.3di", ModelMotion::kNone, "Beretta 9mm"},
    {"shtg_3RD.3di", ModelMotion::kNone, "Shotgun"},
    {"M4_3RD.3di", ModelMotion::kNone, "M4"},
    {"CR15_3RD.3di", ModelMotion::kNone, "CAR15"},
    {"CR203_3RD.3di", ModelMotion::kNone, "CAR15 + M203"},
    {"m16_3RD.3di", ModelMotion::kNone, "M16"},
    {"m203_3RD.3di", ModelMotion::kNone, "M16 + M203"},
    {"M21_3RD.3di", ModelMotion::kNone, "M21"},
    {"M24_3RD.3di", ModelMotion::kNone, "M24"},
    {"w300_3RD.3di", ModelMotion::kNone, "Winchester 300"},
    {"M82_3RD.3di", ModelMotion::kNone, "Barret 50cal"},
};

size_t g_chosen = 0;  // kept from visit to visit
const GpmModel* g_model = nullptr;

void OnList(WndCode code, const WndMsg& message, intptr_t) {
    const auto chosen = static_cast<size_t>(static_cast<const ItemMsg&>(message).value);
    if (code != kWndItemPressed || chosen >= std::size(kItems)) return;
    modelgpm_Unload(kItems[g_chosen].model);
    g_chosen = chosen;
    g_model = modelgpm_LoadByName(kItems[g_chosen].model);
}

void OnClick(WndCode code, const WndMsg&, intptr_t) {
    GTexture*& painted = RenderContext.override_texture;
    if (code == kWndActivate) painted = painted ? nullptr : RenderContext.gray_texture.Get();
}

void OnDraw(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndCustomDraw)
        modelview_DrawTurning(static_cast<const RectMsg&>(message).rect, g_model, kItems[g_chosen].motion);
}

void Load() {
    menu_Listen(kScreen, {{"ITEM_LIST", kWndItemPressed, OnList},
                          {"ITEM_DISPLAY", kWndCustomDraw, OnDraw},
                          {"ITEM_DISPLAY", kWndActivate, OnClick}});
    _ListWnd* list = menu_ListOf(kScreen, "ITEM_LIST");
    if (!list) return;
    list->DeleteItem(-1);
    for (int row = 0; const Item& item : kItems) list->AddItem(item.name, row++);
}

void Enter() {
    modelview_Open(kFarPlane);
    g_model = modelgpm_LoadByName(kItems[g_chosen].model);
    _ListWnd* list = menu_ListOf(kScreen, "ITEM_LIST");
    if (!list) return;
    list->SelectItem(static_cast<int>(g_chosen));
    list->ScrollTo(static_cast<int>(g_chosen));
}

void Leave() {
    RenderContext.override_texture = nullptr;
    g_model = nullptr;
    modelview_Close();
}

}  // namespace

const MenuPage kItemDatabasePage = {.screen = kScreen, .load = Load, .show = Enter, .hide = Leave};

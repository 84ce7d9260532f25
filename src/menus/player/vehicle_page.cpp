// menus/player/vehicle_page.cpp
#include "menus/player/vehicle_page.h"

#include "browser/controls/list.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/vehicle_spawn_list.h"
#include "core/text/text.h"
#include "menus/in_game_menu.h"
#include "menus/player/model_view.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "session/input/input_frame.h"
#include "session/overlays.h"
#include "weapons/local_player.h"

namespace {

constexpr char kScreen[] = "VEHICLE";
constexpr int kTicksBetweenRequests = 64;
constexpr int kNone = -1;

bool g_shown = false;
int g_ticks = 0;
int g_chosen = kNone;  // of spawnlist_Entries

const DCB* Bay() {
    const DCB* bay = LocalPlayer.dcb ? LocalPlayer.dcb->parent : nullptr;
    return bay && bay->def && bay->def->attrib2.Has(ItemAttrib2::kVehicleBay) ? bay : nullptr;
}

// Empty when the host has none of them, and never had.
std::string EntryText(const VehicleSpawnEntry& entry) {
    ServerVehicleList::Entry counts = {};
    for (const auto& vehicle : ClientSession.vehicle_list.vehicles.Items()) {
        if (vehicle.item_id == static_cast<uint32_t>(entry.type_id)) counts = vehicle;
    }
    if (counts.left == 0 && counts.total == 0) return {};
    const auto text = [](uint8_t count) {
        return count == ServerVehicleList::kUnlimited ? std::string("inf") : std::to_string(count);
    };
    if (counts.left == ServerVehicleList::kUnlimited)
        return text_Format("%s   (%s)", {entry.name.view(), text(counts.left)});
    return text_Format("%s   (%s/%s)", {entry.name.view(), text(counts.left), text(counts.total)});
}

void Fill() {
    _ListWnd* list = menu_ListOf(kScreen, "ITEM_LIST");
    if (!list) return;
    const int position = list->GetSelectedIndex(), top = list->GetTop();
    list->DeleteItem(-1);
    g_chosen = kNone;
    const DCB* bay = Bay();
    if (!bay || !ClientSession.got_vehicle_list) return;

    for (int index = 0; const VehicleSpawnEntry& entry : spawnlist_Entries()) {
        const std::string text = bay->def->spawn_mask >> index & 1 ? EntryText(entry) : "";
        if (!text.empty()) list->AddItem(text, index);
        ++index;
    }
    if (list->GetItemCount() == 0) return;
    list->SelectItem(std::min(position, list->GetItemCount() - 1));
    list->ScrollTo(std::min(top, list->GetItemCount() - 1));
    g_chosen = static_cast<int>(list->GetSelectedValue());
}

void Ask() { net_SendToHost(ClientRequestVehicleList{}); }

// What he does on it

void OnList(WndCode code, const WndMsg& message, intptr_t) {
    if (code == kWndItemPressed) g_chosen = static_cast<int>(static_cast<const ItemMsg&>(message).value);
}

void Request() {
    const DCB* bay = Bay();
    if (bay && g_chosen != kNone) client_SendVehicleRequest(g_chosen, dcb_GetHandle(bay));
}

template <bool kAccepts>
void OnButton(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    input_Reset();
    if (kAccepts) Request();
    OverlayState.pages.vehicle = false;
    menu_ResetFlags();
}

void OnDraw(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndCustomDraw) return;
    const std::span<const VehicleSpawnEntry> entries = spawnlist_Entries();
    const GpmModel* model = g_chosen >= 0 && g_chosen < std::ssize(entries)
                                ? ItemDef[item_IndexById(entries[g_chosen].type_id)].graphic
                                : nullptr;
    modelview_DrawTurning(static_cast<const RectMsg&>(message).rect, model, ModelMotion::kWheels);
}

// Coming and going

void Load() {
    menu_Listen(kScreen, {{"ACCEPT", kWndActivate, OnButton<true>},
                          {"CANCEL", kWndActivate, OnButton<false>},
                          {"ITEM_LIST", kWndItemPressed, OnList},
                          {"ITEM_DISPLAY", kWndCustomDraw, OnDraw}});
}

// Without offers, on purpose, until the host has answered.
void Show() {
    g_shown = true;
    ClientSession.got_vehicle_list = false;
    Fill();
    g_ticks = -1;
}

void Hide() { g_shown = false; }

}  // namespace

const MenuPage kVehicleListPage = {.screen = kScreen, .load = Load, .show = Show, .hide = Hide};

// From the page's opening until the host has answered it asks in every tick, on purpose.
void menu_VehicleListTick() {
    if (!g_shown || ++g_ticks % kTicksBetweenRequests != 0) return;
    Ask();
    ClientSession.got_vehicle_list ? Fill() : static_cast<void>(g_ticks = -1);
}

// menus/player/loadout_page.cpp
#include "menus/player/loadout_page.h"

#include "browser/controls/spin_list.h"
#include "code/dcb.h"
#include "code/weapons/weapondef.h"
#include "menus/in_game_menu.h"
#include "menus/player/loadout_form.h"
#include "mission/loadout.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "session/game_text.h"
#include "session/input/input_frame.h"
#include "session/input/key_actions.h"
#include "session/overlays.h"
#include "session/session.h"
#include "settings/profile.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr char kScreen[] = "WEAPON";
constexpr int kClasses = 16;

int g_loaded_side = -1;
int g_class = kClassRifleman;
std::array<LoadoutText, kClasses> g_loadouts;  // by class; those below kClassMedic, who play alone, may carry anything

int SideOf(const DCB& soldier) { return static_cast<int>(game_SideOfTeam(soldier.team)); }
bool IsAllowed(int char_class) { return GameRecord.class_mask >> char_class & 1; }

void LoadProfile(int side) {
    SideLoadouts& half = profile_ActiveLoadouts().sides[side];
    g_loadouts.fill(GameRecord.loadout);
    for (int char_class = kClassMedic; char_class <= kClassEngineer; ++char_class)
        g_loadouts[char_class] = half.ListOf(char_class);
    g_loaded_side = side;
}

void Fill() {
    const LoadoutRules rules = {g_loaded_side, g_class, &GameRecord.weapon_availability};
    loadoutform_Fill(kScreen, rules, g_loadouts[g_class]);
}

void ShowClasses() {
    auto* list = menu_Find<_SpinListWnd>(kScreen, "PLAYER_CLASS");
    for (int index = 0; list && index < list->GetItemCount(); ++index)
        list->ShowItem(index, IsAllowed(list->GetItemValue(index)));
    if (list) list->SelectByValue(g_class);
    for (const char* window : {"PLAYER_CLASS", "STATIC_PLAYER_CLASS"}) menu_Show(kScreen, window, NetGame.networked);
}

void Enter() {
    const DCB* soldier = LocalPlayer.dcb;
    if (!soldier) return;
    g_class = loadout_AllowedClass(soldier->char_class);
    if (SideOf(*soldier) != g_loaded_side) LoadProfile(SideOf(*soldier));
    ShowClasses();
    const KeyAction& use = input_Action(kActionUse);
    menu_SetHotkeys(kScreen, "ACCEPT", {use.key1, use.key2});  // what opens the page takes the choice too
    Fill();
}

// What he has chosen

void TakeAlone(DCB& soldier) {
    SrvPlayer* record = server_FindPlayerByObject(soldier);
    if (!record) return;
    record->loadout = GameRecord.loadout;
    server_RefreshLoadout(*record);
    if (player_SelectWeapon(LocalPlayer.wanted_slot)) player_RefreshWeapon(*soldier.cur_slot);
}

void AskHost(DCB& soldier) {
    const int held = player_HeldWeapon() ? player_HeldWeapon()->SlotNumber() : 0;
    if (!NetGame.is_host && LocalPlayer.slots) inv_Clear(*LocalPlayer.slots, soldier);
    client_SendLoadout(held, soldier.team, g_class, GameRecord.loadout);
}

// He gets what the page shows, on purpose, also when boxes of ammunition had given him more. Rounds from here are
// weighed: with all of a machine gun's he could only walk.
void Accept() {
    DCB* soldier = LocalPlayer.dcb;
    if (!soldier) return;
    GameRecord.loadout = g_loadouts[g_class] = loadoutform_Text();
    NetGame.networked ? AskHost(*soldier) : TakeAlone(*soldier);
}

void Close() {
    OverlayState.pages.weapon = false;
    menu_ResetFlags();
}

template <bool kAccepts>
void OnButton(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate || !OverlayState.pages.weapon || MissionRun.movement_frozen) return;
    input_Reset();
    if (kAccepts) Accept();
    Close();
}

void OnClass(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndSpinChanged || !NetGame.networked) return;
    g_loadouts[g_class] = loadoutform_Text();
    g_class =
        std::clamp<int>(static_cast<int>(static_cast<const ItemMsg&>(message).value), kClassMedic, kClassEngineer);
    Fill();
}

void Load() {
    menu_Listen(kScreen, {{"ACCEPT", kWndActivate, OnButton<true>},
                          {"CANCEL", kWndActivate, OnButton<false>},
                          {"PLAYER_CLASS", kWndSpinChanged, OnClass}});
    loadoutform_Listen(kScreen);

    auto* list = menu_Find<_SpinListWnd>(kScreen, "PLAYER_CLASS");
    if (!list) return;
    list->DeleteItem(-1);
    for (int char_class = kClassMedic; char_class <= kClassEngineer; ++char_class)
        list->InsertItem(menu_ClassName(char_class), char_class);
}

}  // namespace

const MenuPage kLoadoutPage = {.screen = kScreen, .load = Load, .show = Enter};

void profile_SelectSideLoadout() {
    if (LocalPlayer.dcb) LoadProfile(SideOf(*LocalPlayer.dcb));
}

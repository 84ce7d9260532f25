// An action does the same from whatever device it comes, and nothing of it is left when that is let go.
#include "characters/soldier/body.h"
#include "code/ammo/ammo_counts.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "hud/hud_mode.h"
#include "menus/in_game_menu.h"
#include "netgame/client_requests.h"
#include "session/input/bindings.h"
#include "session/input/input_record.h"
#include "session/input/key_actions.h"
#include "session/input/text_entry.h"
#include "session/overlays.h"
#include "settings/profile.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "tests/support/virtual_joystick.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int16_t kUnhurt = 0x4000;

struct Trial {
    int32_t action;
    const char* weapon = "WPN_CARBINE";
    bool in_armoury = false;
    int ticks_to_act = 4;
};
constexpr int kRaising = 60;  // ticks, of sights and weapons

constexpr Trial kTrials[] = {
    {kActionForward},
    {kActionTurnLeft},
    {kActionLookUp},
    {kActionLeanLeft},
    {kActionCrouch},
    {kActionBinoculars},
    {kActionNightVision},
    {kActionMap},
    {kActionHelp},
    {.action = kActionScope, .ticks_to_act = kRaising},
    {.action = kActionSpecialWeapon, .ticks_to_act = 2 * kRaising},
    {kActionFireWeapon},
    {kActionFireWeapon, "WPN_GRENADE"},
    {.action = kActionUse, .in_armoury = true},
};

struct Device {
    const char* name;
    KeyAction bound;  // the only binding while it is tried
    std::function<void(bool down)> press;
};

std::vector<Device> Devices(ScriptedPlayer& player, VirtualJoystick& stick) {
    const auto key = [](int code, uint32_t detail, bool system = false) {
        return [=](bool down) {
            const PlMessageId id = down ? (system ? PlMessageId::kSysKeyDown : PlMessageId::kKeyDown)
                                        : (system ? PlMessageId::kSysKeyUp : PlMessageId::kKeyUp);
            pl_PostMessage({id, static_cast<uintptr_t>(code), kKeyDetailOnce | detail});
        };
    };
    const auto button = [&player](Button which) {
        return [&player, which](bool down) { down ? player.Hold(which) : player.Release(which); };
    };
    return {{"a key", {.key1 = 'K'}, key('K', 0)},
            {"the second key", {.key2 = 'K'}, key('K', 0)},
            {"the keypad's Enter", {.key1 = kKeyPadEnter}, key(kKeyEnter, kKeyDetailExtended)},
            {"Alt", {.key1 = kKeyAlt}, key(kKeyAlt, 0, true)},
            {"the left button", {.mouse = kBindLeftButton}, button(Button::kLeft)},
            {"the right button", {.mouse = kBindRightButton}, button(Button::kRight)},
            {"the middle button", {.mouse = kBindMiddleButton}, button(Button::kMiddle)},
            {"a joystick's button", {.joy_button = 5}, [&stick](bool down) { stick.SetButton(5, down); }},
            {"its hat", {.joy_button = 129}, [&stick](bool down) { stick.SetHat(down ? SDL_HAT_UP : 0); }}};
}

void Bind(int32_t tried, const KeyAction& bound) {
    for (KeyAction& action : KeyActions) {
        const KeyAction& keys = action.id == tried ? bound : KeyAction{};
        action.key1 = keys.key1, action.key2 = keys.key2, action.mouse = keys.mouse,
        action.joy_button = keys.joy_button;
        action.key1_mod = action.key2_mod = action.mouse_mod = 0, action.joy_mod = 0;
    }
    input_BuildActiveLists();
}

int32_t RoundsOf(const char* weapon) { return inv_GetAmmoCount(*LocalPlayer.dcb, wpn_FindByName(weapon)->ammo_class); }

int32_t RoundsInHand() { return player_HeldSlot() ? inv_LoadedRounds(*player_HeldSlot(), *LocalPlayer.dcb) : 0; }

// In the next ticks, in words.
std::string WhatHeDoes(ScriptedPlayer& player) {
    const PersonDcb& soldier = player.Soldier();
    const Placement before = soldier.loc;
    const int32_t rounds = RoundsInHand();
    player.Wait(12);
    const std::pair<const char*, bool> facts[] = {
        {"walks", math_FlatLength(soldier.loc.pos - before.pos) > kFixOne / 8},
        {"turns", std::abs(soldier.loc.yaw - before.yaw) > math_Degrees(2)},
        {"looks up", std::abs(soldier.loc.pitch - before.pitch) > math_Degrees(2)},
        {"leans", soldier.control_bits.Has(Control::kLeanLeft)},
        {"crouches", soldier.control_bits.Has(Control::kCrouch)},
        {"aims", LocalPlayer.aimed},
        {"has the binoculars", LocalPlayer.binoculars},
        {"has night vision", LocalPlayer.nvg},
        {"fires", RoundsInHand() < rounds},
        {"winds up", LocalPlayer.fire_hold_tick != 0},
        {"has thrown one", RoundsOf("WPN_GRENADE") < 3},
        {"has a grenade in hand", player_HeldWeapon() && player_HeldWeapon()->name.view() == "WPN_GRENADE"},
        {"reads the map", HudMapMode != MapMode::kClosed},
        {"reads the help", OverlayState.help},
        {"reads a page", menu_IsOpenInGame()},
        {"is held fast", inputHold},
    };
    std::string words;
    for (const auto& [word, is_so] : facts) words += is_so ? std::string(word) + ", " : "";
    return words;
}

void BeginAnew(ScriptedPlayer& player, const Trial& trial, const Placement& place) {
    Bind(0, {});
    if (menu_IsOpenInGame()) menu_CloseInGame();
    player.Wait(2);
    input_ClearState();
    HudMapMode = MapMode::kClosed;
    LocalPlayer.nvg = LocalPlayer.binoculars = false;
    player_LowerAim();
    client_SendViewMode(Posture::kStand);
    player.Wait(60);
    player_Rearm(player.Soldier());
    player_SwitchWeaponSlot(inv_SlotNumber(wpn_FindByName(trial.weapon)->category, 0));
    player.Soldier().loc = place;
    player.Soldier().hit_points = kUnhurt;  // a grenade may have come down near him
    player.Wait(120);
}

PLAY(Controls, AnActionDoesTheSameOnEveryDevice) {
    ScriptedPlayer player;
    VirtualJoystick stick(4);
    PutMission(player.Folder(), "hands", R"(
        terrain isle1
        hour 10
        weapon WPN_CARBINE
        weapon WPN_GRENADE
        start 262 -660
        place Armoury 253 -664)");
    player.Launch();
    profile_Active().controls.joystick_enabled = profile_Active().controls.hat = 1;
    ASSERT_TRUE(player.StartMission("hands.bms"));
    const Placement field = player.Soldier().loc;
    ASSERT_TRUE(player.WalkTo(Metres(253, -664)));
    const Placement armoury = player.Soldier().loc;
    for (const Trial& trial : kTrials) {
        std::optional<std::pair<std::string, std::string>> usual;
        for (const Device& device : Devices(player, stick)) {
            BeginAnew(player, trial, trial.in_armoury ? armoury : field);
            const std::string idle = WhatHeDoes(player);
            Bind(trial.action, device.bound);
            device.press(true);
            player.Wait(trial.ticks_to_act);
            const std::string held = WhatHeDoes(player);
            device.press(false);
            player.Wait(2 * kRaising);
            const std::pair seen(held, WhatHeDoes(player));
            EXPECT_TRUE(usual || seen != std::pair(idle, idle)) << input_Action(trial.action).label.c_str();
            EXPECT_EQ(seen, usual.value_or(seen)) << input_Action(trial.action).label.c_str() << " on " << device.name;
            usual = usual.value_or(seen);
        }
    }
}

}  // namespace

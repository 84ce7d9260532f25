// weapons/player/troop_actions.cpp
//
// The key actions of a soldier. What is held down becomes his control word in weapons/player/troop_controls.cpp.
#include <algorithm>
#include <utility>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "code/ammo/ammo_counts.h"
#include "code/seats/seats.h"
#include "code/weapons/aiming.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_update.h"
#include "code/weapons/weapondef.h"
#include "core/text/text_expand.h"
#include "hud/tips.h"
#include "menus/in_game_menu.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "picture/optics/optics.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/action_effects.h"
#include "session/input/bindings.h"
#include "session/input/input_record.h"
#include "session/input/key_actions.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/session.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/trigger.h"
#include "weapons/player/troop_input.h"
#include "weapons/player/weapon_choice.h"

namespace {

using Action = const InputAction&;

constexpr int32_t kSteepestLook = 0x38E38E00;  // 80 degrees; half of it upwards when he lies
constexpr int32_t kGlance = 0x1259E68;
constexpr int32_t kZoomStep = 2;
constexpr int32_t kLeastScopeScale = 128, kMostScopeScale = 511, kScopeScaleStep = 16;
constexpr int32_t kFromAutoRun = 1;  // in val3
constexpr int16_t kCheatHealth = 0x4000, kCheatMana = 0x2000;

DCB& Soldier() { return *LocalPlayer.dcb; }
bool Sits(SeatKind seat) { return Soldier().ride_state == seat; }
bool WeaponNowHas(WeaponFlag flag) { return objwpn_FlagTest(flag, Soldier().cur_slot); }
bool WeaponIs(WeaponState state) { return Soldier().cur_slot && Soldier().cur_slot->state == state; }
bool AreHandsFree() { return !LocalPlayer.binocular_view && LocalPlayer.fire_hold_tick == 0; }

bool WeaponIsOrWillBe(WeaponState state) {
    return WeaponIs(state) || (Soldier().cur_slot && Soldier().cur_slot->request == state);
}

// While his weapon is busy a key waits: it comes again in every tick.
bool WaitsWhile(bool busy, Action action) {
    if (busy) input_DeferAction(action.id);
    return busy;
}

// It must be all the way up before it can be used, or go down again.
bool IsComingUp() { return WeaponIsOrWillBe(WeaponState::kSwitchTo); }
bool IsGoingDown() { return WeaponIsOrWillBe(WeaponState::kSwitchFrom); }

// Moving and looking

void Hold(InputBit bit) { InputRecord.buttons.Set(bit); }

// An axis gives its amount; a key gives none, and is held instead.
void Steer(int16_t& axis, InputBit bit, Action action) {
    axis = static_cast<int16_t>(action.val1);
    if (action.val1 == 0) Hold(bit);
}

// Whether he may walk. Any walking of his own ends the auto-run.
bool TakeLegs(bool by_himself = true) {
    if (MissionRun.movement_frozen) return false;
    if (by_himself) key_ForceLockKeys();
    return true;
}

void WalkForward(Action action) {
    if (!TakeLegs(action.val3 == 0)) return;
    Steer(InputRecord.forward_axis, InputBit::kForward, action);
    if (action.val1 == 0) InputRecord.forward_axis = -kFullAxis;
}

void WalkBack(Action) {
    if (!TakeLegs()) return;
    Hold(InputBit::kBack);
    InputRecord.forward_axis = kFullAxis;
}

void LookByKey(Action action) {
    if (MissionRun.movement_frozen || WeaponNowHas(WeaponFlag::kAbsorbPitch)) return;
    Hold(action.id == kActionLookUp ? InputBit::kLookUp : InputBit::kLookDown);
}

int32_t Amount(Action action) { return action.val1 << 16; }

int32_t Moved(int32_t angle, int64_t by, int32_t least, int32_t most) {
    return static_cast<int32_t>(std::max<int64_t>(std::min<int64_t>(angle + by, most), least));
}

void LookByMouse(Action action) {
    int32_t& pitch = Soldier().loc.pitch;
    const int64_t amount = int64_t{action.val1} * kFixOne;
    if (WeaponNowHas(WeaponFlag::kAbsorbPitch)) {
        const AimLimits limits = objwpn_AimLimits(Soldier().cur_slot, Soldier());
        LocalPlayer.absorb_pitch = Moved(LocalPlayer.absorb_pitch, -amount, 0, limits.pitch_max - limits.pitch_min);
    } else if (action.id == kActionLookPitchReversed) {
        pitch -= Amount(action);  // without the limits, on purpose
    } else {
        const bool lies = Soldier().control_bits.Has(Control::kProne);
        pitch = Moved(pitch, amount, -kSteepestLook, lies ? kSteepestLook / 2 : kSteepestLook);
    }
}

void Glance(int32_t yaw, int32_t pitch) {
    Hold(InputBit::kFreeLook);
    Soldier().loc.yaw += yaw;
    Soldier().loc.pitch = Moved(Soldier().loc.pitch, pitch, -kSteepestLook, kSteepestLook);
}

void ChangePosture(Action action) {
    if (MissionRun.movement_frozen || WeaponNowHas(WeaponFlag::kForceCrouch) || Sits(SeatKind::kGunner)) return;
    client_SendViewMode(static_cast<Posture>(action.id));
}

// Using things

void TogglePage(const InGamePage& page, bool& is_open) {
    if (menu_IsOpenInGame()) return menu_CloseInGame();
    menu_OpenInGame(page);
    is_open = true;
}

void Use(Action) {
    key_ForceLockKeys();
    const DCB& soldier = Soldier();
    const SessionSwitches& switches = GameRecord.switches;
    if (!soldier.controlled && (soldier.flags.Has(DcbFlag::kInArmoury) || switches.weapon_page_anywhere)) {
        if (std::exchange(inputHold, true)) return;
        if (switches.weapon_page_anywhere || ClientSession.armoury_delay == 0)
            TogglePage(kWeaponPage, OverlayState.pages.weapon);
    } else if (!soldier.controlled && soldier.flags.Has(DcbFlag::kInVehicleBay)) {
        const DCB* bay = soldier.parent;
        if (bay && (bay->team == kNoTeam || bay->team == soldier.team))
            TogglePage(kVehiclePage, OverlayState.pages.vehicle);
    } else {
        OverlayState.seat_request = true;
    }
}

// Optics

// At a gun that serves its vehicle's gunner the key changes between the gun's weapon and the vehicle's.
void Scope(Action action) {
    const VehicleDcb* gun = AsVehicle(Soldier().controlled);
    if (!gun || !dcb_IsEWeapCarrier(*gun) || !gun->gun_role.Has(GunRole::kServesGunner)) {
        if (WeaponIs(WeaponState::kReload) || IsGoingDown()) return;
        if (!WaitsWhile(IsComingUp(), action)) player_ToggleAim();
    } else if (gun->gun_mode.Has(GunMode::kUseParentWeapon)) {
        net_SendToHost(ClientUseVehicleWeapon{.vehicles_weapon = 0});
    } else if (gun->parent && dcb_IsVehicle(*gun->parent) && objwpn_IsMountedGun(*gun->parent)) {
        net_SendToHost(ClientUseVehicleWeapon{.vehicles_weapon = 1});
    }
}

void Binoculars(Action) {
    if (LocalPlayer.fire_hold_tick != 0 || (LocalPlayer.aimed && Sits(SeatKind::kGunner))) return;
    LocalPlayer.binoculars = !LocalPlayer.binoculars;
}

// An inset scope does not go with the goggles: it comes down for them, and up again afterwards.
void NightVision(Action) {
    if (LocalPlayer.nvg) {
        LocalPlayer.nvg = false;
        if (std::exchange(LocalPlayer.nvg_scoped, false)) player_RaiseAim();
        sfx_PlayUI(sfx_NamedSound("NV_OFF"));
        return hud_FadeTip();
    }
    if (player_GetWeaponZoom() && player_UsesInsetSight()) {
        player_LowerAim();
        LocalPlayer.nvg_scoped = true;
    }
    LocalPlayer.nvg = true;
    sfx_PlayUI(sfx_NamedSound("NV_ON"));
    if (std::exchange(TipPanel.counts.night_vision, 1) == 0) hud_ShowTip(Tip::kNightVision);
}

void StepNvgGain(int32_t step) { LocalPlayer.nvg_gain = std::clamp(LocalPlayer.nvg_gain + step, 0, kMostNvgGain); }

void ScopeScale(Action action) {
    int32_t& scale = GameRecord.scope_scale;
    const int32_t stepped = scale + (action.alternate ? -kScopeScaleStep : kScopeScaleStep);
    scale = std::clamp(action.val1 != 0 ? action.val1 : stepped, kLeastScopeScale, kMostScopeScale);
    msg_AddConsoleLine(text_ExpandABC(text_Get("Misc", "STRMISC_SCOPESCALE"), std::to_string(scale).c_str()));
}

// Weapons

void Reload(Action action) {
    if (WaitsWhile(IsComingUp(), action)) return;
    InvSlot* slot = player_HeldSlot();
    if (!slot || LocalPlayer.binocular_view || inv_LoadedRounds(*slot, Soldier()) == slot->weapon->clip_size) return;
    if (slot->weapon->HasClips() && inv_HasAmmo(Soldier(), slot->weapon->ammo_class)) wpn_RequestReload(slot);
}

void ChooseCategory(Action action) {
    if (!AreHandsFree() || WaitsWhile(IsComingUp(), action)) return;
    player_SwitchWeaponSlot(inv_SlotNumber(action.id - kActionFirstCategory, 0));
}

// The wheel zooms while he looks through an optic that can. "cycleweaponP" goes up through the weapons, on purpose:
// players are used to it, and are told that it brings the next one.
void ZoomOrCycle(Action action) {
    const int direction = action.id == kActionPreviousWeapon ? 1 : -1;
    const WeaponDef* weapon = player_HeldWeapon();
    if (!AreHandsFree()) return;
    if (weapon && weapon->min_mag != weapon->max_mag && render_IsOpticView())
        return player_StepZoom(direction * kZoomStep);
    if (!WaitsWhile(IsComingUp(), action)) player_CycleWeapon(direction);
}

void TakeSpecialWeapon() {
    InvSlot* special = LocalPlayer.special_slot;
    if (!special || LocalPlayer.return_slot || Soldier().cur_slot == special) return;
    if (!Sits(SeatKind::kOnFoot) && !Sits(SeatKind::kPassenger)) return;
    if (!player_SelectSlot(*special)) return;
    LocalPlayer.return_slot = Soldier().cur_slot;
    LocalPlayer.binoculars = false;
}

void ReturnFromSpecialWeapon() {
    if (!LocalPlayer.return_slot) return;
    InvSlot& slot = *std::exchange(LocalPlayer.return_slot, nullptr);
    const auto number = static_cast<int>(&slot - LocalPlayer.slots->data());
    if (!player_SelectSlot(slot)) player_SwitchWeaponSlot(number - number % kWeaponRanks);
    LocalPlayer.binoculars = false;
}

// Not before what he throws has left his hand, nor while that is at a gun.
bool MayReturnFromSpecialWeapon() {
    return LocalPlayer.fire_hold_tick == 0 && !(LocalPlayer.return_slot && Sits(SeatKind::kGunner));
}

// He has it in hand for as long as the key is down.
void SpecialWeapon(Action action) {
    const bool held = input_GetActionKeyState(action.id);
    const bool is_busy = WeaponIs(WeaponState::kReload) || WeaponIsOrWillBe(WeaponState::kFire);
    if (WaitsWhile(is_busy || IsGoingDown() || IsComingUp(), action)) return;
    if (held) return TakeSpecialWeapon();
    MayReturnFromSpecialWeapon() ? ReturnFromSpecialWeapon() : input_DeferAction(action.id);
}

void UnlimitedAmmo(Action) {
    game_Flags.Toggle(GameFlag::kUnlimitedAmmo);
    player_Rearm(Soldier());
    if (game_Flags.Has(GameFlag::kUnlimitedAmmo)) msg_AddConsoleLine(text_Get("Misc", "STRMISC_INFAMMO"));
}

void Nothing(Action) {}

struct TroopAction {
    int32_t id;
    void (*run)(Action);
    int32_t last_id = id;
};

// clang-format off
constexpr TroopAction kTroopActions[] = {
    {kActionForward,             WalkForward},
    {kActionBack,                WalkBack},
    {kActionStrafeLeft,          [](Action a) { if (TakeLegs()) Steer(InputRecord.strafe_axis, InputBit::kStrafeLeft, a); }},
    {kActionStrafeRight,         [](Action) { if (TakeLegs()) Hold(InputBit::kStrafeRight); }},
    {kActionAutoRun,             [](Action) { input_QueueAction({.id = kActionForward, .val3 = kFromAutoRun}); }},
    {kActionTurnLeft,            [](Action a) { Steer(InputRecord.turn_axis, InputBit::kTurnLeft, a); }},
    {kActionTurnRight,           [](Action) { Hold(InputBit::kTurnRight); }},
    {kActionLeanLeft,            [](Action a) { Steer(InputRecord.lean_axis, InputBit::kLeanLeft, a); }},
    {kActionLeanRight,           [](Action) { Hold(InputBit::kLeanRight); }},
    {kActionJump,                [](Action) { Hold(InputBit::kJump); }},
    {kActionCrouch,              ChangePosture, kActionProne},
    {kActionStand,               ChangePosture},

    {kActionLookDown,            LookByKey, kActionLookUp},
    {kActionLookPitch,           LookByMouse, kActionLookPitchReversed},
    {kActionLookLevel,           [](Action) { Soldier().loc.pitch = 0; }},
    {kActionTurnBy,              [](Action a) { Soldier().loc.yaw -= Amount(a); }},
    {kActionTurnByReversed,      [](Action a) { Soldier().loc.yaw += Amount(a); }},
    {kActionFreeLook,            [](Action) { Hold(InputBit::kFreeLook); }},
    {kActionGlanceUp,            [](Action) { Glance(0, kGlance); }},
    {kActionGlanceDown,          [](Action) { Glance(0, -kGlance); }},
    {kActionGlanceLeft,          [](Action) { Glance(kGlance, 0); }},
    {kActionGlanceRight,         [](Action) { Glance(-kGlance, 0); }},

    {kActionUse,                 Use},
    {kActionFirstSeat,           [](Action a) { seat_UseGun(a.id - kActionFirstSeat, Soldier()); }, kActionLastSeat},

    {kActionFirstCategory,       ChooseCategory, kActionLastCategory},
    {kActionPreviousWeapon,      ZoomOrCycle},
    {kActionNextWeapon,          ZoomOrCycle},
    {kActionSpecialWeapon,       SpecialWeapon},
    {kActionReload,              Reload},

    {kActionScope,               Scope},
    {kActionStepZoom,            [](Action a) { player_StepZoom(a.alternate ? -kZoomStep : kZoomStep); }},
    {kActionScopeZeroUp,         [](Action) { player_StepZero(1); }},
    {kActionScopeZeroDown,       [](Action) { player_StepZero(-1); }},
    {kActionDotSize,             [](Action) { LocalPlayer.sight_dot = key_StepRound(LocalPlayer.sight_dot, kSightDotSizes); }},
    {kActionScopeScale,          ScopeScale},
    {kActionBinoculars,          Binoculars},
    {kActionNightVision,         NightVision},
    {kActionNightVisionGainUp,   [](Action) { StepNvgGain(1); }},
    {kActionNightVisionGainDown, [](Action) { StepNvgGain(-1); }},

    {kActionCheatRearm,          [](Action) { player_Rearm(Soldier()); }},
    {kActionCheatUnlimitedAmmo,  UnlimitedAmmo},
    {kActionCheatHealth,         [](Action) { Soldier().hit_points = kCheatHealth; }},
    {kActionCheatUnnoticed,      [](Action) { game_Flags.Toggle(GameFlag::kUnnoticedPlayer); }},
    {kActionCheatMana,           [](Action) { Soldier().ammo_class1 = kCheatMana; }},

    // Stored key lists may hold these ids. They are his, and do nothing.
    {150, Nothing}, {160, Nothing}, {162, Nothing}, {171, Nothing}, {175, Nothing},
};
// clang-format on

TriggerMove TriggerOf(int32_t marker) {
    if (marker == kReleaseMarker) return TriggerMove::kReleased;
    return marker == kDeferredMarker ? TriggerMove::kHeldOn : TriggerMove::kPulled;
}

}  // namespace

bool player_DoWeaponAction(int32_t id, int32_t value, int32_t value2, int32_t value3, int32_t flag) {
    if (!LocalPlayer.dcb) return false;
    if (id == kActionFireWeapon) return player_FireKey(TriggerOf(value3));
    for (const TroopAction& row : kTroopActions) {
        if (id < row.id || id > row.last_id) continue;
        row.run({id, value, value2, value3, flag != 0});
        return true;
    }
    return false;
}

void player_MouseEvent(MouseEvent event) {
    using enum MouseEvent;
    const bool is_press = event == kLeftDown || event == kRightDown || event == kMiddleDown;
    if (event == kMove || (is_press && OverlayState.cursor_mode) || menu_IsOpenInGame()) return;

    input_MouseEventToAction(event);
}

void player_ToggleWeaponMenu() {
    if (LocalPlayer.dcb) TogglePage(kWeaponPage, OverlayState.pages.weapon);
}

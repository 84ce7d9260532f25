// weapons/player/troop_controls.cpp
//
// From what the player holds down to his soldier's control word.
#include <cstdlib>

#include "characters/soldier.h"
#include "characters/soldier/body.h"
#include "code/weapons/aiming.h"
#include "session/input/input_record.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/gun_pose.h"
#include "weapons/player/troop_input.h"

using enum InputBit;

namespace {

constexpr FlagSet<InputBit> kWalkKeys = {kForward, kBack, kStrafeLeft, kStrafeRight};
constexpr FlagSet<InputBit> kLeanKeys = {kLeanLeft, kLeanRight};

constexpr struct {
    InputBit input;
    Control control;
} kPassedOn[] = {
    {kFreeLook, Control::kFreeLook},   {kJump, Control::kJump},         {kLeanLeft, Control::kLeanLeft},
    {kLeanRight, Control::kLeanRight}, {kTurnLeft, Control::kLookLeft}, {kTurnRight, Control::kLookRight},
    {kLookUp, Control::kLookUp},       {kLookDown, Control::kLookDown},
};

// By forward less back, and left less right, each from -1. Directions count from straight ahead to the left.
constexpr int kStill = -1;
constexpr int kDirections[3][3] = {{5, 4, 3}, {6, kStill, 2}, {7, 0, 1}};

constexpr int kAxisDivisor = 8;
constexpr int kAxisWakesAt = 32;
constexpr int kLeanDeadZone = 20;

// A joystick that lies untouched seldom reads 0: its axes count only once they have really moved.
template <size_t kCount>
struct AxisLatch {
    using Axes = std::array<int8_t, kCount>;
    Axes last = {};
    bool awake = false;

    Axes Pass(const Axes& now) {
        for (size_t i = 0; i < kCount; ++i) awake |= std::abs(now[i] - last[i]) > kAxisWakesAt;
        return awake ? last = now : Axes{};
    }
};

AxisLatch<3> g_move_axes;
AxisLatch<1> g_lean_axis;

bool IsHeld(InputBit bit) { return InputRecord.buttons.Has(bit); }

// A scope that was on its way up when he set off goes down again, and comes back when he stops.
void KeepScopeWithHisPace(bool moving) {
    const WeaponDef* weapon = AimTransition.slot ? AimTransition.slot->weapon : nullptr;
    if (!weapon || !weapon->Has(WeaponFlag::kScoped)) return;
    if (moving && AimTransition.active && !AimTransition.rest) pose_MoveToRest(*weapon);

    if (weapon->flags.HasAny({WeaponFlag::kForceScoped, WeaponFlag::kEmplaced})) return;
    if (!LocalPlayer.aimed || AimTransition.active || moving == AimTransition.rest) return;
    if (moving) return pose_MoveToRest(*weapon);
    LocalPlayer.aimed = false;
    AimTransition.raise = true;
    pose_MoveToEye(*weapon);
}

FlagSet<Control> ControlWord() {
    const int direction =
        kDirections[1 + IsHeld(kForward) - IsHeld(kBack)][1 + IsHeld(kStrafeLeft) - IsHeld(kStrafeRight)];
    auto word = FlagSet<Control>::FromBits(direction == kStill ? 0 : direction);
    word.SetIf(direction != kStill, Control::kMoving);
    word.SetIf(LocalPlayer.want_prone, Control::kProne);
    word.SetIf(LocalPlayer.want_crouch, Control::kCrouch);
    for (const auto& row : kPassedOn) word.SetIf(IsHeld(row.input), row.control);
    return word;
}

// Only vehicles are steered by degrees. For whoever steers none, a stick that is pushed more than half way counts as
// the key: all of them on foot, and in the other seats those that turn his view.
void PressKeysByStick(const DCB& soldier) {
    if (soldier_Steers(soldier)) return;
    const auto press = [](int16_t axis, InputBit below, InputBit above) {
        if (std::abs(axis) > kFullAxis / 2) InputRecord.buttons.Set(axis < 0 ? below : above);
    };
    press(InputRecord.turn_axis, kTurnLeft, kTurnRight);
    if (soldier.ride_state != SeatKind::kOnFoot) return;
    if (!IsHeld(kForward) && !IsHeld(kBack)) press(InputRecord.forward_axis, kForward, kBack);
    press(InputRecord.strafe_axis, kStrafeLeft, kStrafeRight);
}

void PassAxes(DCB& soldier) {
    const auto scaled = [](int16_t axis) { return static_cast<int8_t>(axis / kAxisDivisor); };
    soldier.ctrl_extra = {};
    soldier.ctrl_lift = 0;
    if (LocalPlayer.moving_keys) {
        g_move_axes.awake = g_lean_axis.awake = false;
    } else {
        soldier.ctrl_extra = g_move_axes.Pass(
            {scaled(InputRecord.forward_axis), scaled(InputRecord.strafe_axis), scaled(InputRecord.turn_axis)});
    }
    if (InputRecord.buttons.HasAny(kLeanKeys)) return;
    const int8_t lean = scaled(InputRecord.lean_axis);
    soldier.ctrl_lift = g_lean_axis.Pass({std::abs(lean) < kLeanDeadZone ? int8_t{0} : lean})[0];
}

}  // namespace

void player_UpdateControls() {
    DCB* soldier = LocalPlayer.dcb;
    if (!soldier) return;
    PressKeysByStick(*soldier);
    if (objwpn_FlagTest(WeaponFlag::kNoMove, soldier->cur_slot)) {
        InputRecord.buttons.Clear(kWalkKeys);
        InputRecord.buttons.Clear(kLeanKeys);
    }

    LocalPlayer.moving_keys = InputRecord.buttons.HasAny(kWalkKeys);
    if (LocalPlayer.moving_keys) {
        LocalPlayer.binoculars = false;
        if (player_GetWeaponZoom()) player_ToggleAim();
    }
    KeepScopeWithHisPace(LocalPlayer.moving_keys);
    soldier->control_bits = ControlWord();
    PassAxes(*soldier);
    soldier_LetGoWhenCutOff(*soldier);
}

void player_ResetControls() {
    g_move_axes = {};
    g_lean_axis = {};
}

Placement player_GetViewPoint(DCB& object) {
    Placement eye = object.loc;
    eye.pos += object.view_offset;
    return eye;
}

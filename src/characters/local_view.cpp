// characters/local_view.cpp
#include "characters/local_view.h"

#include <algorithm>

#include "characters/soldier/steps.h"
#include "netgame/net_game.h"
#include "session/input/input_frame.h"
#include "session/input/input_record.h"
#include "session/input/keyboard.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kLookRate = 0x1FFFFFF;

constexpr int32_t kSlowFlight = math_Metres(10), kMediumFlight = math_Metres(40), kFastFlight = math_Metres(80);

constexpr int32_t kSwayStep = 32, kFastestSway = 256, kSwayAtRest = 16;
constexpr int32_t kSmallRise = 0x2000, kSmallPush = 64, kLargePush = 512;
constexpr int32_t kHaltPush = -128, kHaltSpeed = -8;

struct SwayMemory {
    FixVec3 position = {};
    bool stood_still = false;
    bool has_halted = false;  // his view has dipped for it
};
SwayMemory g_sway;

void TurnByKeys(DCB& soldier) {
    const auto held = [&](Control key) { return soldier.control_bits.Has(key) ? kLookRate : 0; };
    soldier.loc.yaw += held(Control::kLookLeft) - held(Control::kLookRight);
    soldier.loc.pitch += held(Control::kLookUp) - held(Control::kLookDown);
}

// A spring: a change of height pushes it, and it comes back by itself.
void Sway(int32_t rise) {
    auto& [offset, speed, push] = LocalPlayer.sway;
    if (speed == 0) offset -= std::clamp(offset, -kSwayStep, kSwayStep);
    if (push == 0 && rise != 0) push = (math_Abs(rise) < kSmallRise ? kSmallPush : kLargePush) * (rise > 0 ? 1 : -1);

    if ((push > 0 && offset > push) || (push < 0 && offset < push)) {
        speed = speed * 3 / 4;
        if (math_Abs(speed) <= kSwayAtRest) speed = 0;
    } else if (push != 0) {
        speed = std::clamp(speed + (push > 0 ? kSwayStep : -kSwayStep), -kFastestSway, kFastestSway);
    }
    offset += speed;
    if (speed == 0 && offset != 0) push = 0;

    if (g_sway.stood_still && !g_sway.has_halted) {
        push = kHaltPush;
        speed = kHaltSpeed;
        g_sway.has_halted = true;
    }
}

int32_t FlightSpeed(const DCB& flyer) {
    if (NetGame.networked || flyer.control_bits.Has(Control::kProne)) return kSlowFlight / kTicksPerSecond;
    return (flyer.control_bits.Has(Control::kCrouch) ? kMediumFlight : kFastFlight) / kTicksPerSecond;
}

}  // namespace

void player_LookKeys() {
    PersonDcb* soldier = AsPerson(LocalPlayer.dcb);
    if (!soldier || SessionClock.frozen) return;
    TurnByKeys(*soldier);
    player_LimitViewPitch(*soldier);
}

void player_ViewSway() {
    if (!LocalPlayer.dcb) return;
    const FixVec3 at = LocalPlayer.dcb->loc.pos;
    if (g_sway.position.z != 0) Sway(at.z - g_sway.position.z);
    g_sway.stood_still = at.x == g_sway.position.x && at.y == g_sway.position.y;
    if (!g_sway.stood_still) g_sway.has_halted = false;
    g_sway.position = at;
}

void player_FreeFly() {
    if (!LocalPlayer.dcb) return;
    DCB& flyer = *LocalPlayer.dcb;
    if (flyer.control_bits.Has(Control::kMoving)) {
        // Who looks up or down is slower sideways too, on purpose.
        const int direction = dcb_MoveDirection(flyer);
        const int32_t speed = FlightSpeed(flyer);
        const int32_t climb = direction == kGoLeft || direction == kGoRight ? 0
                              : direction > kGoLeft && direction < kGoRight ? -speed
                                                                            : speed;
        const int32_t yaw = flyer.loc.yaw + direction * (kQuarterTurn / 2);
        flyer.loc.pos += math_AlongYaw(yaw, math_MulRot(math_Cos(flyer.loc.pitch), speed));
        flyer.loc.pos.z += math_MulRot(math_Sin(flyer.loc.pitch), climb);
    }
    TurnByKeys(flyer);
}

void player_ResetViewSway() { g_sway = {}; }

void player_CancelAction() {
    DCB* soldier = LocalPlayer.dcb;
    if (!soldier || !soldier->def) return;
    key_ForceLockKeys();
    InputRecord.buttons = {};
    input_Reset();
    if (soldier->def->input.controls) soldier->def->input.controls();
    if (soldier_ActionIs(*soldier, AnimFlag::kLocomotion)) soldier->anim_request = kAnimIdle;
}

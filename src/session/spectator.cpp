// session/spectator.cpp
#include "session/spectator.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "audio/music.h"
#include "characters/chase_camera.h"
#include "code/dcb_pool.h"
#include "hud/hud.h"
#include "hud/layout.h"
#include "hud/tips.h"
#include "session/game_record.h"
#include "session/input/input_frame.h"
#include "session/input/input_record.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kLabelTicks = 186;
constexpr int64_t kSteepestOrbit = 954437120;  // 80 degrees

// Two and two are opposites. The free camera goes by the first row of a camera action; the follow camera takes all.
struct Counterpart {
    int32_t camera, movement;
};

constexpr Counterpart kCounterparts[] = {
    {kActionCameraLeft, kActionTurnLeft},   {kActionCameraRight, kActionTurnRight},   {kActionCameraUp, kActionLookUp},
    {kActionCameraDown, kActionLookDown},   {kActionCameraIn, kActionForward},        {kActionCameraOut, kActionBack},
    {kActionCameraLeft, kActionStrafeLeft}, {kActionCameraRight, kActionStrafeRight},
};

bool IsOthers(const DCB* object) { return object && object != LocalPlayer.dcb && object->type_index != 0; }

bool IsCandidate(const DCB* object) {
    return IsOthers(object) && object->flags.Has(DcbFlag::kPlayer) &&
           !object->flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead});
}

DCB* NextCandidate(const DCB* start, int step) {
    for (const PoolId id : kAllPools) {
        const DcbPool& pool = dcb_Pool(id);
        const int index = dcb_PoolIndexOf(start, id);
        for (int visited = 1; index >= 0 && visited <= pool.used; ++visited) {
            DCB* object = pool.Slot((index + step * visited + pool.used) % pool.used);
            if (IsCandidate(object)) return object;
        }
    }
    return nullptr;
}

// As on foot, a stick that is pushed more than half way counts as the key: above 0 as that of the opposite.
bool Reissue(int32_t value, int32_t action, int32_t Counterpart::*from, int32_t Counterpart::*to) {
    const auto row = std::ranges::find(kCounterparts, action, from);
    if (row == std::end(kCounterparts)) return false;
    const auto number = static_cast<size_t>(row - std::begin(kCounterparts));
    if (value == 0 || std::abs(value) > kFullAxis / 2)
        key_DoAction({kCounterparts[value > 0 ? number ^ 1 : number].*to});
    return true;
}

bool Orbit(int32_t value, int32_t action) {
    const int64_t turn = int64_t{value} * 0x10000;
    if (action == kActionLookPitch || action == kActionLookPitchReversed) {
        ChaseCamera.orbit_pitch =
            static_cast<int32_t>(std::clamp(ChaseCamera.orbit_pitch + turn, -kSteepestOrbit, kSteepestOrbit));
        return true;
    }
    if (action != kActionTurnBy && action != kActionTurnByReversed) return false;
    ChaseCamera.orbit_yaw -= static_cast<int32_t>(turn);
    return true;
}

}  // namespace

void spectate_Switch(bool on) {
    if (std::exchange(Spectator.on, on) == on) return;
    if (on && LocalPlayer.dcb) LocalPlayer.dcb->view_offset = {0, 0, kEyeHeight};  // not where his head has fallen
    if (on) music_SetVar(kMusicVarHealth, 0);                                      // nobody is after him
    hud_ApplyDetail();
    if (on && !MissionRun.end_sequence) hud_ShowTip(Tip::kSpectator);
}

void spectate_SetTarget(DCB* object) {
    if (!(Spectator.free_choice ? IsOthers(object) : IsCandidate(object))) return;
    if (std::exchange(Spectator.mode, SpectateMode::kFollow) == SpectateMode::kFree)
        Spectator.label_ticks = kLabelTicks;
    Spectator.target = object;
}

void spectate_CycleTarget(int direction) {
    DCB* const before = Spectator.target;
    if (DCB* next = NextCandidate(before ? before : LocalPlayer.dcb, direction < 0 ? -1 : 1)) Spectator.target = next;
    if (!IsOthers(Spectator.target)) {
        Spectator.target = nullptr;
        Spectator.mode = SpectateMode::kFree;
    }
    if (Spectator.target != before) Spectator.label_ticks = kLabelTicks;
}

bool spectate_MapKeyAction(int32_t value, int32_t action) {
    if (!Spectator.on) return false;
    if (Spectator.mode == SpectateMode::kFree)
        return Reissue(value, action, &Counterpart::camera, &Counterpart::movement);
    if (Spectator.target)
        return Reissue(value, action, &Counterpart::movement, &Counterpart::camera) || Orbit(value, action);
    spectate_CycleTarget(1);
    return false;
}

void spectate_KeyAction() {
    if (Spectator.mode == SpectateMode::kFree) {
        Spectator.mode = SpectateMode::kFollow;
        if (!IsOthers(Spectator.target)) spectate_CycleTarget(1);
    } else {
        if (IsOthers(Spectator.target)) {
            camera_Update();
            spectate_GoAlong();  // so that the view does not jump
        }
        Spectator.mode = SpectateMode::kFree;
    }
    Spectator.label_ticks = kLabelTicks;
}

void spectate_GoAlong() {
    if (!LocalPlayer.dcb) return;
    LocalPlayer.dcb->loc = ChaseCamera.view;
    LocalPlayer.dcb->loc.pos -= LocalPlayer.dcb->view_offset;
}

// session/input/view_effects.cpp
#include <algorithm>
#include <utility>

#include "characters/chase_camera.h"
#include "effects/particle_system.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/hud_mode.h"
#include "mission/debug_page.h"
#include "picture/optics/optics.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/input/action_effects.h"
#include "session/input/input_record.h"
#include "session/overlays.h"
#include "session/spectator.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kCrosshairColors = 12;
constexpr int32_t kGunDisplayModes = 4, kHudDetailLevels = 4;
constexpr int32_t kGunShown = 0x1;  // in GameRecord.showgun

constexpr int32_t kOrbitStep = 0x800000;
constexpr int32_t kLowestOrbit = -0x30000000, kHighestOrbit = kQuarterTurn;
constexpr int32_t kLeastDistanceStep = 2048;
constexpr int32_t kNearestCamera = kFixOne / 2, kFarthestCamera = 512 * kFixOne;

constexpr int32_t kDebugScreenLines = 15, kDebugAllLines = 65536;

// The HUD

void NextHudColor() {
    int32_t& index = GameRecord.hud_color_index;
    index = key_StepRound(index, kHudColorChoices);
    hud_SetColours(index);
}

void NextHudDetail() {
    GameRecord.hud_detail = key_StepRound(GameRecord.hud_detail, kHudDetailLevels);
    hud_SetDeclutter(GameRecord.hud_detail);
}

void NextGunDisplay() { GameRecord.showgun = key_StepRound(GameRecord.showgun, kGunDisplayModes); }
void ToggleCrosshair() { GameRecord.crosshairs ^= 1; }

// After the last colour comes one step without a cross-hair.
void game_CycleViewSetting() {
    if (render_IsOpticView()) {
        GameRecord.optic_crosshair_color = (GameRecord.optic_crosshair_color + 1) % kCrosshairColors;
    } else if (++GameRecord.crosshairs_color >= kCrosshairColors) {
        GameRecord.crosshairs = !GameRecord.crosshairs;
        if (GameRecord.crosshairs) GameRecord.crosshairs_color = 0;
    }
}

void NextFriendlyTags() {
    constexpr const char* kItems[kFriendlyTagLevels] = {"STRMISC_FRIENDLYTAGS_OFF", "STRMISC_FRIENDLYTAGS_FARBRIEF",
                                                        "STRMISC_FRIENDLYTAGS_FULL", "STRMISC_FRIENDLYTAGS_BRIEF"};
    OverlayState.friendly_tags = (OverlayState.friendly_tags + 1) % kFriendlyTagLevels;
    key_ShowMisc(kItems[OverlayState.friendly_tags]);
}

void NextMap() {
    if (LocalPlayer.dcb) hud_CycleMapMode();
}

void ZoomMap(const InputAction& action) {
    const bool on_map = OverlayState.cursor_mode || HudMapMode != MapMode::kClosed;
    int32_t& scale = on_map ? LocalPlayer.map_scale : LocalPlayer.radar_scale;
    const double zoomed = scale * (action.id == kActionRadarIn ? 0.85 : 1.15);
    scale = static_cast<int32_t>(std::clamp<double>(zoomed, kLeastMapScale, kMostMapScale));
}

// The key of the kind that is shown closes it; the other changes the kind.
void ToggleFullMap(const InputAction& action) {
    const int32_t kind = action.id == kActionOtherFullMap;
    OverlayState.full_map = std::exchange(OverlayState.full_map_kind, kind) != kind || !OverlayState.full_map;
}

void ToggleFrameRate() { game_Flags.Toggle(GameFlag::kFrameRateLine); }

// The camera

void Note(KeyEventBit key) { input_KeyEventMask |= static_cast<uint32_t>(key); }

void ViewFirstPerson() {
    GameRecord.showgun &= ~kGunShown;
    ChaseCamera.chases_vehicles = false;
    Note(KeyEventBit::kViewFirstPerson);
}

void ViewCockpit() {
    GameRecord.showgun |= kGunShown;
    ChaseCamera.chases_vehicles = false;
    Note(KeyEventBit::kViewCockpit);
}

void ViewChase() {
    ChaseCamera.chases_vehicles = true;
    Note(KeyEventBit::kViewChase);
}

void CircleTarget(const InputAction& action) {
    if (DebugPage.shown) return;
    const bool left = action.id == kActionCameraLeft;
    (left ? game_CameraKeys.turn_left : game_CameraKeys.turn_right) = true;
    Note(left ? KeyEventBit::kCameraLeft : KeyEventBit::kCameraRight);
}

void TiltCamera(const InputAction& action) {
    if (DebugPage.shown) return;
    const bool up = action.id == kActionCameraUp;
    ChaseCamera.orbit_pitch =
        std::clamp(ChaseCamera.orbit_pitch + (up ? -kOrbitStep : kOrbitStep), kLowestOrbit, kHighestOrbit);
    Note(up ? KeyEventBit::kCameraUp : KeyEventBit::kCameraDown);
}

void MoveCamera(const InputAction& action) {
    if (DebugPage.shown) return;
    const bool in = action.id == kActionCameraIn;
    const int32_t step = std::max(ChaseCamera.distance / 64, kLeastDistanceStep);
    ChaseCamera.distance = std::clamp(ChaseCamera.distance + (in ? -step : step), kNearestCamera, kFarthestCamera);
    Note(in ? KeyEventBit::kCameraIn : KeyEventBit::kCameraOut);
}

void ResetCamera() {
    ChaseCamera.distance = kFixOne;
    ChaseCamera.orbit_yaw = ChaseCamera.orbit_pitch = 0;
}

void StepSpectatorTarget(const InputAction& action) {
    if (Spectator.mode != SpectateMode::kFree) spectate_CycleTarget(action.id == kActionNextSpectatorTarget ? 1 : -1);
}

// The developer's pages

void ToggleDebugMode() { key_Flip(DebugPage.shown); }

void WorkDebugPage(const InputAction& action) {
    if (!DebugPage.shown) return;
    switch (action.id) {
        case kActionDebugLineOn: return debug_PageScroll(1);
        case kActionDebugScreenOn: return debug_PageScroll(kDebugScreenLines);
        case kActionDebugEnd: return debug_PageScroll(kDebugAllLines);
        case kActionDebugLineBack: return debug_PageScrollBack(1);
        case kActionDebugScreenBack: return debug_PageScrollBack(kDebugScreenLines);
        case kActionDebugTop: return debug_PageScrollBack(kDebugAllLines);
        case kActionDebugPreviousPage: return debug_PagePrev();
        case kActionDebugNextPage: return debug_PageNext();
        default: DebugPage.adjustment += action.id == kActionDebugValueUp ? 1 : -1;
    }
}

void ToggleParticles() { ptl_ToggleDrawing(); }

constexpr ActionEffect kEffects[] = {
    {kActionHudColor, NextHudColor},
    {kActionHudDetail, NextHudDetail},
    {kActionGunDisplay, NextGunDisplay},
    {kActionDisplayOption, ToggleCrosshair},
    {kActionCrosshairColor, game_CycleViewSetting},
    {kActionFriendlyTags, NextFriendlyTags},
    {kActionAlternateHud, key_FlipFlag<HudAlternateDisplay>},
    {kActionMap, NextMap},
    {kActionRadarIn, ZoomMap},
    {kActionRadarOut, ZoomMap},
    {kActionFullMap, ToggleFullMap},
    {kActionOtherFullMap, ToggleFullMap},
    {kActionFrameRate, ToggleFrameRate},

    {kActionViewFirstPerson, ViewFirstPerson},
    {kActionViewCockpit, ViewCockpit},
    {kActionViewChase, ViewChase},
    {kActionCameraLeft, CircleTarget},
    {kActionCameraRight, CircleTarget},
    {kActionCameraUp, TiltCamera},
    {kActionCameraDown, TiltCamera},
    {kActionCameraIn, MoveCamera},
    {kActionCameraOut, MoveCamera},
    {kActionCameraReset, ResetCamera},
    {kActionSpectatorMode, spectate_KeyAction},
    {kActionNextSpectatorTarget, StepSpectatorTarget},
    {kActionPreviousSpectatorTarget, StepSpectatorTarget},

    {kActionDebugMode, ToggleDebugMode},
    {kActionDebugLineOn, WorkDebugPage},
    {kActionDebugLineBack, WorkDebugPage},
    {kActionDebugScreenOn, WorkDebugPage},
    {kActionDebugScreenBack, WorkDebugPage},
    {kActionDebugPreviousPage, WorkDebugPage},
    {kActionDebugNextPage, WorkDebugPage},
    {kActionDebugTop, WorkDebugPage},
    {kActionDebugEnd, WorkDebugPage},
    {kActionDebugValueUp, WorkDebugPage},
    {kActionDebugValueDown, WorkDebugPage},
    {kActionParticleDebug, ToggleParticles},
};

}  // namespace

const std::span<const ActionEffect> kViewEffects = kEffects;

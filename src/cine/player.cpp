// cine/player.cpp
#include "cine/player.h"

#include <algorithm>

#include "characters/chase_camera.h"
#include "cine/cinematics.h"
#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/events/texts.h"
#include "cine/fonts.h"
#include "cine/script/script.h"
#include "code/dcb.h"
#include "core/files/file.h"
#include "glib/screen.h"
#include "session/input/action_ids.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kActionUnnamedLook = 174;

constexpr int32_t kResumeActions[] = {kActionEscape, kActionFireWeapon, kActionJump};
constexpr int32_t kMoveActions[] = {kActionForward,   kActionBack,   kActionStrafeLeft, kActionStrafeRight,
                                    kActionLookPitch, kActionTurnBy, kActionUnnamedLook};

// Only the editor shows a shot with its own FOV. A game plays all with kCineFov, on purpose.
int32_t EditedFov(int32_t camera) {
    const CineMoveCamera* move = cine_FindCameraMove(camera);
    return move ? move->path.fov : kCineFov;
}

void TickEvent(CineEvent& event) {
    const CineSpan span = event.span;
    if (!span.Holds(CinePlayer.tick)) return;
    const auto since_start = static_cast<float>(CinePlayer.tick - span.start);
    event.progress = span.duration > 0 ? since_start / static_cast<float>(span.duration) : 1;
    if (CinePlayer.tick == span.start) event.Begin();
    event.Update();
    if (CinePlayer.tick == span.End()) event.End();
}

template <class Event>
Event& AddSystemEvent(CineSpan span) {
    auto& event = cine_New<Event>(span);
    event.generated = true;
    return event;
}

void AddOpeningAndClosing() {
    auto& loading = AddSystemEvent<CineImageFade>({0, 93});
    loading.file = "loadscrn.pcx";
    loading.fade = CineFade::kOut;
    loading.pause = 23;
    loading.Prepare();
    AddSystemEvent<CineLetterbox>({0, 62}).fade = CineFade::kIn;
    AddSystemEvent<CineLetterbox>({cine_ComputeSpan().last_end, 62}).fade = CineFade::kOut;
}

void AddLocaleText() {
    auto& locale = AddSystemEvent<CineTeletype>({93, 372});
    locale.SetText("LOCALE");
    locale.at = {40, 600};
    locale.Prepare();
}

}  // namespace

GPointF CineScreen::Place(GPointF at) const {
    const auto width = static_cast<float>(view.right - view.left), height = static_cast<float>(view.bottom - view.top);
    return {view.left + at.x * width / kVirtualWidth, view.top + at.y * height / kVirtualHeight};
}

CineScreen cine_ScreenOf(const gfx::Rect& view) {
    const int bar = ((view.left - view.right) * 9 / 16 - view.top + view.bottom) >> 1;
    const auto left = static_cast<float>(view.left), top = static_cast<float>(view.top);
    const auto right = static_cast<float>(view.right), bottom = static_cast<float>(view.bottom);
    return {.view = view,
            .picture = {left, top + bar, right, bottom - bar},
            .top_bar = {left, top, right, top + bar},
            .bottom_bar = {left, bottom - bar, right, bottom}};
}

void cine_ComputeLetterbox() { CinePlayer.screen = cine_ScreenOf(GLib::GetViewportRect()); }

void cine_ResetCameras() {
    CinePlayer.tick = -1;
    CinePlayer.camera = CineEditor.open ? cine_FirstCameraIndex() : CinePlayer.primary_camera;
    CinePlayer.cross_fade = {};
    CinePlayer.bars = {};
    cine_RefreshFov();
}

void cine_RefreshFov() {
    CinePlayer.fov = EditedFov(CinePlayer.camera);
    CinePlayer.cross_fade.other_fov = EditedFov(CinePlayer.cross_fade.other_camera);
}

void cine_PrepareAll() {
    CinePlayer.views_off = false;
    for (const auto& event : CinePlayer.events) event->Prepare();
}

void cine_ForgetHeader() {
    CinePlayer.primary_camera = 0;
    CinePlayer.editor_flags.Clear(CineEditorFlag::kUseSystemEvents);
}

void cine_SetFileName(std::string_view name) {
    constexpr size_t kLongestName = 255;
    CinePlayer.file = name.substr(0, kLongestName);
}

void cine_Start(std::string_view file) {
    cine_ComputeLetterbox();
    CinePlayer.playing = true;
    CinePlayer.tick = -1;
    CinePlayer.screen_fade.on = false;
    CinePlayer.cross_fade = {};  // the last cinematic may have been left in the middle of one
    CinePlayer.bars = {};
    CinePlayer.ending = CineEnding::kNone;
    CinePlayer.camera = 0;
    cine_ForgetHeader();
    CinePlayer.backup_folder.clear();
    cine_SetFileName(file);
    if (file_Exists(file)) cine_Load(file);
}

void cine_Frame() {
    if (!CinePlayer.playing) return;
    cine_Tick();
    if (CinePlayer.ending == CineEnding::kWon) cine_Epilogue();
    if (CinePlayer.ending == CineEnding::kLost) cine_EpilogueFailed();
    CinePlayer.playing = cine_IsPlaying();
}

void cine_Tick() {
    ++CinePlayer.tick;
    CinePlayer.updated = {true};
    for (const auto& event : CinePlayer.events) TickEvent(*event);
}

CineExtent cine_ComputeSpan() {
    CineExtent extent;
    for (const auto& event : CinePlayer.events) {
        extent.first_start = std::min(extent.first_start, event->span.start);
        extent.last_end = std::max(extent.last_end, event->span.End());
    }
    return extent;
}

void cine_Clear() {
    CinePlayer.ending = CineEnding::kNone;
    CinePlayer.summary = {};
    for (const auto& event : CinePlayer.events) event->Release();
    CinePlayer.events.clear();
    cine_FreeFont(0);
    CinePlayer.file.clear();
}

void cine_RenewSystemEvents() {
    cine_RemoveSystemEvents();
    AddOpeningAndClosing();
    AddLocaleText();
}

// A closing shot that nobody has seen yet, behind a minimised window, must not end before its summary.
bool cine_IsPlaying() {
    const bool awaits_summary = CinePlayer.ending != CineEnding::kNone && !CinePlayer.summary.built;
    return CinePlayer.playing && (awaits_summary || CinePlayer.tick < cine_ComputeSpan().last_end);
}

bool cine_CoversScreen() { return CineEditor.mode_on || cine_IsPlaying(); }

bool cine_FreesMouse() { return CineEditor.mouse_free; }

bool cine_UsesOwnCamera() { return CinePlayer.camera != 0; }

Placement cine_CameraPos() {
    if (cine_UsesOwnCamera()) return CinePlayer.views[CinePlayer.camera];
    return ChaseCamera.IsOutside() || !LocalPlayer.dcb ? ChaseCamera.view : LocalPlayer.dcb->loc;
}

bool cine_OnKey(int32_t action) {
    if (CineEditor.mode_on) return action != kActionConsole && action != kActionConsoleStayOpen;
    if (!cine_IsPlaying() || !cine_UsesOwnCamera()) return false;
    if (std::ranges::find(kResumeActions, action) != std::end(kResumeActions)) {
        SessionClock.paused = false;
        return true;
    }
    const bool moves = std::ranges::find(kMoveActions, action) != std::end(kMoveActions);
    return moves && CinePlayer.ending == CineEnding::kNone;
}

void cine_RemoveSystemEvents() {
    std::erase_if(CinePlayer.events, [](const auto& event) {
        if (!event->generated || event->GetType() == CineEventType::kPlayCamera) return false;
        event->Release();
        return true;
    });
}

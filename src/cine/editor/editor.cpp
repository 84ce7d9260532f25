// cine/editor/editor.cpp
//
// The clock, the files and the texts that both faces share, and how the editor is opened and closed.
#include "cine/editor/editor.h"

#include <algorithm>
#include <utility>

#include "characters/chase_camera.h"
#include "cine/cinematics.h"
#include "cine/editor/edit_mode.h"
#include "cine/editor/event_types.h"
#include "cine/editor/window.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/events/markers.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "cine/script/script.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "session/game_record.h"
#include "session/input/bindings.h"
#include "session/input/mouse.h"
#include "session/overlays.h"
#include "session/session.h"

namespace {

constexpr int32_t kLineTicks = 310;
constexpr int32_t kCameraMarkerType = 6001;
constexpr int32_t kMarkerEye = 4 * kFixOne;  // above the ground

constexpr int32_t kShotTicks = 682, kShotStep = 558, kCutTicks = 124;  // of a cinematic made from the marker
constexpr int32_t kLastCutDelay = 31, kLastCutTicks = 93;

// Of a closing the whole name stays, so that it never comes back as the opening.
std::string WorkingCopy() {
    const std::string& file = CinePlayer.file.empty() ? GameRecord.mission_file : CinePlayer.file;
    return sys_HasExtension(file, FileExt(".end")) ? file + ".oln" : sys_ChangeExt(FileExt("oln"), file);
}

// A game plays other camera events than the editor edits. An author also expects what the mission opens with when
// there is nothing else.
void ReadForEditing() {
    const bool played = std::ranges::any_of(
        CinePlayer.events, [](const auto& event) { return event->GetType() == CineEventType::kPlayCamera; });
    if (!played && !CinePlayer.events.empty()) return;
    CinePlayer.backup_folder.clear();
    cine_EditorLoad(CinePlayer.file);
}

void Open() {
    CineEditor.open = true;
    cine_EditModeStart();
    OverlayState.cursor_mode = true;
    Mouse_SetCallback(nullptr);
    ReadForEditing();
    cine_EditorSeek(-1);
    CinePlayer.playing = false;
    cine_OpenEditorWindow();
}

// A restart plays no cinematic by itself.
bool g_plays_after_restart = false;

void FollowWindow() {
    const CineWindowWish wish = cine_TickEditorWindow();
    if (wish == CineWindowWish::kStay) return;
    cine_CloseEditor();
    if (wish == CineWindowWish::kClose) return;
    MissionState = MissionCode::kRestart;
    g_plays_after_restart = true;
}

void PlayAfterRestart() {
    if (!std::exchange(g_plays_after_restart, false)) return;
    const FoldersFirstScope folders_first;
    cine_Start(sys_ChangeExt(FileExt("cin"), GameRecord.mission_file));
}

}  // namespace

void cine_ToggleEditor() { CineEditor.open ? cine_CloseEditor() : Open(); }

void cine_CloseEditor() {
    if (!CineEditor.open) return;
    cine_SaveTo(WorkingCopy());
    cine_CloseEditorWindow();
    CineEditor = {.tick = CineEditor.tick, .camera = CineEditor.camera, .origin = CineEditor.origin};
    OverlayState.cursor_mode = false;
    input_TakeMouse();
    cine_EditModeStop();
}

void cine_ForgetEditorCamera() { CineEditor.camera = {}; }

void cine_EditorTick() {
    PlayAfterRestart();
    if (!CineEditor.open) return;
    cine_EditModeTick();
    FollowWindow();
}

void cine_EditorSeek(int32_t ticks) {
    CineEditor.tick = std::max(CineEditor.tick + ticks, 0);
    int32_t steps = ticks;
    if (ticks < 1) {
        cine_ResetCameras();
        steps = CineEditor.tick + 1;  // tick 0 is one of them
    }
    while (steps-- > 0) cine_Tick();
}

void cine_EditorMessage(std::string_view text) {
    constexpr size_t kLongestLine = 255;
    if (!CineEditor.lines.back().empty()) {
        CineEditor.line_timer = kLineTicks;
        std::ranges::rotate(CineEditor.lines, CineEditor.lines.begin() + 1);
    }
    CineEditor.lines.back() = text.substr(0, kLongestLine);
}

void cine_EditorLoad(std::string_view file) {
    const FoldersFirstScope folders_first;
    const std::string name(file);  // cine_Clear empties the player's
    cine_Clear();
    cine_ForgetHeader();
    cine_SetFileName(name);
    if (!cine_Load(name)) cine_EditorMessage("It has mistakes, and saving drops those lines: see the terminal.");
    cine_EditorSeek(0);
}

bool cine_EditorSave() {
    const bool saved = cine_Save();
    cine_EditorMessage(saved ? "CINE File Saved." : "CINE File not saved.");
    return saved;
}

std::string cine_FormatTicks(int32_t ticks) {
    const auto seconds = static_cast<int32_t>(static_cast<float>(ticks) * 0.016f);
    return text_Format("%02d:%02d:%02d", {seconds / 60, seconds % 60, ticks - static_cast<int32_t>(seconds * 62.5)});
}

int32_t cine_ParseTicks(std::string_view text) {
    std::array<int32_t, 3> parts = {};  // minutes, seconds, ticks
    for (int32_t& part : parts) {
        text.remove_prefix(std::min(text.find_first_not_of(':'), text.size()));
        part = parse_Int(text.substr(0, text.find(':')));
        text.remove_prefix(std::min(text.find(':'), text.size()));
    }
    return math_Trunc((parts[0] * 60.0 + parts[1]) * 62.5 + parts[2]);
}

// What is saved next goes where the last was saved: a closing must not replace the opening.
void cine_EditorClear() {
    const std::string name = CinePlayer.file;
    cine_Clear();
    cine_SetFileName(name);
    cine_EditorSeek(0);
}

void cine_NewFromCamera(int cameras) {
    cine_EditorClear();
    CinePlayer.camera = 0;
    const CineCameraEnd at = {cine_MarkerCameraKey()};
    const auto cross_fade = [](CineSpan span, int32_t from, int32_t to) {
        auto& fade = cine_New<CineEditFade>(span);
        fade.from_camera = from;
        fade.to_camera = to;
    };
    for (int camera = 1; camera <= cameras; ++camera) {
        cine_NewMoveCamera({kShotStep * (camera - 1), kShotTicks}, {.camera = camera, .begin = at, .end = at});
        if (camera < cameras) cross_fade({kShotStep * camera, kCutTicks}, camera, camera + 1);
    }
    if (cameras >= 1) {
        cross_fade({kShotStep * cameras + kLastCutDelay, kLastCutTicks}, cameras, 0);
        CinePlayer.camera = 1;
        cine_RenewSystemEvents();
    }
    CinePlayer.primary_camera = CinePlayer.camera;
    cine_PrepareAll();
    cine_EditorSeek(0);
}

Placement cine_MarkerCameraKey() {
    for (const DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (!marker.def || marker.def->type_id != kCameraMarkerType) continue;
        const FixVec3 at = marker.loc.pos;
        return {{at.x, at.y, at.z + kMarkerEye}, marker.loc.yaw, 0, 0};
    }
    return CineEditor.camera;
}

CineEvent& cine_NewDefaultEvent(CineEventType type) {
    constexpr int32_t kShort = 62, kLong = 372;
    const int32_t now = CineEditor.tick;
    switch (type) {
        case CineEventType::kImageFade: {
            auto& event = cine_New<CineImageFade>({now, kShort});
            event.pause = kShort;
            return event;
        }
        case CineEventType::kLetterbox: return cine_New<CineLetterbox>({now, kShort});
        case CineEventType::kMoveCamera: {
            const CineCameraEnd here = {CineEditor.camera};
            return cine_NewMoveCamera({now, kShort}, {.camera = 1, .begin = here, .end = here});
        }
        case CineEventType::kEditFade: {
            auto& event = cine_New<CineEditFade>({now, kShort});
            event.from_camera = 1;
            event.to_camera = 2;
            return event;
        }
        case CineEventType::kTeletype: {
            auto& event = cine_New<CineTeletype>({now, kLong});
            event.at = {40, 600};
            return event;
        }
        case CineEventType::kTextFade: {
            auto& event = cine_New<CineTextFade>({now, kLong});
            event.at = {512, 120};  // and without a size, on purpose: the author gives it one
            event.fade_in = event.fade_out = kShort;
            return event;
        }
        default: return cine_New<CineChapterMarker>({now, kChapterTicks});
    }
}

void cine_ShowChanged(CineEvent& event) {
    event.Restart();
    event.Update();
    cine_EditorSeek(0);  // it may not be its time, or not the beginning of it
}

// cine/editor/flying.cpp
//
// The mouse and the movement keys of the edit mode: they fly the editor's camera, drag a shot's ends, pick a fade and
// pull the ends of bars.
#include <algorithm>
#include <utility>

#include "cine/editor/edit_mode.h"
#include "cine/editor/event_types.h"
#include "cine/editor/screen.h"
#include "cine/events/cameras.h"
#include "core/math/math.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"

namespace {

constexpr int32_t kAnglePerCount = 1 << 19;
constexpr int32_t kSteepest = 0x55550000;
constexpr int kEdgePixels = 2;  // of a bar, on each side

void Turn(Placement& camera) {
    camera.yaw -= MouseState.dx * kAnglePerCount;
    camera.pitch = std::clamp(camera.pitch - MouseState.dy * kAnglePerCount, -kSteepest, kSteepest);
}

CineMoveCamera* DraggedShot() {
    CineEvent* event = cine_SelectedEvent();
    const bool drags = CineEditor.pick != CinePick::kNone && CineEditor.pick != CinePick::kFade;
    return drags && event && event->GetType() == CineEventType::kMoveCamera ? static_cast<CineMoveCamera*>(event)
                                                                            : nullptr;
}

// Calls change(place) for the ends of the shot that are being dragged.
template <class Change>
void ChangeDragged(CineMoveCamera& shot, Change change) {
    if (CineEditor.pick != CinePick::kEndKey) change(shot.path.begin.at);
    if (CineEditor.pick != CinePick::kBeginKey) change(shot.path.end.at);
    shot.Update();
}

CineEdge EdgeAt(const CineBar& bar, GPoint at) {
    if (at.x < bar.left || at.x > bar.right || at.y < bar.top || at.y > bar.bottom) return CineEdge::kNone;
    if (at.x > bar.right - kEdgePixels) return CineEdge::kEnd;
    return at.x < bar.left + kEdgePixels ? CineEdge::kStart : CineEdge::kNone;
}

// Of bars that lie over one another, the one whose edge is there.
void FindEdgeUnderCursor() {
    CineEditor.edge = CineEdge::kNone;
    for (const CineBar& bar : CineEditor.bars) {
        const CineEdge edge = EdgeAt(bar, CineEditor.cursor);
        if (edge == CineEdge::kNone) continue;
        CineEditor.held_bar = bar;
        CineEditor.edge = edge;
    }
}

void PullEdge() {
    CineEvent* event = cine_FindEvent(CineEditor.held_bar.event);
    if (!event) return;
    const int32_t tick = cine_TickAt(CineEditor.cursor.x);
    if (CineEditor.edge == CineEdge::kStart) {  // which takes the whole bar along, on purpose
        event->span.start = std::max(tick, 0);
    } else {
        event->span.duration = std::max(tick, event->span.start + 1) - event->span.start;
    }
}

// A fade's speed comes from its length.
void LetGoOfEdge() {
    if (CineEvent* event = cine_FindEvent(CineEditor.held_bar.event)) cine_ShowChanged(*event);
}

void PointAndDrag() {
    CineEditor.cursor = {MouseState.x, MouseState.y};
    const bool held = MouseState.buttons & kMouseWordLeft;
    if (CineEditor.pick == CinePick::kFade) {
        if (held) CineEditor.picked_fade = cine_IsInLowerHalf(CineEditor.cursor) ? 2 : 1;
        return;
    }
    if (!CineEditor.dragging) FindEdgeUnderCursor();
    const bool dragged = std::exchange(CineEditor.dragging, held && CineEditor.edge != CineEdge::kNone);
    if (CineEditor.dragging)
        PullEdge();
    else if (dragged)
        LetGoOfEdge();
}

}  // namespace

void cine_StepEditorMouse() {
    if (CineEditor.mouse_free) return PointAndDrag();
    if (CineMoveCamera* shot = DraggedShot()) return ChangeDragged(*shot, Turn);
    Turn(CineEditor.camera);
}

void cine_StepEditorCamera() {
    const auto along = [](int forward, int back) { return key_IsDown(forward) - key_IsDown(back); };
    const FixVec3 way = {along('W', 'S'), along('A', 'D'), along('Q', 'Z')};
    if (way == FixVec3{}) return;

    CineMoveCamera* shot = DraggedShot();
    int32_t step = key_IsDown(kKeyShift) ? 16 * kFixOne : kFixOne;
    if (key_IsDown(kKeyCtrl)) step = shot ? 2 * step : step / 16;
    if (shot) step /= 2;

    const auto move = [&](Placement& camera) {
        const FixMatrix frame = math_MatFromPlacement(camera);
        camera.pos = math_TransformPoint(frame, {way.x * step, way.y * step, way.z * step});
    };
    if (shot)
        ChangeDragged(*shot, move);
    else
        move(CineEditor.camera);
}

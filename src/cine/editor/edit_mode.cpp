// cine/editor/edit_mode.cpp
//
// The keys of the edit mode.
#include "cine/editor/edit_mode.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "characters/chase_camera.h"
#include "cine/cinematics.h"
#include "cine/editor/event_types.h"
#include "cine/editor/key_repeat.h"
#include "cine/editor/screen.h"
#include "cine/events/cameras.h"
#include "cine/player.h"
#include "session/input/mouse.h"
#include "session/input/text_entry.h"
#include "session/session.h"

namespace {

constexpr float kWidestZoom = 0.25f, kClosestZoom = 4;

CineKeyRepeat g_keys;
bool g_typing = false;

bool Shift() { return key_IsDown(kKeyShift); }
bool Ctrl() { return key_IsDown(kKeyCtrl); }

// Half-second marks, on whole ticks.
int32_t Mark(int32_t steps) {
    const double number = std::floor(CineEditor.tick * 0.032) + steps;
    return static_cast<int32_t>(number * 31.25 + 0.9);
}

// Measured from the clock, also for an event, on purpose.
int32_t StepOf(int32_t direction) {
    const int32_t step = Shift() ? Mark(direction) - CineEditor.tick : direction;
    return Ctrl() ? 2 * step : step;
}

// Left, Right, Up, Down

void MoveInTime(int32_t direction) {
    const int32_t step = StepOf(direction);
    CineEvent* event = cine_SelectedEvent();
    if (!event) return cine_EditorSeek(step);
    event->span.start = std::max(event->span.start + step, 0);
    cine_ShowChanged(*event);
}

void Lengthen(int32_t direction) {
    CineEvent* event = cine_SelectedEvent();
    if (!event) return;
    event->span.duration = std::max(event->span.duration + StepOf(direction), 1);
    cine_ShowChanged(*event);
}

void SeekTo(int32_t tick) { cine_EditorSeek(tick - CineEditor.tick); }

void SeekToStart() {
    const CineEvent* event = cine_SelectedEvent();
    SeekTo(event ? event->span.start : 0);
}

void SeekToEnd() {
    const CineEvent* event = cine_SelectedEvent();
    SeekTo(event ? event->span.End() : cine_ComputeSpan().last_end);
}

void ZoomIn() {
    if (CineEditor.zoom >= kClosestZoom) return;
    CineEditor.zoom *= 2;
    CineEditor.origin += (CineEditor.tick - CineEditor.origin) / 2;
}

void ZoomOut() {
    if (CineEditor.zoom <= kWidestZoom) return;
    CineEditor.zoom /= 2;
    CineEditor.origin = 2 * CineEditor.origin - CineEditor.tick;
}

// Choosing an event

void Select(const CineEvent* event) {
    CineEditor.selected = event ? event->id : kNoCineEvent;
    const int fields = event ? cine_TypeRow(event->GetType()).prompt_count : 0;
    if (CineEditor.field >= fields) CineEditor.field = 0;
}

void SelectFirst() {
    const auto& events = CinePlayer.events;
    const auto own = std::ranges::find_if(events, [](const auto& event) { return !event->generated; });
    CineEditor.field = 0;
    CineEditor.new_type.reset();
    Select(own == events.end() ? nullptr : own->get());
}

// The next event that is not generated, round the ends of the list.
void SelectNext(int direction) {
    const CineEvent* selected = cine_SelectedEvent();
    if (!selected) return;
    const auto& events = CinePlayer.events;
    const auto count = static_cast<int>(events.size());
    int at = static_cast<int>(std::ranges::find(events, selected, &std::unique_ptr<CineEvent>::get) - events.begin());
    for (int steps = 0; steps < count; ++steps) {
        at = (at + direction + count) % count;
        if (!events[at]->generated) return Select(events[at].get());
    }
}

void ChooseNext(int direction) {
    if (!CineEditor.new_type) return SelectNext(direction);
    const int type = static_cast<int>(*CineEditor.new_type) - 1 + direction;
    CineEditor.new_type = static_cast<CineEventType>((type + kInsertedTypes) % kInsertedTypes + 1);
    CineEditor.asking = false;
}

void ToggleSelection() { cine_SelectedEvent() ? Select(nullptr) : SelectFirst(); }

void ToggleNewEvent() {
    if (CineEditor.new_type)
        CineEditor.new_type.reset();
    else
        CineEditor.new_type = CineEventType::kImageFade;
    CineEditor.asking = false;
    Select(nullptr);
}

void StepField(int direction) {
    const CineEvent* event = cine_SelectedEvent();
    const int fields = event ? cine_TypeRow(event->GetType()).prompt_count : 0;
    if (fields > 0) CineEditor.field = (CineEditor.field + direction + fields) % fields;
}

void DeleteSelected() {
    const CineEvent* event = cine_SelectedEvent();
    if (!event) return;
    cine_Unlink(*event);
    cine_EditorSeek(0);
    SelectFirst();
    cine_EndPrompt();
}

// Cameras

// Flies to the beginning of the shot, or with Ctrl and Shift makes this place its beginning and its end.
void UseShotBegin(int32_t camera) {
    CineMoveCamera* shot = cine_FindCameraMove(camera);
    if (!shot) return;
    if (Ctrl()) shot->path.begin.at = CineEditor.camera;
    if (Shift()) shot->path.end.at = CineEditor.camera;
    if (Ctrl() || Shift())
        cine_ShowChanged(*shot);
    else
        CineEditor.camera = shot->path.begin.at;
}

void FlyToShotEnd(int32_t camera) {
    if (const CineMoveCamera* shot = cine_FindCameraMove(camera))
        CineEditor.camera = (Shift() ? shot->path.begin : shot->path.end).at;
}

void ToggleOutput() {
    CineEditor.shows_output = !CineEditor.shows_output;
    if (!CineEditor.shows_output) CineEditor.camera = CinePlayer.views[CinePlayer.camera];
}

void LoadAnew() {
    cine_EditorLoad("");
    cine_EditorMessage("CINE File Loaded.");
    CineEditor.new_type.reset();
    Select(nullptr);
}

struct EditKey {
    int key;
    void (*act)();
    bool once = false;  // however long it is held
};

constexpr EditKey kAlwaysKeys[] = {
    {'C', [] { CineEditor.all_cameras = !CineEditor.all_cameras; }, true},
    {'O', ToggleOutput, true},
    {'T', [] { cine_EditorSave(); }, true},
    {'I', LoadAnew, true},
};

constexpr EditKey kKeys[] = {
    {'F', [] { cine_FreeMouse(!CineEditor.mouse_free); }},
    {kKeyLeft, [] { MoveInTime(-1); }},
    {kKeyRight, [] { MoveInTime(1); }},
    {kKeyUp, [] { Lengthen(1); }},
    {kKeyDown, [] { Lengthen(-1); }},
    {kKeyHome, SeekToStart},
    {kKeyEnd, SeekToEnd},
    {kKeyEquals, ZoomIn},
    {kKeyMinus, ZoomOut},
    {'R', cine_RenewSystemEvents},
    {'J', [] { CineEditor.camera = cine_MarkerCameraKey(); }},
    {'1', [] { UseShotBegin(1); }},
    {'2', [] { UseShotBegin(2); }},
    {'3', [] { UseShotBegin(3); }},
    {'4', [] { FlyToShotEnd(1); }},
    {'5', [] { FlyToShotEnd(2); }},
    {'6', [] { FlyToShotEnd(3); }},
    {'P', [] { CineEditor.shows_fields = !CineEditor.shows_fields; }},
    {kKeyLeftBracket, [] { ChooseNext(-1); }},
    {kKeyRightBracket, [] { ChooseNext(1); }},
    {kKeyTab, [] { ChooseNext(1); }},
    {kKeySpace, ToggleSelection},
    {'N', ToggleNewEvent},
    {kKeySemicolon, [] { StepField(-1); }},
    {kKeyApostrophe, [] { StepField(1); }},
    {kKeyDelete, DeleteSelected},
    {kKeyF1, [] { cine_NewFromCamera(1); }, true},
    {kKeyF1 + 1, [] { cine_NewFromCamera(2); }, true},
    {kKeyF1 + 2, [] { cine_NewFromCamera(3); }, true},
    {kKeyF4, cine_EditorClear, true},
};

void RunKeys(std::span<const EditKey> keys) {
    for (const EditKey& key : keys) {
        if (key.once ? g_keys.GoesDown(key.key) : g_keys.Repeats(key.key)) key.act();
    }
}

void Enter() {
    if (CineEditor.prompt_open) return cine_ConfirmPick();
    if (CineEditor.new_type) return cine_StartNewEvent();
    if (!CineEditor.shows_fields) cine_OpenField();
}

}  // namespace

void cine_EditModeStart() {
    CineEditor.mode_on = true;
    if (CineEditor.camera == Placement{}) CineEditor.camera = ChaseCamera.view;
    if (SessionClock.frozen) CineEditor.camera = cine_MarkerCameraKey();
    CinePlayer.camera = CinePlayer.primary_camera;
    cine_ComputeLetterbox();
    cine_CreateScreenFonts();
    cine_FreeMouse(true);
    cine_EditorMessage("Welcome to the CIN Editor.");
}

void cine_EditModeStop() {
    Mouse_HideCursor();
    cine_FreeScreenFonts();
}

void cine_EditModeTick() {
    if (CineEditor.line_timer > 0) --CineEditor.line_timer;
    const bool typed = std::exchange(g_typing, input_IsTyping());
    if (typed || g_typing) g_keys.Hold();  // what is down belongs to the text, and so does the Enter that ends it
    if (g_typing) return;

    cine_StepPrompts();
    if (g_keys.GoesDown(kKeyEnter)) Enter();
    RunKeys(kAlwaysKeys);
    if (!CineEditor.prompt_open) RunKeys(kKeys);
    cine_StepEditorMouse();
    cine_StepEditorCamera();
    g_keys.EndTick();
}

CineEvent* cine_SelectedEvent() {
    CineEvent* event = cine_FindEvent(CineEditor.selected);
    if (!event) CineEditor.selected = kNoCineEvent;
    return event;
}

void cine_FreeMouse(bool free) {
    CineEditor.mouse_free = free;
    if (free) {
        Mouse_Unclip();
        Mouse_ShowCursor();
        Mouse_CenterCursor();
    } else {
        Mouse_HideCursor();
        Mouse_ClipToWindow();
        input_PollMouse();
    }
}

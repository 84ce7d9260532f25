// cine/editor/editor.h
//
// The cinematic editor of a running mission. The console line "CINEDIT" opens and closes it. It has two faces on the
// same events: a window that lists them, with a dialog for each (editor/window.cpp), and the edit mode, which shows the
// cameras and a time line in place of the game's picture and takes keys and mouse (editor/edit_mode.h).
//
// While it is open the editor's clock moves the cinematic, not the player's.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "cine/event.h"
#include "core/types.h"
#include "glib/points.h"

// An event's bar on the time line, in pixels.
struct CineBar {
    int left, top, right, bottom;
    CineEventId event;
};

// One answer for each question that a new event asks.
struct CineAnswer {
    std::string text;
    int32_t value = 0;
    float real = 0;
    Placement key = {};
};
inline constexpr int kMostPrompts = 7;

// What the mouse or the movement keys change until Enter confirms it.
enum class CinePick { kNone, kFade, kBeginKey, kEndKey, kBothKeys };

// Which end of a bar the mouse holds.
enum class CineEdge { kNone, kStart, kEnd };

struct CineEditorState {
    bool open = false;
    int32_t tick = 0;  // the editor's clock

    // The edit mode
    bool mode_on = false;
    bool mouse_free = false;  // the system's cursor is shown; else the mouse turns the camera
    Placement camera = {};    // the editor's own, which flies freely; zero until the mission's first opening
    GPoint cursor = {};

    std::array<std::string, 4> lines;  // of status, the newest last
    int32_t line_timer = 0;            // ticks until the oldest goes

    bool all_cameras = false;   // three small views and the output, in place of one large view
    bool shows_output = false;  // in the large view
    bool shows_fields = false;  // of the selected event, all at once; Enter changes none of them
    float zoom = 1;             // of the time line
    int32_t origin = 0;         // the tick at its left end
    std::vector<CineBar> bars;

    // A new event: its type, how many of its questions have been answered, and how.
    std::optional<CineEventType> new_type;
    bool asking = false;
    int prompt = 0;
    std::array<CineAnswer, kMostPrompts> answers;

    CineEventId selected = kNoCineEvent;
    int field = 0;  // of its type's prompts

    bool prompt_open = false;
    CinePick pick = CinePick::kNone;
    int32_t picked_fade = 1;
    CineBar held_bar = {};  // whose edge is under the cursor, or dragged
    CineEdge edge = CineEdge::kNone;
    bool dragging = false;
};
inline CineEditorState CineEditor;

// Opens both faces, or closes them. Alone only.
void cine_ToggleEditor();

// Closes the editor, when it is open, and keeps the cinematic as it is in a file NAME.oln, or NAME.end.oln. The clock
// and the camera stay where they are until it is opened again.
void cine_CloseEditor();

// For another mission, whose map is another.
void cine_ForgetEditorCamera();

// Call every tick, after the keys.
void cine_EditorTick();

// Moves the clock and brings the cinematic there. Backwards, it is played again from the start.
void cine_EditorSeek(int32_t ticks);

void cine_EditorMessage(std::string_view text);

// Reads a script anew, a loose file before the archive's; an empty name is the mission's own.
void cine_EditorLoad(std::string_view file);

// True when it was written. Tells the author how it went.
bool cine_EditorSave();

// "minutes:seconds:ticks". Parts that are no numbers read as 0, and a number alone as minutes.
std::string cine_FormatTicks(int32_t ticks);
int32_t cine_ParseTicks(std::string_view text);

// Takes all events away.
void cine_EditorClear();

// A new cinematic for so many cameras, all at the mission's camera marker, with cross-fades between them.
void cine_NewFromCamera(int cameras);

// Where the mission's camera marker stands, a little above the ground; the editor's camera when it has none.
Placement cine_MarkerCameraKey();

// browser/window_roles.h
//
// The windows that have a special part just now, of the whole browser, and the rule by which windows are freed: only
// when no message is under way.
#pragma once

#include <optional>

#include "glib/points.h"

class _Window;

// A window that is freed leaves all of these.
struct WindowRoles {
    _Window* focus = nullptr;          // hears all keys
    _Window* capture = nullptr;        // hears all of the mouse, alone
    _Window* mouse_watcher = nullptr;  // also hears all of the mouse
    _Window* overlay = nullptr;        // a MODAL window: only its tree can be worked
    _Window* under_mouse = nullptr;    // in this frame
    _Window* pressed = nullptr;        // took the last press, so no other is clicked by it

    // Where that press was, in page units. None since it has brought up, or taken away, a screen or windows: what then
    // lies under the mouse is not what he has pressed.
    std::optional<GPoint> pressed_at;
};
inline WindowRoles WndRoles;

// The overlay, unless it is hidden, itself or through a parent.
_Window* wnd_ShownOverlay();

// Lives while a message or an update is on its way through the windows.
struct DispatchScope {
    DispatchScope() { ++depth; }
    ~DispatchScope() { --depth; }
    DispatchScope(const DispatchScope&) = delete;
    DispatchScope& operator=(const DispatchScope&) = delete;

    static inline int depth = 0;
};

// Frees what wnd_Delete took out, unless a message is under way.
void wnd_FreeDeleted();

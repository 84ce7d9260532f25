// platform/window.h
//
// The game's one window. It shows a picture of the size the game chose: framed, pixel for pixel, or as a
// borderless window over the whole of one monitor with the picture scaled into it. The desktop's mode never changes.
//
// Without a display the window exists all the same, unseen. Without a window every operation is harmless.
// What happens to the window arrives as messages (platform/message.h).
#pragma once

#include <cstdint>

struct PlMessage;

struct PlSize {
    int width = 0;
    int height = 0;
    bool operator==(const PlSize&) const = default;
};

// From the top left corner, y downwards.
struct PlPoint {
    int x = 0;
    int y = 0;
    bool operator==(const PlPoint&) const = default;
};

struct PlArea {
    PlPoint origin;
    PlSize size;
    bool operator==(const PlArea&) const = default;
};

enum class PlWindowStyle { kFramed, kFullScreen };

// Receives the window's messages, on the thread that pumps them.
using PlWindowProc = intptr_t (*)(const PlMessage&);

// There is a desktop on which a window can be seen.
bool pl_HasDisplay();

// Of the monitor that the window is on; of the first one while there is no window.
PlSize pl_DesktopSize();

// Opens a framed window of fixed size, in front of the others. `client` is the part inside the frame.
bool pl_CreateWindow(const char* caption, PlArea client, PlWindowProc proc);

// Takes the window off the screen and sends it kDestroy, its last message. The graphics device can go on
// using it until pl_ReleaseWindow.
void pl_DestroyWindow();

// Lets go of the window and the display. The graphics device must be gone by now.
void pl_ReleaseWindow();

// True from pl_CreateWindow to pl_DestroyWindow.
bool pl_HasWindow();

// Sets the size of the picture, in whose pixels mouse positions count, and how the window shows it. A framed window has
// that size too, unless the desktop is smaller.
void pl_SetWindowMode(PlSize picture, PlWindowStyle style);
PlSize pl_PictureSize();

// The largest area of the picture's shape in the middle of `surface`: where the picture goes, with black around it.
PlArea pl_FitPicture(PlSize picture, PlSize surface);

// Moves a framed window to the middle of its monitor, but never its top left corner off it.
void pl_CentreWindow();

// Under a tiling window manager the window stays, but it leaves full screen for this all the same.
void pl_MinimiseWindow();
// As it was before pl_MinimiseWindow.
void pl_RestoreWindow();
bool pl_IsWindowMinimised();

// Restores the window when it is minimised and brings it to the front.
void pl_RaiseWindow();

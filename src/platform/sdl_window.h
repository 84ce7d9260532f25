// platform/sdl_window.h
//
// The window as SDL knows it, for the other files of platform/. The game's rooms never include this.
#pragma once

struct SDL_Window;
union SDL_Event;

// Starts SDL's video part when it is not running. Without a display, and without a driver named in
// SDL_VIDEODRIVER, that is the driver which shows nothing and has no OpenGL.
bool pl_StartVideo();

// Null before pl_CreateWindow and after pl_ReleaseWindow. Its flags hold SDL_WINDOW_OPENGL when the machine
// has OpenGL; when they don't, only the device that draws nothing can run.
SDL_Window* pl_SdlWindow();

// A window that was really minimised comes back in full screen by itself, and need not be helped.
void pl_OnWindowMinimised();

// Turns one event into the window's messages. The pump does this by itself; a dialog that reads SDL's
// queue hands over the events that are not meant for it.
void pl_TakeEvent(const SDL_Event& event);

// glib/load_screen.h
//
// The loading screen: a picture over the whole display, and a gauge. Whoever loads for long reports progress, and the
// screen redraws itself from within that call; without a picture nothing is drawn, so a loader need not ask.
#pragma once

struct PffImage;

// Takes a copy of a 32-bit picture in place of the one before.
void vid_CreateLoadScreen(const PffImage& picture);
void vid_ReleaseLoadScreen();

// These two draw into a scene that the caller has begun.
void vid_DrawLoadScreenImage();
void vid_DrawLoadGauge(int percent);

// Pumps the window's messages and shows a whole frame. The gauge moves by one percent a frame, and creeps on up to ten
// past `percent` during a long step; a call that brings no news draws at most every 100 ms.
void vid_DrawLoadProgress(int percent);

// The same with the last percentage, for loaders that don't know how far the whole load is.
void vid_RedrawLoadProgress();

// Shows "mnurelod.pcx" while the menus come back after a mission.
void vid_ShowReloadScreen();

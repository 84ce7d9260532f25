// stubs/glib_video.cpp
//
// Stands in for the video system: every step succeeds and nothing is drawn.
#include "glib/level_graphics.h"
#include "glib/load_screen.h"
#include "glib/video.h"
#include "glib/video_test.h"

bool vid_InitDeviceList() { return true; }
void vid_Shutdown() {}
bool vid_SetDisplayMode(int mode) {
    VideoSystem.mode = mode;
    return true;
}
void vid_ComputeBudgets() {}
void vid_RecreateDynamicBuffers() {}
void vid_LostDevice() {}

bool vid_ListDevices() { return true; }
bool vid_DeviceChanged() { return false; }
bool vid_RunVideoTest() { return true; }

void vid_DrawLoadProgress(int) {}
void vid_RedrawLoadProgress() {}

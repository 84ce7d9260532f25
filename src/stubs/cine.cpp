// stubs/cine.cpp
//
// Stands in for cine/ until it is built. Without a summary to show, a mission that has ended is left at once.
#include "cine/cinematics.h"
#include "session/session.h"

void cine_Start(std::string_view) {}
void cine_StartSuccessSequence() { MissionRun.leave_requested = true; }
void cine_StartEndSequence() { MissionRun.leave_requested = true; }
void cine_Frame() {}
void cine_Clear() {}
void cine_FreeFonts() {}
bool cine_IsPlaying() { return false; }
bool cine_UsesOwnCamera() { return false; }
Placement cine_CameraPos() { return {}; }
bool cine_OnKey(int32_t) { return false; }
void cine_RenderExtraViewsHook() {}
void cine_RenderMainViewHook() {}
void cine_RenderOverlayHook() {}

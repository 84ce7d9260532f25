// session/input/force_feedback.h
//
// Force feedback: the effects played on the joystick, and a status block that other programs may read.
#pragma once

struct FfDeviceId;

// False when the joystick has no force feedback.
bool ff_Init();

// Null selects none.
void ff_SelectDevice(const FfDeviceId* device);

// Effects rest while the window is inactive.
void ff_OnActivate(bool inactive);

void ff_StopAll();
void ff_Shutdown();

// The status block.
void ffb_Init();
void ffb_Clear();
void ffb_Shutdown();

// session/joystick.h
//
// The joysticks that are attached.
#pragma once

void joy_Init();
void joy_Shutdown();

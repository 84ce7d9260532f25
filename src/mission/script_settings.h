// mission/script_settings.h
//
// Variables of the mission script that other rooms obey.
#pragma once

inline bool AutoGainSwitch = true;  // "autogain": the eye adapts to the light that it looks into

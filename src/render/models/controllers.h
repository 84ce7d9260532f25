// render/models/controllers.h
//
// What a model's controllers (render/models/gpm_controller.h) stand at now: colours, opacity, angles, sliding and
// turning textures. Each follows a control register, or a waveform that runs with the controllers' clock.
#pragma once

#include "render/models/gpm_controller.h"

// Milliseconds. The draw lists set it whenever they are given a model.
inline uint32_t ControllerClock = 0;

// The clock in 1/256 s, the unit of the controllers' rates.
inline uint32_t modelgpm_ControllerTime() { return static_cast<uint32_t>(uint64_t{ControllerClock} * 256 / 1000); }

// Red, green and blue from 0 to 1; alpha is 0. Black without a source.
Vec4 modelgpm_EvalColorCtrl(const GpmColorController& controller);
Argb modelgpm_GetControllerRGB(const GpmColorController& controller);  // the same as 0x00RRGGBB

// Start and end count in 1/255. 1 without a source.
float modelgpm_EvalScalarCtrl(const GpmController& controller);

// 256 times a value between start and end. 0 without a source.
float modelgpm_EvalValueCtrl(const GpmController& controller);

// Takes (u, v, 1) to the animated coordinates. `time` is in 1/256 s.
Mat4 modelgpm_CalcTexMatrix(const GpmController& u, uint32_t time, const GpmController& v);

// 0x00RRGGBB. Each channel is held within 0 to 1.
Argb color_FromFloatRGB(float red, float green, float blue);

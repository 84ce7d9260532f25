// render/models/gpm_controller.h
//
// Controllers make a value of a model change over time: an angle, a colour, a texture's offset. Each runs from its
// start to its end value, following either a waveform or one of the global control registers.
#pragma once

#include "core/types.h"

// Sources. Those that are not named here are waveforms, chosen by their low four bits.
inline constexpr uint8_t kGpmSourceNone = 0;
inline constexpr uint8_t kGpmSourceConstant = 24;   // stays at the start value
inline constexpr uint8_t kGpmSourceRegister = 113;  // from this source on, the index names a register

// What start and end values mean to the parts of a model.
inline constexpr int16_t kGpmFullTurn = 16384;
inline constexpr int16_t kGpmUnit = 256;  // a scale of 1, a slide of one metre

struct GpmController {
    uint8_t source;
    uint8_t index;  // a waveform's phase, or a register: the model's own number in a file, the global one once loaded
    uint16_t rate;  // 1/256 cycles a second
    int16_t start, end;
};
static_assert(sizeof(GpmController) == 8);

struct GpmColorController {
    uint8_t source;
    uint8_t index;
    uint16_t rate;
    Argb start, end;
};
static_assert(sizeof(GpmColorController) == 12);

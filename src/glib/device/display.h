// glib/device/display.h
//
// From a display mode, as the player chooses it, to the formats and parameters that the device is made with.
// Every step is written into the log, which is what a player sends in when the game does not start.
#pragma once

#include <optional>
#include <vector>

#include "glib/glib.h"
#include "platform/gfx/adapters.h"

struct GDisplay {
    gfx::PresentParams params;
    int stencil_bits = 0;
    std::vector<int> antialias_samples;  // of anti-aliasing modes 1, 2, ...
};

namespace Ghw {

// "c32_d32" and its like, for the log.
const char* ModeTypeName(GModeType type);

// Takes the best formats that the adapter offers for the mode's type, or for a poorer type. Nothing when none will do.
std::optional<GDisplay> ChooseDisplay(const gfx::Adapters& adapters, const GDisplayMode& mode);

}  // namespace Ghw

// The sample counts, up to 4, in which the adapter offers that back buffer.
std::vector<int> CheckAAModes(const gfx::Adapters& adapters, gfx::Format back_buffer);

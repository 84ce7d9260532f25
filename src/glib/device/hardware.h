// glib/device/hardware.h
//
// What the library found out about the adapter when it made the device. For the library's own files:
// the game asks through glib/device/caps.h and glib/device/ghw.h.
#pragma once

#include <string>

#include "glib/device/display.h"
#include "glib/device/vendor_rules.h"

struct GHardware {
    int adapter = 0;
    GDisplay display;
    GWorkarounds workarounds;
    GGuid guid = {};
    bool certified = false;
    bool dxt1 = false, dxt3 = false, dxt5 = false;
    uint32_t video_memory = 0;    // bytes; 0 while unknown
    uint32_t texture_memory = 0;  // bytes that were free when the device was made
    int max_anisotropy = 1;
    int max_texture_side = 256;
    int usable_stages = 1;  // of a material's six
};

namespace Ghw {

const GHardware& Hardware();

// With 0, clears leave the stencil alone and no stencil mode is sent. Answers the number before.
int ExchangeStencilBits(int bits);

// The capability record of an adapter with these abilities.
GDisplayCaps DescribeAdapter(const gfx::Caps& abilities, const GHardware& hardware);

// The lines on processor and memory at the top of the log.
std::string ProcessorReport();

}  // namespace Ghw

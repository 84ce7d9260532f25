// glib/device/gamma.cpp
#include <algorithm>
#include <cmath>

#include "glib/device/frame.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"

namespace {

using Ramp = std::array<uint16_t, 256>;

// Builds a table of 256 brightness levels from a gamma value and gives it to the device if there
// is one. Without a device the value and the table are kept, and ResendGamma sends them later.
constexpr double kBrightest = 65535;

Ramp BuildRamp(double gamma) {
    Ramp ramp;
    const double top = std::pow(static_cast<double>(ramp.size() - 1), gamma);
    if (!(gamma > 0) || !std::isfinite(top)) return BuildRamp(1);  // a mistyped setting must not blank the screen
    for (size_t level = 0; level < ramp.size(); ++level) {
        // The scale brings level 255 to 65535 for any gamma. With gamma 1 a step is 257, so level
        // 128 gives 32896.
        const double value = kBrightest / top * std::pow(static_cast<double>(level), gamma);
        // Rounding may carry the top level just past 65535, which 16 bits cannot hold.
        ramp[level] = static_cast<uint16_t>(std::min(value, kBrightest));
    }
    return ramp;
}

float g_gamma = 1;
Ramp g_ramp = BuildRamp(g_gamma);

}  // namespace

void GLib::SetGamma(float gamma) {
    Ghw::Printf("Setting Gamma to %3.2f\n", gamma);
    g_gamma = gamma;
    g_ramp = BuildRamp(gamma);
    if (GetDevice()) GetDevice()->SetGammaRamp(g_ramp);
}

void Ghw::ResendGamma() { GLib::SetGamma(g_gamma); }

std::span<const uint16_t, 256> Ghw::GammaRamp() { return g_ramp; }

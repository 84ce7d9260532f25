// glib/device/fog.cpp
#include <cmath>

#include "glib/device/render_states.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"

namespace {

// Keeps a near and a far fog range with a fog colour, and sends them to the device as the fog mode
// changes. SetFogRange fills both ranges but sends nothing: they reach the device when SetFogMode
// next moves to another range, or through ResendFog. The colour part of a mode goes into the
// desired render states instead, and is sent from there.
struct FogRange {
    gfx::Fog table_mode = gfx::Fog::None;
    gfx::Fog vertex_mode = gfx::Fog::None;
    bool by_distance = false;  // from the eye, not along the line of view
    float start = 0;
    float end = 0;
    float density = 0;
};

constexpr int kColorsPerRange = 4;
constexpr int kLastFogMode = kFogNoRange + kFogWhite;
constexpr float kFarRangeFactor = 3;
constexpr FogRange kOutOfSight = {.vertex_mode = gfx::Fog::Linear, .start = 1000, .end = 1001};

// At the end of its range exponential fog lets 1/64 through.
constexpr double kOpacityAtEnd = 64;

FogRange g_near;
FogRange g_far;
gfx::Argb g_own_color = 0;
int g_mode = kFogUnset;

// Rounds down, so that kFogUnset has a range of its own.
int RangeOf(int mode) { return mode & ~(kColorsPerRange - 1); }

gfx::Argb ColorOf(int mode) {
    // Leaves the colour part, 0 to 3: mode 6 has range 4 and colour 2. The mask in RangeOf needs
    // kColorsPerRange to stay a power of two.
    switch (mode - RangeOf(mode)) {
        case kFogGrey: return 0xFF7F7F7F;
        case kFogBlack: return 0xFF000000;
        case kFogWhite: return 0xFFFFFFFF;
        default: return g_own_color;
    }
}

FogRange MakeRange(float start, float end, GFogCurve curve) {
    if (curve == GFogCurve::Linear)
        return {.vertex_mode = gfx::Fog::Linear, .by_distance = true, .start = start, .end = end};

    // Exponential fog goes to the table where the display has table fog, else to the vertices. The
    // other mode stays None, so one of the two is at work.
    FogRange range = {.start = start, .end = end, .density = GLib::FogDensity(end)};
    (GLib::GetDisplayInfo().table_fog ? range.table_mode : range.vertex_mode) = gfx::Fog::Exp;
    return range;
}

void SendRange(int range_mode) {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    if (range_mode == kFogNoRange) {
        device->SetRenderState(gfx::RS::FogTableMode, gfx::Fog::None);
        device->SetRenderState(gfx::RS::FogVertexMode, gfx::Fog::None);
    }
    // The range of kFogUnset ends here too and leaves the device as it was.
    if (range_mode != kFogNear && range_mode != kFogFar) return;

    const FogRange& range = range_mode == kFogNear ? g_near : g_far;
    device->SetRenderState(gfx::RS::FogTableMode, range.table_mode);
    device->SetRenderState(gfx::RS::FogVertexMode, range.vertex_mode);
    device->SetRenderState(gfx::RS::RangeFogEnable, range.by_distance);
    device->SetRenderState(gfx::RS::FogStart, range.start);
    device->SetRenderState(gfx::RS::FogEnd, range.end);
    device->SetRenderState(gfx::RS::FogDensity, range.density);
}

}  // namespace

void GLib::SetFogRange(float start, float end, GFogCurve curve) {
    // Equal bounds make no usable range, and with both at 0 FogDensity would divide by zero.
    // Otherwise the far range stretches the end alone: 10 to 100 becomes 10 to 300.
    g_near = start == end ? kOutOfSight : MakeRange(start, end, curve);
    g_far = start == end ? kOutOfSight : MakeRange(start, kFarRangeFactor * end, curve);
}

// Exponential fog lets exp(-density * distance) through, so ln 64 / end leaves 1/64 at the end.
// For an end of 100 that is 4.159 / 100, about 0.0416.
float GLib::FogDensity(float end) { return static_cast<float>(std::log(kOpacityAtEnd) / end); }

void GLib::SetFogMode(int mode) {
    // Has to be compared before g_mode takes the new value. A change of colour alone sends no
    // range.
    if (RangeOf(mode) != RangeOf(g_mode)) SendRange(RangeOf(mode));
    if (mode >= 0 && mode <= kLastFogMode) Ghw::DesiredStates().fog_color = ColorOf(mode);
    Ghw::ApplyFogColor();
    g_mode = mode;
}

// Replaces the colour of the current mode as well, until the next SetFogMode. It is sent with the
// next ApplyStates or ApplyFogColor.
void GLib::SetFogColor(gfx::Argb color) { g_own_color = Ghw::DesiredStates().fog_color = color; }

void Ghw::ResendFog() { SendRange(RangeOf(g_mode)); }

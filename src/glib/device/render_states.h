// glib/device/render_states.h
//
// The render-state cache, for the library's own files. Materials write what they want into the desired states;
// Ghw::ApplyStates then sends what differs from the states that the device was last sent.
#pragma once

#include "glib/materials/material.h"

enum class GStageFilter : uint8_t { Point, Bilinear, Mipmapped };  // the last as the filter mode says

struct GSampling {
    GStageFilter filter = GStageFilter::Point;
    bool clamp = false;
};

struct GRenderStates {
    bool depth_write = false;
    bool depth_test = false;
    bool alpha_test = false;
    bool fog = false;
    bool specular = false;
    std::array<GSampling, kMaterialStages> stages;
    gfx::Argb texture_factor = 0;
    GStencilMode stencil = GStencilMode::Keep;
    gfx::Argb fog_color = 0;
    gfx::Cull cull = gfx::Cull::None;
};

namespace Ghw {

GRenderStates& DesiredStates();

// Turns the state bits of a material's flag word into desired states.
void DesireMaterialStates(uint32_t flags, GStencilMode stencil);

// Sends the desired fog colour without waiting for the next material.
void ApplyFogColor();

// The next ApplyStates sends everything.
void ForceStates();

// The same for stage setups and for coordinate modes.
void ForceStageStates();
void ForceTexGen();

// For a device that is new or has been reset: the states that no material sets, and what the game had chosen of
// alpha test and fog.
void SendBaseStates();
void ResendFog();

}  // namespace Ghw

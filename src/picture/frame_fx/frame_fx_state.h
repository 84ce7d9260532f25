// picture/frame_fx/frame_fx_state.h
//
// The inside of FrameFX, shared by its source files: what it owns, and the one kind of pass that all effects are made
// of.
#pragma once

#include <array>

#include "glib/buffers.h"
#include "glib/held.h"
#include "platform/gfx/resources.h"

class GMaterial;
class GTexRT;
class GTexture;

inline constexpr int kFrameFxSmallSide = 256;  // of the two small targets

// What a pass makes of its taps, and how that meets the target.
enum class FrameFxMaterial {
    kMean,         // their mean; replaces
    kMeanBlended,  // their mean, blended in by pixel constant 0, or without shaders by the pass's alpha
    kAlphaSum,     // each weighted by its alpha
    kBlurSum,      // a brightening blur, added
    kMeanAdded,    // their mean times the alpha of pixel constant 0, added
    kGlowBlur,     // the bloom's blur, added
    kEdgeBlended,  // their mean, blended in by the vertices' alpha
    kGreenView,    // their brightness, in green
    kScanLines,    // one tap times the pass's colour; multiplies, doubled
    kCount,
};

struct FrameFxState {
    int level = 0;
    bool pixel_shaders = false;
    bool disabled = false;
    bool bloom_disabled = false;
    gfx::Filter copy_filter = gfx::Filter::Linear;  // Point once a linear copy has failed

    struct Failures {
        int back_buffer = 0, surface = 0, blit = 0, select = 0;
    } failures;

    GTexRT* alt_texture = nullptr;  // the copy of the frame: the next powers of two below the screen's sides
    GTexRT* target_a = nullptr;     // the copy reduced
    GTexRT* target_b = nullptr;     // for blurring to and fro
    gfx::Ref<gfx::Surface> alt_buffer;

    GDynamicVB quads;
    std::array<gfx::Ref<gfx::Shader>, 6> shaders;
    std::array<GHeld<GMaterial>, static_cast<size_t>(FrameFxMaterial::kCount)> materials;  // null: not on this path
    GHeld<GTexture> scan_lines;
};

extern FrameFxState FrameFx;

enum class FrameFxQuad { kTap, kBlur, kCross, kOffset };  // see frame_fx_quads.h

// One transfer of a picture: `count` quads, each with its taps turned `angle_step` further.
struct FrameFxPass {
    GTexture* source = nullptr;
    float base = 0.5f / kFrameFxSmallSide;
    GTexRT* target = nullptr;  // one of the small ones, which is cleared first; null for the current viewport
    bool narrow = false;
    FrameFxMaterial material = FrameFxMaterial::kMean;
    FrameFxQuad quad = FrameFxQuad::kTap;
    int angle = 0;  // degrees, from straight down towards the right
    int angle_step = 0;
    int count = 1;
    float scale = 0;  // the length of a step between taps, in texture coordinates
    gfx::Argb color = 0x808080;
    int alpha = 255;  // of fixed-function tap quads
};

// A pass whose source or material does not exist is not drawn.
void GenericTransferPS11(const FrameFxPass& pass);
void GenericTransferFFP(const FrameFxPass& pass);

// Makes the alt buffer the render target, cleared to black. False, and counted, when the device refuses.
bool framefx_SelectAltBuffer();

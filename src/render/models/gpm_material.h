// render/models/gpm_material.h
//
// A model's material: the effect that draws it, the textures that the effect reads, and the controllers that animate
// its colours and texture coordinates. The reader fills in what the file says; modelgpm_BindMaterial
// (render/drawing/material_binding.h) then finds the effect and loads the textures.
#pragma once

#include <array>
#include <span>

#include "render/models/gpm_controller.h"

class GTexture;

// What a stage's texture is for. The numbers are the slots of the effect parameters that take it.
enum class GpmStageKind : uint8_t {
    kNone = 0,
    kDiffuse1 = 1,
    kDiffuse2 = 2,
    kNormal1 = 8,
    kNormal2 = 9,
    kHorizon = 10,
    kOcclusion = 11,
    kSpecularControl = 12,
};

// How the texture is made from the file that the stage names.
enum class GpmTextureSource : uint8_t {
    kImage = 0,
    kSimpleImage = 1,  // never replaced by a .dds; a PCX becomes an alpha mask
    kMarkedImage = 2,  // like kImage, but always with the flag that TGA images get
    kNormalsFromAlpha = 4,
    kNormalsFromAlpha2 = 5,
    kHorizonFromAlpha = 6,
    kWhiteAmbient = 7,
    kMarkedImage2 = 8,
    kStoredNormals = 16,  // these three are chunk files
    kStoredHorizon = 17,
    kStoredAmbient = 18,
};

struct GpmStage {
    char name[16] = {};  // of the image file
    GpmStageKind kind = GpmStageKind::kNone;
    GpmTextureSource source = GpmTextureSource::kImage;
    bool is_frame = false;        // shown only while the material's animation stands at `frame`
    bool takes_override = false;  // gives way to the texture that the caller of a draw supplies
    uint8_t frame = 0;
    GTexture* texture = nullptr;  // the graphics layer's; null while the material is not bound
};

// The effect parameter that a colour goes to.
enum class GpmColorSlot : uint8_t { kNone = 0, kReflect = 1, kSelfLum = 2 };

enum class GpmFrameSource : uint8_t { kTime = 0, kRegister = 1 };  // with any other, frame 0 stays

inline constexpr int kGpmMaxStages = 24;
inline constexpr int kGpmNoEffect = -1;

struct GpmMaterial {
    char name[32] = {};  // of its effect
    int stage_count = 0;
    std::array<GpmStage, kGpmMaxStages> stages;

    bool alpha_test = false;
    bool alpha_test_inverted = false;
    bool two_sided = false;
    uint8_t alpha_reference = 0;

    uint8_t frame_count = 0;  // 0: the textures are not animated
    GpmFrameSource frame_source = GpmFrameSource::kTime;
    uint16_t frame_period_ms = 1;  // never 0
    uint8_t frame_register = 0;

    GpmController texture_u = {}, texture_v = {};
    GpmController scalar = {};
    std::array<GpmColorController, 2> color_controllers = {};
    std::array<GpmColorSlot, 2> color_controller_slots = {};
    std::array<Argb, 2> constant_colors = {};
    std::array<GpmColorSlot, 2> constant_color_slots = {};

    // The first four registers that its controllers read, then zeros. A draw list saves their values with each item.
    std::array<uint8_t, 4> registers = {};

    bool needs_effects = false;  // its effect uses vertex shaders

    // Its entry of the effect library, which also holds its techniques. A material without one is not drawn.
    int effect_index = kGpmNoEffect;

    std::span<GpmStage> Stages() { return std::span(stages).first(stage_count); }
    std::span<const GpmStage> Stages() const { return std::span(stages).first(stage_count); }
};

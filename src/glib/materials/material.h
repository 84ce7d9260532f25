// glib/materials/material.h
//
// A material says how the next draws look: which textures lie on the six stages, how they are combined and
// blended, where their coordinates come from, and the states of depth, fog, culling and lighting.
//
// Make one with a factory below, select it before drawing, and free it, or leave that to Ghw::DestroyAllObjects.
// In place of fixed textures a material may name global slots, which its user fills before selecting it.
// Making a material empties all slots: fill them afterwards.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "core/types.h"
#include "glib/materials/material_flags.h"
#include "glib/materials/stage_setup.h"
#include "glib/object.h"
#include "glib/result.h"

class GTexture;

// The global texture slots. Several users share a slot; each fills it anew before it draws.
inline constexpr int kSlotNone = 0;
inline constexpr int kSlotMain = 1;  // the terrain's tile, a plant, the source of a post effect
inline constexpr int kSlotDetail = 2;
inline constexpr int kSlotDistortion = 2;  // the picture behind distorting particles and trails
inline constexpr int kSlotBlend = 3;
inline constexpr int kSlotSecondDetail = 4;  // under water: the waves
inline constexpr int kSlotDetailC2 = 5;
inline constexpr int kSlotDetailC3 = 6;
inline constexpr int kSlotBump = 8;  // while a tile is painted: the normals of its quadrant
inline constexpr int kSlotLightCube = 16;
inline constexpr int kSlotLightSpot = 22;
inline constexpr int kSlotLightFalloff = 23;
inline constexpr int kSlotClip = 25;
inline constexpr int kSlotShadow = 28;
inline constexpr int kSlotShadowDepth = 29;
inline constexpr int kGlobalSlotCount = 32;

extern std::array<GTexture*, kGlobalSlotCount> GlobalTextures;

// The global texture transforms, shared in the same way.
inline constexpr int kMatrixNone = 0;
inline constexpr int kMatrixModel = 1;
inline constexpr int kMatrixA = 8;  // terrain detail, the first cloud layer, distortion
inline constexpr int kMatrixB = 9;  // second terrain detail, the second cloud layer
inline constexpr int kMatrixFoliage = 12;
inline constexpr int kMatrixShadow = 12;
inline constexpr int kMatrixShadowDepth = 13;
inline constexpr int kMatrixClip = 15;
inline constexpr int kMatrixLightVector = 16;
inline constexpr int kMatrixLightAcross = 17;
inline constexpr int kMatrixLightUp = 18;
inline constexpr int kTexTransformCount = 24;

extern std::array<Mat4, kTexTransformCount> TexTransforms;

// Where a stage's texture coordinates come from. Modes that end in 2D, 3D or Projected run them through the stage's
// matrix; positions and reflections are in camera space.
enum class GTexGen : uint8_t {
    Keep = 0,  // in a material: the stage stays as it is
    OwnSet = 1,
    Set0 = 2,
    Set1 = 3,
    Set2 = 4,
    Set3 = 5,
    Set0To2D = 6,
    Set1To2D = 7,
    OwnSet2D = 8,
    OwnSet3D = 9,
    Position2D = 12,
    Position3D = 13,
    PositionProjected = 14,
    Reflection2D = 16,
    Reflection3D = 17,
    ReflectionProjected = 18,
};

// What drawing does to the stencil. The last two draw only where it differs from 0.
enum class GStencilMode { Keep, Replace, Increment, Decrement, ReplaceWhereSet, KeepWhereSet };

struct GLighting {
    bool enabled = false;
    gfx::ColorSource diffuse = gfx::ColorSource::Material;
    gfx::ColorSource emissive = gfx::ColorSource::Material;
    gfx::ColorSource ambient = gfx::ColorSource::Material;
};
inline constexpr GLighting kLitByMaterial = {.enabled = true};

class GMaterial : public GObject {
public:
    GMaterial();

    // From stage 0 on; the other stages keep what they have. Once slots are set, they alone count.
    void SetTextures(std::span<GTexture* const> textures);
    void SetSlots(std::span<const int> slots);

    // The flag word, with a setup for one texture, for two, or of the caller's own. All three empty the global slots.
    // Beyond 1,024 different setups a material gets none, and leaves the stages as they are.
    void SetFlags(uint32_t flags);
    void SetFlags2(uint32_t flags, int second_key);
    void SetCustomSetup(const GStageSetup& setup, uint32_t flags);

    // `matrix` names one of TexTransforms. A stage that does not exist is ignored.
    void SetStageModes(int stage, GTexGen mode, int matrix = kMatrixNone);
    void SetAllStageModes(GTexGen mode, int matrix = kMatrixNone);
    // From now on the modes are ignored, and every stage takes its own coordinate set.
    void ClearStateBit4() { applies_stage_modes_ = false; }

    // A material that was never told about lighting leaves it as it is.
    void SetLighting(bool enabled, gfx::ColorSource diffuse = gfx::ColorSource::Material,
                     gfx::ColorSource emissive = gfx::ColorSource::Material,
                     gfx::ColorSource ambient = gfx::ColorSource::Material);
    void SetLightingPacked(const GLighting* lighting);  // null: off

    void SetStencilMode(GStencilMode mode) { stencil_mode_ = mode; }

    uint32_t Flags() const { return flags_; }
    const GStageSetup* Setup() const { return setup_; }
    GTexture* StageTexture(int stage) const;  // its own, or what its slot holds now

    void Select(uint32_t extra_flags) const;

    // The texture is about to be freed.
    void ForgetTexture(const GTexture* texture);

private:
    struct Stage {
        GTexture* texture = nullptr;
        uint8_t slot = kSlotNone;
        GTexGen mode = GTexGen::Keep;
        uint8_t matrix = kMatrixNone;
    };

    void UseSetup(uint32_t flags, const GStageSetup* setup);
    void BindTextures() const;
    void ApplyLighting(uint32_t extra_flags) const;
    void ApplyStageModes() const;

    std::array<Stage, kMaterialStages> stages_;
    bool uses_slots_ = false;
    bool applies_stage_modes_ = true;
    uint32_t flags_ = 0;
    const GStageSetup* setup_ = nullptr;
    GStencilMode stencil_mode_ = GStencilMode::Keep;
    std::optional<GLighting> lighting_;
};

// The built-in materials. All draw the vertices' colour, without a texture.
enum class GBuiltIn { Solid = 1, Blended = 2, Multiplied = 3, Multiplied2x = 4, BlendedNoDepthTest = 5, Added = 6 };

namespace GLib {

// Factories: null without a device. These three leave the stages' coordinates as the material before had them.
GMaterial* CreateMaterial(GTexture* texture, uint32_t flags);
GMaterial* CreateMaterialPair(GTexture* first, GTexture* second, uint32_t flags, int second_key);
GMaterial* CreateShaderMaterialFlags(int first_slot, int second_slot, uint32_t flags, int second_key);

// These give every stage its own coordinate set.
GMaterial* CreateMaterialStaged(GTexture* texture, uint32_t flags);
GMaterial* CreateMaterial2(GTexture* first, GTexture* second, uint32_t flags, int second_key);
GMaterial* CreateShaderMaterialKey(int slot, uint32_t flags);
GMaterial* CreateShaderMaterialStaged(int first_slot, int second_slot, uint32_t flags, int second_key);

// So do these, which take a setup of the caller's own. Textures may be null.
GMaterial* CreateShaderMaterial1(GTexture* texture, const GStageSetup& setup, uint32_t flags);
GMaterial* CreateCustomMaterial(GTexture* first, GTexture* second, const GStageSetup& setup, uint32_t flags);
GMaterial* CreateShaderMaterialTex(const std::array<GTexture*, 4>& textures, const GStageSetup& setup, uint32_t flags);
GMaterial* CreateShaderMaterial(const std::array<int, 4>& slots, const GStageSetup& setup, uint32_t flags);
GMaterial* CreateShaderMaterialTex2(const std::array<int, 6>& slots, const GStageSetup& setup, uint32_t flags);

// Null without a device. Ask anew after Ghw::DestroyAllObjects.
GMaterial* GetDefaultMaterial(GBuiltIn kind);
void CreateDefaultMaterials();

// `extra_flags` are states added to the material's own. GERR_BAD_OBJECT for null.
GResult SelectMaterial(const GMaterial* material, uint32_t extra_flags = 0);

// GERR_BAD_OBJECT for what is not a live material.
GResult FreeMaterial(GMaterial* material);
void FreeAllMaterials();

// Empties the global slots; the next selection sends all its stage states, blending and coordinate modes.
void ResetMaterialCache();

// A matrix that is given is sent even when the mode stays the same.
void SetTexGen(int stage, GTexGen mode, const Mat4* matrix = nullptr);

// Takes a texture that is about to be freed out of all materials and slots.
void ForgetTexture(const GTexture* texture);

}  // namespace GLib

// render/drawing/effect_library.h
//
// The effects that models are drawn with. The library compiles twelve fixed-function effects from the template
// "_ffp.fx", then every other ".fx" it finds, and keeps for each what the draw lists need without asking the effect:
// its techniques by type, the rules around each pass, and its parameters in numbered slots.
//
//     FxEffect& fx = fx_Effects()[std::max(fx_FindByName(material.name), 0)];
//     fx.Set(FxParam::kMatWorld, world);
//     fx.effect->Begin(*fx.Technique(FxType::kNormal).technique);
//
// What has been compiled of high-level shaders is kept in "shaders.dat", beside the settings.
//
// A rebuild replaces every entry and forgets the values of all parameters: keep names or indices, not pointers.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/gfx/effects/effect.h"

inline constexpr int kMaxFxEffects = 1024;  // further files are left out
inline constexpr int kMaxFxPasses = 8;      // further passes are never drawn
inline constexpr size_t kMaxFxNameLength = 31;
inline constexpr size_t kMaxFxDisplayNameLength = 127;

// The slots of an entry's parameters, each called in the effect files as it is here. Model files store the numbers
// of the textures as the kinds of their stages. data/packed/effects/scene.fxh says what the values mean.
enum class FxParam {
    kTexDiffuse1 = 1,
    kTexDiffuse2 = 2,
    kTexNormal1 = 8,
    kTexNormal2,
    kTexHorizon,
    kTexOcclusion,
    kTexSpecularCtrl,

    kTexCubeNormalize = 32,
    kTexCubeEnvironment,
    kTexCubeRotSpecular,
    kTexPhongMap,
    kTexClip1D,
    kTexSpot2D,
    kTexDepthGradWrite,
    kTexDepthGradTest,
    kTexAngleMap,
    kTexCurProj,
    kTexCookie,

    kMatWorldViewProj = 43,
    kMatWorld,
    kMatWorldView,
    kMatViewProj,
    kMatWorldInvTrans,
    kMatCamToWorldRot,
    kMatRotSpecular,
    kMatTexClipPlane,
    kVecTexClipPlane,
    kMatTexCoord1,
    kVecDepthMaskPlane,
    kFogStart,
    kFogRangeRecip,
    kFogDensity,

    kReflectColor = 57,
    kSelfLumColor,
    kAlphaGenValue,

    kCameraPos = 61,
    kDirLightVector,
    kDirLightColor,
    kHemiGroundColor,
    kHemiSkyColor,
    kAmbientColor,

    kColorSrcGlobalGain = 68,
    kPointLightCoord,
    kPointLightColor,
    kPointLightAtten,
    kPointLightRangeRecip,
    kPointLightCoordArray,
    kPointLightColorArray,
    kPointLightAttenArray,
    kCurNumPointLights,
    kShadowProjCenter,
    kShadowProjRangeRecip,
    kSpotLightProjMatrix,
    kTexProjMatrix1,
    kReflectBumpDepth,
    kSkinWorldMatrixArray,
    kSkinModelLightArray,
    kDisplaceAmount,
    kFloatTicks,
    kAlphaTestFlag,
};
inline constexpr size_t kFxParamSlots = 87;

// What a technique is for: its annotation `ttype`.
enum class FxType {
    kNormal,
    kShadow,        // the silhouette
    kOpaqueShadow,  // the silhouette, for which only opaque batches are drawn
    kClipped,       // cut off at the water, for the reflection; a copy of kNormal when the effect has none
    kGlow,          // the second pass, for the bloom
    kTerrain,       // textured like the ground beneath
};
inline constexpr size_t kFxTypes = 6;

// FxPass::flags
inline constexpr uint32_t kFxPassSetLightDirection = 0x001;  // the sun's, for each bone
inline constexpr uint32_t kFxPassLightArrays = 0x002;        // all plain lights at once
inline constexpr uint32_t kFxPassPerPointLight = 0x004;      // one draw for each plain light
inline constexpr uint32_t kFxPassPerProjector = 0x008;       // one draw for each projector light
inline constexpr uint32_t kFxPassWithoutProjector = 0x010;   // skipped when there is a projector light
inline constexpr uint32_t kFxPassWithProjector = 0x020;      // skipped when there is none
inline constexpr uint32_t kFxPassNoDepthWrite = 0x040;
inline constexpr uint32_t kFxPassDepthAlways = 0x080;
inline constexpr uint32_t kFxPassAlphaTestHalf = 0x100;  // reference 128, whatever the material says
inline constexpr uint32_t kFxPassAlphaTestZero = 0x200;  // reference 0

// FxTechnique::flags
inline constexpr uint32_t kFxUsesVertexShader = 0x1;  // draws from the model's secondary binding
inline constexpr uint32_t kFxUsesPixelShader = 0x2;
inline constexpr uint32_t kFxTakesTangents = 0x4;
inline constexpr uint32_t kFxUsesDeviceLights = 0x8;

// FxEffect::features
inline constexpr uint32_t kFxFeatureSelfLit = 0x1;     // only in the fixed-function effects
inline constexpr uint32_t kFxFeatureAlphaBlend = 0x2;  // likewise
inline constexpr uint32_t kFxFeatureDiffuse1 = 0x4;
inline constexpr uint32_t kFxFeatureDiffuse2 = 0x8;
inline constexpr uint32_t kFxFeatureNormal1 = 0x10;
inline constexpr uint32_t kFxFeatureNormal2 = 0x20;
inline constexpr uint32_t kFxFeatureHorizon = 0x40;
inline constexpr uint32_t kFxFeatureOcclusion = 0x80;
inline constexpr uint32_t kFxFeatureSpecularCtrl = 0x100;
inline constexpr uint32_t kFxFeatureDisplace = 0x200;
inline constexpr uint32_t kFxFeatureBlending = 0x1000;
inline constexpr uint32_t kFxFeatureReflect = 0x2000;
inline constexpr uint32_t kFxFeatureSkinned = 0x4000;
inline constexpr uint32_t kFxFeatureTangents = 0x8000;
inline constexpr uint32_t kFxFeatureAltUv = 0x10000;
inline constexpr uint32_t kFxFeatureSecondPass = 0x10000000;  // its batches also go to the glow list

struct FxPass {
    uint32_t flags = 0;
    int fog_mode = 0;  // for GLib::SetFogMode
};

struct FxTechnique {
    const gfx::EffectTechnique* technique = nullptr;  // null, with no passes, when the effect has none of the type
    int pass_count = 0;
    int type = 0;
    uint32_t flags = 0;
    std::array<FxPass, kMaxFxPasses> passes;
};

struct FxEffect {
    std::string name;  // what materials call it
    std::string display_name;
    uint32_t features = 0;
    uint32_t sort_key = 0;
    bool uses_vertex_shaders = false;
    bool mirrors = false;     // it reads the cube of the surroundings
    bool has_alt_uv = false;  // there is a variant, "<name>#UV", whose texture coordinates go through MatTexCoord1
    std::unique_ptr<gfx::Effect> effect;
    std::array<FxTechnique, kFxTypes> techniques;  // by type
    // Null where the effect lacks the parameter, or has it to itself and never reads it.
    std::array<gfx::EffectParameter*, kFxParamSlots> parameters = {};

    const FxTechnique& Technique(FxType type) const { return techniques[static_cast<size_t>(type)]; }

    // Any number may be asked for.
    gfx::EffectParameter* Parameter(FxParam slot) const {
        const size_t index = static_cast<size_t>(slot);
        return index < kFxParamSlots ? parameters[index] : nullptr;
    }
    bool Has(FxParam slot) const { return Parameter(slot) != nullptr; }

    // These do nothing for an empty slot.
    void Set(FxParam slot, float value) const;
    void Set(FxParam slot, const Vec4& value) const;
    void Set(FxParam slot, std::span<const Vec4> values) const;
    void Set(FxParam slot, const Mat4& value) const;
    void Set(FxParam slot, std::span<const Mat4> values) const;
    void Set(FxParam slot, gfx::Texture* texture) const;
};

// The setting `texfilter_level`, for the next build: 0 bilinear, 1 trilinear, 2 and above anisotropic.
void fx_SetFilterLevel(int texfilter_level);

// Builds the library anew: the fixed-function effects, then the files of `folder`; without one, those of
// `fallback_folder` and of the archives. Of two effects with one name the first stays. Files whose names begin with "_"
// are passed over. A file with a fault is left out, with a box that says why.
void fx_BuildLibrary(std::string_view folder, std::string_view fallback_folder);
void fx_ReleaseAll();

// Effects with like features stand together. Entry 0 serves materials whose effect is unknown.
// Empty before the first build and without "_ffp.fx".
std::span<FxEffect> fx_Effects();

// Null for an index that names no entry.
inline const FxEffect* fx_EffectAt(int index) {
    const std::span<const FxEffect> effects = fx_Effects();
    return index >= 0 && index < std::ssize(effects) ? &effects[index] : nullptr;
}

// The index, without regard to case; -1 when there is none.
int fx_FindByName(std::string_view name);

// The parameter `TestRelay`, of the first effect that has one: a blinking light for authors of effects. May be null.
gfx::EffectParameter* fx_TestRelay();

// Around a device reset.
void fx_ClearTextures();  // the three cubes
void fx_LostAll();
void fx_ResetAll();

enum class FxVariant { kPlain, kAltUv };

// Compiles one file and appends its entry, which holds until the table is sorted or released. Null when the file is
// missing, wrong, made by newer tools, or has a name that is taken; null as well when the device can draw none of its
// normal techniques, but then the entry stays, with nothing to draw, and sorts last.
FxEffect* fx_Compile(std::span<const std::string_view> macros, std::string_view path, FxVariant variant);

// The text of an effect file. Nothing when it is missing or not scrambled.
std::optional<std::string> fx_ReadScrambledFile(std::string_view path);

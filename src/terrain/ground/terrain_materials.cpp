// terrain/ground/terrain_materials.cpp
//
// The ground's materials and pixel shaders, and the choice among them for a pass.
#include <algorithm>

#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "terrain/draw.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/terrain_textures.h"
#include "terrain/patches/patch_selection.h"
#include "terrain/shader_texts.h"
#include "terrain/water/water.h"

namespace {

using enum gfx::TexOp;
using gfx::Blend;
using gfx::kArgAlphaReplicate, gfx::kArgComplement;
using gfx::kArgCurrent, gfx::kArgDiffuse, gfx::kArgFactor, gfx::kArgTexture;

enum ShaderId {
    kPlain,
    kBlended,
    kBlendedTwice,
    kLayered,
    kLayeredTwice,
    kPlainCaustics,
    kBlendedCaustics,
    kShadowCopy,
    kShaderCount
};

constexpr std::string_view kShaderTexts[kShaderCount] = {
    kTerrainPixelShaderA, kTerrainPixelShaderB, kTerrainPixelShaderC, kTerrainPixelShaderD,
    kTerrainPixelShaderE, kTerrainPixelShaderF, kTerrainPixelShaderG, kTerrainPixelShaderH,
};

std::array<gfx::Ref<gfx::Shader>, kShaderCount> g_shaders;

// Patches

constexpr GStage kLitTile = {.alpha = Combine(SelectArg1, kArgTexture, kArgDiffuse),
                             .color = Combine(Modulate2x, kArgTexture, kArgDiffuse)};
constexpr GStage kTimesDetail = {.alpha = Combine(SelectArg1, kArgCurrent, kArgCurrent),
                                 .color = Combine(Modulate2x, kArgTexture, kArgCurrent)};
constexpr GCombine kTimesOwnAlpha = Combine(Modulate2x, kArgCurrent, kArgCurrent | kArgAlphaReplicate);
constexpr GStage kTimesSunlight = {.alpha = Combine(SelectArg1, kArgCurrent, kArgCurrent), .color = kTimesOwnAlpha};

constexpr GStageSetup kFixedPatch = {.stage_count = 2, .stages = {kLitTile, kTimesDetail}};

// Tiles. The vertices' colour is the direction of the light, the texture the ground's normals.

constexpr GCombine kSlopeLight = Combine(DotProduct3, kArgTexture, kArgDiffuse);
constexpr GStage kSlopeStage = {.alpha = kSlopeLight, .color = kSlopeLight};
constexpr GCombine kKeepAlpha = Combine(SelectArg2, kArgFactor, kArgCurrent);

constexpr GStageSetup kSunIntoAlpha = {
    .stage_count = 2,
    .blend = BlendWith(Blend::One, Blend::One),
    .stages = {kSlopeStage, {.alpha = kKeepAlpha, .color = Combine(SelectArg1, kArgFactor, kArgCurrent)}}};
constexpr GStageSetup kSunIntoColor = {
    .stage_count = 2,
    .blend = BlendWith(Blend::DestColor, Blend::Zero),
    .stages = {kSlopeStage,
               {.alpha = kKeepAlpha, .color = CombineLerp(kArgCurrent, kArgFactor | kArgAlphaReplicate, kArgFactor)}}};
constexpr GStageSetup kSunAlone = {.stage_count = 1, .stages = {kSlopeStage}};
constexpr GStageSetup kSunsShare = {
    .stage_count = 2,
    .stages = {kSlopeStage, {.alpha = kKeepAlpha, .color = Combine(Modulate, kArgFactor, kArgCurrent)}}};

// The map view

constexpr GBlend kSeeThrough = BlendWith(Blend::SrcAlpha, Blend::InvSrcAlpha);

constexpr GStageSetup kMapOfPlainColors = {
    .stage_count = 2,
    .blend = kSeeThrough,
    .stages = {kLitTile, {.alpha = Combine(SelectArg2, kArgCurrent, kArgDiffuse), .color = kTimesOwnAlpha}}};
constexpr GStageSetup kMapOfPremultipliedColors = {
    .stage_count = 1,
    .blend = kSeeThrough,
    .stages = {{.alpha = Combine(SelectArg2, kArgTexture, kArgDiffuse),
                .color = Combine(Modulate4x, kArgTexture, kArgDiffuse)}}};

// The alpha is the vertices' less the ground's height, plus a half and the factor's.
constexpr GStageSetup kMapWater = {.stage_count = 2,
                                   .blend = kSeeThrough,
                                   .stages = {{.alpha = Combine(AddSigned, kArgTexture | kArgComplement, kArgDiffuse),
                                               .color = Combine(SelectArg2, kArgTexture, kArgDiffuse)},
                                              {.alpha = Combine(Add, kArgFactor, kArgCurrent),
                                               .color = Combine(SelectArg2, kArgDiffuse, kArgCurrent)}}};

constexpr uint32_t kPatchFlags = kMatClampStage0 | kMatFog;
constexpr uint32_t kOverlayFlags = kMatTinted | kMatAlphaDiffuse;

bool HasDetailLayers() { return Ground.textures.detail_c2 && Ground.textures.detail_c3; }

GMaterial* Lit(GMaterial* material) {
    material->SetLighting(true);
    return material;
}

// Its stages serve only when its pixel shader could not be made.
GMaterial* CreateShadedPatchMaterial(GBlend blend, uint32_t flags) {
    const GStageSetup setup = {.stage_count = 3, .blend = blend, .stages = {kLitTile, kTimesDetail, kTimesSunlight}};
    const int c2 = HasDetailLayers() ? kSlotDetailC2 : kSlotNone, c3 = HasDetailLayers() ? kSlotDetailC3 : kSlotNone;
    GMaterial* material =
        GLib::CreateShaderMaterialTex2({kSlotMain, kSlotDetail, kSlotBlend, kSlotSecondDetail, c2, c3}, setup, flags);
    material->SetStageModes(2, GTexGen::Set1To2D, kMatrixA);
    material->SetStageModes(3, GTexGen::Set1To2D, kMatrixB);
    return Lit(material);
}

void CreatePatchMaterials(GroundMaterials& materials) {
    materials.clip = Lit(GLib::CreateShaderMaterialStaged(
        kSlotMain, kSlotClip, kPatchFlags | kMatAlphaTest | kMatTinted | kMatAlphaLastTexture, 0));
    materials.clip->SetStageModes(1, GTexGen::Position2D, kMatrixClip);

    if (!TerrainState.split_color_map) {
        materials.base = Lit(GLib::CreateShaderMaterial({kSlotMain, kSlotDetail}, kFixedPatch, kPatchFlags));
        return;
    }
    materials.base = CreateShadedPatchMaterial(kBlendOff, kPatchFlags);
    materials.detail = CreateShadedPatchMaterial(BlendWith(Blend::One, Blend::One), kPatchFlags | kMatBlendAdd);
    materials.light_combine =
        Lit(GLib::CreateShaderMaterialKey(kSlotMain, kMatClampStage0 | kOverlayFlags | kMatBlendMultiply2x));
}

void CreateTileMaterials(GroundMaterials& materials) {
    const GroundTextures& textures = Ground.textures;
    const bool split = TerrainState.split_color_map;
    materials.tile_color = GLib::CreateShaderMaterialKey(
        kSlotMain, kMatFog | kMatTinted | (split ? kMatAlphaTextureDiffuse : kMatAlphaDiffuse));
    materials.tile_sun = GLib::CreateShaderMaterial({kSlotBump}, split ? kSunIntoAlpha : kSunIntoColor, 0);
    materials.tile_shadow_sun = GLib::CreateShaderMaterial({kSlotBump}, split ? kSunAlone : kSunsShare, 0);
    materials.tile_shadow_copy = GLib::CreateMaterialStaged(
        textures.checker, kMatClampStage0 | kOverlayFlags | (split ? kMatBlendAdd : kMatBlendMultiply));

    if (textures.tile_strip)
        materials.tile_strip = GLib::CreateMaterialStaged(textures.tile_strip, kMatTintedBlended | kMatNoDepth);
    for (int picture = 0; picture < kScorchPictures; ++picture) {
        if (!textures.scorches[picture]) continue;
        materials.scorches[picture] =
            GLib::CreateMaterialStaged(textures.scorches[picture], kOverlayFlags | kMatBlendMultiply2x | kMatNoDepth);
    }
}

void CreateMapMaterials(GroundMaterials& materials) {
    const GStageSetup& setup = TerrainState.split_color_map ? kMapOfPlainColors : kMapOfPremultipliedColors;
    for (int quadrant = 0; quadrant < kQuadrants; ++quadrant)
        materials.map_colors[quadrant] = GLib::CreateShaderMaterial1(Ground.textures.colors[quadrant], setup, kMatFog);
    materials.map_water = GLib::CreateShaderMaterial1(Ground.textures.heights, kMapWater, kMatAlphaTest);
}

ShaderId PatchShader(bool under_water) {
    const bool twice = Ground.textures.second_detail != nullptr;
    if (!TerrainState.def.HasBlendMap()) return under_water ? kPlainCaustics : kPlain;
    if (HasDetailLayers()) return twice ? kLayeredTwice : kLayered;
    if (under_water) return kBlendedCaustics;
    return twice ? kBlendedTwice : kBlended;
}

}  // namespace

void polytrn_CreateMaterials() {
    if (!GLib::GetDevice()) return;
    CreateTileMaterials(Ground.materials);
    CreateMapMaterials(Ground.materials);
    CreatePatchMaterials(Ground.materials);
    Ground.materials.noise =
        GLib::CreateMaterialStaged(Ground.textures.noise, kMatColorTexture | kMatAlphaDiffuse | kMatBlendMultiply2x);
}

void polytrn_FreeMaterials() {
    const GroundMaterials& m = Ground.materials;
    for (GMaterial* material : {m.base, m.light_combine, m.detail, m.clip, m.tile_color, m.tile_sun, m.tile_shadow_sun,
                                m.tile_shadow_copy, m.tile_strip, m.map_water, m.noise})
        GLib::FreeMaterial(material);
    for (GMaterial* material : m.scorches) GLib::FreeMaterial(material);
    for (GMaterial* material : m.map_colors) GLib::FreeMaterial(material);
    Ground.materials = {};
}

void polytrn_CreateShaders() {
    gfx::Device* device = GLib::GetDevice();
    if (!device || !TerrainState.split_color_map) return;
    for (int id = 0; id < kShaderCount; ++id) {
        const bool needs_14 = id == kLayered || id == kLayeredTwice;
        if (!needs_14 || TerrainState.shader_level == ShaderLevel::kPixelShader14)
            g_shaders[id] = device->CreateShader(kShaderTexts[id]);
    }
}

void polytrn_ReleaseShaders() { g_shaders = {}; }

void polytrn_BindPatchTextures(const PatchPlace& place, const TerrainView& view) {
    const GroundTextures& textures = Ground.textures;
    GlobalTextures[kSlotMain] = polytrn_PatchTile(place);
    GlobalTextures[kSlotDetail] = textures.detail;
    GlobalTextures[kSlotBlend] = textures.blend[polytrn_Quadrant(polytrn_PatchCorner(place.key))];
    GlobalTextures[kSlotSecondDetail] = view.under_water ? water_GetWaveTexture() : textures.second_detail;
    GlobalTextures[kSlotDetailC2] = textures.detail_c2;
    GlobalTextures[kSlotDetailC3] = textures.detail_c3;
    GlobalTextures[kSlotBump] = textures.bump;
    GlobalTextures[kSlotClip] = textures.clip;
}

void polytrn_SelectPassMaterial(GroundPass pass, const TerrainView& view) {
    if (view.keep_material) return;
    ++TerrainFrame.counters.passes;
    const GroundMaterials& materials = Ground.materials;
    if (view.clipped || pass == GroundPass::kLightCombine) {
        GLib::SelectMaterial(view.clipped ? materials.clip : materials.light_combine);
        return;
    }
    GLib::SelectMaterial(pass == GroundPass::kDetail ? materials.detail : materials.base);
    if (gfx::Shader* shader = g_shaders[PatchShader(view.under_water)].get()) {
        polytrn_SendLightColors();
        GLib::GetDevice()->SetPixelShader(shader);
    }
}

void polytrn_SelectShadowCopyShader() { GLib::GetDevice()->SetPixelShader(g_shaders[kShadowCopy].get()); }

void polytrn_SendLightColors() {
    const GroundLight& light = Ground.light;
    const float constants[] = {light.ambient.r, light.ambient.g, light.ambient.b, 0,
                               light.sun.r,     light.sun.g,     light.sun.b,     0};
    GLib::GetDevice()->SetPixelConstants(0, constants, 2);
}

void polytrn_SetLightColors(Argb sun_color, Argb ambient_color) {
    constexpr float kSunOnAverage = 0.707f;
    const gfx::ColorF sun = gfx::ToColorF(sun_color), ambient = gfx::ToColorF(ambient_color);
    const gfx::ColorF whole = {sun.r * kSunOnAverage + ambient.r, sun.g * kSunOnAverage + ambient.g,
                               sun.b * kSunOnAverage + ambient.b, 1};
    const auto share = [](float part, float sum) { return static_cast<Argb>((sum > 0 ? part / sum : 1) * 255); };
    Ground.light = {
        sun, ambient, whole,
        0xFF000000 | share(ambient.r, whole.r) << 16 | share(ambient.g, whole.g) << 8 | share(ambient.b, whole.b)};
}

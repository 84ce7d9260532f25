// effects/particles/page_materials.cpp
#include <cstdio>

#include "core/math/math_float.h"
#include "effects/particles/texture_pages.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "platform/gfx/device.h"
#include "settings/game_cfg.h"

namespace {

using enum gfx::Blend;
using enum gfx::TexOp;
using gfx::kArgComplement, gfx::kArgCurrent, gfx::kArgDiffuse, gfx::kArgTexture;

constexpr GCombine kTinted = Combine(Modulate, kArgTexture, kArgDiffuse);
constexpr GCombine kNegative = Combine(Modulate, kArgTexture | kArgComplement, kArgDiffuse | kArgComplement);
constexpr GCombine kLit = Combine(DotProduct3, kArgTexture, kArgDiffuse);

constexpr GStageSetup Flat(gfx::Blend source, gfx::Blend dest, GCombine color = kTinted) {
    return {.stage_count = 1, .blend = BlendWith(source, dest), .stages = {{.alpha = kTinted, .color = color}}};
}

// The diffuse colour is the direction of the light, and the specular one the particle's own.
constexpr GStageSetup Bumped(gfx::Blend dest) {
    return {.stage_count = 2,
            .blend = BlendWith(SrcAlpha, dest),
            .stages = {{.alpha = kLit, .color = kLit},
                       {.alpha = kTinted, .color = Combine(SelectArg2, kArgTexture, kArgCurrent)}}};
}

constexpr GStageSetup kDistorting = {
    .stage_count = 2,
    .blend = BlendWith(SrcAlpha, InvSrcAlpha),
    .stages = {{.alpha = kTinted, .color = Combine(SelectArg2, kArgTexture, kArgDiffuse)},
               {.alpha = Combine(SelectArg2, kArgTexture, kArgCurrent),
                .color = Combine(SelectArg1, kArgTexture, kArgCurrent)}}};

struct BlendRow {
    GStageSetup setup, heat_setup;
    int fog;       // the colour that leaves the picture behind as it is
    float relief;  // not 0: the blue of the pictures is a height
};

// By PtlBlend.
// clang-format off
constexpr BlendRow kBlendRows[] = {
    {Flat(SrcAlpha, InvSrcAlpha), Flat(SrcAlpha, InvSrcAlpha, kNegative), kFogOwnColor, 0},
    {Flat(One, InvSrcAlpha),      Flat(Zero, InvSrcColor),                kFogBlack,    0},
    {Flat(One, InvSrcAlpha),      Flat(Zero, InvSrcColor),                kFogBlack,    0},
    {Bumped(InvSrcAlpha),         Bumped(InvSrcAlpha),                    kFogOwnColor, 0.125f},
    {Flat(DestColor, Zero),       Flat(DestColor, Zero),                  kFogWhite,    0},
    {Flat(DestColor, SrcColor),   Flat(DestColor, SrcColor),              kFogGrey,     0},
    {Bumped(One),                 Bumped(One),                            kFogBlack,    0.125f},
    {kDistorting,                 kDistorting,                            kFogOwnColor, 0.03125f},
};
// clang-format on

constexpr uint32_t kPageStates = kMatNoDepthWrite | kMatNoCull;

int g_pages_made = 0;

const BlendRow& RowOf(const PtlPage& page) { return kBlendRows[static_cast<int>(page.blend)]; }

std::vector<Argb> NormalMap(const std::vector<Argb>& pixels, int size, float relief, bool full_blue) {
    const auto height = [&](int x, int y) { return float(pixels[(y & (size - 1)) * size + (x & (size - 1))] & 255); };
    const auto encode = [](float component) { return static_cast<Argb>((component + 1) * 127.5f); };
    std::vector<Argb> normals(pixels.size());
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            const Vec3 n = vec_Normalize(
                {-relief * (height(x + 1, y) - height(x - 1, y)), -relief * (height(x, y - 1) - height(x, y + 1)), 2});
            normals[y * size + x] = (pixels[y * size + x] & 0xFF000000) | encode(n.x) << 16 | encode(n.y) << 8 |
                                    (full_blue ? 255 : encode(n.z));
        }
    }
    return normals;
}

uint32_t TextureFlags() {
    const QualitySettings& quality = GameCfg.quality;
    return kTexNoEffect | kTexThreeLevels | (quality.texcompression_level > 1 ? 0 : kTexCompressAlpha) |
           (quality.particle_density > 1 ? 0 : kTexHalve);
}

GMaterial* MakeDistortingMaterial(gfx::Shader* pixel_shader) {
    GStageSetup setup = kDistorting;
    setup.pixel_shader = pixel_shader;
    GMaterial* material =
        GLib::CreateShaderMaterial({kSlotMain, kSlotDistortion, pixel_shader ? kSlotDistortion : kSlotNone}, setup, 0);
    if (material && !pixel_shader) material->SetStageModes(1, GTexGen::PositionProjected, kMatrixA);
    return material;
}

GMaterial* MakeMaterial(PtlBlend blend, const GStageSetup& setup) {
    if (!ptl_IsBumped(blend)) return GLib::CreateShaderMaterial({kSlotMain}, setup, kMatFog);
    GMaterial* material = GLib::CreateShaderMaterial({kSlotMain, kSlotMain}, setup, kMatSpecular);
    if (material) material->SetStageModes(1, GTexGen::Set0);
    return material;
}

}  // namespace

void ptl_FinishPage(PtlPage& page, std::vector<Argb> pixels, int size, const TexturePages& owner) {
    const BlendRow& row = RowOf(page);
    const bool distorts = page.blend == PtlBlend::kDistort;
    if (row.relief != 0) pixels = NormalMap(pixels, size, row.relief, distorts);

    char name[48];
    std::snprintf(name, sizeof name, "PTLPage%08X:%d_%d", static_cast<unsigned>(owner.pages.size()),
                  static_cast<int>(page.blend), ++g_pages_made);
    page.texture = GLib::CreateTextureFromMemory(name, pixels, GFormatIndex::Argb, size, size, TextureFlags());

    if (distorts) {
        page.material = page.heat_material = MakeDistortingMaterial(owner.distortion_pixel_shader.get());
        page.vertex_shader = owner.distortion_shader.get();
    } else {
        page.material = MakeMaterial(page.blend, row.setup);
        page.heat_material = MakeMaterial(page.blend, row.heat_setup);
    }
    for (GMaterial* material : {page.material.Get(), page.heat_material.Get()}) {
        if (material) material->SetLightingPacked(nullptr);
    }
}

void ptl_SelectPage(const PtlPage* page, bool heat_sight) {
    if (page && page->material.Get()) {
        GLib::SetFogMode(kFogNear + RowOf(*page).fog);
        GlobalTextures[kSlotMain] = page->texture.Get();
        GLib::SelectMaterial((heat_sight ? page->heat_material : page->material).Get(), kPageStates);
        GLib::GetDevice()->SetVertexShader(page->vertex_shader);
    } else {
        GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatUnlit | kPageStates);
        GLib::GetDevice()->SetVertexShader(nullptr);
    }
}

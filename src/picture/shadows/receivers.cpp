// picture/shadows/receivers.cpp
//
// The grids that follow the ground under the casters, and the shadows on them. A grid multiplies what is there by
// its own light plus its two textures, so it changes nothing wherever one of those is white: outside the silhouette,
// and on the light's side of the caster.
#include <algorithm>
#include <cmath>

#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "glib/buffers.h"
#include "glib/glib.h"
#include "glib/held.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/scene/player_view.h"
#include "picture/shadows/casters.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/lights/light_selection.h"
#include "render/models/model_textures.h"
#include "render/view.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"

namespace {

struct GridVertex {
    Vec3 position;
    Vec3 normal = {0, 1, 0};
    float coordinates[4] = {};  // the device makes its own
};
static_assert(sizeof(GridVertex) == 40);
constexpr uint32_t kGridFormat = gfx::kVertexXyz | gfx::kVertexNormal | gfx::VertexSets(2);
constexpr int kVerticesPerSlot = (kMaxGridCells + 1) * (kMaxGridCells + 1);
constexpr float kLiftPerRow = 0.004f;  // metres above the ground

constexpr int kShadowLightSlot = 4;
constexpr float kRampPerHalfSize = 0.333f * 0.5f;
constexpr float kPersonSteepness = 4;  // his shadow must reach his feet, which lie before his middle in a low sun

constexpr GStageSetup kShadeSetup = {.stage_count = 2,
                                     .blend = BlendWith(gfx::Blend::DestColor, gfx::Blend::Zero),
                                     .stages = {{Combine(gfx::TexOp::SelectArg1, gfx::kArgDiffuse, gfx::kArgDiffuse),
                                                 Combine(gfx::TexOp::Add, gfx::kArgTexture, gfx::kArgDiffuse)},
                                                {Combine(gfx::TexOp::SelectArg1, gfx::kArgCurrent, gfx::kArgCurrent),
                                                 Combine(gfx::TexOp::Add, gfx::kArgTexture, gfx::kArgCurrent)}}};

GStaticVB g_vertices;
GStaticIB g_indices;  // of the grids of 1, 2, 3 ... cells, one after the other
GHeld<GTex2D> g_depth_ramp;
GHeld<GMaterial> g_material;

// Six for each cell of all smaller grids.
constexpr int FirstIndexOf(int cells) { return (cells - 1) * cells * (2 * cells - 1); }

// The device feeds a generated coordinate with what is in camera space.
Mat4 FromCamera(const Mat4& from_world) { return math_MatMulF(from_world, RenderContext.inverse_view); }

void shadow_TexMatrices(const ShadowEntry& entry, float half_size) {
    const Vec3 origin = math_VecToD3D(entry.object->loc.pos);
    Vec3 light = entry.light_direction;
    const float scale = 0.5f / half_size;
    TexTransforms[kMatrixShadow] =
        FromCamera(math_MatMulF({{{scale}, {0, -scale}, {}, {0.5f, 0.5f, 0, 1}}}, shadow_LightView(light, origin)));

    // The ramp begins a metre before the caster's middle.
    if (dcb_IsPerson(*entry.object)) light = vec_Normalize({light.x, light.y * kPersonSteepness, light.z});
    TexTransforms[kMatrixShadowDepth] =
        FromCamera(math_MatMulF({{{}, {}, {kRampPerHalfSize / half_size}, {0.5f, 0.25f, 0, 1}}},
                                shadow_LightView(light, origin - entry.light_direction)));
}

// Takes the sun's share out of the light that the ground gets.
void DarkenBySun(const ShadowEntry& entry, float strength) {
    const auto left = [&](int shift) {
        const float sun = static_cast<float>(EnvDef.light.output >> shift & 255) * std::abs(entry.light_direction.y);
        const float sky = static_cast<float>(EnvDef.sky.output >> shift & 255);
        return sun > 0 ? 1 - strength * sun / (sky + sun) : 1;
    };
    GLib::GetDevice()->SetMaterial({.diffuse = {0, 0, 0, 1}, .ambient = {left(16), left(8), left(0), 1}});
}

// The lamp shines a second time, with its colour turned round.
void DarkenByLamp(gfx::Light lamp, float strength) {
    const float grey = shadow_Luminance({lamp.diffuse.r, lamp.diffuse.g, lamp.diffuse.b});
    for (float* channel : {&lamp.diffuse.r, &lamp.diffuse.g, &lamp.diffuse.b}) *channel = -strength * (*channel + grey);
    gfx::Device& device = *GLib::GetDevice();
    device.SetLight(kShadowLightSlot, lamp);
    device.EnableLight(kShadowLightSlot, true);
    device.SetMaterial({.diffuse = {1, 1, 1, 1}, .ambient = {1, 1, 1, 1}});
}

bool SelectSilhouette(const ShadowEntry& entry) {
    const float half_size = shadow_HalfSize(*entry.object);
    const int32_t distance = math_Distance(entry.object->loc.pos, SceneCamera.position);
    GTexRT* target = shadow_Target(*entry.target);
    if (half_size <= 0 || distance > kFarthestShadow || !target) return false;

    shadow_TexMatrices(entry, half_size);
    GlobalTextures[kSlotShadow] = target;
    GlobalTextures[kSlotShadowDepth] = g_depth_ramp.Get();
    GLib::SetFogMode(kFogNear + kFogWhite);
    if (GLib::SelectMaterial(g_material.Get()) != GERR_OK) return false;

    const float strength = std::min(2.0f * static_cast<float>(kFarthestShadow - distance) / kFarthestShadow, 1.0f);
    const std::optional<gfx::Light> lamp =
        entry.light ? light_GetDeviceLight(light_IndexOf(entry.light)) : std::nullopt;
    lamp ? DarkenByLamp(*lamp, strength) : DarkenBySun(entry, strength);
    return true;
}

bool SelectImage(const DCB& object) {
    if (!object.def || !object.def->shadow_material) return false;
    const auto [width, length, centre_u, centre_v] = object.def->shadow_params;
    if (width == 0 || length == 0) return false;

    const Mat4 into_object = math_Mat3InverseF(math_D3DMatFromPlacement({object.loc.pos, object.loc.yaw, 0, 0}));
    const Mat4 matrix = FromCamera(
        math_MatMulF({{{1 / width}, {}, {0, -1 / length}, {centre_u + 0.5f, centre_v + 0.5f, 0, 1}}}, into_object));
    GLib::SetFogMode(kFogNear + kFogOwnColor);
    GLib::SelectMaterial(object.def->shadow_material, kMatNoDepthWrite | kMatNoCull | kMatClampStage0 | kMatFog);
    GLib::SetTexGen(0, GTexGen::Position2D, &matrix);
    GLib::GetDevice()->SetMaterial({.diffuse = {1, 1, 1, 1}, .ambient = {0.5f, 0.5f, 0.5f, 1}});
    return true;
}

// A player who lies down would see nothing else of his own.
bool IsShown(const DCB& object) {
    if (object.flags.Has(DcbFlag::kHidden)) return false;
    if (&object != SceneView.inside) return true;
    return Shadows.quality >= 2 && !object.control_bits.Has(Control::kProne);
}

void DrawGrid(const ShadowEntry& entry) {
    gfx::Device& device = *GLib::GetDevice();
    const int cells = entry.built->cells;
    device.SetVertexShader(nullptr);
    device.SetVertexFormat(kGridFormat);
    device.SetStream(g_vertices.Native(), 0, sizeof(GridVertex));
    device.SetIndices(g_indices.Native());
    device.DrawIndexed(gfx::Prim::TriangleList, *entry.grid_slot * kVerticesPerSlot, 0, (cells + 1) * (cells + 1),
                       FirstIndexOf(cells), 2 * cells * cells);
    device.EnableLight(kShadowLightSlot, false);
    ++Shadows.stats.receivers_drawn;
}

}  // namespace

void shadow_BuildGrid(ShadowEntry& entry) {
    if (entry.built == entry.grid) return;
    constexpr uint32_t kSlotBytes = kVerticesPerSlot * sizeof(GridVertex);
    auto* vertex = static_cast<GridVertex*>(g_vertices.Lock(*entry.grid_slot * kSlotBytes, kSlotBytes));
    if (!vertex) return;

    const auto [x0, y0, cells] = entry.grid;
    const Vec3 lift = {0, kLiftPerRow * static_cast<float>(cells + 1), 0};
    for (int row = 0; row <= cells; ++row) {
        for (int column = 0; column <= cells; ++column) {
            const int32_t x = x0 + row * kFixOne, y = y0 - column * kFixOne;
            *vertex++ = {math_VecToD3D({x, y, polytrn_GetHeight(x, y)}) + lift};
        }
    }
    g_vertices.Unlock();
    entry.built = entry.grid;
}

void shadow_DrawReceivers() {
    if (!shadow_IsOn() || !g_vertices.Exists() || !g_indices.Exists()) return;
    light_DisableEnabled();
    render_SetWorldMatrix(kMat4Identity);
    render_DefaultStates();
    for (const ShadowEntry& entry : Shadows.entries) {
        if (!entry.grid_slot || !entry.built || !IsShown(*entry.object)) continue;
        if (entry.target ? SelectSilhouette(entry) : SelectImage(*entry.object)) DrawGrid(entry);
    }
    GLib::SetFogMode(kFogNear + kFogOwnColor);
    render_DefaultStates();
}

GMaterial* shadow_LoadImage(std::string_view file) {
    GTex2D* texture = file.empty() ? nullptr : mdltex_LoadNamed(file, 0, kTexClamp);
    return texture ? GLib::CreateMaterial(texture, kMatTinted | kMatAlphaTexture | kMatBlendAlpha) : nullptr;
}

void shadow_CreateBuffers() {
    g_vertices.Init(kShadowGrids * kVerticesPerSlot * sizeof(GridVertex), {.dynamic = true});
    g_indices.Init(FirstIndexOf(kMaxGridCells + 1) * sizeof(uint16_t));
    shadow_BuildGridIndices();
}

void shadow_BuildGridIndices() {
    for (ShadowEntry& entry : Shadows.entries) {
        entry.built.reset();
        entry.target.reset();
    }
    auto* index = static_cast<uint16_t*>(g_indices.Lock(0, 0));
    if (!index) return;
    for (int cells = 1; cells <= kMaxGridCells; ++cells) {
        for (int cell = 0; cell < cells * cells; ++cell) {
            const int first = cell + cell / cells, next_row = first + cells + 1;
            for (const int corner : {first, next_row, next_row + 1, first, next_row + 1, first + 1})
                *index++ = static_cast<uint16_t>(corner);
        }
    }
    g_indices.Unlock();
}

void shadow_ReleaseBuffers() {
    g_vertices.Release();
    g_indices.Release();
}

void shadow_CreateTextures() {
    if (!shadow_IsOn()) return;
    constexpr int kWidth = 32, kHeight = 4, kMiddle = kWidth / 2;
    std::array<Argb, kWidth * kHeight> ramp;
    for (int texel = 0; texel < kWidth * kHeight; ++texel) {
        const int column = texel % kWidth;
        ramp[texel] = column < kMiddle || texel / kWidth == kHeight - 1 ? 0xFFFFFFFF
                      : column == kMiddle                               ? 0xFF808080
                                                                        : 0xFF000000;
    }
    g_depth_ramp = GLib::CreateTextureFromMemory("shadowztex", ramp, GFormatIndex::Argb, kWidth, kHeight,
                                                 kTexClamp | kTexOneLevel);

    GLib::FreeMaterial(g_material.Get());
    g_material = GLib::CreateShaderMaterial({kSlotShadow, kSlotShadowDepth}, kShadeSetup,
                                            kMatFog | kMatNoDepthWrite | kMatNoCull);
    if (!g_material.Get()) return;
    g_material.Get()->SetStageModes(0, GTexGen::Position2D, kMatrixShadow);
    g_material.Get()->SetStageModes(1, GTexGen::Position3D, kMatrixShadowDepth);
    g_material.Get()->SetLightingPacked(&kLitByMaterial);
}

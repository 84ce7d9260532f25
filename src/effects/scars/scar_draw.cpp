// effects/scars/scar_draw.cpp
#include <algorithm>
#include <vector>

#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/effect_draw.h"
#include "effects/effect_graphics.h"
#include "effects/scars/scar_kinds.h"
#include "glib/buffers.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/models/model_textures.h"
#include "render/view.h"

namespace {

constexpr uint32_t kBufferVertices = 999;
constexpr int kAlphaReference = 128;

// A scar lies in its face. Drawn this much nearer to the eye it looks the same, and does not flicker through it.
constexpr float kTowardsEye = 1.0f / 512;

// clang-format off
constexpr std::array<std::string_view, 28> kPictures = {
    "scorch1.tga", "scorch2.tga", "scorch3.tga", "scorch4.tga", "bigscar.tga",
    "brkglsa.tga", "brkglsb.tga", "brkglsc.tga", "brkglsd.tga", "eurgls1.tga", "eurgls2.tga",
    "cglas1a.tga", "cglas1b.tga", "cglas2a.tga", "cglas2b.tga", "atgls1a.tga", "atgls1b.tga", "atgls2a.tga",
    "atgls2b.tga", "atgls3a.tga", "atgls3b.tga", "atgls4a.tga", "atgls4b.tga", "cglwd1.tga", "atgls5a.tga",
    "atgls5b.tga", "atgls6a.tga", "bhole1.tga",
};
// clang-format on
constexpr int kBigScar = 4, kHole = 27;  // between them lies the glass

struct ScarType {
    int key, first, last;
    int32_t size;
};

constexpr ScarType kTypes[] = {
    {1, 0, 3, 0x2000},      {2, 4, 4, 0x20000},    {3, 5, 8, 0x3CCCC},    {4, 9, 10, 0x29999},
    {7, 11, 12, 0x79999},   {8, 13, 14, 0x33333},  {9, 15, 16, 0x23333},  {10, 17, 18, 0x46666},
    {11, 19, 20, 0x140000}, {12, 21, 22, 0xCCCCC}, {13, 23, 23, 0xB3333}, {14, 17, 18, 0x4B851},
    {15, 24, 25, 0x10CCCC}, {16, 24, 25, 0xE147A}, {17, 26, 26, 0x40000}, {18, 27, 27, 0x1000},
};

struct ScarVertex {
    Vec3 position;
    Argb diffuse;
    float u, v;
};

struct Batch {
    GHeld<GMaterial> material;
    std::vector<ScarVertex> vertices;
};

std::array<Batch, kPictures.size()> g_batches;
GDynamicVB g_buffer;

const ScarType* TypeOf(int key) {
    const auto type = std::ranges::find(kTypes, key, &ScarType::key);
    return type != std::end(kTypes) ? type : nullptr;
}

GMaterial* LoadMaterial(int picture) {
    const uint32_t levels = picture == kBigScar                     ? kTexThreeLevels
                            : picture > kBigScar && picture < kHole ? kTexOneLevel
                                                                    : 0;
    GTex2D* texture = mdltex_LoadNamed(kPictures[picture], 0, levels | kTexClamp);
    const uint32_t states = picture == kHole ? kMatAlphaTest | kMatNoCull : kMatNoDepthWrite;
    return texture ? GLib::CreateMaterialStaged(texture, kMatTintedBlended | kMatFog | states) : nullptr;
}

void Draw(std::span<const ScarVertex> vertices, gfx::Device& device) {
    for (size_t done = 0; done < vertices.size(); done += kBufferVertices) {
        const auto part = vertices.subspan(done, std::min<size_t>(kBufferVertices, vertices.size() - done));
        const std::optional<int> first = g_buffer.Append(part);
        if (!first) return;
        device.SetStream(g_buffer.Native(), 0, sizeof(ScarVertex));
        device.Draw(gfx::Prim::TriangleList, *first, static_cast<int>(part.size() / 3));
    }
}

}  // namespace

bool scar_HasTexture(int key) { return TypeOf(key) != nullptr; }

std::optional<int> scar_PickTexture(int key) {
    const ScarType* type = TypeOf(key);
    if (!type) return std::nullopt;
    return type->first + (type->last > type->first ? math_Rand16() % (type->last - type->first + 1) : 0);
}

int32_t scar_SizeByType(int key) { return TypeOf(key) ? TypeOf(key)->size : kFixOne; }

void scar_CreateBuffers() { g_buffer.Init(sizeof(ScarVertex), kBufferVertices); }

void scar_ReleaseBuffers() { g_buffer.Release(); }

void scar_LoadTexture() {
    for (int picture = 0; picture < std::ssize(kPictures); ++picture)
        g_batches[picture].material = LoadMaterial(picture);
}

void scar_AddTriangle(int texture, const std::array<ScarCorner, 3>& corners) {
    const Vec3 eye = math_VecToD3D(SceneCamera.position);
    for (const auto& [position, u, v] : corners)
        g_batches[texture].vertices.push_back({position + (eye - position) * kTowardsEye, c4fx_Color(), u, v});
}

void scar_BeginFrame() {
    for (Batch& batch : g_batches) batch.vertices.clear();
}

void scar_CollectVisible() {
    scar_BeginFrame();
    scar_CollectDecals();
}

void scar_DrawPass() {
    for (const Batch& batch : g_batches) {
        if (batch.vertices.empty() || !batch.material.Get()) continue;
        gfx::Device& device = *GLib::GetDevice();
        render_SetWorldMatrix(kMat4Identity);
        GLib::SetFogMode(kFogNear + kFogOwnColor);
        GLib::SelectMaterial(batch.material.Get(), kMatUnlit);
        GLib::SetAlphaTest(kAlphaReference);
        device.SetVertexShader(nullptr);
        device.SetVertexFormat(gfx::kVertexXyz | gfx::kVertexDiffuse | gfx::VertexSets(1));
        Draw(batch.vertices, device);
    }
}

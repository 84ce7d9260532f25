// glib/textures/env_cube.cpp
#include "glib/textures/env_cube.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "core/math/math_float.h"
#include "glib/device/hardware.h"
#include "glib/materials/material.h"
#include "glib/textures/target_surfaces.h"
#include "platform/gfx/matrix.h"
#include "platform/gfx/pictures/picture_codec.h"

namespace {

struct Face {
    Vec3 ahead;
    Vec3 up;
};

constexpr Face kFaces[gfx::kCubeFaceCount] = {
    {{1, 0, 0}, {0, 1, 0}},  {{-1, 0, 0}, {0, 1, 0}}, {{0, 1, 0}, {0, 0, -1}},
    {{0, -1, 0}, {0, 0, 1}}, {{0, 0, 1}, {0, 1, 0}},  {{0, 0, -1}, {0, 1, 0}},
};

constexpr float kFaceFieldOfView = std::numbers::pi_v<float> / 2;
constexpr float kFaceNearPlane = 0.5f;
constexpr float kFaceFarPlane = 1000.0f;
constexpr int kDepthBytesPerPixel = 4;

// Where in a texel its direction is taken. The two fills differ on purpose.
constexpr float kTexelCorner = 0.0f;
constexpr float kTexelCentre = 0.5f;

GObjectList<GEnvCube> g_cubes;

gfx::Argb OpaqueColor(Vec3 bytes) {
    const auto channel = [](float value) { return value > 0 ? static_cast<uint32_t>(std::min(value, 255.0f)) : 0; };
    return 0xFF000000 | channel(bytes.x) << 16 | channel(bytes.y) << 8 | channel(bytes.z);
}

Vec3 ColorBytes(gfx::Argb color) {
    const auto channel = [color](int shift) { return static_cast<float>(color >> shift & 0xFF); };
    return {channel(16), channel(8), channel(0)};
}

gfx::Argb Highlights(Vec3 direction, std::span<const EnvCubeLight> lights) {
    Vec3 sum = {};
    for (const EnvCubeLight& light : lights) {
        const float facing = -vec_Dot(direction, light.direction);
        if (facing <= 0) continue;
        sum += ColorBytes(light.color) * (std::pow(facing, static_cast<float>(light.exponent)) * light.intensity);
    }
    return OpaqueColor(sum);
}

using Faces = std::array<gfx::Picture, gfx::kCubeFaceCount>;

template <class ColorOfDirection>
Faces DrawFaces(int edge, float within_texel, ColorOfDirection color_of) {
    const float half = static_cast<float>(std::max(edge / 2, 1));
    const auto from_centre = [=](int texel) { return (half - (static_cast<float>(texel) + within_texel)) / half; };

    Faces faces;
    for (int face = 0; face < gfx::kCubeFaceCount; ++face) {
        gfx::Picture& picture = faces[face] = gfx::Picture(edge, edge);
        const auto [ahead, up] = kFaces[face];
        const Vec3 left = vec_Cross(ahead, up);
        for (int row = 0; row < edge; ++row) {
            for (int column = 0; column < edge; ++column) {
                const Vec3 direction = ahead + up * from_centre(row) + left * from_centre(column);
                picture.At(column, row) = color_of(vec_Normalize(direction));
            }
        }
    }
    return faces;
}

void Fill(gfx::Texture& cube, const Faces& faces) {
    for (int face = 0; face < gfx::kCubeFaceCount; ++face) cube.Level(0, face)->WriteArgb(faces[face].pixels);
}

struct Transforms {
    Mat4 world, view, projection;
};

// Answers those that held before.
Transforms ExchangeTransforms(gfx::Device& device, const Transforms& transforms) {
    const Transforms before = {device.GetTransform(gfx::Xf::World), device.GetTransform(gfx::Xf::View),
                               device.GetTransform(gfx::Xf::Projection)};
    device.SetTransform(gfx::Xf::World, transforms.world);
    device.SetTransform(gfx::Xf::View, transforms.view);
    device.SetTransform(gfx::Xf::Projection, transforms.projection);
    return before;
}

}  // namespace

GEnvCube::GEnvCube(int edge, GFormatIndex format, GDepth depth)
    : GTexture(GObjectKind::EnvCube, GMemoryUse::EnvCubes), format_index_(format), own_depth_(depth == GDepth::Own) {
    width_ = height_ = edge;
    format_ = GLib::TargetFormat(format);
    const int bytes_per_texel =
        gfx::kCubeFaceCount * GLib::BytesPerPixelOfIndex(format) + (own_depth_ ? kDepthBytesPerPixel : 0);
    const int64_t bytes = int64_t{edge} * edge * bytes_per_texel;
    SetBytes(bytes, bytes);
}

GResult GEnvCube::Create() {
    if (loaded_) return GERR_OK;
    Release();
    if (!GLib::GetDevice()) return GERR_FAIL;
    format_ = GLib::TargetFormat(format_index_);
    auto texture = GLib::GetDevice()->CreateCube(width_, 1, gfx::kUsageRenderTarget, format_, gfx::Pool::Default);
    if (!texture) return GERR_FAIL;
    if (own_depth_) depth_surface_ = GLib::CreateTargetDepth(width_, width_);
    if (own_depth_ && !depth_surface_) return GERR_NO_DEPTH_FORMAT;
    texture_ = std::move(texture);
    return GERR_OK;
}

void GEnvCube::Release() {
    depth_surface_.reset();
    texture_.reset();
}

GResult GEnvCube::LoadFromMemory(std::span<const uint8_t> file) {
    Release();
    loaded_ = true;
    const std::optional<gfx::DdsInfo> info = gfx::ReadDdsInfo(file);
    if (!info || info->faces != gfx::kCubeFaceCount || info->width != info->height || !GLib::GetDevice())
        return GERR_FAIL;
    texture_ = GLib::GetDevice()->CreateCube(info->width, info->levels, 0, gfx::Format::A8R8G8B8, gfx::Pool::Managed);
    if (!texture_) return GERR_FAIL;

    width_ = height_ = info->width;
    format_ = gfx::Format::A8R8G8B8;
    for (int face = 0; face < gfx::kCubeFaceCount; ++face)
        for (int level = 0; level < texture_->LevelCount(); ++level)
            texture_->Level(level, face)->WriteArgb(gfx::DecodeDds(file, level, face).value().pixels);
    return GERR_OK;
}

void GEnvCube::FillNormalize() {
    if (!IsFillable()) return;
    static Faces faces;  // kept, as every mission's start asks for the same
    if (faces[0].width != width_)
        faces = DrawFaces(width_, kTexelCorner, [](Vec3 d) { return OpaqueColor(d * 127.5f + Vec3{128, 128, 128}); });
    Fill(*texture_, faces);
}

void GEnvCube::FillFromLights(std::span<const EnvCubeLight> lights) {
    if (!IsFillable()) return;
    static Faces faces;  // kept, as above
    static std::vector<EnvCubeLight> shown;
    if (faces[0].width != width_ || !std::ranges::equal(shown, lights)) {
        faces = DrawFaces(width_, kTexelCentre, [lights](Vec3 direction) { return Highlights(direction, lights); });
        shown.assign(lights.begin(), lights.end());
    }
    Fill(*texture_, faces);
}

void GEnvCube::RenderFaces(const Vec3& eye, DrawFace draw_face) {
    if (!IsFillable()) return;
    gfx::Device& device = *GLib::GetDevice();
    const int face = next_face_;
    next_face_ = (face + 1) % gfx::kCubeFaceCount;

    GSavedTarget target_before;
    target_before.Save();
    const gfx::Viewport outer = device.GetViewport();
    device.SetTarget(texture_->Level(0, face));
    device.SetDepth(depth_surface_.get());
    device.SetViewport({0, 0, width_, width_, outer.min_z, outer.max_z});

    const Mat4 view = mat4_LookAtLH(eye, eye + kFaces[face].ahead, kFaces[face].up);
    const Mat4 projection = mat4_PerspectiveFovLH(kFaceFieldOfView, 1, kFaceNearPlane, kFaceFarPlane);
    const Transforms transforms_before = ExchangeTransforms(device, {kMat4Identity, view, projection});
    const int stencil_bits = Ghw::ExchangeStencilBits(0);  // the cube's depth surface may have none

    draw_face(view, face, width_);

    Ghw::ExchangeStencilBits(stencil_bits);
    ExchangeTransforms(device, transforms_before);
    target_before.Restore();
}

void GEnvCube::PreResetCB() {
    for (const auto& cube : g_cubes)
        if (!cube->loaded_) cube->Release();
}

void GEnvCube::PostResetCB() {
    for (const auto& cube : g_cubes) cube->Create();
}

GEnvCube* GLib::NewEnvCube(int edge, GFormatIndex format, GDepth depth) { return g_cubes.Add(edge, format, depth); }

GResult GLib::FreeEnvCube(GTexture* cube) {
    if (!g_cubes.Contains(cube)) return GERR_FAIL;
    ForgetTexture(cube);
    g_cubes.Free(cube);
    return GERR_OK;
}

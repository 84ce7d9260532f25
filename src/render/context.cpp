// render/context.cpp
//
// The camera and the default states. The cubes and textures are in context_textures.cpp.
#include "render/context.h"

#include <algorithm>
#include <cmath>

#include "core/math/math_float.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "platform/gfx/device.h"
#include "platform/gfx/matrix.h"

RenderContextState RenderContext;

namespace {

constexpr float kNearPlane = 0.2f;
constexpr float kSkyMinDepth = 0.98f;
constexpr float kNearMaxDepth = 0.1f;
constexpr float kPi = 3.141592f;

void SetViewport(const gfx::Viewport& viewport) {
    RenderContext.viewport = viewport;
    if (gfx::Device* device = GLib::GetDevice()) device->SetViewport(viewport);
}

void SetCamera(const Mat4& view, const Mat4& inverse_view, const Mat4& projection) {
    RenderContextState& context = RenderContext;
    context.view_changed = true;
    context.view = view;
    context.inverse_view = inverse_view;
    context.projection = projection;
    context.view_projection = math_Mat4MulF(view, projection);
    context.camera_rotation = math_Mat4FromMat3(math_Mat3FromMat4(inverse_view));
    if (gfx::Device* device = GLib::GetDevice()) {
        device->SetTransform(gfx::Xf::View, view);
        device->SetTransform(gfx::Xf::Projection, projection);
    }
}

}  // namespace

void render_ResetTransforms(float far_plane) {
    RenderContext.near_plane = kNearPlane;
    RenderContext.far_plane = std::max(far_plane, 1.0f);
    RenderContext.caps = GLib::GetDisplayCaps();
    GLib::SetClearDepth(kMaxDepth);
    TexTransforms[kMatrixModel] = kMat4Identity;
}

void render_SetAspect(bool wide) {
    const gfx::Rect area = GLib::GetViewportRect();
    const int width = area.right - area.left;
    const int height = area.bottom - area.top;
    RenderContext.screen_shape = wide ? 0.5625f : 0.75f;
    RenderContext.aspect_scale = width > 0 && height > 0 ? RenderContext.screen_shape * width / height : 1;
}

void render_SetViewport(int x, int y, int width, int height) { SetViewport({x, y, width, height, 0, kMaxDepth}); }

void render_ViewportSky(int x, int y, int width, int height) {
    SetViewport({x, y, width, height, kSkyMinDepth, kMaxDepth});
}

void render_ViewportNear(int x, int y, int width, int height) { SetViewport({x, y, width, height, 0, kNearMaxDepth}); }

void render_SetViewProj(const Mat4& view, float fov_degrees, float scale_x, float scale_y) {
    const float width = std::max(RenderContext.viewport.width, 1) * scale_x;
    const float height = std::max(RenderContext.viewport.height, 1) * scale_y;
    const float vertical_fov = 2 * std::atan(std::tan(fov_degrees * (1 / 180.0f) * kPi * 0.5f) * height / width);
    render_SetViewProjMatrices(
        view, mat4_PerspectiveFovLH(vertical_fov, width / height, RenderContext.near_plane, RenderContext.far_plane));
}

void render_SetViewProjDefault(const Mat4& view, float fov_degrees) {
    render_SetViewProj(view, fov_degrees, 1, RenderContext.aspect_scale);
}

void render_SetViewProjMatrices(const Mat4& view, const Mat4& projection) {
    SetCamera(view, math_Mat3InverseF(view), projection);
}

void render_SetTileViewProj(Vec3 direction, float tile_size) {
    constexpr float kCameraBelowGround = 0.1f;
    constexpr float kDepthPerMetre = 0.0005f;
    const Vec3 d = direction.y != 0 ? Vec3{direction.x / direction.y, 1, direction.z / direction.y} : direction;

    Mat4 view = {{{0, -1, 0, 0}, {d.z, -d.x, d.y, 0}, {1, 0, 0, 0}, {0, 0, 0, 1}}};
    const Mat4 inverse_view = math_Mat3InverseF(view);
    view.m[3][2] = kCameraBelowGround;

    Mat4 projection = kMat4Identity;
    projection.m[0][0] = projection.m[1][1] = 1 / tile_size;
    projection.m[2][2] = kDepthPerMetre;
    projection.m[3][2] = -kDepthPerMetre * kCameraBelowGround;
    SetCamera(view, inverse_view, projection);
}

void render_SetWorldMatrix(const Mat4& world) {
    if (gfx::Device* device = GLib::GetDevice()) device->SetTransform(gfx::Xf::World, world);
}

void render_DefaultStates() {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    const int stages = RenderContext.caps.Has(kCapsPixelShaders) ? 4 : 2;
    for (int stage = 0; stage < stages; ++stage) GLib::SetTexGen(stage, GTexGen::OwnSet, &kMat4Identity);

    device->SetRenderState(gfx::RS::DiffuseMaterialSource, gfx::ColorSource::Material);
    device->SetRenderState(gfx::RS::AmbientMaterialSource, gfx::ColorSource::Material);
    device->SetRenderState(gfx::RS::EmissiveMaterialSource, gfx::ColorSource::Material);
    device->SetRenderState(gfx::RS::Ambient, 0x00FFFFFF);
    device->SetRenderState(gfx::RS::Lighting, true);
    device->SetMaterial({.diffuse = {1, 1, 1, 1}});
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid));
}

void render_DisableLighting() {
    if (gfx::Device* device = GLib::GetDevice()) device->SetRenderState(gfx::RS::Lighting, false);
}

void render_SetFog(int kind, float start, float end, float fade) {
    const float clear_share = std::clamp(1 - fade, 0.0f, 1.0f);
    if (kind == kFogFromHalf) start = clear_share * end * 0.5f;
    if (kind == kFogFromQuarter) start = clear_share * end * 0.25f;
    GLib::SetFogRange(start, end, kind == kFogExponential ? GFogCurve::Exponential : GFogCurve::Linear);
    GLib::SetFogMode(kFogUnset);
    RenderContext.fog_start = start;
    RenderContext.fog_end = end;
    RenderContext.fog_density = kind == kFogExponential && end > 0 && start != end ? GLib::FogDensity(end) : 0;
    RenderContext.fog_changed = true;
}

void render_ResetFogState() {
    GLib::SetFogMode(kFogUnset);
    GLib::SetFogMode(kFogNear + kFogOwnColor);
    RenderContext.MarkAllChanged();
}

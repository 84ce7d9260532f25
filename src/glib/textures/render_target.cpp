// glib/textures/render_target.cpp
#include "glib/textures/render_target.h"

#include "glib/device/hardware.h"
#include "glib/materials/material.h"
#include "glib/textures/target_surfaces.h"

namespace {

GObjectList<GTexRT> g_targets;
std::optional<GSavedTarget> g_before_series;

// A level of a texture lives as long as the texture.
std::weak_ptr<gfx::Resource> OwnerOf(gfx::Surface* surface) {
    if (!surface) return {};
    gfx::Texture* texture = surface->GetPlace().texture;
    return texture ? texture->weak_from_this() : surface->weak_from_this();
}

// A target keeps its alpha even where the back buffer does not, and 32 bits stand in for what cannot be drawn into.
gfx::Format DrawableFormat(gfx::Format wanted) {
    const bool drawable = GLib::GetD3D()->FormatOk(gfx::kUsageRenderTarget, gfx::ResourceType::Texture, wanted);
    return drawable && wanted != gfx::Format::X8R8G8B8 ? wanted : gfx::Format::A8R8G8B8;
}

GResult FailedToSelect(const char* call) {
    Ghw::Printf("GTexRT::Select()   Error calling %s()   (%08x)\n", call, GERR_FAIL);
    return GERR_SET_TARGET;
}

void EnableDepth(bool enabled) {
    if (GLib::GetDevice()) GLib::GetDevice()->SetRenderState(gfx::RS::ZEnable, enabled);
}

}  // namespace

void GSavedTarget::Save() {
    const gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    viewport_ = device->GetViewport();
    color_ = device->GetTarget();
    depth_ = device->GetDepth();
    color_owner_ = OwnerOf(color_);
    depth_owner_ = OwnerOf(depth_);
}

bool GSavedTarget::Restore() const {
    gfx::Device* device = GLib::GetDevice();
    if (!device || color_owner_.expired() || (depth_ && depth_owner_.expired())) return false;
    if (!device->SetTarget(color_) || !device->SetDepth(depth_)) return false;
    device->SetViewport(viewport_);
    return true;
}

GTexRT::GTexRT(int width, int height, GFormatIndex format, GDepth depth)
    : GTexture(GObjectKind::Target, GMemoryUse::RenderTargets),
      format_index_(format),
      own_depth_(depth == GDepth::Own) {
    width_ = width;
    height_ = height;
    format_ = GLib::TargetFormat(format);
    const int64_t color_bytes = int64_t{width} * height * GLib::BytesPerPixelOfIndex(format);
    SetBytes(own_depth_ ? 2 * color_bytes : color_bytes, GLib::TextureBytes(width, height, gfx::Format::A8R8G8B8));
}

GResult GTexRT::Create() {
    Release();
    gfx::Device* device = GLib::GetDevice();
    if (!device) return GERR_NO_TARGET_TEXTURE;
    format_ = DrawableFormat(GLib::TargetFormat(format_index_));
    auto texture = device->CreateTexture(width_, height_, 1, gfx::kUsageRenderTarget, format_, gfx::Pool::Default);
    if (!texture) return GERR_NO_TARGET_TEXTURE;
    if (own_depth_) depth_surface_ = GLib::CreateTargetDepth(width_, height_);
    if (own_depth_ && !depth_surface_) return GERR_NO_DEPTH_FORMAT;
    texture_ = std::move(texture);
    return GERR_OK;
}

void GTexRT::Release() {
    texture_.reset();
    depth_surface_.reset();
}

GResult GTexRT::Select(gfx::Argb clear_color, float clear_depth) {
    if (!texture_) {
        Ghw::Log("GTexRT::Select()   m_pTex is NULL\n");
        return GERR_FAIL;
    }
    gfx::Device& device = *GLib::GetDevice();
    const gfx::Viewport outer = device.GetViewport();
    if (!g_before_series) before_.Save();

    if (!device.SetTarget(texture_->Level(0))) return FailedToSelect("SetRenderTarget");
    if (!device.SetDepth(shared_depth_ ? device.MainDepth() : depth_surface_.get()))
        return FailedToSelect("SetDepthStencilSurface");
    device.SetViewport({0, 0, width_, height_, outer.min_z, outer.max_z});
    EnableDepth(shared_depth_ || own_depth_);

    uint32_t clear_flags = clear_color == kKeepTargetColor ? 0 : gfx::kClearTarget;
    if (own_depth_ && !shared_depth_) clear_flags |= gfx::kClearDepth;
    if (clear_flags != 0) device.Clear(clear_flags, clear_color, clear_depth);
    return GERR_OK;
}

GResult GTexRT::Deselect() {
    if (!texture_) return GERR_FAIL;
    if (g_before_series) return GERR_OK;
    if (!before_.Restore()) return GERR_RESTORE_TARGET;
    EnableDepth(true);
    return GERR_OK;
}

void GTexRT::BindTexture(int stage) const {
    if (GLib::GetDevice()) GLib::GetDevice()->SetTexture(stage, Native());
}

void GTexRT::PreResetCB() {
    g_before_series.reset();
    for (const auto& target : g_targets) target->Release();
}

void GTexRT::PostResetCB() {
    for (const auto& target : g_targets) target->Create();
}

GTexRT* GLib::CreateRenderTarget(int width, int height, GDepth depth) {
    GTexRT* target = NewRenderTarget(width, height, GFormatIndex::Argb, depth);
    target->Create();
    return target;
}

GTexRT* GLib::CreateRenderTargetWithDepth(int width, int height) {
    return CreateRenderTarget(width, height, GDepth::Own);
}

GTexRT* GLib::NewRenderTarget(int width, int height, GFormatIndex format, GDepth depth) {
    return g_targets.Add(width, height, format, depth);
}

GResult GLib::FreeRenderTarget(GTexture* target) {
    if (!g_targets.Contains(target)) return GERR_FAIL;
    ForgetTexture(target);
    g_targets.Free(target);
    return GERR_OK;
}

void GLib::SaveRenderTarget() { g_before_series.emplace().Save(); }

void GLib::RestoreRenderTarget() {
    if (g_before_series) g_before_series->Restore();
    g_before_series.reset();
    EnableDepth(true);
}

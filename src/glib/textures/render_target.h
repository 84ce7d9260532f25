// glib/textures/render_target.h
//
// Textures that are drawn into: reflections, shadows, scopes, terrain tiles, post effects.
// Select one, draw, Deselect it; then sample it like any texture. For a series, call GLib::SaveRenderTarget once,
// select one after the other, and end with GLib::RestoreRenderTarget. After a device reset a target is there
// again, but empty.
#pragma once

#include "glib/textures/texture.h"

namespace gfx {
class Resource;
class Surface;
}  // namespace gfx

// As a clear colour: the colour is not cleared.
inline constexpr gfx::Argb kKeepTargetColor = 0xABCDABCD;

enum class GDepth { None, Own };

// Where the device draws, kept in order to go back there.
class GSavedTarget {
public:
    void Save();
    // False when nothing was saved, or when the target has been freed or the device reset since.
    bool Restore() const;

private:
    gfx::Viewport viewport_;
    gfx::Surface* color_ = nullptr;
    gfx::Surface* depth_ = nullptr;
    std::weak_ptr<gfx::Resource> color_owner_, depth_owner_;
};

class GTexRT : public GTexture {
public:
    GTexRT(int width, int height, GFormatIndex format, GDepth depth);

    // Makes the device's objects: GERR_NO_TARGET_TEXTURE or GERR_NO_DEPTH_FORMAT when it cannot.
    GResult Create();

    // Draw with the frame's depth buffer, which Select then leaves as it is.
    void SetSharedDepth(bool shared) { shared_depth_ = shared; }

    // Makes all of it the viewport, in the depth range that held before, and clears it.
    // A target without any depth turns depth testing off until Deselect.
    GResult Select(gfx::Argb clear_color, float clear_depth);
    // Goes back to the target, depth buffer and viewport before Select. Does nothing within a series.
    GResult Deselect();

    void BindTexture(int stage) const;

    // Copies an area (null: everything) row by row until `pixels` is full. Fails for an area that leaves the target.
    GResult GetSnapshot(const gfx::Rect* area, std::span<gfx::Argb> pixels) const;

    static void PreResetCB();
    static void PostResetCB();

private:
    void Release();

    GFormatIndex format_index_;
    bool own_depth_;
    bool shared_depth_ = false;
    std::shared_ptr<gfx::Surface> depth_surface_;
    GSavedTarget before_;
};

namespace GLib {

// Never null: a target that the device refused has no Native(), and cannot be selected.
GTexRT* CreateRenderTarget(int width, int height, GDepth depth);
GTexRT* CreateRenderTargetWithDepth(int width, int height);

// A target in any format, for the caller to Create.
GTexRT* NewRenderTarget(int width, int height, GFormatIndex format, GDepth depth);

// GERR_FAIL for what is not a live target.
GResult FreeRenderTarget(GTexture* target);

void SaveRenderTarget();
void RestoreRenderTarget();

}  // namespace GLib

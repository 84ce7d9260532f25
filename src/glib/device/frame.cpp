// glib/device/frame.cpp
#include "glib/device/frame.h"

#include "glib/buffers.h"
#include "glib/device/ghw.h"
#include "glib/device/hardware.h"
#include "glib/device/render_states.h"

namespace {

// Nearly all materials use no more. A target that stayed bound could not be drawn into next.
constexpr int kStagesUnboundAtEnd = 2;

// Brackets a frame on the device and keeps what outlasts a single call: the open-scene flag, the
// frame count, the clear values and the query for the frame's end. A frame goes through
// BeginScene, drawing, EndScene and Present, and a second BeginScene before EndScene is refused.
// OpenFrameObjects needs a device, and CloseFrameObjects lets go of the query made on it.
bool g_in_scene = false;
uint32_t g_frame_number = 0;
gfx::Argb g_clear_color = 0;
float g_clear_depth = 1;
gfx::Ref<gfx::EventQuery> g_frame_query;

// With the workaround on, the next ApplyStates sends all cached states and not just the changes.
void ForceStatesIfForgetful() {
    if (Ghw::Hardware().workarounds.resend_states) Ghw::ForceStates();
}

uint32_t DeviceClearFlags(GClear what) {
    // Clearing depth takes the stencil along where the display has one: Depth gives stencil and
    // depth, Color gives the target alone.
    uint32_t flags = what == GClear::Depth ? 0 : gfx::kClearTarget;
    if (what == GClear::Color) return flags;
    if (Ghw::Hardware().display.stencil_bits > 0) flags |= gfx::kClearStencil;
    return flags | gfx::kClearDepth;
}

}  // namespace

void Ghw::OpenFrameObjects() {
    g_frame_query = GLib::GetDevice()->CreateEventQuery();
    if (!g_frame_query) Printf("Could not create event query mechanism...  (%08X)", GERR_FAIL);
}

void Ghw::CloseFrameObjects() {
    g_frame_query.reset();
    g_in_scene = false;
}

uint32_t Ghw::FrameNumber() { return g_frame_number; }

void Ghw::IssueFrameQuery() {
    if (g_frame_query) g_frame_query->Issue();
}

bool Ghw::IsFrameQueryDone() {
    // A missing query or a device that is not Ok counts as done, so a caller that waits for the
    // card does not wait forever.
    return !g_frame_query || GLib::GetDevice()->TestStatus() != gfx::DeviceStatus::Ok || g_frame_query->IsDone();
}

GResult GLib::BeginScene() {
    if (!GetDevice()) return GERR_NOT_READY;
    if (g_in_scene) return GERR_IN_SCENE;
    if (!GetDevice()->BeginScene()) return GERR_FAIL;
    // Set after the device has agreed, so a BeginScene that failed can be tried again.
    g_in_scene = true;
    ForceStatesIfForgetful();
    GDynamicBuffer::DiscardAll();
    return GERR_OK;
}

GResult GLib::EndScene() {
    gfx::Device* device = GetDevice();
    if (!device) return GERR_NOT_READY;
    for (int stage = 0; stage < kStagesUnboundAtEnd; ++stage) device->SetTexture(stage, nullptr);
    device->SetStream(nullptr, 0, 0);
    device->SetIndices(nullptr);
    device->SetPixelShader(nullptr);
    // Cleared whatever the device answers next, so a failed EndScene does not block the following
    // BeginScene.
    g_in_scene = false;
    return device->EndScene() ? GERR_OK : GERR_FAIL;
}

GResult GLib::Present() {
    if (!GetDevice()) return GERR_NOT_READY;
    // Counts a frame even if the device then fails to present it.
    ++g_frame_number;
    ResetTextureUse();
    ForceStatesIfForgetful();
    return GetDevice()->Present() ? GERR_OK : GERR_FAIL;
}

GResult GLib::ClearRect(const gfx::Rect* area, GClear what) {
    if (!GetDevice()) return GERR_NOT_READY;
    // Goes through the state cache, so the cache still matches the device. Keep is only desired
    // after the clear, and is sent with the next ApplyStates.
    Ghw::DesiredStates().stencil = GStencilMode::Replace;
    Ghw::ApplyStates();
    // A null area becomes an empty list of rectangles.
    GetDevice()->Clear(DeviceClearFlags(what), g_clear_color, g_clear_depth, 0, std::span(area, area ? 1 : 0));
    Ghw::DesiredStates().stencil = GStencilMode::Keep;
    return GERR_OK;
}

void GLib::SetClearColor(gfx::Argb color) { g_clear_color = color; }

void GLib::SetClearDepth(float depth) { g_clear_depth = depth; }

gfx::Rect GLib::GetViewportRect() {
    if (!GetDevice()) return {};
    const gfx::Viewport& viewport = GetDevice()->GetViewport();
    // Position and size become two corners: x 100 with width 640 gives 740.
    return {viewport.x, viewport.y, viewport.x + viewport.width, viewport.y + viewport.height};
}

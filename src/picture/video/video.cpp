// picture/video/video.cpp
#include "picture/video/video.h"

#include <algorithm>

#include "core/sys.h"
#include "glib/buffers.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "glib/screen.h"
#include "picture/frame_fx/frame_fx.h"
#include "picture/video/video_report.h"
#include "platform/dialogs/box.h"
#include "platform/gfx/adapters.h"
#include "platform/window.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/drawing/effect_library.h"
#include "render/models/buffer_pool.h"
#include "render/models/model_buffers.h"
#include "settings/game_cfg.h"

namespace {

constexpr int kAlphaReference = 128;
constexpr uint32_t kGeneralVertexSize = 44;
constexpr uint32_t kGeneralCapacity = 200;

GDynamicVB g_general_vertices;
GDynamicIB g_general_indices;

GDisplayMode DeviceMode(const VideoState& state) {
    const GSize size = vid_ModeSize(state.mode);
    return {
        size.width, size.height, state.windowed, GModeType::Color32Depth32, state.antialias, GameCfg.force_vsync != 0};
}

bool CreateDevice(const VideoState& wanted) {
    const int adapter = sys_StartSwitches.adapter != 0 ? sys_StartSwitches.adapter : GameCfg.hw3d_deviceno;
    // A number left by another machine must not keep the game from starting.
    const bool exists = adapter >= 0 && adapter < GLib::GetAdapterCount();
    if (GLib::CreateDevice(exists ? adapter : 0, DeviceMode(wanted)) != GERR_OK) return false;
    VideoSystem = wanted;
    return true;
}

bool CreateBestDevice(VideoState wanted) {
    for (; wanted.mode >= kMode640x480; --wanted.mode) {
        if (CreateDevice(wanted)) return true;
        if (wanted.antialias != 0 && CreateDevice({wanted.windowed, wanted.mode, 0})) return true;
    }
    return false;
}

// Tells all that lay out or point at the screen.
void PublishMode() {
    if (VideoSystem.windowed) pl_CentreWindow();
    const GSize size = vid_ModeSize(VideoSystem.mode);
    HudScreen = ScreenRecord::OfSize(size.width, size.height);
    HudLayoutValues = {.hud_bottom_pixels = size.height, .text_bottom_pixels = size.height};
    SysBlock.display_width = size.width;
    SysBlock.display_height = size.height;
    SysBlock.windowed = VideoSystem.windowed;
}

void BlackenBothBuffers() {
    GLib::SetClearColor(0);
    GLib::SetClearDepth(kMaxDepth);
    for (int buffer = 0; buffer < 2; ++buffer) {
        GLib::ClearRect(nullptr, GClear::ColorAndDepth);
        GLib::Present();
    }
}

void BuildEffects() {
    const int level = GameCfg.quality.texfilter_level;
    Ghw::SetFilterMode(static_cast<GFilterMode>(std::clamp(level, 0, 3) + 1));
    fx_SetFilterLevel(std::clamp(level, 0, 2));
    fx_BuildLibrary("", ".");
}

}  // namespace

bool vid_InitDeviceList() {
    // The adapter that draws nothing suits a server. A player would sit before an empty window and not know why.
    if (GLib::Init() == GERR_OK && (GLib::GetD3D()->Draws() || !pl_IsAttended())) return true;
    pl_Box({.caption = vid_Text("INIT3DHWDEVICELIST"), .text = vid_Text("GHWINIT_ERR"), .kind = PlBoxKind::kError});
    return false;
}

void vid_Shutdown() {
    GLib::Shutdown();
    GLib::ReleaseD3D();
}

bool vid_SetDisplayMode(int mode) {
    const bool windowed = sys_StartSwitches.windowed;
    if (windowed && pl_IsWindowMinimised()) pl_RaiseWindow();
    GLib::Shutdown();

    const int asked_antialias = sys_StartSwitches.antialias_level;
    const int antialias = asked_antialias != 0 ? asked_antialias : GameCfg.quality.antialias_mode;
    if (!CreateBestDevice({windowed, std::clamp(mode, 1, kVideoModeCount), antialias})) return false;

    GLib::SetAlphaTest(kAlphaReference);
    GLib::SetGamma(GameCfg.gamma);
    PublishMode();
    BlackenBothBuffers();
    vid_ApplyShaderLevel();
    return true;
}

bool vid_ChangeDisplayMode(const VideoState& wanted) {
    if (vid_ModeSize(wanted.mode).width == 0 || GLib::ChangeMode(DeviceMode(wanted)) != GERR_OK) return false;
    VideoSystem = wanted;
    PublishMode();
    return true;
}

void vid_ComputeBudgets() { vbpool_Init(vbpool_ConfigFor(Ghw::GetDeviceRecord().video_memory)); }

void vid_RecreateDynamicBuffers() {
    drawlist_Reserve(SceneDrawList);
    vbpool_RecreateAll();
    modelgpm_CreateVertexDecls();
    g_general_vertices.Init(kGeneralVertexSize, kGeneralCapacity);
    g_general_indices.Init(kGeneralCapacity);
    BuildEffects();
    framefx_ResetState();
}

void vid_LostDevice() {
    fx_ReleaseAll();
    g_general_indices.Release();
    g_general_vertices.Release();
    modelgpm_ReleaseVertexDecls();
    vbpool_ReleaseAll();
    drawlist_Free(SceneDrawList);
}

GDynamicVB& vid_GeneralVertices() { return g_general_vertices; }
GDynamicIB& vid_GeneralIndices() { return g_general_indices; }

void vid_ApplyFilterLevel() {
    fx_ReleaseAll();
    BuildEffects();
}

void vid_ApplyShaderLevel() {
    const int level = GameCfg.quality.shader_usage_level;
    GLib::SetShaderLimits(kShader11, level == 0 ? kShaderNone : level == 1 ? kShader11 : kShader14);
}

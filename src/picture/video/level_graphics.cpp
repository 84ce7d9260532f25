// picture/video/level_graphics.cpp
#include "picture/video/level_graphics.h"

#include <utility>

#include "characters/face.h"
#include "cine/cross_fade.h"
#include "effects/effect_draw.h"
#include "effects/effect_graphics.h"
#include "effects/particle_system.h"
#include "glib/device/program_list.h"
#include "glib/images/image.h"
#include "glib/load_screen.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "hud/hud_images.h"
#include "netgame/status_icons.h"
#include "picture/frame_fx/frame_fx.h"
#include "picture/optics/optics.h"
#include "picture/scene/thumbnail.h"
#include "picture/shadows/shadow.h"
#include "render/context.h"
#include "render/drawing/effect_library.h"
#include "render/drawing/material_binding.h"
#include "render/drawing/screen_quads.h"
#include "render/lights/lights.h"
#include "render/models/buffer_pool.h"
#include "render/models/model_buffers.h"
#include "render/models/model_cache.h"
#include "render/models/model_textures.h"
#include "settings/game_cfg.h"
#include "terrain/draw.h"
#include "terrain/ground/terrain_state.h"
#include "terrain/ground/terrain_textures.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/plants/foliage.h"
#include "terrain/sky/sky.h"
#include "terrain/water/water.h"

namespace {

// What to do, if anything, and where the gauge stands afterwards.
struct Step {
    void (*run)();
    int progress;
};
constexpr int kSilent = -1;

bool ShadowsOn() { return GameCfg.quality.shadow_quality > 0; }

template <void (*kStep)()>
void WithShadows() {
    if (ShadowsOn()) kStep();
}

void PrepareFrameFx() {
    framefx_SetLevel(GameCfg.quality.fbeffects_level);
    framefx_PrepareLevel();
}

void CreateCineTarget() {
    CineTarget.target = GLib::CreateRenderTargetWithDepth(kCineTargetSize.width, kCineTargetSize.height);
    CineTarget.material = GLib::CreateMaterial(nullptr, kMatTinted | kMatAlphaDiffuse | kMatBlendAlpha);
}

void FreeCineTarget() {
    GLib::FreeMaterial(CineTarget.material.Get());
    GLib::FreeRenderTarget(std::exchange(CineTarget, {}).target);
}

void SizePatchCache() { patchcache_SetDetail(TerrainState.detail.detail); }

void CreateDamageFlash() {
    GTex2D* vignette = mdltex_LoadVariant("", "vignette.tga", 0, kTexNoEffect);
    DamageFlashMaterial = GLib::CreateMaterial(vignette, kMatColorDiffuse | kMatAlphaTextureDiffuse | kMatBlendAlpha);
}

void FreeDamageFlash() { GLib::FreeMaterial(std::exchange(DamageFlashMaterial, {}).Get()); }

// clang-format off
constexpr Step kTargetSteps[] = {
    {PrepareFrameFx, 0},
    {render_CreateCubeMaps, kSilent},
    {polytrn_CreateTileTextures, 1},
    {WithShadows<shadow_CreateTargets>, 2},
    {nullptr, 3},
    {thumb_Init, 4},
    {water_CreateTargets, 5},
    {nullptr, 6},
    {CreateCineTarget, 7},
    {optics_CreateTargets, 8},
    {face_CreateRenderTargets, 9},
};

constexpr Step kBufferSteps[] = {
    {SizePatchCache, kSilent},
    {foliage_LoadTypes, 0},
    {WithShadows<shadow_CreateBuffers>, 1},
    {sky_CreateDomeBuffers, 2},
    {sky_BuildDome, 3},
    {water_CreateVB, 4},
    {ptl_InitGfx, 6},
    {scar_CreateBuffers, 7},
    {c4fx_CreateBuffers, 8},
    {ripple_CreateBuffers, kSilent},
    {framefx_CreateQuadVB, kSilent},
    {sky_CreateObjectBuffers, kSilent},
};

constexpr Step kResourceSteps[] = {
    {net_LoadStatusIcons, 0},
    {wake_LoadTextures, kSilent},
    {render_LoadGsys, 1},
    {polytrn_BuildBlendMaps, 2},
    {shadow_CreateTextures, 3},
    {sky_CreateShaders, 4},
    {light_InitTextures, 5},
    {nullptr, 6},
    {water_CreateShaders, 7},
    {modelgpm_RebindAllTextures, kSilent},
    {modelgpm_BuildVidList, 8},
    {ptl_LoadResources, 9},
    {scar_LoadTexture, 10},
    {hud_LoadTextures, 11},
    {optics_CreateShaders, 12},
    {face_CreateGfxAll, 13},
    {trail_LoadSmoke, 15},
    {weather_LoadTextures, kSilent},
    {CreateDamageFlash, kSilent},
    {framefx_CreateMaterials, kSilent},
    {sky_CreateObjectMaterial, kSilent},
    {hud_LoadTipTextures, kSilent},
    {vid_LinkPrograms, kSilent},
};
// clang-format on

void Run(std::span<const Step> steps, int base) {
    for (const Step& step : steps) {
        if (step.run) step.run();
        if (step.progress != kSilent) vid_DrawLoadProgress(base + step.progress);
    }
}

}  // namespace

void vid_BeginLevel(int base) { Run(kTargetSteps, base); }

void vid_LoadLevelSteps(int base) { Run(kBufferSteps, base); }

void vid_LoadLevelResources(int base) { Run(kResourceSteps, base); }

// The shadows' things are freed whatever the setting, which the player may have changed since they were made.
void vid_FreeRenderTargets() {
    face_FreeRenderTargets();
    optics_FreeTargets();
    FreeCineTarget();
    water_FreeTarget();
    thumb_Free();
    shadow_FreeTargets();
    polytrn_FreeTileTargets();
    render_ReleaseCubeMaps();
    framefx_FreeTargets();
}

void vid_ReleaseDynamicBuffers() {
    sky_ReleaseObjectBuffers();
    framefx_ReleaseQuadVB();
    ripple_ReleaseBuffers();
    c4fx_ReleaseBuffers();
    scar_ReleaseBuffers();
    ptl_ReleaseGfx();
    water_ReleaseVB();
    sky_ReleaseDomeBuffers();
    shadow_ReleaseBuffers();
    patchcache_ReleaseAll();
    foliage_Release();
}

void vid_FreeLevelResources() {
    framefx_ReleaseShaders();
    FreeDamageFlash();
    face_ReleaseGfxAll();
    optics_FreeShaders();
    wake_FreeTextures();
    hud_FreeImages();
    ptl_FreeResources();
    modelgpm_FreeVidList();
    water_FreeTextures();
    light_ReleaseAll();
    sky_Release();
    polytrn_FreeTextures();
    render_ReleaseGlibObjects();
    for (GHeld<GImage>& icon : NetStatusIcons) GImage::Destroy(std::exchange(icon, {}).Get());
}

void vid_OnDeviceLost() {
    fx_ClearTextures();
    fx_LostAll();
    if (framefx_LevelAbove2()) framefx_ReleaseAltSurface();
    modelgpm_ReleaseVertexDecls();
}

void vid_OnDeviceReset() {
    modelgpm_ClearLodState();
    modelgpm_CreateVertexDecls();
    render_InitCubeLighting();
    vbpool_FlushAll();
    framefx_PrepareLevel();  // its copy of the frame goes by the screen's size, which may be a new one
    fx_ResetAll();
    patchcache_InvalidateAll();
    foliage_ResetCellCache();
    polytrn_InvalidateAllTiles();
    sky_BuildDome();
    ripple_BuildGrid();
    shadow_BuildGridIndices();
    face_ForgetPictures();
    render_DefaultStates();
    polytrn_RestartEnvCube();
    sky_FillObjectGeometry();
}

// tests/support/drawn_ground.cpp
#include "tests/support/drawn_ground.h"

#include "core/math/math_float.h"
#include "picture/video/video.h"
#include "platform/gfx/matrix.h"
#include "render/context.h"
#include "render/lights/lights.h"
#include "render/view.h"
#include "terrain/draw.h"
#include "terrain/ground/terrain_textures.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/load.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/plants/foliage.h"
#include "terrain/sky/env_def.h"
#include "tools/island/storage_writer.h"

namespace {

constexpr int kViewDistance = 1000;

int32_t AngleOf(double degrees) { return static_cast<int32_t>(static_cast<int64_t>(degrees / 360 * 4294967296.0)); }

}  // namespace

DrawnGround::DrawnGround(const GroundOptions& options)
    : ModelStage(options.drawing, options.size), size_(options.size) {
    GameCfg.quality = {.terrain_polydetail = options.polydetail,
                       .terrain_texdetail = 3,
                       .shadow_quality = options.shadow_quality,
                       .texfilter_level = 1,
                       .shader_usage_level = options.shader_level};
    vid_ApplyShaderLevel();
    math_InitSinTable();
    render_ResetTransforms(kViewDistance + 1);
    render_SetViewport(0, 0, size_.width, size_.height);
    render_SetAspect(size_.width * 3 > size_.height * 4);
    render_CreateCubeMaps();
    render_InitCubeLighting();
    render_LoadGsys();
    light_InitTextures();
}

DrawnGround::~DrawnGround() {
    Unload();
    light_ReleaseAll();
    render_ReleaseGlibObjects();
    render_ReleaseCubeMaps();
    GameCfg.quality = quality_before_;
}

void DrawnGround::LoadIsland() { Load("isle1"); }

void DrawnGround::LoadPlain(std::string_view more_keys) {
    const auto put_default = [this](const char* name, const Picture& picture) {
        if (!folder.Has(name)) folder.Put(name, EncodeTga(picture));
    };
    put_default("plain_c.tga",
                Picture(64, 64).Paint([](int x, int y) { return 0xFF000000 | kPlainColors[x / 32 * 2 + y / 32]; }));
    put_default("plain_d.tga", Picture(8, 8, 0x80808080));
    if (!folder.Has("plain.lod")) {
        const std::vector<uint16_t> samples(kMapSize * kMapSize, kPlainHeight * 256);
        folder.Put("plain.lod", PackLodStorage(samples, StitchedLevels()));
    }
    folder.PutText("plain.trn", std::string("polytrn_colormap plain_c.tga\n"
                                            "polytrn_detailmap plain_d.tga\n"
                                            "polytrn_polydata plain.lod\n")
                                    .append(kSectorsInARingOfSea)
                                    .append(more_keys));
    Load("plain");
}

void DrawnGround::Load(std::string_view terrain) {
    Unload();
    EXPECT_TRUE(polytrn_LoadDef({terrain}));
    polytrn_Load(0);
    polytrn_CreateTileTextures();
    patchcache_SetDetail(TerrainState.detail.detail);
    foliage_LoadTypes();
    polytrn_BuildBlendMaps();

    EnvDef.fog_distance.current = kViewDistance * kFixOne;
    EnvDef.light.output = kSun;
    EnvDef.sky.output = kAmbient;
}

void DrawnGround::Unload() {
    polytrn_FreeTextures();
    patchcache_ReleaseAll();
    foliage_Release();
    polytrn_FreeTileTargets();
    polytrn_FreeMaps();
}

void DrawnGround::LookFrom(FixVec3 eye, Gaze gaze) const {
    const Placement placement = {eye, AngleOf(gaze.heading), AngleOf(gaze.pitch), 0};
    view_SetupFrustum(view_WholeScreen(placement, size_.width, size_.height, gaze.fov * kFixOne), SceneCamera);
}

void DrawnGround::Prepare() {
    polytrn_FrameBegin();
    polytrn_PrepareFrame(false);
}

void DrawnGround::Draw() {
    glib.calls.Clear();
    glib.BeginFrame(0xFF000000 | kHaze);
    render_SetFog(kFogFromQuarter, 0, kViewDistance, 0);
    GLib::SetFogColor(kHaze);
    polytrn_DrawViewFlag(false);
    const bool under_water = SceneCamera.position.z < EnvDef.water_level;
    for (const WaterSide side : {WaterSide::kFar, WaterSide::kCamera}) polytrn_DrawNearFoliage({side, under_water});
    GLib::EndScene();
}

void DrawnGround::DrawFrame() {
    Prepare();
    Draw();
}

Argb DrawnGround::ColorAt(FixVec3 point) const {
    const Vec3 pixel = mtx_Project(RenderContext.view_projection, RenderContext.viewport, math_VecToD3D(point));
    return glib.Pixel(static_cast<int>(pixel.x), static_cast<int>(pixel.y));
}

// stubs/flight.cpp
#include "stubs/flight.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "characters/chase_camera.h"
#include "characters/world_update.h"
#include "core/files/parse.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "glib/device/ghw.h"
#include "glib/load_screen.h"
#include "glib/screen.h"
#include "menus/game_cfg.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/drawing/material_binding.h"
#include "render/drawing/screen_quads.h"
#include "render/frame_fx/frame_fx.h"
#include "render/lights/coronas.h"
#include "render/lights/light_selection.h"
#include "render/lights/scene_lights.h"
#include "render/models/buffer_pool.h"
#include "render/models/lod.h"
#include "render/models/model_cache.h"
#include "render/video/level_graphics.h"
#include "render/view.h"
#include "stubs/flight_scenery.h"
#include "terrain/draw.h"
#include "terrain/ground/tiles.h"
#include "terrain/load.h"
#include "terrain/query.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "terrain/water/water.h"

namespace {

// Loads an island with its scenery and flies a camera round a closed route of waypoints.
// flight_Load fills the route and the object pools from "flight.def"; flight_Tick then advances
// the leg and its share, flight_Eye turns these into a camera placement, and flight_BeginFrame
// draws the world from it. The route and the position on it are shared by all of these, so ticks
// and eye queries are valid only between a successful load and flight_Unload. One tick stands for
// 0.016 seconds, or 62.5 ticks a second.
constexpr float kSecondsPerTick = 0.016f;

// In the world's axes, metres.
struct Waypoint {
    Vec3 eye, target;
    // At least 1, both from the file and in the fallback route, because flight_Tick and AlongRoute
    // divide by it.
    float seconds_to_next;
};

// Must not be empty while the flight runs: positions are taken modulo its size.
std::vector<Waypoint> g_route;  // a loop
// Index of the waypoint where the current leg starts.
size_t g_leg = 0;
// How much of the leg has been flown, from 0 up to but not including 1 between ticks.
float g_leg_share = 0;

int ReadLine(const ParseTokens* line, int) {
    if (!line) return 0;
    if (line->Is(0, "eye")) {
        const auto point = [line](int first) {
            return Vec3{line->Float(first), line->Float(first + 1), line->Float(first + 2)};
        };
        // Tokens 1 to 3 are the eye, 4 to 6 the target and 7 the seconds to the next waypoint.
        g_route.push_back({point(1), point(4), std::max(line->Float(7), 1.0f)});
    } else if (!scenery_ReadLine(*line)) {
        line->Report(0, "unknown keyword");
    }
    return 0;
}

// A smooth curve through one point of every waypoint, without a jolt in speed where a leg ends.
Vec3 AlongRoute(Vec3 Waypoint::*point) {
    const auto at = [](size_t ahead) -> const Waypoint& {
        // at(1) is the start of the leg, at(2) its end, and at(0) and at(3) their outer
        // neighbours. The size is added before 1 is taken off, so that the unsigned sum cannot
        // wrap: on leg 0 of 4, at(0) is (0 + 4 + 0 - 1) % 4 = 3.
        return g_route[(g_leg + g_route.size() + ahead - 1) % g_route.size()];
    };
    const auto drift = [&](size_t n) {
        // The velocity at a waypoint is the way between its neighbours over the time of the two
        // legs that join there. Neighbours 300 m apart with legs of 10 and 20 seconds give 10 m/s.
        const Vec3 velocity =
            (at(n + 1).*point - at(n - 1).*point) * (1 / (at(n - 1).seconds_to_next + at(n).seconds_to_next));
        // Scaled to the current leg, since the curve runs over a share and not over seconds: 10
        // m/s on a 20 second leg becomes 200 m. Both ends use this leg's time, which keeps the
        // speed equal on either side of a waypoint.
        return velocity * at(1).seconds_to_next;
    };
    const float t = g_leg_share, u = 1 - t;
    // A cubic Hermite curve. At t = 0 it gives the start and at t = 1 the end; halfway each point
    // weighs 0.5 and the drifts 0.125 and -0.125. With a single waypoint the drifts are zero and
    // the view stands still.
    return (at(1).*point * (1 + 2 * t) + drift(1) * t) * (u * u) +
           (at(2).*point * (1 + 2 * u) - drift(2) * u) * (t * t);
}

void SetUpView(const Placement& eye) {
    // The shift drops the fraction and the 1 makes up for it, so the far plane lies beyond the fog
    // distance: 500.5 gives 501.
    RenderContext.far_plane = static_cast<float>((EnvDef.fog_distance.current >> 16) + 1);
    view_SetupFrustum(view_WholeScreen(eye, HudScreen.width, HudScreen.height, EnvDef.field_of_view.current),
                      SceneCamera);
    view_Apply(SceneCamera);
}

void DrawBackground(bool under_water) {
    GLib::SetClearColor(under_water ? EnvDef.underwater_fog_color : EnvDef.fog.output);
    GLib::SetClearDepth(kMaxDepth);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
    // Below the surface the fog colour is the whole background.
    if (under_water) return;
    render_DefaultStates();
    sky_DrawFromFrame({});
    sky_DrawStars();
}

void DrawWorld(bool under_water) {
    env_ApplyLighting(under_water, false);
    polytrn_DrawViewFlag(false);
    render_SetSceneLights(SceneLighting::kNormal);
    scenery_Draw(0);
    // Plants beyond the water surface are drawn before it and those on the camera's side after it,
    // so that the blended surface covers only what lies behind it.
    polytrn_DrawNearFoliage({WaterSide::kFar, under_water});
    water_Draw({.from_below = under_water});
    polytrn_DrawNearFoliage({WaterSide::kCamera, under_water});
    // Takes the blended parts that scenery_Draw left in the list.
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);

    light_DrawCoronasAll();
    sky_DrawSunGlare();
    // The veil's opacity grows with the murk: 0 gives 128, 0.5 gives 176 and 1 gives 224.
    if (under_water)
        render_DrawUnderwaterVeil(static_cast<uint8_t>(128 + math_Trunc(EnvDef.water_murk * 96)),
                                  EnvDef.underwater_fog_color, true);
    sky_DrawSunHalo(true, true);
    render_DisableLighting();
}

}  // namespace

bool flight_Load() {
    math_SeedMissionStreams();
    modelgpm_SetTextureDetail(GameCfg.quality.object_texdetail);
    // The setting goes up to 3, but cube detail stops at 2.
    RenderContext.cube_detail = std::min(GameCfg.quality.object_polydetail, 2);
    vid_DrawLoadProgress(10);
    if (!polytrn_LoadDef({"isle1", "isle1"})) return false;
    polytrn_Load(0);
    polytrn_LoadTileInfo("isle1.til");
    vid_DrawLoadProgress(30);

    // Comes after the terrain and its tile information, because placing scenery asks for ground
    // heights and looks for grass.
    ParseASCIIFile("flight.def", ReadLine, 0);
    // Without any waypoint the camera hovers at one spot, and the modulo and the divisions stay
    // valid.
    if (g_route.empty()) g_route.push_back({{0, 0, 100}, {512, -512, 0}, 1});
    sky_LoadModels();
    vid_DrawLoadProgress(50);

    render_ResetTransforms(1024);
    vid_BeginLevel(52);
    vid_LoadLevelSteps(62);
    GLib::SetResetCallback(vid_OnDeviceLost, vid_OnDeviceReset);
    vid_LoadLevelResources(72, false);
    scenery_CreateLamps();

    env_ResetTargets();
    env_SnapToTargets();
    // Gives the lamps their day or night intensity before the first frame; it also moves the
    // vehicles by one step.
    scenery_Tick();
    vid_DrawLoadProgress(100);
    return true;
}

void flight_Unload() {
    // Goes first, so that a device reset cannot call the level's handlers while its resources are
    // being freed.
    GLib::SetResetCallback(nullptr, nullptr);
    vid_FreeLevelResources(false);
    vid_ReleaseDynamicBuffers();
    vid_FreeRenderTargets();
    // The records point to models, so they go before modelgpm_UnloadAll.
    scenery_Clear();
    sky_ForgetModels();
    modelgpm_UnloadAll();
    polytrn_FreeMaps();
    Ghw::DestroyAllObjects();
    g_route.clear();
    // A leg kept from a longer route could lie past the end of the next one.
    g_leg = 0;
    g_leg_share = 0;
}

void flight_Tick() {
    ++WorldTicks;
    env_Tick();
    scenery_Tick();
    light_UpdateTimers();

    // An 8 second leg gains 0.002 a tick and takes about 500 ticks. As no leg is shorter than a
    // second, a tick cannot pass more than one waypoint.
    g_leg_share += kSecondsPerTick / g_route[g_leg].seconds_to_next;
    if (g_leg_share < 1) return;
    g_leg_share = 0;
    g_leg = (g_leg + 1) % g_route.size();
}

Placement flight_Eye() {
    const Vec3 eye = AlongRoute(&Waypoint::eye), look = AlongRoute(&Waypoint::target) - eye;
    FixVec3 position = {math_FloatToFix(eye.x), math_FloatToFix(eye.y), math_FloatToFix(eye.z)};
    // Keeps the eye a metre above the ground, even where the curve cuts through a hill. Water does
    // not count, so the eye may go below its surface.
    position.z = std::max(position.z, polytrn_GetHeightInterp(position.x, position.y) + kFixOne);
    return {position, math_RadiansToAngle(std::atan2(look.y, look.x)),
            math_RadiansToAngle(std::atan2(look.z, std::hypot(look.x, look.y))), 0};
}

bool flight_BeginFrame(const Placement& eye) {
    const bool under_water = eye.pos.z < EnvDef.water_level;
    drawlist_Reset(SceneDrawList);
    vbpool_FrameUpdate();
    Ghw::ResetStateCache();
    ChaseCamera.view = eye;
    LodScale = render_LodScaleFor(GameCfg.quality.object_polydetail, HudScreen.width);
    render_SetViewport(0, 0, HudScreen.width, HudScreen.height);
    // Wide means a ratio above 3:2: 1280x720 compares 2560 with 2160 and is wide, 1024x768
    // compares 2048 with 2304 and is not.
    render_SetAspect(HudScreen.width * 2 > HudScreen.height * 3);  // the size changes, and no menu sets `display_16x9`

    env_ApplyLighting(false, false);
    light_FrameUpdate();
    light_SetD3DLights();
    light_DisableD3DLights();
    SetUpView(eye);
    polytrn_FrameBegin(true);
    SetUpView(eye);
    polytrn_PrepareFrame(false);

    // On failure nothing has been drawn and no scene is open. On success the caller has to end the
    // scene.
    if (GLib::BeginScene() != GERR_OK) return false;
    view_Apply(SceneCamera);
    render_ResetFogState();
    DrawBackground(under_water);
    DrawWorld(under_water);
    if (framefx_LevelAbove2() && framefx_HasPixelShaders()) framefx_Bloom();
    sky_ApplyGlare();
    light_EndFrame();
    drawlist_SaveState(SceneDrawList);
    return true;
}

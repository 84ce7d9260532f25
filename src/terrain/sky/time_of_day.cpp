// terrain/sky/time_of_day.cpp
#include "terrain/sky/time_of_day.h"

#include <cstdlib>
#include <span>
#include <utility>

#include "characters/chase_camera.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/glib.h"
#include "mission/script/script_state.h"
#include "picture/scene/light_levels.h"
#include "render/context.h"
#include "render/lights/lights.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/load.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/env_events.h"
#include "terrain/sky/sky.h"

namespace {

// Hours, 16.16.
constexpr int32_t kSunTakesOver = 6 * kFixOne;
constexpr int32_t kMoonTakesOver = 1228788;  // a moment before 18:45
constexpr int32_t kHandOverTime = 21840;     // 20 minutes

// An upright circle from east to west on the unit sphere. Angle 0 is its lowest point.
struct Orbit {
    int32_t angle_at_midnight;
    int32_t radius, north;  // 16.16
};
constexpr Orbit kSunOrbit = {0, 61583, 22414};                  // 20 degrees to the north
constexpr Orbit kMoonOrbit = {0x7FFFFF80, 56755, kFixOne / 2};  // 30 degrees, and half a day later

constexpr int32_t kTicksBetweenRelights = 310;
int32_t g_ticks_to_relight = 0;
int32_t g_dome_height = 0;  // that the dome was last built for

// Every colour that the gain multiplies.
constexpr EnvColor* kSceneColors[] = {
    &EnvDef.light,         &EnvDef.sky,        &EnvDef.ambient,         &EnvDef.fog,        &EnvDef.sky_fog,
    &EnvDef.ceiling,       &EnvDef.cloud,      &EnvDef.floor,           &EnvDef.sky_base,   &EnvDef.sky_bright,
    &EnvDef.sky_highlight, &EnvDef.cloud_base, &EnvDef.cloud_highlight, &EnvDef.cloud_edge,
};
constexpr EnvColor* kGainColors[] = {&EnvDef.glare, &EnvDef.gain};

constexpr EnvRamp* kSlowRamps[] = {&EnvDef.fog_distance, &EnvDef.sun_fade, &EnvDef.weather, &EnvDef.overcast};
constexpr EnvRamp* kQuickRamps[] = {&EnvDef.field_of_view, &EnvDef.sky_height, &EnvDef.sky_speed};

template <class Record, size_t M, size_t N, class Action>
void ForBoth(Record* const (&first)[M], Record* const (&second)[N], Action action) {
    for (Record* record : first) action(*record);
    for (Record* record : second) action(*record);
}

int32_t Within(int32_t value, int32_t limit) { return std::max(std::min(value, limit), -limit); }

void StepSlowly(EnvRamp& ramp) {
    ramp.current = Within(ramp.current + Within((ramp.target - ramp.current + 31) >> 5, ramp.step), ramp.bound);
}

// Rounded up, an eighth of the way never passes the target.
void StepQuickly(EnvRamp& ramp) { ramp.current += (ramp.target - ramp.current + 7) >> 3; }

void TickRelight() {
    if (--g_ticks_to_relight >= 0) return;
    g_ticks_to_relight = kTicksBetweenRelights;
    if (EnvDef.clock_step != 0) ++EnvDef.sun_moved;
}

// In thick fog the sky has no colour of its own: it takes the fog's between a half and a quarter of the clearest view.
void FogTheSky() {
    const int64_t half = static_cast<uint32_t>(EnvDef.max_fog_distance) / 2, quarter = half / 2;
    if (half == 0 || EnvDef.fog_distance.current >= half) return;
    const auto own =
        static_cast<int32_t>(std::max<int64_t>(EnvDef.fog_distance.current - quarter, 0) * kFixOne / (half - quarter));
    const auto share = [](int channel, int32_t weight) { return (channel * 257 >> 1) * (weight >> 1) >> 16; };
    EnvDef.sky_fog.output =
        env_PerChannel([&](int fog, int sky) { return (share(fog, 0xFFFF - own) + share(sky, own)) >> 6; },
                       EnvDef.fog.output, EnvDef.sky_fog.output);
}

Argb WeightedSum(const EnvColor& a, int weight_a, const EnvColor& b, int weight_b) {
    return env_PerChannel([=](int x, int y) { return (x * weight_a + y * weight_b) >> 8; }, a.output, b.output);
}

void TickColors() {
    env_StepColor(EnvDef.glare, kGainOfOne, EnvDef.dim_level);
    env_StepColor(EnvDef.gain, EnvDef.glare.output, EnvDef.dim_level);
    for (EnvColor* color : kSceneColors) env_StepColor(*color, EnvDef.gain.output, EnvDef.dim_level);
    FogTheSky();

    constexpr int kHeadOn = 257, kSlanting = 181;  // in 256ths: the light that falls straight, and at 45 degrees
    EnvDef.lit_color = WeightedSum(EnvDef.light, kSlanting, EnvDef.sky, kHeadOn);
    EnvDef.half_lit_color = WeightedSum(EnvDef.light, kSlanting / 2, EnvDef.sky, kHeadOn);
    EnvDef.base_color = WeightedSum(EnvDef.ceiling, kSlanting, EnvDef.floor, kSlanting);
    EnvDef.underwater_fog_color =
        env_PerChannel([](int water, int lit) { return water * lit >> 7; }, EnvDef.water_color, EnvDef.lit_color);

    // Like all light they are kept half-bright, but nothing that draws with them doubles them.
    for (EnvColor* fog : {&EnvDef.fog, &EnvDef.sky_fog})
        fog->output = env_PerChannel([](int c) { return 2 * c; }, fog->output);
}

void TickClouds() {
    const int32_t speed = EnvDef.sky_speed.current;
    const int32_t drift[] = {speed, speed, speed - speed / 3, speed + speed / 3};
    for (size_t i = 0; i < std::size(drift); ++i) EnvDef.cloud_offsets[i] += drift[i];
}

EnvKeyframe ColorsOfTheWeather(int32_t hour) {
    const EnvKeyframe clear = env_ColorsAt(EnvDef.clear_keys, hour);
    if (EnvDef.overcast_keys.count == 0) return clear;
    return env_BlendKeyframes(clear, env_ColorsAt(EnvDef.overcast_keys, hour), EnvDef.overcast.current);
}

void SetKeyframeColors(const EnvKeyframe& colors) {
    env_SetColor(EnvDef.light, EnvDef.moon_is_light ? colors.moon : colors.sun);
    for (const auto [record, color] : kKeyframeRecords) env_SetColor(EnvDef.*record, colors.*color);
}

FixVec3 PlaceOn(const Orbit& orbit) {
    constexpr int32_t kAnglePer256thHour = 699050;
    const SinCos turn = math_SinCos(orbit.angle_at_midnight + (EnvDef.clock >> 16) * kAnglePer256thHour);
    return {math_MulFixRound(turn.sin >> 6, orbit.radius), orbit.north, math_MulFixRound(-turn.cos >> 6, orbit.radius)};
}

}  // namespace

void env_ResetTargets() {
    ForBoth(kGainColors, kSceneColors, [](EnvColor& color) { color.target = color.base; });
    ForBoth(kSlowRamps, kQuickRamps, [](EnvRamp& ramp) { ramp.target = ramp.base; });
    EnvDef.quake_ticks = EnvDef.flash_countdown = EnvDef.far_flash_countdown = 0;
    EnvDef.dim_level = EnvDef.dim_decay = 0;
    EnvDef.random_state = 0x12333333;
    g_ticks_to_relight = 0;
}

void env_SnapToTargets() {
    ForBoth(kGainColors, kSceneColors, env_SnapColor);
    ForBoth(kSlowRamps, kQuickRamps, [](EnvRamp& ramp) { ramp.current = ramp.target; });
    EnvDef.fog_distance.step = 255 * kFixOne;
    EnvDef.fog_distance.bound = 1000 * kFixOne;  // not max_fog_distance, on purpose
    EnvDef.sun_fade.bound = 100 * kFixOne;
    EnvDef.weather.step = EnvDef.overcast.step = 0x1000;
    EnvDef.weather.bound = EnvDef.overcast.bound = 0xFFFF;
    g_dome_height = 0;
    for (int tick = 0; tick < 255; ++tick) env_Tick();
}

void env_Tick() {
    env_SetTime(EnvDef.clock + EnvDef.clock_step);
    TickRelight();
    env_TickFlicker();
    EnvDef.dim_level = std::max(EnvDef.dim_level - EnvDef.dim_decay, 0);
    env_TickQuake();
    env_TickLightning();
    for (EnvRamp* ramp : kSlowRamps) StepSlowly(*ramp);
    for (EnvRamp* ramp : kQuickRamps) StepQuickly(*ramp);
    TickColors();
    TickClouds();
}

void env_SetTime(int32_t clock) {
    EnvDef.clock = (clock % kClockDay + kClockDay) % kClockDay;
    if (EnvDef.clear_keys.count == 0) return;

    const int32_t hour = EnvDef.clock >> 8;
    const int64_t from_hand_over = std::min(std::abs(hour - kSunTakesOver), std::abs(hour - kMoonTakesOver));
    EnvDef.moon_is_light = hour < kSunTakesOver || hour >= kMoonTakesOver;
    EnvDef.sun_moon_weight = static_cast<int32_t>(std::min<int64_t>(from_hand_over * kFixOne / kHandOverTime, kFixOne));
    SetKeyframeColors(ColorsOfTheWeather(hour));
}

void env_JumpToTime(int32_t clock) {
    env_SetTime(clock);
    g_ticks_to_relight = 10;
    polytrn_InvalidateAllTiles();
}

void env_SetTodRate(int32_t minutes) { EnvDef.clock_step = minutes ? env_ClockStep(minutes) : 0; }

int32_t env_TodRate() { return EnvDef.clock_step ? kClockDay / kTicksPerMinute / EnvDef.clock_step : 0; }

FixVec3 env_SunDirection() { return PlaceOn(kSunOrbit); }

FixVec3 env_MoonDirection() { return PlaceOn(kMoonOrbit); }

FixVec3 env_LightDirectionFixed() { return EnvDef.moon_is_light ? env_MoonDirection() : env_SunDirection(); }

Vec3 env_SunDirectionF() { return math_VecToD3D(env_SunDirection()); }

Vec3 env_MoonDirectionF() { return math_VecToD3D(env_MoonDirection()); }

Vec3 env_LightDirection() { return math_VecToD3D(env_LightDirectionFixed()); }

void env_ApplyLighting(bool under_water, bool grey_fog) {
    light_SetTint(EnvDef.gain.output);
    light_SetTerrainCompensation(EnvDef.terrain_compensation);
    RenderContext.to_light = env_LightDirection();
    RenderContext.water_level = math_FixToFloat(EnvDef.water_level);
    RenderContext.view_distance = EnvDef.fog_distance.current;
    RenderContext.flicker = EnvDef.flicker_a;
    RenderContext.flicker_index = EnvDef.flicker_index;

    GLib::SetFogColor(under_water ? EnvDef.underwater_fog_color : grey_fog ? kHeatSightFog : EnvDef.fog.output);
    render_SetFog(under_water ? kFogLinear : EnvDef.fog_type, 0.5f, math_FixToFloat(env_FogDistance(under_water)),
                  math_FixToFloat(EnvDef.overcast.current));

    if (std::exchange(g_dome_height, EnvDef.sky_height.current) != EnvDef.sky_height.current) sky_BuildDome();
}

void env_AdaptEye() {
    constexpr int32_t kTicksToAdapt = 62;
    sky_ShieldEye();
    if (!ChaseCamera.target || !AutoGainSwitch) return;
    EnvDef.gain.target = render_ViewBrightness(*ChaseCamera.target) * 0x010101;
    env_FadeStep(kTicksToAdapt, EnvDef.gain);
}

int32_t env_FogDistance(bool under_water) {
    if (!under_water) return math_MulFixRound(EnvDef.fog_distance.current, kFixOne - EnvDef.overcast.current / 2);
    constexpr double kInClearWater = 200;
    const double clarity = 1 - double{EnvDef.water_murk};
    return math_FloatToFix((1 - (1 - (1 + clarity) * clarity / 2) * 0.992) * kInClearWater);
}

std::optional<FixVec3> env_WaterIntersect(FixVec3 start, FixVec3 end) {
    if (start.z > end.z) std::swap(start, end);
    const int64_t rise = int64_t{end.z} - start.z, depth = int64_t{EnvDef.water_level} - start.z;
    if (EnvDef.water_level == 0 || rise == 0 || depth < 0 || depth > rise) return std::nullopt;
    const FixVec3 way = end - start;
    return FixVec3{start.x + static_cast<int32_t>(way.x * depth / rise),
                   start.y + static_cast<int32_t>(way.y * depth / rise), EnvDef.water_level};
}

void env_SetRamp(EnvRamp& ramp, int32_t value) { ramp.current = ramp.target = ramp.base = value; }

void env_FadeRamp(EnvRamp& ramp, int32_t target, int32_t ticks) {
    ramp.target = target;
    // Half is added before the sign goes, so that a fade downwards takes longer, on purpose.
    const int64_t step = std::abs(int64_t{target} - ramp.current + ticks / 2) / ticks;
    ramp.step = std::max(static_cast<int32_t>(step), 1);  // it arrives, however slow
}

void env_SetFogDistance(float distance) { env_SetRamp(EnvDef.fog_distance, math_FloatToFix(std::max(distance, 1.0f))); }

void env_SetTerrainColor(Argb color, bool repaint_tiles) {
    EnvDef.terrain_color = color;
    polytrn_SetLightColor(color);
    if (repaint_tiles) polytrn_InvalidateAllTiles();
}

void env_Restore(const Environment& saved) {
    EnvDef = saved;
    polytrn_InvalidateAllTiles();  // the sun stood elsewhere when they were painted
    for (EnvKeyTable* table : {&EnvDef.clear_keys, &EnvDef.overcast_keys})
        table->count = std::clamp(table->count, 0, kMaxEnvKeyframes);
    EnvDef.flicker_index = std::clamp(EnvDef.flicker_index, 0, 255);
    for (const auto name :
         {std::span(EnvDef.sky_map1), std::span(EnvDef.sky_map2), std::span(EnvDef.sun_model),
          std::span(EnvDef.moon_model), std::span(EnvDef.glare_model), std::span(EnvDef.star_model)}) {
        name.back() = '\0';
    }
}

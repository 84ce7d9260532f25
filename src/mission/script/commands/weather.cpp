// mission/script/commands/weather.cpp
//
// These set the environment's targets, and its tick takes it there. They run on the host, who then tells the others of
// the weather and the hour.
#include <algorithm>
#include <utility>

#include "core/math/math.h"
#include "effects/weather.h"
#include "mission/script/commands/routines.h"
#include "render/context.h"
#include "server/objects.h"
#include "session/session.h"
#include "terrain/sky/time_of_day.h"

namespace {

constexpr int32_t kNearestFog = 2 * kFixOne;
constexpr int32_t kFlashTicks = 16, kFarFlashTicks = 32, kQuakeTicks = 6;

int32_t TicksOf(int32_t seconds) { return std::max(seconds * kTicksPerSecond, 1); }

int32_t Fade(EnvRamp& ramp, int32_t target, int32_t seconds) {
    if (ramp.target == target && ramp.current == target) return 0;  // scripts say it again in every pass
    env_FadeRamp(ramp, target, TicksOf(seconds));
    server_SendWeather();
    return 0;
}

int32_t Percent(int32_t percent) { return std::clamp(percent, 0, 100); }
int32_t Share(int32_t percent) { return Percent(percent) * kFixOne / 100; }

int32_t wac_CmdMovefog(int32_t distance, int32_t seconds) {
    return Fade(EnvDef.fog_distance, std::max(std::min(distance, EnvDef.max_fog_distance), kNearestFog), seconds);
}

int32_t wac_CmdFogtype(int32_t type) {
    EnvDef.fog_type = type;
    render_SetFog(type, 0.5f, math_FixToFloat(EnvDef.fog_distance.current), math_FixToFloat(EnvDef.overcast.current));
    server_SendWeather();
    return 0;
}

int32_t wac_CmdTOD(int32_t minutes) {
    env_JumpToTime(minutes % (24 * 60) * kWacClockMinute);
    server_SendWeather();
    return 1;
}

int32_t LetFall(Precipitation type, int32_t percent, int32_t seconds) {
    if (std::exchange(weather_PrecipType, type) != type) server_SendWeather();
    return Fade(EnvDef.weather, Share(percent), seconds);
}

Argb ColorOf(int32_t red, int32_t green, int32_t blue) { return (red << 16) + (green << 8) + blue; }

template <EnvColor Environment::*kRecord>
constexpr auto kFadeColor = [](int32_t red, int32_t green, int32_t blue) {
    server_ChangeSky(
        {weather_SkyRow(kRecord), static_cast<int32_t>(ColorOf(red, green, blue)), std::max(WacCells.color_fade, 1)});
    return 0;
};

int32_t ChangeValue(EnvRamp Environment::*value, int32_t target, int32_t ticks = 0) {
    server_ChangeSky({weather_SkyRow(value), target, ticks});
    return 0;
}

// clang-format off
constexpr WacNamedRoutine kRoutines[] = {
    {"TOD",       [](int32_t minutes) { return wac_CmdTOD(minutes); }},
    {"fogdist",   [](int32_t distance) { return wac_CmdMovefog(distance, 0); }},
    {"movefog",   [](int32_t distance, int32_t seconds) { return wac_CmdMovefog(distance, seconds); }},
    {"fogtype",   [](int32_t type) { return wac_CmdFogtype(type); }},
    {"overcast",  [](int32_t percent, int32_t seconds) { return Fade(EnvDef.overcast, Share(percent), seconds); }},
    {"rain",      [](int32_t percent, int32_t seconds) { return LetFall(Precipitation::kRain, percent, seconds); }},
    {"snow",      [](int32_t percent, int32_t seconds) { return LetFall(Precipitation::kSnow, percent, seconds); }},
    {"sunfade",   [](int32_t percent, int32_t seconds) { return ChangeValue(&Environment::sun_fade, Percent(percent) * kFixOne, TicksOf(seconds)); }},
    {"skyheight", [](int32_t height) { return ChangeValue(&Environment::sky_height, height); }},  // 16.16 in scripts too, on purpose
    {"skyspeed",  [](int32_t speed) { return ChangeValue(&Environment::sky_speed, speed << 10); }},
    {"fov",       [](int32_t degrees) { return ChangeValue(&Environment::field_of_view, std::clamp(degrees, 1, 179) * kFixOne); }},

    {"flash",     [] { return EnvDef.flash_countdown = kFlashTicks, 1; }},
    {"farflash",  [] { return EnvDef.far_flash_countdown = kFarFlashTicks, 1; }},
    {"quake",     [](int32_t strength) { return EnvDef.quake_ticks = strength * kQuakeTicks, 1; }},
    {"lightning", [](int32_t red, int32_t green, int32_t blue) { return server_ChangeSky({kLightningRow, static_cast<int32_t>(ColorOf(red, green, blue))}), 0; }},

    {"colorfade",   [](int32_t seconds) { return WacCells.color_fade = seconds * kTicksPerSecond, 0; }},
    {"sun",         kFadeColor<&Environment::light>},
    {"sky",         kFadeColor<&Environment::sky>},
    {"ground",      kFadeColor<&Environment::ambient>},
    {"floor",       kFadeColor<&Environment::floor>},
    {"ceiling",     kFadeColor<&Environment::ceiling>},
    {"cloud",       kFadeColor<&Environment::cloud>},
    {"gain",        kFadeColor<&Environment::gain>},
    {"fogcolor",    kFadeColor<&Environment::fog>},
    {"fog",         kFadeColor<&Environment::fog>},
    {"skyfogcolor", kFadeColor<&Environment::sky_fog>},
    {"skyfog",      kFadeColor<&Environment::sky_fog>},
    {"crash",       kFadeColor<&Environment::sky_fog>},  // no crash, but the sky's fog, on purpose
};
// clang-format on

}  // namespace

std::span<const WacNamedRoutine> wac_WeatherRoutines() { return kRoutines; }

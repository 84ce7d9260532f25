// terrain/sky/env_def.h
//
// The environment of the running map: the clock, the colours of light, sky and fog through the day, water, weather.
// terrain/sky/env_load.h fills the record and terrain/sky/time_of_day.h moves it on; everybody else reads it, and
// mission scripts set its targets. A saved game holds it byte for byte. Colours are 0x00RRGGBB.
#pragma once

#include <array>

#include "core/types.h"

inline constexpr int32_t kClockHour = 1 << 24;
inline constexpr int32_t kClockDay = 24 * kClockHour;
inline constexpr int32_t kTicksPerMinute = 62 * 60;  // as the clock counts them

inline constexpr Argb kHeatSightFog = 0x808080;
inline constexpr float kMostMurk = 0.99f;

// A colour that moves towards its target.
struct EnvColor {
    Argb output;  // what everybody reads: with the flash, the gain and the dimming
    Argb raw_plus_flash;
    std::array<int32_t, 4> channels;     // blue, green, red, alpha; 12.20
    std::array<int32_t, 4> step_limits;  // the most that each changes in a tick
    Argb base;                           // from the files; becomes the target when a mission starts
    Argb target;
    Argb flash;  // added by lightning
};

// A number that moves towards its target; all 16.16.
struct EnvRamp {
    int32_t current, target, base, step, bound;
};

// The colours at one time of the day.
struct EnvKeyframe {
    int32_t time;  // hours, 16.16
    Argb sun, moon, sky, ambient, fog, sky_fog;
    Argb sky_base, sky_bright, sky_highlight, cloud_base, cloud_highlight, cloud_edge;
};

inline constexpr int kMaxEnvKeyframes = 16;

struct EnvKeyTable {
    std::array<EnvKeyframe, kMaxEnvKeyframes> keys;  // by time
    int32_t count;
};

struct Environment {
    char sky_map1[16], sky_map2[16];  // the clouds
    char sun_model[16], moon_model[16], glare_model[16], star_model[16];

    int32_t clock;       // hours x 2^24
    int32_t clock_step;  // in a tick
    int32_t sun_moved;   // rises now and then while the clock runs: the terrain's light is then out of date

    int32_t water_level;  // 16.16
    float water_murk;

    int32_t moon_is_light;
    int32_t sun_moon_weight;          // 16.16; falls to 0 where one takes over from the other
    float iris_percent, iris_center;  // the automatic exposure
    Argb lightning_color;

    EnvColor ceiling, cloud, floor, fog, sky_fog;
    EnvColor light;  // the sun's or the moon's
    EnvColor moon;   // only its base is used
    EnvColor sky, ambient;
    EnvColor gain, glare;  // factors: 0x40 is 1.0
    int32_t advanced_clouds;
    EnvColor sky_base, sky_bright, sky_highlight, cloud_base, cloud_highlight, cloud_edge;

    Argb lit_color, half_lit_color, base_color;  // worked out every tick
    Argb terrain_color, terrain_compensation;
    int32_t reserved;
    Argb water_color, underwater_fog_color;
    int32_t fog_type;
    std::array<int32_t, 4> cloud_offsets;

    EnvRamp fog_distance;   // world units
    EnvRamp sun_fade;       // percent
    EnvRamp field_of_view;  // degrees
    EnvRamp sky_height;     // world units
    EnvRamp sky_speed;
    EnvRamp weather;   // 0 to 0xFFFF
    EnvRamp overcast;  // 0 to 1.0
    int32_t max_fog_distance;

    int32_t quake_ticks;
    int32_t dim_level, dim_decay;  // 0x8000 is black
    int32_t flash_countdown, far_flash_countdown;

    int32_t flicker_gain;
    int32_t saved_precipitation;  // only in a saved game
    uint32_t random_state;
    int32_t flicker_index;
    std::array<int32_t, 256> flicker_a;  // for lamps and fires
    std::array<int32_t, 256> flicker_b;  // for plants in the wind

    EnvKeyTable clear_keys;     // from the environment file
    EnvKeyTable overcast_keys;  // from the terrain file and "overcast.def"
};
static_assert(sizeof(Environment) == 4976);
static_assert(offsetof(Environment, clock) == 96 && offsetof(Environment, ceiling) == 136);
static_assert(offsetof(Environment, sky_base) == 712 && offsetof(Environment, lit_color) == 1024);
static_assert(offsetof(Environment, fog_distance) == 1076 && offsetof(Environment, flicker_a) == 1256);
static_assert(offsetof(Environment, clear_keys) == 3304);

inline Environment EnvDef;

// Never on a map without water, whose level is 0. A cellar below the level is full of it, on purpose.
inline bool env_IsUnderWater(int32_t height) { return EnvDef.water_level != 0 && height < EnvDef.water_level; }

// The height, or the water's surface above it.
inline int32_t env_AboveWater(int32_t height) { return env_IsUnderWater(height) ? EnvDef.water_level : height; }

// What the map calls its time of day, for the server lists. Not part of a saved game.
enum class TimeOfDayLabel { kNone, kDawn, kDay, kDusk, kNight };
inline TimeOfDayLabel EnvTimeOfDayLabel = TimeOfDayLabel::kNone;

// The clock's step for a day of so many real minutes; no day is shorter than an hour.
constexpr int32_t env_ClockStep(int32_t minutes_per_day) {
    return static_cast<int32_t>(kClockDay / ((minutes_per_day < 60 ? 60 : minutes_per_day) * int64_t{kTicksPerMinute}));
}

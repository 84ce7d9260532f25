// terrain/sky/env_load.cpp
#include "terrain/sky/env_load.h"

#include <algorithm>
#include <utility>

#include "core/error_log.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "terrain/sky/env_color.h"

namespace {

constexpr Argb kDefaultFog = 0xC0C0FF;

// What lasts from line to line and from file to file within one load.
struct Reading {
    float scale = 1;  // of the colours that follow
    EnvKeyframe base = {
        .sun = 0x646440, .sky = 0x404064, .ambient = 0x202020, .fog = kDefaultFog, .sky_fog = kDefaultFog};
    EnvKeyTable table{};
    EnvKeyframe* keyframe = &base;  // the one that colours go to
};

using Line = ParseTokens;

Argb ScaledColor(const Line& line, float scale) {
    Argb color = 0;
    for (int i = 1; i <= 3; ++i) {
        const float channel = static_cast<float>(line.Int(i)) * scale;
        color = color << 8 | std::max(0, math_Trunc(std::min(channel, 255.0f)));
    }
    return color;
}

template <Argb EnvKeyframe::*Color>
void ReadKeyframeColor(Reading& reading, const Line& line) {
    reading.keyframe->*Color = ScaledColor(line, reading.scale);
}

template <EnvColor Environment::*Color>
void ReadBaseColor(Reading& reading, const Line& line) {
    (EnvDef.*Color).base = ScaledColor(line, reading.scale);
}

template <char (Environment::*Name)[16]>
void ReadModelName(Reading&, const Line& line) {
    if (line.Has(1)) str_CopyN(EnvDef.*Name, line.Word(1));
}

template <char (Environment::*Name)[16]>
void ReadSkyMapName(Reading&, const Line& line) {
    if (line.Has(1)) str_CopyN(EnvDef.*Name, sys_ChangeExt(FileExt("pcx"), line.Word(1)));
}

void BeginKeyframe(Reading& reading, const Line& line) {
    if (reading.table.count == kMaxEnvKeyframes) return;
    reading.keyframe = &reading.table.keys[reading.table.count++];
    *reading.keyframe = reading.base;
    reading.keyframe->time = env_ParseTime(line.Word(1));
}

void ReadFogColor(Reading& reading, const Line& line) {
    EnvKeyframe& keyframe = *reading.keyframe;
    keyframe.fog = ScaledColor(line, reading.scale);
    if (keyframe.sky_fog == kDefaultFog) keyframe.sky_fog = keyframe.fog;
}

// The compensation undoes the terrain's tint for what is lit through it; 128 is a factor of 1.0.
void ReadTerrainColor(Reading&, const Line& line) {
    EnvDef.terrain_color = ScaledColor(line, 1);  // never scaled, on purpose
    EnvDef.terrain_compensation = env_PerChannel([](int c) { return c ? 255 * 128 / c : 128; }, EnvDef.terrain_color);
}

void ReadLabel(Reading&, const Line& line) {
    using enum TimeOfDayLabel;
    constexpr std::pair<const char*, TimeOfDayLabel> kLabels[] = {
        {"dawn", kDawn}, {"day", kDay}, {"dusk", kDusk}, {"night", kNight}};
    EnvTimeOfDayLabel = kNone;
    for (const auto& [word, label] : kLabels) {
        if (line.Is(1, word)) EnvTimeOfDayLabel = label;
    }
}

struct EnvKey {
    const char* word;
    void (*read)(Reading&, const Line&);
};

constexpr EnvKey kEnvKeys[] = {
    {"envscale", [](Reading& r, const Line& l) { r.scale = l.Float(1); }},
    {"iris_percent", [](Reading&, const Line& l) { EnvDef.iris_percent = l.Float(1); }},
    {"iris_center", [](Reading&, const Line& l) { EnvDef.iris_center = l.Float(1); }},

    {"tod_begin", BeginKeyframe},
    {"tod_end", [](Reading& r, const Line&) { r.keyframe = &r.base; }},
    {"sun_rgb", ReadKeyframeColor<&EnvKeyframe::sun>},
    {"moon_rgb", ReadKeyframeColor<&EnvKeyframe::moon>},
    {"ambient_rgb", ReadKeyframeColor<&EnvKeyframe::ambient>},
    {"ground_rgb", ReadKeyframeColor<&EnvKeyframe::ambient>},
    {"sky_rgb", ReadKeyframeColor<&EnvKeyframe::sky>},
    {"fog_rgb", ReadFogColor},
    {"skyfog_rgb", ReadKeyframeColor<&EnvKeyframe::sky_fog>},
    {"skybase_rgb", ReadKeyframeColor<&EnvKeyframe::sky_base>},
    {"skybright_rgb", ReadKeyframeColor<&EnvKeyframe::sky_bright>},
    {"skyhighlight_rgb", ReadKeyframeColor<&EnvKeyframe::sky_highlight>},
    {"cloudbase_rgb", ReadKeyframeColor<&EnvKeyframe::cloud_base>},
    {"cloudhighlight_rgb", ReadKeyframeColor<&EnvKeyframe::cloud_highlight>},
    {"cloudedge_rgb", ReadKeyframeColor<&EnvKeyframe::cloud_edge>},

    {"lightning_rgb", [](Reading& r, const Line& l) { EnvDef.lightning_color = ScaledColor(l, r.scale); }},
    {"cloud_rgb", ReadBaseColor<&Environment::cloud>},
    {"ceiling_rgb", ReadBaseColor<&Environment::ceiling>},
    {"floor_rgb", ReadBaseColor<&Environment::floor>},
    {"terrain_rgb", ReadTerrainColor},

    {"water_rgb", [](Reading& r, const Line& l) { EnvDef.water_color = ScaledColor(l, r.scale); }},
    {"water_height", [](Reading&, const Line& l) { EnvDef.water_level = l.Int(1) * (kFixOne / 2); }},
    {"water_murk", [](Reading&, const Line& l) { EnvDef.water_murk = std::min(l.Float(1), kMostMurk); }},

    {"sky_height", [](Reading&, const Line& l) { EnvDef.sky_height.base = l.Int(1) * kFixOne; }},
    {"sky_speed", [](Reading&, const Line& l) { EnvDef.sky_speed.base = l.Int(1) << 10; }},
    {"sky_map1", ReadSkyMapName<&Environment::sky_map1>},
    {"sky_map2", ReadSkyMapName<&Environment::sky_map2>},
    {"advanced_clouds", [](Reading&, const Line& l) { EnvDef.advanced_clouds = l.Int(1) != 0; }},
    {"fog_level", [](Reading&, const Line& l) { EnvDef.fog_distance.base = l.Int(1) * kFixOne; }},
    {"fog_type", [](Reading&, const Line& l) { EnvDef.fog_type = l.Int(1); }},
    {"sun_3di", ReadModelName<&Environment::sun_model>},
    {"moon_3di", ReadModelName<&Environment::moon_model>},
    {"glare_3di", ReadModelName<&Environment::glare_model>},
    {"star_3di", ReadModelName<&Environment::star_model>},

    {"timeofday", ReadLabel},
    {"curtime", [](Reading&, const Line& l) { EnvDef.clock = env_ParseTime(l.Word(1)) << 8; }},
    {"tod_rate", [](Reading&, const Line& l) { EnvDef.clock_step = env_ClockStep(l.Int(1)); }},
};

void env_DefCallback(Reading& reading, const Line& line) {
    for (const EnvKey& key : kEnvKeys) {
        if (line.Is(0, key.word)) return key.read(reading, line);
    }
    line.Report(0, "unknown keyword");
}

bool ReadFile(const std::string& file, Reading& reading, ParseCallback hook) {
    const auto read_line = [&](const Line* line, int number) {
        if (line && hook.Call(line, number) == 0) env_DefCallback(reading, *line);
        return 0;
    };
    return ParseASCIIFile(file, read_line, 0) == 0;
}

// On a client the name comes from the server.
bool ReadMapFile(std::string_view name, FileExt extension, Reading& reading, ParseCallback hook) {
    if (name.empty()) return true;
    if (str_IsPlainFileName(name) && ReadFile(sys_ChangeExt(extension, name), reading, hook)) return true;
    sys_ReportError("map \"%s\": its \".%s\" file cannot be read", std::string(name).c_str(),
                    std::string(extension.text).c_str());
    return false;
}

// Takes the keyframes read so far; the next file starts a table of its own.
EnvKeyTable env_SortKeyframes(Reading& reading) {
    EnvKeyTable table = std::exchange(reading.table, {});
    reading.keyframe = &reading.base;
    std::stable_sort(table.keys.begin(), table.keys.begin() + table.count,
                     [](const EnvKeyframe& a, const EnvKeyframe& b) { return a.time < b.time; });
    return table;
}

void SetBaseColors(const EnvKeyframe& colors) {
    EnvDef.light.base = colors.sun;
    EnvDef.moon.base = colors.moon;
    for (const auto [record, color] : kKeyframeRecords) (EnvDef.*record).base = colors.*color;
}

}  // namespace

void env_SetDefaults() {
    EnvTimeOfDayLabel = TimeOfDayLabel::kNone;
    EnvDef = {
        .sky_map1 = {"cld_day1.pcx"},
        .sky_map2 = {"cld_day1b.pcx"},
        .sun_model = {"msun.3di"},
        .moon_model = {"fmoon4.3di"},
        .glare_model = {"mglare.3di"},
        .star_model = {"mstar.3di"},
        .clock = 15 * kClockHour,
        .clock_step = 75,
        .water_murk = 0.8f,
        .iris_percent = 50,
        .iris_center = 1.25f,
        .lightning_color = 0x808080,
        .ceiling = {.base = 0x333640},
        .cloud = {.base = 0x808080},
        .floor = {.base = 0x2E1A1A},
        .gain = {.base = kGainOfOne},
        .glare = {.base = kGainOfOne},
        .terrain_color = 0xFFFFFF,
        .terrain_compensation = 0x808080,
        .water_color = 0x685039,
        .fog_type = 1,
        .fog_distance = {.base = 1024 * kFixOne},
        .field_of_view = {.base = 80 * kFixOne},
        .sky_height = {.base = 200 * kFixOne},
        .max_fog_distance = 1024 * kFixOne,
        .flicker_gain = 256,
    };
}

bool env_Load(ParseCallback hook, MapNames names) {
    Reading reading;
    if (!ReadMapFile(names.terrain, FileExt("trn"), reading, hook)) return false;
    ReadFile("overcast.def", reading, hook);  // a game may do without
    EnvDef.overcast_keys = env_SortKeyframes(reading);

    if (!ReadMapFile(names.environment, FileExt("env"), reading, hook)) return false;
    SetBaseColors(reading.base);
    EnvDef.clear_keys = env_SortKeyframes(reading);
    return true;
}

int32_t env_ParseTime(std::string_view text) {
    if (text.size() < 3) return 0;
    const auto digit_from_end = [&](size_t place) {
        return place <= text.size() ? text[text.size() - place] - '0' : 0;
    };
    const int minutes = std::clamp(digit_from_end(2) * 10 + digit_from_end(1), 0, 59);
    const int hours = std::clamp(digit_from_end(4) * 10 + digit_from_end(3), 0, 23);
    return hours * kFixOne + minutes * kFixOne / 60;
}

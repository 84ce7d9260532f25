// effects/weather.cpp
//
// The drops live in a box about the camera, and one that leaves it comes back on the other side.
#include "effects/weather.h"

#include <algorithm>
#include <numbers>
#include <utility>
#include <vector>

#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/effect_draw.h"
#include "effects/effect_graphics.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "render/context.h"
#include "render/models/model_textures.h"
#include "render/view.h"
#include "terrain/query.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr int32_t kDrops = 3072, kLeastStrength = 49;
constexpr size_t kBatchVertices = 768;
constexpr FixVec3 kBox = {32 * kFixOne, 32 * kFixOne, 16 * kFixOne};
constexpr int32_t kSnowFall = kFixOne / 32, kRainFall = kFixOne * 3 / 16;  // in a tick
constexpr int32_t kHighestRoof = 200 * kFixOne;

// The rest of a report, behind the clock and what falls.
constexpr int32_t* kReported[] = {
    &EnvDef.clock_step,
    &EnvDef.fog_type,
    &weather_Wind.x,
    &weather_Wind.y,
    &EnvDef.weather.current,
    &EnvDef.weather.target,
    &EnvDef.weather.step,
    &EnvDef.overcast.current,
    &EnvDef.overcast.target,
    &EnvDef.overcast.step,
    &EnvDef.fog_distance.current,
    &EnvDef.fog_distance.target,
    &EnvDef.fog_distance.step,
};
static_assert(std::size(kReported) + 2 == std::tuple_size_v<WeatherReport>);

// The rows of a SkyChange: the colours, then the other values, and last the lightning's colour.
constexpr EnvColor Environment::*kSkyColors[] = {&Environment::light, &Environment::sky,     &Environment::ambient,
                                                 &Environment::floor, &Environment::ceiling, &Environment::cloud,
                                                 &Environment::gain,  &Environment::fog,     &Environment::sky_fog};
constexpr EnvRamp Environment::*kSkyValues[] = {&Environment::sun_fade, &Environment::sky_height,
                                                &Environment::sky_speed, &Environment::field_of_view};
constexpr int32_t kFirstValueRow = std::size(kSkyColors);
static_assert(kFirstValueRow + std::size(kSkyValues) == kLightningRow);

int32_t PlaceIn(const auto& members, auto member) {
    return static_cast<int32_t>(std::ranges::find(members, member) - std::begin(members));
}

struct WeatherDrop {
    FixVec3 position;
    int32_t floor;  // below it the drop is hidden
};

struct WeatherState {
    std::array<WeatherDrop, kDrops> drops;
    int32_t fallen;  // since the last drawing

    // Of the last drawing after a tick. Until the next one the streaks keep their length.
    int32_t view_key;
    FixVec3 camera;
    Vec3 motion, fall;
};

// A drop is one triangle. Rain grows with its distance, or it would be thinner than a pixel.
struct DropShape {
    Vec3 apex, half_base;
    float growth;
};

WeatherState g_weather;
GHeld<GMaterial> g_rain, g_snow;

bool IsSnow() { return weather_PrecipType == Precipitation::kSnow; }
bool IsFalling() { return EnvDef.weather.current >= kLeastStrength; }

void weather_ScatterDrops() {
    for (WeatherDrop& drop : g_weather.drops)
        drop.position = {math_Rand16B() * 32, math_Rand16B() * 32, math_Rand16B() * 16};
}

int32_t FloorAt(int32_t x, int32_t y) {
    const int32_t ground = std::max(polytrn_GetHeightInterp(x, y), EnvDef.water_level);
    return std::max(ground, los_TraceSimple({x, y, ground + kHighestRoof}, {x, y, ground}, nullptr).point.z);
}

void weather_WrapDrops(std::span<WeatherDrop> drops, FixVec3 camera) {
    const FixVec3 corner = camera - math_ShiftRight(kBox, 1);
    for (WeatherDrop& drop : drops) {
        const FixVec3 within = drop.position - corner;
        const FixVec3 wrapped =
            corner + FixVec3{within.x & (kBox.x - 1), within.y & (kBox.y - 1), within.z & (kBox.z - 1)};
        if (wrapped != drop.position) drop = {wrapped, FloorAt(wrapped.x, wrapped.y)};
    }
}

Vec3 NoLongerThan(Vec3 vector, float length) {
    return vec_Length(vector) > length ? vec_Normalize(vector) * length : vector;
}

DropShape ShapeFor(int32_t view_key, const TerrainCamera& camera) {
    const bool jumped = std::exchange(g_weather.view_key, view_key) != view_key;
    const int32_t fallen = std::exchange(g_weather.fallen, 0);
    if (fallen != 0) g_weather.fall = {0, math_FixToFloat(fallen), 0};
    if (fallen != 0 || jumped) {
        const FixVec3 before = std::exchange(g_weather.camera, camera.position);
        g_weather.motion = jumped ? Vec3{} : math_VecToD3D(camera.position - before);
    }
    const Vec3 right = mtx_RotateVector(camera.camera_rotation, {1, 0, 0}),
               up = mtx_RotateVector(camera.camera_rotation, {0, 1, 0});
    if (IsSnow()) return {up * 0.05f, right * 0.025f, 0};
    return {Vec3{0, 0.1f, 0} + NoLongerThan(g_weather.motion, 0.2f) + NoLongerThan(g_weather.fall, 0.1f), right * 0.01f,
            0.05f};
}

GMaterial* LoadMaterial(std::string_view image) {
    GTex2D* texture = mdltex_LoadNamed(image, 0, kTexNoEffect);
    GMaterial* material = texture ? GLib::CreateMaterial(texture, kMatTintedBlended) : nullptr;
    if (!material) return nullptr;
    material->ClearStateBit4();
    material->SetLighting(false);
    return material;
}

int32_t AngleOfCompass(int32_t degrees) { return static_cast<int32_t>((90 - int64_t{degrees}) * 65536 / 360 << 16); }

void Blow(int32_t angle, int32_t speed) {
    // From km/h to metres a tick, with 65 ticks to a second, on purpose.
    const int32_t in_a_tick = static_cast<int32_t>(int64_t{speed} * 65536000 / 234000);
    const double radians = static_cast<uint32_t>(angle) * (2 * std::numbers::pi / 4294967296.0);
    weather_Wind = {math_MulRot(math_Trunc(std::cos(radians) * (1 << 22)), in_a_tick),
                    math_MulRot(math_Trunc(std::sin(radians) * (1 << 22)), in_a_tick), 0};
}

}  // namespace

void weather_Reset() {
    g_weather = {};
    weather_Wind = {};
    weather_SetType(Precipitation::kRain);
    weather_ScatterDrops();
}

void weather_SetWind(int32_t direction, int32_t speed) { Blow(AngleOfCompass(direction) + INT32_MIN, speed); }

void weather_RandomWind() {
    const int32_t direction = (math_Rand16() * 360 + 0x8000) >> 16;
    Blow(AngleOfCompass(direction), math_Rand16() >> 11);
}

WeatherReport weather_Report() {
    WeatherReport report = {EnvDef.clock, static_cast<int32_t>(weather_PrecipType)};
    std::ranges::transform(kReported, report.begin() + 2, [](const int32_t* field) { return *field; });
    return report;
}

void weather_Follow(std::span<const int32_t> report) {
    constexpr int32_t kNoJump = kClockHour / 30;  // the report was on its way for a while
    if (report.size() < std::tuple_size_v<WeatherReport>) return;
    if (math_Abs(report[0] - EnvDef.clock) > kNoJump) env_JumpToTime(report[0]);
    weather_SetType(static_cast<Precipitation>(report[1]));
    for (size_t i = 0; i < std::size(kReported); ++i) *kReported[i] = report[2 + i];
}

int32_t weather_SkyRow(EnvColor Environment::*color) { return PlaceIn(kSkyColors, color); }
int32_t weather_SkyRow(EnvRamp Environment::*value) { return kFirstValueRow + PlaceIn(kSkyValues, value); }

void weather_ChangeSky(const SkyChange& change) {
    const auto [row, target, ticks] = change;
    if (row < 0 || row >= kSkyRows) return;
    if (row == kLightningRow) {
        EnvDef.lightning_color = target;
    } else if (row < kFirstValueRow) {
        EnvColor& color = EnvDef.*kSkyColors[row];
        color.target = target;
        env_FadeStep(std::max(ticks, 1), color);
    } else {
        EnvRamp& value = EnvDef.*kSkyValues[row - kFirstValueRow];
        if (ticks > 0)
            env_FadeRamp(value, target, ticks);
        else
            value.target = target;
        if (&value == &EnvDef.field_of_view) value.base = target;
    }
}

void weather_Step(FixVec3) {
    if (!IsFalling()) return;
    const int32_t fall = IsSnow() ? kSnowFall : kRainFall;
    for (WeatherDrop& drop : g_weather.drops) drop.position.z -= fall;
    g_weather.fallen += fall;
}

void weather_LoadTextures() {
    g_rain = LoadMaterial("eraindrp.tga");
    g_snow = LoadMaterial("jsnwflk.tga");
}

void weather_Draw(int32_t view_key, const TerrainCamera& camera) {
    const GMaterial* material = (IsSnow() ? g_snow : g_rain).Get();
    if (!IsFalling() || !material) return;
    const auto drops =
        std::span(g_weather.drops).first((std::min(EnvDef.weather.current, kFixOne) * kDrops + 0x8000) >> 16);
    weather_WrapDrops(drops, camera.position);
    const DropShape shape = ShapeFor(view_key, camera);

    render_SetWorldMatrix(kMat4Identity);
    GLib::SelectMaterial(material, kMatUnlit | kMatNoCull | kMatNoDepthWrite);
    const Argb color = c4fx_Color();
    static std::vector<EffectVertex> batch;
    for (const WeatherDrop& drop : drops) {
        if (drop.position.z >= drop.floor) {
            const Vec3 at = math_VecToD3D(drop.position);
            const float grown = shape.growth * vec_Length(math_VecToD3D(drop.position - camera.position));
            const Vec3 side = shape.half_base * (1 + 2 * grown);
            batch.insert(batch.end(), {{at + shape.apex * (1 + grown), color, kSpecularNoFog, 0.5f, 0},
                                       {at - side, color, kSpecularNoFog, 0, 1},
                                       {at + side, color, kSpecularNoFog, 1, 1}});
        }
        if (batch.empty() || (batch.size() < kBatchVertices && &drop != &drops.back())) continue;
        c4fx_DrawPrimitives(gfx::Prim::TriangleList, batch);
        batch.clear();
    }
}

// terrain/sky/sky_objects.cpp
#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "characters/world_update.h"
#include "cine/cinematics.h"
#include "code/dcb_pool.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "glib/glib.h"
#include "picture/frame_fx/frame_fx.h"
#include "picture/scene/player_view.h"
#include "render/drawing/drawlist.h"
#include "render/drawing/screen_quads.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "render/view.h"
#include "terrain/query.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/line_of_sight.h"

namespace {

struct SkyModels {
    GpmModel *sun, *moon, *glare, *star, *point_of_light;
};
SkyModels g_models;

// A few rays a frame are aimed a little differently each time. The level follows how many of the last ones got through.
struct Glare {
    int32_t level;  // up to kFullGlare
    uint32_t seen;  // a bit for each ray, the newest highest
    uint32_t rays;  // so far
};
Glare g_sun_glare, g_water_glare;
int32_t g_dim = 0;  // GlareAmount::dim of the last picture

struct Star {
    FixVec3 offset;  // from the camera
    uint32_t scale;
    int32_t brightness;
    uint32_t twinkle_mask;  // it dims for a moment once in so many, plus one
};
std::array<Star, 256> g_stars;

constexpr int32_t kFullGlare = 256, kGlareStep = 16;
constexpr int kSunRaysKept = 8, kWaterRaysKept = 4;

constexpr int32_t kMostFlash = 192, kMostDim = 40;
constexpr int32_t kTicksToCloseEye = 8, kTicksToOpenEye = 124;

constexpr int32_t kDiscDistance = 64;
constexpr int32_t kStarDistance = 192;
constexpr int32_t kFullFade = 100 * kFixOne;

FixVec3 FromCamera(FixVec3 direction, int32_t distance) {
    return SceneCamera.position + FixVec3{direction.x * distance, direction.y * distance, direction.z * distance};
}

int32_t Squared(int32_t value, int times) {
    for (int i = 0; i < times; ++i) value = math_MulFixRound(value, value);
    return value;
}

// 1.0 when the camera looks that way, and falling quickly as it turns away.
int32_t Facing(FixVec3 direction) { return Squared(std::max(mtx_TransformFixed(SceneCamera.view, direction).x, 0), 2); }

int32_t Faded(int32_t amount) { return amount * ((kFullFade - EnvDef.sun_fade.current) >> 8) / (kFullFade >> 8); }

int32_t BehindClouds(int32_t amount) { return math_MulFixRound(amount, kFixOne - EnvDef.overcast.current); }

// Plus or minus, by a bit of the ray's number.
int32_t Jitter(const Glare& glare, int bit, int32_t units) {
    return (glare.rays >> bit & 1 ? units : -units) * kFixOne;
}

// Answers the level that the last so many rays ask for.
int32_t NoteRay(Glare& glare, bool got_through, int rays_kept) {
    glare.seen = glare.seen >> 1 | uint32_t{got_through} << (rays_kept - 1);
    return kFullGlare / rays_kept * std::popcount(glare.seen);
}

void Load(GpmModel*& model, std::string_view name, GpmLoadOptions options = {}) {
    if (model || name.empty()) return;
    ModelLoadOptions = options;
    model = modelgpm_LoadByName(name);
    ModelLoadOptions = {};
}

// The same sky over every map.
void ScatterStars() {
    uint32_t stream = 0xA55B1EED;
    for (Star& star : g_stars) {
        const auto signed_random = [&stream] { return 2 * math_RandStep(stream) - kFixOne; };
        const FixVec3 direction =
            math_NormalizeFixed({signed_random(), signed_random(), kFixOne / 8 + math_RandStep(stream) / 2});
        const int32_t magnitude = Squared(math_RandStep(stream), 1);  // few are bright
        star = {{direction.x * kStarDistance, direction.y * kStarDistance, direction.z * kStarDistance},
                static_cast<uint32_t>(kFixOne + magnitude),
                kFixOne / 4 + magnitude * 3 / 4,
                31u >> math_RandStep(stream) % 4};
    }
}

void AddToList(const GpmModel* model, FixVec3 position, int32_t intensity, uint32_t flags, uint32_t scale = kFixOne) {
    if (!model) return;
    ControlRegisters[ControlDriver("UPL_INTENSITY")].value = std::clamp(intensity, 0, kFixOne);
    const Mat4 world = math_D3DMatFromPlacementScaled({position}, scale);
    drawlist_DrawModel(model->levels[0].get(), 0, SceneDrawList, {&world, 1}, nullptr, flags | kDrawNoGlow);
}

void DrawGlare(FixVec3 position, int32_t intensity, bool ignore_depth) {
    if (!g_models.glare || intensity <= 0) return;
    AddToList(g_models.glare, position, intensity, ignore_depth ? kDrawDepthAlways : 0);
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
}

bool NoObjectBetween(FixVec3 from, FixVec3 to) {
    std::optional<SegmentTrace> segment = los_InitSegment(from, to, 0);
    if (segment) segment->skip.back() = SceneView.inside;  // the eye is within him
    const auto is_clear = [&](PoolId pool) { return los_TracePool(pool, *segment, true); };
    return !segment || (is_clear(PoolId::kStatics) && is_clear(PoolId::kVehicles) && is_clear(PoolId::kPeople));
}

bool SeesSunInWater(const Glare& glare) {
    const std::optional<FixVec3> spot = sky_SunReflectionPoint(static_cast<int32_t>(glare.rays % 4) * kFixOne / 4);
    // In the last test the spot strays in x and in height, not in y, on purpose.
    return spot && polytrn_SegmentHit(*spot, FromCamera(env_SunDirection(), 2048)).clear &&
           polytrn_SegmentHit(*spot, SceneCamera.position).clear &&
           NoObjectBetween(*spot + FixVec3{Jitter(glare, 0, 2), 0, Jitter(glare, 1, 2)}, SceneCamera.position);
}

void SampleSun(Glare& glare, float clearness) {
    FixVec3 sun = FromCamera(env_SunDirection(), 1024);
    const FixVec3 raised_eye =
        SceneCamera.position + FixVec3{0, 0, static_cast<int32_t>(2 + glare.rays % 4) * kFixOne / 2};
    const bool over_the_hills = polytrn_SegmentHit(raised_eye, sun).clear;
    int32_t in_clear_air = 0;
    for (int ray = 0; ray < 2; ++ray) {
        ++glare.rays;
        // This adds up: the second ray strays from the first, on purpose.
        sun += {0, Jitter(glare, 0, 16) + Jitter(glare, 2, 8), Jitter(glare, 1, 16)};
        in_clear_air = NoteRay(glare, over_the_hills && NoObjectBetween(sun, SceneCamera.position), kSunRaysKept);
    }
    const int32_t target = math_Trunc(static_cast<float>(in_clear_air) * clearness);
    if (std::abs(int64_t{target} - glare.level) >= kGlareStep)
        glare.level += target > glare.level ? kGlareStep : -kGlareStep;
}

}  // namespace

void sky_LoadModels() {
    constexpr GpmLoadOptions kWithoutDepth = {.tag = 0x300000};
    Load(g_models.sun, EnvDef.sun_model);
    Load(g_models.moon, EnvDef.moon_model);
    Load(g_models.glare, EnvDef.glare_model, kWithoutDepth);
    Load(g_models.star, EnvDef.star_model, kWithoutDepth);
    Load(g_models.point_of_light, "upl.3di", kWithoutDepth);
    ScatterStars();
}

void sky_ForgetModels() {
    g_models = {};
    g_dim = 0;
}

void sky_DrawSunMoon(bool for_bloom) {
    drawlist_SetLightEnv(SceneDrawList, nullptr);
    GLib::SetFogMode(kFogNear + (for_bloom ? kFogBlack : kFogOwnColor));
    AddToList(g_models.sun, FromCamera(env_SunDirection(), kDiscDistance),
              BehindClouds((kFullFade - EnvDef.sun_fade.current) / 100), 0);

    const auto view_distance = static_cast<float>(EnvDef.fog_distance.current >> 16);
    const float through_haze = for_bloom ? view_distance * 0.0002f : (view_distance - 400) * 0.0016666667f;
    const int32_t moonlight = math_Trunc(static_cast<float>(kFixOne - EnvDef.overcast.current) * through_haze);
    AddToList(g_models.moon, FromCamera(env_MoonDirection(), kDiscDistance), moonlight, 0);
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
}

void sky_DrawStars() {
    if (!EnvDef.moon_is_light) return;
    const int32_t darkness = BehindClouds(EnvDef.sun_moon_weight);
    uint32_t moment = WorldTicks / 8;
    for (const Star& star : g_stars) {
        const int32_t brightness = (++moment & star.twinkle_mask) == 0 ? star.brightness * 3 / 4 : star.brightness;
        AddToList(g_models.star, SceneCamera.position + star.offset, math_MulFix(brightness, darkness), 0, star.scale);
    }
    drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
}

void sky_DrawSunHalo(bool sample_visibility, bool ignore_depth) {
    const float clearness = math_FixToFloat(EnvDef.fog_distance.current) / 1000;
    if (sample_visibility) SampleSun(g_sun_glare, clearness);

    const FixVec3 sun = env_SunDirection();
    const int32_t facing = Facing(sun) / 2;
    int32_t intensity = sample_visibility ? facing * g_sun_glare.level >> 8
                                          : math_Trunc((clearness + 1) * 0.5f * static_cast<float>(facing));
    if (framefx_LevelAbove2()) intensity /= 4;  // the bloom adds the rest
    DrawGlare(FromCamera(sun, kDiscDistance), BehindClouds(Faded(intensity)), ignore_depth);
}

void sky_DrawSunGlare() {
    Glare& glare = g_water_glare;
    ++glare.rays;
    const int32_t target = NoteRay(glare, SeesSunInWater(glare), kWaterRaysKept);
    glare.level += std::clamp(target - glare.level, -kGlareStep, kGlareStep);

    const FixVec3 sun = env_SunDirection(), mirrored = {sun.x, sun.y, -sun.z};
    constexpr int32_t kLeastFacing = 0x7000;
    // Clouds leave it alone, on purpose.
    DrawGlare(FromCamera(mirrored, 2 * kDiscDistance), Faded((Facing(mirrored) - kLeastFacing) * glare.level >> 8) >> 2,
              true);
}

std::optional<FixVec3> sky_SunReflectionPoint(int32_t drop) {
    const FixVec3 eye = SceneCamera.position, mirrored_eye = {eye.x, eye.y, 2 * EnvDef.water_level - eye.z - drop};
    if (mirrored_eye.z >= EnvDef.water_level) return std::nullopt;
    const FixVec3 way = FromCamera(env_SunDirection(), 2048) - mirrored_eye;
    if (way.z <= 0) return std::nullopt;  // the sun is down
    const double share = static_cast<double>(EnvDef.water_level - mirrored_eye.z) / way.z;
    return mirrored_eye + FixVec3{math_Trunc(way.x * share), math_Trunc(way.y * share), math_Trunc(way.z * share)};
}

GlareAmount sky_GlareAmount(bool reflected) {
    const std::optional<FixVec3> spot = reflected ? sky_SunReflectionPoint(0) : std::nullopt;
    if (reflected && !spot) return {};
    const FixVec3 towards = spot ? math_NormalizeFixed(*spot - SceneCamera.position) : env_SunDirection();
    const int32_t level = spot ? g_water_glare.level / 4 : g_sun_glare.level;

    const int32_t cosine = std::max(mtx_TransformFixed(SceneCamera.view, towards).x, 0);
    const auto amount = [level](int32_t share, int32_t most) {
        return BehindClouds(Faded(std::min((share * level >> 8) * most >> 16, most)));
    };
    return {amount(Squared(cosine, 4), kMostFlash), amount(Squared(cosine, 6), kMostDim)};
}

void sky_ApplyGlare() {
    if (!g_models.sun) return;
    // No rays are sent to the sun while he sees by his goggles.
    const GlareAmount direct = SceneView.night_vision ? GlareAmount{} : sky_GlareAmount(false),
                      reflected = EnvDef.water_level ? sky_GlareAmount(true) : GlareAmount{};
    const int32_t flash = std::min(direct.flash + reflected.flash, kMostFlash);
    g_dim = std::min(direct.dim + reflected.dim, kMostDim);
    if (flash > 2) render_DrawScreenFlash(static_cast<Argb>(flash) << 24 | 0xFFFFFF, FlashMode::kGlare);
}

void sky_ShieldEye() {
    if (!g_models.sun) return;
    if (cine_IsPlaying()) g_dim = 0;  // what blinded him does not darken its pictures
    EnvDef.glare.target = kGainOfOne - g_dim * 3 / 2 * 0x010101;
    env_FadeStep(g_dim > 0 ? kTicksToCloseEye : kTicksToOpenEye, EnvDef.glare);
}

// picture/scene/scene_lights.cpp
#include "picture/scene/scene_lights.h"

#include "core/math/math_float.h"
#include "picture/scene/player_view.h"
#include "platform/gfx/states.h"
#include "render/drawing/drawlist.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/local_player.h"

namespace {

constexpr float kThermalOpticLight = 0.5f;
constexpr float kHeatLight = 0.25f;

Vec4 Channels(Argb color) {
    const gfx::ColorF channels = gfx::ToColorF(color);
    return {channels.r, channels.g, channels.b, 0};
}

// Goggles show a little of the light that is there, and make up the rest with the environment's gain.
void Amplify(LightEnv& env) {
    const float strength = player_NvgStrength();
    const auto amplified = [strength](const Vec4& color, Argb gain) {
        const auto channel = [&](float own, int shift) {
            return kNvgLightShare * strength * own + kNvgGlow * strength * (gain >> shift & 0xFF);
        };
        return Vec4{channel(color.x, 16), channel(color.y, 8), channel(color.z, 0), 0};
    };
    const Argb gain = EnvDef.gain.output;
    // Indoors its red counts for all three colours, on purpose.
    const Argb grey_gain = (gain >> 16 & 0xFF) * 0x010101;
    env.upper = amplified(env.upper, gain);
    env.lower = amplified(env.lower, gain);
    env.indoor_lower = amplified(env.indoor_lower, grey_gain);
    env.indoor_upper = amplified(env.indoor_upper, grey_gain);
}

void LightEvenly(LightEnv& env, float level) {
    env.sun_on = false;
    env.upper = env.lower = env.indoor_lower = env.indoor_upper = {level, level, level, level};
}

}  // namespace

void render_SetSceneLights(SceneLighting lighting) {
    LightEnv env = {.sun_on = true,
                    .sun_color = Channels(EnvDef.light.output),
                    .sun_direction = -vec_Normalize(env_LightDirection()),
                    .upper = Channels(EnvDef.sky.output),
                    .lower = Channels(EnvDef.ambient.output),
                    .indoor_lower = Channels(EnvDef.floor.output),
                    .indoor_upper = Channels(EnvDef.ceiling.output)};
    if (SceneView.night_vision) Amplify(env);
    if (SceneView.thermal) LightEvenly(env, kThermalOpticLight);
    if (lighting == SceneLighting::kHeat) LightEvenly(env, kHeatLight);
    drawlist_SetLightEnv(SceneDrawList, &env);
}

// render/lights/item_lighting.cpp
#include "render/lights/item_lighting.h"

#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "render/drawing/effect_library.h"

namespace {

constexpr int kSunSlot = 0, kSkySlot = 2, kGroundSlot = 3;
constexpr Vec3 kDown = {0, -1, 0};
constexpr float kEndlessRange = 100000;

Vec4 Scaled(const Vec4& c, float k) { return {c.x * k, c.y * k, c.z * k, c.w * k}; }
Vec4 Less(const Vec4& a, const Vec4& b) { return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w}; }

// Linear and not clamped: from 2 to 6 at t = 0.25 it gives 2 - (2 - 6) * 0.25 = 3.
Vec4 Mixed(const Vec4& at_zero, const Vec4& at_one, float t) { return Less(at_zero, Scaled(Less(at_zero, at_one), t)); }

void SetDirectionalLight(int slot, const Vec4& color, Vec3 direction) {
    GLib::GetDevice()->SetLight(slot, {.diffuse = {color.x, color.y, color.z, color.w},
                                       .direction = {direction.x, direction.y, direction.z},
                                       .range = kEndlessRange,
                                       .attenuation = {1, 0, 0}});
}

// The items' own lights go off in both directions, so none is left over from earlier drawing and
// none outlasts the ItemLighting.
void SwitchSceneLights(bool on) {
    for (const int slot : {kSunSlot, kSkySlot, kGroundSlot}) GLib::GetDevice()->EnableLight(slot, on);
    light_DisableEnabled();
}

// Keeps the order of the item's list, packing the chosen lights to the front.
ItemLights LightsOf(const DrawItem& item, bool projectors) {
    ItemLights lights;
    for (const LightHandle light : std::span(item.lights).first(item.light_count)) {
        if (light_IsProjector(light) == projectors) lights.handles[lights.count++] = light;
    }
    return lights;
}

}  // namespace

ItemLights ItemLights::Plain(const DrawItem& item) { return LightsOf(item, false); }
ItemLights ItemLights::Projectors(const DrawItem& item) { return LightsOf(item, true); }

ItemLighting::ItemLighting(const LightEnv& env) : env_(env) { SwitchSceneLights(true); }
ItemLighting::~ItemLighting() { SwitchSceneLights(false); }

void ItemLighting::SetColors(const FxEffect& fx, const DrawItem& item) {
    const Colors colors = ColorsOf(item);
    // The effect is told every time, since it may differ from one item to the next. The device
    // keeps its lights between draws and is only told when the colours differ from the last ones
    // sent.
    fx.Set(FxParam::kDirLightColor, colors.sun);
    fx.Set(FxParam::kHemiGroundColor, colors.lower);
    fx.Set(FxParam::kHemiSkyColor, colors.upper);
    fx.Set(FxParam::kAmbientColor, colors.mean);
    if (on_device_ != colors) SendToDevice(colors);
}

void ItemLighting::SwitchOn(const ItemLights& lights) {
    if (lights == switched_on_) return;
    // All go off first, or lights of the previous item that this one lacks would go on shining.
    light_DisableEnabled();
    for (const LightHandle light : lights.Handles()) light_EnableOne(light);
    switched_on_ = lights;
}

// Brightness dims only the sun. Indoors, a blend of 0 gives the indoor colours without sun and 1
// the outdoor ones; a brightness and a blend of 0.5 each leave a quarter of the sun.
ItemLighting::Colors ItemLighting::ColorsOf(const DrawItem& item) const {
    Colors colors = {Scaled(env_.sun_color, item.brightness), env_.upper, env_.lower};
    if (item.indoors) {
        colors = {Scaled(colors.sun, item.blend), Mixed(env_.indoor_upper, env_.upper, item.blend),
                  Mixed(env_.indoor_lower, env_.lower, item.blend)};
    }
    // Comes last because it must be the mean of the blended colours.
    colors.mean = Mixed(colors.lower, colors.upper, 0.5f);
    return colors;
}

// The effects take the mean as the material's own light; sky and ground add what they differ from it.
void ItemLighting::SendToDevice(const Colors& colors) {
    SetDirectionalLight(kSunSlot, colors.sun, env_.sun_on ? env_.sun_direction : kDown);
    // With 0.8 above and 0.4 below the mean is 0.6, so the sky adds 0.2 and the ground -0.2. A
    // surface facing up then gets 0.8, one facing down 0.4, and an upright one the mean.
    SetDirectionalLight(kSkySlot, Less(colors.upper, colors.mean), kDown);
    SetDirectionalLight(kGroundSlot, Less(colors.lower, colors.mean), -kDown);
    on_device_ = colors;
}

void fx_SetPointLight(const FxEffect& fx, const LightShaderParams& light) {
    fx.Set(FxParam::kPointLightCoord, light.position);
    fx.Set(FxParam::kPointLightColor, light.color);
    fx.Set(FxParam::kPointLightAtten, light.attenuation);
    // The w of the position carries the reciprocal of the range.
    fx.Set(FxParam::kPointLightRangeRecip, light.position.w);
}

void fx_SetPointLightArrays(const FxEffect& fx, const ItemLights& lights) {
    // Zeroed and sent at full length, so entries beyond the count hold no values of an earlier
    // item.
    std::array<Vec4, kMaxItemLights> positions = {}, colors = {}, attenuations = {};
    size_t count = 0;
    for (const LightHandle handle : lights.Handles()) {
        const std::optional<LightShaderParams> light = light_GetShaderParams(handle);
        // Lights without parameters leave no gap: if the second of three has none, the others fill
        // entries 0 and 1 and the count sent is 2.
        if (!light) continue;
        positions[count] = light->position;
        colors[count] = light->color;
        attenuations[count++] = light->attenuation;
    }
    fx.Set(FxParam::kPointLightCoordArray, positions);
    fx.Set(FxParam::kPointLightColorArray, colors);
    fx.Set(FxParam::kPointLightAttenArray, attenuations);
    fx.Set(FxParam::kCurNumPointLights, static_cast<float>(count));
}

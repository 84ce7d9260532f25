// render/lights/item_lighting.h
//
// The light on the items of a draw list, for drawlist_draw.cpp. Effects with shaders read it from their parameters,
// the others from the device's lights; both are kept alike here.
#pragma once

#include <optional>

#include "render/drawing/drawlist.h"
#include "render/lights/light_selection.h"

struct FxEffect;

// Some of an item's world lights.
struct ItemLights {
    std::array<LightHandle, kMaxItemLights> handles = {};
    size_t count = 0;

    static ItemLights Plain(const DrawItem& item);
    static ItemLights Projectors(const DrawItem& item);

    std::span<const LightHandle> Handles() const { return std::span(handles).first(count); }
    bool operator==(const ItemLights&) const = default;
};

// Sun, sky and ground shine on the device for as long as it lives; then no light does.
class ItemLighting {
public:
    explicit ItemLighting(const LightEnv& env);
    ~ItemLighting();

    // Sun, sky and ground, as they reach this item.
    void SetColors(const FxEffect& fx, const DrawItem& item);

    // These world lights, and no others.
    void SwitchOn(const ItemLights& lights);

private:
    struct Colors {
        Vec4 sun, upper, lower, mean;
        bool operator==(const Colors&) const = default;
    };

    Colors ColorsOf(const DrawItem& item) const;
    void SendToDevice(const Colors& colors);

    const LightEnv& env_;
    std::optional<Colors> on_device_;
    ItemLights switched_on_;
};

void fx_SetPointLight(const FxEffect& fx, const LightShaderParams& light);
void fx_SetPointLightArrays(const FxEffect& fx, const ItemLights& lights);

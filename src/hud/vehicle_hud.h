// hud/vehicle_hud.h
//
// What the head-up display keeps for each kind of vehicle. It lies in the item definition, and only the HUD fills it.
#pragma once

#include <array>
#include <cstdint>

#include "core/fixed_text.h"
#include "hud/hud_texture.h"

// A "VEHICLE_HUD" block of "hudpos.def": where the crew panel shows each seat, and the pictures it uses.
struct VehicleHudLayout {
    struct Spot {
        int32_t x, y;
    };
    Spot driver;
    std::array<Spot, 4> emplacements;
    std::array<Spot, 8> seats;
    FixedText<31> icon, interface, static_texture;
};

struct VehicleHud {
    struct DisplayCorner {
        float x, y, z;
        uint32_t diffuse, specular;
        float u, v, u2, v2;
    };
    VehicleHudLayout layout;
    HudTexture icon, interface, static_texture;
    std::array<DisplayCorner, 4> display_quad;  // the cockpit's screen, which shows `static_texture`
};

// hud/textures.h
//
// The fixed set of pictures that the head-up display draws with. It comes and goes with a level's resources
// (hud/hud_images.h, where the maps' symbols are too). Every one may be missing.
#pragma once

#include <array>
#include <vector>

#include "glib/held.h"
#include "hud/hud_images.h"
#include "hud/hud_texture.h"
#include "hud/layout.h"

struct HudPictureSet {
    // Aiming.
    HudTexture crosshair, direction_guide, rocket_pip, turret_pip, lock_bracket, friendly_lock_bracket;
    GHeld<GImage> range_digits;

    // Round the radar.
    HudTexture compass_ring, hit_slice, narrow_hit_slice;

    // The panels.
    std::array<HudTexture, kStanceIcons> stances;
    HudTexture slot_bracket, slot_more, static_frame, parachute, armor, carried_flag, carried_document;
    std::vector<gfx::Rect> static_frame_parts;  // that show anything, in texels

    // Vehicle bays and objectives.
    HudTexture helicopter_logo, car_logo, boat_logo, attack_emblem, defend_emblem;
    GHeld<GImage> blue_panel, red_panel, neutral_panel;

    HudTexture keyboard_tip, gameplay_tip;
};
inline HudPictureSet HudPictures = {};

// That of the player's setting, in place of the one before. There is none when its file is missing.
void hud_LoadCrosshair();

// Before the library frees all materials: these pictures, and those of the items and the weapons, are not loaded.
void hud_ForgetTextures();

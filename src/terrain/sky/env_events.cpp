// terrain/sky/env_events.cpp
#include "terrain/sky/env_events.h"

#include <bit>
#include <span>

#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "terrain/sky/env_color.h"
#include "weapons/local_player.h"

namespace {

// Noise drives a damped spring. It swings on from mission to mission.
struct Flicker {
    int32_t noise, position, speed, smoothed_position;
};
Flicker g_flicker;

struct Flash {
    int32_t ticks_left;
    int level;
};

struct Lightning {
    std::span<const Flash> flashes;
    int32_t thunder_pan, thunder_distance;
};

constexpr Flash kNearFlashes[] = {{10, 200}, {6, 255}, {4, 200}, {2, 255}, {0, 0}};
constexpr Flash kFarFlashes[] = {{31, 200}, {28, 150}, {26, 200}, {24, 150}, {23, 100}, {22, 50}, {20, 0}};
constexpr Lightning kNearLightning = {kNearFlashes, 0, kFixOne};
constexpr Lightning kFarLightning = {kFarFlashes, 128, 10 * kFixOne};

constexpr int32_t kShakenView = 32;  // as much as a wound

// The environment's own stream, saved with it: 0 to 4,095.
int32_t Random() {
    uint32_t& state = EnvDef.random_state;
    state = std::rotl(state, 9);
    if (state >> 31) state += 0x1ABB09;
    return static_cast<int32_t>(state & 0xFFF);
}

void Shake(DCB& object, int32_t& heading, int32_t& random) {
    // By millimetres, and along x and in the heading one way only, on purpose: only the player's view is seen to shake.
    object.loc.pos.x += random >> 6;
    object.loc.pos.y += static_cast<int8_t>(random) * 4;
    heading += random >> 3;
    const DCB* player = LocalPlayer.dcb;
    if (player && (&object == player || &object == player->controlled)) LocalPlayer.hurt_level = kShakenView;
    random = Random();
}

void Play(const Lightning& lightning, int32_t& countdown) {
    if (countdown == 0) return;
    --countdown;
    for (const Flash& flash : lightning.flashes) {
        if (flash.ticks_left == countdown) env_SetFlash(flash.level);
    }
    if (countdown == 0) sfx_PlayUIParam(lightning.thunder_pan, sfx_FindSound("THUNDER"), lightning.thunder_distance);
}

}  // namespace

void env_TickFlicker() {
    Flicker& f = g_flicker;
    const int32_t random = Random();
    // With more than 256 the noise would feed itself.
    f.noise = ((random * random >> 8) + 15 * f.noise) * std::clamp(EnvDef.flicker_gain, 0, 256) >> 12;
    f.position += f.noise + f.speed;
    f.smoothed_position = std::clamp((31 * f.smoothed_position + f.position) >> 5, 0, 0xFFFF);
    f.speed = (((0x8000 - f.position) >> 4) + f.speed) * 63 >> 6;

    EnvDef.flicker_index = (EnvDef.flicker_index + 1) & 255;
    EnvDef.flicker_a[EnvDef.flicker_index] = std::max(0xFFFF - 2 * f.noise, 0);
    EnvDef.flicker_b[EnvDef.flicker_index] = f.smoothed_position;
}

void env_TickQuake() {
    if (EnvDef.quake_ticks == 0) return;
    --EnvDef.quake_ticks;

    int32_t random = Random();
    for (PersonDcb& person : dcb_People()) {
        const bool off_the_ground = person.flags.Has(DcbFlag::kParachuteOpen) || person.controlled;
        // It turns his body, not his view, on purpose.
        if (!person.flags.Has(DcbFlag::kHidden) && !off_the_ground) Shake(person, person.prev_loc.yaw, random);
    }
    for (VehicleDcb& vehicle : dcb_Vehicles()) {
        const bool drivable = vehicle.def && vehicle.def->attrib.Has(ItemAttrib::kPlayerControl);
        if (!vehicle.flags.Has(DcbFlag::kHidden) && drivable) Shake(vehicle, vehicle.loc.yaw, random);
    }
}

void env_TickLightning() {
    Play(kNearLightning, EnvDef.flash_countdown);
    Play(kFarLightning, EnvDef.far_flash_countdown);
}

void env_SetFlash(int level) {
    const auto share = [level](int shift) {
        return env_PerChannel([=](int c) { return c * level >> shift; }, EnvDef.lightning_color);
    };
    EnvDef.sky.flash = share(8);
    EnvDef.fog.flash = EnvDef.sky_fog.flash = share(9);
    EnvDef.ambient.flash = share(10);
    EnvDef.light.flash = 0;
}

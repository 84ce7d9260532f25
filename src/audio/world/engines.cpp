// audio/world/engines.cpp
//
// The loops of engines and rotors, from their speeds. Volumes have 16 bits; shares and pitches are 16.16.
#include <algorithm>

#include "audio/positional.h"
#include "audio/sets/loop_curves.h"
#include "audio/sound_profiles.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"

namespace {

constexpr int64_t kFullVolume = 0xFFFF;
constexpr int32_t kSlowest = 256;  // less is standing still
constexpr uint16_t kRotorLifetime = 15, kEngineLifetime = 30;

// Which of an item's loops it is, and the key that it plays under.
struct LoopRole {
    int slot;
    uint8_t key;
};
constexpr LoopRole kRotorIdle = {0, 1}, kRotorMedium = {1, 11}, kRotorCruise = {2, 21};
constexpr LoopRole kIdle = {0, 0}, kForward = {2, 10}, kReverse = {3, 20}, kTurning = {4, 40};

struct Engine {
    const DCB& object;
    FixVec3 velocity;
    uint16_t lifetime;

    void Sound(LoopRole role, int64_t volume, int64_t pitch = kFixOne) const {
        const SoundSet* set = object.def->sounds.loops[role.slot].set;
        if (!set) return;
        sfx_PlayAttachedEx(
            object, set,
            {object.loc.pos, velocity, role.key, lifetime, static_cast<uint32_t>(std::max<int64_t>(pitch, 0)),
             static_cast<uint16_t>(std::clamp<int64_t>(volume, 0, kFullVolume))});
    }

    void StopDriving() const {
        sfx_RemoveAttached(object, kReverse.key);
        sfx_RemoveAttached(object, kForward.key);
    }
};

int64_t Ramp(int64_t x, int64_t x0, int64_t x1, int64_t y0, int64_t y1) {
    return x0 >= x1 ? 0 : y0 + (y1 - y0) * (std::clamp(x, x0, x1) - x0) / (x1 - x0);
}

int64_t MediumVolume(const LoopCurves& curves, int64_t share) {
    if (share <= curves.medium_in_end) return Ramp(share, curves.medium_in_start, curves.medium_in_end, 0, kFullVolume);
    if (share <= curves.medium_out_start) return kFullVolume;
    return Ramp(share, curves.medium_out_start, curves.medium_out_end, kFullVolume, 0);
}

int64_t Trimmed(int64_t volume) { return (volume * 255 + 128) >> 8; }

bool IsHeardUnderWater(const DCB& object) {
    const DCB* driver = object.holder;
    return driver && driver->flags.Has(DcbFlag::kPlayer) && env_IsUnderWater(driver->loc.pos.z + driver->view_offset.z);
}

// It climbs through each gear, and each gear begins a little lower than the one before.
int64_t DrivePitch(const SoundSlot& range, int32_t gears, int64_t speed, int64_t reference) {
    int64_t bottom = range.value_a, top = range.value_b != 0 ? range.value_b : kFixOne;
    int64_t share = std::min<int64_t>(speed, 0xFFFF) * kFixOne / reference;
    if (gears > 1 && reference / gears != 0) {
        // The last gear also has what rounding leaves above it.
        const int64_t span = reference / gears, gear = std::min<int64_t>(speed / span, gears - 1);
        bottom -= gear * (bottom / (4 * int64_t{gears}));
        top -= gear * (bottom / (4 * int64_t{gears}));  // of the bottom just lowered, on purpose
        share = (speed - gear * span) * kFixOne / span;
    }
    return bottom + (((top - bottom) * share + 0x8000) >> 16);
}

}  // namespace

void sfx_SpeedLoops(int32_t throttle, const DCB& object, int32_t speed, int32_t top_speed) {
    if (!object.def || object.flags.Has(DcbFlag::kDead)) return;
    const int64_t share = top_speed > 0 ? std::clamp<int64_t>(int64_t{speed} * kFixOne / top_speed, 0, kFixOne) : 0;
    const LoopCurves c = sfx_LoopCurves(object.def->sounds.profile);
    const int64_t idle =
        share == 0 ? 0 : std::clamp<int64_t>(((int64_t{throttle} * 167772 + 128) >> 8) - 2048, 0, kFullVolume);
    const int64_t medium = MediumVolume(c, share),
                  cruise = Ramp(share, c.cruise_in_start, c.cruise_in_end, 0, kFullVolume);
    if (idle == 0 && medium == 0 && cruise == 0) return;

    const Engine rotor = {object, player_IsLocal(object) ? FixVec3{} : object.vel, kRotorLifetime};
    rotor.Sound(kRotorCruise, Trimmed(cruise),
                Ramp(share, c.cruise_in_start, c.cruise_in_end, c.cruise_first_pitch, c.cruise_last_pitch));
    rotor.Sound(kRotorMedium, Trimmed(medium),
                Ramp(share, c.medium_pitch_start, c.medium_pitch_end, c.medium_first_pitch, c.medium_last_pitch));
    rotor.Sound(kRotorIdle, Trimmed(idle), share);
}

void sfx_VehicleLoop(int32_t speed, const DCB& object, int32_t second_speed, int32_t pitch_offset, int32_t top_speed,
                     bool stopped, int32_t extra_volume) {
    if (!object.def) return;
    const Engine engine = {object, object.vel, kEngineLifetime};
    const bool off = speed == 0 && second_speed == 0 && pitch_offset == 0 && top_speed == 0;
    if (off || object.flags.Has(DcbFlag::kDead) || IsHeardUnderWater(object)) return engine.StopDriving();

    int64_t moving = speed != 0 ? math_Abs(speed) : math_Length(object.vel);
    if (moving < kSlowest) moving = 0;
    const int64_t reference = second_speed != 0 ? math_Abs(second_speed) : moving;
    if (reference < moving >> 16) moving = (reference - 1) * kFixOne;

    if (!stopped && reference != 0 && moving != 0) {
        const LoopRole role = speed < 0 ? kReverse : kForward;
        const SoundProfile* profile = object.def->sounds.profile;
        const SoundSlot range = profile ? profile->slots[kSoundSlotFirstLoop + role.slot] : SoundSlot{};
        const int64_t volume = moving < top_speed / 16 ? moving * kFixOne / (top_speed / 16) : kFullVolume;
        engine.Sound(
            role, volume,
            DrivePitch(range, speed >= 0 && top_speed > 0 ? range.value_c : 1, moving, reference) + pitch_offset);
    }
    if (top_speed == 0 || (!stopped && moving >= top_speed)) return;
    if (stopped) engine.StopDriving();
    engine.Sound(kIdle, stopped ? kFullVolume : kFixOne - moving * kFixOne / top_speed);
    if (extra_volume != 0) engine.Sound(kTurning, extra_volume);
}

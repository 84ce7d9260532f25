// code/ammo/ammodef.h
//
// The kinds of ammunition: every round, grenade, rocket and blast has one AMMODEF, read from an "ammo" ... "end" block
// of "ammo.def". The first is the default: failed searches give it, and the others fall back on its velocity, its age
// and its effects. The table is freed when a mission ends, so keep indexes, not pointers.
//
// The comments give a member's keyword where that is not its name. Units are those of code/dcb.h.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "code/dcb_flags.h"
#include "core/fixed_text.h"
#include "core/flag_set.h"
#include "core/types.h"

struct SoundSet;

enum class KillZone : uint16_t { kNone, kKnife, kStandard, kMedic, kRadiusBlast, kC4, kBullets, kSlash };

// The rows of an "effects_table".
enum class ImpactTag : int32_t {
    kNone,
    kMove,    // in flight
    kPlayer,  // it hits a soldier
    kZip,     // it passes the listener
    kObject,  // from here on, the surface that it hits: see ammo_TagOfSurface
    kDirt,
    kGrass,
    kSnow,
    kCement,
    kSand,
    kPackedDirt,
    kWater,
    kRailroad,
    kMud,
    kIce,
    kQuicksand,
    kStone,
    kWood,
    kMetal,
    kGlass,
    kCloth,
    kFoliage,
    kHeavyMetal,
    kFlesh,
    kBodyArmor,
    kUnderwaterDeep,
    kUnderwaterShallow,
    kUnderwaterSurface,
};
inline constexpr int kImpactTagCount = 28;

// The row for a surface material of the terrain or of a hull.
constexpr ImpactTag ammo_TagOfSurface(int material) {
    return static_cast<ImpactTag>(material + static_cast<int>(ImpactTag::kObject));
}

struct AmmoEffect {
    bool given = false;     // the table has this row, be it with "none" twice
    uint16_t particle = 0;  // effect number; 0 = none
    const SoundSet* sound = nullptr;
};
using AmmoEffects = std::array<AmmoEffect, kImpactTagCount>;  // by ImpactTag

struct AmmoLight {
    int32_t radius = 0;  // 0 = no light
    Argb color = 0;
    int32_t ticks = 0;  // of the impact's light
};

// A value that the first record is asked for, and a limit that is not set.
inline constexpr int32_t kAmmoUnset = -1;

struct AMMODEF {
    FixedText<31> name{};
    FlagSet<AmmoFlag> flags{};  // "flag"

    // Flight.
    int32_t velocity = kAmmoUnset;    // whole metres a second
    int32_t min_stable_velocity = 0;  // likewise; below it the round tumbles
    int32_t max_age = kAmmoUnset;
    int32_t arm_age = 0;
    FixedText<35> unarmed_ammo{};  // "notarmmedammo": what it acts as until then
    int32_t drag = kFixOne;        // 16.16
    int32_t error = 0;             // 16.16 degrees
    int32_t tumble_error = 0;      // 16.16
    int32_t bullet_radius = 0;
    int32_t spread_count = 0;                      // pellets
    std::array<uint8_t, 3> recoil = {24, 24, 24};  // prone, crouching, standing

    // Guidance.
    int32_t max_pitch_rate = kAmmoUnset;   // "turnrate_maxpit"
    int32_t max_yaw_rate = kAmmoUnset;     // "turnrate_maxyaw"
    int32_t boresight_angle = kAmmoUnset;  // "boresight_maxang"
    int32_t climb_angle = 0;
    int32_t climb_time = 0;
    uint16_t heat_det_range = 0, radar_det_range = 0;  // whole metres

    // A hit.
    int32_t weight_in_grains = 0;
    int32_t min_damage = 0, max_damage = 0;
    int32_t penetration_impact = 0;
    std::array<int32_t, 3> armor_density = {};

    // The kill zone.
    KillZone kz_type = KillZone::kNone;  // "kztype"
    uint16_t kz_damage = 0;
    int32_t penetration_kz = 0;
    int32_t kz_minradius = 0, kz_maxradius = 0;
    int32_t kz_half_angle = INT32_MAX;  // half of "kz_pieslice"
    uint8_t kz_physics = 0;
    const SoundSet* kz_sound = nullptr;
    uint8_t secondary_anim = 0;    // of those it catches ...
    int32_t secondary_effect = 0;  // ... and the effect number that stays on them

    // What is seen and heard.
    const SoundSet* launch_sound = nullptr;               // "ai_launch"
    int32_t launch_effect = 0;                            // "ai_launcheffect"
    bool muzzle_light = false;                            // "MF_Light" is given ...
    int32_t muzzle_light_value = 0;                       // ... with this value
    uint8_t tracer_rate = 0;                              // "tracerRate": every so many rounds
    int32_t friend_tracer_item = 0, foe_tracer_item = 0;  // "frndlyTrcrID", "foeTrcrID": indexes into ItemDef
    int32_t friend_tracer_type = 0, foe_tracer_type = 0;  // "tracer_type": kinds of trail
    AmmoLight light_move, light_impact;
    uint8_t doppler_divisor = 0;  // "dopplerdiv"
    uint16_t scorch_id = 0, scar_type = 0;

    AmmoEffects effects;        // "effects_table"; read it through ammo_EffectOf
    int32_t flight_effect = 0;  // the particle effect of its own row "move"
    int32_t passing_range = 0;  // how far the sound of its own row "zip" or "move" is heard
};

inline constexpr int kMaxAmmoDefs = 256;

// Reads the table, after the items. A wrong line is reported and the rest is kept. False when the file is missing or
// was not read to its end. A table that exists keeps its size, and refuses the definitions beyond it.
bool ammo_LoadDefs(const char* file);

// Frees the table. Harmless when there is none.
void ammo_FreeAll();

std::span<AMMODEF> ammo_Defs();

// The first record of that name, without regard to case; 0 when there is none.
int ammo_FindByName(std::string_view name);

// The first record for an index outside the table, and a record of defaults while the table is empty.
AMMODEF& ammo_GetDef(int index);

// The record's own row, or else the first record's. A tag that is none counts as kObject.
const AmmoEffect& ammo_EffectOf(const AMMODEF& ammo, ImpactTag tag);

// Null for an index outside the table.
const SoundSet* ammo_DirtSound(int index);

void ammo_PreloadSounds();

// The check value by which server and client compare a record; 0 for an index outside the table.
uint32_t ammo_GetRecordCrc(int index);

// Ammunition that the code asks for by name, as indexes; 0 where the file lacks it. The mortar's is found by
// ammo_LoadDefs, the others by wpn_ResolveSpecialItems. The game itself fires neither that nor `debris_blast`.
struct SpecialAmmoIndexes {
    int mortar;
    int satchel, satchel_boom;
    int claymore, claymore_shrapnel, claymore_kill_zone;
    int vehicle_mine, vehicle_mine_kill_zone;
    int organic_blast, moving_item_blast, debris_blast, grenade_blast;
};
inline SpecialAmmoIndexes SpecialAmmo = {};

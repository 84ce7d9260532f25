// effects/debris.h
//
// Flying debris: the pieces that wrecks and plants throw off.
// Whoever takes a piece gives it its model, its motion and the routine that steps it.
//
// Beside them, the sounds that a wreck or a burning object repeats. The game itself adds none.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

#include "audio/named_sounds.h"
#include "core/types.h"
#include "effects/stock_effects.h"

struct DCB;
struct EffectInstance;
struct GpmModel;
struct SoundSet;

struct DebrisKind {
    std::string_view name;
    float speed;               // metres in a tick
    float hit_weight;          // how far it follows the direction of the last hit
    float min_spin, max_spin;  // degrees in a tick
    float chance;              // that it is thrown at all
    uint8_t bounces;
    float restitution;
    std::optional<StockEffectName> trail, bounce_effect, splash_effect, landing_effect;
    std::optional<NamedSoundName> bounce_sound, splash_sound;
    bool stays;  // where it lands
    bool leaves_no_mark;
};

// The number of the kind that is called "HULL", "WHEEL", "CHUNK_S" and so on; 0 for an unknown name.
uint8_t debris_KindByName(std::string_view name);
const DebrisKind& debris_Kind(uint8_t number);  // "HULL" for an unknown number

struct DebrisPiece {
    GpmModel* model = nullptr;  // null = free
    const DebrisKind* kind = nullptr;
    void (*step)(DebrisPiece& piece) = nullptr;  // once a tick
    EffectInstance* effect = nullptr;            // follows it

    Placement loc = {};
    FixVec3 velocity = {};
    int32_t yaw_spin = 0, pitch_spin = 0;
    uint8_t bounces_left = 0;

    uint8_t part = 0;           // of the model, that it shows
    uint32_t hidden_parts = 0;  // PartBit
    int32_t radius = 0;
    float scale = 1;
};

// The next of 256 pieces, cleared; the oldest gives way.
DebrisPiece& debris_Alloc();

// A rate of spin between two of degrees in a tick, as a binary angle.
int32_t debris_Random(float min_degrees, float max_degrees);

// Repeats a sound at its owner, each time after a random number of seconds between the two. Of 256 at once; a further
// one is not heard.
void sndemit_Add(int32_t longest, int32_t shortest, const SoundSet* sound, const DCB& owner);
void debris_RemoveSoundEmitters(const DCB& owner);

// Steps the pieces and the repeated sounds. Call once a tick.
void debris_Tick();

// At a mission's start and end: pieces keep pointers to models, and sounds to their owners.
void debris_Clear();

// In a scene: what SceneCamera sees, then those pieces into the scene's draw list.
void debris_Collect();
void debris_DrawVisible();

// weapons/rounds.h
//
// Rounds in flight: bullets, pellets, fragments, grenades, rockets. They live in a table of their own, outside the
// object pools, and have no handles; but each is a DCB, so that drawing, sounds and class routines take a round
// as they take any object.
//
// Some members of the DCB have a meaning of their own in a round:
//     type_index    0 = no model, 1 = the ammunition names no tracer item, -1 = a flare; use `def` for the item
//     net_id        the round's id, the same on every machine
//     holder        the shooter; `cur_slot` and `interior_refs` are his at the moment of firing
//     think_timer   ticks of life left; 0 = the round is over
#pragma once

#include <cstdint>
#include <type_traits>

#include "code/dcb.h"

struct FlareSlot;
struct Trail;

inline constexpr int kMaxRounds = 512;

enum class MissileFlag : uint16_t {
    kFinished = 0x1,  // guidance is off
    kHasTarget = 0x2,
    kGuiding = 0x4,
    kPhaseChanged = 0x8,  // and the other machines have not been told yet
};

// The guidance of a rocket or missile.
struct MissileTail {
    FlagSet<MissileFlag> missile_flags;
    uint16_t phase;
    FixVec3 aim;
    std::array<int32_t, 3> aim_angles;  // yaw, pitch and roll that came with `aim`; the guidance does not use them
    DCB* target;                        // null = fly to `aim`
    int32_t lock_timer;                 // until the launch or the next search; -1 where the host decides
    int32_t start_range;                // to `aim`, when guidance began
    int32_t last_range;                 // in the step before
    FixVec3 launch_aim;                 // `aim` at the launch, or where the target was last seen
};

// An artillery strike: a round that stays where it is and calls shells down.
struct BarrageTail {
    int32_t start_tick;
    int32_t life;
    int32_t shells_left;
    int32_t delay;       // ticks until the first shell
    uint8_t shell_ammo;  // index of the shells' ammunition
};

struct RoundSlot : DCB {
    DCB* ignore_obj;   // never hit, like the shooter
    FlareSlot* flare;  // null unless it is a flare
    Trail* trail;      // smoke or tracer behind it; null = none
    int32_t radius;    // added to the radius of whatever it is tested against
    int32_t max_life;  // `think_timer` at firing
    int32_t mass;      // 16.16
    uint8_t hits;      // players it has killed
    MissileTail missile;
    BarrageTail barrage;
};

static_assert(std::is_trivial_v<RoundSlot>);

// The id that the next round takes, when the network has named one.
inline constexpr uint16_t kNoPendingRound = 0xFFFF;
inline uint16_t rounds_PendingId = kNoPendingRound;

inline constexpr int32_t kRoundGravity = 167;  // what a tick takes from the upward speed

// Slows the round by the drag of so many ticks, or of one step in air or water when that is 0. With `tumble` it also
// loses its stability below its ammunition's least stable velocity.
void rounds_ApplyDrag(int32_t ticks, RoundSlot& round, bool tumble);

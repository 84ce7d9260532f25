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
#include <span>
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

inline constexpr uint16_t kTerminalPhase = 4;  // the last: it dives at its aim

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

struct RoundSlot : DCB {
    DCB* ignore_obj;   // never hit, like the shooter
    FlareSlot* flare;  // null unless it is a flare
    Trail* trail;      // smoke or tracer behind it; null = none
    int32_t radius;    // added to the radius of whatever it is tested against
    int32_t max_life;  // `think_timer` at firing
    int32_t mass;      // 16.16
    uint8_t hits;      // players it has killed
    MissileTail missile;
};

static_assert(std::is_trivial_v<RoundSlot>);

// The id that the next round takes, when the network has named one.
inline constexpr uint16_t kNoPendingRound = 0xFFFF;
inline uint16_t rounds_PendingId = kNoPendingRound;

inline constexpr int32_t kRoundGravity = 167;  // what a tick takes from the upward speed

// The table

// Drops all rounds, flares and kill zones. Call when a mission starts.
void rounds_Init();

// A cleared slot in flight, with a new id. In a full table an old round makes way, one with "Priority" last.
RoundSlot& rounds_Alloc();

// Ends its trail, effect and light too. The rest of the record stays until the slot is used again.
void rounds_Free(RoundSlot& round);

std::span<RoundSlot, kMaxRounds> rounds_GetTable();  // in flight or not
RoundSlot* rounds_GetSlot(int index);                // null outside the table
RoundSlot* rounds_FindById(int32_t id);              // the first slot with that id, in flight or not; else null
bool rounds_IsActive(const RoundSlot& round);
int rounds_CountActive();

// The round behind an object: null for null, and for what is not in the table.
RoundSlot* AsRound(DCB* object);

// Cuts the links of rounds and pending kill zones to an object that is being freed.
void rounds_ForgetObject(const DCB& object);

// Firing

inline constexpr uint8_t kFullThrow = 255;

struct FireRequest {
    Placement loc = {};      // the muzzle, and where it points
    DCB* shooter = nullptr;  // null = the world
    int32_t ammo = 0;
    const WeaponDef* weapon = nullptr;  // scatters a player's shot; without one the ammunition's "error" does
    bool no_scatter = false;            // `loc` has it already: the shot was fired on another machine
    uint8_t burst_shot = 0;             // its number within a burst; 0 = it does not climb, and no weapon does
    bool aimed = false;                 // through the sights
    uint8_t speed_scale = 0;            // in 1/256 of the ammunition's velocity; 0 and kFullThrow are all of it
    int16_t attacker_id = 0;
    FixVec3 offset = {};  // of an instant kill zone from `loc`
    DCB* ignore_obj = nullptr;
};

// The round, whose `loc` has the climb and the scatter; of pellets, the first. Null when the ammunition does not exist,
// and when it acts at once: a kill zone, a detonator, a designator.
RoundSlot* rounds_Fire(const FireRequest& request);

// The pellets of a shotgun, in a cone, and those of a claymore, in a fan. The first of them; null for none.
RoundSlot* rounds_FirePellets(const Placement& muzzle, DCB* shooter, int ammo, int16_t attacker_id,
                              DCB* ignore_obj = nullptr);
RoundSlot* rounds_FireFan(const Placement& muzzle, DCB* shooter, int ammo, int16_t attacker_id);

// A fragment of an explosion, 64 times slower than `speed`. Null while no ammunition is set for fragments: the game's
// own explosions throw none.
inline int rounds_FragmentAmmo = 0;
RoundSlot* rounds_FireDirected(const Placement& origin, DCB* owner, int32_t speed);

enum class ScatterShape { kRound, kSpreadTwo };

struct Scatter {
    int32_t yaw, pitch;
};

// The same on every machine for the same seed. The amplitudes are 16.16 degrees; a `pitch_amplitude` of 0 is the other.
Scatter rounds_Scatter(int32_t amplitude, int32_t seed, int32_t pitch_amplitude, ScatterShape shape);

// Flight

// Steps every round and ages the flares. Once a tick, before rounds_ProcessImpacts (weapons/impacts.h).
void rounds_UpdateAll();
void rounds_Step(RoundSlot& round);

// Slows the round by the drag of so many ticks, or of one step in air or water when that is 0. With `tumble` it also
// loses its stability below its ammunition's least stable velocity.
void rounds_ApplyDrag(int32_t ticks, RoundSlot& round, bool tumble);

// Where its trail goes through now.
FixVec3 rounds_TrailPoint(const RoundSlot& round);

// Sets "TRACER_SCALE" and "TRACER_WIDTH", before a tracer's model is drawn.
void rounds_SetTracerRegisters(const DCB& round);

// A probe is a round outside the table that tells where a lobbed shell will land. It hurts nothing and makes no sound.
// Other rounds than shells end where they start. The times are those of pl_PerfCounter.
struct RoundProbe {
    RoundSlot round;
    int64_t step_time;
};
void rounds_InitProbe(const FireRequest& request, RoundProbe& probe);
void rounds_RunProbe(int64_t& budget, RoundProbe& probe);  // until it lands, or the budget is spent

// Flares: the decoys that seekers are offered besides the world's objects

struct FlareSlot {
    DCB* owner;     // null = empty
    int32_t ticks;  // left
};

inline constexpr int kMaxFlares = 128;  // the next takes the place of the oldest

// Keeps the object's entry for so many ticks more, or empties it with 0; without an entry it gets a new one. Null when
// the entry has gone to another.
FlareSlot* rounds_SetFlare(FlareSlot* entry, int32_t ticks, DCB& object);
std::span<const FlareSlot> rounds_Flares();
void rounds_AgeFlares();
void rounds_ClearFlares();

// Whether it is an air flare; false for null.
bool rounds_IsFlare(const DCB* object);

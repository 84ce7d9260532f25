// hud/context.h
//
// What the head-up display knows in this frame. hud_Draw fills HudContext from the viewed soldier, and the elements
// read that in place of him. Beside it stands the little that the game tells the display between frames.
// Units are those of code/dcb.h.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "code/dcb_flags.h"
#include "core/math/geometry.h"

struct DCB;
struct InvSlot;
struct WeaponDef;

// The "HUDSTANCE" icons. A mounted gun may name any of them for its gunner.
enum class StanceIcon : uint8_t { kStanding, kCrouching, kProne, kSeated, kGunner, kHarness, kTeam1, kTeam2 };
enum class Gear : uint8_t { kMedium, kLow, kHigh };

inline constexpr int32_t kNotCounted = -1;

struct HudContextState {
    DCB* object = nullptr;
    int8_t team = 0;
    int32_t health = 0;  // 0 to kFixOne
    StanceIcon stance = StanceIcon::kStanding;

    // His weapon. Both are null without one.
    InvSlot* slot = nullptr;
    WeaponDef* weapon = nullptr;
    int32_t reserve = 0, loaded = 0;  // shots, or kNotCounted
    int32_t heat = 0;                 // 0 to 0xFFFF

    // His aim.
    DCB* target = nullptr;
    bool lock_target = false;  // his weapon's seeker has chosen it ...
    bool locked = false;       // ... and holds it
    int32_t aim_distance = 0;

    // What he rides in. Of a gun that is mounted on a vehicle, that vehicle.
    DCB* vehicle = nullptr;
    SeatKind seat = SeatKind::kOnFoot;
    Gear gear = Gear::kMedium;
    int32_t height_above_ground = 0, altitude = 0, climb = 0;  // of a helicopter that he flies

    // Where he might go.
    uint8_t goal_number = 0;  // in the player's list, from 1; 0 = there is no goal
    FixVec3 goal = {};
    bool has_farp = false;  // the nearest rearm point that works
    FixVec3 farp = {};
};
inline HudContextState HudContext;

HudContextState dcb_FillHudInfo(DCB& object);

// On the side of the one whose display it is. Where everybody fights for himself, nobody else is.
bool hud_IsFriend(const DCB& soldier);

// The object is being freed: the display must not take the next owner of its slot for it.
void hud_ForgetObject(const DCB& object);

// Health

enum class HealthClass : uint8_t { kBad, kMiddle, kGood };

constexpr HealthClass hud_ClassifyFraction(int64_t fraction) {
    return fraction > 0xC000 ? HealthClass::kGood : fraction > 0x6FFF ? HealthClass::kMiddle : HealthClass::kBad;
}

// Hit points of the most that it can have, 16.16. It is not held within 0 to 1.
int32_t hud_HealthFraction(const DCB& object);

// Hands the smoothed health and mana (hud_SmoothPlayerValues) to the instrument model's control registers.
void hud_UpdateModelGauges();

// For the maps

// The soldier who has just spoken. Maps mark him while HudTargetTicks (hud/markers.h) runs.
struct HudSpotState {
    DCB* object = nullptr;
    FixVec3 position = {};
    bool same_team = false;
    Argb color = 0;
};
inline HudSpotState HudSpot;

// It fades over its last three seconds; 0 when there is none.
uint8_t hud_SpotAlpha();

// The guided missiles that fly.
struct HudTracked {
    const DCB* object;
    FixVec3 position;
};
std::span<const HudTracked> hud_TrackedObjects();
void hud_ClearTrackedObjects();

// It tells whether the goal lies more than two metres above or below the player.
inline Argb HudGoalColor = 0;

inline DCB* hud_GoalMarkerObject = nullptr;  // the marker that the map's grid is counted from; may be null
inline uint32_t HudMapTurn = 0;              // half a turn in a mission whose map lies upside down, else 0

// Countdowns that a mission sets, to make something blink for so many ticks.

enum class HudTimer {
    kHeightGauge = 0,
    kGoal = 5,
    kSoldiers = 10,  // this and the next are symbols on the map
    kBuildings = 11,
    kBlue = 12,
    kRed = 13,
    kFarp = 14,  // the rearm point that the radar leads to
    kFarps = 15,
};
inline std::array<int32_t, 16> HudTimers = {};
inline constexpr int32_t kHudTimerBlink = 0x10;

// Whether the timer runs, and is in the dark phase of the gauge, the goal and the rearm point.
inline bool hud_TimerHides(HudTimer timer) {
    const int32_t left = HudTimers[static_cast<size_t>(timer)];
    return left != 0 && !(left & kHudTimerBlink);
}

// Counts them down by a tick.
void hud_TickTimers();

// A mission's start, and a new life: forgets hits and missiles, and shows the groups of the player's detail level.
void hud_Reset();

// The display's section of a saved game. Loading fails, and changes nothing, unless it is given one whole record.
using HudSavedState = std::array<uint8_t, 16>;
HudSavedState hud_SaveState();
bool hud_LoadState(std::span<const uint8_t> section);

inline int32_t hud_GroundDistance(FixVec3 a, FixVec3 b) { return math_FlatLength(a - b); }
inline int32_t hud_Distance(FixVec3 a, FixVec3 b) { return math_Distance(a, b); }

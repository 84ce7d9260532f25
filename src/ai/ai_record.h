// ai/ai_record.h
//
// The mind of a vehicle. Every helicopter, plane, car, tank, boat and train that has a placement record gets one
// AiRecord (`DCB::ai`), also those that players drive. Its state (ai/states.h) thinks now and then and leaves goals
// in it; the vehicle's move routine steers towards them in every tick.
//
// Units are those of code/dcb.h.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "ai/definition.h"
#include "code/classtables.h"
#include "core/types.h"

struct DCB;
struct GpmUserpoint;

enum class GoalKind : int32_t { kNone, kWaypoint, kOther, kPoint };

// Where a vehicle is bound for.
struct AiTarget {
    GoalKind kind;
    int32_t group, member;  // kWaypoint: the waypoint group, and the place in it
    FixVec3 point;          // kPoint
    int32_t point_radius;

    // What ai_TargetHeading found last.
    DCB* marker;
    int32_t heading, distance;
    int32_t arrival_radius;
    int32_t waypoint_yaw;  // the marker's; only saved games keep it
};

// What a helicopter or plane flies at the moment (ai/maneuvers.h).
enum class Maneuver : int32_t { kNone, kBreakTurn, kJink, kReverse, kBackOff, kStraightRun, kHeloAttack, kPlaneAttack };

struct AiCursor {
    Maneuver step;
    int32_t turn;         // a ground vehicle that evades: how far it turns ...
    int32_t turning;      // ... and whether it still does
    int32_t last_result;  // the maneuver goes on
    int32_t step_ticks;   // spent in it
    int32_t side;         // of the threat: 0 left, 1 right
    uint16_t wash_zone;   // a helicopter's downwash (effects/wash.h); 0 = none. Its id is the owner's handle
};

// The user points that something is fired from.
struct AiMounts {
    int32_t count;
    std::array<const GpmUserpoint*, 16> points;
};

// The first of the model's user points whose names begin with one of these. The model may be null.
AiMounts ai_FindMounts(const GpmModel* model, std::initializer_list<std::string_view> prefixes);

struct AiWeapon {
    int32_t rounds;  // left; negative = no limit
    int16_t reload;  // ticks since its last shot
    AiMounts mounts;
    Placement lock;  // AiTactic::kATeamLock: the volley's aim, less the vehicle's placement
};

enum class AiWeaponChoice : int32_t { kNone, kPrimary, kSecondary };

// A part that a mission lets out and takes in, such as a rope.
struct AiAttachment {
    int32_t direction;  // 1 = out, 0 = still, else in
    int32_t rate;       // per tick
    int32_t position;   // 0 to 1.0
};

// A gun that is an object of its own and travels with the vehicle.
struct BoundGun {
    const GpmUserpoint* point;  // null = the model had none left for it
    DCB* gun;                   // null = it was removed
};

// AiRecord::sweep goes from so far on one side of the enemy to so far on the other.
inline constexpr int32_t kSweepReach = 3 * kFixOne;

struct AiRecord {
    DCB* owner;  // null = the record is free
    const AiDef* def;
    AiCursor cursor;

    // The state machine.
    AiState state;
    AiState next_state;  // asked for; the same as `state` when nothing is
    AiState home_state;  // of the last order: where a fight ends
    int32_t think_interval;
    int32_t think_count;
    AiAlert alert, alert_req;

    // The route.
    AiTarget target;
    int32_t turn_scale;  // the radius of the waypoint that it reached last ...
    int32_t turn_step;   // ... and how far it has come round the corner there
    int32_t cruise_speed, patrol_speed;
    int32_t drive_skill;
    int32_t use_waypoint_z;
    int32_t alt_offset;                         // keeps the machines of a flight apart
    int32_t ground_offset, husk_ground_offset;  // from the origin of the model and of the wreck down to their base

    // The fight.
    DCB* enemy;            // changed through ai_SetTarget only
    DCB* assigned_target;  // by the mission
    DCB* attacker;         // who hit it last
    int32_t step_ticks;    // towards the next step of 16, in which a fight's clocks go
    int32_t flare_ticks;   // it drops flares for so long
    int32_t combat_ticks;  // since it last had the enemy before its guns
    int32_t react_ticks;   // until it opens fire
    int32_t eval_ticks;    // since it last looked for a better enemy
    int32_t aim_skill;
    int32_t turn_side;  // +1 or -1: the way it circles
    bool hold_fire;     // it has nothing to fire, and flees
    bool remote_fire;   // the mission tells it to fire

    // Weapons.
    AiWeapon primary, secondary;
    AiMounts flare_mounts;
    AiWeaponChoice last_weapon;
    uint32_t mount_rr;        // counts down through the mounts
    int32_t weapon_pitch;     // of pitch-locked weapons
    Placement turret_place;   // its yaw and pitch are the turret's, as it is drawn ...
    Placement turret_place2;  // ... and as it is wanted
    int32_t sweep;            // AiTactic::kATeam: how far beside the enemy the next shot goes
    int32_t lock_ticks;       // AiTactic::kATeamLock: since the volley began; 0 = there is none
    int32_t gun_count;
    std::array<BoundGun, 16> guns;
    MoveFn gun_mover;  // the class's move routine, while aiveh_PlaceBoundGuns stands in its place

    // What the state asks of the move routine.
    int32_t ai_speed;
    int32_t ai_heading;  // a helicopter's drift to the side
    Placement goal;      // where it wants to be: z is the altitude, yaw the heading that it wants
    int32_t climb_rate;

    // The commands that the move routine follows, whoever gives them.
    int32_t want_speed;
    int32_t ai_heading_copy;  // to the side
    int32_t key_turn;
    int32_t lift_height;                       // of a helicopter, above the ground
    int32_t net_speed, net_side, net_heading;  // the host's, on a client

    // The rest of the vehicle.
    std::array<AiAttachment, 2> attachments;
    int32_t rope_level;  // height of the rope's top a tick ago
    int32_t rope_end;    // height that soldiers slide down to
    uint8_t sound_flags;
    int32_t sound_ticks;
    int32_t track_travel, prev_speed, prev_yaw_rate;  // a tank's, for its clatter and its swivelling
};

inline constexpr int kMaxAiRecords = 256;

// All of them, the free ones too.
std::span<AiRecord> ai_Records();

// Forgets all records, definitions and messages. Call at the start of a mission, before mission_InitAllObjects: it
// gives out the first.
void ai_ResetAll();

// Gives the object a record from that ".aip" file. When all are in use, `object.ai` stays null.
void ai_CreateRecord(DCB& object, std::string_view definition);

// Gives the object's record back, with its downwash and the messages on their way to it. Nothing without a record.
void ai_FreeRecord(DCB& object);

// Clears every link that a record or a placement record has to the object. Call before it is freed.
void ai_ForgetDcb(DCB& object);

// The AI's own random stream, 0 to 65,535.
int32_t ai_Rand16();

// Gives the classes of vehicles and of simple world objects their "ai_function" routines.
void ai_RegisterClasses();

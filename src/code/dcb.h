// code/dcb.h
//
// The world object. Whatever moves, can be hit, carried, entered or triggered is one DCB: a soldier, a truck, a
// door, a tree, a mission marker, a bullet. What kind of thing it is stands in its item definition (`def`,
// code/items/itemdef.h); the DCB holds what is true of this one thing now.
//
//     DCB               what any object may have           markers and waypoints need no more
//      +- PersonDcb     soldiers                           the pool of people
//      +- VehicleDcb    vehicles, mounted guns, structures the pools of moving and of static things
//      +- RoundSlot     rounds in flight                   weapons/rounds.h
//
// Records lie in fixed pools (code/dcb_pool.h) and never move. They are plain data: all zero is a free slot, and
// a record may be copied whole. Messages and saved games convert member by member, and name objects by handle.
//
// Units, unless a member says otherwise: lengths are 16.16 metres, z up; angles are binary (2^32 is a full turn);
// times are ticks; speeds are per tick. User points of a model are numbered from 1, so that 0 is "none".
#pragma once

#include <array>
#include <cstdint>
#include <type_traits>

#include "code/classtables.h"
#include "code/dcb_flags.h"
#include "code/weapons/invslot.h"
#include "core/fixed_text.h"
#include "core/flag_set.h"
#include "core/types.h"

struct AiRecord;
struct AMMODEF;
struct AnimLayer;
struct EffectInstance;
struct GpmModel;
struct ItemAction;
struct ItemDefS;
struct PlacementRec;
struct PowerupDef;
struct ResolvedCombo;
struct ScarMesh;
struct WeaponDef;

// An object's name outside this machine's memory: the pool in the upper 4 bits, the slot in the lower 12.
using DcbHandle = uint16_t;
inline constexpr DcbHandle kNoHandle = 0xFFFF;  // 0 is a real handle: the first soldier

inline constexpr int8_t kNoTeam = 0;
inline constexpr int8_t kNobodysTeam = -1;
inline constexpr uint8_t kNoPlayer = 255;
inline constexpr uint8_t kNoWeapon = 255;
inline constexpr uint8_t kIndestructibleState = 255;  // in `destroy_state`
inline constexpr int32_t kFullyCaptured = 0x10000;    // in `capture`

// The entries of DCB::seat_riders and of an item's seat table: first the passengers' seats, then these two.
inline constexpr int kPassengerSeats = 8;
inline constexpr int kControlSeat = 8;
inline constexpr int kGunSeat = 9;
inline constexpr int kSeatCount = 10;

// The bit of a model part in `hit_parts` and `hidden_parts`. Models may have more parts than a mask has bits.
constexpr uint32_t PartBit(int part) { return 1u << (part & 31); }

// How far something turns in one tick.
struct SpinRates {
    int32_t yaw, pitch, roll;
};

// A squib walks a line of bullet hits from its marker to the next one.
struct SquibTail {
    int32_t rate;       // ticks between two hits
    int32_t last_shot;  // tick
    int32_t steps;      // hits left on this line
    int32_t next_key;   // `ssn` of what is set off at the end
    int32_t error;      // how far a hit may stray from the line
    WeaponDef* weapon;
    FixVec3 apex;    // where the shots seem to come from
    FixVec3 cursor;  // the next hit
    FixVec3 step;    // from one hit to the next
    FixVec3 dir;
    int16_t ammo_index;
};

struct DCB {
    // What it is and how it is run. The world update reads these of every object: they stand together.
    int32_t type_index;  // into ItemDef; 0 = the slot is free. Rounds bend this, so reach the item through `def`
    FlagSet<DcbFlag> flags;
    FlagSet<DcbFlag2> flags2;
    int32_t think_timer;  // until `ai_fn` thinks again; of a round, the life it has left
    int32_t death_timer;  // until the host removes it; 0 = not dying
    uint8_t updated;      // its turn in this tick is over
    uint8_t freed;        // the slot was used and is free again: a pointer kept from then is stale
    ItemDefS* def;        // null = none
    MoveFn move_fn;
    ThinkFn ai_fn;
    DCB* parent;  // what it stands on, rides in, is mounted on or sticks to; never its shooter, that is `holder`

    // Where it is and how it moves.
    Placement loc;
    Placement prev_loc;  // before this tick's move. Persons: yaw and pitch of the body, roll = tilt by a hit
    FixVec3 vel;
    SpinRates spin;
    FixMatrix mat;        // `loc` and the scale as a matrix
    Placement start_loc;  // where it was put; relative to `start_parent` when that is set
    DCB* start_parent;
    int32_t own_scale;    // 16.16; 0 = the item's scale
    int32_t speed;        // of a vehicle, forward
    int32_t ground_z;     // height of the ground under a vehicle
    int32_t z_step;       // of a computer soldier
    int32_t lean;         // of a player's soldier
    FixVec3 view_offset;  // the eye, relative to `loc`
    uint8_t bounces;      // contacts with the ground since it began to fall

    // How much room it takes, and what is around it.
    int32_t bound_radius;                   // about `loc`; 0 = takes no part in hull tests
    FixVec3 sphere_centre;                  // a tighter sphere, in its frame and at its scale
    int32_t sphere_radius;                  // 0 = not computed
    std::array<uint32_t, 4> interior_refs;  // rooms it is in: building in bits 20-31, room in bits 12-16; 0 = none
    DCB** pair_list;                        // the things near enough to touch it
    int32_t pair_count;

    // Who it is.
    FixedText<31> name;
    int32_t ssn;            // its key in missions and scripts; 0 matches no search
    int32_t net_id;         // of a player's soldier, the player's id; of a round, the round's
    int16_t mission_group;  // 0 = none
    int8_t team;            // objects of different teams are enemies; kNoTeam, kNobodysTeam
    int8_t home_team;
    uint8_t player_no;   // its owner, or kNoPlayer
    int32_t char_class;  // of a player's soldier, see code/avatars/charattr.h
    uint16_t avatar;     // of a player's soldier, a combo code, see code/avatars/avatars.h
    int16_t heat;        // signatures, in whole units
    int16_t radar;

    // Damage and death.
    int16_t hit_points;
    int16_t attacker_id;    // the player who damaged it last, or who fired it
    DCB* killer;            // who damaged it last ...
    AMMODEF* kill_ammo;     // ... and with what
    int32_t no_damage;      // not 0 = shielded for now; the game itself shields nobody
    uint32_t hit_parts;     // PartBit: hit or shot off
    int32_t death_tick;     // 0 = not yet; of a squib's copy, the tick it started
    int32_t destroy_delay;  // from `death_tick` until the wreck takes its place
    uint8_t destroy_state;  // steps of a staged destruction, or kIndestructibleState
    int32_t respawn_count;  // of a vehicle; 0 = no limit

    // What steers it.
    FlagSet<Control> control_bits;
    std::array<int8_t, 3> ctrl_extra;  // analogue axes
    int8_t ctrl_lift;
    AiRecord* ai;                      // null without AI
    PlacementRec* placement_rec;       // home, orders and skills from the mission; null without "Aidata"
    int32_t state_timer;               // each state's own count, such as to his next shot; of a marker, the wait there
    int32_t wait_ticks;                // of a soldier; new orders clear it
    int16_t attackers;                 // AI records that aim at it
    int16_t key_obj1, key_obj2;        // targets that mission actions gave it: objects ...
    int16_t key_player1, key_player2;  // ... and players

    // Riding and carrying.
    SeatKind ride_state;
    uint8_t seat;                                   // the user point of `parent` that it sits at
    DCB* controlled;                                // the vehicle or gun whose seat the person has
    std::array<DcbHandle, kSeatCount> seat_riders;  // who sits in it; kNoHandle = free
    DCB* holder;                                    // who carries, drives or mans it; who fired or placed it
    int32_t holder_ticks;                           // strength of the riding link
    DCB* carried;
    DCB* attached_to;   // whose "attach" point it follows
    uint8_t gun_group;  // shared by a vehicle and the guns mounted on it; 0 = none

    // Weapons.
    InvSlot* cur_slot;             // in use; of a round, the slot it was fired from
    InvSlot* prev_slot;            // to return to after a manned gun
    WeaponDef* weapon_rec;         // the weapon in hand
    uint8_t weapon_index;          // the same by number, or kNoWeapon; of a firing computer soldier, the ammunition
    int16_t ammo_class1;           // ammunition class 1 ("mana") is counted here, not in an inventory
    int32_t ammo_type;             // index of the ammunition that it is
    FlagSet<AmmoFlag> ammo_flags;  // that ammunition's flags on fired and placed things, else none

    // How it looks.
    GpmModel* graphic;
    GpmModel* graphicx;      // the wreck
    GpmModel* husk_final;    // the wreck's second stage
    ResolvedCombo* combo;    // head, body and arms of a player's soldier
    uint32_t hidden_parts;   // PartBit: not drawn
    EffectInstance* effect;  // the particle effect that follows it
    ScarMesh* scar_mesh;
    uint16_t light;  // handles into the tables of lights, shadows and faces; 0 = none
    uint16_t shadow_id;
    uint16_t face_id;
    uint8_t los_wait;  // frames until the renderer traces to it again
    uint8_t exterior_portal;
    uint8_t cover;  // bits 0 and 1: stands in tall foliage

    // The pose of a person. It stands here, not in PersonDcb, because a severed limb has to keep it.
    AnimLayer* anim_main;
    AnimLayer* anim_upper;  // the upper body
    int32_t anim_request, anim_queued;
    int32_t anim_upper_request, anim_upper_queued;
    int32_t step_yaw_a, step_yaw_b;
    int32_t head_roll;
    int32_t aim_dip;
    int32_t recoil;

    // Following the network: the last state received, and the steps that lead there.
    FixVec3 net_target;
    int32_t net_yaw, net_pitch, net_roll;  // the last is kept, and not followed
    std::array<int32_t, 4> net_step;
    int16_t net_tick;   // ticks since it came
    int16_t net_ticks;  // ticks to spread it over

    // Objectives, capture zones and goals.
    uint8_t objective_no;  // low 5 bits: slot, group letter and mask bit; upper 3: number within the group
    int16_t zone_radius;   // whole metres
    uint8_t zone_own;      // soldiers in the zone: of its own team ...
    int16_t zone_others;   // ... and of all others
    int32_t capture;       // up to kFullyCaptured
    uint8_t budget;
    int16_t goal_claim;  // the event that completes the goal; below 0: reached by walking there
    std::array<uint8_t, 4> goal_teams;
    uint8_t goal_chain;  // done together with the next goal
    int32_t goal_done;

    // Capture flags.
    int32_t flag_ticks;      // until it returns to its base
    int32_t flag_x, flag_y;  // where it lay last

    // Markers.
    int32_t marker_key;
    int32_t target_key;   // `ssn` of the marker that a squib aims at, or of what follows after that one
    int16_t marker_mode;  // 3 = a player's waypoint, 0 = not shown
    int32_t name_no;
    int32_t location;  // index of a place name
    FixedText<31> effect_name;
    SquibTail squib;

    // Palm trees and their falling pieces.
    int32_t break_state;
    std::array<int32_t, 2> break_damage;

    // Elevators.
    int32_t lift_state, lift_prev, lift_height;

    // Power-ups. The idle effect that plays is `effect`; the weapon on offer is `weapon_index`.
    PowerupDef* pu_def;
    ItemAction* pu_pickup;
    ItemAction* pu_respawn;
    int32_t pu_countdown;  // until it is back
    int32_t pu_respawns;
    uint8_t pu_fx_point;  // user point
    uint16_t pu_fx;       // effect number
};

struct PersonDcb : DCB {
    // Moving.
    int32_t heading;  // the yaw he turns towards
    int32_t jump_timer;
    int32_t step_target_a, step_target_b;  // what `step_yaw_a` and `step_yaw_b` move towards
    FixVec3 goal_point;
    FixVec3 detour;
    uint8_t fast_turn;
    uint8_t anim_start_offset;
    uint8_t approach_step;
    uint8_t exit_slot;
    uint8_t last_mode;
    uint8_t bumped;
    uint8_t support_count;
    uint8_t attach_index;
    std::array<uint16_t, 2> canopy;  // of the parachute: the model registers "PARA" and "PARA_O"
    DCB* drag_link;                  // between a casualty and who drags him

    // Aiming.
    int32_t aim_yaw;
    int32_t target_pitch;
    int32_t pitch_follow;
    int32_t motion_error;  // spread that comes from moving
    FixVec3 aim_point;     // where a player's aim ends; what a computer soldier aims at; the designated point

    // What he has noticed.
    DCB* target_obj;
    DCB* last_attacker;
    DCB* fired_at;
    DCB* look_target;  // of a player: the target the HUD shows
    DCB* look_last;
    DCB* look_last2;
    uint8_t alert;
    int32_t alert_count;
    int32_t sight_count;
    uint8_t marked;  // he has called for a ride
    uint8_t marked_time;

    // Handling weapons.
    uint8_t switch_ticks;
    uint8_t reload_ticks;
    uint8_t loud_ticks;  // of a player: for so long after a shot he keeps DcbFlag::kHasFired
    uint8_t prev_weapon_index;
    int32_t carried_weight;  // set by the server, like `loadout`
    uint8_t loadout;

    // A computer soldier has no inventory: he has four kinds of ammunition and user points to fire them from.
    uint8_t ammo_close, ammo_main, ammo_second, ammo_marker;
    uint8_t launch_close, launch_main, launch_marker;
    int16_t clip_rounds;

    // Being hit, dying and coming back.
    uint8_t hit_reaction;
    int32_t death_action;  // number of the death pose
    int16_t respawns;
    FixVec3 respawn_loc;
    int32_t respawn_yaw;
    FlagSet<DcbFlag> respawn_flags;
    DCB* spawner;
};

struct WheelSpring {
    int32_t amplitude;
    int32_t free_travel;  // what `wheel_offset` leaves; kept up for whoever asks
    int32_t energy;
    int32_t impact;
    float phase;  // of its bobbing
};

// A push on one corner of a vehicle.
struct ForceSlot {
    FixVec3 dir;
    int32_t magnitude;
};

// A vehicle's body on its way from one orientation to another.
struct BodyBlend {
    uint8_t active;
    int32_t start;  // tick
    int32_t ticks;
    FixMatrix matrix;  // the body's orientation
    std::array<float, 4> quat;
};

// One mine of a minefield, placed relative to the field.
struct FieldMine {
    int16_t x, y, z;
    uint8_t kind;
    int8_t turn;
};

// Guns, doors and power-ups may stand among the moving or among the static things, so both pools hold this record.
struct VehicleDcb : DCB {
    // Weapons. A reserve counts the rounds outside the clip; -1 = no limit.
    InvSlot gun_slot;  // of an "EWeap" object
    InvSlot veh_slot;  // of a "PlayerControl" object
    int32_t gun_reserve, veh_reserve;
    std::array<uint8_t, 13> gun_barrels;  // user points that `gun_slot` fires from
    std::array<uint8_t, 13> mount_table;  // the same for `veh_slot`

    // As a mounted gun.
    uint8_t mount_index;  // which of its parent's attached weapons it is
    int8_t mount_point;   // user point of the parent; -1 = not known yet
    uint8_t gunner_point, camera_point;
    int16_t gun_yaw, gun_pitch;  // relative to the mount; the upper half of an angle
    int32_t view_pitch;          // elevation of the barrel
    FlagSet<GunRole> gun_role;
    FlagSet<GunMode> gun_mode;
    uint8_t spin_down;
    uint16_t barrel_spin;
    int32_t com2gun_tick;

    // As a structure.
    int16_t door_slot;  // its first slot of animated parts; -1 = none
    uint32_t door_touch_bits;
    uint8_t first_part;  // the lowest part of a tower that still stands
    uint8_t tower_state;
    uint8_t collapse_step;
    int32_t tilt_speed, tilt_offset;
    std::array<uint8_t, 32> section_damage;
    int32_t struck_yaw, struck_pitch;  // the way that the last round into a tower flew
    DCB* crane_partner;

    // As a minefield.
    std::array<FieldMine, 14> mines;
    uint8_t mine_count;
    std::array<int32_t, 2> mine_ammo;  // by FieldMine::kind

    // Driving, sailing and flying.
    int32_t speed_change;
    int32_t steer;
    int32_t forced_dir;
    FixVec3 travel_dir;
    FixVec3 slide_dir;
    int32_t slide_stamp;  // tick
    int32_t lean_prev;
    int32_t bank_ref;
    int16_t bank_span;
    int32_t active_tick;  // when it was last kept awake
    uint8_t powered;
    uint8_t hand_brake;
    uint8_t wheelie, wheelie_lift;
    uint8_t bobbing, bow_high;
    uint8_t heli_bits;
    uint16_t gear_anim;

    // Wheels, tracks and rotors as they turn.
    int32_t wheel_angle, wheel_spin;
    int32_t spin_angle, spin_rate;
    int32_t rotor_speed, rotor_accel;
    std::array<int32_t, 2> track_angle;

    // Suspension.
    std::array<WheelSpring, 4> wheel_springs;
    std::array<int32_t, 4> wheel_air;  // how fast a corner falls
    std::array<int32_t, 4> wheel_offset;
    std::array<int32_t, 2> mid_offset;
    int32_t spring_energy;  // of a boat: how high it bobs

    // Pushes from outside, and how the body takes them.
    FixVec3 recoil_dir;
    int32_t recoil_force;
    std::array<ForceSlot, 4> force_slots;
    BodyBlend body_blend;
    uint8_t blend_hold;
    uint8_t dyn_ran;

    // Contact with the ground.
    uint8_t on_ground, wheels_down;
    int32_t air_ticks;
    int32_t front_ticks, rear_ticks;
    int32_t touchdown_stamp;  // tick

    // Turning over.
    uint8_t tumbling;
    uint8_t tumble_by_roll, tumble_by_pitch;  // what turned it when it touched the ground; kept, and not asked
    uint8_t tumble_ground;                    // of a boat: it is rolling
    uint8_t tumble_rest;                      // lying; of a tank: on its side
    uint8_t crashed, unsettled, hard_landing;

    // Particle effects.
    EffectInstance* fire_emitter;                 // burns while the damage is critical
    std::array<EffectInstance*, 16> fx_emitters;  // by user point
    std::array<EffectInstance*, 4> death_fx, fire_fx, other_fx;
    uint8_t no_fx;  // the emitters were released for good
    uint8_t death_fx_wet;
};

static_assert(std::is_trivial_v<PersonDcb> && std::is_trivial_v<VehicleDcb>);

// The larger record behind an object: null for null, and for an object that is in no pool of that record.
PersonDcb* AsPerson(DCB* object);
const PersonDcb* AsPerson(const DCB* object);
VehicleDcb* AsVehicle(DCB* object);
const VehicleDcb* AsVehicle(const DCB* object);

// The same for a class routine that cannot work without the larger record. "items.def" chooses the class and the
// mission the pool, so the two may disagree: that is logged once for the item, and the routine should return.
PersonDcb* dcb_RequirePerson(DCB& object);
VehicleDcb* dcb_RequireVehicle(DCB& object);

// What its item definition says an object is. All are false for an object without one.
bool dcb_IsVehicle(const DCB& object);
bool dcb_IsPerson(const DCB& object);
bool dcb_IsPowerup(const DCB& object);
bool dcb_IsEWeapCarrier(const DCB& object);  // a mounted gun that is not itself a vehicle

// The direction in `control_bits`, 0 to 7.
inline int dcb_MoveDirection(const DCB& object) {
    return static_cast<int>(object.control_bits.Bits() & static_cast<uint32_t>(Control::kDirectionMask));
}

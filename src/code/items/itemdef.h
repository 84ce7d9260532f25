// code/items/itemdef.h
//
// Item definitions: the kinds of thing that can exist in the world. Each soldier, vehicle, building, marker and
// pick-up has one record in the table ItemDef, read from a "begin" ... "end" block of "items.def"; every object of
// that kind points at it. Records stay where they are until the table is loaded again.
//
// The comments give each member's keyword. Units are those of code/dcb.h.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <string_view>
#include <vector>

#include "code/dcb.h"
#include "hud/vehicle_hud.h"

class GMaterial;
struct SoundProfile;
struct SoundSet;
struct SoundSlot;
struct TextTable;

// The "id" of a file is the `type_id` plus this.
inline constexpr int32_t kItemIdBase = 100000;

enum class ItemType : int32_t {  // "type"
    kNone = 0,
    kVehicle = 1,
    kDecoration = 2,  // also "foliage"
    kPerson = 3,
    kMarker = 4,
    kBuilding = 5,
    kObject = 6,  // also "powerup"
    kEffect = 8,
};

// The words of "attrib:", named as in the file.
enum class ItemAttrib : uint32_t {
    kMovecb = 0x1,
    kPowerup = 0x2,
    kNoMoveShoot = 0x4,
    kNoTool = 0x8,
    kSnap = 0x10,
    kEWeap = 0x20,          // a mounted gun, or carries one
    kPlayerControl = 0x40,  // players may drive it
    kDoor = 0x80,
    kNoTarget = 0x100,
    kLandable = 0x200,
    kMissile = 0x400,
    kTire = 0x800,
    kFastRope = 0x1000,
    kTakeable = 0x2000,
    kEasy = 0x4000,
    kSearchAndDestroy = 0x8000,  // "S&D"
    kFourTeam = 0x10000,         // "4Team"
    kChangeTeam = 0x20000,
    kSpawnPoint = 0x40000,
    kArmory = 0x80000,
    kAidata = 0x100000,  // its objects get a placement record
    kLeaveCorpse = 0x400000,
    kNoDismember = 0x800000,
    kNoWeapon = 0x1000000,
    kReflect = 0x2000000,
    kNoShadow = 0x4000000,
    kConcave = 0x8000000,
    kNoScar = 0x10000000,
    kNoHud = 0x20000000,
    kNoDie = 0x40000000,
};

enum class ItemAttrib2 : uint32_t {
    kVehicleBay = 0x1,
    kAutoInheritTeam = 0x2,
    kVehicleSpawn = 0x4,
    kDynamicShadow = 0x10,
    kStaticShadow = 0x20,
    kTunnelPiece = 0x40,
    kUseVK = 0x80,
    kStaticDeath = 0x100,
    kOnTurret = 0x400,
    kHasTurret = 0x800,
    kIsTurret = 0x1000,
    kFarp = 0x2000,  // rearms vehicles
    kLandMine = 0x4000,
};

// What a vehicle bay can offer, by the "unit_type" of its vehicles.
enum class SpawnKind : uint32_t {
    kGround = 0x1,  // unit types 1, 2 and 12
    kAir = 0x2,     // 3 and 4
    kWater = 0x4,   // 5 to 8
};

inline constexpr int32_t kKmPerHour = 293;  // 16.16 metres a tick, as "items.def" has it; the AI's files are exacter

// Each member has the keyword of its name. Those without a unit are stored as the file gives them.
struct VehiclePhysics {
    int32_t minai = 0;
    int32_t physics = 0;
    int32_t acceleration = 0;  // the file's value x 4, like `deceleration` and `slip_speed`
    int32_t deceleration = 0;  // twice the acceleration unless given
    int32_t player_speed = 0;  // per tick; km/h in the file, like `water_speed` and `climb_speed`
    int32_t water_speed = 0;
    int32_t slip_speed = 0;
    int32_t max_slope = 0;  // angles; degrees in the file
    int32_t slip_slope = 0;
    int32_t spring = 0;
    int32_t spring_comp = 20;
    int32_t shock = 4;
    int32_t mass = 5;
    int32_t turnroll = 0;
    int32_t speedpitch = 0;
    int32_t weathervane = 0, top_heavy = 0;  // only the vehicle page shows these
    int32_t torque = 3;
    int32_t climb_speed = 1;
    int32_t turn_rate = 0;  // angle per tick; degrees a second in the file
    int32_t turn_rate2 = 0;
    int32_t lean = 5;
    int32_t lean_velocity = 5;
    int32_t pitch = 1;
    int32_t pitch_velocity = 5;
    int32_t bob = 5;
    int32_t tire_slip = 5;
    int32_t hand_brake = 1;
    int32_t flip = 45;
};

struct ItemDoors {
    uint8_t count;            // "num_doors"
    uint8_t first_door;       // from 0 here, from 1 in the file
    uint8_t first_subobject;  // likewise
    uint32_t direction_bits;  // "door_dir": bit n for door n, counted from 1; all doors turn alike, though
    uint32_t type_bits;       // "door_type": likewise
    int32_t open_rate;        // 16.16 share of the way in one tick; the file gives the seconds for all of it
    int32_t max_angle;        // "max_angle"; how far a door turns is the model's own
};

// A gun that comes with the item: "addeweap", "addeweapC" or "addeweapG".
struct AttachedWeapon {
    FixedText<16> name;  // of the user point it is mounted at; empty = the entry is unused
    int32_t type_id;
    std::array<int32_t, 4> limits;  // angles: the file's four, the second and the fourth negated
    uint8_t point;                  // that user point, looked up when the first object is created
};

// A particle effect of an item. The names come from the file; the rest is looked up when a mission starts.
struct ItemEffect {
    FixedText<32> name;
    FixedText<32> point_name;      // it plays at every user point of this name
    FixedText<32> alternate_name;  // only "particlefxs", "particlefxw1" and "particlefxw2" take one
    int32_t effect;                // effect numbers; 0 = none
    int32_t alternate;
    uint16_t points;  // bit i: user point i of the model, counted from 0
};

struct ItemEffects {
    ItemEffect fx;                     // "particlefx"
    ItemEffect fxs;                    // "particlefxs"
    std::array<ItemEffect, 4> fxw;     // "particlefxw1" to "particlefxw4": a vehicle's emitter kinds 1 to 4
    ItemEffect death, water_death;     // "particledeath", "particleh2odeath"
    ItemEffect fire, other;            // "particlefire", "particleother"
    ItemEffect finale, spawn;          // "particlefinale", "particlespawn"
    std::array<int32_t, 2> test_time;  // "particletesttime"
};

// A sound of an item: named in the file, or else taken from the item's profile, when a mission starts.
struct ItemSound {
    FixedText<24> name;
    const SoundSet* set;  // null = silent
};

// A sound that comes again and again during one phase of the day.
struct ItemShot : ItemSound {
    int32_t min_interval, max_interval;
};

struct ItemSounds {
    const SoundProfile* profile;         // "sound_profile"
    const SoundProfile* female_profile;  // "sound_profileFemale"
    const SoundSlot* slots;  // of the two profiles, for sfx_ProfileSound; those of "default" for a missing one
    const SoundSlot* female_slots;
    std::array<ItemSound, 7> loops;   // "soundloop_1" to "soundloop_7"
    ItemSound death;                  // "sounddeath"
    ItemSound door_open, door_close;  // "door_open_sound_id", "door_close_sound_id"
    std::array<ItemShot, 4> shots;    // "dawnshot", "dayshot", "duskshot", "nightshot"
    bool has_shots;
    int32_t phrase_set;
    int16_t reverb;
    int16_t music;
};

struct ItemDefS {
    // Identity.
    FixedText<31> name;     // "begin", until item_LoadNames puts the display name in its place
    FixedText<15> sid;      // short id; "S" and the six digits of "id" unless given
    FixedText<34> text_id;  // "textid"; nothing is called by it
    int32_t type_id;        // what missions and messages call it
    ItemType type;
    FlagSet<ItemAttrib> attrib;
    FlagSet<ItemAttrib2> attrib2;
    bool is_parent;  // the word "Parent" of "attrib:"
    uint8_t unit_type;
    int16_t score;

    // Classes: the names from the file, and the routines that item_LinkHandlers finds for them.
    FixedText<8> ai_function, move_function, disk_function, input_function;
    FixedText<4> render_function;
    AiRoutines ai;
    MoveFn move_fn;
    DrawFn draw_fn;
    PreDrawFn pre_draw_fn;
    InputRoutines input;
    bool wrong_pool_logged;  // see dcb_RequirePerson

    // Models: the names from the file ...
    FixedText<16> graphicName;      // "graphic"
    FixedText<16> huskName;         // "husk", the wreck
    FixedText<16> huskFinalName;    // "huskfinal"
    FixedText<16> enemyName;        // "graphicenemy", what the other side sees
    FixedText<16> shadowName;       // "shadow", an image
    FixedText<16> huskShadowName;   // "huskshadow", not shown
    FixedText<16> displayName;      // "virtualdisplay", the cockpit ...
    FixedText<16> displayPartName;  // ... and a user point of it
    FixedText<16> anim_def;
    std::array<float, 4> shadow_params;  // the numbers of "shadow"
    int32_t scale;                       // 16.16; 0 = as modelled
    float light_transfer;                // 0 to 1

    // ... and what they give once a mission has enabled the type.
    GpmModel* graphic;
    GpmModel* graphicx;
    GpmModel* husk_final;
    GpmModel* enemy_model;
    GpmModel* display_model;
    GMaterial* shadow_material;
    uint8_t display_point;
    uint8_t target_point, look_point, sound_point;  // user points "TARGET", "LOOK" and "SOUND"
    std::array<uint8_t, kSeatCount> seat_points;    // user points

    // Damage.
    int16_t hit_points;                       // "hp"; 0 = indestructible
    int16_t critical_hp, critical_drain;      // "criticalhp", "criticaldrain"
    int16_t armor_rounds, armor_blasts;       // "armor" gives that against blasts first; one value stands for both
    float damage_share, max_damage_share;     // "damage_reduc_pp"
    int16_t heat_signature, radar_signature;  // "heatsig", "radarsig"

    // Destruction.
    std::array<int32_t, 3> destroy_timing;
    int32_t death_time;     // "deathtime"
    float kz;               // radius of its blast in metres
    float husk_swap_at;     // a share of 1, or ticks when the file gave "husk_swap_at_sec" before it
    float husk_swap_ticks;  // "husk_swap_at_sec"
    uint8_t husk_sub_parts;
    std::array<uint8_t, 16> husk_sub_part_types;  // debris kinds
    float debris_scale;

    // Weapons.
    int16_t mana;       // ammunition of class 1 that an object starts with
    int32_t clip_size;  // "clipsize"
    FixedText<32> primary_weapon;
    FixedText<32> ammo_closeattack, ammo_marker3, ammo_easyrocket, ammo_advancedrocket;
    FixedText<16> launchups_closeattack, launchups_rocket, launchups_marker3;  // user points
    std::array<FixedText<16>, 12> weapon_pods;  // user points: "weaplbup" to "weaprcup", then the same with "2"
    std::array<AttachedWeapon, 4> attached_weapons;
    uint8_t controller_weapon, gunner_weapon;  // the entries of "addeweapC" and "addeweapG", from 1; 0 = none

    // Vehicles.
    VehiclePhysics physics;
    FixedText<32> default_aip;
    std::array<uint8_t, 4> rotor_parts, aux_parts;
    FixedText<96> hud_image;  // "hud_image", not shown
    VehicleHud hud;

    // Vehicle bays.
    uint32_t spawn_mask;  // "pcvehicle_spawnlist": bit n = it offers entry n of code/vehicle_spawn_list.h
    FlagSet<SpawnKind> spawn_kinds;

    // Doors, power-ups and squibs.
    ItemDoors doors;
    FixedText<40> powerup_def;            // "powerupdef"
    int32_t squib_interval;               // "sqb_rate", which gives shots a second
    int32_t squib_distance, squib_error;  // "sqb_distance", "sqb_error"

    ItemEffects effects;
    ItemSounds sounds;
};

// The records, by `type_index`. Index 0 is the file's first block; it stands for "none", and no object can have it.
class ItemTable {
public:
    int Count() const { return count_; }
    int Capacity() const;
    ItemDefS& operator[](int index) const;  // 0 <= index < Count()

    struct Iterator {
        const ItemTable* table;
        int index;
        ItemDefS& operator*() const { return (*table)[index]; }
        void operator++() { ++index; }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {this, 0}; }
    Iterator end() const { return {this, count_}; }

private:
    friend void item_Grow(int);
    friend int item_AddRecord();
    friend void item_FreeAll();

    std::vector<ItemDefS*> blocks_;  // a large one, then small ones
    int count_ = 0;
};

extern ItemTable ItemDef;

// Loads the table from scratch; in developer mode the "*.nsi" files of the current folder come first. A wrong line
// is reported and the rest is kept. False when the file cannot be read.
bool item_LoadAll(const char* file, uint32_t seed);

// Empties the table and gives its memory back.
void item_FreeAll();

// Adds one block of 50 records unless there is room for more than `extra` further ones.
void item_Grow(int extra);

// Appends a record with the defaults and gives its index; -1 when memory has run out.
int item_AddRecord();

// The first record that matches. Names compare without regard to case.
int item_IndexById(int32_t type_id);             // 0 when none does
int item_FindByName(std::string_view name);      // -1 when none does
int item_IndexBySid(std::string_view sid);       // 0 when none does
ItemDefS* item_FindBySid(std::string_view sid);  // null when none does

// Replaces each `name` by the text "STR_ITM" + type id of the group "Item Names", where the table has one.
void item_LoadNames(const TextTable* texts);

// Look up the sounds of every item when a mission starts, and forget them when it ends.
void item_ResolveSounds();
void item_ClearSoundRefs();

// Forgets the models of every item, when a mission's models are released.
void item_ClearLoadedModels();

// Makes an object what its `type_index` says: definition, routines, models, hit points; then runs the class's init
// routine. Does nothing for index 0 or one outside the table.
void item_ApplyToObject(DCB& object);

// Describes an object and its item in a few lines, for fault reports.
void item_DumpDcb(std::FILE* out, const DCB& object);

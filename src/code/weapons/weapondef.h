// code/weapons/weapondef.h
//
// Weapon definitions: every gun, grenade, tool and vehicle weapon has one WeaponDef, read from a "weapon" ... "end"
// block of "weapon.def". It says what the weapon is; what is true of one that somebody holds stands in his InvSlot.
// A mission loads them after the items and the ammunition:
//
//     wpn_ResetTable();
//     wpn_LoadDefs("weapon.def", kTextSeed);
//     wpn_ResolveSpecialItems();
//
// Records never move. The comments give a member's keyword where that is not its name; units are those of code/dcb.h.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "code/actions/item_action.h"
#include "code/dcb.h"
#include "code/weapons/weapon_flags.h"
#include "glib/held.h"
#include "hud/hud_texture.h"

inline constexpr int kMaxWeapons = 255;  // the index after the last is kNoWeapon
inline constexpr int kRangeTableSize = 40;
inline constexpr int kMaxSightLayers = 4;

enum class WeaponClass : int32_t { kAccessory, kPrimary, kSecondary, kGrenade };

enum class CharFilter : uint32_t { kMedic = 0x1, kSniper = 0x2, kGunner = 0x4, kRifleman = 0x8, kEngineer = 0x10 };
enum class TeamFilter : uint32_t { kRed = 0x1, kBlue = 0x2 };

// Where the first-person model stands before the camera.
struct GunPose {
    Vec3 position;  // 16.16 as floats: the file's numbers x 256
    int32_t yaw, pitch, roll;
};

// One picture of those that make up the view through the sights.
struct SightLayer {
    FixedText<32> file;           // draw it with wpn_SightPicture ...
    uint32_t blend;               // ... and these material flags
    GSheet sheet;                 // empty until then
    int32_t x, y, width, height;  // on a screen of 1024 x 768
    bool scales;                  // with the player's size of the dot
    bool slides;                  // with the zero ...
    int32_t slide_amount;         // ... by so much for each step
};

// A sound that is named in the file and looked up when a mission starts.
struct WeaponSound {
    FixedText<24> name;
    const SoundSet* set;  // null = silent
};

struct WeaponDef {
    // Identity.
    FixedText<32> name{};     // empty = the record is unused
    FixedText<32> same_as{};  // "sameas": picking it up serves this weapon instead, when that is carried
    int32_t category = 0;     // with the rank, its slot in an inventory
    int32_t rank = 0;
    int32_t stat_id = 0;         // "statid"
    int32_t pickup_type_id = 0;  // of the item that it is while it lies in the world; 0 = it has none
    FlagSet<WeaponFlag> flags{};
    FlagSet<WeaponFlag2> flags2{};

    // Ammunition.
    int32_t round_type = -1;                   // index of an AMMODEF
    uint8_t ammo_class = 0;                    // "ammoclass", see code/ammo/ammo_class.h ...
    int32_t rounds_per_unit = 1;               // ... and how much of that class one shot takes; 1 or more
    int32_t clip_size = 1;                     // "clipsize"; -1 = it has no clips
    int32_t ammo_bucket = 0;                   // "ammobucket": a clip that weapons share; 0 = the slot has its own
    int32_t start_rounds = -1;                 // "startrounds"; -1 = no limit
    std::array<int32_t, 7> class_rounds = {};  // "classrounds"; read it through wpn_StartRounds
    std::array<int32_t, 2> farp_info = {};     // "farpinfo"

    // What it does.
    std::array<ItemAction*, kWeaponStateCount> actions = {};  // by WeaponState; none is null once the block has ended
    int32_t fire_cycle = 0;                                   // the delays from one shot to the next
    int32_t switch_category = 0;                              // "switchcategory": what is taken when it is empty
    bool has_switch_category = false;
    int32_t splash = 0;  // whole metres
    int32_t designation_time = 0;

    // Heat: 65,536 is too hot to fire.
    int32_t heat_rate = 0;                 // "heat_values": what a shot adds ...
    int32_t heat_decay = 0;                // ... and a tick takes; 1 or more when there is a rate
    FixedText<16> heat_effect{};           // its name, and ...
    int32_t heat_effect_threshold = 0;     // ... the heat above which the "overheated" action's effect shows
    const SoundSet* heat_sound = nullptr;  // "heat_sound", not played

    // Aim.
    std::array<int32_t, 6> error = {};  // 16.16 degrees: prone, crouching, standing; then the same when aimed
    int32_t error_hip_theta = 0, error_up_theta = 0;                 // "error_hipTheta", "error_upTheta"
    std::array<int32_t, 3> stability = {kFixOne, kFixOne, kFixOne};  // 16.16
    int32_t pitch_max = 0, pitch_min = 0;                            // "targetpitchmax", "targetpitchmin" negated
    int32_t yaw_range = 0;                                           // "targetyawrange"

    // Optics.
    int32_t max_mag = 0, default_mag = 0;  // "scope_max_mag"
    int32_t min_mag = 2;                   // "scope_min_mag"
    int32_t zero_steps = 0;                // "scope_max_zero": the highest setting, below kRangeTableSize; ...
    int32_t zero_step = 0;                 // ... the whole metres from one to the next; ...
    int32_t initial_zero = 0;              // ... the distance that it starts with; ...
    int32_t min_zero = 0;                  // ... and the lowest setting
    int32_t parallax_distance = 0;         // "scope_paralax_distance": from the bore to the line of sight
    std::array<int32_t, kRangeTableSize> range_table = {};  // elevations by setting, see code/weapons/range_table.h
    int32_t max_range = 0;
    std::array<SightLayer, kMaxSightLayers> sights = {};
    int32_t sight_count = 0;

    // Models and animation.
    GpmModel* first_person_model = nullptr;                   // "gfx1"
    GpmModel* third_person_model = nullptr;                   // "gfx3"
    AnimLayer* anim = nullptr;                                // "animadm" or "animcal"; of the first-person model
    GunPose pos = {}, pos2 = {};                              // at rest, and a working copy of that
    GunPose tpos = {};                                        // raised to the eye
    float render_fov = 80;                                    // "renderfov": degrees
    FixedText<16> launch_point_name{};                        // "launchuserpoint"
    uint8_t launch_point = 0;                                 // that user point, which has one number in both models
    uint8_t scope_point = 0;                                  // the user point "scope"; nothing asks for it
    int32_t special_hold = 0, attack_anim = 0, run_anim = 0;  // how a soldier holds it, strikes and runs with it
    int32_t emplaced_stance = 0;                              // "emplacedstance"

    // Sounds.
    WeaponSound fire_loop = {};    // "soundfireloop": while it keeps firing
    WeaponSound head = {};         // "soundhead": before that ...
    WeaponSound trail_off = {};    // "soundtrailoff": ... and after
    WeaponSound locked_tone = {};  // "soundlockedtone"
    FixedText<16> voice_macro{};   // "vmacrotoken"

    // The head-up display.
    std::array<HudTexture, 2> crosshairs = {};  // "crosshair"
    HudTexture commander_crosshair = {};        // "commandersX"
    HudTexture hud_icon = {};                   // "hudicon"
    HudTexture hud_loadout_select = {};
    HudTexture clip_picture = {};  // "hudclipgfx"
    std::array<int32_t, 2> clip_picture_values = {};
    HudTexture round_picture = {};  // "hudrndgfx"
    std::array<int32_t, 4> round_picture_values = {};
    uint8_t rounds_per_picture = 0;

    // Choosing a loadout.
    WeaponClass weapon_class = WeaponClass::kAccessory;
    FlagSet<CharFilter> char_filter{};  // "charfilter"
    FlagSet<TeamFilter> team_filter{};  // "teamfilter"
    int32_t loadout_selectable = 0;
    int32_t loadout_subclasses = 0;  // see wpn_Subclasses
    FixedText<32> loadout_menu_icon{};
    const char* loadout_menu_text = "";          // "loadout_menu_textid"
    const char* attach_text = "";                // "attachtextid"
    int32_t max_clips = 0;                       // "maxclips"
    int32_t clip_weight = 0, weapon_weight = 0;  // "clipweight", "weaponweight"; 16.16

    bool Has(WeaponFlag flag) const { return flags.Has(flag); }
    bool Has(WeaponFlag2 flag) const { return flags2.Has(flag); }
    bool HasClips() const { return clip_size >= 0; }
    bool HasSights() const { return flags.HasAny({WeaponFlag::kScoped, WeaponFlag::kSighted}); }
    int SlotNumber() const { return inv_SlotNumber(category, rank); }
    const ItemAction& Action(WeaponState state) const { return *actions[static_cast<size_t>(state)]; }
};

// Loading

// Leaves the weapon "null" in the first record, and only the predefined ammunition classes.
void wpn_ResetTable();

// A wrong line is reported and the rest is kept; a name that is there already is defined anew. Each of the first 100
// weapons gets an item "<name>-pwrup" to lie in the world as. False when the file is missing or was not read to its
// end.
bool wpn_LoadDefs(const char* file, uint32_t seed);

// When a mission starts: looks up user points, sounds and SpecialAmmo, and empties the local player's shared clips.
void wpn_ResolveSpecialItems();
void wpn_PreloadSounds();

// When a mission restarts with the table that it had.
void wpn_ResetAnimObjects();

// Searching. Names compare without regard to case; "null" is no weapon.

std::span<WeaponDef> wpn_Records();  // those in use, by index

int wpn_GetIndexByName(std::string_view name);      // kNoWeapon when there is none
int wpn_GetIndexOfRecord(const WeaponDef* weapon);  // kNoWeapon for null and outside the table
WeaponDef* wpn_GetRecord(int index);                // null when there is none, like the next two
WeaponDef* wpn_FindByName(std::string_view name);
WeaponDef* wpn_FindRecordByKey(int32_t stat_id);

// Read when it is first asked for, which is when he takes the weapon in hand: most are never held.
const GSheet& wpn_SightPicture(SightLayer& layer);

// The records after it that are given along with it: its other fire modes and attachments.
std::span<WeaponDef> wpn_Subclasses(const WeaponDef& weapon);

// What a soldier of that character class starts with. Any number may be asked for.
int32_t wpn_StartRounds(const WeaponDef& weapon, int char_class);

// The check value by which server and client compare a record; 0 when there is none.
uint32_t wpn_GetRecordCrc(int index);

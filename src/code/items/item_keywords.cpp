// code/items/item_keywords.cpp
#include "code/items/item_keywords.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "audio/sound_profiles.h"
#include "code/def_line.h"
#include "code/items/itemdef.h"
#include "code/vehicle_spawn_list.h"
#include "effects/debris.h"
#include "session/input/input_routines.h"

namespace {

using Item = ItemDefS&;
using Line = const ParseTokens&;

constexpr double kFullTurn = 4294967295.0;
constexpr int kMaxDoors = 30;
constexpr int32_t kDefaultDeathTicks = 8 * kDefTicksPerSecond;

constexpr DefChoice<ItemType> kTypes[] = {
    {"person", ItemType::kPerson},         {"vehicle", ItemType::kVehicle},    {"building", ItemType::kBuilding},
    {"decoration", ItemType::kDecoration}, {"foliage", ItemType::kDecoration}, {"powerup", ItemType::kObject},
    {"marker", ItemType::kMarker},         {"object", ItemType::kObject},      {"effect", ItemType::kEffect},
};

struct AttribWord {
    std::string_view word;
    FlagSet<ItemAttrib> attrib;
    FlagSet<ItemAttrib2> attrib2;
};

constexpr AttribWord kAttribWords[] = {
    {"Movecb", ItemAttrib::kMovecb},
    {"Powerup", ItemAttrib::kPowerup},
    {"NoMoveShoot", ItemAttrib::kNoMoveShoot},
    {"NoTool", ItemAttrib::kNoTool},
    {"Snap", ItemAttrib::kSnap},
    {"EWeap", ItemAttrib::kEWeap},
    {"PlayerControl", ItemAttrib::kPlayerControl},
    {"Door", ItemAttrib::kDoor},
    {"NoTarget", ItemAttrib::kNoTarget},
    {"Landable", ItemAttrib::kLandable},
    {"Missile", ItemAttrib::kMissile},
    {"Tire", ItemAttrib::kTire},
    {"FastRope", ItemAttrib::kFastRope},
    {"Takeable", ItemAttrib::kTakeable},
    {"Easy", ItemAttrib::kEasy},
    {"S&D", ItemAttrib::kSearchAndDestroy},
    {"4Team", ItemAttrib::kFourTeam},
    {"ChangeTeam", ItemAttrib::kChangeTeam},
    {"SpawnPoint", ItemAttrib::kSpawnPoint},
    {"Armory", ItemAttrib::kArmory},
    {"Aidata", ItemAttrib::kAidata},
    {"LeaveCorpse", ItemAttrib::kLeaveCorpse},
    {"NoDismember", ItemAttrib::kNoDismember},
    {"NoWeapon", ItemAttrib::kNoWeapon},
    {"Reflect", ItemAttrib::kReflect},
    {"NoShadow", ItemAttrib::kNoShadow},
    {"Concave", ItemAttrib::kConcave},
    {"NoScar", ItemAttrib::kNoScar},
    {"NoHud", ItemAttrib::kNoHud},
    {"NoDie", ItemAttrib::kNoDie},
    {"VehicleBay", {}, ItemAttrib2::kVehicleBay},
    {"AutoInheritTeam", {}, ItemAttrib2::kAutoInheritTeam},
    {"VehicleSpawn", {}, ItemAttrib2::kVehicleSpawn},
    {"DynamicShadow", {}, ItemAttrib2::kDynamicShadow},
    {"StaticShadow", {}, ItemAttrib2::kStaticShadow},
    {"TunnelPiece", {}, ItemAttrib2::kTunnelPiece},
    {"UseVK", {}, ItemAttrib2::kUseVK},
    {"StaticDeath", {}, ItemAttrib2::kStaticDeath},
    {"OnTurret", {}, ItemAttrib2::kOnTurret},
    {"HasTurret", {}, ItemAttrib2::kHasTurret},
    {"IsTurret", {}, ItemAttrib2::kIsTurret},
    {"Farp", {}, ItemAttrib2::kFarp},
    {"LandMine", {}, ItemAttrib2::kLandMine},
    {"Parent"},  // has a member of its own
    {"Good"},    // this and the rest mean nothing to the game
    {"Evil"},
    {"Train"},
    {"NoCTool"},
};

struct PhysicsKey {
    std::string_view word;
    int32_t VehiclePhysics::*member;
    int32_t factor = 1;
};

constexpr PhysicsKey kPhysicsKeys[] = {
    {"minai", &VehiclePhysics::minai},
    {"physics", &VehiclePhysics::physics},
    {"acceleration", &VehiclePhysics::acceleration, 4},
    {"deceleration", &VehiclePhysics::deceleration, 4},
    {"player_speed", &VehiclePhysics::player_speed, kKmPerHour},
    {"water_speed", &VehiclePhysics::water_speed, kKmPerHour},
    {"slip_speed", &VehiclePhysics::slip_speed, 4},
    {"max_slope", &VehiclePhysics::max_slope, kDefAnglePerDegree},
    {"slip_slope", &VehiclePhysics::slip_slope, kDefAnglePerDegree},
    {"spring", &VehiclePhysics::spring},
    {"spring_comp", &VehiclePhysics::spring_comp},
    {"shock", &VehiclePhysics::shock},
    {"mass", &VehiclePhysics::mass},
    {"turnroll", &VehiclePhysics::turnroll},
    {"speedpitch", &VehiclePhysics::speedpitch},
    {"weathervane", &VehiclePhysics::weathervane},
    {"top_heavy", &VehiclePhysics::top_heavy},
    {"torque", &VehiclePhysics::torque},
    {"climb_speed", &VehiclePhysics::climb_speed, kKmPerHour},
    {"turn_rate", &VehiclePhysics::turn_rate, kDefTurnPerDegreeSecond},
    {"turn_rate2", &VehiclePhysics::turn_rate2, kDefTurnPerDegreeSecond},
    {"lean", &VehiclePhysics::lean},
    {"lean_velocity", &VehiclePhysics::lean_velocity},
    {"pitch", &VehiclePhysics::pitch},
    {"pitch_velocity", &VehiclePhysics::pitch_velocity},
    {"bob", &VehiclePhysics::bob},
    {"tire_slip", &VehiclePhysics::tire_slip},
    {"hand_brake", &VehiclePhysics::hand_brake},
    {"flip", &VehiclePhysics::flip},
};

// Keywords that differ only in the entry of an array that they fill.
constexpr DefChoice<int> kWeaponPodKeys[] = {
    {"weaplbup", 0},  {"weaplmup", 1},  {"weaplcup", 2},  {"weaprbup", 3},  {"weaprmup", 4},   {"weaprcup", 5},
    {"weaplbup2", 6}, {"weaplmup2", 7}, {"weaplcup2", 8}, {"weaprbup2", 9}, {"weaprmup2", 10}, {"weaprcup2", 11},
};
constexpr DefChoice<int> kShotKeys[] = {{"dawnshot", 0}, {"dayshot", 1}, {"duskshot", 2}, {"nightshot", 3}};

bool IsAmong(std::span<const std::string_view> words, std::string_view word) {
    return std::ranges::any_of(words, [&](std::string_view each) { return str_EqualNoCase(each, word); });
}

// A fortress with "hp 50000" would begin its life destroyed, and its author is to know why.
int16_t ReadShort(Line line) {
    const int32_t value = def_Int(line, 1);
    if (!std::in_range<int16_t>(value)) line.Report(1, "must be from -32768 to 32767");
    return static_cast<int16_t>(value);
}

bool IsDrawClass(std::string_view name) { return objdraw_IsClass(MakeRenderTag(name)); }
bool IsInputClass(std::string_view name) { return IsAmong(kInputClasses, name); }

template <size_t N>
void ReadClass(FixedText<N>& name, Line line, bool (*is_class)(std::string_view)) {
    def_Text(name, line);
    if (!name.empty() && !is_class(name)) line.Report(1, "unknown class");
}

void ReadAttribs(Item item, Line line) {
    for (int index = 1; index < line.count; ++index) {
        const AttribWord* row = def_FindWord(kAttribWords, line.Word(index));
        if (!row) continue;
        item.attrib.Set(row->attrib);
        item.attrib2.Set(row->attrib2);
        if (row->word == "Door" && item.doors.count == 0) item.doors.count = 1;
        if (row->word == "Parent") item.is_parent = true;
    }
}

void ReadType(Item item, Line line) {
    if (const auto* type = def_FindWord(kTypes, line.Word(1))) item.type = type->value;
}

void ReadShadow(Item item, Line line) {
    def_Text(item.shadowName, line);
    for (int i = 0; i < 4; ++i) item.shadow_params[i] = def_Float(line, 2 + i);
}

void ReadVirtualDisplay(Item item, Line line) {
    def_Text(item.displayName, line, 1);
    def_Text(item.displayPartName, line, 2);
}

void ReadLightTransfer(Item item, Line line) {
    item.light_transfer = static_cast<float>(std::clamp(def_Real(line, 1), 0.0, 100.0) * 0.01);
}

void ReadArmor(Item item, Line line) {
    item.armor_blasts = def_Int(line, 1);
    item.armor_rounds = line.Has(2) ? def_Int(line, 2) : item.armor_blasts;
}

void ReadDamageReduction(Item item, Line line) {
    item.damage_share = def_Float(line, 1);
    item.max_damage_share = line.Has(2) ? def_Float(line, 2) : 1.0f - item.damage_share;
}

void ReadDestroyTiming(Item item, Line line) {
    for (int i = 0; i < 3; ++i) item.destroy_timing[i] = def_Ticks(line, 1 + i);
}

void ReadDeathTime(Item item, Line line) {
    const int32_t ticks = def_Ticks(line, 1);
    item.death_time = (ticks == 0 ? kDefaultDeathTicks : ticks) + kDefTicksPerSecond;
}

void ReadHuskSwapTime(Item item, Line line) {
    const float ticks = def_Float(line, 1) * kDefTicksPerSecond;
    item.husk_swap_ticks = ticks == 0 ? 1.0f : ticks;
}

void ReadHuskSwapPoint(Item item, Line line) {
    const bool in_percent = item.husk_swap_ticks == 0;
    item.husk_swap_at =
        in_percent ? static_cast<float>(def_Int(line, 1) * 0.01) : def_Float(line, 1) * kDefTicksPerSecond;
}

// Each value is a part's number, "_" and a kind of debris: "2_CHUNK_S".
void ReadHuskPartTypes(Item item, Line line) {
    const int parts = static_cast<int>(item.husk_sub_part_types.size());
    int taken = 0;
    for (int index = 1; index < line.count; ++index) {
        const std::string_view word = line.Word(index);
        const size_t underscore = word.find('_');
        const int part = line.Int(index);
        if (underscore == std::string_view::npos || part < 1 || part > parts || ++taken > parts) continue;
        item.husk_sub_part_types[part - 1] = debris_KindByName(word.substr(underscore + 1));
    }
}

// Gives the entry's number, from 1; nothing when all are taken.
std::optional<uint8_t> AttachWeapon(Item item, Line line) {
    const auto is_unused = [](const AttachedWeapon& weapon) { return weapon.name.empty(); };
    const auto weapon = std::ranges::find_if(item.attached_weapons, is_unused);
    if (weapon == item.attached_weapons.end()) return std::nullopt;
    def_Text(weapon->name, line);
    weapon->type_id = def_Int(line, 2) - kItemIdBase;
    if (line.Has(6)) {
        for (int i = 0; i < 4; ++i) weapon->limits[i] = def_Int(line, 3 + i) * kDefAnglePerDegree * (i % 2 ? -1 : 1);
    }
    return weapon - item.attached_weapons.begin() + 1;
}

void ReadDefaultAi(Item item, Line line) {
    def_Text(item.default_aip, line);
    item.attrib.Set(ItemAttrib::kAidata);
}

void ReadSpawnList(Item item, Line line) {
    item.spawn_mask = 0;
    for (int index = 1; index < line.count; ++index) {
        const int entry = spawnlist_AddKey(def_Int(line, index));
        if (entry >= 0) item.spawn_mask |= 1u << entry;
    }
}

uint8_t ZeroBasedDoorNumber(Line line) { return std::clamp(def_Int(line, 1) - 1, 0, kMaxDoors); }

void ReadDoorCount(Item item, Line line) {
    item.doors.count = std::clamp<int>(static_cast<int8_t>(def_Int(line, 1)), 0, kMaxDoors);
    item.attrib.Set(ItemAttrib::kDoor);
}

void ReadFirstDoor(Item item, Line line) {
    item.doors.first_door = ZeroBasedDoorNumber(line);
    item.attrib.Set(ItemAttrib::kDoor);
}

uint32_t DoorBits(Line line) {
    uint32_t bits = 0;
    for (int door = 1; door < line.count; ++door) bits |= uint32_t{def_Int(line, door) != 0} << door;
    return bits;
}

void ReadOpenRate(Item item, Line line) {
    const double ticks = def_Real(line, 1) * kDefTicksPerSecond;
    item.doors.open_rate = ticks == 0 ? kFixOne : def_Round(kFixOne / ticks);
}

void ReadPowerupDef(Item item, Line line) {
    def_Text(item.powerup_def, line);
    item.attrib.Set(ItemAttrib::kPowerup);
}

void ReadSquibRate(Item item, Line line) {
    const double per_second = def_Real(line, 1);
    // Cut off, unlike other values, on purpose.
    item.squib_interval =
        per_second > 0 ? std::max(def_Round(std::trunc(kDefTicksPerSecond / per_second)), 1) : kDefTicksPerSecond;
}

void ReadPlacedEffect(ItemEffect& effect, Line line) {
    def_Text(effect.name, line, 1);
    def_Text(effect.point_name, line, 2);
}

void ReadEffectWithAlternate(ItemEffect& effect, Line line) {
    ReadPlacedEffect(effect, line);
    def_Text(effect.alternate_name, line, 3);
}

void ReadSoundProfile(Item item, Line line) {
    const SoundProfile* profile = sfx_FindProfile(line.Word(1));
    if (item.sounds.female_profile == item.sounds.profile) item.sounds.female_profile = profile;
    item.sounds.profile = profile;
}

// clang-format off
constexpr DefKey<ItemDefS> kItemKeys[] = {
    {"id",        [](Item i, Line l) { i.type_id = def_Int(l, 1) - kItemIdBase; }},
    {"sid",       [](Item i, Line l) { def_Text(i.sid, l); }},
    {"textid",    [](Item i, Line l) { def_Text(i.text_id, l); }},
    {"unit_type", [](Item i, Line l) { i.unit_type = def_Int(l, 1); }},
    {"score",     [](Item i, Line l) { i.score = ReadShort(l); }},
    {"type",      ReadType},
    {"attrib:",   ReadAttribs},

    {"ai_function",     [](Item i, Line l) { ReadClass(i.ai_function, l, aifn_IsClass); }},
    {"move_function",   [](Item i, Line l) { ReadClass(i.move_function, l, movefn_IsClass); }},
    {"render_function", [](Item i, Line l) { ReadClass(i.render_function, l, IsDrawClass); }},
    {"disk_function",   [](Item i, Line l) { ReadClass(i.disk_function, l, savefn_IsClass); }},
    {"input_function",  [](Item i, Line l) { ReadClass(i.input_function, l, IsInputClass); }},

    {"graphic",        [](Item i, Line l) { def_Text(i.graphicName, l); }},
    {"graphicenemy",   [](Item i, Line l) { def_Text(i.enemyName, l); }},
    {"husk",           [](Item i, Line l) { def_Text(i.huskName, l); }},
    {"huskfinal",      [](Item i, Line l) { def_Text(i.huskFinalName, l); }},
    {"huskshadow",     [](Item i, Line l) { def_Text(i.huskShadowName, l); }},
    {"anim_def",       [](Item i, Line l) { def_Text(i.anim_def, l); }},
    {"scale",          [](Item i, Line l) { i.scale = def_Scaled(l, 1, kFixOne); }},
    {"shadow",         ReadShadow},
    {"virtualdisplay", ReadVirtualDisplay},
    {"light_transfer", ReadLightTransfer},

    {"hp",              [](Item i, Line l) { i.hit_points = ReadShort(l); }},
    {"criticalhp",      [](Item i, Line l) { i.critical_hp = ReadShort(l); }},
    {"criticaldrain",   [](Item i, Line l) { i.critical_drain = ReadShort(l); }},
    {"heatsig",         [](Item i, Line l) { i.heat_signature = ReadShort(l); }},
    {"radarsig",        [](Item i, Line l) { i.radar_signature = ReadShort(l); }},
    {"armor",           ReadArmor},
    {"damage_reduc_pp", ReadDamageReduction},

    {"kz",                  [](Item i, Line l) { i.kz = def_Float(l, 1); }},
    {"debris_scale",        [](Item i, Line l) { i.debris_scale = def_Float(l, 1); }},
    {"husk_sub_parts",      [](Item i, Line l) { i.husk_sub_parts = def_Int(l, 1); }},
    {"husk_sub_part_types", ReadHuskPartTypes},
    {"husk_swap_at_sec",    ReadHuskSwapTime},
    {"husk_swap_at",        ReadHuskSwapPoint},
    {"destroy_timing",      ReadDestroyTiming},
    {"deathtime",           ReadDeathTime},

    {"mana",                  [](Item i, Line l) { i.mana = ReadShort(l); }},
    {"clipsize",              [](Item i, Line l) { i.clip_size = def_Int(l, 1); }},
    {"primary_weapon",        [](Item i, Line l) { def_Text(i.primary_weapon, l); }},
    {"ammo_closeattack",      [](Item i, Line l) { def_Text(i.ammo_closeattack, l); }},
    {"ammo_marker3",          [](Item i, Line l) { def_Text(i.ammo_marker3, l); }},
    {"ammo_easyrocket",       [](Item i, Line l) { def_Text(i.ammo_easyrocket, l); }},
    {"ammo_advancedrocket",   [](Item i, Line l) { def_Text(i.ammo_advancedrocket, l); }},
    {"launchups_closeattack", [](Item i, Line l) { def_Text(i.launchups_closeattack, l); }},
    {"launchups_rocket",      [](Item i, Line l) { def_Text(i.launchups_rocket, l); }},
    {"launchups_marker3",     [](Item i, Line l) { def_Text(i.launchups_marker3, l); }},
    {"addeweap",              [](Item i, Line l) { AttachWeapon(i, l); }},
    {"addeweapC",             [](Item i, Line l) { if (auto n = AttachWeapon(i, l)) i.controller_weapon = *n; }},
    {"addeweapG",             [](Item i, Line l) { if (auto n = AttachWeapon(i, l)) i.gunner_weapon = *n; }},

    {"rotor_parts",         [](Item i, Line l) { def_Each(i.rotor_parts, l, def_Int); }},
    {"aux_parts",           [](Item i, Line l) { def_Each(i.aux_parts, l, def_Int); }},
    {"hud_image",           [](Item i, Line l) { def_Text(i.hud_image, l); }},
    {"default_aip",         ReadDefaultAi},
    {"pcvehicle_spawnlist", ReadSpawnList},

    {"first_subobject", [](Item i, Line l) { i.doors.first_subobject = ZeroBasedDoorNumber(l); }},
    {"door_type",       [](Item i, Line l) { i.doors.type_bits = DoorBits(l); }},
    {"door_dir",        [](Item i, Line l) { i.doors.direction_bits = DoorBits(l); }},
    {"max_angle",       [](Item i, Line l) { i.doors.max_angle = def_Round(def_Real(l, 1) / 360 * kFullTurn); }},
    {"num_doors",       ReadDoorCount},
    {"first_door",      ReadFirstDoor},
    {"open_rate",       ReadOpenRate},

    {"sqb_distance", [](Item i, Line l) { i.squib_distance = def_Scaled(l, 1, kFixOne); }},
    {"sqb_error",    [](Item i, Line l) { i.squib_error = def_Scaled(l, 1, kFixOne); }},
    {"sqb_rate",     ReadSquibRate},
    {"powerupdef",   ReadPowerupDef},

    {"particlefx",       [](Item i, Line l) { ReadPlacedEffect(i.effects.fx, l); }},
    {"particlefxs",      [](Item i, Line l) { ReadEffectWithAlternate(i.effects.fxs, l); }},
    {"particlefxw1",     [](Item i, Line l) { ReadEffectWithAlternate(i.effects.fxw[0], l); }},
    {"particlefxw2",     [](Item i, Line l) { ReadEffectWithAlternate(i.effects.fxw[1], l); }},
    {"particlefxw3",     [](Item i, Line l) { ReadPlacedEffect(i.effects.fxw[2], l); }},
    {"particlefxw4",     [](Item i, Line l) { ReadPlacedEffect(i.effects.fxw[3], l); }},
    {"particledeath",    [](Item i, Line l) { def_Text(i.effects.death.name, l); }},
    {"particleh2odeath", [](Item i, Line l) { def_Text(i.effects.water_death.name, l); }},
    {"particlefire",     [](Item i, Line l) { def_Text(i.effects.fire.name, l); }},
    {"particleother",    [](Item i, Line l) { def_Text(i.effects.other.name, l); }},
    {"particlefinale",   [](Item i, Line l) { def_Text(i.effects.finale.name, l); }},
    {"particlespawn",    [](Item i, Line l) { def_Text(i.effects.spawn.name, l); }},
    {"particletesttime", [](Item i, Line l) { i.effects.test_time = {def_Ticks(l, 1), def_Ticks(l, 2)}; }},

    {"sound_profile",       ReadSoundProfile},
    {"sound_profileFemale", [](Item i, Line l) { i.sounds.female_profile = sfx_FindProfile(l.Word(1)); }},
    {"sounddeath",          [](Item i, Line l) { def_Text(i.sounds.death.name, l); }},
    {"door_open_sound_id",  [](Item i, Line l) { def_Text(i.sounds.door_open.name, l); }},
    {"door_close_sound_id", [](Item i, Line l) { def_Text(i.sounds.door_close.name, l); }},
    {"phrase_set",          [](Item i, Line l) { i.sounds.phrase_set = def_Int(l, 1); }},
    {"reverb",              [](Item i, Line l) { i.sounds.reverb = def_Int(l, 1); }},
    {"music",               [](Item i, Line l) { i.sounds.music = def_Int(l, 1); }},
};
// clang-format on

void ReadPhysics(VehiclePhysics& physics, const PhysicsKey& key, Line line) {
    physics.*key.member = def_Int(line, 1) * key.factor;
    if (key.member == &VehiclePhysics::acceleration && physics.deceleration == 0) {
        physics.deceleration = 2 * physics.acceleration;
    }
}

void ReadShot(ItemShot& shot, Line line) {
    def_Text(shot.name, line);
    shot.min_interval = def_Ticks(line, 2);
    shot.max_interval = def_Ticks(line, 3);
}

void ReadSoundLoop(ItemSounds& sounds, int number, Line line) {
    if (number >= 1 && number <= static_cast<int>(sounds.loops.size())) def_Text(sounds.loops[number - 1].name, line);
}

}  // namespace

// A keyword or a word that it does not know is passed over without a report, on purpose: some are for the mission
// editor alone.
void item_ReadKeyword(ItemDefS& item, const ParseTokens& line) {
    const std::string_view keyword = line.Word(0);
    if (def_ReadKey(kItemKeys, item, line)) return;
    if (const auto* key = def_FindWord(kPhysicsKeys, keyword)) return ReadPhysics(item.physics, *key, line);
    if (const auto* key = def_FindWord(kWeaponPodKeys, keyword)) return def_Text(item.weapon_pods[key->value], line);
    if (const auto* key = def_FindWord(kShotKeys, keyword)) return ReadShot(item.sounds.shots[key->value], line);
    if (const auto rest = str_PrefixNoCase(keyword, "soundloop_")) ReadSoundLoop(item.sounds, parse_Int(*rest), line);
}

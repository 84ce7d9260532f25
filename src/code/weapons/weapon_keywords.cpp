// code/weapons/weapon_keywords.cpp
//
// The keywords inside a weapon's block of "weapon.def".
#include <algorithm>

#include "audio/sound_banks.h"
#include "code/ammo/ammo_class.h"
#include "code/ammo/ammodef.h"
#include "code/def_line.h"
#include "code/weapons/weapon_file.h"
#include "core/files/file.h"
#include "core/math/math.h"
#include "glib/materials/material.h"
#include "render/models/model_cache.h"
#include "session/game_text.h"

namespace {

using Weapon = WeaponDef&;
using Line = const ParseTokens&;

constexpr uint32_t kSightSeeThrough = kMatTinted | kMatAlphaTexture;
constexpr DefChoice<uint32_t> kSightBlends[] = {
    {"blend", kSightSeeThrough | kMatBlendAlpha},
    {"add", kSightSeeThrough | kMatBlendAdd},
    {"multiply", kMatTinted | kMatBlendMultiply2x},
    {"blendat", kSightSeeThrough | kMatBlendAlpha | kMatAlphaTest},
    {"addat", kSightSeeThrough | kMatBlendAdd | kMatAlphaTest},
    {"multiplyat", kSightSeeThrough | kMatBlendMultiply2x | kMatAlphaTest},
};

constexpr DefChoice<WeaponClass> kWeaponClasses[] = {
    {"accessory", WeaponClass::kAccessory},
    {"primary", WeaponClass::kPrimary},
    {"secondary", WeaponClass::kSecondary},
    {"grenade", WeaponClass::kGrenade},
};

constexpr DefChoice<TeamFilter> kTeams[] = {{"red", TeamFilter::kRed}, {"blue", TeamFilter::kBlue}};

void Ignore(Weapon, Line) {}

int32_t IndexBelow(int32_t limit, Line line, const char* problem) {
    const int32_t index = def_Int(line, 1);
    if (index >= 0 && index < limit) return index;
    line.Report(1, problem);
    return 0;
}

void ReadCategory(Weapon weapon, Line line) {
    weapon.category = IndexBelow(kWeaponCategories, line, "category out of range, reset to zero");
}

void ReadRank(Weapon weapon, Line line) {
    weapon.rank = IndexBelow(kWeaponRanks, line, "rank out of range, reset to zero");
}

void ReadFlag(Weapon weapon, Line line) {
    const WeaponFlagName* flag = def_FindWord(wpn_FlagNames, line.Word(1));
    if (!flag) return line.Report(1, "unrecognized flag");
    weapon.flags.Set(flag->flags);
    weapon.flags2.Set(flag->flags2);
}

// Ammunition

void ReadRoundType(Weapon weapon, Line line) {
    const int index = ammo_FindByName(line.Word(1));
    if (!line.Has(1) || !line.Is(1, ammo_GetDef(index).name)) return line.Report(1, "unknown round");
    weapon.round_type = index;
}

void ReadAmmoClass(Weapon weapon, Line line) {
    const int ammo_class = wpn_ReadAmmoClass(line);
    if (ammo_class == kNoAmmoClass) return;
    weapon.ammo_class = static_cast<uint8_t>(ammo_class);
    weapon.rounds_per_unit = def_Magnitude(line, 2);
}

const WeaponUser* User(Line line) {
    const WeaponUser* user = def_FindWord(kWeaponUsers, line.Word(1));
    if (!user) line.Report(1, "unrecognized character type");
    return user;
}

void ReadClassRounds(Weapon weapon, Line line) {
    if (const WeaponUser* user = User(line)) weapon.class_rounds[user->rounds_index] = def_Int(line, 2);
}

void ReadSwitchCategory(Weapon weapon, Line line) {
    weapon.switch_category = def_Int(line, 1);
    weapon.has_switch_category = true;
}

// Heat

// Per cent of the limit: for a shot, and for a second.
void ReadHeat(Weapon weapon, Line line) {
    weapon.heat_rate = std::max(def_Fixed(line, 1) / 100, 0);
    weapon.heat_decay = std::max(def_Fixed(line, 2) / (100 * kDefTicksPerSecond), weapon.heat_rate != 0 ? 1 : 0);
}

void ReadHeatEffect(Weapon weapon, Line line) {
    def_Text(weapon.heat_effect, line);
    weapon.heat_effect_threshold = def_Fixed(line, 2);
}

// Optics

void ReadMagnification(Weapon weapon, Line line) {
    weapon.max_mag = def_Int(line, 1);
    weapon.default_mag = def_Int(line, 2);
}

void ReadZero(Weapon weapon, Line line) {
    const int32_t steps = def_Int(line, 1);
    weapon.zero_steps = std::clamp(steps, 0, kRangeTableSize - 1);
    if (weapon.zero_steps != steps) line.Report(1, "must be 0 to 39");
    weapon.zero_step = def_Int(line, 2);
    weapon.initial_zero = def_Int(line, 3);
    if (line.Has(4)) weapon.min_zero = def_Int(line, 4);
}

bool FileExists(Line line, int index) {
    const bool exists = line.Has(index) && file_Exists(line.Word(index));
    if (!exists) line.Report(index, "could not find file");
    return exists;
}

void ReadSightLayer(Weapon weapon, Line line) {
    if (weapon.sight_count == kMaxSightLayers) return line.Report(0, "more than 4 layers");
    if (!FileExists(line, 1)) return;

    SightLayer& layer = weapon.sights[weapon.sight_count++];
    def_Text(layer.file, line);
    layer.x = def_Int(line, 2);
    layer.y = def_Int(line, 3);
    layer.width = def_Int(line, 4);
    layer.height = def_Int(line, 5);
    layer.scales = line.Is(7, "scale");
    layer.slides = line.Is(7, "slide");
    if (layer.slides) layer.slide_amount = def_Int(line, 8);

    const auto blend = line.Has(6) ? def_Choose(kSightBlends, line, 6, "unknown blend") : std::nullopt;
    layer.blend = blend.value_or(kSightBlends[0].value);
}

// Models

void ReadModel(Weapon weapon, GpmModel*& slot, Line line) {
    if (line.Is(2, "nocheckdepth")) ModelLoadOptions = {.tag = kMatNoDepth};
    bool is_new = false;
    GpmModel* model = modelgpm_LoadByName(line.Word(1), &is_new);
    ModelLoadOptions = {};
    if (!model) return line.Report(1, "load failed");

    if (is_new) {
        objdraw_BindModel(*model);
    } else {
        wpn_LogRemark(weapon, line.Word(0), "gfx already loaded");
    }
    slot = model;
}

void ReadPose(GunPose& pose, Line line) {
    if (line.count < 7) return line.Report(0, "too few params");
    const auto length = [&](int index) { return def_Float(line, index) * 256.0f; };
    const auto angle = [&](int index) { return math_MulFixRound(def_Fixed(line, index), kDefAnglePerDegree); };
    pose = {{length(1), length(2), length(3)}, angle(4), angle(5), angle(6)};
}

void ReadRestPose(Weapon weapon, Line line) {
    ReadPose(weapon.pos, line);
    weapon.pos2 = weapon.pos;
}

// The head-up display

// False when the file is missing.
bool ReadPicture(HudTexture& picture, Line line, int index = 1) {
    if (!FileExists(line, index)) return false;
    hud_LoadTexture(picture, line.Word(index), true);
    return true;
}

void ReadCrosshairs(Weapon weapon, Line line) {
    ReadPicture(weapon.crosshairs[0], line);
    if (line.Has(2)) ReadPicture(weapon.crosshairs[1], line, 2);
}

void ReadClipPicture(Weapon weapon, Line line) {
    if (ReadPicture(weapon.clip_picture, line, 3)) def_Each(weapon.clip_picture_values, line, def_Int);
}

void ReadRoundPicture(Weapon weapon, Line line) {
    if (!ReadPicture(weapon.round_picture, line, 6)) return;
    def_Each(weapon.round_picture_values, line, def_Int);
    weapon.rounds_per_picture = static_cast<uint8_t>(def_Int(line, 5));
}

// Choosing a loadout

void ReadWeaponClass(Weapon weapon, Line line) {
    weapon.weapon_class = def_Choose(kWeaponClasses, line, 1, "unknown class").value_or(weapon.weapon_class);
}

void ReadCharFilter(Weapon weapon, Line line) {
    if (const WeaponUser* user = User(line)) weapon.char_filter.Set(user->filter);
}

void ReadTeamFilter(Weapon weapon, Line line) {
    if (const auto team = def_Choose(kTeams, line, 1, "unrecognized team")) weapon.team_filter.Set(*team);
}

const char* Text(Line line) {
    const char* text = text_FindItem(GameTexts.main.get(), line.Word(1));
    return text ? text : "";
}

// clang-format off
constexpr DefKey<WeaponDef> kWeaponKeys[] = {
    {"category",               ReadCategory},
    {"rank",                   ReadRank},
    {"sameas",                 [](Weapon w, Line l) { def_Text(w.same_as, l); }},
    {"statid",                 [](Weapon w, Line l) { w.stat_id = def_Int(l, 1); }},
    {"flags",                  ReadFlag},

    {"round_type",             ReadRoundType},
    {"ammoclass",              ReadAmmoClass},
    {"clipsize",               [](Weapon w, Line l) { w.clip_size = def_Int(l, 1); }},
    {"ammobucket",             [](Weapon w, Line l) { w.ammo_bucket = def_Magnitude(l, 1); }},
    {"startrounds",            [](Weapon w, Line l) { w.start_rounds = def_Int(l, 1); }},
    {"classrounds",            ReadClassRounds},
    {"farpinfo",               [](Weapon w, Line l) { def_Each(w.farp_info, l, def_Int); }},
    {"switchcategory",         ReadSwitchCategory},
    {"splash",                 [](Weapon w, Line l) { w.splash = def_Int(l, 1); }},
    {"designation_time",       [](Weapon w, Line l) { w.designation_time = def_Ticks(l, 1); }},

    {"heat_values",            ReadHeat},
    {"heat_effect",            ReadHeatEffect},
    {"heat_sound",             [](Weapon w, Line l) { w.heat_sound = sfx_FindSound(l.Word(1)); }},

    {"error",                  [](Weapon w, Line l) { def_Each(w.error, l, def_Fixed); }},
    {"error_hipTheta",         [](Weapon w, Line l) { w.error_hip_theta = def_Fixed(l, 1); }},
    {"error_upTheta",          [](Weapon w, Line l) { w.error_up_theta = def_Fixed(l, 1); }},
    {"stability",              [](Weapon w, Line l) { def_Each(w.stability, l, def_Fixed); }},
    {"targetpitchmax",         [](Weapon w, Line l) { w.pitch_max = def_Scaled(l, 1, kDefAnglePerDegree); }},
    {"targetpitchmin",         [](Weapon w, Line l) { w.pitch_min = def_Scaled(l, 1, -kDefAnglePerDegree); }},
    {"targetyawrange",         [](Weapon w, Line l) { w.yaw_range = def_Scaled(l, 1, kDefAnglePerDegree); }},

    {"scope_max_mag",          ReadMagnification},
    {"scope_min_mag",          [](Weapon w, Line l) { w.min_mag = def_Int(l, 1); }},
    {"scope_max_zero",         ReadZero},
    {"scope_paralax_distance", [](Weapon w, Line l) { w.parallax_distance = math_Trunc(def_Real(l, 1) * 65535); }},
    {"sights",                 ReadSightLayer},

    {"gfx1",                   [](Weapon w, Line l) { ReadModel(w, w.first_person_model, l); }},
    {"gfx3",                   [](Weapon w, Line l) { ReadModel(w, w.third_person_model, l); }},
    {"gfx1a",                  Ignore},
    {"gfx1b",                  Ignore},
    {"pos",                    ReadRestPose},
    {"tpos",                   [](Weapon w, Line l) { ReadPose(w.tpos, l); }},
    {"renderfov",              [](Weapon w, Line l) { w.render_fov = static_cast<float>(def_Int(l, 1)); }},
    {"launchuserpoint",        [](Weapon w, Line l) { def_Text(w.launch_point_name, l); }},
    {"special_hold",           [](Weapon w, Line l) { w.special_hold = def_Int(l, 1); }},
    {"attack_anim",            [](Weapon w, Line l) { w.attack_anim = def_Int(l, 1); }},
    {"run_anim",               [](Weapon w, Line l) { w.run_anim = def_Int(l, 1); }},
    {"emplacedstance",         [](Weapon w, Line l) { w.emplaced_stance = def_Int(l, 1); }},

    {"soundfireloop",          [](Weapon w, Line l) { def_Text(w.fire_loop.name, l); }},
    {"soundhead",              [](Weapon w, Line l) { def_Text(w.head.name, l); }},
    {"soundtrailoff",          [](Weapon w, Line l) { def_Text(w.trail_off.name, l); }},
    {"soundlockedtone",        [](Weapon w, Line l) { def_Text(w.locked_tone.name, l); }},
    {"vmacrotoken",            [](Weapon w, Line l) { def_Text(w.voice_macro, l); }},

    {"crosshair",              ReadCrosshairs},
    {"commandersX",            [](Weapon w, Line l) { ReadPicture(w.commander_crosshair, l); }},
    {"hudicon",                [](Weapon w, Line l) { ReadPicture(w.hud_icon, l); }},
    {"hud_loadout_select",     [](Weapon w, Line l) { ReadPicture(w.hud_loadout_select, l); }},
    {"hudclipgfx",             ReadClipPicture},
    {"hudrndgfx",              ReadRoundPicture},

    {"weapon_class",           ReadWeaponClass},
    {"charfilter",             ReadCharFilter},
    {"teamfilter",             ReadTeamFilter},
    {"loadout_selectable",     [](Weapon w, Line l) { w.loadout_selectable = def_Int(l, 1); }},
    {"loadout_subclasses",     [](Weapon w, Line l) { w.loadout_subclasses = def_Int(l, 1); }},
    {"loadout_menu_icon",      [](Weapon w, Line l) { if (FileExists(l, 1)) def_Text(w.loadout_menu_icon, l); }},
    {"loadout_menu_textid",    [](Weapon w, Line l) { w.loadout_menu_text = Text(l); }},
    {"loadout_menu_ttdesc",    Ignore},  // the menus read it themselves
    {"attachtextid",           [](Weapon w, Line l) { w.attach_text = Text(l); }},
    {"maxclips",               [](Weapon w, Line l) { w.max_clips = def_Int(l, 1); }},
    {"clipweight",             [](Weapon w, Line l) { w.clip_weight = def_Fixed(l, 1); }},
    {"weaponweight",           [](Weapon w, Line l) { w.weapon_weight = def_Fixed(l, 1); }},
};
// clang-format on

}  // namespace

void wpn_ReadKeyword(WeaponDef& weapon, const ParseTokens& line) {
    if (!def_ReadKey(kWeaponKeys, weapon, line)) line.Report(0, "unknown keyword");
}

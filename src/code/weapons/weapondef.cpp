// code/weapons/weapondef.cpp
//
// The table of weapons. Its file is read in code/weapons/weapon_file.cpp.
#include "code/weapons/weapondef.h"

#include <algorithm>

#include "audio/sound_banks.h"
#include "characters/animation/anim_map.h"
#include "code/actions/item_action.h"
#include "code/ammo/ammo_class.h"
#include "code/ammo/ammodef.h"
#include "code/check_value.h"
#include "code/weapons/weapon_file.h"
#include "core/text/strings.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "render/models/model_textures.h"
#include "weapons/local_player.h"

namespace {

std::array<WeaponDef, kMaxWeapons> g_weapons;
size_t g_count = 0;  // records are taken in order and given back only all together

constexpr std::string_view kNullWeapon = "null";

constexpr struct {
    std::string_view name;
    int SpecialAmmoIndexes::*index;
} kSpecialAmmo[] = {
    {"satchel", &SpecialAmmoIndexes::satchel},
    {"satchelboom", &SpecialAmmoIndexes::satchel_boom},
    {"claymore", &SpecialAmmoIndexes::claymore},
    {"claymoreshrapnel", &SpecialAmmoIndexes::claymore_shrapnel},
    {"claymorekillzone", &SpecialAmmoIndexes::claymore_kill_zone},
    {"AV_Mine", &SpecialAmmoIndexes::vehicle_mine},
    {"AV_Minekillzone", &SpecialAmmoIndexes::vehicle_mine_kill_zone},
    {"kz_OrganicBlast", &SpecialAmmoIndexes::organic_blast},
    {"kz_MItemBlast", &SpecialAmmoIndexes::moving_item_blast},
    {"kz_DebrisBlast", &SpecialAmmoIndexes::debris_blast},
    {"kz_M406HE", &SpecialAmmoIndexes::grenade_blast},
};

template <typename Test>
WeaponDef* FirstWhere(Test test) {
    const std::span<WeaponDef> records = wpn_Records();
    const auto found = std::ranges::find_if(records, test);
    return found == records.end() ? nullptr : &*found;
}

WeaponDef* RecordNamed(std::string_view name) {
    return FirstWhere([&](const WeaponDef& weapon) { return str_EqualNoCase(weapon.name.view(), name); });
}

uint8_t PointNumber(const GpmModel* model, std::string_view name) {
    const GpmUserpoint* point = modelgpm_FindUserpointByName(model, name);
    return point ? static_cast<uint8_t>(point - model->userpoints.data() + 1) : 0;
}

void Resolve(WeaponDef& weapon) {
    if (*weapon.loadout_menu_text == '\0') weapon.loadout_menu_text = weapon.name.c_str();

    weapon.launch_point = PointNumber(weapon.first_person_model, weapon.launch_point_name);
    weapon.scope_point = PointNumber(weapon.first_person_model, "scope");
    for (ItemAction* action : weapon.actions) {
        action->first_person_point = PointNumber(weapon.first_person_model, action->particle_point_name);
        action->third_person_point = PointNumber(weapon.third_person_model, action->particle_point_name);
    }
    for (WeaponSound* sound : {&weapon.fire_loop, &weapon.head, &weapon.trail_off, &weapon.locked_tone}) {
        sound->set = sound->name.empty() ? nullptr : sfx_FindSound(sound->name);
    }
}

void AddPose(CheckValue& sum, const GunPose& pose) {
    sum.Add(pose.position.x, pose.position.y, pose.position.z, pose.yaw, pose.pitch, pose.roll);
}

void AddSightLayer(CheckValue& sum, const SightLayer& layer) {
    sum.AddLoaded(2);
    sum.Add(layer.x, layer.y, layer.width, layer.height, layer.slide_amount);
    sum.Add(int32_t{layer.scales}, int32_t{layer.slides});
}

}  // namespace

WeaponDef* wpn_DeclareRecord(std::string_view name) {
    WeaponDef* weapon = RecordNamed(name);
    if (!weapon && g_count == g_weapons.size()) return nullptr;
    if (!weapon) weapon = &g_weapons[g_count++];
    *weapon = {};
    weapon->name = name;
    return weapon;
}

void wpn_ResetTable() {
    wpn_ReleaseItemTypeIds();
    action_ClearAll();
    g_count = 0;
    ammo_ResetClasses();
    wpn_FinishRecord(*wpn_DeclareRecord(kNullWeapon), {});
}

void wpn_ResolveSpecialItems() {
    LocalPlayer.bucket_counts = {};
    for (WeaponDef& weapon : wpn_Records()) Resolve(weapon);
    for (const auto& special : kSpecialAmmo) SpecialAmmo.*special.index = ammo_FindByName(special.name);
}

void wpn_PreloadSounds() {
    for (const WeaponDef& weapon : wpn_Records()) {
        for (const ItemAction* action : weapon.actions) {
            sndtrig_PreloadSet(action->sound);
            sndtrig_PreloadSet(action->closing_sound);
        }
    }
}

void wpn_ResetAnimObjects() {
    for (WeaponDef& weapon : wpn_Records()) {
        if (weapon.anim) anim_RestartLayer(*weapon.anim);
    }
}

std::span<WeaponDef> wpn_Records() { return std::span(g_weapons).first(g_count); }

int wpn_GetIndexByName(std::string_view name) { return wpn_GetIndexOfRecord(wpn_FindByName(name)); }

int wpn_GetIndexOfRecord(const WeaponDef* weapon) {
    const uintptr_t offset = reinterpret_cast<uintptr_t>(weapon) - reinterpret_cast<uintptr_t>(g_weapons.data());
    return offset < sizeof g_weapons ? static_cast<int>(offset / sizeof(WeaponDef)) : kNoWeapon;
}

WeaponDef* wpn_GetRecord(int index) { return static_cast<size_t>(index) < g_count ? &g_weapons[index] : nullptr; }

WeaponDef* wpn_FindByName(std::string_view name) {
    return str_EqualNoCase(name, kNullWeapon) ? nullptr : RecordNamed(name);
}

WeaponDef* wpn_FindRecordByKey(int32_t stat_id) {
    return FirstWhere([&](const WeaponDef& weapon) { return weapon.stat_id == stat_id; });
}

const GSheet& wpn_SightPicture(SightLayer& layer) {
    if (layer.sheet.texture.Get() || layer.file.empty()) return layer.sheet;
    GTex2D* texture = mdltex_LoadNamed(layer.file.view(), 0, 0);
    if (texture) layer.sheet = {texture, GLib::CreateMaterial(texture, layer.blend)};
    if (!texture) layer.file = "";  // and is not tried again in every frame
    return layer.sheet;
}

std::span<WeaponDef> wpn_Subclasses(const WeaponDef& weapon) {
    const size_t first = wpn_GetIndexOfRecord(&weapon) + 1;
    if (first > g_count || weapon.loadout_subclasses <= 0) return {};
    return wpn_Records().subspan(first, std::min<size_t>(weapon.loadout_subclasses, g_count - first));
}

int32_t wpn_StartRounds(const WeaponDef& weapon, int char_class) {
    for (const WeaponUser& user : kWeaponUsers) {
        const int32_t rounds = weapon.class_rounds[user.rounds_index];
        if (user.char_class == char_class && rounds != 0) return rounds;
    }
    return weapon.start_rounds;
}

uint32_t wpn_GetRecordCrc(int index) {
    if (!wpn_GetRecord(index)) return 0;
    const WeaponDef& w = g_weapons[index];

    CheckValue sum;
    sum.Add(w.category, w.round_type, w.flags, w.flags2, w.rank, w.name, w.same_as, w.stat_id);
    sum.Add(w.clip_size, w.start_rounds, w.class_rounds, w.char_filter, w.team_filter);
    sum.Add(w.zero_steps, w.min_zero, w.parallax_distance, w.max_mag, w.default_mag, w.min_mag);
    sum.Add(w.zero_step, w.initial_zero, w.special_hold, w.attack_anim, w.run_anim);
    sum.Add(w.error, w.error_hip_theta, w.error_up_theta, w.pickup_type_id);
    sum.Add(w.ammo_class, w.ammo_bucket, w.rounds_per_unit, w.emplaced_stance, w.farp_info);
    sum.AddLoaded(1);  // the maximum range: like the range table, it is built only where there are optics
    for (const GunPose& pose : {w.pos, w.pos2, w.tpos}) AddPose(sum, pose);
    sum.Add(w.pitch_max, w.pitch_min, w.yaw_range, w.render_fov, w.max_clips, w.clip_weight, w.weapon_weight);
    sum.Add(w.stability, w.switch_category, int32_t{w.has_switch_category});
    sum.AddLoaded(3);  // the models and the animation
    for (const SightLayer& layer : w.sights) AddSightLayer(sum, layer);
    sum.Add(w.sight_count, w.clip_picture_values, w.round_picture_values);
    sum.AddLoaded(4 + kWeaponStateCount + 2);  // the sounds, the actions and the user points
    sum.Add(w.rounds_per_picture, w.voice_macro, w.launch_point_name);
    sum.Add(w.fire_loop.name, w.trail_off.name, w.head.name, w.locked_tone.name, w.heat_effect);
    sum.AddLoaded(1);  // the heat's sound
    sum.Add(w.heat_rate, w.heat_decay, w.heat_effect_threshold, w.loadout_menu_icon);
    sum.AddLoaded(2);  // the texts
    sum.Add(w.weapon_class, w.loadout_selectable, w.loadout_subclasses);
    sum.AddLoaded(kRangeTableSize);
    sum.Add(w.fire_cycle, w.splash, w.designation_time);
    return sum.Crc();
}

// code/ammo/ammodef.cpp
//
// The table of ammunition. Its file is read in code/ammo/ammo_file.cpp.
#include "code/ammo/ammodef.h"

#include <algorithm>

#include "audio/sound_banks.h"
#include "code/ammo/ammo_file.h"
#include "code/check_value.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "core/error_log.h"
#include "core/memory/mem.h"
#include "core/text/strings.h"

namespace {

std::span<AMMODEF> g_room;  // a block of the heap
size_t g_count = 0;

AMMODEF g_fallback = {.velocity = 0, .max_age = 0};

void Allocate(size_t records) {
    if (records > kMaxAmmoDefs) sys_ErrLog(".\\code\\ammodef Attempted to allocate too many AMMODEFS");
    records = std::min<size_t>(records, kMaxAmmoDefs);
    if (records == 0) return;

    AMMODEF* block = mem_AllocArray<AMMODEF>(records, "Ammo Defs").Release();
    if (!block) return sys_ErrLog(".\\code\\ammodef Could not allocate memory for Ammo Defs");
    g_room = {block, records};
}

bool IsIndex(int index) { return static_cast<size_t>(index) < g_count; }

// Indexes depend on what else a machine has loaded; ids do not.
int32_t TypeIdOf(int32_t item) { return item > 0 && item < ItemDef.Count() ? ItemDef[item].type_id : 0; }

}  // namespace

bool ammo_LoadDefs(const char* file) {
    if (g_room.empty()) Allocate(ammo_CountDefinitions(file));
    const AmmoFileResult result = ammo_ReadFile(file, g_room);
    g_count = result.count;

    for (const AMMODEF& ammo : ammo_Defs()) {
        for (const int32_t item : {ammo.friend_tracer_item, ammo.foe_tracer_item}) {
            if (item != 0) dcb_EnableItemType(item);
        }
    }
    SpecialAmmo.mortar = ammo_FindByName("AMMO_60MM_MORTAR");
    return result.complete;
}

void ammo_FreeAll() {
    mem_Free(g_room.data());
    g_room = {};
    g_count = 0;
}

std::span<AMMODEF> ammo_Defs() { return g_room.first(g_count); }

int ammo_FindByName(std::string_view name) {
    for (int index = 0; IsIndex(index); ++index) {
        if (str_EqualNoCase(g_room[index].name.view(), name)) return index;
    }
    return 0;
}

AMMODEF& ammo_GetDef(int index) {
    if (g_count == 0) return g_fallback;
    return g_room[IsIndex(index) ? index : 0];
}

const AmmoEffect& ammo_EffectOf(const AMMODEF& ammo, ImpactTag tag) {
    if (static_cast<size_t>(tag) >= kImpactTagCount) tag = ImpactTag::kObject;
    const size_t row = static_cast<size_t>(tag);
    return ammo.effects[row].given ? ammo.effects[row] : ammo_GetDef(0).effects[row];
}

const SoundSet* ammo_DirtSound(int index) {
    return IsIndex(index) ? ammo_EffectOf(g_room[index], ImpactTag::kDirt).sound : nullptr;
}

void ammo_PreloadSounds() {
    for (const AMMODEF& ammo : ammo_Defs()) {
        for (const AmmoEffect& effect : ammo.effects) sndtrig_PreloadSet(effect.sound);
    }
}

uint32_t ammo_GetRecordCrc(int index) {
    if (!IsIndex(index)) return 0;
    const AMMODEF& a = g_room[index];

    CheckValue sum;
    sum.Add(a.flags, a.velocity, a.max_age, a.arm_age, TypeIdOf(a.friend_tracer_item), TypeIdOf(a.foe_tracer_item));
    sum.Add(a.error, a.drag, a.bullet_radius, int32_t{a.muzzle_light}, a.muzzle_light_value);
    sum.Add(a.kz_type, a.kz_damage, a.spread_count, a.kz_minradius, a.kz_maxradius, a.kz_half_angle);
    sum.AddLoaded(4);  // the launch's sound and effect, the kill zone's effect and sound
    sum.Add(a.max_pitch_rate, a.max_yaw_rate, a.boresight_angle, a.climb_angle, a.climb_time);
    sum.Add(a.heat_det_range, a.radar_det_range);
    sum.AddLoaded(3);  // the effects table, its count, the flight effect
    sum.Add(a.scorch_id, a.scar_type, a.light_move.radius, a.light_move.color);
    sum.Add(a.light_impact.color, a.light_impact.radius, a.light_impact.ticks);
    sum.AddLoaded(1);  // the passing sound's range
    sum.Add(a.name, a.min_stable_velocity, a.tumble_error, a.weight_in_grains, a.min_damage, a.max_damage);
    sum.Add(a.penetration_impact, a.penetration_kz, a.armor_density, a.secondary_anim, a.kz_physics, a.tracer_rate);
    sum.Add(a.recoil, a.friend_tracer_type, a.foe_tracer_type, a.doppler_divisor, a.unarmed_ammo);
    return sum.Crc();
}

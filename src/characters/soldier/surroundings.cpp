// characters/soldier/surroundings.cpp
//
// What the place does to a player: the mission's zones heal or hurt him, and for the local player they choose, with
// the building he is in, the music, the echo and the next mission.
#include "audio/channels.h"
#include "audio/music.h"
#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "audio/sound_system.h"
#include "characters/computer/enemy_search.h"
#include "characters/soldier/steps.h"
#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "code/objects/hit_points.h"
#include "core/files/file.h"
#include "effects/weather.h"
#include "mission/areas.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kRainAside = math_Metres(2);

// Items that wear off, by one in every step.
constexpr uint8_t kHealingItem = 3, kManaItem = 4, kLastFadingItem = 10;
constexpr int32_t kItemRate = 10;

const ItemDefS* BuildingAround(const DCB& soldier) {
    const InteriorRef room = soldier.interior_refs[0];
    const DCB* building = room ? dcb_Pool(PoolId::kStatics).Slot(collide_BuildingOf(room)) : nullptr;
    return building ? building->def : nullptr;
}

int32_t ZoneValue(const DCB& soldier, ZoneKind kind, int32_t outside) {
    const MissionZone* zone = mission_ZoneAt(soldier.loc.pos, kind);
    return zone ? zone->value : outside;
}

struct Rates {
    int32_t health, mana;
};

Rates UseUpItems(const DCB& soldier) {
    Rates rates = {BmsHeader.heal_rate, BmsHeader.mana_rate};
    for (uint8_t item = kHealingItem; item <= kLastFadingItem; ++item) {
        if (player_GetItemCount(soldier, item) <= 0) continue;
        player_TakeItemCount(soldier, item, 1);
        if (item == kHealingItem) rates.health += kItemRate;
        if (item == kManaItem) rates.mana += kItemRate;
    }
    return rates;
}

void HealOrHurt(PersonDcb& soldier, int16_t rate) {
    const int16_t most = dcb_GetMaxHitPoints(soldier);
    if (rate < 0) {
        player_Suffer(soldier, -rate);
    } else if (NetGame.is_host && soldier.hit_points < most) {
        soldier.hit_points = static_cast<int16_t>(std::min<int32_t>(soldier.hit_points + rate, most));
    }
}

void Recover(PersonDcb& soldier) {
    const Rates rates = UseUpItems(soldier);
    HealOrHurt(soldier, static_cast<int16_t>(ZoneValue(soldier, ZoneKind::kHeal, rates.health)));

    const auto mana = static_cast<int16_t>(ZoneValue(soldier, ZoneKind::kMana, rates.mana));
    if (mana > 0 ? soldier.ammo_class1 < soldier.def->mana : soldier.ammo_class1 > 0) soldier.ammo_class1 += mana;
}

void LeaveForTheNextMission(const PersonDcb& soldier) {
    const MissionZone* zone = mission_ZoneAt(soldier.loc.pos, ZoneKind::kNextMission);
    const std::optional<std::string> file = zone ? mission_ZoneFileName(*zone) : std::nullopt;
    if (!file) return;
    GameRecord.mission_file = *file;
    GameRecord.loose_file = file_ExistsPlain(*file);
    MissionState = MissionCode::kNextMission;
}

void TellMusicOfDanger(PersonDcb& soldier) {
    const DCB* enemy = ai_FindNearestEnemy(EnvDef.fog_distance.current, soldier);
    if (enemy && !enemy->placement_rec) enemy = nullptr;
    music_SetVar(kMusicVarEnemyDistance, enemy ? math_Distance(enemy->loc.pos, soldier.loc.pos) / kFixOne + 1 : 0);
    music_SetVar(kMusicVarTargeted, enemy && enemy->placement_rec->lock_target == &soldier);
}

void TellMusicOfHealth(const PersonDcb& soldier) {
    const int32_t most = std::max<int32_t>(dcb_GetMaxHitPoints(soldier), 1);
    music_SetVar(kMusicVarHealth, std::clamp(soldier.hit_points * 100 / most, 0, 100));
    music_SetVar(kMusicVarResult, static_cast<int32_t>(MissionRun.result));
}

void TellSoundOfThePlace(const PersonDcb& soldier) {
    const ItemDefS* building = BuildingAround(soldier);
    const int32_t music = building ? building->sounds.music : 0;
    const int32_t reverb = building && building->sounds.reverb != 0 ? building->sounds.reverb : BmsHeader.reverb;
    const int32_t location = ZoneValue(soldier, ZoneKind::kLocation, 0);

    music_SetVar(kMusicVarBuilding, music);
    music_SetVar(kMusicVarLocation, location);
    music_SetVar(kMusicVarZone, ZoneValue(soldier, ZoneKind::kMusic, 0));
    music_SetVar(kMusicVarBuildingType, building ? building->type_id : 0);
    snd_SetReverbLevel(ZoneValue(soldier, ZoneKind::kReverb, reverb));
    LocalPlayer.location_id = music != 0 ? music : location;
}

}  // namespace

void player_HearRain(const PersonDcb& soldier) {
    const int32_t strength = std::clamp(EnvDef.weather.current, 0, 0xFFFF);
    if (strength == 0 || !sfx_SoundOn || weather_PrecipType != Precipitation::kRain) return;

    const ItemDefS* roof = BuildingAround(soldier);
    const float share = roof ? std::clamp(roof->light_transfer, 0.0f, 1.0f) * 0.5f + 0.5f : 1;
    const auto volume = static_cast<uint16_t>(std::lround(share * static_cast<float>(strength)));
    const auto play = [&](const SoundSet* sound, uint8_t key, int32_t aside) {
        // East and west of him, wherever he looks, on purpose.
        const FixVec3 at = soldier.loc.pos + FixVec3{aside, 0, soldier.view_offset.z};
        sfx_PlayAttachedEx(soldier, sound,
                           {.position = at, .key = key, .lifetime = 20, .volume = volume, .has_side = true});
    };
    play(sfx_NamedSound("LPNV_RAIN_L"), 1, kRainAside);
    play(sfx_NamedSound("LPNV_RAIN_R"), 2, -kRainAside);
}

void player_Suffer(PersonDcb& soldier, int32_t hit_points) {
    if (!NetGame.is_host) return;
    soldier.hit_points = static_cast<int16_t>(std::max(soldier.hit_points - hit_points, INT16_MIN + 0));
    soldier.killer = &soldier;
    if (soldier.hit_points > 0 || soldier_IsDead(soldier)) return;

    soldier_Perish(soldier, nullptr);
    if (player_IsLocal(soldier)) player_DamageFeedback(&soldier, soldier.loc.pos);
}

void player_FeelSurroundings(PersonDcb& soldier) {
    const bool alive = soldier.hit_points > 0;
    if (alive) Recover(soldier);
    if (!player_IsLocal(soldier)) {
        // The events of a cooperative mission ask what each player has seen.
        if (alive && NetGame.is_host && game_IsCoop(NetGame.game_type))
            ai_FindNearestEnemy(EnvDef.fog_distance.current, soldier);
        return;
    }

    TellMusicOfHealth(soldier);
    if (!alive) return;
    if (NetGame.is_host) LeaveForTheNextMission(soldier);  // with everybody
    TellMusicOfDanger(soldier);
    TellSoundOfThePlace(soldier);
}

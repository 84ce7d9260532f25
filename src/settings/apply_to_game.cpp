// settings/apply_to_game.cpp
//
// From the settings, the profile and the chosen mission to the records that a game runs by.
#include <algorithm>

#include "audio/sound_effects.h"
#include "code/avatars/avatars.h"
#include "core/switches.h"
#include "core/text/text.h"
#include "menus/menu.h"
#include "netgame/net_game.h"
#include "server/settings.h"
#include "session/game_flags.h"
#include "session/game_text.h"
#include "session/player_name.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/profile.h"

namespace {

constexpr int32_t kSinglePlayerAttributes = 14854;
constexpr int32_t kUnlimitedInMenu = 500;
constexpr int32_t kLeastFlagReturnTime = 5;
constexpr int kPlayerTypes = 3;
constexpr int32_t kLeastScopeScale = 128, kMostScopeScale = 511;
constexpr int32_t kGunHidden = 0, kGunFromBehind = 2;  // in PlayerProfile::gun_view

// Before every game, on purpose: what he changes by key in a mission holds for that one.
void ApplyDisplay(const PlayerProfile& profile) {
    GameRecord.hud_color_index = GameCfg.hud_color_index;
    GameRecord.hud_detail = GameCfg.hud_detail;
    GameRecord.crosshairs = GameCfg.crosshairs;
    GameRecord.crosshairs_color = GameCfg.crosshairs_color;
    GameRecord.no_blood = GameCfg.NoBlood;
    GameRecord.no_casings = GameCfg.NoCasings;
    GameRecord.no_smoke = GameCfg.NoSmoke;
    sfx_EffectsVolume = std::clamp(GameCfg.SFXLevel, 0, 255);
    sfx_DialogueVolume = std::clamp(GameCfg.DialogueLevel, 0, 255);

    GameRecord.chase_view = profile.gun_view == kGunFromBehind;
    GameRecord.showgun = GameRecord.chase_view ? GameCfg.showgun : profile.gun_view == kGunHidden ? 2 : 3;
    GameRecord.view_value = profile.near_view ? 4 : 6;
    GameRecord.scope_scale = std::clamp(profile.scope_scale + kLeastScopeScale, kLeastScopeScale, kMostScopeScale);
}

void ApplyPlayer(const PlayerProfile& profile, const MissionInfo& mission) {
    GameRecord.player_name = name_Clean(profile.name);
    GameRecord.auto_medic = !profile.auto_medic_off;
    GameRecord.difficulty = std::clamp(profile.difficulty, -1, 1);
    GameRecord.carried_flags = profile.carried_flags;
    game_AutoReload = profile.auto_reload && !sys_StartSwitches.no_reload;

    const int player_type = mission.player_type >= 1 && mission.player_type <= kPlayerTypes ? mission.player_type : 1;
    for (size_t side = 0; side < GameRecord.sides.size(); ++side) {
        const SideLoadouts& chosen = profile_ActiveLoadouts().sides[side];
        const int char_class = std::clamp<int>(chosen.char_class, kClassMedic, kClassEngineer);
        const ComboObj* combo = combo_Find(chosen.avatar);
        if (!combo) combo = combo_FirstForSide(static_cast<Alignment>(side));
        GameRecord.sides[side] = {static_cast<uint8_t>(NetGame.networked ? char_class : player_type),
                                  combo ? combo_CodeOf(*combo) : chosen.avatar,
                                  profile.voices[side] == 0 && combo ? combo->voice : profile.voices[side]};
    }
}

// In an online game he is the character that he chose on the service's pages.
void ApplyOnlineValues() {
    constexpr size_t kLongestName = 31;
    constexpr size_t kLongestList = 2048;
    GameRecord.online_values.clear();
    if (NetGame.connect_type != ConnectType::kOnline || !Menu.browser) return;
    const std::string name = Menu.browser->GetCookie("CHAR").value_or("").substr(0, kLongestName);
    if (!name.empty()) GameRecord.player_name = name_Clean(name);
    for (const char* pattern : {"VH*", "AFF*", "PUB*"}) {
        size_t length = 0;
        for (NamedValue& value : Menu.browser->CollectCookies(pattern)) {
            length += value.name.size() + value.value.size();
            if (length <= kLongestList) GameRecord.online_values.push_back(std::move(value));
        }
    }
}

void ApplyLoadout(const MissionInfo& mission) {
    const LoadoutText& own = profile_ActiveLoadouts().start;
    const bool mission_says = !NetGame.networked && !mission.loadout.empty();
    GameRecord.loadout = mission_says ? mission.loadout : own.empty() ? profile_DefaultLoadout() : own;

    GameRecord.weapon_availability = mission.weapon_availability;
    GameRecord.class_mask = mission.class_mask;
    if (!NetGame.networked) return;
    for (size_t row = 0; row < GameCfg.avail_wpn.size(); ++row) {
        if (GameCfg.avail_wpn[row] != kWeaponByMission) GameRecord.weapon_availability[row] = GameCfg.avail_wpn[row];
    }
    for (int number = 0; number < kCfgClasses; ++number) {
        if (GameCfg.avail_class[number] == kClassAlways) GameRecord.class_mask |= 1 << number;
        if (GameCfg.avail_class[number] == kClassNever) GameRecord.class_mask &= ~(1 << number);
    }
}

RealismOptions HostsRealism() {
    return {.no_char_abilities = GameCfg.mp_NoCharAbilities,
            .no_weapon_recoil = GameCfg.mp_NoWeaponRecoil,
            .no_crosshair_spread = GameCfg.mp_NoCrossHairSpread,
            .no_scope_drift = GameCfg.mp_NoScopeDrift,
            .dropped_weapons_vanish = GameCfg.mp_DroppedWeaponDisappear,
            .no_drop_weapons = GameCfg.mp_NoDropWeapons,
            .no_respawn_with_primary = GameCfg.mp_NoRespawnWithPrimary,
            .gps_icons = GameCfg.mp_gpsicons,
            .wind = static_cast<WindSetting>(GameCfg.mp_wind)};
}

void ApplyRules(const PlayerProfile& profile) {
    GameSettings& rules = ServerSettings = GameCfg;
    if (rules.max_kills == kUnlimitedInMenu) rules.max_kills = kNoScoreLimit;
    if (rules.max_score == kUnlimitedInMenu) rules.max_score = kNoScoreLimit;
    if (rules.koth_limit < 1) rules.koth_limit = kNoKothLimit;
    if (rules.mp_flagreturntime < kLeastFlagReturnTime) rules.mp_flagreturntime = GameSettings().mp_flagreturntime;
    rules.dirtyupstream = std::clamp(rules.dirtyupstream, 0, 5);
    if (!NetGame.networked) {
        rules.mpmaxplayers = 1;
        rules.mpattrib = kSinglePlayerAttributes;
        rules.timeout = 0;
    }

    NetGame.max_players = rules.mpmaxplayers + NetGame.IsDedicated();
    GameRecord.attributes = FlagSet<GameAttribute>::FromBits(static_cast<uint32_t>(rules.mpattrib));
    GameRecord.realism = NetGame.networked ? HostsRealism() : profile.realism;
    GameRecord.permanent_death = NetGame.IsNetworkHost() && rules.mp_permanent_death;
    GameRecord.spectators_allowed = NetGame.IsNetworkHost() && rules.mpnumspectatorsmax != 0;
    NetGame.allow_sniper_scope_zoom = NetGame.IsNetworkHost() && rules.mp_allowsniperscopezoom;
}

// A campaign's table may title its missions; else a mission has its own title.
void ApplyTitles(const MissionInfo& mission) {
    const std::string_view file = GameRecord.mission_file;
    const auto title_of = [&](std::string_view name) -> std::string_view {
        const char* text = text_Find(GameTexts.mission.get(), "TITLE", name);
        return text ? text : std::string_view(mission.title);
    };
    const std::string_view name = file.substr(0, file.find('.')), full = title_of(name);
    GameRecord.mission_title =
        full.empty() ? text_Format("??%s??", {name}) : full.substr(0, std::min<size_t>(full.rfind('\r'), 63));

    const std::string_view brief = title_of(file.substr(0, file.rfind('.')));
    GameRecord.game_title = (brief.empty() ? file : brief.substr(0, brief.find('\r'))).substr(0, 31);
}

}  // namespace

void cfg_ApplyToGame() {
    const MissionInfo unlisted = {.weapon_availability = cfg_AllOf<kLoadoutWeapons>(kWeaponAlways)};
    const MissionInfo* listed = missionlist_Find(GameRecord.mission_file, GameRecord.loose_file);
    const MissionInfo& mission = listed ? *listed : unlisted;
    const PlayerProfile& profile = profile_Active();

    ApplyDisplay(profile);
    ApplyPlayer(profile, mission);
    ApplyOnlineValues();
    ApplyLoadout(mission);
    ApplyRules(profile);
    ApplyTitles(mission);
}

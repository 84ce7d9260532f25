// settings/cfg_file.cpp
//
// "game.cfg" as one table: each row is a key, its field and, where it has one, its range. Reading, writing and the
// range checks walk the same rows; the defaults are the fields' own (settings/game_cfg.h).
#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

#include "core/files/file_copy.h"
#include "core/files/parse.h"
#include "core/switches.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "glib/device/caps.h"
#include "netgame/net_game.h"
#include "picture/video/video.h"
#include "platform/files.h"
#include "session/game_text.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "settings/weapon_list.h"
#include "tarn/tarn_np_manager.h"
#include "tarn/var_binding.h"

namespace {

constexpr char kFile[] = "game.cfg";
constexpr int kKey = 0, kEquals = 1, kValue = 2;  // tokens of a line
constexpr std::string_view kWeaponKey = "avail_wpn";
constexpr size_t kWeaponNameAt = 6;  // in that key
constexpr size_t kWeaponPrefix = 4;  // "WPN_"
constexpr size_t kPassword = 16;
constexpr size_t kGameName = 31, kServerMessage = 127;

template <int32_t kLow, int32_t kHigh>
int32_t Within(int32_t value) {
    return std::clamp(value, kLow, kHigh);
}

template <int32_t kLow, int32_t kHigh, int32_t kElse>
int32_t WithinOr(int32_t value) {
    return value >= kLow && value <= kHigh ? value : kElse;
}

template <int32_t kLow, int32_t kHigh>
int32_t Around(int32_t value) {
    return value < kLow ? kHigh : value > kHigh ? kLow : value;
}

int32_t PacketSize(int32_t bytes) { return bytes == 0 ? GameSettings().mpmaxpacketsize : Within<100, 16384>(bytes); }

struct Row {
    TarnVarBinding binding;
    int32_t (*mend)(int32_t) = nullptr;  // of an integer
};

// clang-format off
#define KEY(field, ...) {{#field, &GameCfg.field}, __VA_ARGS__}
#define QUALITY(field, ...) {{#field, &GameCfg.quality.field}, __VA_ARGS__}
#define TEXT(field, most) {{#field, TarnText{&GameCfg.field, most}}}
#define PORTS(key, range) \
    {{key "min", &GameCfg.range.min}}, {{key "max", &GameCfg.range.max}}, {{key "delta", &GameCfg.range.delta}}
#define RANDOM_PORTS(key, range) PORTS(key, range), {{key "random", &GameCfg.range.random}}

const Row kGeneral[] = {KEY(version)};

const Row kDevice[] = {KEY(windowed), KEY(hw3d_deviceno), TEXT(hw3d_name, 31), TEXT(hw3d_guid, 35)};

const Row kDisplay[] = {
    KEY(game_res),
    KEY(gamma),
    QUALITY(terrain_polydetail, Within<0, 3>),
    QUALITY(terrain_texdetail, Within<0, 3>),
    QUALITY(object_polydetail, Within<0, 3>),
    QUALITY(object_texdetail, Within<0, 3>),
    QUALITY(display_16x9, Within<0, 1>),
    QUALITY(water_quality, Within<1, 3>),
    QUALITY(shadow_quality, Within<0, 3>),
    QUALITY(particle_density, Within<0, 2>),
    QUALITY(antialias_mode, Within<0, 16>),
    QUALITY(texfilter_level, Within<0, 3>),
    QUALITY(fbeffects_level, Within<0, 3>),
    QUALITY(shader_usage_level, Within<0, 2>),
    QUALITY(texcompression_level, Within<0, 2>),
    KEY(lock_framerate), KEY(force_vsync), KEY(reduce_mouselag), KEY(enable_keyboardtips), KEY(enable_gameplaytips),
};

const Row kAudio[] = {
    KEY(windows_volume), KEY(music_volume), KEY(SFXLevel), KEY(DialogueLevel), KEY(rotor_volume),
    KEY(audio_channels), KEY(audio_rate), KEY(enable_slotmachine), KEY(NoBlood), KEY(NoCasings), KEY(NoSmoke),
};

const Row kControls[] = {
    KEY(crosshairs), KEY(crosshairs_color), KEY(hitfeedback), KEY(showgun),
    KEY(hud_color_index), KEY(hud_detail, WithinOr<0, 3, 0>),
};

const Row kNetwork[] = {
    TEXT(mpipaddressstring, 31),
    RANDOM_PORTS("mpgateserverlocalport", gate_ports),
    RANDOM_PORTS("mpvestrahubport", online_ports),
    PORTS("mpvestrahublanenumsessionport", online_search_ports),
    PORTS("mplanserverport", lan_server_ports),
    RANDOM_PORTS("mplanclientport", lan_client_ports),
    PORTS("mplanservertojoinport", lan_search_ports),
    KEY(mpmaxplayers, Within<1, kMostPlayers>),
    KEY(mpuselineupqueue), KEY(mplineupqueuesize),
    TEXT(mphostgamepassword, kPassword), TEXT(mphostsidepassworda, kPassword), TEXT(mphostsidepasswordb, kPassword),
    KEY(mpnumspectatorsmax), TEXT(mphostspectatorpassword, 63), TEXT(mpaccesscodelist, 127),
    KEY(mphostpuntplayerswithsamepcids), KEY(mptodcontinuity),
    KEY(mpmaxpacketsize, PacketSize),
    KEY(mpextractextendedmetricinformation), KEY(mpvestrahubhostlanonly), KEY(mpreset),
};

const Row kMultiplayer[] = {
    KEY(mp_eula_accepted), KEY(mpattrib), TEXT(join_password, kPassword), TEXT(side_password, kPassword),
    TEXT(game_name, kGameName), TEXT(internet_address, 34), KEY(networkconnecttype), KEY(mp_difficulty),
    KEY(mp_gametype), KEY(dedicated), KEY(max_team_lives), KEY(max_kills), KEY(max_score), KEY(side_req),
    KEY(startdelay, Within<0, 300>),
    KEY(destroybuild), KEY(autobalanceonmissionrecycleenabled), KEY(autobalanceonmissionrecyclenumplayerdiffmin),
    KEY(autobalanceonmissionrecyclenumplayerdiffmax), KEY(oneshotonekill), KEY(fatbullets),
    KEY(vhisptype, Around<0, 18>),
    KEY(lanmode, WithinOr<1, 4, 2>),
    KEY(allowcustomskins), TEXT(servermsg, kServerMessage), KEY(minping), KEY(dominpingcheck), KEY(maxping),
    KEY(domaxpingcheck), KEY(dirtyupstream), KEY(dirtyupstreampost), KEY(deathmes), KEY(numallowablefriendlykills),
    KEY(replay), KEY(time_limit), KEY(koth_limit), KEY(koth_delta), KEY(timeout), KEY(mp_numteams), KEY(contest),
    KEY(mp_flagreturntime), KEY(ping), KEY(sendplayerlist), KEY(rememberlogin), KEY(teamchange_time),
    KEY(mp_lfp_takeoverspeed), KEY(spawnregulator_psp), KEY(spawnregulator_lfp), KEY(unlimited_vehicles),
    KEY(choosespawnonbegin), KEY(nodefaultspawnpoints), KEY(mp_allowsniperscopezoom), KEY(mp_permanent_death),
    KEY(mp_3rdperson_driver), KEY(mpvoting), KEY(mpvoting_min_players), KEY(mpvoting_percent), KEY(mpvoting_period),
    KEY(mpchangeteam), KEY(mpchangeteam_interval), KEY(mpchangeteam_penalty), KEY(mp_verbose),
    KEY(mp_NoCharAbilities), KEY(mp_NoCrossHairSpread), KEY(mp_NoScopeDrift), KEY(mp_NoWeaponRecoil),
    KEY(mp_gpsicons), KEY(mp_wind), KEY(mp_DroppedWeaponDisappear), KEY(mp_NoDropWeapons),
    KEY(mp_NoRespawnWithPrimary), KEY(enable_ai), KEY(remote_admin_port), KEY(xhair_appearance), KEY(xhair_color),
    KEY(xhair_spread), KEY(balance_join), KEY(balance_join_percent), KEY(armory_reuse_time), KEY(farp_reuse_time),
};

const Row kClasses[] = {
    {{"avail_class_rifleman", &GameCfg.avail_class[kClassRifleman]}},
    {{"avail_class_sniper", &GameCfg.avail_class[kClassSniper]}},
    {{"avail_class_medic", &GameCfg.avail_class[kClassMedic]}},
    {{"avail_class_gunner", &GameCfg.avail_class[kClassGunner]}},
    {{"avail_class_engineer", &GameCfg.avail_class[kClassEngineer]}},
};

const Row kMap[] = {KEY(map_infrared), KEY(map_iff), KEY(map_AWAC)};

const Row kSystem[] = {
    KEY(player_index, WithinOr<0, kProfileCount - 1, 0>),
    KEY(preempt_pff), TEXT(country, 7), TEXT(msg, 23), KEY(play_exit_credits), KEY(no_anim), KEY(AltLock),
    KEY(AltLockType),
};
// clang-format on

#undef KEY
#undef QUALITY
#undef TEXT
#undef PORTS
#undef RANDOM_PORTS

std::string Line(std::string_view key, size_t width, std::string_view value) {
    std::string line(key);
    line.resize(std::max(width, key.size()), ' ');
    return line.append(" = ").append(value) + '\n';
}

std::string ModeKey(int mode) {
    return text_Format("hw3d_res%dx%d", {vid_ModeSize(mode).width, vid_ModeSize(mode).height});
}

bool IsTested(int mode) { return mode >= 1 && mode <= kVideoModeCount && GameCfg.tested_modes & vid_ModeBit(mode); }

std::string ModeLines() {
    std::string lines;
    for (int mode = 1; mode <= kVideoModeCount; ++mode) lines += Line(ModeKey(mode), 20, IsTested(mode) ? "1" : "0");
    return lines;
}

// Of weapons that cannot be chosen in the active expansion. The player's choice outlives a game on another one.
struct OtherWeapon {
    std::string name;
    int32_t available;
};
std::vector<OtherWeapon> g_other_weapons;

void KeepOther(std::string_view name, int32_t available) {
    const auto known = std::ranges::find_if(
        g_other_weapons, [&](const OtherWeapon& other) { return str_EqualNoCase(other.name, name); });
    if (known != g_other_weapons.end()) {
        known->available = available;
    } else {
        g_other_weapons.push_back({std::string(name), available});
    }
}

bool IsKept(const LoadoutWeapon& weapon) { return weapon.selectable && weapon.name.size() > kWeaponPrefix; }

void Allow(std::string_view name, int32_t available) {
    const auto row = wpndef_FindByName(name);
    if (row) GameCfg.avail_wpn[*row] = available;
    if (!row || !IsKept(wpndef_Rows()[*row])) KeepOther(name, available);
}

std::string WeaponLines() {
    std::string lines;
    const auto add = [&](std::string_view name, int32_t value) {
        lines += "avail_wpn_" + Line(name.substr(kWeaponPrefix), 16, std::to_string(value));
    };
    for (size_t row = 0; const LoadoutWeapon& weapon : wpndef_Rows()) {
        const int32_t value = GameCfg.avail_wpn[row++];
        if (IsKept(weapon)) add(weapon.name, value);
    }
    for (const OtherWeapon& other : g_other_weapons) add(other.name, other.available);
    return lines;
}

struct Section {
    const char* heading;  // null: it goes on from the one before
    size_t key_width;
    std::span<const Row> rows;
    std::string (*more_lines)() = nullptr;
    bool quotes_numbers = false;
};

const Section kSections[] = {
    {"GENERAL", 17, kGeneral},
    {"DISPLAY", 20, kDevice, ModeLines},
    {nullptr, 20, kDisplay},
    {"AUDIO", 20, kAudio},
    {"CONTROLS", 20, kControls},
    {"MULTIPLAYER", 0, kNetwork, nullptr, true},
    {nullptr, 23, kMultiplayer},
    {"MULTIPLAYER CLASS AVAILABILITY (0=NEVER, 1=ALWAYS, 2=MISSION DEFAULT)", 23, kClasses},
    {"MULTIPLAYER WEAPON AVAILABILITY (0=NEVER, 1=ALWAYS, 2=ARMORY ONLY, 3=MISSION DEFAULT)", 0, {}, WeaponLines},
    {"MAP", 20, kMap},
    {"SYSTEM", 20, kSystem},
};

std::string Quoted(const std::string& text) { return '"' + cfg_Storable(text) + '"'; }

std::string ValueText(const Section& section, const TarnVarBinding& binding) {
    if (binding.name == "gamma") return text_Format("%.1f", {GameCfg.gamma});
    return binding.IsText() || section.quotes_numbers ? Quoted(binding.ToText()) : binding.ToText();
}

struct Mistake {
    int word;  // of the line. A text is not named: it may be a password
    std::string problem;
};
using MistakeIfAny = std::optional<Mistake>;

// "yes" and "thirty" are read as 0, which often means the opposite.
MistakeIfAny CheckNumber(std::string_view value) {
    if (std::ranges::any_of(value, str_IsDigit)) return {};
    return Mistake{kValue, "read as 0, for it is no number"};
}

MistakeIfAny CheckValue(const Row& row, std::string_view value) {
    if (const auto* text = std::get_if<TarnText>(&row.binding.variable)) {
        if (value.size() <= text->most) return {};
        return Mistake{kKey, text_Format("only the first %d characters of its value count", {text->most})};
    }
    const int32_t number = parse_Int(value), taken = row.mend ? row.mend(number) : number;
    if (taken == number) return CheckNumber(value);
    return Mistake{kValue, text_Format("taken as %d, for it is out of range", {taken})};
}

MistakeIfAny ReadLine(const ParseTokens& line) {
    const Mistake sets_nothing = {kKey, "it sets nothing: no such key, or no blank beside the \"=\""};
    const std::string_view key = line.Word(kKey), value = line.Word(kValue);
    if (!line.Is(kEquals, "=")) return sets_nothing;
    if (line.Is(kKey, "game_name") && value.empty()) return {};
    for (const Section& section : kSections) {
        for (const Row& row : section.rows) {
            if (!line.Is(kKey, row.binding.name)) continue;
            row.binding.SetFromText(value);
            return CheckValue(row, value);
        }
    }
    for (int mode = 1; mode <= kVideoModeCount; ++mode) {
        if (!line.Is(kKey, ModeKey(mode))) continue;
        if (line.Int(kValue) == 1) GameCfg.tested_modes |= vid_ModeBit(mode);
        return CheckNumber(value);
    }
    if (!str_PrefixNoCase(key, kWeaponKey)) return sets_nothing;
    const std::string_view name = key.substr(std::min(kWeaponNameAt, key.size()));
    if (name.size() > kWeaponPrefix) Allow(name, line.Int(kValue));
    return CheckNumber(value);
}

void TakeMenuText(std::string& field, std::string_view item, size_t most) {
    if (const char* text = text_Find(GameTexts.menu.get(), "Menu", item))
        field = std::string_view(text).substr(0, most);
}

}  // namespace

void cfg_Defaults() {
    GameCfg = {.highest_tested_mode = GameCfg.highest_tested_mode,
               .quality_limits = GameCfg.quality_limits,
               .player_index = GameCfg.player_index,
               .force_feedback = GameCfg.force_feedback};
    g_other_weapons.clear();
    TakeMenuText(GameCfg.game_name, "UNTITLED", kGameName);
    TakeMenuText(GameCfg.servermsg, "USERMESSAGE", kServerMessage);
}

void cfg_Load(CfgMistakes mistakes) {
    const bool reports = mistakes == CfgMistakes::kReported;
    cfg_Defaults();
    const int32_t player_index = GameCfg.player_index;
    GameCfg.version = -1;
    ParseASCIIStdFile(kFile, [&](const ParseTokens* line, int) {
        if (!line) return 0;
        const MistakeIfAny mistake = ReadLine(*line);
        if (!reports) return 0;
        if (mistake)
            line->Report(mistake->word, mistake->problem);
        else if (line->Has(kValue + 1))
            line->Report(kValue + 1, "passed over: a value has no blank or comma, unless it stands in double quotes");
        return 0;
    });
    if (GameCfg.mpreset) std::exit(0);
    if (GameCfg.version != kCfgVersion) {
        if (reports) sys_SetFileAside(kFile, text_Format("it lacks the line \"version = %d\"", {kCfgVersion}));
        GameCfg.player_index = player_index;
        cfg_Defaults();
    }
    if (sys_StartSwitches.lan_only) GameCfg.mpvestrahubhostlanonly = true;
    cfg_Clamp();
    cfg_ValidateResolution();
    cfg_CheckForeignFile();
    if (NetGame.manager) NetGame.manager->SetPacketSize(GameCfg.mpmaxpacketsize);
}

void cfg_LoadWeaponList() {
    for (size_t row = 0; const LoadoutWeapon& weapon : wpndef_Rows()) {
        const int32_t value = GameCfg.avail_wpn[row++];
        if (IsKept(weapon)) KeepOther(weapon.name, value);
    }
    wpndef_Load();
    GameCfg.avail_wpn = GameSettings().avail_wpn;
    for (const OtherWeapon& other : std::exchange(g_other_weapons, {})) Allow(other.name, other.available);
}

std::string cfg_Storable(std::string text) {
    std::ranges::replace(text, '"', '\'');
    std::ranges::replace_if(
        text, [](char c) { return static_cast<uint8_t>(c) < ' '; }, ' ');
    return text;
}

bool cfg_Write() {
    std::string text = text_Format("// %s\n//\n", {kFile});
    for (const Section& section : kSections) {
        if (section.heading) text += text_Format("\n// %s\n", {section.heading});
        for (const Row& row : section.rows)
            text += Line(row.binding.name, section.key_width, ValueText(section, row.binding));
        if (section.more_lines) text += section.more_lines();
    }
    cfg_Unwritten = !sys_MayReplace(kFile) || !pl_WriteTextFile(kFile, text + '\n', PlReaders::kOwnerOnly);
    return !cfg_Unwritten;
}

void cfg_Clamp() {
    for (const Section& section : kSections) {
        for (const Row& row : section.rows) {
            if (!row.mend) continue;
            int32_t& value = *std::get<int32_t*>(row.binding.variable);
            value = row.mend(value);
        }
    }
    GameCfg.gamma = GameCfg.gamma >= 0.5f ? std::min(GameCfg.gamma, 2.0f) : 0.5f;
}

void cfg_ValidateResolution() {
    if (!IsTested(GameCfg.game_res)) GameCfg.game_res = IsTested(kMode800x600) ? kMode800x600 : kMode640x480;
}

void cfg_CheckForeignFile() { GameCfg.foreign_file = pl_FileInfo("fgn2.bin").has_value(); }

// settings/game_cfg.h
//
// The player's settings, kept in "game.cfg". Fields are named after their keys and start at their defaults; of the
// numbers that are switches, 0 is off. The menus change them directly, and cfg_ApplyToGame hands them to a game.
//
// Which record to read: GameCfg before a game, as the player may change it at any time. In a game, what was set when it
// began: GameRecord (session/game_record.h) for what every machine knows of it, and ServerSettings (server/settings.h)
// for the rules that only its host asks.
//
// The file is read before the heaps exist, so nothing here may come from them.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "picture/video/quality.h"
#include "session/game_record.h"

// Ports are tried from `min` to `max` in steps of `delta`.
struct PortRange {
    int32_t min, max;
    int32_t delta = 1;
    bool random = false;  // begin anywhere among them
};

inline constexpr int kCfgClasses = 10;  // by class number
inline constexpr int32_t kClassNever = 0;
inline constexpr int32_t kClassAlways = 1;
inline constexpr int32_t kClassByMission = 2;

inline constexpr int32_t kCfgVersion = 26;
inline constexpr int32_t kMostPlayers = 64;

template <size_t N>
constexpr std::array<int32_t, N> cfg_AllOf(int32_t value) {
    std::array<int32_t, N> values;
    values.fill(value);
    return values;
}

struct GameSettings {
    int32_t version = kCfgVersion;

    // Display.
    int32_t windowed = 0;
    int32_t hw3d_deviceno = 0;
    std::string hw3d_name;  // 31 characters at most
    std::string hw3d_guid;
    uint32_t tested_modes = 0;  // bit 0 is display mode 1 (640 x 480)
    int32_t highest_tested_mode = 0;
    int32_t game_res = 2;  // a display mode, from 1
    float gamma = 1.0f;
    QualitySettings quality;
    QualitySettings quality_limits;  // the highest levels that the card can take
    int32_t lock_framerate = 1;
    int32_t force_vsync = 0;
    int32_t reduce_mouselag = 1;
    int32_t enable_keyboardtips = 1;
    int32_t enable_gameplaytips = 1;

    // Audio; volumes are 0 to 255.
    int32_t windows_volume = 255;
    int32_t music_volume = 192;
    int32_t SFXLevel = 192;
    int32_t DialogueLevel = 192;
    int32_t rotor_volume = 192;
    int32_t audio_channels = 2;
    int32_t audio_rate = 44100;
    int32_t enable_slotmachine = 0;
    int32_t NoBlood = 0;
    int32_t NoCasings = 0;
    int32_t NoSmoke = 0;

    // The head-up display and the map.
    int32_t crosshairs = 1;
    int32_t crosshairs_color = 2;
    int32_t hitfeedback = 1;
    int32_t showgun = 3;
    int32_t hud_color_index = 2;
    int32_t hud_detail = 0;
    int32_t xhair_appearance = 0;
    int32_t xhair_color = 0xFFFFFF;
    int32_t xhair_spread = 1;
    int32_t map_infrared = 1;
    int32_t map_iff = 1;
    int32_t map_AWAC = 1;

    // The network.
    std::string mpipaddressstring = "0.0.0.0";
    PortRange gate_ports = {49152, 65536};           // "mpgateserverlocalport..."
    PortRange online_ports = {32768, 65535};         // "mpvestrahubport..."
    PortRange online_search_ports = {32768, 65535};  // "mpvestrahublanenumsessionport..."
    PortRange lan_server_ports = {32768, 32787};     // "mplanserverport..."
    PortRange lan_client_ports = {32768, 65535};     // "mplanclientport..."
    PortRange lan_search_ports = {32768, 32787};     // "mplanservertojoinport..."
    int32_t mpmaxpacketsize = 1300;
    bool mpextractextendedmetricinformation = true;
    bool mpvestrahubhostlanonly = false;
    bool mpreset = false;
    int32_t networkconnecttype = 1;
    std::string internet_address = "0.0.0.0";
    int32_t vhisptype = 5;
    int32_t lanmode = 1;
    int32_t dirtyupstream = 1;
    int32_t dirtyupstreampost = 1;
    int32_t remote_admin_port = 0;  // 0: no remote administration

    // Joining a game.
    int32_t mp_eula_accepted = -1;
    int32_t rememberlogin = 1;
    std::string join_password;
    std::string side_password;
    int32_t side_req = -1;

    // Hosting one: who gets in ...
    std::string game_name = "!Untitled";
    std::string servermsg = "!Put your message here";
    int32_t dedicated = 0;
    int32_t mpmaxplayers = kMostPlayers;
    bool mpuselineupqueue = true;
    int32_t mplineupqueuesize = 100;
    std::string mphostgamepassword;
    std::string mphostsidepassworda;
    std::string mphostsidepasswordb;
    int32_t mpnumspectatorsmax = 0;  // -1: any number
    std::string mphostspectatorpassword;
    std::string mpaccesscodelist;
    bool mphostpuntplayerswithsamepcids = true;
    int32_t allowcustomskins = 0;
    int32_t minping = 0;
    int32_t dominpingcheck = 0;
    int32_t maxping = 1500;
    int32_t domaxpingcheck = 0;
    int32_t ping = 1;
    int32_t sendplayerlist = 1;
    int32_t contest = 0;

    // ... its limits ...
    int32_t mp_gametype = 0;
    int32_t mp_difficulty = 0;
    int32_t mp_numteams = 2;
    int32_t max_team_lives = 100;
    int32_t max_kills = 50;  // 500 is no limit, here and for the next
    int32_t max_score = 5;
    int32_t time_limit = 30;  // minutes, like the next
    int32_t koth_limit = 10;
    int32_t koth_delta = 5;
    int32_t startdelay = 0;  // seconds, like every time below
    int32_t replay = 1;
    bool mptodcontinuity = true;

    // ... its teams ...
    int32_t autobalanceonmissionrecycleenabled = 0;
    int32_t autobalanceonmissionrecyclenumplayerdiffmin = 1;
    int32_t autobalanceonmissionrecyclenumplayerdiffmax = 1;
    int32_t balance_join = 1;
    float balance_join_percent = 0.5f;
    int32_t mpchangeteam = 0;
    int32_t mpchangeteam_interval = 300;
    int32_t mpchangeteam_penalty = 60;
    int32_t numallowablefriendlykills = 3;
    int32_t mpvoting = 0;
    int32_t mpvoting_min_players = 6;
    float mpvoting_percent = 0.66f;
    int32_t mpvoting_period = 180;

    // ... and its rules.
    int32_t mpattrib = 14850;  // GameAttribute
    int32_t destroybuild = 0;
    int32_t oneshotonekill = 0;
    int32_t fatbullets = 0;
    int32_t deathmes = 1;
    int32_t mp_verbose = 1;
    int32_t timeout = 5;  // before a respawn
    int32_t mp_flagreturntime = 210;
    int32_t mp_flagresettime = 420;  // no game asks for it
    int32_t teamchange_time = 15;    // to take a point over
    int32_t mp_lfp_takeoverspeed = 1;
    int32_t spawnregulator_psp = 0;
    int32_t spawnregulator_lfp = 10;
    int32_t unlimited_vehicles = 1;
    int32_t choosespawnonbegin = 0;
    int32_t nodefaultspawnpoints = 0;
    bool mp_allowsniperscopezoom = false;  // else a sniper's scope stays at its highest magnification
    int32_t mp_permanent_death = 0;
    int32_t mp_3rdperson_driver = 1;
    int32_t mp_NoCharAbilities = 0;
    int32_t mp_NoCrossHairSpread = 0;
    int32_t mp_NoScopeDrift = 0;
    int32_t mp_NoWeaponRecoil = 0;
    int32_t mp_gpsicons = 0;
    int32_t mp_wind = 0;  // a WindSetting
    int32_t mp_DroppedWeaponDisappear = 0;
    int32_t mp_NoDropWeapons = 0;
    int32_t mp_NoRespawnWithPrimary = 0;
    int32_t enable_ai = 1;
    int32_t armory_reuse_time = 30;
    int32_t farp_reuse_time = 90;
    std::array<int32_t, kCfgClasses> avail_class = cfg_AllOf<kCfgClasses>(kClassAlways);
    WeaponAvailability avail_wpn = cfg_AllOf<kLoadoutWeapons>(kWeaponByMission);

    // The program.
    int32_t player_index = 0;  // the active profile
    int32_t preempt_pff = 0;
    std::string country;
    std::string msg;
    int32_t play_exit_credits = -1;
    int32_t no_anim = 0;
    int32_t AltLock = 1;
    int32_t AltLockType = 1;

    // Not in the file.
    bool force_feedback = true;  // the machine can give it
    bool foreign_file = false;   // "fgn2.bin" exists
};

inline GameSettings GameCfg;

// Keeps `player_index`, and what was found out about the machine.
void cfg_Defaults();

// The defaults, then the file, then the range checks. A file of another version is ignored as a whole; one that says
// "mpreset" ends the program. It is read several times, and one report of its mistakes is enough.
enum class CfgMistakes { kPassedOver, kReported };
void cfg_Load(CfgMistakes mistakes = CfgMistakes::kPassedOver);

// False when the file cannot be written; the old one is then as it was. Only its owner can read it: it holds passwords.
bool cfg_Write();

// A text as the file can hold it: a quotation mark or a line's end would end it early. Who types a password means what
// the file made of it.
std::string cfg_Storable(std::string text);

// The last cfg_Write failed: the settings in memory are newer than the file's.
inline bool cfg_Unwritten = false;

inline constexpr char kNothingKept[] =
    "The game cannot write to its folder, or the disk is full. Your settings, and what you have achieved, are not "
    "kept.";

// Holds every setting within its range.
void cfg_Clamp();

// Replaces a display mode that the video test has not passed by one that is safe.
void cfg_ValidateResolution();

void cfg_CheckForeignFile();

// Before every game: fills GameRecord and ServerSettings from these settings, the active profile and the mission
// that GameRecord names, as NetGame's role asks.
void cfg_ApplyToGame();

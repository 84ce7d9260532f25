// session/input/default_keys.cpp
//
// The key actions as a new player finds them.
#include <span>
#include <string_view>

#include "core/byte_reader.h"
#include "core/files/crc32.h"
#include "session/input/joystick.h"
#include "session/input/key_actions.h"
#include "session/input/keyboard.h"

namespace {

using enum ActFlag;

constexpr ActFlag operator|(ActFlag a, ActFlag b) {
    return static_cast<ActFlag>(static_cast<uint32_t>(a) | static_cast<uint32_t>(b));
}

// Stored bindings carry these four, though nothing reads them.
constexpr ActFlag kAxisMark{1u << 5}, kPlayerMark{1u << 11}, kFreeLookMark{1u << 29}, kScopeMark{1u << 30};

constexpr ActFlag kPlain{};
constexpr ActFlag kBodily = kNeedsLiving | kBlockStateA | kBlockStateB | kBindable;
constexpr ActFlag kPressed = kBodily | kPlayerMark;
constexpr ActFlag kMoving = kPressed | kHeld;
constexpr ActFlag kChoice = kNeedsLiving | kBlockStateB | kBindable | kPlayerMark;
constexpr ActFlag kAnyTime = kLockable | kBindable | kPlayerMark;

constexpr FlagSet<ActMode> kPlay = ActMode::kPlaying, kWatch = ActMode::kSpectating;
constexpr FlagSet<ActMode> kBoth = {ActMode::kPlaying, ActMode::kSpectating};

constexpr uint8_t kHatUp = kFirstHatButton, kHatDown = kHatUp + 1, kHatLeft = kHatUp + 2, kHatRight = kHatUp + 3;

constexpr int16_t F(int number) { return static_cast<int16_t>(kKeyF1 + number - 1); }

struct Binding {
    int16_t key1, key2, mouse;
    uint8_t joy_button;
    int16_t key1_mod, mouse_mod;
};

constexpr Binding Ctrl(int16_t key) { return {.key1 = key, .key1_mod = kKeyCtrl}; }

struct Row {
    int32_t id;
    const char* name;  // of a cheat, the phrase that raises it
    const char* label;
    ActFlag flags;
    FlagSet<ActMode> modes;
    int32_t help_order;
    Binding binding;
};

// clang-format off
constexpr Row kMovement[] = {
    {kActionForward,     "move_forward",   "!Forward",         kMoving | kJoyY, kBoth, 1001, {'W', kKeyUp}},
    {kActionBack,        "move_back",      "!Back",            kMoving,         kBoth, 1003, {'S', kKeyDown}},
    {kActionStrafeLeft,  "strafe_left",    "!StrafeLeft",      kMoving | kJoyX, kBoth, 1005, {'A', kKeyLeft}},
    {kActionStrafeRight, "strafe_right",   "!StrafeRight",     kMoving,         kBoth, 1007, {'D', kKeyRight}},
    {kActionLeanLeft,    "LeanRoll_left",  "!Lean/Roll Left",  kMoving | kJoyZ, kPlay, 1009, {'Q', kKeyHome}},
    {kActionLeanRight,   "LeanRoll_right", "!Lean/Roll Right", kMoving,         kPlay, 1011, {'E', kKeyPageUp}},
    {kActionJump,        "move_jump",      "!Jump",            kMoving,         kPlay, 1013, {kKeySpace, kKeyInsert}},
    {kActionProne,       "Prone",          "!Prone",           kPressed,        kPlay, 1015, {'Z', kKeyPageDown, kBindMiddleButton}},
    {kActionCrouch,      "Crouch",         "!Crouch",          kPressed,        kPlay, 1017, {'X', kKeyEnd}},
    {kActionStand,       "Stand",          "!Stand",           kPressed,        kPlay, 1019, {'C', kKeyDelete}},
    {kActionLookDown,    "look_down",      "!LookDown",        kMoving,         kBoth, 1021, {.key1 = kKeyPeriod, .joy_button = kHatDown}},
    {kActionLookUp,      "look_up",        "!LookUp",          kMoving,         kBoth, 1022, {.key1 = 'P', .joy_button = kHatUp}},
    {kActionTurnLeft,    "turn_left",      "!TurnLeft",        kMoving | kJoyR, kBoth, 1023, {.key1 = 'L', .joy_button = kHatLeft}},
    {kActionTurnRight,   "turn_right",     "!TurnRight",       kMoving,         kBoth, 1024, {.key1 = kKeySemicolon, .joy_button = kHatRight}},
    {kActionAutoRun,     "Last_move",      "!Last_move",       kBodily | kHeld, kBoth, 1025, {kKeyScrollLock}},
    {kActionLookPitch,   "lookpitch",      "!Look Pitch",         kBodily | kHeld | kAxisMark | kMouseY, kBoth},
    {kActionTurnBy,      "turn_left_abs",  "!Absolute Turn Left", kBodily | kHeld | kAxisMark | kMouseX, kBoth},
    {kActionFirstSeat + 0, "seat1",  "!Seat1",  kPressed, kPlay, 2031, Ctrl('1')},
    {kActionFirstSeat + 1, "seat2",  "!Seat2",  kPressed, kPlay, 2032, Ctrl('2')},
    {kActionFirstSeat + 2, "seat3",  "!Seat3",  kPressed, kPlay, 2033, Ctrl('3')},
    {kActionFirstSeat + 3, "seat4",  "!Seat4",  kPressed, kPlay, 2034, Ctrl('4')},
    {kActionFirstSeat + 4, "seat5",  "!Seat5",  kPressed, kPlay, 2035, Ctrl('5')},
    {kActionFirstSeat + 5, "seat6",  "!Seat6",  kPressed, kPlay, 2036, Ctrl('6')},
    {kActionFirstSeat + 6, "seat7",  "!Seat7",  kPressed, kPlay, 2037, Ctrl('7')},
    {kActionFirstSeat + 7, "seat8",  "!Seat8",  kPressed, kPlay, 2038, Ctrl('8')},
    {kActionFirstSeat + 8, "seat9",  "!Seat9",  kPressed, kPlay, 2039, Ctrl('9')},
    {kActionFirstSeat + 9, "seat10", "!Seat10", kPressed, kPlay, 2040, Ctrl('0')},
};

constexpr Row kWeapons[] = {
    {kActionFirstCategory + 1, "Knife",        "!Knife",        kChoice, kPlay, 2001, {'1'}},
    {kActionFirstCategory + 2, "Secondary",    "!Sidearm",      kChoice, kPlay, 2002, {'2'}},
    {kActionFirstCategory + 3, "Primary",      "!Primary",      kChoice, kPlay, 2003, {'3'}},
    {kActionFirstCategory + 4, "Flashbang",    "!Flashbang",    kChoice, kPlay, 2004, {'4'}},
    {kActionFirstCategory + 5, "FragGrenade",  "!FragGrenade",  kChoice, kPlay, 2005, {'5'}},
    {kActionFirstCategory + 6, "SmokeGrenade", "!SmokeGrenade", kChoice, kPlay, 2006, {'6'}},
    {kActionFirstCategory + 7, "Accessory",    "!Accessory",    kChoice, kPlay, 2007, {'7'}},
    {kActionFirstCategory + 8, "Detonator",    "!Detonator",    kChoice, kPlay, 2008, {'8'}},
    {kActionFirstCategory + 9, "medpack",      "!Medpack",      kChoice, kPlay, 2009, {'9'}},
    {kActionFireWeapon,          "attack_1",     "!Fire Weapon",       kPressed | kMouseRelease | kKeyRelease, kPlay, 2013, {.mouse = kBindLeftButton, .joy_button = 1}},
    {kActionReload,              "magazine",     "!Reload",            kChoice,               kPlay, 2014, {'R'}},
    {kActionScope,               "scope",        "!Toggle Scope",      kPressed | kScopeMark, kPlay, 2015, {.key1 = kKeySlash, .mouse = kBindRightButton}},
    {kActionPreviousWeapon,      "cycleweaponP", "!Cycle Weapon Prev", kPressed,              kPlay, 2017, {.key1 = kKeyLeftBracket, .mouse = kBindWheelForward}},
    {kActionNextWeapon,          "cycleweaponN", "!Cycle Weapon Next", kPressed,              kPlay, 2018, {.key1 = kKeyRightBracket, .mouse = kBindWheelBack}},
    {kActionUse,                 "useitem",      "!UseItem",           kMoving,               kPlay, 2019, {'G', kKeyPad0}},
    {kActionBinoculars,          "binoculars",   "!Binoculars",        kPressed,              kPlay, 2020, {'B'}},
    {kActionNightVision,         "NVG",          "!Night Vision",      kPressed,              kBoth, 2021, {'N'}},
    {kActionNightVisionGainUp,   "nvggainup",    "!Increase NVG Gain", kPressed,              kBoth, 2022, Ctrl(kKeyEquals)},
    {kActionNightVisionGainDown, "nvggaindown",  "!Decrease NVG Gain", kPressed,              kBoth, 2023, Ctrl(kKeyMinus)},
    {kActionDotSize,             "dotsize",      "!Sights Dot Size",   kPressed,              kPlay, 2024, {'K'}},
    {kActionSpecialWeapon,       "ToSpecial",    "!ToSpecial",         kChoice | kKeyRelease, kPlay, 2025, {'F'}},
    {kActionScopeZeroUp,   "ScopeZeroInc", "!Increment Scope Zero", kBodily, kPlay, 0, {.key1 = kKeyApostrophe, .mouse = kBindWheelForward, .key1_mod = kKeyCtrl, .mouse_mod = kKeyCtrl}},
    {kActionScopeZeroDown, "ScopeZeroDec", "!Decrement Scope Zero", kBodily, kPlay, 0, {.key1 = kKeyApostrophe, .mouse = kBindWheelBack, .mouse_mod = kKeyCtrl}},
};

constexpr Row kCamera[] = {
    {kActionViewFirstPerson, "view1st",     "!First Person View", kPressed,                kPlay, 3001, {F(2)}},
    {kActionViewCockpit,     "viewcockpit", "!Cockpit View",      kPressed,                kPlay, 3002, {F(3)}},
    {kActionViewChase,       "viewchase",   "!Chase View",        kPressed,                kPlay, 3003, {F(4)}},
    {kActionFreeLook,        "FreeLook",    "!FreeLook",          kMoving | kFreeLookMark, kPlay, 0,    {.mouse = kBindRightButton}},
};

constexpr Row kMap[] = {
    {kActionMap,          "map_toggle",     "!Map",            kAnyTime, kBoth, 4001, {'M'}},
    {kActionRadarIn,      "radarin",        "!Zoom Map In",    kAnyTime, kBoth, 4002, {kKeyEquals, kKeyPadPlus}},
    {kActionRadarOut,     "radarout",       "!Zoom Map Out",   kAnyTime, kBoth, 4003, {kKeyMinus, kKeyPadMinus}},
    {kActionHelpMap,      "helpmap",        "!Map Legend",     kAnyTime, kBoth, 4004, Ctrl('M')},
    {kActionNextWaypoint, "NextWaypoint",   "!Next Waypoint",  kChoice,  kPlay, 4005, {F(7)}},
    {kActionNextFlag,     "nextflag",       "!Next Objective", kChoice,  kPlay, 4006, {F(8)}},
    {kActionCommandMap,   "commander_menu", "|Commander Menu", kNeedsLiving | kPlayerMark | kBindable, kBoth, 4007, {'V'}},
};

constexpr Row kCommunications[] = {
    {kActionBriefing,     "Briefing",       "!Briefing",        kAnyTime,              kBoth, 5001, {'I'}},
    {kActionGoals,        "Goals",          "!Goals",           kAnyTime,              kBoth, 5002, {'O'}},
    {kActionOldMessages,  "OldMessages",    "!Recent Messages", kAnyTime,              kBoth, 5003, {'J'}},
    {kActionLastChat,     "talk",           "!Chat Again",      kAnyTime,              kBoth, 5004, {kKeyEnter}},
    {kActionLocalChat,    "ltalk",          "!Local Chat",      kAnyTime,              kBoth, 5005, {'T'}},
    {kActionGlobalChat,   "gtalk",          "!Global Chat",     kAnyTime,              kBoth, 5006, Ctrl('T')},
    {kActionTeamChat,     "stalk",          "!Team Chat",       kAnyTime,              kBoth, 5007, {'Y'}},
    {kActionSquadChat,    "sqtalk",         "!Squad Chat",      kAnyTime,              kBoth, 5008, Ctrl('Y')},
    {kActionCrewChat,     "ctalk",          "!Crew Chat",       kAnyTime,              kBoth, 5009, {'U'}},
    {kActionCallMedic,    "MedicReq",       "!MedicRequest",    kOnlyDown | kBindable, kPlay, 5010, {'9'}},
    {kActionEmoteMenu,    "AudioEmote",     "!Call Out",        kChoice,               kPlay, 5011, {F(9)}},
    {kActionRadioMenu,    "RadioMacro",     "!Radio",           kChoice,               kPlay, 5012, {F(10)}},
    {kActionFriendlyTags, "ShowFriendly",   "!Friendly Tags",   kAnyTime,              kBoth, 5013, {F(5)}},
    {kActionPlayerList,   "playerlist_alt", "!Player List",     kAnyTime,              kBoth, 5014, {kKeyTab}},
};

// The second one does nothing; its number is taken, and so is that of the lights.
constexpr Row kServer[] = {
    {kActionPunt,          "Punt",       "!Punt Player",      kPlain,    kBoth, 6001},
    {kActionUnnamed,       "",           "!Reserved",         kPlain,    kBoth, 6002},
    {kActionVerbose,       "Verbose",    "!Verbose",          kPlain,    kBoth, 6003},
    {kActionSaveScores,    "savescores", "!Save Scores",      kPlain,    kBoth, 6004},
    {kActionShowCounters,  "PuntCRC",    "!Show Counters",    kPlain,    kBoth, 6005},
    {kActionPuntLog,       "PuntLog",    "!Write Punt Log",   kPlain,    kBoth, 6006},
    {kActionNetDelay,      "netdelay",   "!Network Delay",    kPlain,    kBoth, 6007},
    {kActionRedChat,       "talkred",    "!Red Team Talk",    kBindable, kBoth, 6008},
    {kActionBlueChat,      "talkblue",   "!Ironmere Talk",    kBindable, kBoth, 6009},
    {kActionResetGames,    "resetgames", "!End The Game",     kPlain,    kBoth, 6010},
    {kActionBan,           "Ban",        "!Ban Player",       kPlain,    kBoth, 6011},
    {kActionLastGame,      "LastGame",   "!Last Game",        kPlain,    kBoth, 6012},
    {kActionLockGame,      "lockgame",   "!Lock The Game",    kPlain,    kBoth, 6013},
    {kActionTimeOfDay,     "tod",        "!Time Of Day",      kPlain,    kBoth, 6014},
    {kActionTimeOfDayRate, "todrate",    "!Length Of A Day",  kPlain,    kBoth, 6015},
};

constexpr Row kCheats[] = {
    {kActionCheatRearm,         "fullpouches",   "!FragGrenade",  kHidden, kPlay},
    {kActionCheatUnlimitedAmmo, "bottomless",    "!SmokeGrenade", kHidden, kPlay},
    {kActionCheatHealth,        "ironhide",      "!Detonator",    kHidden, kPlay},
    {kActionCheatUnnoticed,     "seamist",       "!Medpack",      kHidden, kPlay},
    {kActionCheatWeaponPage,    "quartermaster", "!ToSpecial",    kHidden, kPlay},
};

constexpr Row kSystem[] = {
    {kActionPause,           "pause",        "!Pause Game",      kAnyTime,              kBoth, 10000, {kKeyPause, 'H', 0, 9}},
    {kActionConsole,         "command",      "!Command Promptx", kAnyTime,              kBoth, 10001, {kKeyBackquote}},
    {kActionConsoleStayOpen, "command2",     "!Command Promptx", kAnyTime,              kBoth, 10002, Ctrl(kKeyBackquote)},
    {kActionHelp,            "help",         "!Help",            kAnyTime,              kBoth, 10003, {F(1)}},
    {kActionScreenshot,      "PrintScreen",  "!Screen Shot",     kAnyTime,              kBoth, 10004, {kKeyPrintScreen, F(12)}},
    {kActionEscape,          "escape",       "!Escape",          kLockable | kBindable, kBoth, 10005, {kKeyEscape}},
    {kActionScore,           "ShowScore",    "!Score",           kAnyTime,              kPlay, 10006, Ctrl(kKeyTab)},
    {kActionHudDetail,       "huddetail",    "!Hud Detail",      kAnyTime,              kBoth, 10007, {F(6)}},
    {kActionGunDisplay,      "showhud",      "!Hide Gun",        kAnyTime,              kPlay, 10008, Ctrl(F(6))},
    {kActionServerScreen,    "ToggleServer", "!Server Screen",   kAnyTime,              kBoth, 10009, {F(11)}},
    {kActionExit,            "exit",         "!Leave Mission",   kLockable,             kBoth, 10010},
    {kActionQuit,            "quit",         "!Quit",            kLockable,             kBoth, 10011},
    {kActionRestart,         "restart",      "!Respawn",         kPlain,                kBoth, 10012},
    {kActionCancel,          "respawn",      "!Cancel",          kPlain,                kBoth, 10013},
    {kActionFlipMouse,       "flipmouse",    "!Invert Mouse",    kPlain,                kBoth, 10014},
    {kActionMouseScale,      "mousescale",   "!Mouse Scale",     kPlain,                kBoth, 10015},
    {kActionScopeScale,      "scopescale",   "!Scope Scale",     kPlain,                kBoth, 10016},
    {kActionLights,          "lights",       "!Lights",          kPlain,                kPlay, 10017},
};

constexpr Row kSpectator[] = {
    {kActionSpectatorMode,           "CycleSpectatorMode", "|Cycle Spectator Mode", kPlayerMark | kBindable, kWatch, 80001, {.key1 = kKeySpace, .mouse = kBindMiddleButton}},
    {kActionNextSpectatorTarget,     "IncSpectatorTarget", "|Spectator Target +",   kPlayerMark | kBindable, kWatch, 80002, {.mouse = kBindLeftButton}},
    {kActionPreviousSpectatorTarget, "DecSpectatorTarget", "|Spectator Target -",   kPlayerMark | kBindable, kWatch, 80003, {.mouse = kBindRightButton}},
};

constexpr Row kDebug[] = {{kActionFrameRate, "fps", "!Framerate", kPlain, kBoth}};
constexpr Row kNoAction[] = {{kActionNull, "null", "!Null", kPlain, kBoth}};
// clang-format on

constexpr std::pair<ActCategory, std::span<const Row>> kCategories[] = {
    {ActCategory::kNone, kNoAction},
    {ActCategory::kMovement, kMovement},
    {ActCategory::kWeapons, kWeapons},
    {ActCategory::kCamera, kCamera},
    {ActCategory::kMap, kMap},
    {ActCategory::kCommunications, kCommunications},
    {ActCategory::kServer, kServer},
    {ActCategory::kCheat, kCheats},
    {ActCategory::kSystem, kSystem},
    {ActCategory::kDebug, kDebug},
    {ActCategory::kSpectator, kSpectator},
};

KeyAction ActionOf(const Row& row, ActCategory category) {
    KeyAction action = {.id = static_cast<int16_t>(row.id),
                        .flags = row.flags,
                        .modes = row.modes,
                        .category = category,
                        .help_order = row.help_order,
                        .key1 = row.binding.key1,
                        .key2 = row.binding.key2,
                        .mouse = row.binding.mouse,
                        .joy_button = row.binding.joy_button,
                        .key1_mod = row.binding.key1_mod,
                        .mouse_mod = row.binding.mouse_mod};
    action.label = row.label;
    if (category == ActCategory::kCheat) {
        action.phrase_crc = sys_Crc32(AsBytes(row.name));
    } else {
        action.config_name = row.name;
    }
    return action;
}

}  // namespace

void input_OrderActionsById() {
    KeyActions = {};
    for (const auto& [category, rows] : kCategories) {
        for (const Row& row : rows) KeyActions[row.id] = ActionOf(row, category);
    }
}

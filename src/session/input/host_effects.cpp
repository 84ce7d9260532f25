// session/input/host_effects.cpp
#include "core/switches.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "server/administration/bans.h"
#include "server/administration/host_commands.h"
#include "server/host.h"
#include "server/objects.h"
#include "server/settings.h"
#include "session/input/action_effects.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"

namespace {

constexpr int32_t kPuntedByHost = 33;
constexpr int32_t kClockMinute = 0x44400;

void ToggleServerScreen() {
    if (!NetGame.IsNetworkHost() || !NetGame.has_local_player) return;
    key_Flip(Server.screen_shown);
    OverlayState.mission_prompt = false;  // behind another page, a Y for the chat would end the game
}

void ToggleVerbose() {
    ServerSettings.mp_verbose = !ServerSettings.mp_verbose;
    key_ShowMisc(ServerSettings.mp_verbose ? "STRMISC_VERBOSE_ON" : "STRMISC_VERBOSE_OFF");
}

void ToggleSaveScores() {
    msg_Answer(key_Flip(sys_StartSwitches.save_scores) ? "Save Scores: On" : "Save Scores: Off");
}

void ToggleLastGame() {
    if (NetGame.IsNetworkHost())
        key_ShowMisc(key_Flip(Server.last_game) ? "STRMISC_LASTGAME_ON" : "STRMISC_LASTGAME_OFF");
}

void ToggleLock() {
    if (!NetGame.IsNetworkHost()) return;
    server_ToggleLobbyFlag();
    key_ShowMisc(Server.locked ? "STRMISC_LOCKGAME_ON" : "STRMISC_LOCKGAME_OFF");
}

void EndMission() {
    if (NetGame.IsNetworkHost()) server_ForceMissionEnd();
}

void Punt(const InputAction& action) { server_PuntByIndex(action.val1, "ComIdPunt", kPuntedByHost); }
void Ban(const InputAction& action) { server_ShowPlayerLine(action.val1); }
void SetDelay(const InputAction& action) { server_ShowDelay(action.val1); }
void SendValue57(const InputAction& action) { client_SendKeyValue57(action.val1); }
void SendValue62(const InputAction& action) { client_SendKeyValue62(action.val1); }

// 1830 is half past six in the evening.
void SetTimeOfDay(const InputAction& action) {
    if (!NetGame.IsDedicated()) return;
    const int32_t minutes = action.val1 / 100 * 60 + action.val1 % 100;
    env_JumpToTime(minutes / 60 % 24 * kClockHour + minutes % 60 * kClockMinute);
    server_SendWeather();
}

// A day takes so many seconds; with 0 the clock stands.
void SetDayLength(const InputAction& action) {
    if (!NetGame.IsDedicated()) return;
    EnvDef.clock_step = action.val1 == 0 ? 0 : static_cast<int32_t>(kClockDay / (int64_t{action.val1} * 62));
    server_SendWeather();
}

constexpr ActionEffect kEffects[] = {
    {kActionServerScreen, ToggleServerScreen},
    {kActionVerbose, ToggleVerbose},
    {kActionSaveScores, ToggleSaveScores},
    {kActionLastGame, ToggleLastGame},
    {kActionLockGame, ToggleLock},
    {kActionResetGames, EndMission},
    {kActionPunt, Punt},
    {kActionBan, Ban},
    {kActionShowCounters, server_ShowDebugCounts},
    {kActionPuntLog, server_WritePuntLog},
    {kActionNetDelay, SetDelay},
    {kActionSendValue57, SendValue57},
    {kActionSendValue62, SendValue62},
    {kActionTimeOfDay, SetTimeOfDay},
    {kActionTimeOfDayRate, SetDayLength},
};

}  // namespace

const std::span<const ActionEffect> kHostEffects = kEffects;

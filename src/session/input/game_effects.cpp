// session/input/game_effects.cpp
#include <algorithm>
#include <utility>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "characters/local_view.h"
#include "code/dcb_pool.h"
#include "code/objects/carrying.h"
#include "code/objects/objectives.h"
#include "core/text/text_expand.h"
#include "hud/kill_list.h"
#include "hud/overlays/overlay.h"
#include "hud/tips.h"
#include "menus/in_game_menu.h"
#include "mission/dialogs.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "session/chat.h"
#include "session/console.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/action_effects.h"
#include "session/input/input_frame.h"
#include "session/input/player_state.h"
#include "session/input/text_entry.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/screens/screenshot.h"
#include "session/session.h"
#include "settings/profile.h"
#include "weapons/local_player.h"
#include "weapons/player/goals.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int kConsoleLineSize = 60;
constexpr int32_t kSensitivityStep = 16, kMostSensitivity = 511;
constexpr int32_t kMedicCallTicks = 310;

int Direction(const InputAction& action) { return action.alternate ? -1 : 1; }

// The program and the mission

void key_ConsoleDone(const char* line) {
    if (line) game_ConsoleInput(line);
}

void OpenConsole(const InputAction& action) {
    key_CapsLockOff();
    input_BeginTextEntry(kConsoleLineSize, text_Get("Misc", "STRMISC_ENTERCMD"), "", key_ConsoleDone, action.id);
}

void LeaveMission() {
    MissionState = MissionCode::kLeft;
    sfx_PlayUI(sfx_NamedSound("PU_EXIT_CONFIRM"));
    net_RequestCloseWithReason("I.C:CIDEMIS");
}

void Quit() { MissionState = MissionCode::kQuit; }

void TogglePause() {
    if (NetGame.networked) return;
    OverlayState.mission_prompt = key_Flip(SessionClock.paused);
    key_ClearEvents();
    if (!SessionClock.paused) return;
    sfx_StopAll();  // on purpose also a sentence that is being spoken: it does not go on afterwards
    hud_ListSavedGames();
}

uint16_t SpawnPointOf(int32_t choice) {
    if (choice == 0) return kSpawnAtHome;
    return choice == kSpawnNearest ? kSpawnNearest : dcb_GetHandle(dcb_ObjectiveAt(choice - 1));
}

// Where death is for good, the dead may only come back to watch.
void AskForRespawn(const InputAction& action) {
    const bool dead_for_good = input_IsPlayerDead() && GameRecord.permanent_death;
    if (dead_for_good && !GameRecord.spectators_allowed) return;
    input_Reset();
    if (SessionClock.frozen) input_QueueAction({kActionRestartFrozen});
    if (!NetGame.networked) dlgmgr_ClearQueue();         // else the others listen on
    ClientSession.respawn_wait |= input_IsPlayerDead();  // the console takes the living at their word, too
    if (dead_for_good) {
        net_SendToHost(ClientSpectatorRespawn{.point = kSpawnAtHome});
    } else {
        net_SendToHost(ClientRespawn{.point = SpawnPointOf(action.val1)});
    }
}

void RespawnIfDead() {
    if (input_IsPlayerDead() || input_InCinematic()) key_DoAction({kActionRestart});
}

void CancelAction() {
    player_CancelAction();
    if (NetGame.networked && NetGame.has_local_player) client_SendResetIdle();
}

void CallMedic() {
    if (!NetGame.networked || !LocalPlayer.dcb || !input_IsPlayerDead() || LocalPlayer.medic_wait != 0) return;
    net_SendToHost(ClientCallMedic{.soldier = dcb_GetHandle(LocalPlayer.dcb)});
    LocalPlayer.medic_wait = kMedicCallTicks;
}

// The player's controls and things

void FlipMouse() { profile_Active().controls.invert_mouse = !profile_Active().controls.invert_mouse; }

void SetMouseScale(const InputAction& action) {
    int32_t& sensitivity = profile_Active().controls.mouse_sensitivity;
    const int32_t wanted = action.val1 != 0 ? action.val1 : sensitivity + Direction(action) * kSensitivityStep;
    sensitivity = std::clamp(wanted, 1, kMostSensitivity);
    msg_Answer(text_ExpandABC(text_Get("Misc", "STRMISC_MOUSESCALE"), std::to_string(sensitivity).c_str()));
}

// Alone he may look back at the goals that he has reached, but not ahead of the one that is due.
void StepWaypoint(const InputAction& action) {
    if (NetGame.networked) return void(player_StepGoal(Direction(action)));
    DCB* const goal = LocalPlayer.goal;
    if (!goal) return;
    if (!action.alternate) {
        if (goal->goal_done != 0) player_StepGoal(1);
    } else if (goal != LocalPlayer.goal_list[0] && player_StepGoal(-1) && LocalPlayer.goal->goal_done == 0) {
        LocalPlayer.goal = goal;
    }
}

void CycleGoal(const InputAction& action) { player_CycleGoal(Direction(action)); }

void DropCarried() {
    if (!NetGame.networked && LocalPlayer.dcb) dcb_DropCarried(*LocalPlayer.dcb);
}

void DropWeapon() {
    if (LocalPlayer.dcb) player_DropWeaponKey(*LocalPlayer.dcb);
}

void AdjustWeapon(const InputAction& action) {
    wpn_AdjustValue += action.id == kActionAdjustWeaponUp ? action.val1 : -action.val1;
}

// Overlays

template <bool OverlayFlags::*kOverlay>
void Toggle() {
    key_Flip(OverlayState.*kOverlay);
    input_ClearStateKeep(OverlayState.*kOverlay);
}

void ToggleBriefing() {
    Toggle<&OverlayFlags::briefing>();
    if (!OverlayState.briefing) return;
    if (NetGame.networked) return void(net_SendToHost(ClientRequestGameSummary{}));
    OverlayState.briefing_page = 0;
    OverlayState.briefing_marks = {};
}

// Of the networked games, only the co-operative ones have goals.
void ToggleGoals() {
    if (NetGame.networked && !game_IsCoop(NetGame.game_type)) return void(key_DoAction({kActionBriefing}));
    Toggle<&OverlayFlags::goals>();
}

void ToggleScore() {
    if (!NetGame.networked) Toggle<&OverlayFlags::score>();
}

void ToggleHelpMap() {
    if (!input_ShowsServerScreen()) Toggle<&OverlayFlags::help_map>();
}

void TogglePlayerList() {
    if (input_ShowsServerScreen()) {
        key_Flip(Server.screen_list_page);
    } else if (NetGame.networked) {
        client_ToggleKillList();
    }
}

bool CloseForemostOverlay() {
    OverlayFlags& shown = OverlayState;
    for (bool* overlay : {&shown.emote_menu, &shown.radio_menu, &shown.mission_prompt, &shown.messages, &shown.help,
                          &shown.briefing, &shown.goals, &shown.full_map}) {
        if (std::exchange(*overlay, false)) return true;
    }
    if (shown.cursor_mode && !ClientSession.choosing) {
        game_ToggleCursorMode();
    } else if (shown.help_map) {
        input_ClearState();
    } else if (TipPanel.ticks > kTipFadeTicks) {
        hud_FadeTip();
    } else {
        return false;
    }
    return true;
}

// Pages

void OpenPage(const InGamePage& page, bool& opened) {
    menu_OpenInGame(page);
    opened = true;
}

void Escape() {
    player_CancelAction();
    if (!NetGame.networked && input_InCinematic()) return;
    if (SessionClock.paused || SessionClock.frozen) return game_Resume();
    if (CloseForemostOverlay()) return;

    input_ClearState();
    if (input_ShowsServerScreen()) {
        OverlayState.mission_prompt = true;
    } else if (!menu_IsOpenInGame()) {
        OpenPage(kInGameMenuPage, OverlayState.pages.menu);
    }
}

void OpenCommandMap() {
    if (!NetGame.has_local_player || menu_IsOpenInGame()) return;
    input_ClearState();
    OpenPage(kCommandMapPage, OverlayState.pages.command_map);
}

// He chooses weapons before he first enters and in an armoury, and vehicles in a bay that is not the enemy's.
void ToggleLoadoutPage() {
    const DCB* soldier = LocalPlayer.dcb;
    if (!soldier) return;
    const bool in_armoury = soldier->flags.Has(DcbFlag::kInArmoury);
    const bool weapons = ClientSession.choosing || (in_armoury && ClientSession.armoury_delay == 0);
    const bool vehicles = !weapons && !in_armoury && soldier->flags.Has(DcbFlag::kInVehicleBay);
    if (!weapons && !vehicles) return;

    if (menu_IsOpenInGame()) return menu_CloseInGame();
    if (weapons) return OpenPage(kWeaponPage, OverlayState.pages.weapon);
    const DCB* bay = soldier->parent;
    if (bay && (bay->team == kNoTeam || bay->team == soldier->team)) OpenPage(kVehiclePage, OverlayState.pages.vehicle);
}

void OpenChat(const InputAction& action) { chat_OpenLine(action.id); }

constexpr ActionEffect kEffects[] = {
    {kActionConsole, OpenConsole},
    {kActionConsoleStayOpen, OpenConsole},
    {kActionScreenshot, ss_NextFileName},
    {kActionCaptureFlag, key_FlipFlag<ss_CaptureFlag>},
    {kActionExit, LeaveMission},
    {kActionQuit, Quit},
    {kActionEscape, Escape},
    {kActionPause, TogglePause},
    {kActionRestart, AskForRespawn},
    {kActionRestartIfDead, RespawnIfDead},
    {kActionCancel, CancelAction},
    {kActionCallMedic, CallMedic},

    {kActionFlipMouse, FlipMouse},
    {kActionMouseScale, SetMouseScale},
    {kActionNextWaypoint, StepWaypoint},
    {kActionNextFlag, CycleGoal},
    {kActionDropCarried, DropCarried},
    {kActionDropWeapon, DropWeapon},
    {kActionAdjustWeaponUp, AdjustWeapon},
    {kActionAdjustWeaponDown, AdjustWeapon},

    {kActionHelp, Toggle<&OverlayFlags::help>},
    {kActionOldMessages, Toggle<&OverlayFlags::messages>},
    {kActionEmoteMenu, Toggle<&OverlayFlags::emote_menu>},
    {kActionRadioMenu, Toggle<&OverlayFlags::radio_menu>},
    {kActionHelpMap, ToggleHelpMap},
    {kActionBriefing, ToggleBriefing},
    {kActionGoals, ToggleGoals},
    {kActionScore, ToggleScore},
    {kActionPlayerList, TogglePlayerList},

    {kActionCommandMap, OpenCommandMap},
    {kActionLoadoutPage, ToggleLoadoutPage},
    {kActionCheatWeaponPage, client_OpenWeaponMenu},

    {kActionTeamChat, OpenChat},
    {kActionGlobalChat, OpenChat},
    {kActionCrewChat, OpenChat},
    {kActionSquadChat, OpenChat},
    {kActionLocalChat, OpenChat},
    {kActionRedChat, OpenChat},
    {kActionBlueChat, OpenChat},
    {kActionLastChat, chat_OpenLastLine},
};

}  // namespace

const std::span<const ActionEffect> kGameEffects = kEffects;

void key_RunEffect(const InputAction& action) {
    for (const std::span<const ActionEffect> table : {kGameEffects, kViewEffects, kHostEffects}) {
        const auto effect = std::ranges::find(table, action.id, &ActionEffect::id);
        if (effect != table.end()) return effect->run ? effect->run() : effect->run_with(action);
    }
}

void key_ShowMisc(const char* item) { msg_Answer(text_Get("Misc", item)); }

// loop/mission_leave.cpp
#include "loop/mission_leave.h"

#include "ai/path.h"
#include "audio/music.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "audio/sound_system.h"
#include "characters/animation/anim_map.h"
#include "characters/chase_camera.h"
#include "characters/face.h"
#include "cine/cinematics.h"
#include "cine/editor/editor.h"
#include "code/ammo/ammodef.h"
#include "code/avatars/avatars.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "code/objects/objectives.h"
#include "code/powerup.h"
#include "core/files/file.h"
#include "effects/debris.h"
#include "effects/particle_system.h"
#include "effects/scars.h"
#include "effects/trails.h"
#include "effects/weather.h"
#include "glib/device/ghw.h"
#include "glib/load_screen.h"
#include "glib/shapes/panel_box.h"
#include "hud/hud.h"
#include "loop/mission_start.h"
#include "loop/steps.h"
#include "menus/in_game_menu.h"
#include "menus/menu_states.h"
#include "mission/dialogs.h"
#include "mission/events/events.h"
#include "mission/mission.h"
#include "mission/script/wac.h"
#include "netgame/client.h"
#include "picture/video/level_graphics.h"
#include "render/context.h"
#include "render/models/model_cache.h"
#include "server/host.h"
#include "server/players/spawn_points.h"
#include "server/players/teams.h"
#include "session/game_loop.h"
#include "session/game_record.h"
#include "session/input/force_feedback.h"
#include "session/input/mouse.h"
#include "session/position_history.h"
#include "session/score/game_summary.h"
#include "session/screens/game_fonts.h"
#include "session/screens/loading_screen.h"
#include "session/session.h"
#include "session/session_info.h"
#include "session/spectator.h"
#include "session/team_spawn.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "terrain/load.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

using namespace when;

bool Started() { return game_MissionStarted; }
bool ToMenus() { return state_Next == &kPostMenuState; }
bool NetworkHost() { return NetGame.IsNetworkHost(); }

void FreeObjectsOf(PoolId pool) {
    for (DCB& object : dcb_Objects(pool)) dcb_Free(&object);
}

void FreePeople() { FreeObjectsOf(PoolId::kPeople); }

void FreeThings() {
    FreeObjectsOf(PoolId::kVehicles);
    FreeObjectsOf(PoolId::kStatics);
}

void NoteHowItEnded() {
    PreviousMission.ended_with = MissionState;
    // Whoever begins again has what he brought along from the mission before.
    if (MissionState == MissionCode::kRestart && !NetGame.networked) return;
    PreviousMission.player_carried = MissionState == MissionCode::kNextMission && LocalPlayer.dcb;
    if (PreviousMission.player_carried) player_KeepLocalSlots();
}

void ForgetSummary() { GameSummary = {}; }

void LogLeaving() { GLib::Log("Zizuvu_Diviv()\n"); }

void CarryClock() {
    PreviousMission.clock_carried = true;
    PreviousMission.clock = EnvDef.clock;
    PreviousMission.clock_step = EnvDef.clock_step;
}

// After load errors they stay on the screen instead.
void ShowReloadScreen() {
    if (load_ErrorsWereShown()) return;
    vid_ShowReloadScreen();
    GLib::SetGamma(GameCfg.gamma);
}

void Silence() {
    snd_StopAll();
    sfx_StopTracked();
}

void UnloadSounds() {
    Silence();
    dlgmgr_Reset();
    dlgmgr_ReleaseAudio();
    item_ClearSoundRefs();
    sfx_UnloadSamples();
    music_Close();
}

void FreeLevelGraphics() {
    if (NetGame.IsDedicated()) return;
    vid_FreeLevelResources();
    vid_ReleaseDynamicBuffers();
    vid_FreeRenderTargets();
}

void RecordResult() {
    if (!NetGame.networked && MissionRun.result == MissionResult::kWon) GameRecord.carried_flags = MissionRun.flags;
    profile_RecordGameEnd();
}

// Whoever looks at objects outside the tick must not find those of this mission.
void ForgetObjects() {
    collide_ClearLists();
    dcb_ClearObjectLists();
    camera_Clear();
    Spectator.target = nullptr;
    hud_ViewObject = hud_CrosshairObject = nullptr;
    game_MissionStarted = false;
}

void ForgetItsOtherFiles() { file_SetLooseName({}); }

void GiveBackMouseAndDevice() {
    Mouse_SetCallback(nullptr);
    Mouse_Unclip();
    GLib::SetResetCallback(nullptr, nullptr);
}

void ForgetLocalPlayer() { LocalPlayer = {}; }

constexpr SessionStep kLeaveSteps[] = {
    // While the objects are still there.
    {All<Host, Started>, event_RunFlaggedEvents},
    {Always, NoteHowItEnded},
    {Always, rounds_Init},
    {Always, FreePeople},
    {Always, FreeThings},

    // The session.
    {Always, game_FreeSessionInfo},
    {Always, trackrec_Close},
    {Always, ffb_Clear},
    {Always, ForgetSummary},
    {Always, LogLeaving},
    {All<ToMenus, NetworkHost, Started>, server_SwapSidesIfDue},
    {All<ToMenus, NetworkHost, Started>, server_BalanceTeams},
    {All<ToMenus, NetworkHost, Started>, CarryClock},
    {All<ToMenus, Not<NetworkHost>>, ShowReloadScreen},
    {Always, server_PumpNetwork},
    {Always, client_FreeServerRecords},
    {Always, ammo_FreeAll},
    {Always, powerup_FreeDefs},
    {Host, spawn_FreeRespawnables},
    {Always, trail_FreeAll},
    {Always, menu_CloseInGame},
    {Always, menu_UpdateCaches},

    // Sound and graphics.
    {Always, UnloadSounds},
    {Always, dlgmgr_Free},
    {Always, sfx_FreeBanks},
    {Always, Silence},
    {Always, FreeLevelGraphics},
    {Always, weather_Reset},
    {Started, RecordResult},
    {Host, server_ResetPlayersForMission},
    {Always, game_ReleaseFonts},
    {Always, sky_ForgetModels},
    {Always, debris_Clear},
    {Always, modelgpm_ShutdownReport},
    {Always, combo_ForgetModels},

    // The mission.
    {Always, cine_CloseEditor},
    {Always, cine_ForgetEditorCamera},
    {Always, cine_Clear},
    {Always, cine_FreeFonts},
    {Always, polytrn_FreeMaps},
    {Always, wac_CloseScript},
    {Always, vid_ReleaseLoadScreen},
    {Always, face_ClearAll},
    {Always, scar_ClearAll},
    {Always, hud_ResetModels},
    {Always, box_FreeAll},
    {Always, render_ReleaseCubeMaps},
    {Always, render_ReleaseGlibObjects},
    {Always, ainode_Free},
    {Always, spawn_Clear},
    {Always, mission_Clear},
    {Always, ForgetItsOtherFiles},
    {Always, ForgetObjects},
    {Always, ptl_KillAll},
    {Always, item_ClearLoadedModels},
    {Always, Ghw::DestroyAllObjects},
    {Always, animmap_Shutdown},
    {Always, GiveBackMouseAndDevice},
    {Always, ForgetLocalPlayer},
    {All<ToMenus, Not<Networked>>, net_CloseConnection},
};

constexpr SessionStep kRestartSteps[] = {
    {Always, trackrec_Close},  {Always, UnloadSounds},  {Always, rounds_Init},   {Always, FreePeople},
    {Always, face_ClearSlots}, {Always, mission_Clear}, {Always, ForgetObjects}, {Always, ptl_KillAll},
};

}  // namespace

void Zizuvu_Diviv() { game_RunSteps(kLeaveSteps); }

void game_ClearForRestart() { game_RunSteps(kRestartSteps); }

void game_RestartMission() {
    if (NetGame.is_host) event_RunFlaggedEvents();
    NoteHowItEnded();
    game_ClearForRestart();
    RecordResult();
    server_ResetPlayersForMission();
    Zuviro_Reziz(StartKind::kRestart);
}

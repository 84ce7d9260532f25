// loop/tick.cpp
//
// The "Game Loop" state: one tick of the whole game, and one frame.
#include "loop/tick.h"

#include <utility>

#include "audio/music.h"
#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "characters/chase_camera.h"
#include "characters/world_update.h"
#include "cine/cinematics.h"
#include "cine/editor/editor.h"
#include "code/dcb_pool.h"
#include "code/weapons/weapon_update.h"
#include "core/memory/mem.h"
#include "core/sys.h"
#include "effects/object_effects.h"
#include "effects/particle_system.h"
#include "effects/trails.h"
#include "hud/hud.h"
#include "hud/overlays/overlay.h"
#include "hud/tips.h"
#include "loop/mission_leave.h"
#include "loop/mission_start.h"
#include "loop/steps.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "menus/menu_states.h"
#include "menus/pages/death_page.h"
#include "mission/dialogs.h"
#include "mission/script/voice.h"
#include "mission/script/wac.h"
#include "netgame/client.h"
#include "netgame/line_quality.h"
#include "netgame/online/service.h"
#include "netgame/status_icons.h"
#include "picture/frame.h"
#include "render/lights/lights.h"
#include "server/administration/admin.h"
#include "server/administration/host_commands.h"
#include "server/host.h"
#include "server/map_markers.h"
#include "session/game_loop.h"
#include "session/input/force_feedback.h"
#include "session/input/input_frame.h"
#include "session/input/input_record.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/input/mouse_shares.h"
#include "session/input/player_state.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/position_history.h"
#include "session/session.h"
#include "session/spectator.h"
#include "tarn/tarn_np_manager.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/view_model.h"

namespace {

using namespace when;

constexpr uint32_t kTicksBetweenHeapChecks = 512;
constexpr uint64_t kFullHeapPercent = 92;
constexpr int32_t kIdleSampleSeconds = 45;
constexpr uint32_t kTicksPerRecordedFrame = 8;

bool g_frame_drawn = false;  // since the last tick that was not paused
MouseShares g_mouse_shares;

bool Unpaused() { return !SessionClock.paused; }
bool Running() { return !SessionClock.paused && !SessionClock.frozen; }
bool SecondBegins() { return SessionFrames.ticks_since_start % kTicksPerSecond == 0; }
bool HeapCheckIsDue() { return gameTick % kTicksBetweenHeapChecks == 0; }
bool CameraHasTarget() { return ChaseCamera.target != nullptr; }
bool GameIsOver() { return NetGame.networked && MissionRun.end_sequence; }

// A host's world waits for its first player.
bool WorldMoves() {
    if (Server.halted || ClientSession.world_halted || GameIsOver()) return false;
    return !NetGame.is_host || Spectator.on || wac_HasAudience();
}

void RollStatistics() { stats_RollFrame(CollisionStats); }

void PumpMessages() { sys_PumpMessages(); }

void ShareOutMouse() {
    if (!SysBlock.has_focus || !SysBlock.active) {
        g_mouse_shares = {};
    } else if (state_FirstTick) {
        sys_PumpMessages();
        if (menu_IsOpenInGame() || cine_FreesMouse()) {
            g_mouse_shares = {};
        } else {
            input_PollMouse();
            g_mouse_shares.BeginPass(MouseState.dx, MouseState.dy, state_TicksThisPass);
        }
    } else if (state_LastTick) {
        g_mouse_shares.BeginLastTick();
    }
    MouseState.dx = g_mouse_shares.x.Deliver();
    MouseState.dy = g_mouse_shares.y.Deliver();
}

bool StaysInState() { return state_Next == nullptr; }

// When his host has gone, too, nothing is left to wait for. To the player that is no error.
void LeaveWithHost() {
    if (ClientSession.disconnected) key_DoAction({kActionExit});
}

void CheckConnection() {
    if (NetGame.connect_type == ConnectType::kOnline && vhu_IsConnectionLost())
        MissionState = MissionCode::kOnlineServiceLost;
    if (ClientSession.disconnected && MissionState == MissionCode::kRunning)
        MissionState = MissionCode::kFirstDisconnect;
    net_UpdateBandwidth();
}

void AdvanceGameTick() {
    dlgmgr_Frame(std::exchange(g_frame_drawn, false));
    ++gameTick;
}

void AdvanceClocks() {
    ++SessionClock.all_ticks;
    SessionClock.unpaused_ticks += Unpaused();
    SessionClock.running_ticks += Running();
}

void CountTimeLimitDown() {
    // The result says whether the game was won in time.
    if (Server.start_delay == 0 && !Server.game_over && missionTimer > 0) --missionTimer;
}

void LetGoOfControls() {
    InputRecord = {};
    DCB* soldier = LocalPlayer.dcb;
    if (!soldier) return;
    const FlagSet<Control> posture = {Control::kProne, Control::kCrouch};
    soldier->control_bits = FlagSet<Control>::FromBits(soldier->control_bits.Bits() & posture.Bits());
    soldier->ctrl_extra = {};
    soldier->ctrl_lift = 0;
}

void TakeInput() {
    if (menu_IsOpenInGame()) {
        menu_InGameToggle();
        if (!Menu.keys_in_menu) LetGoOfControls();  // or he would go on as he went when the page came
        return;
    }
    key_Frame();
    cine_EditorTick();
    const bool awaits_start = ClientSession.start_countdown != 0 && !Spectator.on;
    if (inputHold || awaits_start) LetGoOfControls();
}

void RelieveFullHeap() {
    if (mem_GetStats().used_bytes * uint64_t{100} / kMainHeapBytes > kFullHeapPercent)
        sfx_PurgeIdle(kIdleSampleSeconds);
}

void UpdateWorld() { obj_UpdateAll(gameTick); }

void CountTipDown() { TipPanel.ticks -= TipPanel.ticks > 0; }

// Else this tick's shots and answers wait for the next one, behind a picture.
void SendWhatIsQueued() { NetGame.manager->Flush(); }

void CountTick() {
    if (++SessionFrames.ticks_since_start % kTicksPerSecond != 0) return;
    SessionFrames.last_second = std::exchange(SessionFrames.this_second, 0);
}

constexpr SessionStep kTickSteps[] = {
    {Always, RollStatistics},
    {Always, ShareOutMouse},
    {Always, StaysInState},
    {Always, net_Pump},
    {GameIsOver, LeaveWithHost},
    {Always, vhu_Update},
    {SecondBegins, CheckConnection},
    {Unpaused, AdvanceGameTick},
    {Always, AdvanceClocks},
    {All<Host, Running>, CountTimeLimitDown},
    {Always, PumpMessages},
    {Always, TakeInput},
    {Networked, net_FadeStatusIcons},
    {Always, client_NetFrame},
    {Always, sfx_TickDelayed},
    {Always, sfx_Tick},
    {Always, menu_VehicleListTick},
    {All<Host, Unpaused>, server_Tick},
    {All<Host, Running>, server_FeedMarkers},
    {HeapCheckIsDue, RelieveFullHeap},
    {WorldMoves, UpdateWorld},
    {Running, obj_UpdateLamps},
    {Always, trail_UpdateAll},
    {Always, CountTipDown},
    {Playing, camera_ChooseMode},
    {CameraHasTarget, camera_Frame},
    {Always, env_Tick},
    {Unpaused, camera_Update},
    {Unpaused, wpn_UpdateAll},
    {Running, ptl_Tick},
    {Running, light_UpdateTimers},
    {Always, msg_TickLineTimers},
    {Unpaused, hud_Tick},
    {Networked, SendWhatIsQueued},
    {Always, CountTick},

    // What the next picture shows.
    {Playing, camera_Update},
    {Playing, player_UpdateWeaponMatrix},
    {Playing, env_AdaptEye},
    {Playing, wac_StreamFrame},
    {Playing, death_OpenOrClose},
    {GameIsOver, hud_StepGameOver},
};

void RecordPositions() {
    if (sys_StartSwitches.position_history.empty() || !Unpaused()) return;
    if ((gameTick + 1) % kTicksPerRecordedFrame != 0) return;
    trackrec_WriteValue(gameTick / kTicksPerRecordedFrame);
    for (const PersonDcb& person : dcb_People()) {
        if (game_IsRecorded(person)) trackrec_WritePosition(person);
    }
}

// False when the state ends.
bool FollowMissionState() {
    const bool restarts = MissionState == MissionCode::kRestart;
    if (sys_QuitFlag) {
        state_Switch(nullptr);
    } else if (MissionState == MissionCode::kNextMission || (restarts && NetGame.IsClient())) {
        state_Switch(&kGameLoopState);
    } else if (restarts && !NetGame.networked) {
        game_RestartMission();
        return true;
    } else if (MissionState != MissionCode::kRunning) {
        state_Switch(&kPostMenuState);
    } else {
        RecordPositions();
        admin_Frame();
        return true;
    }
    return false;
}

void Enter() {
    Zuviro_Reziz(StartKind::kFirst);
    if (!Spectator.on) HudAlternateDisplay = false;
}

int32_t Tick() { return !(game_RunSteps(kTickSteps) && FollowMissionState()); }

void Draw() {
    // A start's black pictures load what the first view needs. That is known only after a tick each: the first gives
    // the camera its place, the second the weapon. Without a limit of the frame rate they would not wait for it.
    if (render_StartFrames > 0 && state_TicksThisPass == 0) return;
    if (NetGame.has_local_player) sfx_SetListener(cine_IsPlaying() ? cine_CameraPos() : ChaseCamera.view);
    ffb_Frame(gameTick);
    if (Unpaused()) {
        sfx_Update(gameTick);
        music_Update();
    }
    if (input_ShowsServerScreen()) {
        server_DrawScreen();
    } else {
        render_Frame();
    }
    ++SessionFrames.this_second;
    g_frame_drawn = true;
}

}  // namespace

const GameState kGameLoopState = {"Game Loop", Enter, Tick, Draw, Zizuvu_Diviv};

void game_RestartTickCounters() {
    SessionFrames = {};
    g_mouse_shares = {};
    g_frame_drawn = false;
}

bool game_IsRecorded(const DCB& person) { return person.flags.Has(DcbFlag::kPlayer) || NetGame.IsSinglePlayer(); }

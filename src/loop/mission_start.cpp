// loop/mission_start.cpp
#include "loop/mission_start.h"

#include <algorithm>

#include "ai/ai_record.h"
#include "ai/path.h"
#include "audio/music.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "browser/word_filter.h"
#include "characters/animation/anim_map.h"
#include "characters/chase_camera.h"
#include "characters/world_update.h"
#include "cine/cinematics.h"
#include "code/ammo/ammodef.h"
#include "code/avatars/avatars.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/load_request.h"
#include "code/objects/object_bounds.h"
#include "code/objects/objectives.h"
#include "code/powerup.h"
#include "code/weapons/range_table.h"
#include "code/weapons/weapondef.h"
#include "core/error_log.h"
#include "core/files/expansion.h"
#include "core/files/file.h"
#include "core/files/seeds.h"
#include "core/random.h"
#include "core/switches.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "effects/debris.h"
#include "effects/particle_system.h"
#include "effects/scars.h"
#include "effects/stock_effects.h"
#include "effects/trails.h"
#include "effects/wash.h"
#include "effects/weather.h"
#include "glib/load_screen.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/tips.h"
#include "loop/mission_items.h"
#include "loop/mission_world.h"
#include "loop/steps.h"
#include "loop/tick.h"
#include "menus/command_map/command_map.h"
#include "menus/in_game_menu.h"
#include "menus/menu_states.h"
#include "mission/create_object.h"
#include "mission/events/events.h"
#include "mission/events/reinforcements.h"
#include "mission/groups.h"
#include "mission/loadout.h"
#include "mission/mission.h"
#include "mission/mission_header.h"
#include "mission/project/project.h"
#include "mission/script/wac.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "netgame/line_quality.h"
#include "netgame/online/service.h"
#include "netgame/status_icons.h"
#include "picture/frame.h"
#include "picture/optics/optics.h"
#include "picture/scene/player_view.h"
#include "picture/scene/portals.h"
#include "picture/video/level_graphics.h"
#include "picture/video/video.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/drawing/material_binding.h"
#include "render/lights/lights.h"
#include "render/models/model_cache.h"
#include "server/administration/bans.h"
#include "server/administration/reports.h"
#include "server/host.h"
#include "server/joining/loading.h"
#include "server/players/spawn_points.h"
#include "server/rules/mission_counters.h"
#include "server/rules/rotation.h"
#include "server/settings.h"
#include "session/game_flags.h"
#include "session/game_loop.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/bindings.h"
#include "session/input/input_frame.h"
#include "session/input/input_record.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/position_history.h"
#include "session/score/game_summary.h"
#include "session/screens/game_fonts.h"
#include "session/screens/loading_screen.h"
#include "session/session.h"
#include "session/session_info.h"
#include "session/spectator.h"
#include "session/team_spawn.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/profile.h"
#include "terrain/ground/terrain_textures.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "vehicles/start_place.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/saved_image.h"
#include "weapons/player/weapon_choice.h"
#include "weapons/rounds.h"

namespace {

using namespace when;

constexpr size_t kLeastFreeHeap = 12 << 20;
constexpr int kMusicVariables = 12;
constexpr int32_t kBlackFrames = 3;
constexpr uint8_t kMostSaves = 9;

StartKind g_kind = StartKind::kFirst;

bool First() { return g_kind == StartKind::kFirst; }
bool Restart() { return g_kind == StartKind::kRestart; }
bool Dedicated() { return NetGame.IsDedicated(); }
bool Alone() { return !NetGame.networked; }
bool Online() { return NetGame.connect_type == ConnectType::kOnline; }
bool Recording() { return !sys_StartSwitches.position_history.empty(); }

template <int kPercent>
void Progress() {
    vid_DrawLoadProgress(kPercent);
}

// Abandoning. These answer false, as the step that calls them does.

bool Abandon(MissionCode code) {
    MissionState = code;
    state_Switch(&kPostMenuState);
    return false;
}

bool BadMission() {
    GLib::Log("Mission loading aborted\n");
    return Abandon(MissionCode::kBadMission);
}

bool AbortedAt(int checkpoint) {
    Ghw::Printf("Mission loading aborted %d\n", checkpoint);
    return false;
}

template <int kNumber>
bool Checkpoint() {
    return !game_CheckLoadAbort() || AbortedAt(kNumber);
}

// A mission that ends while a client still loads it is followed by the next. That is `checkpoint`, giving up one more.
bool GoesOnAfter(ClientWait wait, int checkpoint) {
    if (wait == ClientWait::kArrived) return true;
    if (wait == ClientWait::kMissionEnded) {
        state_Switch(&kGameLoopState);
        return AbortedAt(checkpoint);
    }
    Abandon(wait == ClientWait::kDisconnected ? MissionCode::kFirstDisconnect : MissionCode::kLeft);
    return AbortedAt(checkpoint + 1);
}

// Before anything is loaded

// A connection that hears nothing for the length of a load is given up.
void KeepConnections() {
    server_PumpNetwork();
    client_PumpSession();
    vhu_Update();
}

void ResetNetworkCounters() {
    game_RestartTickCounters();
    net_ResetCounters();
    net_InitStatsRecord();
    vhu_Update();
}

void SendConnectionId() { net_SendToHost(ClientConnectionId{.id = net_GetLocalConnectionId()}); }

void AskForFireteams() {
    net_SendToHost(ClientRequestFireteamInfo{});
    net_Pump();
}

void OpenPositionHistory() { trackrec_Open(sys_StartSwitches.position_history); }

void BeginHosting() {
    wordfilter_Load("filter.txt");  // so that a change counts while the server runs on, here and below
    server_LoadPcidBans();
    server_TellMissionStart();
    met_StateTimesSetState(ServerPhase::kLoading);
    ++Server.missions_started;
    if (const MissionInfo* entry = server_MissionCycleCurrent()) NetGame.game_type = entry->game_type;
}

void ForgetLastMission() {
    game_LoadAborted = false;
    client_FreeServerRecords();
    server_FreeMissionLists();
    cmap_ForgetPlans();
    GLib::Log(Ghw::kLogBreak);
    GLib::Log("Zuviro_Reziz()\n");
    sys_PumpMessages();
    Mouse_CenterCursor();
    render_SetViewport(0, 0, HudScreen.width, HudScreen.height);
    math_SeedMissionStreams();
}

void RestoreNothingOnReset() { GLib::SetResetCallback(nullptr, nullptr); }
void RestoreLevelOnReset() { GLib::SetResetCallback(vid_OnDeviceLost, vid_OnDeviceReset); }

// Half a dozen paths are made from the name, and it may come from a host or a mission.
bool CheckMissionName() {
    RunningMissionName = GameRecord.mission_file;
    if (str_IsPlainFileName(GameRecord.mission_file)) return true;
    sys_ReportError("\"%s\" is no name for a mission file", RunningMissionName.c_str());
    return BadMission();
}

// Its texts, its script, its cinematics: what belongs to a mission lies where the mission does.
void FindItsOtherFiles() { file_SetLooseName(GameRecord.loose_file ? GameRecord.mission_file : ""); }

void ApplySettings() {
    cfg_ApplyToGame();
    if (NetGame.is_host) client_ApplyRealismOptions();
    RenderContext.cube_detail = std::min(GameCfg.quality.object_polydetail, 2);
    render_ResetTransforms(1024);
    render_SetAspect(GameCfg.quality.display_16x9 != 0);
    sys_PumpMessages();
}

// What he took in an armoury is gone. A mission that arms him itself does so when it has loaded.
void RenewLoadout() {
    const LoadoutText& own = profile_ActiveLoadouts().start;
    GameRecord.loadout = own.empty() ? profile_DefaultLoadout() : own;
}

// The session's record tells the players the mission's name and its game type before it is loaded.
bool ReadHeaderAhead() {
    if (game_IsProject()) {
        if (const auto header = npz_ReadHeader(GameRecord.mission_file, GameRecord.loose_file))
            BmsHeader.name = header->name;
        return true;
    }
    if (!mission_Open(GameRecord.mission_file, GameRecord.loose_file)) return BadMission();
    NetGame.game_type = mission_GameType(BmsHeader);
    return true;
}

void LoadMissionStrings() { game_LoadMissionStrings(GameRecord.mission_file); }

bool TakeMissionOfHost() {
    if (ClientSession.disconnected) return Abandon(MissionCode::kFirstDisconnect);
    if (game_LoadAborted) return Abandon(MissionCode::kLeft);
    NetGame.game_type = SessionInfo.game_type;
    GameRecord.mission_file = SessionInfo.mission_file;
    if (!CheckMissionName()) return false;
    file_SetLooseName({});
    GameRecord.loose_file = !file_Exists(GameRecord.mission_file);
    FindItsOtherFiles();
    return true;
}

void TellOnlineService() {
    vhu_SendHostUpdate();
    met_ReportId();
}

void LoadParticles() {
    ptl_LoadAll();
    vid_DrawLoadProgress(2);
    ptl_ResolveStockEffects();
    vid_DrawLoadProgress(4);
    weather_Reset();
}

// What the mission's start destroys is as old as the mission.
void BeginRun() {
    MissionRun = {};
    gameTick = 0;
    missionTimer = -1;
    input_ClearActionQueues();
    input_KeyEventMask = 0;
}

// The world

void ChooseTextureDetail() { modelgpm_SetTextureDetail(GameCfg.quality.object_texdetail); }

void SetUpOwnPlayer() {
    if (!PreviousMission.player_carried) server_SetupLocalPlayer();
}

bool LoadWorld() { return game_LoadWorld(g_kind) || BadMission(); }

void SetTimeLimit() {
    if (!game_IsCoop(NetGame.game_type) && ServerSettings.time_limit != 0)
        missionTimer = ServerSettings.time_limit * kTicksPerMinute;
}

void LoadAvatars() {
    const bool known = BmsHeader.camouflage <= Camouflage::kArctic;
    combo_SetupModel(known ? static_cast<CamoKind>(BmsHeader.camouflage) : CamoKind::kDesert);
}

bool ReceiveWorld() {
    if (!GoesOnAfter(client_WaitMissionData(), 1)) return false;
    if (!game_LoadTerrain(g_kind)) return BadMission();
    vid_DrawLoadProgress(26);
    LoadAvatars();
    if (!GoesOnAfter(client_WaitBeginPlay(), 3)) return false;
    game_SetWind();
    LoadMissionStrings();
    return true;
}

void CountVehicleBudgets() {
    spawn_FreeMarkerBudgets();
    for (const VehicleDcb& object : dcb_Vehicles()) {
        if (dcb_IsVehicle(object)) spawn_MarkerBudgetAdd(object);
    }
}

void LogMission() {
    const LoadingTexts texts = load_GetGameTypeText(false);
    Ghw::Printf("Mission:\"%s\" - \"%s\" - \"%s\" - \"%s\"\n", GameRecord.mission_file.c_str(), texts.server.c_str(),
                texts.mission.c_str(), texts.game_type.c_str());
}

void LoadPathNodes() { ainode_Load(GameRecord.mission_file); }

// Definitions and objects

void LoadSounds() {
    const ExpansionFiles& expansion = sys_ExpansionFiles();
    const std::string_view files[kSoundBanks] = {expansion.language_sound_triggers, expansion.sound_triggers, "",
                                                 "gamelocl.lwf", "game.lwf"};
    for (int bank = 0; bank < kSoundBanks; ++bank) {
        if (!files[bank].empty()) sfx_LoadBank(files[bank], bank);
    }
    sfx_LoadMissionVoices();
    sfx_ResolveProfiles();
}

void LoadWeapons() {
    ammo_LoadDefs("ammo.def");
    vid_DrawLoadProgress(34);
    wpn_ResetTable();
    wpn_LoadDefs("weapon.def", kTextSeed);
}

void StartMusic() {
    if (NetGame.has_local_player) {
        music_Play(sys_ExpansionFiles().game_music_bank, sys_ExpansionFiles().game_music_script, "music");
        music_SetVolume(GameCfg.music_volume);
    } else {
        music_Stop();
    }
    for (int variable = 1; variable <= kMusicVariables; ++variable) music_SetVar(variable, 0);
    music_SetVar(kMusicVarMission, BmsHeader.music_value);
    music_SetVar(kMusicVarHealth, 100);
}

void LoadPowerups() {
    if (!powerup_LoadDefs("powerup.def")) sys_ErrLog("Unable to load powerup.def");
}

void PrepareWeapons() {
    wpn_PreloadSounds();
    ammo_PreloadSounds();
    wpn_ResolveSpecialItems();
    wpn_InitScopeViews();  // it flies trial rounds, so the drag must have been worked out
}

// The record of the local player still has the last mission's soldier, or none.
int TeamOfOwnSoldier() {
    const DCB* soldier = player_FindOwnDcb();
    return soldier ? soldier->team : 1;
}

void SendLoadout(int slot_number) {
    const int team = TeamOfOwnSoldier();
    const int char_class = loadout_AllowedClass(profile_ActiveLoadouts().sides[game_SideOfTeam(team)].char_class);
    net_Pump();
    vhu_Update();
    client_SendLoadout(slot_number, team, char_class, GameRecord.loadout);
}

void ChooseSideLoadout() {
    SideLoadouts& side = profile_ActiveLoadouts().sides[game_SideOfTeam(TeamOfOwnSoldier())];
    GameRecord.loadout = side.ListOf(loadout_AllowedClass(side.char_class));
}

// In place of the profile's, or of what this mission would have given him.
void KeepCarriedLoadout() {
    if (PreviousMission.player_carried) GameRecord.loadout = CarriedKit.loadout;
}

void SendFirstLoadout() { SendLoadout(kPrimaryWeaponSlot); }
void SendHeldLoadout() { SendLoadout(LocalPlayer.wanted_slot); }

void ClearEffects() {
    light_ClearAll();
    scar_InitHeap();
    wash_Reset();
    debris_Clear();
    ptl_SetWaterLevel(EnvDef.water_level, EnvDef.water_level != 0);
}

void ChooseHudColor() { hud_SetColours(GameRecord.hud_color_index); }

// Graphics

void CheckFreeMemory() {
    if (mem_GetStats().used_bytes + kLeastFreeHeap <= kMainHeapBytes) return;
    sys_AddError(LoadError::kTooMuchMemory, "Remove some object types and re-export", "Mission is too large");
}

void CreateLevelBuffers() {
    vid_BeginLevel(52);
    vid_DrawLoadProgress(60);
    KeepConnections();
    vid_LoadLevelSteps(62);
}

void LoadLevelTextures() { vid_LoadLevelResources(72); }

void LoadFontsAndBox() {
    game_LoadFonts();
    ui_CreateStdBox();
}

bool ShowLoadErrors() {
    if (!load_ShowErrors()) return true;
    Abandon(sys_StartSwitches.serve_only ? MissionCode::kBadMission : MissionCode::kLeft);  // a server passes it over
    return AbortedAt(8);
}

// The players

void BeginPlaying() {
    MissionState = MissionCode::kRunning;
    game_Flags.Clear({GameFlag::kUnlimitedAmmo, GameFlag::kUnnoticedPlayer});
    AreaViewFlags = 0;
    input_ClearState();
    OverlayState.pages = {};
    OverlayState.advanced_statistics = false;
}

// The clocks come first: the input layer notes the time.
void StartClocksAndInput() {
    WorldTicks = 0;
    SessionClock = {};
    key_Init();
}

// Without a soldier there would be nothing to see, and no menu.
bool InitLocalPlayer() { return player_initPlayer() || NetGame.networked || BadMission(); }

// Only what is not hidden is listed, and he stays hidden until the host has let him in.
void ListObjectsForCollision() {
    DCB* soldier = LocalPlayer.dcb;
    if (soldier) soldier->flags.Clear({DcbFlag::kIndoors, DcbFlag::kHidden});
    if (soldier) soldier->interior_refs[0] = 0;
    collide_BuildLists();
    if (soldier) soldier->flags.Set(DcbFlag::kHidden);
}

void ResetCamera() {
    if (LocalPlayer.dcb) camera_Reset(GameRecord.chase_view ? kCameraChase : kCameraFirstPerson);
}

// The script's first pass may set the sky, which then is so from the first frame on.
void StartScriptAndSky() {
    env_ResetTargets();
    if (Restart()) wac_RenewGlobals();
    wac_Load(Restart() || PreviousMission.ended_with == MissionCode::kNextMission);
    env_SnapToTargets();
    polytrn_SetLightColors(EnvDef.light.output, EnvDef.ambient.output);
}

void AskToContinue() {
    if (load_HasOwnPicture()) load_WaitForContinue();
}

void LetMissionRun() {
    vid_ReleaseLoadScreen();
    Server.mission_running = true;
    server_CountMissionObjects();
    input_TakeMouse();
}

// The last touches

void ClearCinematic() {
    cine_Clear();
    cine_FreeFonts();
}

void StartCinematic() {
    if (LoadRequest.pending) return;
    cine_Start(sys_ChangeExt(FileExt("cin"), GameRecord.mission_file));
    cine_Frame();
}

void HideTip() {
    const TipCounts counts = First() ? TipCounts() : TipPanel.counts;
    const bool has_come_to_watch = Spectator.on && TipPanel.tip == Tip::kSpectator;  // and has yet to read how
    if (!has_come_to_watch) TipPanel = {};
    TipPanel.counts = counts;
}

void LinkPortals() {
    render_CollectPortalMarkers();
    render_LinkPortals();
}

void BlackenFirstFrames() { render_StartFrames = kBlackFrames; }

void ReportRunning() {
    met_StateTimesSetState(Server.start_delay > 0 ? ServerPhase::kStartDelay : ServerPhase::kRunning);
}

void AllowSaves() {
    // A mission that says 0 allows one, on purpose.
    MissionCounters.saves_left = MissionCounters.saves_allowed =
        std::clamp<uint8_t>(BmsHeader.saves_allowed, 1, kMostSaves);
}

void AskForSavedGame() {
    if (LoadRequest.pending && !NetGame.networked) client_SendMissionStartRequest();
    overlay_SaveLoadError();
}

void ListTakeovers() {
    psp_ResetList();
    spawn_CollectRespawnables();
}

void RecordPlayers() {
    for (const PersonDcb& person : dcb_People()) {
        if (game_IsRecorded(person)) trackrec_AddPlayer(person);
    }
}

// Only one pump: the answer to a request for a saved game must wait for the first tick.
void EnterGame() {
    sys_PumpMessages();
    // The host went on to the next mission while the last steps ran: the first tick follows him.
    if (ClientSession.mission_ended) {
        MissionState = MissionCode::kRestart;
        return;
    }
    client_SendEnterGame();
    net_Pump();
    sys_PumpMessages();
}

void WaitForWelcome() {
    key_ClearEvents();
    client_WaitWelcome();
}

void Complete() {
    vhu_Update();
    GLib::Log("Mission loading complete\n");
    menu_PrepareInGame();
    game_MissionStarted = true;
}

constexpr SessionStep kStartSteps[] = {
    // The session.
    {Always, ResetNetworkCounters},
    {Playing, SendConnectionId},
    {Recording, OpenPositionHistory},
    {Host, BeginHosting},
    {Client, AskForFireteams},
    {Always, ForgetLastMission},
    {First, RestoreNothingOnReset},
    {Host, CheckMissionName},
    {Host, FindItsOtherFiles},
    {First, ApplySettings},
    {Restart, RenewLoadout},
    {All<Host, Networked>, ReadHeaderAhead},
    {Host, LoadMissionStrings},
    {Always, game_ExchangeSessionInfo},
    {Client, TakeMissionOfHost},
    {Host, net_Pump},
    {Playing, AskForFireteams},
    {Always, stats_GameSummary},
    {First, load_DrawLoadingScreen},
    {Always, game_SetupSessionRecord},
    {All<Host, Networked>, server_ResetPlayerScores},
    {Always, client_SetupPlayerSlots},
    {All<Host, Online>, vhu_SendHostUpdate},
    {Always, Progress<1>},
    {All<First, Playing>, LoadParticles},
    {Always, BeginRun},
    {Networked, KeepConnections},

    // The world.
    {First, modelgpm_UnloadAll},
    {First, combo_ForgetModels},
    {Dedicated, modelgpm_KeepNoGeometry},
    {Always, ChooseTextureDetail},
    {All<First, Alone>, SetUpOwnPlayer},
    {Always, Progress<7>},
    {Host, LoadWorld},
    {All<Host, Networked>, SetTimeLimit},
    {All<First, Host>, LoadAvatars},
    {Client, ReceiveWorld},
    {Always, CountVehicleBudgets},
    {Always, LogMission},
    {Always, LoadPathNodes},
    {Always, game_SetSkyAndClock},
    {Networked, KeepConnections},
    {Always, Progress<30>},

    // Definitions, models and objects.
    {Always, animmap_Init},
    {First, LoadSounds},
    {First, LoadWeapons},
    {Restart, wpn_ResetAnimObjects},
    {Always, game_EnableMissionItems},
    {Always, Progress<35>},
    {First, Checkpoint<5>},
    {Always, item_ResolveSounds},
    {Always, StartMusic},
    {Always, ai_ResetAll},
    {All<Host, game_IsProject>, mission_PlaceOnTerrain},
    {Always, mission_InitAllObjects},
    {Always, Progress<38>},
    {Always, LoadPowerups},
    {Always, sky_LoadModels},
    {Always, rounds_Init},
    {Always, hud_LoadFxDef},
    {Always, PrepareWeapons},
    {All<Client, Playing>, ChooseSideLoadout},
    {All<Client, Playing>, SendFirstLoadout},
    {Always, optics_InitSizes},
    {Always, Progress<41>},
    {Always, ClearEffects},
    {Always, game_NameMissionObjects},
    {Always, game_SettleObjects},
    {First, ChooseHudColor},
    {Always, client_ClearMissionValues},
    {Always, msg_ClearAllLines},
    {Networked, KeepConnections},
    {Always, hud_ResetOverlays},

    // The level's graphics.
    {First, Checkpoint<6>},
    {First, Progress<50>},
    {First, CheckFreeMemory},
    {All<First, Playing>, CreateLevelBuffers},
    {Always, RestoreLevelOnReset},
    {First, Checkpoint<7>},
    {First, Progress<70>},
    {All<First, Networked>, KeepConnections},
    {All<First, Playing>, LoadLevelTextures},
    {First, Progress<90>},
    {First, LoadFontsAndBox},
    {All<First, Networked>, KeepConnections},
    {First, ShowLoadErrors},
    {First, Progress<95>},

    // The players.
    {Always, BeginPlaying},
    {Always, event_InsertionsClear},  // the start events may send for one
    {Host, event_RunStartEvents},
    {Host, mission_InitGroupCounts},
    {Host, server_InitMissionCounters},
    {Always, StartClocksAndInput},
    {Alone, KeepCarriedLoadout},
    {Always, server_CreatePlayerObjects},
    {All<Networked, Playing>, ChooseSideLoadout},  // a playing host has his soldier only now
    {Playing, InitLocalPlayer},
    {All<Networked, Playing>, SendHeldLoadout},
    {Always, ResetCamera},
    {Always, input_Reset},
    {Always, ListObjectsForCollision},
    {Always, StartScriptAndSky},
    {Always, game_StartObjectEffects},
    {First, Progress<100>},
    {All<First, Alone>, AskToContinue},
    {Always, LetMissionRun},
    {Always, stats_GameSummary},  // now that the targets and flags are counted

    // The last touches.
    {Always, ClearCinematic},
    {All<First, Alone>, StartCinematic},
    {Always, game_ResolveItemEffects},
    {Always, powerup_ResetAll},
    {Always, HideTip},
    {Always, trail_InitPool},
    {Always, dcb_BuildObjectiveList},
    {Always, dcb_BuildFarpList},
    {First, LinkPortals},
    {Always, render_FlagOccluderKinds},
    {Always, BlackenFirstFrames},
    {Host, ReportRunning},
    {All<Host, Online>, TellOnlineService},  // with the time of day
    {Host, vehicle_SettleAll},
    {Always, AllowSaves},
    {Always, game_FindDefenders},
    {Always, AskForSavedGame},
    {Always, spawn_Rebuild},  // his guests ask too whom a rearming pad serves
    {Host, ListTakeovers},
    {Recording, RecordPlayers},
    {Playing, profile_SelectSideLoadout},
    {Playing, EnterGame},
    {Client, WaitForWelcome},
    {Always, Complete},
};

}  // namespace

void Zuviro_Reziz(StartKind kind) {
    g_kind = kind;
    game_RunSteps(kStartSteps);
}

bool game_CheckLoadAbort() {
    sys_PumpMessages();
    while (const std::optional<KeyEvent> event = key_GetEvent()) game_LoadAborted |= event->key == kKeyEscape;

    const bool quits = sys_QuitFlag || MissionState == MissionCode::kQuit;
    game_LoadAborted |= quits;
    if (game_LoadAborted) Abandon(quits ? MissionCode::kQuit : MissionCode::kLeft);
    return game_LoadAborted;
}

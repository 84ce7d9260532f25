// program/startup.cpp
#include "program/startup.h"

#include <cinttypes>
#include <cstdio>

#include "ai/ai_record.h"
#include "audio/music.h"
#include "audio/sound_profiles.h"
#include "audio/sound_system.h"
#include "browser/external_url.h"
#include "browser/word_filter.h"
#include "characters/soldier.h"
#include "code/ammo/ammodef.h"
#include "code/avatars/avatars.h"
#include "code/avatars/charattr.h"
#include "code/classes/world_classes.h"
#include "code/classtables.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/powerup.h"
#include "core/crash/crash_dump.h"
#include "core/error_log.h"
#include "core/files/expansion.h"
#include "core/files/file.h"
#include "core/files/file_copy.h"
#include "core/math/math.h"
#include "core/memory/mem.h"
#include "core/memory/memory_status.h"
#include "core/release_marks.h"
#include "core/sys.h"
#include "core/text/text.h"
#include "effects/particle_system.h"
#include "glib/glib.h"
#include "glib/images/image_import.h"
#include "hud/marks/name_tags.h"
#include "loop/saves/saved_object.h"
#include "menus/game_data.h"
#include "menus/menu_states.h"
#include "netgame/net_game.h"
#include "netgame/online/gate.h"
#include "picture/video/video.h"
#include "picture/video/video_test.h"
#include "platform/code_page.h"
#include "platform/dialogs/box.h"
#include "platform/files.h"
#include "platform/gfx/device.h"
#include "platform/memory.h"
#include "platform/time.h"
#include "platform/window.h"
#include "program/command_line.h"
#include "program/loop.h"
#include "program/timer.h"
#include "server/administration/admin.h"
#include "server/administration/bans.h"
#include "session/input/force_feedback.h"
#include "session/input/joystick.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/overlays.h"
#include "session/score/score_rules.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/profile.h"
#include "settings/weapon_list.h"
#include "tarn/tarn_np_manager.h"
#include "vehicles/vehicle_classes.h"
#include "weapons/ordnance.h"

namespace {

constexpr uint32_t kLeastFreeMb = 140;
constexpr uint32_t kDriverRestMs = 100;  // for a driver to finish what it was told

constexpr char kLowMemoryWarning[] =
    "Warning:  Less than 140 MB of memory is free.\r\n"
    "You may have to reduce video detail settings in the game in order to play the game.";

void sys_ExitHook() { MissionState = MissionCode::kQuit; }

// The box comes first: it does not wait, and a broken driver may hang.
void sys_CrashHook(bool dump_saved) {
    pl_BoxAfterFault("Program Error", dump_saved ? "SYSDUMP.TXT saved" : "SYSDUMP.TXT not saved");
    vid_Shutdown();
}

void sys_ShutdownHook() {
    if (NetGame.manager != nullptr) NetGame.manager->FlushLogs();
}

void InstallHooks() {
    SysBlock.exit_hook = sys_ExitHook;
    SysBlock.crash_hook = sys_CrashHook;
    SysBlock.shutdown_hook = sys_ShutdownHook;
    SysBlock.dump_hook = sys_DumpGameState;
}

// A server leaves the file alone: its host may have changed it for the next start.
bool KeepSettings() { return sys_StartSwitches.serve_only || cfg_Write(); }

bool StartCore() {
    if (!mem_InitMainHeap() || !mem_InitTempHeap()) {
        sys_EarlyErrorBox(EarlyError::kNoHeap);
        return false;
    }
    math_InitSinTable();
    key_InitQueue();
    file_Init();
    return true;
}

void StartControllers() {
    joy_Init();
    if (!ff_Init()) GameCfg.force_feedback = false;
    ff_SelectDevice(nullptr);
    ffb_Init();
}

void MountArchives() {
    sys_ScanExpansions();
    sys_ExpansionFolder = sys_StartSwitches.expansion;
    sys_CheckExpansion();
    if (!sys_MountArchives()) {
        sys_EarlyErrorBox(EarlyError::kNoArchive);
        sys_FatalExit();
    }
    if (sys_StartSwitches.folders_first) file_SetFoldersFirst(true);
}

void LoadPlayerChoices() {
    wpndef_Load();
    cfg_Load();  // again: its weapon keys are matched against the list that was just read
    combo_LoadDefs();
    profile_Load();
}

// Or he would only find his name, his keys and the missions that he has won gone.
void TellOfFilesSetAside() {
    if (sys_StartSwitches.serve_only || sys_SetAsideNote.empty()) return;
    pl_Box({.caption = sys_TitleText, .text = std::exchange(sys_SetAsideNote, {}), .kind = PlBoxKind::kWarning});
}

void WarnOfLowMemory() {
    if (pl_MemoryStatus().available_commit >> 20 >= kLeastFreeMb) return;
    pl_Box({.caption = sys_TitleText, .text = kLowMemoryWarning, .kind = PlBoxKind::kWarning});
}

bool ChooseVideoDevice() {
    if (!vid_InitDeviceList() || !vid_ListDevices()) return false;
    const bool needs_test = !sys_StartSwitches.serve_only && (sys_StartSwitches.video_test || vid_DeviceChanged());
    if (needs_test && !vid_RunVideoTest()) return false;
    cfg_ValidateResolution();
    return true;
}

void LoadGate() {
    vhu_LoadGateFile();
    if (!sys_StartSwitches.dev_gate_address.empty()) VhuGate.server_address = sys_StartSwitches.dev_gate_address;
    if (sys_StartSwitches.dev_gate_port != 0) VhuGate.server_port = sys_StartSwitches.dev_gate_port;
}

void RegisterClasses() {
    worldobj_RegisterClasses();
    save_RegisterClasses();
    ord_RegisterClasses();
    ai_RegisterClasses();
    aiveh_RegisterClasses();
    soldier_RegisterClasses();
}

// The settings keep what the device could really do.
bool SetDisplayMode() {
    sys_StartSwitches.antialias_level = GameCfg.quality.antialias_mode;
    if (!vid_SetDisplayMode(GameCfg.game_res)) return false;
    GameCfg.game_res = VideoSystem.mode;
    GameCfg.quality.antialias_mode = VideoSystem.antialias;
    return true;
}

void TakeOverTheScreen() {
    sys_PumpMessages();
    sys_ShowLoadingImage();
    Mouse_HideCursor();
    key_ForceLockKeys();
    sys_PumpMessages();
}

void StartSound() {
    if (sys_StartSwitches.serve_only) return;
    const auto lock = sys_LockSound();
    snd_Start({GameCfg.audio_channels, GameCfg.audio_rate});
}

void StartAdministration() {
    server_LoadBans();
    admin_LoadConfig("admin.cfg");
    if (GameCfg.remote_admin_port != 0) admin_Listen(GameCfg.remote_admin_port);
}

// The two lines are all that the host of a server without a display sees of a good run.
void RunStates() {
    const std::string with = sys_ExpansionFolder.empty() ? "" : " with the expansion \"" + sys_ExpansionFolder + '"';
    std::printf("%s %s is running%s.\n", sys_TitleText, sys_VersionText, pl_ToUtf8(with).c_str());
    if (!sys_StartSwitches.serve_only && !pl_HasDisplay()) std::printf("It has no display: nobody can see it.\n");
    std::fflush(stdout);
    state_Run(kMainMenuState);
    std::printf("%" PRIu64 " ticks and %" PRIu64 " frames.\n", state_Totals.ticks, state_Totals.frames);
}

void StopSound() {
    snd_StopAll();
    music_Close();
    pl_Sleep(kDriverRestMs);
    sys_StopSound();
    pl_Sleep(kDriverRestMs);
}

void StopControllers() {
    ffb_Clear();
    ff_StopAll();
    ffb_Shutdown();
    ff_Shutdown();
    joy_Shutdown();
}

void StopVideo() {
    vid_Shutdown();
    sys_PumpMessages();
    pl_Sleep(kDriverRestMs);
}

void WriteLastLogs() {
    const MemoryExtremes memory = sys_MemoryExtremes();
    sys_ErrLog(text_Format("Total Memory Used: %iMb", {(memory.most_page_file - memory.least_page_file) >> 20}));
    if (sys_IsErrLogOn()) server_WritePuntLog();
}

}  // namespace

void sys_GameMain() {
    SysBlock.dump_file = "SYSDUMP.TXT";
    cfg_Load(CfgMistakes::kReported);
    if (GameCfg.windowed) sys_StartSwitches.windowed = true;
    score_CreateRules();
    dcb_PoolsAlloc();

    if (sys_Init()) {
        charattr_Load();
        OverlayState.friendly_tags = static_cast<int32_t>(TagMode::kFull);
        RunStates();
    }

    const bool kept = KeepSettings();
    sys_Shutdown();
    if (!kept) pl_Box({.caption = sys_TitleText, .text = kNothingKept, .kind = PlBoxKind::kWarning});
    pl_Delete("activesrvr.txt");
    dcb_PoolsFree();
    score_FreeRules();
    mnu_LaunchPendingURL();
}

bool sys_Init() {
    if (!StartCore()) return false;
    StartControllers();
    sys_PumpMessages();
    sys_ReleaseMarks = sys_ReadReleaseMarks();
    wordfilter_Load("filter.txt");  // a loose file: no archive is mounted yet
    SysBlock.block_screen_saver = true;

    MountArchives();
    data_LoadTexts();
    LoadPlayerChoices();
    TellOfFilesSetAside();
    WarnOfLowMemory();
    if (sys_QuitFlag || !ChooseVideoDevice()) return false;
    LoadGate();
    RegisterClasses();
    data_LoadItems();

    InstallHooks();  // until here nobody hears of the window being closed
    if (sys_QuitFlag || !SetDisplayMode()) return false;
    TakeOverTheScreen();
    StartSound();
    sys_PumpMessages();
    vid_ComputeBudgets();
    vid_RecreateDynamicBuffers();

    missionlist_Build();
    hiscore_Load();
    StartAdministration();
    return true;
}

void sys_Shutdown() {
    sys_TrackMemoryStatus();  // while the game still holds all that it took
    menu_Shutdown();
    missionlist_Free();
    vid_LostDevice();
    sfx_FreeProfiles();
    SysBlock.exit_hook = nullptr;
    powerup_FreeDefs();
    ammo_FreeAll();
    item_FreeAll();

    StopSound();
    ptl_DestroyManager();
    StopControllers();
    StopVideo();
    net_Shutdown();
    admin_Close();
    server_SaveBans();

    Mouse_ShowCursor();
    sys_RestoreLockKeys();
    WriteLastLogs();
    sys_UnmountArchives();
}

void sys_ShowLoadingImage() {
    PffImage picture;
    if (GLib::GetDevice() == nullptr || ImportPCXFromPff32(picture, "loading.pcx") != ImportResult::kOk) return;
    GLib::GetDevice()->PresentPicture(picture.pixels, picture.width, picture.height);
}

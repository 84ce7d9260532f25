// menus/game_data.cpp
#include "menus/game_data.h"

#include <optional>
#include <string>
#include <utility>

#include "audio/music.h"
#include "audio/sound_profiles.h"
#include "audio/sound_system.h"
#include "code/avatars/avatars.h"
#include "code/avatars/charattr.h"
#include "code/items/itemdef.h"
#include "core/files/expansion.h"
#include "core/files/file.h"
#include "core/files/seeds.h"
#include "core/sound_lock.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "effects/particle_system.h"
#include "hud/layout.h"
#include "menus/menu.h"
#include "menus/menu_states.h"
#include "picture/video/video.h"
#include "session/game_text.h"
#include "session/input/key_actions.h"
#include "settings/game_cfg.h"
#include "settings/key_list.h"
#include "settings/mission_list.h"
#include "settings/profile.h"
#include "settings/weapon_list.h"

namespace {

constexpr int kSpareItems = 256;
constexpr uint32_t kStringTableOwner = 4096;

std::optional<std::string> g_noted_expansion;

std::unique_ptr<TextTable> LoadNeededTable(const char* file, const char* complaint) {
    std::unique_ptr<TextTable> table = text_LoadResource(file, kStringTableOwner);
    if (!table) sys_FatalError(complaint);
    return table;
}

void MountExpansion(std::string_view folder) {
    ptl_DestroyManager();  // the next mission's start reads the effects of this one
    sys_UnmountArchives();
    file_ClearSearchFolders();
    sys_ExpansionFolder = folder;
    sys_CheckExpansion();
    if (sys_MountArchives()) return;
    sys_EarlyErrorBox(EarlyError::kNoArchive);
    sys_FatalExit();
}

}  // namespace

void data_LoadTexts() {
    GameTexts.errors = text_LoadResource("gameerr.bin", kStringTableOwner);
    if (!GameTexts.errors) sys_EarlyErrorBox(EarlyError::kNoErrorStrings);
    GameTexts.main = LoadNeededTable("gametext.bin", "Unable to load game strings");
    GameTexts.menu = text_LoadResource("game.bin", kStringTableOwner);
    GameTexts.voice_macros = LoadNeededTable("vmacros.bin", "Unable to load voice macro strings");
    GameTexts.key_help = LoadNeededTable("keyhelp.bin", "Unable to load keyboard map strings");
    input_OrderActionsById();
    keys_BuildList();
}

void data_LoadItems() {
    sfx_LoadProfiles("SndProf.def");  // first: the items name them
    if (!item_LoadAll("items.def", kTextSeed)) sys_FatalError("Unable to load items.def");
    item_LoadNames(GameTexts.main.get());
    item_Grow(kSpareItems);
    item_LinkHandlers();
}

void data_SwitchExpansion(std::string_view folder) {
    hiscore_Save();
    const std::string wanted(folder);  // it may lie in what is unloaded
    MountExpansion(wanted);
    HudPos = {}, HudFxModels = {};  // the next mission's start reads the layout of this one
    vid_ApplyFilterLevel();         // reads the effect files anew
    data_LoadTexts();
    if (Menu.browser) {
        mnu_UpdateCaches();
        Menu.browser->LoadDefines("menu_style.mns");
    }
    cfg_LoadWeaponList();
    charattr_Load();
    combo_LoadDefs();
    profile_Load();
    profile_CopyStartValues();  // the texts have brought the default keys
    missionlist_Build();
    hiscore_Load();
    data_LoadItems();
}

void data_NoteExpansion() { g_noted_expansion = sys_ExpansionFolder; }

void data_RestoreExpansion() {
    const std::optional<std::string> noted = std::exchange(g_noted_expansion, std::nullopt);
    if (noted && !str_EqualNoCase(*noted, sys_ExpansionFolder)) data_SwitchExpansion(*noted);
}

void data_ReloadFromMenu(std::string_view folder) {
    cfg_Write();
    music_Close();
    Menu.music_started = false;
    snd_StopAll();
    Menu.destroy_on_leave = true;
    kMainMenuState.leave();
    data_SwitchExpansion(folder);
    kMainMenuState.enter();
}

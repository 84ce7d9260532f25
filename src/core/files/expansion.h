// core/files/expansion.h
//
// Expansions, and the set of archives that the game's data comes from. An expansion NAME is the folder
// "expansion\NAME" with the archive "NAME.pff" in it; its files win over the game's own.
//
// To switch: sys_UnmountArchives, set sys_ExpansionFolder, sys_CheckExpansion, sys_MountArchives.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

inline constexpr size_t kMaxExpansions = 16;           // further folders are not listed
inline constexpr size_t kMaxExpansionNameLength = 31;  // a folder with a longer name is no expansion

struct ExpansionInfo {
    std::string display_name;  // at most 63 characters
    std::string folder;
    std::string description;  // at most 271
};

// What follows from the active expansion, or from there being none.
struct ExpansionFiles {
    uint32_t version = 0;  // players who join must have the same
    std::string menu_music_bank = "MENUMUS.SBF";
    std::string menu_music_script = "MENUMUS.BIN";
    std::string game_music_bank = "GAMEMUS.SBF";
    std::string game_music_script = "GAMEMUS.BIN";
    std::string language_sound_triggers;
    std::string sound_triggers;
};

extern std::string sys_ExpansionFolder;  // the active expansion; empty when there is none
extern std::vector<ExpansionInfo> sys_ModList;

// Whether there is one of that name, listed or not. Safe with any text.
bool sys_IsExpansionInstalled(std::string_view name);

// Fills sys_ModList. Leaves the file layer without search folders and without a primary archive.
void sys_ScanExpansions();

// Empties sys_ExpansionFolder unless that expansion is there, then sets its files, its search folder and its string
// table as the override. True when the override table loaded.
bool sys_CheckExpansion();
const ExpansionFiles& sys_ExpansionFiles();

// Mounts what there is of these, in slots 0 to 4: the expansion's "NAMEL.pff" and "NAME.pff", "language.pff",
// "localres.pff", "resource.pff". False when there is none.
[[nodiscard]] bool sys_MountArchives();
void sys_UnmountArchives();

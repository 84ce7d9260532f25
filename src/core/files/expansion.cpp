// core/files/expansion.cpp
#include "core/files/expansion.h"

#include <algorithm>
#include <array>

#include "core/error_log.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "core/files/pff.h"
#include "core/text/strings.h"
#include "core/text/text.h"

// Finds the installed expansions, makes one of them active and mounts the game's archives. The
// scan fills the list with each expansion's name and description. The check takes the folder named
// here, falls back to the plain game when it is not installed, and sets the file names and the two
// archive paths of the expansion. Those paths take effect only when the archives are mounted
// afterwards.
std::string sys_ExpansionFolder;
std::vector<ExpansionInfo> sys_ModList;

namespace {

constexpr size_t kMaxDisplayNameLength = 63;
constexpr size_t kMaxDescriptionLength = 271;

// A slot indexes both arrays below and is also the number given to file_SetArchive, so this order
// and that of the paths must agree.
enum ArchiveSlot { kExpansionLanguage, kExpansionMain, kLanguage, kLocalResources, kResources, kMountedSlots };

// An empty path mounts nothing.
std::array<std::string, kMountedSlots> g_archive_paths = {"", "", "language.pff", "localres.pff", "resource.pff"};
std::array<PffArchive*, kMountedSlots> g_mounted{};
ExpansionFiles g_files;

std::string FolderOf(const std::string& name) { return "expansion\\" + name; }
std::string PathIn(const std::string& name, const std::string& file) { return FolderOf(name) + '\\' + file; }
std::string MainArchiveOf(const std::string& name) { return PathIn(name, name + ".pff"); }
std::string LanguageArchiveOf(const std::string& name) { return PathIn(name, name + "L.pff"); }

// The table may lie loose in the expansion's folder, or in the later of its two archives.
std::unique_ptr<TextTable> LoadTableOf(const std::string& name) {
    const FoldersFirstScope folders_first;
    // The folders set before are not restored. After a scan, the active expansion's folder is
    // missing until sys_CheckExpansion adds it again.
    file_ClearSearchFolders();
    file_AddSearchFolder(FolderOf(name));
    PffArchive* archive = pff_Open(LanguageArchiveOf(name));
    if (!archive) archive = pff_Open(MainArchiveOf(name));
    file_SetPrimaryArchive(archive);

    std::unique_ptr<TextTable> table = text_LoadResourceKeep(name + ".bin");

    file_ClearSearchFolders();
    // The file layer lets go of the archive before it is closed.
    file_ClearPrimaryArchive();
    pff_Close(archive);
    return table;
}

ExpansionInfo Describe(const std::string& name) {
    const std::unique_ptr<TextTable> table = LoadTableOf(name);
    // Not through the override table, which would give every expansion the name of the active one.
    const auto text = [&](const char* item, const char* fallback, size_t most) {
        const char* found = text_FindOwn(table.get(), "exp_info", item);
        return std::string(found ? found : fallback).substr(0, most);
    };
    return {.display_name = text("EXP_NAME", "Unnamed Expansion", kMaxDisplayNameLength),
            .folder = name,
            .description = text("EXP_DESC", "This expansion lacks a description.", kMaxDescriptionLength)};
}

ExpansionFiles FilesOf(const std::string& name) {
    // Without a version file the version is 0.
    const MemBytes version_file = file_LoadPlain(PathIn(name, "version.txt"));
    ExpansionFiles files = {.version = version_file ? sys_Crc32(version_file) : 0,
                            .language_sound_triggers = name + "L.lwf",
                            .sound_triggers = name + ".lwf"};
    // Without music of its own it has the game's.
    const auto take_music = [&](const std::string& stem, std::string& bank, std::string& script) {
        // The bank decides: without it both names stay empty. For an expansion "abc" the menu bank
        // is "expansion\abc\Mabc.sbf" and the script "Mabc.bin", which carries no folder.
        if (!file_ExistsPlain(PathIn(name, stem + ".sbf"))) return;
        bank = PathIn(name, stem + ".sbf");
        script = stem + ".bin";
    };
    take_music("M" + name, files.menu_music_bank, files.menu_music_script);
    take_music("G" + name, files.game_music_bank, files.game_music_script);
    return files;
}

}  // namespace

bool sys_IsExpansionInstalled(std::string_view name) {
    // The name is tested before it becomes part of a path, and the main archive alone decides
    // whether the expansion counts as installed.
    return !name.empty() && name.size() <= kMaxExpansionNameLength && str_IsPlainFileName(name) &&
           file_ExistsPlain(MainArchiveOf(std::string(name)));
}

void sys_ScanExpansions() {
    sys_ModList.clear();
    for (const PlFound& found : pl_Find("expansion\\*.*")) {
        // Further expansions are left out without a message.
        if (sys_ModList.size() == kMaxExpansions) break;
        // Of one that was taken away, the player's loadouts are left.
        if (found.folder && !found.name.starts_with('.') && sys_IsExpansionInstalled(found.name))
            sys_ModList.push_back(Describe(found.name));
    }
}

bool sys_CheckExpansion() {
    file_ClearSearchFolders();
    // A reference to the global, so the report must use it before it is cleared.
    const std::string& name = sys_ExpansionFolder;
    if (!sys_IsExpansionInstalled(name)) {
        if (!name.empty()) sys_ReportError("%s: no such expansion, so the plain game is played", name.c_str());
        sys_ExpansionFolder.clear();
        g_files = {};
        // Emptied so that the next mounting does not bring back an earlier expansion.
        g_archive_paths[kExpansionLanguage].clear();
        g_archive_paths[kExpansionMain].clear();
        return text_LoadOverride({});
    }

    g_files = FilesOf(name);
    g_archive_paths[kExpansionLanguage] = LanguageArchiveOf(name);
    g_archive_paths[kExpansionMain] = MainArchiveOf(name);
    file_AddSearchFolder(FolderOf(name));
    // Lasts until the return value is computed, so the override table is loaded under this rule.
    const FoldersFirstScope folders_first;
    return text_LoadOverride(PathIn(name, name + ".bin"));
}

const ExpansionFiles& sys_ExpansionFiles() { return g_files; }

bool sys_MountArchives() {
    // Makes a repeated call close the earlier archives before their slots are filled again.
    sys_UnmountArchives();
    for (int slot = 0; slot < kMountedSlots; ++slot) {
        g_mounted[slot] = pff_Open(g_archive_paths[slot]);
        if (g_mounted[slot]) file_SetArchive(slot, g_mounted[slot]);
    }
    // The other archives may be absent without a message.
    if (!g_mounted[kResources]) sys_ReportError("%s cannot be used", g_archive_paths[kResources].c_str());
    // True as soon as one slot is mounted, whichever it is.
    return std::ranges::count(g_mounted, nullptr) < kMountedSlots;
}

void sys_UnmountArchives() {
    for (int slot = 0; slot < kMountedSlots; ++slot) {
        if (!g_mounted[slot]) continue;
        // Detached before closing, so that the file layer does not keep a closed archive.
        file_SetArchive(slot, nullptr);
        // Emptying the slot makes a second call pass over it.
        pff_Close(std::exchange(g_mounted[slot], nullptr));
    }
}

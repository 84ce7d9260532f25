// settings/mission_list.cpp
#include "settings/mission_list.h"

#include <algorithm>
#include <vector>

#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/files/pff.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "mission/mission.h"
#include "mission/project/project.h"
#include "platform/files.h"
#include "settings/weapon_list.h"

namespace {

constexpr char kHiScoreFile[] = "hiscore.txt";
constexpr uint32_t kTextTableOwner = 8192;
constexpr size_t kTitleLength = 255;

// The slots of an archive with missions, and of the one with their texts.
constexpr struct { int missions, texts; } kArchivePairs[] = {{1, 0}, {3, 2}};

std::vector<MissionInfo> g_missions;

std::optional<MissionOutline> ReadOutline(std::string_view file, bool loose) {
    if (str_SuffixNoCase(file, ".bms")) return loose ? mission_ReadHeaderPlain(file) : mission_ReadHeaderArchive(file);
    const std::optional<MissionHeader> header = npz_ReadHeader(file, loose);
    return header ? std::optional(MissionOutline{*header}) : std::nullopt;
}

std::string TextTableName(std::string_view file) { return sys_ChangeExt(FileExt("bin"), file); }

void TakeTexts(MissionInfo& mission) {
    const std::unique_ptr<TextTable> table = text_LoadResource(TextTableName(mission.file_name), kTextTableOwner);
    if (!table) return;
    const auto info = [&](const char* item) {
        const char* text = text_FindOwn(table.get(), "Info", item);
        return std::string_view(text ? text : "");
    };
    mission.title = info("TITLE").substr(0, kTitleLength);
    mission.briefing = info("BRIEFING");
}

// A file that is no mission is left out.
void Add(std::string_view file, bool loose, bool with_texts) {
    const std::optional<MissionOutline> outline = ReadOutline(file, loose);
    if (!outline) return;
    MissionInfo& mission = g_missions.emplace_back();
    mission.file_name = file;
    mission.loose_file = loose;
    mission.title = outline->header.name;
    mission.game_type = mission_GameType(outline->header);
    mission.player_type = outline->header.player_class;
    mission.loadout = loadout_Write(loadout_Read(outline->loadout));
    mission.weapon_availability = wpndef_SetAvailability(outline->availability);
    if (with_texts) TakeTexts(mission);
}

// A mission in an archive has no other dot in its name, on purpose; a loose one may.
bool IsMission(std::string_view name) {
    return sys_HasExtension(name, FileExt(".bms")) || sys_HasExtension(name, FileExt(".npj")) ||
           str_SuffixNoCase(name, ".npz");
}

void ScanFolder() {
    const FoldersFirstScope loose_texts;
    for (const char* pattern : {"*.bms", "*.npj", "*.npz"}) {
        for (const PlFound& found : pl_Find(pattern)) {
            if (!found.folder) Add(found.name, true, true);
        }
    }
}

bool IsListedFromArchive(std::string_view file) {
    return std::ranges::any_of(
        g_missions, [=](const MissionInfo& m) { return !m.loose_file && str_EqualNoCase(m.file_name, file); });
}

// A mission that an earlier archive has replaces that of a later one.
void ScanArchive(const PffArchive& missions, PffArchive* texts) {
    for (const PffEntry& entry : missions.entries) {
        const std::string_view name = entry.name;
        if (!entry.in_use || !IsMission(name) || IsListedFromArchive(name)) continue;
        Add(name, false, texts && pff_Contains(TextTableName(name), *texts));
    }
}

}  // namespace

int missionlist_Build() {
    g_missions.clear();
    ScanFolder();
    for (const auto& slots : kArchivePairs) {
        if (const PffArchive* archive = file_GetArchive(slots.missions))
            ScanArchive(*archive, file_GetArchive(slots.texts));
    }
    std::ranges::stable_sort(g_missions, {},
                             [](const MissionInfo& mission) { return str_LowerCopy(mission.file_name); });
    return static_cast<int>(g_missions.size());
}

void missionlist_Free() { g_missions = std::vector<MissionInfo>(); }

std::span<MissionInfo> missionlist_Entries() { return g_missions; }

MissionInfo* missionlist_Find(std::string_view file_name, std::optional<bool> loose_file) {
    const auto found = std::ranges::find_if(g_missions, [&](const MissionInfo& m) {
        return str_EqualNoCase(m.file_name, file_name) && m.loose_file == loose_file.value_or(m.loose_file);
    });
    return found == g_missions.end() ? nullptr : &*found;
}

void hiscore_Load() {
    ParseASCIIStdFile(kHiScoreFile, [](const ParseTokens* line, int) {
        for (MissionInfo& mission : g_missions) {
            if (line && line->Is(0, mission.file_name)) mission.hi_score = line->Int(1);
        }
        return 0;
    });
}

bool hiscore_Save() {
    std::string text;
    for (const MissionInfo& mission : g_missions) {
        const bool needs_quotes = mission.file_name.find_first_of(" \t,;") != std::string::npos;
        text += text_Format(needs_quotes ? "\"%s\"\t%d\n" : "%s\t%d\n", {mission.file_name, mission.hi_score});
    }
    return pl_WriteTextFile(kHiScoreFile, text);
}

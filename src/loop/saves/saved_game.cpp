// loop/saves/saved_game.cpp
#include "session/saved_game.h"

#include <algorithm>

#include "code/objects/load_request.h"
#include "core/error_log.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "loop/saves/save_file.h"
#include "mission/dialogs.h"
#include "mission/mission.h"
#include "mission/script/voice.h"
#include "netgame/net_game.h"
#include "picture/scene/thumbnail.h"
#include "server/rules/mission_counters.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "settings/game_cfg.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kSlots = 10;
constexpr Argb kNextMessageColor = 0x3F3F3F;  // two messages in a row differ

void Tell(const char* item, int32_t ticks = kMsgTicks) {
    msg_AddConsoleLine(text_Get("Overlays", item), LoadRequest.message_color, ticks);
    LoadRequest.message_color ^= kNextMessageColor;
}

bool Refuse(const char* why) {
    Tell(why);
    Tell("STROVER_SAVEGAMEFAIL");
    return false;
}

std::string FileOf(int32_t slot) { return save_MakeFileName(GameCfg.player_index, GameRecord.mission_file, slot); }

std::string PictureOf(std::string_view file) { return str_LowerCopy(sys_ChangeExt(FileExt("pcx"), file)); }

bool Delete(std::string_view file) {
    if (!pl_Delete(file)) return false;
    pl_Delete(PictureOf(file));
    return true;
}

// A file may be refused for its name or for its folder before a byte of it is written.
bool CanCreateBeside(const std::string& file) {
    const std::string trial = file + ".new";
    return pl_Open(trial, PlMode::kCreate) && pl_Delete(trial);
}

// The old game gives way only when the new one is complete.
bool WriteSave(std::string_view description, const std::string& file) {
    if (MissionCounters.saves_left == 0) return Refuse("STROVR_NO_SAVES_LEFT");
    const uint8_t left = MissionCounters.saves_left - 1;
    const std::string_view name = description.empty() ? text_Get("Overlays", "STROVER_SLOT") : description;
    if (!pl_WriteFile(file, save_WriteFile(name, left)))
        return Refuse(CanCreateBeside(file) ? "STROVR_NO_WRITE" : "STROVR_NO_FILE");
    MissionCounters.saves_left = left;
    thumb_WritePcx(PictureOf(file));
    return true;
}

// The mission has just begun anew, and greets a player who is in the midst of it.
void ForgetWhatTheStartSaid() {
    msg_ClearAllLines();
    dlgmgr_ClearQueue();
    wac_StopVoice();
}

std::string ReadSave(std::string_view name) {
    const FoldersFirstScope saved_games_are_loose;
    const MemBytes file = file_Load(name);
    return file ? save_ApplyFile({file.data(), file.size()}) : "it cannot be read";
}

}  // namespace

std::string save_MakeFileName(int32_t player_index, std::string_view mission_file, int32_t slot) {
    return text_Format("%d%s%d.bmx", {player_index, mission_file.substr(0, mission_file.find('.')), slot});
}

std::optional<SaveHeader> save_CheckFile(std::string_view file) {
    const FoldersFirstScope saved_games_are_loose;
    std::array<uint8_t, sizeof(SaveFileHeader)> bytes;
    const std::optional<size_t> read = file_ReadRange(file, bytes, 0);
    const std::optional<SaveFileHeader> header = save_ReadHeader(std::span(bytes).first(read.value_or(0)));
    if (!header) return std::nullopt;
    return SaveHeader{header->description.data(), header->game_tick, header->mission_crc};
}

std::optional<SaveHeader> save_TakenBy(int32_t slot) { return save_CheckFile(FileOf(slot)); }

std::optional<SaveHeader> save_InSlot(int32_t slot) {
    std::optional<SaveHeader> saved = save_TakenBy(slot);
    if (saved && saved->mission_crc != mission_GetCrc()) saved.reset();
    return saved;
}

int32_t save_NextSlot() { return MissionCounters.saves_allowed - MissionCounters.saves_left + 1; }

int save_CountSlots(int32_t player_index, std::string_view mission_file) {
    int count = 0;
    for (int32_t slot = 0; slot < kSlots; ++slot)
        count += save_CheckFile(save_MakeFileName(player_index, mission_file, slot)).has_value();
    return count;
}

int save_DeleteMissionSaves(int32_t player_index, std::string_view mission_file) {
    int count = 0;
    for (int32_t slot = 0; slot < kSlots; ++slot) count += Delete(save_MakeFileName(player_index, mission_file, slot));
    return count;
}

int save_DeleteAll() {
    const std::vector<PlFound> files = pl_Find("*.BMX");
    return static_cast<int>(std::ranges::count_if(files, [](const PlFound& file) { return Delete(file.name); }));
}

bool game_Save(int32_t slot, std::string_view description) {
    if (NetGame.networked || !LocalPlayer.dcb || LocalPlayer.dcb->flags.Has(DcbFlag::kDead)) return false;
    if (!WriteSave(description, FileOf(slot == kNextSaveSlot ? save_NextSlot() : slot))) return false;

    const std::string told = text_Format(text_Get("Overlays", "STROVER_SAVEGAME"), {MissionCounters.saves_left});
    msg_AddConsoleLine(told, LoadRequest.message_color);
    LoadRequest.message_color ^= kNextMessageColor;
    return true;
}

bool game_LoadSaved() {
    if (NetGame.networked || LoadRequest.name.empty()) return false;
    {
        const FoldersFirstScope saved_games_are_loose;
        if (!file_Exists(LoadRequest.name)) {
            LoadRequest.status = LoadStatus::kNotFound;
            return false;
        }
    }
    if (const std::string error = ReadSave(LoadRequest.name); !error.empty()) {
        sys_ReportError("\"%s\" cannot be loaded: %s", LoadRequest.name.c_str(), error.c_str());
        Tell("STROVER_LOADGAMEFAIL");
        LoadRequest.status = LoadStatus::kFailed;
        return false;
    }
    collide_GatherPairs();
    ForgetWhatTheStartSaid();
    Tell("STROVER_LOADGAME", kMsgShortTicks);
    LoadRequest.status = LoadStatus::kFine;
    return true;
}

// code/objects/load_request.cpp
#include "code/objects/load_request.h"

#include <utility>

#include "core/files/file.h"
#include "mission/mission.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/saved_game.h"
#include "session/session.h"

void game_RequestLoad(std::string_view name) {
    const FoldersFirstScope saved_games_are_loose;
    if (NetGame.networked || name.empty() || !file_Exists(name)) return;
    // The running game would be lost for nothing.
    const std::optional<SaveHeader> saved = save_CheckFile(name);
    if (!saved || saved->mission_crc != mission_GetCrc())
        return msg_AddConsoleLine(text_Get("Overlays", "STROVER_LOADGAMEFAIL"), LoadRequest.message_color);
    MissionState = MissionCode::kRestart;
    LoadRequest.pending = true;
    LoadRequest.name = name;
}

void overlay_SaveLoadError() {
    const LoadStatus status = std::exchange(LoadRequest.status, LoadStatus::kFine);
    if (status == LoadStatus::kFine) return;
    const char* item = status == LoadStatus::kFailed ? "STROVER_LOADGAMEFAIL" : "STROVER_SAVEGAME_FNF";
    msg_AddConsoleLine(text_Get("Overlays", item), LoadRequest.message_color);
}

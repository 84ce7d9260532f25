// session/console.cpp
#include "session/console.h"

#include <optional>

#include "cine/editor/editor.h"
#include "core/files/crc32.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "hud/message_list.h"
#include "mission/mission.h"
#include "mission/script/wac.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "server/administration/host_commands.h"
#include "session/input/key_actions.h"
#include "session/messages.h"
#include "settings/key_list.h"

namespace {

constexpr uint32_t kLeastMsBetweenLines = 1000;

struct Command {
    std::string_view word;  // that the line begins with
    void (*run)();
};

void ToggleDebugMessages() {
    ClientDebugMessages.shown = !ClientDebugMessages.shown;
    msg_Answer(text_Format("CLIENTDEBUGMESSAGELIST:  %s", {ClientDebugMessages.shown ? "Enabled" : "Disabled"}));
}

constexpr Command kCommands[] = {
    {"CLIENTDEBUGMESSAGELIST", ToggleDebugMessages},
    {"CINEDIT",
     [] {
         if (!NetGame.networked) cine_ToggleEditor();
     }},
    {"SAVEKEYS", [] { keys_DumpList(); }},
    {"SAVENFO", [] { mission_WriteObjectUsage("debug.nfo"); }},
    {"VERSION",
     [] {
         msg_Answer(text_Format("Version %s  - %s", {sys_VersionText, sys_BuildText}));
     }},
};

std::optional<uint32_t> g_last_line_ms;

bool RunHiddenPhrase(std::string_view line) {
    const uint32_t crc = sys_Crc32(AsBytes(line));
    for (const KeyAction& action : KeyActions) {
        if (action.category != ActCategory::kCheat || action.phrase_crc != crc) continue;
        input_QueueAction({action.id});
        return true;
    }
    return false;
}

}  // namespace

bool game_ConsoleInput(std::string_view line) {
    const uint32_t now = pl_Ticks();
    if (g_last_line_ms && now - *g_last_line_ms < kLeastMsBetweenLines) return false;
    g_last_line_ms = now;

    if (game_ConsoleCommand(line)) return true;
    if (!NetGame.has_local_player) return NetGame.is_host && server_RunCommand(line);
    ClientConsoleCommand request = {};
    request.line = line;
    net_SendToHost(request);
    return true;
}

bool game_ConsoleCommand(std::string_view line) {
    if (wac_ToggleCheat(line)) return true;
    for (const Command& command : kCommands) {
        if (!str_PrefixNoCase(line, command.word)) continue;
        command.run();
        return true;
    }
    return !NetGame.networked && !line.empty() && RunHiddenPhrase(line);
}

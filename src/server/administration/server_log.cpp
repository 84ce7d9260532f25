// server/administration/server_log.cpp
#include "server/administration/server_log.h"

#include <string>

#include "core/error_log.h"
#include "netgame/net_game.h"
#include "platform/files.h"

namespace {

constexpr char kLogFile[] = "_svrlog.txt", kEarlierLog[] = "_svrlog.old";
constexpr size_t kLongest = 1024 * 1024;

size_t g_written = kLongest;  // since it was begun anew

void BeginAnew() {
    if (const auto earlier = pl_ReadTextFile(kLogFile)) pl_WriteTextFile(kEarlierLog, *earlier);
    pl_Delete(kLogFile);
    g_written = 0;
}

}  // namespace

void server_Log(std::string_view event) {
    if (!NetGame.IsDedicated()) return;
    if (g_written >= kLongest) BeginAnew();
    const std::string line = sys_StampedLine(event);
    g_written += line.size();
    pl_AppendTextFile(kLogFile, line);
}

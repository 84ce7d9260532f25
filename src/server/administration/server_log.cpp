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
    const auto earlier = pl_ReadTextFile(kLogFile);
    if (!earlier || pl_WriteTextFile(kEarlierLog, *earlier)) pl_EmptyFile(kLogFile);
    g_written = 0;
}

}  // namespace

void server_Log(std::string_view event) {
    if (!NetGame.IsDedicated()) return;
    if (g_written >= kLongest) BeginAnew();
    const std::string line = sys_StampedLine(event);
    const bool is_kept = pl_AppendTextFile(kLogFile, line);
    if (!is_kept && g_written == 0) sys_ReportError("%s: cannot be written, so nothing is noted there", kLogFile);
    g_written += line.size();
}

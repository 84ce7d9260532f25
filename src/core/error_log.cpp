// core/error_log.cpp
#include "core/error_log.h"

#include <cstdarg>
#include <cstdio>

#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/time.h"

namespace {

// Sends problem reports to standard error as UTF-8 and, while the flag is on, appends them with a
// time stamp to a log file.
constexpr std::string_view kLogFile = "_errlog.txt";

bool g_log_on = false;

}  // namespace

void sys_ErrLogEnable(bool on) {
    // Deleted whichever way the switch goes, so a log that is switched on starts empty.
    pl_Delete(kLogFile);
    g_log_on = on;
}

bool sys_IsErrLogOn() { return g_log_on; }

std::string sys_StampedLine(std::string_view text) {
    const PlDateTime now = pl_LocalTime();
    char stamp[64];
    std::snprintf(stamp, sizeof stamp, " - %i/%i/%i, %i:%02i:%02i\n", now.month, now.day, now.year, now.hour,
                  now.minute, now.second);
    return std::string(text) + stamp;
}

void sys_ErrLog(std::string_view text) {
    if (g_log_on) pl_AppendTextFile(kLogFile, sys_StampedLine(text));
}

void sys_ReportError(const char* format, ...) {
    char line[1536];
    va_list arguments;
    va_start(arguments, format);
    // Cuts a longer message to 1535 characters and its end mark, so the line is always terminated.
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    std::fprintf(stderr, "%s\n", pl_ToUtf8(line).c_str());
    sys_ErrLog(line);
}

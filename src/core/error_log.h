// core/error_log.h
//
// The error log "_errlog.txt", which is off until sys_ErrLogEnable switches it on, as the start switch "/L" does.
#pragma once

#include <string>
#include <string_view>

// Deletes the old log, and switches the new one on or off.
void sys_ErrLogEnable(bool on);
bool sys_IsErrLogOn();

// The text with the date and time behind it, as a line of a log.
std::string sys_StampedLine(std::string_view text);

// Appends such a line. A line that cannot be written is skipped.
void sys_ErrLog(std::string_view text);

// Tells the player or the host what is wrong with a file: one line on standard error, and in the log.
[[gnu::format(printf, 1, 2)]] void sys_ReportError(const char* format, ...);

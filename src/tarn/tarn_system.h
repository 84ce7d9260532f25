// tarn/tarn_system.h
//
// The small services of the network library: log lines, files and host names.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The local date and time as the logs write them.
std::string tarn_TimeString();

// The program's file name.
std::string tarn_ProgramName();

void tarn_AppendLine(const char* file, std::string_view line);
void tarn_DeleteFile(const char* file);

// The IPv4 address of a dotted quad or, when `allow_lookup` is set, of a host name. 0 when there is none.
uint32_t tarn_ResolveHost(const char* text, bool allow_lookup);

// tarn/tarn_system.h
//
// The small services of the network library: log lines, files, durations and host names.
// An IPv4 address is a number whose highest byte is the first of its dotted quad.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The local date and time as the logs write them: "2026-03-01 17:05:09".
std::string tarn_TimeString();

struct TarnDuration {
    uint32_t days, hours, minutes, seconds, milliseconds;
};
TarnDuration tarn_SplitMillis(uint32_t milliseconds);

// The program's file name.
std::string tarn_ProgramName();

void tarn_AppendLine(const char* file, std::string_view line);

// A session's id, or a secret, as 16 hexadecimal digits.
std::string tarn_IdText(uint64_t id);

std::string tarn_IpToText(uint32_t address);
std::optional<uint32_t> tarn_ParseIp(std::string_view dotted_quad);

// The address of a dotted quad, of "broadcast" or, when `allow_lookup` is set, of a host name; the look-up may take
// seconds. 0 when there is none.
uint32_t tarn_ResolveHost(const char* text, bool allow_lookup);

// The last two labels of a host name; a dotted quad stays whole.
std::string_view tarn_HostDomain(std::string_view host);

// Two texts as one printable text, scrambled under a key, and back. That keeps a casual reader out and no more.
struct TarnPair {
    std::string first, second;
};
std::string tarn_EncodePair(const TarnPair& pair, std::string_view key);
std::optional<TarnPair> tarn_DecodePair(std::string_view text, std::string_view key);

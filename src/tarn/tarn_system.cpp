// tarn/tarn_system.cpp
#include "tarn/tarn_system.h"

#include <charconv>
#include <vector>

#include "core/byte_reader.h"
#include "core/files/scramble.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "platform/files.h"
#include "platform/host_names.h"
#include "platform/program.h"
#include "platform/sockets.h"
#include "platform/time.h"

namespace {

// Nothing unless the whole text is a number that fits a byte.
std::optional<uint8_t> ByteOf(std::string_view digits, int base) {
    uint8_t value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value, base);
    if (error != std::errc() || end != digits.data() + digits.size()) return std::nullopt;
    return value;
}

}  // namespace

std::string tarn_TimeString() {
    const PlDateTime now = pl_LocalTime();
    return text_Format("%04d-%02d-%02d %02d:%02d:%02d",
                       {now.year, now.month, now.day, now.hour, now.minute, now.second});
}

TarnDuration tarn_SplitMillis(uint32_t milliseconds) {
    const uint32_t seconds = milliseconds / 1000;
    return {seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60, milliseconds % 1000};
}

std::string tarn_ProgramName() {
    const std::string path = pl_ProgramPath();
    return path.substr(path.rfind('/') + 1);
}

void tarn_AppendLine(const char* file, std::string_view line) { pl_AppendTextFile(file, std::string(line) + '\n'); }

std::string tarn_IdText(uint64_t id) { return text_Format("%08X%08X", {id >> 32, id & 0xFFFFFFFF}); }

std::string tarn_IpToText(uint32_t address) {
    return text_Format("%u.%u.%u.%u", {address >> 24, address >> 16 & 255, address >> 8 & 255, address & 255});
}

std::optional<uint32_t> tarn_ParseIp(std::string_view dotted_quad) {
    uint32_t address = 0;
    for (int part = 0; part < 4; ++part) {
        const size_t end = part < 3 ? dotted_quad.find('.') : dotted_quad.size();
        const std::optional<uint8_t> byte = ByteOf(dotted_quad.substr(0, end), 10);
        if (!byte || end == std::string_view::npos) return std::nullopt;
        address = address << 8 | *byte;
        if (part < 3) dotted_quad.remove_prefix(end + 1);
    }
    return address;
}

uint32_t tarn_ResolveHost(const char* text, bool allow_lookup) {
    if (const std::optional<uint32_t> address = tarn_ParseIp(text)) return *address;
    if (str_EqualNoCase(text, "broadcast")) return kPlBroadcast;
    return allow_lookup ? pl_LookUpHost(text).value_or(0) : 0;
}

std::string_view tarn_HostDomain(std::string_view host) {
    const size_t last_dot = host.rfind('.');
    if (tarn_ParseIp(host) || last_dot == std::string_view::npos) return host;
    return host.substr(host.substr(0, last_dot).rfind('.') + 1);
}

std::string tarn_EncodePair(const TarnPair& pair, std::string_view key) {
    const std::string both = pair.first + '\0' + pair.second + '\0';
    std::vector<uint8_t> bytes(both.begin(), both.end());
    scramble_Encode(bytes, key);
    std::string text;
    for (const uint8_t byte : bytes) text += text_Format("%02X", {byte});
    return text;
}

std::optional<TarnPair> tarn_DecodePair(std::string_view text, std::string_view key) {
    std::vector<uint8_t> bytes;
    for (; text.size() >= 2; text.remove_prefix(2)) {
        const std::optional<uint8_t> byte = ByteOf(text.substr(0, 2), 16);
        if (!byte) return std::nullopt;
        bytes.push_back(*byte);
    }
    scramble_Decode(bytes, key);
    ByteReader in(bytes);
    const TarnPair pair = {std::string(in.TerminatedText()), std::string(in.TerminatedText())};
    if (!text.empty() || !in.Ok() || in.Left() != 0) return std::nullopt;
    return pair;
}

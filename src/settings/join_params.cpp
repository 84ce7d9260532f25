// settings/join_params.cpp
#include "settings/join_params.h"

#include "core/files/parse.h"
#include "core/files/seeds.h"

namespace {

constexpr size_t kValueLength = 63;
constexpr size_t kServerIdLength = 127;

std::optional<std::string> ValueOf(std::string_view text, std::string_view marker, size_t most = kValueLength) {
    const size_t at = text.find(marker);
    if (at == std::string_view::npos) return std::nullopt;
    text.remove_prefix(at + marker.size());
    return std::string(text.substr(0, std::min(text.find('&'), most)));
}

// What is longer than the key is dropped.
std::string Decoded(std::string value, std::string_view key) {
    value.resize(std::min(value.size(), key.size()));
    for (size_t i = 0; i < value.size(); ++i) value[i] = static_cast<char>(value[i] - key[i] + '0');
    return value;
}

}  // namespace

std::optional<JoinParams> cfg_ParseJoinParams(std::string_view text) {
    if (const auto key = ValueOf(text, "HOSTKEY=")) return JoinParams{.host_key = key->substr(0, key->find(']'))};
    const std::optional<std::string> hidden = ValueOf(text, "NK=");
    if (!hidden) return std::nullopt;

    const std::string place = Decoded(*hidden, kJoinAddressKey);
    const size_t colon = place.find(':');
    const auto value = [&](std::string_view marker, size_t most = kValueLength) {
        const std::string found = ValueOf(text, marker, most).value_or("");
        return found.substr(0, found.find(']'));  // of the title, behind the last one
    };
    return JoinParams{.address = place.substr(0, colon),
                      .port = colon == std::string::npos ? "" : place.substr(colon + 1),
                      .check = Decoded(ValueOf(text, "CK=").value_or(""), kJoinCheckKey),
                      .ni = value("NI="),
                      .np = value("NP="),
                      .bk = value("BK="),
                      .number = parse_Int(value("LN=")),
                      .server_id = value("GS=", kServerIdLength)};
}

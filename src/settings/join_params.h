// settings/join_params.h
//
// What a page of the online service hands the menus when the player joins or hosts a game: "NK=...&CK=...&GS=...".
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Each text has 63 characters at most, but the server's id 127.
struct JoinParams {
    std::optional<std::string> host_key;  // he may host: all else is then empty
    std::string address, port;
    std::string check;
    std::string ni, np, bk;  // for the service's own use
    int32_t number = 0;
    std::string server_id;
};

// Nothing when the text has neither "HOSTKEY=" nor "NK=".
std::optional<JoinParams> cfg_ParseJoinParams(std::string_view text);

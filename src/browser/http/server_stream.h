// browser/http/server_stream.h
//
// The online service's server list as it arrives: a row of chunks, each with a tag, a length and a scrambled payload.
// Whatever has arrived is read from where the last call stopped:
//     while (const auto event = stream.Next(received, list)) ...
#pragma once

#include <optional>

#include "browser/server_list.h"
#include "core/byte_reader.h"

enum class ServerStreamEvent { kCleared, kServersRead, kEnded };

class ServerStream {
public:
    // `received` is all that has arrived since the beginning. Nothing when more must come first, or no more will.
    std::optional<ServerStreamEvent> Next(ByteSpan received, ServerList& list);

private:
    size_t position_ = 0;
    bool ended_ = false;
};

// browser/http/server_stream.cpp
#include "browser/http/server_stream.h"

#include <vector>

#include "core/files/scramble.h"
#include "core/files/seeds.h"

namespace {

constexpr uint32_t Tag(const char (&text)[5]) { return text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24; }
constexpr uint32_t kStart = Tag("GSB "), kFields = Tag("FLDS"), kServers = Tag("SVRS"), kEnd = Tag("XXXX");
constexpr uint32_t kVersion = 0x10000;

std::vector<std::string> ReadTexts(ByteReader& in, size_t count) {
    std::vector<std::string> texts;
    while (texts.size() < count && in.Left() > 0) texts.emplace_back(in.TerminatedText());
    return texts;
}

// A payload that breaks off gives the servers before the break.
void ReadServers(ByteReader& in, ServerList& list) {
    for (int left = in.U16(); left > 0 && in.Left() > 0; --left) {
        ServerRecord server = {.id = in.U32(), .address = in.U32()};
        server.values = ReadTexts(in, list.fields.size());
        server.players = ReadTexts(in, in.U16());
        if (!in.Ok()) return;
        ++list.total_servers;
        list.total_players += static_cast<int>(server.players.size());
        list.records.push_back(std::move(server));
        list.pings.push_back(kNotPinged);
    }
}

std::optional<ServerStreamEvent> ReadChunk(uint32_t tag, ByteReader in, ServerList& list) {
    switch (tag) {
        case kStart:
            if (in.U32() != kVersion) return std::nullopt;
            list = {};
            return ServerStreamEvent::kCleared;
        case kFields:
            if (in.Left() >= sizeof(uint16_t)) list.fields = ReadTexts(in, in.U16());
            return std::nullopt;
        case kServers:
            if (in.Left() < sizeof(uint16_t)) return std::nullopt;
            ReadServers(in, list);
            return ServerStreamEvent::kServersRead;
        case kEnd: return ServerStreamEvent::kEnded;
        default: return std::nullopt;
    }
}

}  // namespace

std::optional<ServerStreamEvent> ServerStream::Next(ByteSpan received, ServerList& list) {
    while (!ended_) {
        ByteReader in(received);
        in.Skip(position_);
        const uint32_t tag = in.U32(), length = in.U32();
        const ByteSpan scrambled = in.Take(length);
        if (!in.Ok()) return std::nullopt;

        // A copy: others may wait for the same download.
        std::vector<uint8_t> payload(scrambled.begin(), scrambled.end());
        scramble_Decode(payload, kServerListKey);
        position_ = in.Offset();
        ended_ = tag == kEnd;
        if (const auto event = ReadChunk(tag, ByteReader(payload), list)) return event;
    }
    return std::nullopt;
}

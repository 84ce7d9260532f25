// tests/support/server_list_file.h
//
// The online service's server list as its server sends it (browser/http/server_stream.h).
#pragma once

#include "browser/server_list.h"
#include "core/files/scramble.h"
#include "core/files/seeds.h"
#include "tools/byte_writer.h"

inline void AppendServerChunk(ByteWriter& stream, std::string_view tag, Bytes payload) {
    scramble_Encode(payload, kServerListKey);
    stream.Text(tag);
    stream.U32(payload.size());
    stream.Append(payload);
}

// A record's values must be as many as there are fields.
inline Bytes EncodeServerList(const ServerList& list) {
    const auto texts = [](ByteWriter& out, const std::vector<std::string>& all) {
        for (const std::string& text : all) out.Text(text, text.size() + 1);
    };
    ByteWriter stream, version, fields, servers;
    version.U32(0x10000);
    fields.U16(list.fields.size());
    texts(fields, list.fields);
    servers.U16(list.records.size());
    for (const ServerRecord& server : list.records) {
        servers.U32(server.id);
        servers.U32(server.address);
        texts(servers, server.values);
        servers.U16(server.players.size());
        texts(servers, server.players);
    }
    AppendServerChunk(stream, "GSB ", version.bytes);
    AppendServerChunk(stream, "FLDS", fields.bytes);
    AppendServerChunk(stream, "LATR", {1, 2, 3});  // of a later version
    AppendServerChunk(stream, "SVRS", servers.bytes);
    AppendServerChunk(stream, "XXXX", {});
    return stream.bytes;
}

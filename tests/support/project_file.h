// tests/support/project_file.h
#pragma once

#include "mission/mission_header.h"
#include "tools/archive_writer.h"

// A project's document as an ".npz" file: of the first version, or with a name of the second.
inline Bytes CompressProject(std::string_view document, std::string_view name = "", FlagSet<MissionFlag> flags = {}) {
    ByteWriter out;
    out.Text(name.empty() ? "0ZPN" : "1ZPN");
    out.U32(document.size());
    out.U32(flags.Bits());
    if (!name.empty()) {
        out.Text(name, 255);
        out.Text("Editor", 257);
    }
    const Bytes block = EncodeCompressed(AsBytes(document));
    out.Append(ByteSpan(block).subspan(8));  // without the block's own mark and size
    return out.bytes;
}

// loop/saves/section.h
//
// The records of one section, as they are written and as they are found.
#pragma once

#include <cstring>
#include <span>
#include <type_traits>
#include <vector>

#include "loop/saves/save_file.h"

using SaveBytes = std::vector<uint8_t>;

inline void save_Append(SaveBytes& out, ByteSpan bytes) { out.insert(out.end(), bytes.begin(), bytes.end()); }

template <class Record>
ByteSpan save_BytesOf(const Record& record) {
    static_assert(std::is_trivially_copyable_v<Record>);
    return {reinterpret_cast<const uint8_t*>(&record), sizeof record};
}

// A section of a file. It lies within the file, and its records are as long as the table says; those of objects may be
// shorter.
struct FoundSection {
    ByteSpan bytes;
    size_t count, record_bytes;

    ByteSpan Record(size_t index) const { return bytes.subspan(index * record_bytes, record_bytes); }

    template <class Record>
    Record As(size_t index = 0) const {
        return ByteReader(this->Record(index)).Read<Record>();
    }
};

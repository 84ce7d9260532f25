// tools/byte_writer.h
//
// Builds a file's bytes field by field, little-endian: the counterpart of core/byte_reader.h.
#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

#include "core/byte_reader.h"

using Bytes = std::vector<uint8_t>;

inline Bytes ToBytes(std::string_view text) { return {text.begin(), text.end()}; }

struct ByteWriter {
    Bytes bytes;

    size_t Size() const { return bytes.size(); }

    void Append(ByteSpan more) {
        for (const uint8_t byte : more) bytes.push_back(byte);
    }
    void Zeros(size_t count) { bytes.resize(Size() + count); }
    void Align(size_t multiple) { Zeros((multiple - Size() % multiple) % multiple); }

    // A number, or a record whose layout the file fixes.
    template <class T>
    void Write(const T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        Append({reinterpret_cast<const uint8_t*>(&value), sizeof value});
    }

    void U8(uint32_t value) { Write(static_cast<uint8_t>(value)); }
    void U16(uint32_t value) { Write(static_cast<uint16_t>(value)); }
    void U32(uint64_t value) { Write(static_cast<uint32_t>(value)); }
    void I32(int32_t value) { Write(value); }
    void F32(float value) { Write(value); }

    // The characters alone, or cut and filled up with zeros to a field of `size` bytes.
    void Text(std::string_view text) { Append(AsBytes(text)); }
    void Text(std::string_view text, size_t size) {
        Text(text.substr(0, size));
        Zeros(size - std::min(text.size(), size));
    }

    // Fills in a size or an offset that was not known when its place was written.
    void PatchU32(size_t offset, uint64_t value) {
        for (int i = 0; i < 4; ++i) bytes.at(offset + i) = static_cast<uint8_t>(value >> 8 * i);
    }
};

// core/byte_reader.h
//
// The bounded reader for everything that comes from outside: files, packets, pages. Numbers are little-endian.
// A read past the end gives zeros and is remembered, so a caller reads field after field and asks Ok() once.
// Compare a count from outside with Left() before allocating or walking by it.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <type_traits>

using ByteSpan = std::span<const uint8_t>;

inline ByteSpan AsBytes(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }
inline std::string_view AsText(ByteSpan bytes) { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }

class ByteReader {
public:
    explicit ByteReader(ByteSpan bytes) : bytes_(bytes) {}

    bool Ok() const { return !overrun_; }
    size_t Offset() const { return offset_; }
    size_t Left() const { return bytes_.size() - offset_; }

    // The next `size` bytes; none when fewer are left.
    ByteSpan Take(size_t size) {
        if (size > Left()) return Overrun();
        offset_ += size;
        return bytes_.subspan(offset_ - size, size);
    }

    void Skip(size_t size) { Take(size); }

    void Seek(size_t offset) {
        offset_ = 0;
        Skip(offset);
    }

    // A number, or a record whose layout the file fixes.
    template <class T>
    T Read() {
        static_assert(std::is_trivially_copyable_v<T>);
        T value{};
        if (const ByteSpan field = Take(sizeof value); !field.empty()) std::memcpy(&value, field.data(), sizeof value);
        return value;
    }

    uint8_t U8() { return Read<uint8_t>(); }
    uint16_t U16() { return Read<uint16_t>(); }
    uint32_t U32() { return Read<uint32_t>(); }
    int8_t I8() { return Read<int8_t>(); }
    int16_t I16() { return Read<int16_t>(); }
    int32_t I32() { return Read<int32_t>(); }
    float F32() { return Read<float>(); }

    // A text field of `size` bytes, up to its first zero.
    std::string_view Text(size_t size) {
        const std::string_view field = AsText(Take(size));
        return field.substr(0, field.find('\0'));
    }

    // A text up to its zero, which is passed too.
    std::string_view TerminatedText() {
        const size_t length = AsText(bytes_.subspan(offset_)).find('\0');
        return length == std::string_view::npos ? AsText(Overrun()) : Text(length + 1);
    }

private:
    ByteSpan Overrun() {
        overrun_ = true;
        offset_ = bytes_.size();
        return {};
    }

    ByteSpan bytes_;
    size_t offset_ = 0;
    bool overrun_ = false;
};

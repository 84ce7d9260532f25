// core/bounded_writer.h
//
// Writes numbers into a buffer of fixed size, little-endian: the counterpart of ByteReader for packets, and for
// check values that must not depend on a struct's padding. A write that does not fit is dropped and remembered,
// so a caller writes field after field and asks Ok() once.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>

class BoundedWriter {
public:
    explicit BoundedWriter(std::span<uint8_t> buffer) : buffer_(buffer) {}

    bool Ok() const { return !overrun_; }
    std::span<const uint8_t> Written() const { return buffer_.first(size_); }

    void Append(std::span<const uint8_t> bytes) {
        overrun_ = overrun_ || bytes.size() > buffer_.size() - size_;
        if (overrun_ || bytes.empty()) return;
        std::memcpy(buffer_.data() + size_, bytes.data(), bytes.size());
        size_ += bytes.size();
    }

    void U8(uint8_t value) { Number(value); }
    void U16(uint16_t value) { Number(value); }
    void U32(uint32_t value) { Number(value); }
    void I8(int8_t value) { Number(value); }
    void I16(int16_t value) { Number(value); }
    void I32(int32_t value) { Number(value); }
    void F32(float value) { Number(value); }

private:
    template <class T>
    void Number(T value) {
        Append({reinterpret_cast<const uint8_t*>(&value), sizeof value});
    }

    std::span<uint8_t> buffer_;
    size_t size_ = 0;
    bool overrun_ = false;
};

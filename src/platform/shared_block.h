// platform/shared_block.h
//
// A named block of memory that the user's other programs may map and read, for as long as this object lives.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

class PlSharedBlock {
public:
    // The name holds no slash.
    PlSharedBlock(const std::string& name, size_t size);
    PlSharedBlock(const PlSharedBlock&) = delete;
    PlSharedBlock& operator=(const PlSharedBlock&) = delete;
    ~PlSharedBlock();

    // Empty when the system has refused it.
    std::span<uint8_t> Bytes() const { return bytes_; }

private:
    std::string path_;
    std::span<uint8_t> bytes_;
};

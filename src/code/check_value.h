// code/check_value.h
//
// The check value of a definition, by which a server and its clients learn that they play with the same data. It is
// taken member by member, so it knows neither padding nor addresses.
#pragma once

#include <array>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "core/files/crc32.h"
#include "core/fixed_text.h"
#include "core/flag_set.h"

class CheckValue {
public:
    template <typename... Members>
    void Add(const Members&... members) {
        (Put(members), ...);
    }

    // Members that refer to something loaded differ from machine to machine: each counts as a word of 0.
    void AddLoaded(size_t members) { bytes_.resize(bytes_.size() + members * sizeof(uint32_t)); }

    uint32_t Crc() const { return sys_Crc32(bytes_); }

private:
    template <typename Number>
    requires std::is_arithmetic_v<Number> || std::is_enum_v<Number>
    void Put(Number number) { PutBytes(&number, sizeof number); }

    template <typename Flag>
    void Put(FlagSet<Flag> flags) {
        Put(flags.Bits());
    }

    template <size_t N>
    void Put(const FixedText<N>& text) {
        PutBytes(text.c_str(), N);
    }

    template <typename Element, size_t N>
    void Put(const std::array<Element, N>& elements) {
        for (const Element& element : elements) Put(element);
    }

    void PutBytes(const void* bytes, size_t size) {
        for (size_t i = 0; i < size; ++i) bytes_.push_back(static_cast<const uint8_t*>(bytes)[i]);
    }

    std::vector<uint8_t> bytes_;
};

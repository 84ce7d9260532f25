// platform/secrets.h
//
// Numbers that nobody else can guess.
#pragma once

#include <array>
#include <cstdint>
#include <span>

uint64_t pl_RandomSecret();

// Without the key, the hashes of some texts tell nothing about that of another.
using PlHashKey = std::array<uint64_t, 2>;
uint64_t pl_KeyedHash(const PlHashKey& key, std::span<const uint8_t> bytes);

using PlSha256 = std::array<uint8_t, 32>;
PlSha256 pl_HashSha256(std::span<const uint8_t> bytes);

// The time that it takes does not tell where they differ.
bool pl_IsSameHash(const PlSha256& a, const PlSha256& b);

// platform/secrets.h
//
// Numbers that nobody else can guess.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

uint64_t pl_RandomSecret();
void pl_FillRandom(std::span<uint8_t> bytes);

// Without the key, the hashes of some texts tell nothing about that of another.
using PlHashKey = std::array<uint64_t, 2>;
uint64_t pl_KeyedHash(const PlHashKey& key, std::span<const uint8_t> bytes);

using PlSha256 = std::array<uint8_t, 32>;
PlSha256 pl_HashSha256(std::span<const uint8_t> bytes);

// The time that it takes does not tell where they differ.
bool pl_IsSameHash(const PlSha256& a, const PlSha256& b);

// Signatures. A password and a salt always give the same pair of keys. Finding it takes about a second and 256 MB, so
// that passwords cannot be tried in masses; nothing when there is not that much memory.
using PlSalt = std::array<uint8_t, 16>;
using PlPublicKey = std::array<uint8_t, 32>;
using PlSignature = std::array<uint8_t, 64>;
struct PlKeyPair {
    PlPublicKey public_key;
    std::array<uint8_t, 64> secret_key;
};
std::optional<PlKeyPair> pl_KeysOfPassword(std::string_view password, const PlSalt& salt);
PlSignature pl_Sign(std::span<const uint8_t> bytes, const PlKeyPair& keys);
bool pl_IsSignedBy(const PlPublicKey& key, std::span<const uint8_t> bytes, const PlSignature& signature);

// platform/secrets.cpp
#include "platform/secrets.h"

#include <sodium.h>

static_assert(sizeof(PlHashKey) == crypto_shorthash_KEYBYTES && sizeof(uint64_t) == crypto_shorthash_BYTES);

uint64_t pl_RandomSecret() {
    [[maybe_unused]] static const int started = sodium_init();
    uint64_t secret = 0;
    randombytes_buf(&secret, sizeof secret);
    return secret;
}

uint64_t pl_KeyedHash(const PlHashKey& key, std::span<const uint8_t> bytes) {
    uint64_t hash = 0;
    crypto_shorthash(reinterpret_cast<uint8_t*>(&hash), bytes.data(), bytes.size(),
                     reinterpret_cast<const uint8_t*>(key.data()));
    return hash;
}

PlSha256 pl_HashSha256(std::span<const uint8_t> bytes) {
    PlSha256 hash;
    static_assert(sizeof hash == crypto_hash_sha256_BYTES);
    crypto_hash_sha256(hash.data(), bytes.data(), bytes.size());
    return hash;
}

bool pl_IsSameHash(const PlSha256& a, const PlSha256& b) { return sodium_memcmp(a.data(), b.data(), a.size()) == 0; }

// platform/secrets.cpp
#include "platform/secrets.h"

#include <sodium.h>

static_assert(sizeof(PlHashKey) == crypto_shorthash_KEYBYTES && sizeof(uint64_t) == crypto_shorthash_BYTES);

uint64_t pl_RandomSecret() {
    uint64_t secret = 0;
    pl_FillRandom({reinterpret_cast<uint8_t*>(&secret), sizeof secret});
    return secret;
}

void pl_FillRandom(std::span<uint8_t> bytes) {
    [[maybe_unused]] static const int started = sodium_init();
    randombytes_buf(bytes.data(), bytes.size());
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

static_assert(sizeof(PlSalt) == crypto_pwhash_SALTBYTES && sizeof(PlPublicKey) == crypto_sign_PUBLICKEYBYTES);
static_assert(sizeof(PlSignature) == crypto_sign_BYTES && sizeof(PlKeyPair::secret_key) == crypto_sign_SECRETKEYBYTES);

std::optional<PlKeyPair> pl_KeysOfPassword(std::string_view password, const PlSalt& salt) {
    [[maybe_unused]] static const int started = sodium_init();
    std::array<uint8_t, crypto_sign_SEEDBYTES> seed;
    if (crypto_pwhash(seed.data(), seed.size(), password.data(), password.size(), salt.data(),
                      crypto_pwhash_OPSLIMIT_MODERATE, crypto_pwhash_MEMLIMIT_MODERATE,
                      crypto_pwhash_ALG_ARGON2ID13) != 0)
        return std::nullopt;
    PlKeyPair keys;
    crypto_sign_seed_keypair(keys.public_key.data(), keys.secret_key.data(), seed.data());
    sodium_memzero(seed.data(), seed.size());
    return keys;
}

PlSignature pl_Sign(std::span<const uint8_t> bytes, const PlKeyPair& keys) {
    PlSignature signature;
    crypto_sign_detached(signature.data(), nullptr, bytes.data(), bytes.size(), keys.secret_key.data());
    return signature;
}

bool pl_IsSignedBy(const PlPublicKey& key, std::span<const uint8_t> bytes, const PlSignature& signature) {
    return crypto_sign_verify_detached(signature.data(), bytes.data(), bytes.size(), key.data()) == 0;
}

// tarn/admin_login.cpp
#include "tarn/admin_login.h"

#include <algorithm>
#include <charconv>

#include "core/files/seeds.h"
#include "core/text/text.h"
#include "tarn/tarn_system.h"

namespace {

// Named, so that a signature made here is good for nothing else.
std::string WhatIsSigned(std::string_view name, const AdminChallenge& challenge) {
    // The name and the challenge are both part of the text, so a signature does not fit another
    // user or another challenge. Signing and checking both build it here, and any change to it
    // makes logins from the two sides disagree.
    return "administrator's login " + std::string(name) + ' ' + admin_ToHex(challenge);
}

}  // namespace

std::optional<AdminUser> admin_MakeUser(std::string_view name, std::string_view password) {
    AdminUser user = {std::string(name), {}, {}};
    // Must come before the keys are derived. A fresh salt gives two users with the same password
    // different keys.
    pl_FillRandom(user.salt);
    const std::optional<PlKeyPair> keys = pl_KeysOfPassword(password, user.salt);
    if (!keys) return std::nullopt;
    // Only the public key is kept with the name and salt, so the password cannot be read back from
    // the user.
    user.key = keys->public_key;
    return user;
}

std::optional<std::string> admin_MakeLogin(std::string_view name, std::string_view password, std::string_view salt,
                                           std::string_view challenge) {
    PlSalt salt_bytes;
    AdminChallenge challenge_bytes;
    // Rejects text that is not hexadecimal or has the wrong length before any key is derived.
    if (!admin_FromHex(salt, salt_bytes) || !admin_FromHex(challenge, challenge_bytes)) return std::nullopt;
    // The same password and salt must give the same pair as in admin_MakeUser, or the signature
    // would not match the stored public key.
    const std::optional<PlKeyPair> keys = pl_KeysOfPassword(password, salt_bytes);
    if (!keys) return std::nullopt;
    const PlSignature signature = pl_Sign(AsBytes(WhatIsSigned(name, challenge_bytes)), *keys);
    return tarn_EncodePair({std::string(name), admin_ToHex(signature)}, kAdminLoginKey);
}

bool admin_IsLoginOf(const AdminUser& user, const AdminChallenge& challenge, std::string_view login) {
    const std::optional<TarnPair> pair = tarn_DecodePair(login, kAdminLoginKey);
    PlSignature signature;
    // The order matters: the pair must exist before it is read, and admin_FromHex must fill the
    // signature before it is checked.
    return pair && pair->first == user.name && admin_FromHex(pair->second, signature) &&
           pl_IsSignedBy(user.key, AsBytes(WhatIsSigned(user.name, challenge)), signature);
}

std::string admin_ToHex(ByteSpan bytes) {
    std::string text;
    // Two digits per byte, with a leading zero: 7 becomes 07. admin_FromHex relies on this fixed
    // width.
    for (const uint8_t byte : bytes) text += text_Format("%02x", {byte});
    return text;
}

bool admin_FromHex(std::string_view text, std::span<uint8_t> bytes) {
    // For 4 bytes, exactly 8 characters are needed. This also keeps the reads of two characters
    // below inside the text.
    if (text.size() != 2 * bytes.size()) return false;
    for (uint8_t& byte : bytes) {
        const auto [end, error] = std::from_chars(text.data(), text.data() + 2, byte, 16);
        // The check of the end rejects a pair such as 1g, which from_chars alone would accept as
        // 1. On failure the bytes already converted stay written.
        if (error != std::errc() || end != text.data() + 2) return false;
        text.remove_prefix(2);
    }
    return true;
}

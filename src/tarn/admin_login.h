// tarn/admin_login.h
//
// How an administrator shows a server who he is, for both ends of the line. His password and a salt give a pair of
// keys; the server knows the salt and the public key only. Each login signs a challenge that is never used again.
//
//     server                                       administrator
//     knows admin_MakeUser(name, password)         USER name
//     SALT salt challenge                          LOGIN admin_MakeLogin(name, password, salt, challenge)
//     admin_IsLoginOf(user, challenge, login)
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "core/byte_reader.h"
#include "platform/secrets.h"

using AdminChallenge = std::array<uint8_t, 32>;

struct AdminUser {
    std::string name;
    PlSalt salt;
    PlPublicKey key;
};

// With a salt of its own. Nothing when the machine has too little memory for it.
std::optional<AdminUser> admin_MakeUser(std::string_view name, std::string_view password);

// As one word; nothing when the salt or the challenge is none.
std::optional<std::string> admin_MakeLogin(std::string_view name, std::string_view password, std::string_view salt,
                                           std::string_view challenge);
bool admin_IsLoginOf(const AdminUser& user, const AdminChallenge& challenge, std::string_view login);

// Two digits a byte.
std::string admin_ToHex(ByteSpan bytes);
bool admin_FromHex(std::string_view text, std::span<uint8_t> bytes);  // false unless it has just as many

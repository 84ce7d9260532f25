// core/files/scramble.h
//
// Scrambles bytes in place under a key text, and back: the browser's stored cookies, the logins of the remote
// administration, the statistics reports. It keeps a casual reader out and is no encryption, so a file that holds
// something secret must still be readable by its owner only.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

void scramble_Encode(std::span<uint8_t> bytes, std::string_view key);
void scramble_Decode(std::span<uint8_t> bytes, std::string_view key);

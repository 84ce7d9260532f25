// core/files/seeds.h
//
// The numbers that the game's data is scrambled with, shared by the program and the builder of its archives.
// They keep casual eyes out and nothing more. Changing one makes all data built before unreadable.
#pragma once

#include <cstdint>

inline constexpr uint32_t kArchiveSeed = 0x6A1E5B07;  // archive entries flagged as scrambled
inline constexpr uint32_t kTextSeed = 0x1407E3D9;     // scrambled text files: definitions and effects

// What the online service's pages hide a game's address and a player's check text under.
inline constexpr char kJoinAddressKey[] = "hcafjbdgeibhacjfdigeb";
inline constexpr char kJoinCheckKey[] = "ejbgdaichfdjagbeihcfa";

// What a remembered login to its pages is hidden under, and the game's own datagrams to it.
inline constexpr char kRememberedLoginKey[] = "IC1DJ2H8X8G4A39R4C34Z4EYM6FBI3:QI5PDH0YMZ7R5UAJ24L41";
inline constexpr char kOnlineServiceKey[] = "cjfadhbgieajcfhbdigea";

// What an administrator's login travels under. His password is not in it.
inline constexpr char kAdminLoginKey[] = "bhdgafciejbhacgdfiejb";

// What its list of game servers is scrambled under.
inline constexpr char kServerListKey[] = "5830271946720358194637";

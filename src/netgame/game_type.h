// netgame/game_type.h
//
// The codes that missions and packets name a game's rules by. NetGame.game_type is that of the running game.
#pragma once

#include <cstdint>

enum class GameType : uint32_t {
    kDeathmatch = 0,
    kKingOfTheHill = 1,
    kDeathmatchVariant = 8,  // "FM": everybody for himself, with a flag
    kTeamDeathmatch = 0x10000,
    kTeamKingOfTheHill = 0x10001,
    kAttackAndDefend = 0x10002,
    kCaptureTheFlag = 0x10004,
    kFlagball = 0x10008,
    kAdvanceAndSecure = 0x10010,
    kCoop = 0x10020,         // a mission for one player
    kCoopVariant = 0x30020,  // one that can be hosted too
    kConquerAndControl = 0x50010,
    kSearchAndDestroy = 0x90002,
};

constexpr bool game_IsTeamGame(GameType type) { return (static_cast<uint32_t>(type) & 0x10000) != 0; }
constexpr bool game_IsCoop(GameType type) { return type == GameType::kCoop || type == GameType::kCoopVariant; }
constexpr bool game_IsKingOfTheHill(GameType type) {
    return type == GameType::kKingOfTheHill || type == GameType::kTeamKingOfTheHill;
}

// The items of the flags that are captured.
inline constexpr int32_t kFlagOfTeam1 = 4091, kFlagOfTeam2 = 4093, kFlagOfNobody = 4095;

// From the number that mission_GameTypeFromFlags answers.
constexpr GameType game_TypeFromNumber(int number) {
    using enum GameType;
    constexpr GameType kByNumber[] = {kCoop,
                                      kTeamDeathmatch,
                                      kCoopVariant,
                                      kTeamKingOfTheHill,
                                      kKingOfTheHill,
                                      kSearchAndDestroy,
                                      kAttackAndDefend,
                                      kCaptureTheFlag,
                                      kFlagball,
                                      kAdvanceAndSecure,
                                      kConquerAndControl,
                                      kDeathmatch,
                                      kDeathmatchVariant};
    return number >= 1 && number <= 12 ? kByNumber[number] : kCoop;
}

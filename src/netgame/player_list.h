// netgame/player_list.h
//
// Who is in the game, as every player's machine knows it. The host's own records are in server/players.h.
#pragma once

#include <array>
#include <cstdint>

#include "core/fixed_text.h"
#include "session/score/score_rules.h"

struct DCB;

inline constexpr uint8_t kNoLeader = 255;

struct ClientPlayerEntry {
    bool in_use = false;
    FixedText<63> name = {};
    FixedText<7> clan_tag = {};  // as the host tells it; ours knows none
    int8_t team = 0;
    DCB* soldier = nullptr;
    bool spectator = false;

    uint8_t leader = kNoLeader;  // the number of him whom he follows
    uint8_t fire_team = 0;       // of his leader's, from 1; 0 = none
    uint8_t revive_seconds = 0;  // left to a medic, while he lies fallen
    bool calls_medic = false;

    // What this machine's player has chosen on the command map.
    uint8_t color = 0;  // that he is marked with (hud_SquadColor), from 1; 0 = his side's
    bool voice_ignored = false;
    bool text_ignored = false;
    bool voted_out = false;  // he has this player's vote

    std::array<int32_t, kScoreFields> scores = {};  // by ScoreField
    int32_t ScoreIn(size_t field) const { return field < scores.size() ? scores[field] : 0; }
};

// Two players, each by his number and his leader's: one leads the other, or both follow the same.
constexpr bool net_AreInOneSquad(uint8_t a, uint8_t leader_of_a, uint8_t b, uint8_t leader_of_b) {
    return leader_of_a == b || leader_of_b == a || (leader_of_a != kNoLeader && leader_of_a == leader_of_b);
}

// By player number. The last entry is the server itself.
inline std::array<ClientPlayerEntry, 256> client_PlayerList;

// Null when nobody has that number.
inline ClientPlayerEntry* client_EntryAt(uint8_t player_no) {
    return client_PlayerList[player_no].in_use ? &client_PlayerList[player_no] : nullptr;
}

// tests/support/battle.h
//
// A battle on the sample island, in the whole running program: two sides among houses, woods and stores, with
// vehicles that drive, sail and fly. Nobody stays hurt, so that it goes on for as long as it is measured.
#pragma once

#include "tests/support/scripted_player.h"

struct BattleSize {
    int soldiers = 64;  // the player is one of them
    int vehicles = 20;
    int objects = 3000;
    int rounds = 200;  // in flight
    int ground = 500;  // metres from west to east

    // Half as many of everything: spread over the same ground, or as close together as in the whole.
    BattleSize Half() const { return {soldiers / 2, vehicles / 2, objects / 2, rounds / 2, ground}; }
    BattleSize HalfAsClose() const { return {soldiers / 2, vehicles / 2, objects / 2, rounds / 2, ground / 2}; }
};

class Battle {
public:
    explicit Battle(const BattleSize& size, const PlayOptions& options = {.ticks_per_frame = 1});

    // What the loop does, one at a time. Call Prepare before each tick.
    void Prepare();
    void Tick();
    void Draw();

    int Objects() const;

    // Follows from where everything is and how it fares. Two runs of one program end with the same, and so does one
    // that is merely faster.
    uint32_t Digest() const;

    ScriptedPlayer player;

private:
    BattleSize size_;
    uint32_t seed_ = 1;
};

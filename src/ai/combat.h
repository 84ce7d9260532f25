// ai/combat.h
//
// A vehicle's fight. Aircraft and ground vehicles fight by one procedure; a Breed holds what differs between them.
#pragma once

#include "ai/ai_record.h"

struct Breed {
    AiState route, combat, evade, dying, parked, dead;
    bool flies;
    bool (*reports_death)(DCB& vehicle, AiRecord& ai);  // true, and a message to itself, when its hit points are gone
    DCB* (*select_target)(DCB& vehicle);
    void (*follow_route)(DCB& vehicle, AiRecord& ai);
    void (*search)(DCB& vehicle, AiRecord& ai);  // steers while it has no enemy
    void (*pursue)(DCB& vehicle, AiRecord& ai);  // steers while it has one, and may give him up
};

extern const Breed kHeloBreed, kGroundBreed;

// Without a shot at its enemy for so long, a vehicle gives the fight up.
inline constexpr int32_t kPatience = 620;
inline constexpr int32_t kPlanePatience = 930;

// A wreck that is slower has come to rest.
inline constexpr int32_t kSlidingSpeed = 1057;

// Takes him for its enemy, and tells the mission.
void ai_Engage(DCB& vehicle, AiRecord& ai, DCB& enemy);

// One tick of the fight.
void ai_Fight(DCB& vehicle, AiRecord& ai, const Breed& breed);

// Drops its enemy and goes back to its last order.
void ai_GiveUp(DCB& vehicle, AiRecord& ai);

// Asks for that combat state, or for its last order when it never fights.
void ai_EndEvasion(AiRecord& ai, AiState combat);

// How fast the enemy goes, or wants to.
int32_t ai_SpeedOf(const DCB& enemy);

// Drops a volley while a missile warning lasts, and takes those ticks off it.
void ai_ReleaseFlares(DCB& vehicle, AiRecord& ai, int32_t ticks);

// One flare from each of its flare points, or from its middle.
void ai_DropFlares(DCB& vehicle);

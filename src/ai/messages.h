// ai/messages.h
//
// How anybody talks to a vehicle's AI: a message is queued, and once its delay has run out the record's state takes it.
#pragma once

#include <cstdint>

struct AiRecord;

enum class AiMessageKind : int32_t {
    kHit = 1,  // the value is the attacker's handle, or kNoHandle
    kDying = 3,
    kDead = 4,
    kDestroyedParked = 5,
    kSetAlert = 6,  // 0 to 2
    kOrder = 7,     // an AiOrder
    kSetAimSkill = 8,
    kSetDriveSkill = 9,
    kSetCombatSpeed = 10,  // km/h
    kSetPatrolSpeed = 11,
    kMissileWarning = 12,
    kDestroyedOnClient = 20,
    kRemoteFire = 21,      // not 0 = on
    kSetWeaponPitch = 22,  // degrees
};

enum class AiOrder : int32_t { kFormation = 1, kReturnToBase, kPretty, kLand, kFollowWaypoints };

struct AiMessage {
    AiMessageKind kind;
    int32_t value = 0;
    float delay = 0;  // seconds
};

inline constexpr int kMaxAiMessages = 1024;

// Dropped when the queue is full.
void ai_PostMessage(AiRecord& to, const AiMessage& message);

// What all living states do with the kinds from kSetAlert on. False for any other kind.
bool ai_HandleMessage(const AiMessage& message, AiRecord& ai);

// Makes the order's state the next one, and the one that fights end in. Nothing for an order that its type lacks.
void ai_SetOrder(AiOrder order, AiRecord& ai);

// Delivers those that are due. Call once a tick.
void ai_MessagesFrame();

// Drops those for one record; with null, all.
void ai_DropMessages(const AiRecord* to);

int ai_MessageCount();

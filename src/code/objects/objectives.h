// code/objects/objectives.h
//
// Two lists that are made when a mission starts: its objectives (items with "SpawnPoint"), in the order in which the
// HUD and the maps show them, and its landing and rearming points (items with "Farp"). A freed object leaves both.
#pragma once

#include <cstdint>
#include <span>

#include "core/math/geometry.h"

struct DCB;

inline constexpr int kMaxListedObjectives = 64;  // further ones are left out

// The low bits of DCB::objective_no, by which they are sorted.
inline constexpr uint8_t kObjectiveOrderMask = 0x1F;

void dcb_BuildObjectiveList();
std::span<DCB* const> dcb_Objectives();
int dcb_ObjectiveIndex(const DCB* object);  // -1 when it is none
DCB* dcb_ObjectiveAt(int index);            // null outside the list

// Flat, round every objective and the point (0, 0), on purpose.
FixBox dcb_ObjectiveRect();

void dcb_BuildFarpList();
std::span<DCB* const> dcb_Farps();

void dcb_UnlistObject(const DCB& object);
void dcb_ClearObjectLists();

// characters/computer/enemy_search.h
//
// A soldier looks for enemies: far ahead of him, and close by all round.
#pragma once

#include <cstdint>

struct DCB;

// The best enemy in sight within the range; null when there is none. The mission's triggers learn of the sighting.
DCB* ai_FindNearestEnemy(int32_t range, DCB& soldier);

// weapons/player/trigger.h
//
// The local player's fire key: shots, and throws that he winds up for as long as he holds it.
#pragma once

#include <cstdint>

enum class TriggerMove { kPulled, kHeldOn, kReleased };  // kHeldOn: an automatic weapon asks for more

// False when the key was let go and no throw was held.
bool player_FireKey(TriggerMove move);

// A tap throws as far as he can; from half a second on the strength grows from 0, to all of it, 1, after two.
float player_ThrowStrength(int32_t held_ticks);

// Of kFullThrow. No throw has less than a tenth.
uint8_t player_ThrowPower(int32_t held_ticks);

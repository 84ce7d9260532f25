// menus/go_codes.h
//
// The six radio words by which a squad's leader sets a plan off from the command map.
#pragma once

#include <cstdint>

#include "core/flag_set.h"

struct DCB;
struct SoundSet;

enum class GoCodeOption : uint32_t { kNoSound = 0x1, kNoText = 0x2 };

// Says the word (0 to 5) in the speaker's voice and adds its chat line. Answers the voice's sound; null without one.
const SoundSet* cmap_AnnounceGoCode(const DCB* speaker, FlagSet<GoCodeOption> options, int code);

// hud/marks/name_tags.h
//
// How soldiers and flags are named and coloured: over their heads, and on the maps.
#pragma once

#include <cstdint>
#include <optional>

#include "core/types.h"

struct DCB;

// OverlayState.friendly_tags
enum class TagMode : int32_t { kOff, kNearOnly, kFull, kTickOnly };

void hud_DrawNameTags();

// Nothing for a number that is no squad's, such as 0.
std::optional<Argb> hud_SquadColor(unsigned squad);

// Whether he has called for a ride, and sits in no vehicle yet.
bool hud_WantsRide(const DCB& soldier);

// Of a flag or a flag's bay that the map of that team shows in this game.
struct FlagSymbol {
    int frame;  // of HudMapIcons
    Argb color;
};
std::optional<FlagSymbol> hud_FlagSymbol(const DCB& object, int team);

// That of the first material of its model that has a colour controller; neutral grey without one.
Argb hud_ObjectTintColour(const DCB& object);

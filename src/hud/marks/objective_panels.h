// hud/marks/objective_panels.h
//
// The points that teams take by standing in them and secure with a camp: a panel for each that the player knows of,
// and a box that tells how the nearest is getting on.
#pragma once

#include <cstdint>
#include <string>

#include "core/types.h"

struct DCB;
struct ProgressBar;
struct ProgressEntry;

inline constexpr uint8_t kKnownObjective = 64;  // the least HudMarker::parameter of one that he knows of
inline constexpr Argb kUnderAttackColor = 0xFFFFFF00;

void hud_DrawTakeoverState();
void hud_DrawObjectiveInfo();

// The mission's text for such a point. Who lacks that has what the host calls it, or else what it is: "Outpost A".
std::string hud_PointName(const DCB& point);
std::string hud_ObjectiveName(const DCB& point);                          // as panels, symbols and orders put it
bool hud_IsOwnPoint(const DCB& point);                                    // of the player's side; a watcher has none
bool hud_IsUnderAttack(const DCB& point, const ProgressEntry& progress);  // it is the player's, and its camp shrinks
float hud_ProgressShare(const ProgressBar& bar);                          // 0 while it is not active
uint32_t hud_BlinkPhase();                                                // 0 to 3, eight ticks each

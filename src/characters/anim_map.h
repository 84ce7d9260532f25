// characters/anim_map.h
//
// Animation maps say which bone files play for each animation action; a layer plays from one map. A weapon's
// first-person model has a layer of its own, which is started and stepped directly. Layers last until the mission ends.
#pragma once

#include <cstdint>
#include <string_view>

struct AnimLayer;

// The actions that the code asks for by number.
inline constexpr int32_t kAnimFirstAttack = 62;  // of a soldier's upper body; the second kind of attack follows it
inline constexpr int32_t kAnimWeaponIdle = 241;
inline constexpr int32_t kAnimWeaponEmptyIdle = 242;

// A layer on the map of that name. Null when there is no such map, or it is empty.
AnimLayer* animmap_Load(std::string_view name, uint32_t seed);

// The action of a name such as "anim_reload"; -1 when there is none.
int32_t anim_FindActionName(std::string_view name);

bool anim_HasAction(const AnimLayer& layer, int32_t action);
int32_t anim_ActionTicks(AnimLayer& layer, int32_t action);  // its length

void anim_StartSlot(AnimLayer& layer, int32_t action);
void anim_RestartLayer(AnimLayer& layer);  // at the start of the map's first animation
void anim_StepLayer(AnimLayer& layer);     // one tick

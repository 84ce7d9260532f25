// stubs/characters.cpp
//
// Stands in for characters/ until it is built.
#include "characters/anim_map.h"

AnimLayer* animmap_Load(std::string_view, uint32_t) { return nullptr; }
int32_t anim_FindActionName(std::string_view) { return -1; }
bool anim_HasAction(const AnimLayer&, int32_t) { return false; }
int32_t anim_ActionTicks(AnimLayer&, int32_t) { return 0; }
void anim_StartSlot(AnimLayer&, int32_t) {}
void anim_RestartLayer(AnimLayer&) {}
void anim_StepLayer(AnimLayer&) {}

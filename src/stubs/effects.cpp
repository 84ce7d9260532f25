// stubs/effects.cpp
//
// Stands in for effects/ until it is built.
#include "effects/effect_instance.h"
#include "effects/particle_system.h"
#include "effects/stock_effects.h"

// Every function takes its arguments and does nothing: spawning gives null, counts and lookups
// give zero, queries give false. No effect instance ever comes from here, so the calls that move,
// aim, stop or free one have nothing to act on.
EffectInstance* ptl_SpawnEffect(const EffectSpawn&) { return nullptr; }
// Returns zero and writes nothing to the span, so its entries keep what the caller put there.
int ptl_SpawnObjectEffects(DCB&, const GpmModel*, uint16_t, int32_t, std::span<EffectInstance*>) { return 0; }
void ptl_SetFreeHook(EffectInstance*, EffectHook, void*) {}
void ptl_MoveInstance(EffectInstance*, FixVec3, std::optional<FixVec3>, int32_t) {}
void ptl_InstanceSetPos(EffectInstance*, FixVec3) {}
void ptl_InstanceSetDir(EffectInstance*, FixVec3) {}
void ptl_InstanceSetAgeBias(EffectInstance*, int32_t) {}
void ptl_FollowObject(DCB&) {}
void ptl_EmitAt(EffectInstance*, FixVec3) {}
void ptl_InstanceStopChecked(EffectInstance*) {}
void ptl_InstanceFree(EffectInstance*) {}
void ptl_DetachFromObject(DCB&) {}
void ptl_StopObjectEffect(const DCB&, int32_t) {}
void ptl_FreeObjectEffect(const DCB&, int32_t) {}

void ptl_LoadAll() {}
void ptl_LoadTextures() {}
void ptl_SetWaterLevel(int32_t, bool) {}
int32_t ptl_FindEffectByHash(uint32_t) { return 0; }
// Zero comes back for every name, so the result does not tell a known effect from an unknown one.
int32_t ptl_FindEffect(std::string_view) { return 0; }
void ptl_Tick() {}
void ptl_KillAll() {}
void ptl_DestroyManager() {}
int ptl_InstanceCount() { return 0; }
int ptl_ParticleCount() { return 0; }
void ptl_SetDetailScale(float) {}
// No switch is kept: repeated calls give false each time.
bool ptl_ToggleDrawing() { return false; }
void ptl_DrawWaterPass(bool, bool, bool) {}
bool ptl_HasDistortSystem() { return false; }
void ptl_DrawDistortion(const Mat4&) {}
void ptl_InitGfx() {}
void ptl_ReleaseGfx() {}
void ptl_LoadResources() {}
void ptl_FreeResources() {}

void ptl_ResolveStockEffects() {}

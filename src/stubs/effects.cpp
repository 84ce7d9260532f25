// stubs/effects.cpp
//
// Stands in for effects/ until it is built.
#include "effects/debris.h"
#include "effects/effect_graphics.h"
#include "effects/effect_instance.h"
#include "effects/particle_system.h"
#include "effects/ripples.h"
#include "effects/scars.h"
#include "effects/stock_effects.h"
#include "effects/trails.h"
#include "effects/wash.h"
#include "effects/weather.h"

DebrisPiece& debris_Alloc() {
    static DebrisPiece piece;
    return piece = {};
}
int32_t debris_Random(float, float) { return 0; }
void sndemit_Add(int32_t, int32_t, const SoundSet*, const DCB&) {}
void debris_RemoveSoundEmitters(const DCB&) {}
void debris_SoundEmittersTick() {}
void debris_Clear() {}
void debris_Collect() {}
void debris_DrawVisible() {}

void scar_CreateBuffers() {}
void scar_ReleaseBuffers() {}
void scar_LoadTexture() {}
void ripple_CreateBuffers() {}
void ripple_BuildGrid() {}
void ripple_ReleaseBuffers() {}
void ripple_DrawAll() {}
void wake_LoadTextures() {}
void wake_FreeTextures() {}
void trail_LoadSmoke() {}
void weather_LoadTextures() {}

EffectInstance* ptl_SpawnEffect(const EffectSpawn&) { return nullptr; }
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
int32_t ptl_FindEffect(std::string_view) { return 0; }
void ptl_Tick() {}
void ptl_KillAll() {}
void ptl_DestroyManager() {}
int ptl_InstanceCount() { return 0; }
int ptl_ParticleCount() { return 0; }
void ptl_SetDetailScale(float) {}
bool ptl_ToggleDrawing() { return false; }
void ptl_DrawWaterPass(bool, bool, bool) {}
bool ptl_HasDistortSystem() { return false; }
void ptl_DrawDistortion(const Mat4&) {}
void ptl_InitGfx() {}
void ptl_ReleaseGfx() {}
void ptl_LoadResources() {}
void ptl_FreeResources() {}

void ripple_Add(int32_t, int32_t, float) {}
void ripple_Animate() {}

void scar_InitHeap() {}
void scar_ClearAll() {}
void scar_OnHit(DCB&, const RoundQuery*, FixVec3, int32_t) {}
void scar_GlassExplosion(std::string_view, DCB&, FixVec3, int32_t) {}
void scar_RemoveObject(DCB&) {}
void scar_BeginFrame() {}
void scar_CollectVisible() {}
void scar_DrawObject(DCB&, int) {}
void scar_DrawPass() {}

void ptl_ResolveStockEffects() {}

void trail_InitPool() {}
void trail_UpdateAll() {}
void trail_FreeAll() {}
Trail* trail_Alloc(int32_t) { return nullptr; }
void trail_AddPoint(Trail*, FixVec3) {}
void trail_End(Trail*) {}
TrailWobble trail_Wobble(const Trail*) { return {}; }
void trail_DrawInUse() {}
void trail_DrawPoints(int32_t, std::span<const FixVec3>) {}
bool trail_AnyActive() { return false; }
void trail_DrawAll() {}

void wash_Reset() {}
void wash_Update() {}
WashHandle wash_Alloc(int32_t, uint16_t, int32_t, int32_t) { return {}; }
void wash_SetTransform(const FixMatrix&, int32_t, WashHandle, uint16_t, int32_t, int32_t) {}
void wash_Free(WashHandle, uint16_t) {}
std::optional<FixVec3> wash_FindNearest(FixVec3, int32_t) { return std::nullopt; }
std::optional<WashForce> wash_PointForce(FixVec3) { return std::nullopt; }

void weather_Reset() {}
void weather_SetWind(int32_t, int32_t) {}
void weather_RandomWind() {}
void weather_Step(FixVec3) {}
void weather_Draw(int32_t, const TerrainCamera&) {}

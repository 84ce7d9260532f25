// stubs/effects.cpp
//
// Stands in for effects/ until it is built.
#include "core/math/math.h"
#include "effects/debris.h"
#include "effects/effect_graphics.h"
#include "effects/effect_instance.h"
#include "effects/object_effects.h"
#include "effects/particle_system.h"
#include "effects/scars.h"
#include "effects/trails.h"
#include "render/models/gpm_model.h"

uint8_t debris_KindByName(std::string_view) { return 0; }

int32_t ptl_FindEffect(std::string_view) { return 0; }
void ptl_DestroyManager() {}
void ptl_DrawDistortion(const Mat4&) {}
void trail_DrawAll() {}

void scar_CreateBuffers() {}
void scar_ReleaseBuffers() {}
void scar_LoadTexture() {}
void ripple_CreateBuffers() {}
void ripple_BuildGrid() {}
void ripple_ReleaseBuffers() {}
void wake_LoadTextures() {}
void wake_FreeTextures() {}
void trail_LoadSmoke() {}
void weather_LoadTextures() {}

void ptl_InitGfx() {}
void ptl_ReleaseGfx() {}
void ptl_LoadResources() {}
void ptl_FreeResources() {}
void ripple_DrawAll() {}

EffectInstance* ptl_SpawnEffect(const EffectSpawn&) { return nullptr; }
void ptl_MoveInstance(EffectInstance*, FixVec3, std::optional<FixVec3>, int32_t) {}
void ptl_InstanceStopChecked(EffectInstance*) {}

void scar_OnHit(DCB&, const RoundQuery*, FixVec3, int32_t) {}
void c4fx_AttachEmitter(DCB&, FixVec3) {}

// No part moves.
NodePoint c4fx_NodeTransform(const GpmModel&, const GpmUserpoint& point, const FixMatrix& model_to_world, DCB&) {
    return {math_TransformPoint(model_to_world, point.position), mtx_TransformFixed(model_to_world, point.direction)};
}

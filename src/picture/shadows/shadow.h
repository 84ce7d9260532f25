// picture/shadows/shadow.h
//
// The shadows that soldiers and vehicles throw on the ground. Casters register once and are updated every tick. Each
// frame the nearest twelve are drawn, as their light sees them, into small targets, which are then laid on a grid that
// follows the ground; the next twelve get their item's shadow image.
#pragma once

#include <cstdint>
#include <string_view>

class GMaterial;
struct DCB;

using ShadowHandle = uint16_t;  // as in DCB::shadow_id
inline constexpr ShadowHandle kNoShadow = 0;

enum class ShadowKind { kImageOnly = 0, kRendered = 1 };

// Takes the setting `shadow_quality` and the direction of the light, and forgets all casters.
void shadow_SetQuality(int level);
bool shadow_IsOn();

// An object that is registered gets its handle again. kNoShadow while 256 others are.
ShadowHandle shadow_Register(DCB& object, ShadowKind kind = ShadowKind::kRendered);
void shadow_Free(const DCB& object);

// Each tick: follows the object, and chooses its light. Ignores a handle that names no caster.
void shadow_Update(ShadowHandle handle, DCB& object);

// Before the scene: draws the casters into their targets, or with `draw` false only keeps the books.
void shadow_RenderAll(bool draw);

// While on, every target is drawn in every frame, whatever the quality.
void shadow_SetRenderAll(bool on);

// Right after the terrain: lays the shadows on the ground.
void shadow_DrawReceivers();

// For ItemDefS::shadow_material. Null for an empty name and when there is no such picture.
GMaterial* shadow_LoadImage(std::string_view file);

// For the debug pages. The counts are of the last frame.
struct ShadowStats {
    int casters_drawn = 0;
    int receivers_drawn = 0;
    int32_t microseconds = 0;  // of shadow_RenderAll, averaged over eight frames
};
ShadowStats shadow_GetStats();
void shadow_DrawTargetList();

// A level's graphics. Freeing what was never made is harmless.
void shadow_CreateTargets();
void shadow_FreeTargets();
void shadow_CreateBuffers();
void shadow_BuildGridIndices();  // again after a device reset
void shadow_ReleaseBuffers();
void shadow_CreateTextures();

// stubs/render.cpp
//
// Stands in for the parts of the scene renderer that are not built yet.
#include "characters/chase_camera.h"
#include "characters/face.h"
#include "render/frame.h"
#include "render/lights/light_levels.h"
#include "render/optics/optics.h"
#include "render/scene/object_passes.h"
#include "render/scene/portals.h"
#include "render/scene/thumbnail.h"
#include "render/shadows/shadow.h"

// Answers for cameras, faces, lights, optics, portals, thumbnails and shadows without drawing or
// allocating. Functions that create and functions that release are both empty, so they need no
// pairing and no order. Yes or no questions get false, which keeps optional features off, while
// the light functions give fixed values instead of zero.
void camera_Clear() {}
void camera_Reset(int32_t) {}
void camera_SetTarget(DCB*, int32_t) {}
void camera_Frame() {}
void camera_Update() {}

std::optional<FaceState> face_StateByName(std::string_view) { return std::nullopt; }
std::optional<FaceState> face_StateByLongName(std::string_view) { return std::nullopt; }
// A default string_view has a null data pointer, so the result must not be handed to code that
// expects a terminated string.
std::string_view face_StateName(FaceState) { return {}; }
std::string_view face_StateLongName(FaceState) { return {}; }
FaceState face_StateByAction(int32_t) { return {}; }
// Answers -1 for each name, so a result must be checked before it is used.
int face_LoadGrm(std::string_view) { return -1; }
// The handle is value-initialised and the same for each model. The face functions that take one
// ignore it, so passing it on has no effect.
FaceHandle face_LoadGrmForModel(DCB&, std::string_view) { return {}; }
void face_DetachFromDcb(DCB&) {}
void face_SetPosition(FaceHandle, const DCB&) {}
void face_SetAnimState(FaceHandle, FaceState) {}
void face_QueueState(FaceHandle, FaceState, int32_t) {}
void face_FixEyes(FaceHandle, float, float, int32_t) {}
void face_Update() {}
void face_ClearSlots() {}
void face_ClearAll() {}
void face_Draw() {}
void face_SetCurrent(FaceHandle) {}
void face_CreateRenderTargets() {}
void face_FreeRenderTargets() {}
void face_CreateGfxAll() {}
void face_ReleaseGfxAll() {}

void render_Frame() {}
void render_WorldScene(const TerrainCamera&, ScenePass) {}

// As a factor, 1 leaves a colour as it is, where 0 would turn objects black.
float render_SetObjectLights(const DCB&) { return 1; }
float render_ObjectSunlight(const DCB&) { return 1; }
// The same 0x40, or 64, that render_ViewBrightness gives in render_frame.cpp, so the light at a
// point and the brightness of the view agree everywhere.
int32_t render_LightLevelAt(FixVec3, const DCB&) { return 0x40; }

bool render_IsOpticView() { return false; }
void optics_InitSizes() {}
void optics_CreateTargets() {}
void optics_FreeTargets() {}
void optics_CreateShaders() {}
void optics_FreeShaders() {}

void objdraw_SetControlRegisters(const DCB&) {}
float render_FadeStages(DCB&) { return 0; }
void render_DrawObject(int32_t, GpmModel*, DCB&, uint32_t) {}
void render_DrawHullObjects() {}
void render_DrawVisibleObjects() {}
void render_DrawPersons(PersonPass) {}
void render_DrawLaserBeams() {}

void render_CollectPortalMarkers() {}
void render_LinkPortals() {}
// The index is never used, so one outside the object's portals also gets false.
bool render_IsPortalLinked(const DCB&, size_t) { return false; }

void thumb_Init() {}
void thumb_Free() {}
// No file is written, and false tells the caller so.
bool thumb_WritePcx(std::string_view) { return false; }

void shadow_SetQuality(int) {}
// Stays false whatever shadow_SetQuality was given, since that setting is not kept.
bool shadow_IsOn() { return false; }
// Nothing is registered: shadow_Update ignores the handle, and shadow_Free has nothing to release.
ShadowHandle shadow_Register(DCB&, ShadowKind) { return {}; }
void shadow_Free(const DCB&) {}
void shadow_Update(ShadowHandle, DCB&) {}
void shadow_SetRenderAll(bool) {}
ShadowStats shadow_GetStats() { return {}; }
void shadow_DrawTargetList() {}
void shadow_CreateTargets() {}
void shadow_FreeTargets() {}
void shadow_CreateBuffers() {}
void shadow_BuildGridIndices() {}
void shadow_ReleaseBuffers() {}
void shadow_CreateTextures() {}

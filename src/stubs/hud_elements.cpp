// stubs/hud_elements.cpp
//
// Stands in for the display's frame and its elements until they are built.
#include "hud/hud.h"
#include "hud/hud_images.h"
#include "hud/hud_texture.h"
#include "hud/markers.h"
#include "hud/mission_messages.h"

// Gives the display's frame, textures, fonts and setters bodies without effect, so no setting
// outlives its call and their order does not matter. hud_LoadTexture leaves the HudTexture
// untouched and answers false. hud_GetNameTag gives a null pointer, not an empty string, so a
// caller must test it before reading text.
void hud_LoadTextures() {}
void hud_FreeImages() {}
bool hud_LoadTexture(HudTexture&, std::string_view, bool) { return false; }
void hud_LoadFxDef() {}
void hud_FindMfdPoints() {}
void hud_ResetModels() {}
void hud_LoadFont(int) {}
void hud_FreeFont() {}
void hud_SmoothPlayerValues() {}
void hud_Draw() {}
void hud_DrawMessageLog() {}
void hud_DrawBoxShape(const GRectF&, uint8_t) {}
const char* hud_GetNameTag(const DCB&) { return nullptr; }
void hud_SetDeclutter(int32_t) {}
void hud_CycleMapMode() {}
void hud_AddHitDirection(FixVec3, const DCB*, int32_t) {}
void hud_UpdateTrackedObject(const DCB&) {}
void hud_SetTargetObject(DCB*) {}
void hud_SetLoseMessage(std::string_view) {}
void hud_SetMissionResult(std::string_view, bool) {}

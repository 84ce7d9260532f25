// stubs/hud.cpp
//
// Stands in for hud/ until it is built. Of the overlays it draws only the key help, which is the session's own.
#include "hud/hud.h"
#include "hud/voice_macros.h"

#include "hud/hud_images.h"
#include "hud/hud_texture.h"
#include "hud/markers.h"
#include "hud/mission_messages.h"
#include "hud/tips.h"
#include "session/screens/key_help.h"

void hud_LoadTextures() {}
void hud_FreeImages() {}
void hud_LoadTipTextures() {}
bool hud_LoadTexture(HudTexture&, std::string_view, bool) { return false; }

void hud_LoadFxDef() {}
void hud_ResetOverlays() {}
void hud_FindMfdPoints() {}
void hud_ResetModels() {}
void hud_LoadFont(int) {}
void hud_FreeFont() {}
void hud_SmoothPlayerValues() {}
void hud_Draw() {}
void hud_DrawMapView() {}
void hud_DrawOverlays() { key_HelpDraw(); }
void hud_DrawOverlays2() {}
void hud_DrawTeamRoster() {}
void hud_DrawMessageLog() {}
void hud_DrawBoxShape(const GRectF&, uint8_t) {}
const char* hud_GetNameTag(const DCB&) { return nullptr; }
void hud_SetDeclutter(int32_t) {}
void hud_CycleMapMode() {}
void hud_CyclePage(int) {}

HudMarker* hud_AddMarker(const HudMarker&) { return nullptr; }
void hud_ResetMarkers() {}
std::optional<NearestTargetMarker> hud_FindNearestTargetMarker(FixVec3, int32_t, int32_t) { return std::nullopt; }
void hud_SetTargetMarker(DCB*, FixVec3, int32_t, int32_t, int32_t) {}
void hud_AddHitDirection(FixVec3, const DCB*, int32_t) {}
void hud_UpdateTrackedObject(const DCB&) {}
void hud_SetTargetObject(DCB*) {}

void hud_ShowTip(Tip) {}
void hud_DrawTips(bool) {}

void hud_AnnounceObjective(bool, int32_t, bool, uint8_t) {}
void hud_ShowSystemMessage(std::string_view, int32_t, std::string_view) {}
void hud_SetLoseMessage(std::string_view) {}
void hud_SetMissionResult(std::string_view, bool) {}

const SoundSet* hud_BuildMacroMessage(const DCB&, int, MacroKind) { return nullptr; }

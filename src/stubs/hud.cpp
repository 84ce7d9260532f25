// stubs/hud.cpp
//
// Stands in for hud/ until it is built. Of the overlays it draws only the key help, which is the session's own.
#include "hud/hud.h"
#include "hud/voice_macros.h"

#include "hud/hud_images.h"
#include "hud/map/radar.h"
#include "hud/markers.h"
#include "hud/mission_messages.h"
#include "hud/tips.h"
#include "session/screens/key_help.h"

// Gives the display's calls bodies that draw and store nothing, so each may be called at any time
// and in any order. hud_DrawOverlays alone passes control on, to key_HelpDraw. Questions are
// answered with a null pointer, an empty optional, span or string, or zero.
void hud_LoadTipTextures() {}

void hud_ResetOverlays() {}
void hud_DrawMapView() {}
void hud_DrawOverlays() { key_HelpDraw(); }
void hud_DrawOverlays2() {}
void hud_DrawTeamRoster() {}
void hud_CyclePage(int) {}

// The marker is dropped, so null comes back for a valid one too. hud_Markers stays empty
// afterwards and hud_FindMarker still finds nothing.
HudMarker* hud_AddMarker(const HudMarker&) { return nullptr; }
void hud_ResetMarkers() {}
std::optional<NearestTargetMarker> hud_FindNearestTargetMarker(FixVec3, int32_t, int32_t) { return std::nullopt; }
void hud_SetTargetMarker(DCB*, FixVec3, int32_t, int32_t, int32_t) {}

void hud_DrawRadar() {}
std::string hud_GridColumnLabel(int32_t) { return {}; }
std::span<const HudMarker> hud_Markers() { return {}; }
const HudMarker* hud_FindMarker(const DCB&) { return nullptr; }
void hud_AgeMarkers(int32_t) {}
int32_t hud_ZoneDepth(const DCB&) { return 0; }

void hud_ShowTip(Tip) {}
void hud_DrawTips(bool) {}

void hud_AnnounceObjective(bool, int32_t, bool, uint8_t) {}
void hud_ShowSystemMessage(std::string_view, int32_t, std::string_view) {}

const SoundSet* hud_BuildMacroMessage(const DCB&, int, MacroKind) { return nullptr; }

// stubs/mission.cpp
//
// Stands in for what is still missing of mission/.
#include "code/objects/mission_actions.h"
#include "mission/debug_page.h"
#include "mission/project/project.h"

// Accepts mission orders, project loading and the debug page's calls without acting on them.
// npz_LoadMission answers false and npz_ReadHeader gives no header whatever the name, so a caller
// must take its path for a failed load.
void mission_GiveOrder(DCB&, int32_t, int32_t) {}
const DCB* mission_FindEffectMarker(int32_t) { return nullptr; }
void mission_PutOnMarker(DCB&, const DCB&) {}

// projects
bool npz_LoadMission(std::string_view, bool) { return false; }
// The braces make an empty optional here, not a header with default fields.
std::optional<MissionHeader> npz_ReadHeader(std::string_view, bool) { return {}; }
void mission_PlaceOnTerrain() {}

// debug
void debug_PageNext() {}
void debug_PagePrev() {}
void debug_PageScroll(int32_t) {}
void debug_PageScrollBack(int32_t) {}
void debug_DrawPage() {}
void debug_DrawText(Argb, int, int, std::string_view) {}

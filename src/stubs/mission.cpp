// stubs/mission.cpp
//
// Stands in for what is still missing of mission/.
#include "mission/mission.h"
#include "mission/areas.h"
#include "mission/create_object.h"
#include "mission/debug_page.h"
#include "mission/dialogs.h"
#include "mission/events/events.h"
#include "mission/events/reinforcements.h"
#include "mission/loadout.h"
#include "mission/placement_rec.h"
#include "mission/project/project.h"
#include "mission/script/voice.h"
#include "mission/script/wac.h"

// events
bool event_Load(ByteReader& in) {
    const size_t events = in.U32(), triggers = in.U32(), actions = in.U32();
    in.Skip(events * 24 + (triggers + actions) * 32);
    return in.Ok();
}
void event_Free() {}
void event_Frame() {}
void event_RunStartEvents() {}
void event_RunFlaggedEvents() {}
bool event_HasReinforcements() { return false; }
void event_StartFlyover(int32_t) {}
void mission_TriggerObject(int32_t) {}

// reinforcements
void event_StartInsertion(int32_t, int32_t) {}
void event_StartParadrop(int32_t, int32_t) {}
bool event_InsertionsRunning() { return false; }
void event_InsertionsFrame() {}
void event_InsertionsClear() {}
void event_InsertionsPreload() {}

// script
void wac_Load(bool) { WacState.ticks = 1; }
void wac_CloseScript() {}
void wac_SetHumans() {}
void wac_TickObjects() { wac_Humans = 1; }
void wac_Tick() {}
bool wac_ToggleCheat(std::string_view) { return false; }
int32_t wac_ClientCommand(ByteSpan) { return 0; }
DCB* wac_Speaker() { return nullptr; }
void wac_StreamFrame() {}
bool voice_PlayForDcb(const SoundSet*, DCB*) { return false; }
bool wac_PlayStreamAtObject(const SoundSet*, DCB&) { return false; }

// projects
bool npz_LoadMission(std::string_view, bool) { return false; }
std::optional<MissionHeader> npz_ReadHeader(std::string_view, bool) { return {}; }
void mission_PlaceOnTerrain() {}

// dialogs
bool dlgmgr_Load(std::string_view) { return false; }
void dlgmgr_Free() {}
bool dlgmgr_PlayByName(std::string_view) { return false; }
void dlgmgr_PlayLine(std::string_view, int32_t, int32_t) {}
void dlgmgr_Frame(bool) {}
void dlgmgr_ReleaseAudio() {}
void dlgmgr_ClearQueue() {}
bool dlgmgr_IsQueued(int32_t) { return false; }
bool dlgmgr_IsFinished(int32_t) { return false; }

// debug
void debug_PageNext() {}
void debug_PagePrev() {}
void debug_PageScroll(int32_t) {}
void debug_PageScrollBack(int32_t) {}
void debug_DrawPage() {}
void debug_DrawText(Argb, int, int, std::string_view) {}

// stubs/ai.cpp
//
// Stands in for ai/ until it is built.
#include "ai/ai_record.h"
#include "ai/debug_text.h"
#include "ai/event_routines.h"
#include "ai/messages.h"
#include "ai/path.h"
#include "ai/route.h"
#include "ai/targets.h"

// Gives every AI call an empty, zero or otherwise neutral answer and changes nothing, so the rest
// of the program can run with no AI records at all. The objects passed in are left as they are,
// and a path search ends with kNoGraph.
std::span<AiRecord> ai_Records() { return {}; }
void ai_ResetAll() {}
void ai_FreeRecord(DCB&) {}
void ai_ForgetDcb(DCB&) {}
bool ai_IsMissileAmmo(int) { return false; }
int32_t ai_Rand16() { return 0; }
void ai_RegisterClasses() {}
const char* ai_StateName(AiState) { return "?"; }
std::vector<std::string> ai_DebugText(const DCB&) { return {}; }
void aifn_SoldierEvent(DCB&, ThinkEvent, int32_t) {}
void aifn_PlayerEvent(DCB&, ThinkEvent, int32_t) {}
void worldobj_SelectStateValues(DCB&, ThinkEvent, int32_t) {}
void ai_PostMessage(AiRecord&, const AiMessage&) {}
void ai_MessagesFrame() {}
PathResult _AIPath::FindPath(FixVec3, FixVec3, uint8_t, int) { return PathResult::kNoGraph; }
std::optional<FixVec3> _AIPath::GetCurrentNodePos() const { return {}; }
// True although nothing is read, so that loading the nodes is not reported as failed.
bool ainode_Load(std::string_view) { return true; }
void ainode_Free() {}
bool ai_TargetHeading(const DCB&, AiTarget&) { return false; }
int32_t ai_NearestGroupPoint(int, const DCB&) { return 0; }
int32_t ai_GroundHeight(DCB&, int32_t) { return 0; }
void ai_SetTarget(DCB&, DCB*) {}
void ai_FindByKey(AiRecord&, int32_t) {}

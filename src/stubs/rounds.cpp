// stubs/rounds.cpp
//
// Stands in for rounds, kill zones and ordnance: nothing is fired.
#include "weapons/rounds.h"

#include "weapons/impacts.h"
#include "weapons/ordnance.h"
#include "weapons/target_sight.h"

namespace {
// Holds a table of rounds that no function here fills, together with one record of the last hit.
// Both exist because rounds_GetTable and rounds_GetLastHit must refer to real objects. The rest
// fire, find and hit nothing, so they answer with null, false or zero.
std::array<RoundSlot, kMaxRounds> g_rounds;
LastHit g_last_hit;
}  // namespace

void rounds_Init() {}
void rounds_Free(RoundSlot&) {}
// The span's length is part of its type, so it cannot be empty. Callers get write access, and what
// they write stays in the table.
std::span<RoundSlot, kMaxRounds> rounds_GetTable() { return g_rounds; }
// Null even for an index inside the table, so it does not agree with walking rounds_GetTable.
RoundSlot* rounds_GetSlot(int) { return nullptr; }
RoundSlot* rounds_FindById(int32_t) { return nullptr; }
bool rounds_IsActive(const RoundSlot&) { return false; }
int rounds_CountActive() { return 0; }
RoundSlot* AsRound(DCB*) { return nullptr; }
void rounds_ForgetObject(const DCB&) {}
RoundSlot* rounds_Fire(const FireRequest&) { return nullptr; }
RoundSlot* rounds_FireDirected(const Placement&, DCB*, int32_t) { return nullptr; }
Scatter rounds_Scatter(int32_t, int32_t, int32_t, ScatterShape) { return {}; }
void rounds_UpdateAll() {}
void rounds_ApplyDrag(int32_t, RoundSlot&, bool) {}
void rounds_SetTracerRegisters(const DCB&) {}
void rounds_InitProbe(const FireRequest&, RoundProbe&) {}
// Neither argument is changed, so a caller reads back what it had set itself.
void rounds_RunProbe(int64_t&, RoundProbe&) {}
bool rounds_IsFlare(const DCB*) { return false; }
void rounds_ClearFlares() {}

LastHit& rounds_GetLastHit() { return g_last_hit; }
// Leaves the record as it is: anything written through the reference from rounds_GetLastHit is
// still there afterwards.
void rounds_ClearLastHit() {}
bool rounds_IsFriendlyHit(const DCB&, const DCB*) { return false; }
void rounds_AddImpact(FixVec3, const AMMODEF&, DCB*, int16_t, float) {}
void rounds_AddImpactAt(const Placement&, const AMMODEF&, DCB*, DCB*, int16_t) {}
void rounds_AddImpactAtNode(DCB&, const AMMODEF&, const GpmModel*, std::string_view, int16_t) {}
void rounds_ClearImpacts() {}
void rounds_ProcessImpacts() {}

void ord_RegisterClasses() {}

Sighting los_TraceForAi(const SightQuery&, DCB&) { return {}; }
// The caller's span is not written, so only the returned value tells what was gathered.
GatheredTargets los_GatherTargets(const SightQuery&, std::span<DCB*>) { return {}; }
// The only test here that answers true, and it does so for each pair of objects.
bool los_TraceForAiAlt(DCB&, DCB&) { return true; }

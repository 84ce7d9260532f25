// stubs/host.cpp
//
// Stands in for the local host, the settings and the scores until they are built.
#include "server/host.h"
#include "code/weapons/inventory.h"
#include "menus/game_cfg.h"
#include "menus/settings/mission_list.h"
#include "menus/settings/profile.h"
#include "menus/settings/single_player.h"
#include "menus/settings/weapon_list.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "netgame/receivers.h"
#include "netgame/weapon_messages.h"
#include "server/mission_counters.h"
#include "server/objects.h"
#include "server/player_life.h"
#include "server/scoring.h"
#include "server/targets.h"
#include "session/score/game_summary.h"
#include "session/score/score_events.h"

// settings
void cfg_ApplyToGame() {}
void keys_BuildList() {}
// False because no list is written.
bool keys_DumpList() { return false; }
void wpndef_Load() {}
// An empty span, so a loop over the rows does not run.
std::span<const LoadoutWeapon> wpndef_Rows() { return {}; }
// An empty optional, not index 0, which would name a row that wpndef_Rows does not have.
std::optional<int> wpndef_FindByName(std::string_view) { return {}; }
WeaponAvailability wpndef_SetAvailability(std::span<const char>) { return {}; }
// The entries are not touched, so they hold what the caller put there.
void wpndef_WeaponList(std::span<LoadoutEntry>, const LoadoutText&) {}
// No missions are counted, in keeping with missionlist_Find, which finds none.
int missionlist_Build() { return 0; }
void missionlist_Free() {}
MissionInfo* missionlist_Find(std::string_view) { return nullptr; }
void hiscore_Load() {}
// A reference needs a real object, so the first profile is the active one for every caller.
// Changes made through it stay in memory, as profile_Save writes nothing.
PlayerProfile& profile_Active() { return Profiles[0]; }
// The same index as in profile_Active, so that profile and loadouts belong together.
ProfileLoadouts& profile_ActiveLoadouts() { return ProfileLoadoutBlocks[0]; }
// The number is ignored: whichever list is asked for, callers share list 0, and a change through
// one shows in the others.
LoadoutText& SideLoadouts::ListOf(int) { return lists[0]; }
void profile_Load() {}
// False tells the caller that nothing was saved.
bool profile_Save() { return false; }
void profile_CopyStartValues() {}
void profile_RecordGameEnd() {}
// False for every name: no mission is started from here.
bool sp_HostMission(std::string_view) { return false; }

// scores
void score_CreateRules() {}
void score_FreeRules() {}
ScoreFanfare score_GetFanfare() { return {}; }
int score_SelectGameRules() { return 0; }
void stats_GameSummary() {}
// Stays at zero however long the game runs.
uint32_t stats_GetPlayTime() { return 0; }
// No score changes, and false says that the event did not count.
bool score_Event(GameType, const DCB*, ScoreEvent, const DCB*, int32_t) { return false; }

// host
void server_Receive(TarnNPConnection&, uint8_t, ByteSpan) {}
// Incoming bytes are dropped unread.
void client_Receive(TarnNPConnection&, uint8_t, ByteSpan) {}
// The shot goes nowhere: no message is sent and nothing is fired in return.
void client_SendFire(const Shot&) {}
// The one call here that does the work itself: with no host to answer, the clips are repacked on
// the spot. Note the order of arguments, slot number first and then the holder, the reverse of
// this function's own.
void client_SendReload(DCB& holder, int slot_number) { inv_RepackClips(slot_number, holder); }
void client_NetFrame() {}
void client_ResetView() {}
void client_FreeServerRecords() {}
void client_SetupPlayerSlots() {}
void client_ClearMissionValues() {}
void client_PumpSession() {}
void client_ApplyRealismOptions() {}
// False for every text, so no line is taken as a command.
bool client_RunTextCommand(std::string_view) { return false; }
void client_OpenWeaponMenu() {}
void dcb_SendEventByHandle(int32_t, uint16_t) {}
void client_SendEnterGame() {}
void client_SendDropWeapon(const DCB&, int, FixVec3) {}
void msg_SendObjectRequest(const DCB&, int) {}
void server_FreeMissionLists() {}
void server_PumpNetwork() {}
void server_ResetPlayerScores() {}
void server_SetupLocalPlayer() {}
void server_InitMissionCounters() {}
void server_CreatePlayerObjects() {}
void server_CountMissionObjects() {}
// Advances nothing, so no mission rule runs from this call.
void server_Tick() {}
void server_MissionEnd(int32_t) {}
void server_ForceMissionEnd() {}
void server_ResetPlayersForMission() {}
void server_CountEventScore(int32_t) {}
void server_TallyObject(const DCB&) {}
// The object stays where it is; a caller must not count on it being gone.
void server_RemoveObject(DCB*) {}
void server_DestroyObjectsInBox(FixVec3, FixVec3) {}
void server_FindNearestOfKind(const DCB&, int32_t, int) {}
void server_SendObjectInfo(std::string_view, FixVec3) {}
void server_SendHudObjective(int32_t, bool, int32_t, uint8_t) {}
void server_SendHudMessage(int32_t, std::string_view) {}
void server_RefreshLoadout(SrvPlayer&) {}
// Nothing is handed over: neither object changes.
void server_SendPickup(const DCB&, DCB&) {}
void server_PlaceAtSpawnPoint(SrvPlayer&, uint16_t) {}
void server_MedicHeal(DCB&, DCB&) {}
void server_MedicRevive(DCB&, DCB*) {}
void server_ScoreTeamEvent(DCB&, DCB*) {}
void server_ScoreWithUpdate(DCB&, DCB*) {}
void server_ScorePlayerEvent(DCB*, DCB&) {}
void server_ScoreEvent10(DCB&) {}
void server_ReturnCarriedObject(DCB&) {}
void server_SaveFlag(DCB&, DCB&) {}
void server_TrackFire(int32_t, DCB&, const Placement&, int32_t) {}
// The array keeps its full length of kRankedTargets, with every entry value-initialised, so
// callers must look at the entries and not at the size.
std::array<RankedTarget, kRankedTargets> obj_RankTargetsInView(const DCB&) { return {}; }

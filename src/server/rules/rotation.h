// server/rules/rotation.h
//
// The missions that a network game's host plays in turn. One whose `repeat` is set is played twice, and the sides
// change after each half.
#pragma once

#include <cstddef>
#include <string_view>

struct MissionInfo;

void server_MissionCycleReset();

// Keeps a copy. The first becomes the current one.
void server_MissionCycleAdd(const MissionInfo& mission);
size_t server_MissionCycleLength();

// Null when there is no rotation, as in a single-player game.
const MissionInfo* server_MissionCycleCurrent();

// Goes on to the mission that follows: the same again for its second half, else the next. Null, and the rotation stays
// where it is, after the last mission of a rotation that does not begin again, and when the host has called the last
// game. To be played, it is named by GameRecord: server_PlayMission.
const MissionInfo* server_MissionCycleNext();

// Where those play who began on that side: changing sides lasts until the next change.
int8_t server_SideOfClan(int8_t clan);

// The mission of that file comes next, whatever the order. False when it is not in the rotation.
bool server_MissionCycleChooseNext(std::string_view file_name);

// Makes it the game's mission: GameRecord's file, NetGame's game type.
void server_PlayMission(const MissionInfo& mission);

// weapons/player/goals.h
//
// The display points the local player to one goal at a time (LocalPlayer.goal): the next checkpoint, an enemy's
// objective, a flag or a base. Waypoints that players send to each other are here too.
#pragma once

#include <cstdint>
#include <string_view>

struct DCB;

// Fills the list, with no goal chosen yet: the mission's goal markers in the order of their slots, and in a game of
// flags or objectives those, the enemy's first.
void player_ListGoals();

// Keeps the goal valid, and goes on to the next when he has reached it. Once a tick.
void player_UpdateGoal();

// Whether a goal that names teams has all of them in the session's mask.
enum class GoalTeams { kAnybody, kMatched, kRefused };
GoalTeams goal_TeamAllowed(const DCB& goal);

// To the next or the previous goal. False when there are fewer than two.
bool player_StepGoal(int direction);

// Steps past the goals that are done, and answers the one that is left. When all are done, the display keeps the last.
DCB* player_CurrentGoal();

// To the next or the previous of the enemy's objectives or flags.
void player_CycleGoal(int direction);

// In the games with flags: the nearest flag to be taken, or base to bring it to.
void player_FindNearestGoal();
void player_FindNearestBase();

// Makes any object the goal, but for a player of another team.
void player_SetGoal(DCB& object);

// Places a player's waypoint on the ground, in place of one that is the same. Null when there is no room for it.
DCB* player_ReceiveWaypoint(int32_t x, int32_t y, std::string_view name, DCB* owner);

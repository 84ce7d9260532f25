// session/team_spawn.h
//
// The spawn points that teams fight over. They stand in numbered slots, 1 to 30, which form a chain from one
// team's base to the other's; several points may share a slot. A team may attack only next to what it holds.
// The lists are gathered when a mission starts; the server and the takeover code ask them who holds what.
#pragma once

#include <cstdint>
#include <optional>

struct DCB;

using SlotMask = uint32_t;  // bit s stands for slot s

struct SpawnPlace {
    int slot;
    int order;  // among the points of that slot: the last one listed has 0
};

// Gathers the teams' base markers and every visible object with the attribute "ChangeTeam" and a slot.
void spawn_Rebuild();
void spawn_Clear();

// Lists one more point, unless it is listed already or its slot is outside 1 to 30. Call spawn_AssignOrders after.
void spawn_Add(DCB& object);
void spawn_AssignOrders();

// The point is being freed.
void spawn_Remove(const DCB& object);

// Notes anew in which slots each team has a point. Call when one has changed hands.
void spawn_BuildTeamMasks();

int spawn_CountTeam(int team);

// Whose base the marker stands for; 0 = none.
int spawn_TeamOfBase(const DCB& marker);

// The team that holds every point, in the game types that are won that way.
std::optional<int> spawn_AllSameTeam();

// The slots in which every point is the team's.
SlotMask spawn_TeamMask(int team);

// Nothing for an object that is not listed.
std::optional<SpawnPlace> spawn_FindEntry(const DCB* object);

// Whether the team may take that point: one it does not own, in its base slot, in a slot where it has a point, or
// next to a slot that it holds alone. Always true for null, for an unlisted object, and in the game type
// without a front line.
bool spawn_CanUse(const DCB* object, int team);

// The slot of the first point that the team may take; 0 when there is none.
int spawn_FirstUsable(int team);

// Rebuilds the masks, and tells whether the team's opponent had a point in that object's slot (when it is listed)
// and still has points in just the same slots.
bool spawn_CanTeamUse(int team, const DCB* object);

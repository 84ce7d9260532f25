// server/team_change.h
//
// A player of a team game goes over to the other side.
#pragma once

struct SrvPlayer;

// Nothing while he fights, nor where the host's settings forbid it. His next life begins there, with the looks that he
// has chosen for that side.
void server_ChangeTeam(SrvPlayer& player);

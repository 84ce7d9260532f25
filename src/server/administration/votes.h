// server/administration/votes.h
//
// Players may vote one of them out, where the host's settings allow it ("mpvoting").
#pragma once

struct SrvPlayer;

// His vote takes the place of his earlier one, and counts for "mpvoting_period" seconds. When enough of the players
// agree, the one that they have named is put out. All read who wants whom to leave, and a voter why his vote is void.
// Players who come from one address have one vote together.
void server_VoteKick(SrvPlayer& voter, int player_no);

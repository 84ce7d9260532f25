// netgame/joining.h
//
// The player's half of a join, behind net_JoinSession.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "netgame/sessions.h"

class TarnNPConnection;

// As the host last said, once he has answered.
inline JoinProgress Joining;

std::vector<uint8_t> net_MakeJoinRequest(const JoinRecord& player, uint64_t challenge);

// Why it has ended, for the player to read; empty while it has not.
std::string net_DescribeEnding(const TarnNPConnection& connection);

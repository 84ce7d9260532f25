// netgame/check_values.h
//
// What a player's machine says of its game data, so that nobody plays with better weapons than the others.
#pragma once

#include <array>

#include "netgame/messages/to_host.h"

// Of this machine's tables, and of its own copy of that mission, when it has one.
ClientCheckValues net_CheckValues(std::string_view mission_file);

// What differs, in this order: the mission, the weapons, the ammunition, the classes. A player without a copy of the
// mission may play it.
using WrongData = std::array<bool, 4>;
WrongData net_CompareData(const ClientCheckValues& players, const ClientCheckValues& hosts);

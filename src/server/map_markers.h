// server/map_markers.h
//
// What a player's map shows beside the ground and the other players: the objective points, and the vehicles, guns,
// buildings, power-ups and computer soldiers of his own team or of none. An item with "NoHud" is never shown.
#pragma once

#include <optional>

#include "hud/map/marker_tables.h"

// Nothing when that team does not see the object.
std::optional<MarkerUpdate> server_MarkerFor(const DCB& object, int team);

// Once a tick: keeps up the markers of all players, the host's own too. They are told what has changed, and everything
// again before it fades from their maps.
void server_FeedMarkers();

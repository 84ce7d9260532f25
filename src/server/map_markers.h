// server/map_markers.h
//
// What a player's map shows beside the ground and the other players: the objective points, and the vehicles, guns,
// buildings, power-ups and computer soldiers of his own team or of none. An item with "NoHud" is never shown.
#pragma once

#include <optional>

#include "hud/map/marker_tables.h"

// Nothing when that team does not see the object.
std::optional<MarkerUpdate> server_MarkerFor(const DCB& object, int team);

// Call once a tick: keeps the markers of the host's own player up.
void server_FeedOwnMarkers();

// render/scene/portals.h
//
// Portals: the doors and windows between the rooms of a building, and between them and the outside. A traversal walks
// from room to room through those that can be seen, and narrows the view at each.
#pragma once

#include <cstddef>

struct DCB;

// At a mission's start, in this order: finds the outer doors of tunnel pieces that touch, and joins them.
void render_CollectPortalMarkers();
void render_LinkPortals();

// Whether that occluder of the object's model is a portal that leads straight into another building.
bool render_IsPortalLinked(const DCB& object, size_t occluder);

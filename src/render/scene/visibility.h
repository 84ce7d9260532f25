// render/scene/visibility.h
//
// What can be seen in this frame.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct DCB;

// By slot of the static things' pool: bit n says that room n is visible. Room 0 is the outside and the shell.
inline std::array<uint32_t, 1200> BuildingVisibility;

// Whether that occluder of the object's model is a portal that leads straight into another building.
bool render_IsPortalLinked(const DCB& object, size_t occluder);

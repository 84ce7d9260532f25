// render/scene/visibility.h
//
// What can be seen in this frame.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>

struct DCB;

// By slot of the static things' pool: bit n says that room n is visible. Room 0 is the outside and the shell.
inline std::array<uint32_t, 1200> BuildingVisibility;

struct Room {
    DCB* building;
    int number;
};

// The room that an entry of DCB::interior_refs names; nothing for 0, and for a slot that does not exist.
std::optional<Room> render_RoomOf(uint32_t reference);
std::optional<Room> render_RoomOf(const DCB& object);  // its first

// picture/scene/visibility.h
//
// What SceneCamera can see. A scene first collects the buildings, works out which of their rooms show through doors
// and windows, and then collects what stands outside or in those rooms. The passes (picture/scene/object_passes.h) draw
// the three lists.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "code/dcb_flags.h"
#include "core/flag_set.h"

struct DCB;

struct VisEntry {
    DCB* object;               // null: a building or a person that turned out to be hidden
    int32_t projected_radius;  // 16.16 pixels
    bool has_portals = false;  // of a building: it is near, and has doors or windows
};

struct VisibleLists {
    std::vector<VisEntry> hulls;    // the buildings
    std::vector<VisEntry> objects;  // all else but people: trees, vehicles, rounds
    std::vector<VisEntry> persons;

    // The outside can be seen, or the water stands in a building that the camera is in.
    bool water_visible = false;
};

inline VisibleLists Visible;

// Everything, with the scars, the debris and the rounds in flight.
void render_CollectVisible();

// Only the objects that have all of these flags. From an eye that may lie under the ground, hills must not hide them.
void render_CollectObjects(FlagSet<DcbFlag> wanted, bool hills_hide = true);

// Rooms

// By slot of the static things' pool: bit n says that room n is visible. Room 0 is the outside and the shell.
inline std::array<uint32_t, 1200> BuildingVisibility;

inline constexpr uint32_t kShellOnly = 0x1, kEveryRoom = 0x3FFFFFFF;
inline constexpr uint32_t kHidesThings = 1u << 30;  // one of the kept occluders is its own, and has openings

// Its word of BuildingVisibility; kEveryRoom for what is no static thing.
uint32_t render_RoomsSeen(const DCB& building);

// Fills the words, once the buildings are collected and their occluders built. Strikes hidden buildings off the list.
void render_ComputeVisibility();

struct Room {
    DCB* building;
    int number;
};

// The room that an entry of DCB::interior_refs names; nothing for 0, and for a slot that does not exist.
std::optional<Room> render_RoomOf(uint32_t reference);
std::optional<Room> render_RoomOf(const DCB& object);  // its first

// mission/areas.h
//
// The places of a mission. Areas are boxes that events and scripts ask about by their id; zones are boxes that act
// on every soldier inside them; locations are the names that markers give to their surroundings.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "core/fixed_text.h"
#include "core/flag_set.h"
#include "core/types.h"
#include "mission/mission_header.h"

inline constexpr int kMaxAreas = 128;
inline constexpr int kMaxZones = 128;
inline constexpr int kMaxLocations = 256;

enum class AreaFlag : uint32_t {
    kBoundary = 0x1,   // part of the ground that the player should stay on
    kHasHeight = 0x2,  // else it spans every height
};

struct MissionArea {
    int32_t id;
    int32_t min_x, max_x, min_y, max_y, min_z, max_z;
    FlagSet<AreaFlag> flags;

    // Its edges belong to it.
    bool HoldsFlat(FixVec3 p) const { return p.x >= min_x && p.x <= max_x && p.y >= min_y && p.y <= max_y; }
    bool HoldsHeight(FixVec3 p) const { return p.z >= min_z && p.z <= max_z; }
    bool Holds(FixVec3 p) const { return HoldsFlat(p) && (!flags.Has(AreaFlag::kHasHeight) || HoldsHeight(p)); }
};
static_assert(sizeof(MissionArea) == 32);

enum class ZoneKind : int32_t {
    kHeal = 1,         // hit points for each update; below 0 it harms
    kMana = 2,         // likewise
    kNextMission = 3,  // the two values hold up to 8 characters of its name
    kReverb = 4,
    kLocation = 5,  // the number that scripts test; music variable 3
    kMusic = 6,     // music variable 4
};

struct MissionZone {
    FixVec3 min, max;
    ZoneKind kind;
    int32_t value, second_value;

    // Its faces do not belong to it.
    bool Holds(FixVec3 p) const {
        return p.x > min.x && p.x < max.x && p.y > min.y && p.y < max.y && p.z > min.z && p.z < max.z;
    }
};
static_assert(sizeof(MissionZone) == 36);

struct MissionPlaceTables {
    std::array<MissionArea, kMaxAreas> areas;  // BmsHeader has their count
    std::array<MissionZone, kMaxZones> zones;
    int32_t zone_count;
    std::array<FixedText<63>, kMaxLocations> location_names;  // by DCB::location
    int32_t location_count;
};

inline MissionPlaceTables MissionPlaces;

inline std::span<const MissionArea> mission_Areas() {
    return std::span(MissionPlaces.areas).first(std::clamp<int>(BmsHeader.area_count, 0, kMaxAreas));
}
inline std::span<const MissionZone> mission_Zones() {
    return std::span(MissionPlaces.zones).first(MissionPlaces.zone_count);
}

// The first area with that id; null when there is none.
const MissionArea* mission_FindArea(int32_t id);

// The last zone of the kind that holds the point; null when none does.
const MissionZone* mission_ZoneAt(FixVec3 point, ZoneKind kind);

// The file that a kNextMission zone leads to. Nothing for a name that is empty or would leave the game's folder.
std::optional<std::string> mission_ZoneFileName(const MissionZone& zone);

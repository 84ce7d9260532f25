// mission/areas.cpp
#include "mission/areas.h"

#include "core/byte_reader.h"
#include "core/text/strings.h"

const MissionArea* mission_FindArea(int32_t id) {
    const std::span<const MissionArea> areas = mission_Areas();
    const auto found = std::ranges::find(areas, id, &MissionArea::id);
    return found == areas.end() ? nullptr : &*found;
}

const MissionZone* mission_ZoneAt(FixVec3 point, ZoneKind kind) {
    const MissionZone* last = nullptr;
    for (const MissionZone& zone : mission_Zones()) {
        if (zone.kind == kind && zone.Holds(point)) last = &zone;
    }
    return last;
}

std::optional<std::string> mission_ZoneFileName(const MissionZone& zone) {
    const int32_t letters[] = {zone.value, zone.second_value};
    const std::string_view name = ByteReader({reinterpret_cast<const uint8_t*>(letters), sizeof letters}).Text(8);
    if (name.empty() || !str_IsPlainFileName(name)) return std::nullopt;
    return std::string(name) + ".bms";
}

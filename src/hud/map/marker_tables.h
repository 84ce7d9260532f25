// hud/map/marker_tables.h
//
// The markers that the maps and the symbols in the world show (hud/markers.h), as the host feeds them and the display
// reads them. There are three tables: things that move and must be sent again within half a minute, things that stay,
// and reported targets.
#pragma once

#include <cstdint>
#include <span>

#include "core/bounded_writer.h"
#include "core/byte_reader.h"
#include "hud/markers.h"

inline constexpr int32_t kMarkerTicks = 1984;
inline constexpr uint8_t kMarkerOnTop = 0x80;                             // in the flags of a target
inline constexpr uint8_t kToAttack = 0x80, kToDefend = 0x40;              // in the parameter of an objective point ...
inline constexpr uint8_t kAdvanceOrderMask = 0x3F;                        // ... with its place in the chain
inline constexpr uint8_t kReportedTarget = 253, kDesignatedTarget = 254;  // kinds that are no frame of the symbols

struct MarkerUpdate {
    uint16_t handle;
    uint8_t kind, color_index, flags, parameter;
    auto operator<=>(const MarkerUpdate&) const = default;
};

// Adds, renews or removes the object's marker. Nothing happens without such an object or such a colour.
void hud_ApplyMarkerUpdate(const MarkerUpdate& update);

// A count, then that many updates as written here; it ends where the bytes do.
void hud_ApplyMarkerList(ByteSpan list);
void hud_WriteMarkerUpdate(BoundedWriter& out, const MarkerUpdate& update);

// Every record of the three tables, the free ones too; and each table.
std::span<const HudMarker> hud_Markers();
std::span<const HudMarker> hud_MovingMarkers();
std::span<const HudMarker> hud_FixedMarkers();
std::span<const HudMarker> hud_TargetMarkers();

// Null for a free record, a target's, and one whose object is gone.
DCB* hud_MarkedObject(const HudMarker& marker);

// Null when no marker outside the target table stands for the object.
const HudMarker* hud_FindMarker(const DCB& object);

int hud_MarkerLayer(const HudMarker& marker);  // 0 to 3; the higher is drawn later

void hud_AgeMarkers(int32_t elapsed_ticks);

// Its markers go, or they would pass to the next owner of its slot. Its report stays, without it.
void hud_ForgetMarkersOf(const DCB& object);

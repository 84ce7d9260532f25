// hud/markers.h
//
// What the world tells the head-up display to point at: symbols on the map and in the view, where shots come from,
// missiles in flight, designated targets.
#pragma once

#include <cstdint>
#include <optional>

#include "core/types.h"

struct DCB;

// In HudMarker::flags, they choose its table.
inline constexpr uint8_t kMarkerFixed = 0x10, kMarkerNone = 0x20, kMarkerTarget = 0x40;

struct HudMarker {
    uint16_t handle;  // of the object it stands for; kNoHandle: none
    uint8_t kind;
    uint8_t flags;
    uint8_t parameter;
    FixVec3 position;
    Argb color;
    int32_t life;  // ticks
    int32_t radius;
};

// The entry, which the caller may go on moving. Null when its table is full.
HudMarker* hud_AddMarker(const HudMarker& marker);
void hud_ResetMarkers();

// A place that somebody has designated.
struct NearestTargetMarker {
    int32_t radius;
    int32_t distance;  // over the ground
};

// Of those of that kind whose object is on that team.
std::optional<NearestTargetMarker> hud_FindNearestTargetMarker(FixVec3 position, int32_t kind, int32_t team);
void hud_SetTargetMarker(DCB* object, FixVec3 position, int32_t radius_metres, int32_t ticks, int32_t kind);

// Shows for a second from where the local player was shot at.
void hud_AddHitDirection(FixVec3 source, const DCB* source_object, int32_t kind);

// A guided missile calls it in every tick of its flight.
void hud_UpdateTrackedObject(const DCB& object);

// The soldier who has just spoken, and the ticks that maps go on marking him; the world update counts them down.
void hud_SetTargetObject(DCB* object);
inline int32_t HudTargetTicks = 0;

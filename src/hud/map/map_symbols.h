// hud/map/map_symbols.h
//
// What the maps place on the ground, once that is drawn (terrain/ground/map_view.h). Places are pixels.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/types.h"
#include "glib/glib.h"
#include "glib/points.h"

struct DCB;
struct HudMarker;

// The frames of HudMapIcons, which are also the kinds of markers.
enum MapFrame : uint8_t {
    kFrameBuilding = 0,
    kFrameWaypoint = 1,
    kFrameFlag = 2,
    kFrameSoldier = 3,
    kFrameGun = 4,
    kFrameFarp = 5,
    kFrameFlagBay = 6,
    kFrameEdgeArrow = 7,
    kFrameFallen = 8,
    kFrameBridge = 9,
    kFrameCar = 10,
    kFrameHelicopter = 11,
    kFrameHeavyGun = 12,
    kFrameArmoury = 13,
    kFrameNeedsMedic = 14,
    kFrameBoat = 15,
    kFrameMedicalPack = 16,
    kFrameAmmunition = 17,
    kFrameTank = 18,
    kFrameWantsRide = 23,
    kFrameReportedEnemy = 24,
    kFrameMotorcycle = 25,
    kFrameAttack = 26,
    kFrameDefend = 27,
    kFrameSpotted = 28,
    kFrameThing = 29,
};

// Symbols count their colour double.
inline constexpr Argb kMarkerBlue = 0xFF204080;
inline constexpr Argb kMapBlue = 0xFF304080, kMapRed = 0xFF802020, kMapGreen = 0xFF208020, kMapGrey = 0xFF707070;
inline constexpr Argb kMapFarpColor = 0xFF808000;
constexpr Argb hud_MapTeamColor(int team) { return team == 1 ? kMapBlue : team == 2 ? kMapRed : kMapGreen; }

// Swings between 0 and 32 once a second; and a colour that many 32nds of the way to white.
uint32_t hud_Pulse();
Argb hud_TowardsWhite(Argb color, uint32_t share);

// The map that is being drawn.
struct MapWindow {
    GRectF area;
    int32_t heading;  // that points up
};

GPointF hud_MapPoint(FixVec3 position);

// One frame with its top turned clockwise by a binary angle.
void hud_DrawMapFrame(int frame, GPointF centre, GPointF half_size, int32_t turn, Argb color);
void hud_DrawMapLine(GPointF from, Argb from_color, GPointF to, Argb to_color, uint32_t material_flags);
void hud_DrawMapCircle(FixVec3 centre, int32_t radius, float least_pixels, Argb color, Argb fill = 0);

// Buildings' outlines are gathered, and drawn together by this.
void hud_FlushMapBatch();

// An object, sized and turned by what it is. An alpha of 0 stands for opaque.
void hud_DrawMapSymbol(const DCB& object, const MapWindow& map, int32_t turn, Argb color, int frame, uint8_t alpha = 0);
void hud_DrawMapKindSymbol(const DCB& object, const MapWindow& map);

void hud_DrawMapMarkers(const MapWindow& map, int layer);
void hud_DrawMapPlayers(const MapWindow& map, bool with_names, uint8_t alpha);
void hud_DrawZoneCircle(const DCB& zone);

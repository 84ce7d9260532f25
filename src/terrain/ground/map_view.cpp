// terrain/ground/map_view.cpp
#include "terrain/ground/map_view.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/math/math.h"
#include "glib/shapes/polygon_clip.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/terrain_state.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr float kMapDepth = 0.99f;
constexpr float kRadiansPerStep = 9.58738e-05f;  // of 65,536 to the turn
constexpr float kReachPerDiagonal = 0.8f;
constexpr double kWorldReach = 32768;  // units from the origin

// A quadrant's share of the height texture, a little inside it so that its neighbours do not show. The second one
// begins two texels in, on purpose.
constexpr float kQuadrantSpan = 127.0f / 256, kSecondQuadrantStart = 130.0f / 256;

// With these the water's alpha is 191.5 plus its depth in units: it shows where the ground lies below it. Heights are
// whole units, rounded down, so at the same height lies the beach.
constexpr int kShoreAlpha = 192;
constexpr Argb kWaterFactor = 0x3F000000;
constexpr int kHighestWater = 254;

MapViewState g_map;

// Rows count along +y here, unlike those of the sector table.
struct WorldSector {
    int column, row;
};

struct SectorRange {
    int first, last;
};

SectorRange SectorsAround(int32_t centre, double reach) {
    const auto sectors = [centre](double offset) {
        return std::clamp(math_FixToFloat(centre) + offset, -kWorldReach, kWorldReach) / kSectorSize;
    };
    return {static_cast<int>(std::floor(sectors(-reach))), static_cast<int>(std::ceil(sectors(reach)))};
}

// A point so many units east and north of the centre, in pixels from it.
Vec3 Turned(float east, float north, MapTurn turn) {
    const float x = east / g_map.scale, y = -north / g_map.scale;
    return {x * turn.cos - y * turn.sin, x * turn.sin + y * turn.cos, 0};
}

GVertex2D SectorCorner(const MapViewRequest& request, WorldSector sector, int east, int north, bool textured) {
    const auto from_centre = [](int sectors, int32_t centre) {
        return static_cast<float>(sectors * kSectorSize - centre / double{kFixOne});
    };
    const Vec3 pixel = Turned(from_centre(sector.column + east, request.centre.x),
                              from_centre(sector.row + north, request.centre.y), g_map.turn);
    return {.x = (request.area.left + request.area.right) / 2 + pixel.x,
            .y = (request.area.top + request.area.bottom) / 2 + pixel.y,
            .z = kMapDepth,
            .specular = kSpecularNoFog,
            .u0 = textured ? static_cast<float>(east) : 0,
            .v0 = textured ? static_cast<float>(1 - north) : 0};
}

void DrawFan(const MapViewRequest& request, const GMaterial* material, Argb color, std::span<GVertex2D> vertices,
             const GClippedPolygon& polygon) {
    for (GVertex2D& vertex : vertices) vertex.diffuse = color;
    GLib::SelectMaterial(material, kMatNoCull | (request.test_depth ? kMatNoDepthWrite : kMatNoDepthTest));
    GLib::DrawIndexedPrimitive(gfx::Prim::TriangleFan, vertices, polygon.Fan());
}

void DrawTriangle(const MapViewRequest& request, int quadrant, const std::array<GVertex2D, 3>& corners) {
    std::array<GVertex2D, 16> room = {corners[0], corners[1], corners[2]};
    int count = 3;
    const GClippedPolygon polygon = GLib::ClipPolygon2D(room, count, {0, 1, 2}, 0);
    if (polygon.count == 0) return;
    const std::span<GVertex2D> vertices = std::span(room).first(count);
    DrawFan(request, Ground.materials.map_colors[quadrant], request.color, vertices, polygon);

    const int water_units = std::min(EnvDef.water_level >> 16, kHighestWater);
    if (!request.show_water || water_units < 1) return;
    for (GVertex2D& vertex : vertices) {
        vertex.u0 = vertex.u0 * kQuadrantSpan + (quadrant & 2 ? kSecondQuadrantStart : 0);
        vertex.v0 = vertex.v0 * kQuadrantSpan + (quadrant & 1 ? kSecondQuadrantStart : 0);
    }
    GLib::SetAlphaTest(kShoreAlpha);
    GLib::SetMaterialParam(kWaterFactor);
    const Argb water = static_cast<Argb>(water_units + 1) << 24 | (EnvDef.water_color & 0xFFFFFF);
    DrawFan(request, Ground.materials.map_water, water, vertices, polygon);
}

// One without an image has the colour of the map's first pixel.
void DrawSector(const MapViewRequest& request, WorldSector sector) {
    const int image = polytrn_SectorImage(-sector.row - 1, sector.column);
    const auto corner = [&](int east, int north) { return SectorCorner(request, sector, east, north, image != 0); };
    const int quadrant = std::max(image - 1, 0);
    DrawTriangle(request, quadrant, {corner(0, 0), corner(1, 0), corner(1, 1)});
    DrawTriangle(request, quadrant, {corner(0, 0), corner(1, 1), corner(0, 1)});
}

}  // namespace

void polytrn_DrawMapView(const MapViewRequest& request) {
    if (!(request.scale > 0)) return;
    const GRectF& area = request.area;
    const float radians =
        static_cast<float>(static_cast<uint32_t>(request.heading - kMapNorthUp) >> 16) * kRadiansPerStep;
    g_map = {request.centre,
             request.scale,
             {std::cos(radians), std::sin(radians)},
             math_Trunc((area.left + area.right) / 2),
             math_Trunc((area.top + area.bottom) / 2)};

    const double reach = std::hypot(area.right - area.left, area.bottom - area.top) * kReachPerDiagonal * request.scale;
    if (!Ground.IsReady() || std::isnan(reach)) return;
    const SectorRange columns = SectorsAround(request.centre.x, reach), rows = SectorsAround(request.centre.y, reach);
    GLib::SetClipRect(area);
    for (int column = columns.first; column <= columns.last; ++column)
        for (int row = rows.first; row <= rows.last; ++row) DrawSector(request, {column, row});
}

const MapViewState& polytrn_MapView() { return g_map; }

Vec3 polytrn_WorldToMap(FixVec3 position, MapTurn turn) {
    if (g_map.scale == 0) return {};
    const FixVec3 offset = position - g_map.centre;
    return Turned(math_FixToFloat(offset.x), math_FixToFloat(offset.y), turn) +
           Vec3{static_cast<float>(g_map.screen_x), static_cast<float>(g_map.screen_y),
                math_FixToFloat(position.z) / g_map.scale};
}

Vec3 polytrn_WorldToMapRotated(FixVec3 position) { return polytrn_WorldToMap(position, g_map.turn); }

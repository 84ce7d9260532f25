// hud/map/map_shapes.cpp
//
// An object's symbol on the map, and the shapes that it is made of.
#include <algorithm>
#include <cmath>
#include <vector>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "glib/materials/material.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_images.h"
#include "hud/map/map_symbols.h"
#include "hud/marks/name_tags.h"
#include "hud/marks/objective_panels.h"
#include "render/models/gpm_model.h"
#include "render/models/occluder_planes.h"
#include "session/session.h"
#include "terrain/ground/map_view.h"
#include "vehicles/service_point.h"
#include "weapons/local_player.h"

namespace {

constexpr float kOutlineDepth = 0.2f, kCoarseMargin = 100;
constexpr float kFacesUp = 0.5f;  // of a normal's height
constexpr Argb kOutlineColor = 0x80000000, kGunColor = 0xFF907000;
constexpr uint32_t kSlowBlink = 0x20, kFastBlink = 0x10;

// The buildings' outlines that wait to be drawn together.
std::vector<GVertex2D> g_triangles, g_lines;

struct Symbol {
    GPointF half_size;  // metres: along the object, and across it
    float least;        // pixels
    int32_t turn;
    Argb color;
    int frame;

    void Square(float metres, float least_pixels) { half_size = {metres, metres}, least = least_pixels; }
};

float MetresPerPixel() { return polytrn_MapView().scale; }
bool Blinks(uint32_t bit) { return SessionClock.unpaused_ticks & bit; }
Argb Dimmed(Argb color) { return color >> 1 & 0x7F7F7F7F; }

bool IsOutside(const MapWindow& map, GPointF at, float reach) {
    const GRectF& area = map.area;
    return at.x + reach < area.left || at.y + reach < area.top || at.x - reach > area.right ||
           at.y - reach > area.bottom;
}

// `local` is right and down on an upright symbol.
GPointF Turned(GPointF centre, GPointF local, SinCos turn) {
    const float c = static_cast<float>(turn.cos) / kRotOne, s = static_cast<float>(turn.sin) / kRotOne;
    return {centre.x + local.x * c - local.y * s, centre.y + local.x * s + local.y * c};
}

// A point that nobody holds blinks in the colour of the side that it began with.
std::optional<Argb> HomeColor(const DCB& object) {
    if (object.team != kNoTeam || (object.home_team != 1 && object.home_team != 2)) return std::nullopt;
    return hud_MapTeamColor(object.home_team);
}

Argb OutlineFill(const DCB& object, uint8_t alpha) {
    const bool changes_team = object.def->attrib.Has(ItemAttrib::kChangeTeam);
    if (const auto home = HomeColor(object); home && changes_team && Blinks(kSlowBlink)) return *home;
    const Argb fill = object.team == 1 ? 0x4050A0 : object.team == 2 ? 0xA05040 : changes_team ? 0x60A060 : 0xA0A0A0;
    return hud_WithAlpha(fill, alpha ? alpha : 255);
}

// The upper faces of its occluders, and the edges that only one of an occluder's upper faces has.
void hud_DrawVehicleOutline(const DCB& object, int32_t heading, uint8_t alpha) {
    const GPointF centre = hud_MapPoint(object.loc.pos);
    const SinCos turn = math_SinCos(heading);
    const float scale = 1 / MetresPerPixel();
    const Argb fill = OutlineFill(object, alpha);
    for (const GpmOccluder& occluder : object.graphic->occluders) {
        if (occluder.kind > GpmOccluderKind::kWithOpenings) continue;
        const auto corner = [&](int vertex, Argb color) {
            const Vec3 local = occluder.vertices[vertex];
            const GPointF at = Turned(centre, {local.x * scale, -local.z * scale}, turn);
            return GVertex2D{.x = at.x, .y = at.y, .z = kOutlineDepth, .diffuse = color};
        };
        GpmOutline outline;
        for (const GpmOccluderFace& face : occluder.faces) {
            if (occluder.planes[face.plane].b <= kFacesUp) continue;
            for (const uint8_t vertex : face.vertices) g_triangles.push_back(corner(vertex, fill));
            outline.Add(face);
        }
        for (const uint16_t edge : outline.Edges()) {
            g_lines.push_back(corner(gpm_EdgeFirst(edge), kOutlineColor));
            g_lines.push_back(corner(gpm_EdgeSecond(edge), kOutlineColor));
        }
    }
}

// Those are shown by their outline.
bool IsPlainBuilding(const ItemDefS& item, int frame) {
    return item.type == ItemType::kBuilding && frame != kFrameFlagBay &&
           !item.attrib.HasAny({ItemAttrib::kSpawnPoint, ItemAttrib::kArmory}) &&
           !item.attrib2.HasAny({ItemAttrib2::kVehicleBay, ItemAttrib2::kFarp});
}

void ShapeAsContested(const DCB& object, Symbol& symbol) {
    symbol.least = 12;
    if (Blinks(kSlowBlink)) {
        const bool is_unheld = object.team == kNoTeam && object.home_team != kNoTeam && object.objective_no == 0;
        symbol.color = is_unheld ? HomeColor(object).value_or(symbol.color) : Dimmed(symbol.color);
    }
    if (object.objective_no == 0) return;
    symbol.half_size = {2 * symbol.half_size.x, 2 * symbol.half_size.y};
    symbol.frame = LocalPlayer.dcb && hud_IsOwnPoint(object) ? kFrameDefend : kFrameAttack;
    symbol.turn = 0;
}

// False when it has no symbol just now.
bool Shape(const DCB& object, Symbol& symbol) {
    const ItemDefS& item = *object.def;
    if (item.attrib.Has(ItemAttrib::kArmory)) {
        symbol.Square(4, 6), symbol.turn = 0;
        return true;
    }
    if (item.attrib2.Has(ItemAttrib2::kFarp)) {
        symbol.Square(4, 6), symbol.color = kMapFarpColor;
        return dcb_ServesTeam(object, HudContext.team);
    }
    if (IsPlainBuilding(item, symbol.frame)) return true;
    if (item.type == ItemType::kPerson) {
        symbol.Square(2, 6);
        if (!object.flags.Has(DcbFlag::kDead)) return true;
        if (symbol.frame != kFrameNeedsMedic) symbol.frame = kFrameFallen;
        symbol.turn = 0;
        return true;
    }

    if (item.attrib.Has(ItemAttrib::kEWeap) && item.type != ItemType::kVehicle) {
        symbol.Square(4, 4), symbol.turn = 0;
    } else if (item.attrib.Has(ItemAttrib::kPowerup)) {
        if (object.pu_countdown >= 0) return false;
        symbol.Square(2, 4), symbol.color = hud_ObjectTintColour(object);
    } else if (symbol.frame == kFrameFlag || symbol.frame == kFrameFlagBay) {
        symbol.Square(4, symbol.frame == kFrameFlagBay ? 12 : 6), symbol.turn = 0;
    } else if (item.attrib.Has(ItemAttrib::kSpawnPoint)) {
        symbol.Square(std::min(symbol.half_size.x, symbol.half_size.y), 16);
    } else if (item.attrib2.Has(ItemAttrib2::kVehicleBay)) {
        symbol.Square(8, 8), symbol.turn = 0;
    }
    if (item.attrib.Has(ItemAttrib::kChangeTeam)) ShapeAsContested(object, symbol);
    return true;
}

bool IsBlinkedOut(const Symbol& symbol) {
    const auto hides = [](HudTimer timer) { return (HudTimers[static_cast<size_t>(timer)] & kHudTimerBlink) != 0; };
    return (symbol.color == kMarkerBlue && hides(HudTimer::kBlue)) ||
           (symbol.color == kMapRed && hides(HudTimer::kRed)) ||
           (symbol.frame == kFrameFarp && hides(HudTimer::kFarps)) ||
           (symbol.frame == kFrameSoldier && hides(HudTimer::kSoldiers)) ||
           (symbol.frame == kFrameBuilding && hides(HudTimer::kBuildings));
}

GPointF HalfSizeOf(const DCB& object) {
    if (!object.graphic) return {10, 10};
    const GpmBox& box = object.graphic->collision.box;
    return {math_FixToFloat(box.max.x - box.min.x) / 2, math_FixToFloat(box.max.y - box.min.y) / 2};
}

}  // namespace

uint32_t hud_Pulse() {
    const uint32_t phase = (SessionClock.running_ticks - 8) & 63;
    return phase > 32 ? 63 - phase : phase;
}

Argb hud_TowardsWhite(Argb color, uint32_t share) {
    for (const int shift : {0, 8, 16}) color += ((255 - (color >> shift & 0xFF)) * share >> 5) << shift;
    return color;
}

GPointF hud_MapPoint(FixVec3 position) {
    const Vec3 at = polytrn_WorldToMapRotated(position);
    return {at.x, at.y};
}

void hud_DrawMapFrame(int frame, GPointF centre, GPointF half_size, int32_t turn, Argb color) {
    const GImage* symbols = HudMapIcons.Get();
    if (!symbols) return;
    const SinCos way = math_SinCos(turn);
    const auto [x, y] = half_size;
    GLib::SetDrawDepth(kOverlayDepth);
    symbols->DrawTransformed({Turned(centre, {-x, -y}, way), Turned(centre, {x, -y}, way), Turned(centre, {x, y}, way),
                              Turned(centre, {-x, y}, way)},
                             color, frame);
}

void hud_DrawMapLine(GPointF from, Argb from_color, GPointF to, Argb to_color, uint32_t material_flags) {
    const GVertex2D ends[] = {{.x = from.x, .y = from.y, .z = kOverlayDepth, .diffuse = from_color},
                              {.x = to.x, .y = to.y, .z = kOverlayDepth, .diffuse = to_color}};
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), material_flags);
    GLib::DrawPrimitive(gfx::Prim::LineList, ends);
}

void hud_DrawMapCircle(FixVec3 centre, int32_t radius, float least_pixels, Argb color, Argb fill) {
    const Vec3 at = polytrn_WorldToMapRotated({centre.x, centre.y, radius});
    hud_DrawRing({.centre = {at.x, at.y},
                  .radius = std::max(at.z, least_pixels),
                  .width = 1,
                  .inner_color = fill,
                  .color = color | kOpaque},
                 kMatNoDepthWrite);
}

void hud_FlushMapBatch() {
    if (g_triangles.empty()) return;
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoCull | kMatNoDepthWrite);
    GLib::DrawPrimitive(gfx::Prim::TriangleList, g_triangles);
    GLib::DrawPrimitive(gfx::Prim::LineList, g_lines);
    g_triangles.clear(), g_lines.clear();
}

void hud_DrawMapSymbol(const DCB& object, const MapWindow& map, int32_t turn, Argb color, int frame, uint8_t alpha) {
    if (!object.def) return;
    const float reach = math_FixToFloat(object.bound_radius) / MetresPerPixel();
    const Placement& place = (frame == kFrameFlag && object.holder ? *object.holder : object).loc;
    if (IsOutside(map, hud_MapPoint(place.pos), std::max(2 * reach, kCoarseMargin))) return;

    Symbol symbol = {HalfSizeOf(object), 6, turn, color, frame};
    if (!Shape(object, symbol)) return;
    const GPointF at = hud_MapPoint(math_TransformPoint(math_MatFromPlacement(place), object.sphere_centre));
    const float scale = (symbol.frame == kFrameBridge ? 1.2f : 1) / MetresPerPixel();
    const float along = std::max(symbol.half_size.x * scale, symbol.least);
    const float across = std::max(symbol.half_size.y * scale, symbol.least);
    if (IsOutside(map, at, along + across)) return;

    if (IsPlainBuilding(*object.def, frame) && object.graphic && !object.graphic->occluders.empty())
        hud_DrawVehicleOutline(object, turn, alpha);
    else if (!IsBlinkedOut(symbol))
        hud_DrawMapFrame(symbol.frame, at, {across, along}, symbol.turn,
                         hud_WithAlpha(symbol.color, alpha ? alpha : 255));
}

void hud_DrawMapKindSymbol(const DCB& object, const MapWindow& map) {
    if (!object.def || object.def->type == ItemType::kDecoration) return;
    const ItemDefS& item = *object.def;
    const bool changes_team = item.attrib.Has(ItemAttrib::kChangeTeam), is_dead = object.flags.Has(DcbFlag::kDead);
    const bool has_side = object.team == 1 || object.team == 2;
    FlagSymbol symbol = {kFrameBuilding, has_side || object.team == kNoTeam ? hud_MapTeamColor(object.team) : kMapGrey};

    if (item.type == ItemType::kBuilding && !changes_team) {
        if (!has_side) symbol.color = kMapGrey;
    } else if (item.type == ItemType::kPerson) {
        symbol = {kFrameSoldier, hud_MapTeamColor(object.team)};
        if (is_dead && player_IsLocal(object) && Blinks(kFastBlink)) symbol.color = Dimmed(symbol.color);
    } else {
        const bool is_gun = item.attrib.Has(ItemAttrib::kEWeap);
        if (is_gun && (is_dead || (object.parent && dcb_IsVehicle(*object.parent)))) return;
        symbol = is_gun ? FlagSymbol{kFrameGun, kGunColor} : hud_FlagSymbol(object, HudContext.team).value_or(symbol);
        if (changes_team) symbol.frame = kFrameBuilding;
        if (changes_team && Blinks(kSlowBlink))
            symbol.color = HomeColor(object).value_or(object.objective_no == 0 ? Dimmed(symbol.color) : symbol.color);
    }
    hud_DrawMapSymbol(object, map, map.heading - object.loc.yaw, symbol.color, symbol.frame);
}

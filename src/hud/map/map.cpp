// hud/map/map.cpp
//
// Every map is the same passes over a window; its record says which of them run.
#include <algorithm>
#include <cmath>

#include "characters/chase_camera.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "core/text/text.h"
#include "glib/materials/material.h"
#include "glib/shapes/polygon_clip.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_mode.h"
#include "hud/instruments/status_texts.h"
#include "hud/map/map_symbols.h"
#include "hud/map/radar.h"
#include "hud/marks/hit_directions.h"
#include "hud/marks/name_tags.h"
#include "hud/marks/objective_panels.h"
#include "hud/textures.h"
#include "mission/areas.h"
#include "netgame/capture_progress.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "terrain/ground/map_view.h"
#include "weapons/local_player.h"

namespace {

constexpr Argb kGroundTint = 0xD0606060, kPlaceNameColor = 0xFF9F9F9F, kChosenSpawnColor = 0xFFC8C814;
constexpr float kMaskDepth = 0.1f, kDiscDepth = 0.999996f;
constexpr int kDiscSegments = 32, kLayers = 4;
constexpr float kScalePerMetre = 200;  // across the window
constexpr gfx::Rect kSmallMapWindow = {15, 15, 435, 435};
constexpr int32_t kPlaceMarkerType = 2044;
constexpr int32_t kAheadDegrees = 34;
constexpr uint32_t kBlinkBit = 0x20;

// The distance that is written beside the radar: of what lies most nearly ahead.
struct DistanceAhead {
    int32_t degrees_off = kAheadDegrees;
    int32_t distance = 0;
    GPoint at = {};
};

struct HudMapRecord {
    gfx::Rect window;  // pixels
    FixVec3 centre;
    int32_t heading = kMapNorthUp;
    float metres_per_pixel;
    bool is_radar = false;  // round, with letters and rings in place of grid and names
    bool grid = true, labels = true, waypoint_names = true;
    bool crosses_player = false;
    uint8_t grid_opacity = 64, player_alpha = 96;

    DistanceAhead goal = {}, spot = {};
    Argb spot_color = 0;

    MapWindow Window() const {
        const GPointF from = ToFloat({window.left, window.top}), to = ToFloat({window.right, window.bottom});
        return {{from.x, from.y, to.x, to.y}, heading + static_cast<int32_t>(HudMapTurn)};
    }
    float Radius() const { return (window.right - window.left) / 2.0f - hud_ScaleX(2); }
};

// The player, or whom he watches.
const DCB& Subject() { return ChaseCamera.target ? *ChaseCamera.target : *HudContext.object; }

float SymbolSize() { return static_cast<float>(hud_ScaleY(10)); }

float MetresPerPixel(float scale, const gfx::Rect& window) {
    return scale / (kScalePerMetre * std::max(window.right - window.left, 1));
}

// As high as it is wide, about the same middle, unless that would leave the screen.
gfx::Rect Squared(const gfx::Rect& virtual_window) {
    const gfx::Rect window = hud_ScaleRect(virtual_window);
    const int32_t width = window.right - window.left;
    const int32_t wanted = (window.top + window.bottom) / 2 - width / 2;
    const int32_t top = std::min(wanted < 0 ? window.top : wanted, HudScreen.height - width);
    return {window.left, top, window.right, top + width};
}

// While it lives, nothing is drawn outside the window.
class WindowScope {
public:
    explicit WindowScope(const HudMapRecord& map) : saved_(GLib::GetDevice()->GetViewport()) {
        const gfx::Rect& window = map.window;
        GLib::GetDevice()->SetViewport(
            {window.left, window.top, window.right - window.left, window.bottom - window.top, 0, kMaxDepth});
        GLib::SetClipRect(map.Window().area);
    }

    ~WindowScope() {
        hud_FlushMapBatch();
        GLib::SetClipRect({0, 0, static_cast<float>(HudScreen.width), static_cast<float>(HudScreen.height)});
        GLib::GetDevice()->SetViewport(saved_);
    }

private:
    gfx::Viewport saved_;
};

bool CanBeDrawn(const HudMapRecord& map) {
    const gfx::Rect& w = map.window;
    const bool is_on_screen = w.left >= 0 && w.top >= 0 && w.right <= HudScreen.width && w.bottom <= HudScreen.height;
    return HudContext.object && GLib::GetDevice() && is_on_screen && w.right > w.left && w.bottom > w.top &&
           map.metres_per_pixel > 0;
}

// The window is made near and a disc in it far, so that what is tested against them shows only in the disc.
void DrawBackdrop(const HudMapRecord& map) {
    const GRectF area = map.Window().area;
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoCull | kMatNoDepthTest);
    GLib::SetDrawColor(map.is_radar ? 0 : kOpaque);
    GLib::SetDrawDepth(map.is_radar ? kMaskDepth : kDiscDepth);
    GLib::DrawRect(kWholeTexture, {area.left - 1, area.top - 1, area.right + 1, area.bottom + 1});
    if (!map.is_radar) return;

    std::array<GVertex2D, kDiscSegments> fan;
    const float reach = map.Radius() / kRotOne;
    for (uint32_t i = 0; i < fan.size(); ++i) {
        const uint32_t angle = i << 27;
        fan[i] = {.x = (area.left + area.right) / 2 + math_Cos(angle) * reach,
                  .y = (area.top + area.bottom) / 2 + math_Sin(angle) * reach,
                  .z = kDiscDepth,
                  .diffuse = kOpaque};
    }
    GLib::DrawPrimitive(gfx::Prim::TriangleFan, fan);
}

void DrawGround(const HudMapRecord& map) {
    DrawBackdrop(map);
    polytrn_DrawMapView({.centre = map.centre,
                         .area = map.Window().area,
                         .scale = map.metres_per_pixel,
                         .heading = map.Window().heading,
                         .color = kGroundTint,
                         .test_depth = map.is_radar});
}

// Pointers: what lies beyond the map's rim is shown there.

struct Bearing {
    GPointF from, to;  // the player, and the place or the rim
    bool is_inside;
    int32_t turn;  // clockwise from straight up
};

// The rim is a circle round the player, on the square and the wide maps too, on purpose.
Bearing BearingOf(const HudMapRecord& map, FixVec3 place) {
    const GPointF from = hud_MapPoint(Subject().loc.pos), to = hud_MapPoint(place);
    const float dx = to.x - from.x, dy = to.y - from.y, length = std::hypot(dx, dy);
    const float rim = map.Radius() - SymbolSize();
    const float share = length < rim || length == 0 ? 1 : rim / length;
    return {from, {from.x + dx * share, from.y + dy * share}, length < rim, math_Atan2(dx, -dy)};
}

void DrawWay(const Bearing& bearing, Argb color) {
    hud_DrawMapLine(bearing.from, color, bearing.to, color, kMatNoDepth);
}

void NoteIfAhead(DistanceAhead& ahead, const HudMapRecord& map, const Bearing& bearing, int32_t distance) {
    const int32_t degrees = math_Trunc(std::abs(static_cast<double>(bearing.turn)) * 180 / 0x80000000u);
    if (degrees >= ahead.degrees_off) return;
    const float reach = (map.Radius() + 1.5f * SymbolSize()) / kRotOne;
    ahead = {degrees,
             std::max(distance, 0),
             {math_Trunc(bearing.from.x + math_Sin(bearing.turn) * reach),
              math_Trunc(bearing.from.y - math_Cos(bearing.turn) * reach)}};
}

Argb Doubled(Argb color) {
    Argb doubled = kOpaque;
    for (const int shift : {0, 8, 16}) doubled |= std::min<Argb>(2 * (color >> shift & 0xFF), 255) << shift;
    return doubled;
}

struct Pointer {
    Argb color;
    bool line = false, shown_inside = false;
    int32_t radius = 0;  // the distance is that to its edge
};

void hud_DrawMapObject(HudMapRecord& map, FixVec3 place, Pointer pointer) {
    const Bearing bearing = BearingOf(map, place);
    const bool is_dim = bearing.is_inside && SessionClock.running_ticks & kBlinkBit;
    const Argb color = is_dim ? hud_HalfBright(pointer.color) : pointer.color | kOpaque;
    const float size = SymbolSize() * (bearing.is_inside ? 0.75f : 1);
    if (pointer.line) DrawWay(bearing, Doubled(color));
    if (!bearing.is_inside || pointer.shown_inside)
        hud_DrawMapFrame(bearing.is_inside ? kFrameWaypoint : kFrameEdgeArrow, bearing.to, {size, size}, bearing.turn,
                         color);
    NoteIfAhead(map.goal, map, bearing, hud_GroundDistance(place, Subject().loc.pos) - pointer.radius);
}

void hud_DrawMapSpot(HudMapRecord& map, bool has_rim) {
    const uint8_t alpha = hud_SpotAlpha();
    if (alpha == 0) return;
    const DCB& object = *HudSpot.object;
    const PersonDcb* soldier = AsPerson(&object);
    const bool has_called = soldier && soldier->marked;
    const bool drives = HudContext.seat == SeatKind::kController || HudContext.seat == SeatKind::kDriver;
    if (has_called && !(drives && hud_WantsRide(object))) return;

    const FixVec3 place = HudSpot.same_team && !object.flags.Has(DcbFlag::kHidden) ? object.loc.pos : HudSpot.position;
    const Bearing bearing = BearingOf(map, place);
    const Argb symbol_color = hud_HalfBright(HudSpot.color);
    if (bearing.is_inside || !has_rim) {
        const bool is_dim = alpha == 255 && SessionClock.running_ticks & kBlinkBit;
        const float size = std::max(2 / map.metres_per_pixel, 6.0f);
        const Argb color = hud_WithAlpha(is_dim ? hud_HalfBright(symbol_color) : symbol_color, alpha);
        if (!has_called && !HudSpot.same_team)
            hud_DrawMapFrame(kFrameSpotted, hud_MapPoint(place), {size, size}, 0, color);
        return;
    }
    map.spot_color = hud_WithAlpha(HudSpot.color, alpha / 2);
    DrawWay(bearing, map.spot_color);
    hud_DrawMapFrame(kFrameEdgeArrow, bearing.to, {SymbolSize(), SymbolSize()}, bearing.turn,
                     hud_WithAlpha(symbol_color, alpha / 2));
    NoteIfAhead(map.spot, map, bearing, hud_GroundDistance(place, Subject().loc.pos));
}

// Objectives

template <class Visit>
void ForEachObjective(Visit visit) {
    for (const HudMarker& marker : hud_Markers().first(hud_Markers().size() - hud_TargetMarkers().size())) {
        const DCB* object = marker.handle != kNoHandle ? hud_MarkedObject(marker) : nullptr;
        if (object && object->def->attrib.Has(ItemAttrib::kSpawnPoint)) visit(marker, *object);
    }
}

std::string LetterOf(const DCB& objective) { return {static_cast<char>('A' + dcb_ObjectiveIndex(&objective))}; }

void Label(const DCB& object, Argb color, std::string_view text, int lines_down = 0, uint32_t flags = 0) {
    const GPointF at = hud_MapPoint(object.loc.pos);
    const GPoint place = {math_Trunc(at.x) - hud_ScaleX(4), math_Trunc(at.y) + hud_ScaleY(16 * lines_down - 8)};
    font_DrawCentreOpaque(GameFonts.bold, place, color, text, flags);
}

uint32_t LabelPulse() { return ClientSession.respawn_value != 0 ? 0 : hud_Pulse(); }

bool DrawObjectivePointers(HudMapRecord& map) {
    bool any = false;
    ForEachObjective([&](const HudMarker& marker, const DCB& point) {
        if (point.objective_no == 0 || !(marker.parameter & (kToAttack | kToDefend))) return;
        hud_DrawMapObject(map, point.loc.pos,
                          {.color = hud_MapTeamColor(point.team), .line = true, .radius = point.bound_radius});
        any = true;
    });
    return any;
}

void DrawAdvanceLines() {
    ForEachObjective([](const HudMarker& from, const DCB& first) {
        ForEachObjective([&](const HudMarker& to, const DCB& second) {
            if (from.parameter == 0 || (to.parameter & kAdvanceOrderMask) != (from.parameter & kAdvanceOrderMask) + 1)
                return;
            hud_DrawMapLine(hud_MapPoint(first.loc.pos), from.color | kOpaque, hud_MapPoint(second.loc.pos),
                            to.color | kOpaque, kMatNoDepth);
        });
    });
}

void DrawObjectiveName(const HudMarker& marker, const DCB& point) {
    const Argb color = hud_MapTeamColor(point.team);
    if (point.objective_no == 0) return Label(point, color, LetterOf(point));
    const std::string name = hud_PointName(point);
    if (!(marker.parameter & (kToAttack | kToDefend)))
        return Label(point, (color >> 2 & 0x3F3F3F) + (color >> 1 & 0x7F7F7F), name);
    const char* form = marker.parameter & kToAttack ? "STROVER_OBJECTIVEPOINT_SHORT" : "STROVER_DEFENSIVEPOSITION";
    Label(point, hud_TowardsWhite(color, LabelPulse()), text_Format(text_Get("Overlays", form), {name}));
}

void DrawObjectiveLetter(const HudMarker&, const DCB& point) {
    Label(point,
          point.team == 1   ? 0xFF80A0FF
          : point.team == 2 ? 0xFFFF9090
                            : 0xFF80FF80,
          LetterOf(point), 0, kFontInDepth);
}

void DrawSpawnPoint(const DCB& point, const MapWindow& window) {
    hud_DrawMapKindSymbol(point, window);
    hud_FlushMapBatch();
    const ProgressEntry* progress = obj_FindProgressEntry(point);
    if (NetGame.game_type != GameType::kConquerAndControl && progress && progress->camp.total > progress->camp.start)
        return;

    constexpr uint32_t kOthersGlow = 20;
    const bool is_own = point.team == HudContext.team, must_wait = ClientSession.respawn_value != 0;
    const Argb plain =
        dcb_GetHandle(&point) == ClientSession.chosen_spawn ? kChosenSpawnColor : hud_MapTeamColor(point.team);
    const Argb color = hud_TowardsWhite(plain, is_own || must_wait ? LabelPulse() : kOthersGlow);
    Label(point, color, LetterOf(point));
    if (!is_own) return;
    if (must_wait) Label(point, color, std::to_string(ClientSession.respawn_value), -1);
    Label(point, color, text_Format("%d/%d", {point.zone_own, point.zone_others}), 1);
}

// The passes

void DrawPlaces(const HudMapRecord& map) {
    const auto place_of = [](const DCB& object) {
        const GPointF at = hud_MapPoint(object.loc.pos);
        return GPoint{math_Trunc(at.x), math_Trunc(at.y)};
    };
    for (const DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        const int32_t type = marker.def ? marker.def->type_id : 0;
        if (type == kZoneMarkerType) hud_DrawZoneCircle(marker);
        if (type == kPlaceMarkerType && map.labels && marker.location >= 0 &&
            marker.location < MissionPlaces.location_count)
            font_DrawCentreOpaque(GameFonts.bold, place_of(marker), kPlaceNameColor,
                                  MissionPlaces.location_names[marker.location]);
    }
    if (!map.labels || !map.waypoint_names) return;
    for (const DCB& waypoint : dcb_Objects(PoolId::kWaypoints))
        font_DrawLeftOpaque(GameFonts.bold, place_of(waypoint), kPlaceNameColor, waypoint.name, kFontNoTags);
}

void DrawSymbols(HudMapRecord& map) {
    const MapWindow window = map.Window();
    if (map.grid) hud_DrawMapGrid(map.window, map.centre, map.grid_opacity);
    for (int layer = 0; layer < kLayers; ++layer) hud_DrawMapMarkers(window, layer);
    const bool has_objectives = DrawObjectivePointers(map);
    if (!map.is_radar && NetGame.game_type == GameType::kAdvanceAndSecure) DrawAdvanceLines();
    if (map.labels) ForEachObjective(DrawObjectiveName);
    if (map.is_radar) ForEachObjective(DrawObjectiveLetter);
    DrawPlaces(map);
    hud_DrawMapPlayers(window, !map.is_radar, map.player_alpha);
    hud_DrawMapSpot(map, true);

    if (map.is_radar && HudContext.has_farp && !hud_TimerHides(HudTimer::kFarp))
        hud_DrawMapObject(map, HudContext.farp, {.color = kMapFarpColor});
    if (hud_WaypointSwitch && !has_objectives && HudContext.goal_number != 0 && !hud_TimerHides(HudTimer::kGoal))
        hud_DrawMapObject(map, HudContext.goal, {.color = HudGoalColor, .line = true, .shown_inside = true});
}

void DrawDistance(const DistanceAhead& ahead, Argb color, const char* metres_form) {
    const int32_t metres = ahead.distance / kFixOne;
    if (ahead.distance == 0) return;
    font_DrawCentre(GameFonts.bold, ahead.at, color,
                    metres > 1000 ? text_Format("%01.2fk", {metres * 0.001}) : text_Format(metres_form, {metres}));
}

// In a mission whose map lies upside down the rings and the compass don't, on purpose.
void DrawRadarSurround(const HudMapRecord& map) {
    hud_DrawHitRings(map.window, map.heading);
    hud_DrawRadarRing(map.window, map.heading);
    hud_DrawCompassRing(map.window, map.heading);
    if (!HudPos.map_coords.hidden) hud_DrawGridReference(HudPos.text_color, HudPos.map_coords.at);
    if (!HudPos.goal_distance_hidden) DrawDistance(map.goal, HudPos.text_color | kOpaque, "%03dm");
}

void DrawOwnPlace(const GRectF& area) {
    if (!LocalPlayer.dcb) return;
    const DCB& player = *LocalPlayer.dcb;  // also while he watches another
    const Argb plain = player.team == 1 ? 0x704040FF : player.team == 2 ? 0x70FF4040 : 0x70A0A0A0;
    const Argb color = hud_TowardsWhite(plain, hud_Pulse());
    const GPointF at = hud_MapPoint(player.loc.pos);
    hud_DrawMapLine({area.left, at.y}, color, {area.right, at.y}, color, kMatNoDepth | kMatUnlit);
    hud_DrawMapLine({at.x, area.top}, color, {at.x, area.bottom}, color, kMatNoDepth | kMatUnlit);
}

void hud_DrawMap(HudMapRecord map) {
    if (!CanBeDrawn(map)) return;
    {
        const WindowScope scope(map);
        DrawGround(map);
        if (HudMapIcons.Get()) DrawSymbols(map);
        if (map.crosses_player) DrawOwnPlace(map.Window().area);
    }
    if (map.is_radar) DrawRadarSurround(map);
    DrawDistance(map.spot, map.spot_color, "%dm");
}

}  // namespace

void hud_DrawRadar() {
    if (!HudContext.object) return;
    const gfx::Rect window = Squared(HudPos.radar);
    hud_DrawMap({.window = window,
                 .centre = Subject().loc.pos,
                 .heading = Subject().loc.yaw,
                 .metres_per_pixel = MetresPerPixel(LocalPlayer.radar_scale, window),
                 .is_radar = true,
                 .grid = false,
                 .labels = false,
                 .player_alpha = 255});
}

void hud_DrawMapView() {
    if (!HudContext.object) return;
    const gfx::Rect window =
        HudMapMode == MapMode::kSecond ? gfx::Rect{0, 0, HudScreen.width, HudScreen.height} : Squared(kSmallMapWindow);
    hud_DrawMap({.window = window,
                 .centre = Subject().loc.pos,
                 .metres_per_pixel = MetresPerPixel(LocalPlayer.map_scale, window)});
}

void hud_DrawMapView(const HudMapView& view) {
    if (!HudContext.object) return;
    hud_DrawMap(
        {.window = view.window,
         .centre = view.centre.value_or(Subject().loc.pos),
         .metres_per_pixel = MetresPerPixel(view.scale ? *view.scale * kFixOne : LocalPlayer.map_scale, view.window),
         .grid = view.grid,
         .labels = view.labels,
         .waypoint_names = view.waypoint_names,
         .crosses_player = view.crosses_player,
         .grid_opacity = 128,
         .player_alpha = 255});
}

void hud_DrawMenuMap(const gfx::Rect& window, FixVec3 centre, float metres_per_pixel) {
    HudMapRecord map = {.window = window, .centre = centre, .metres_per_pixel = metres_per_pixel};
    if (!CanBeDrawn(map)) return;
    const WindowScope scope(map);
    DrawGround(map);
    for (int layer = 0; layer < kLayers; ++layer) hud_DrawMapMarkers(map.Window(), layer);
    hud_DrawMapPlayers(map.Window(), true, 255);
    hud_DrawMapSpot(map, false);
    ForEachObjective([&](const HudMarker&, const DCB& point) { DrawSpawnPoint(point, map.Window()); });
    if (!ClientSession.respawn_wait) DrawOwnPlace(map.Window().area);
}

int32_t hud_ZoneDepth(const DCB& object) {
    int64_t deepest = 0;
    for (const DCB& zone : dcb_Objects(PoolId::kMarkers)) {
        if (!zone.def || zone.def->type_id != kZoneMarkerType || zone.bound_radius <= 0 || zone.team != kNoTeam)
            continue;
        const int64_t inside = int64_t{zone.bound_radius} - hud_GroundDistance(zone.loc.pos, object.loc.pos);
        deepest = std::max(deepest, inside * 100 / zone.bound_radius);
    }
    return static_cast<int32_t>(deepest);
}

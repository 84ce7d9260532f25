// hud/map/map_layers.cpp
//
// The markers and the players on the map.
#include "code/avatars/charattr.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/map/map_symbols.h"
#include "hud/map/marker_tables.h"
#include "hud/marks/name_tags.h"
#include "netgame/game_standing.h"
#include "netgame/player_list.h"
#include "render/models/gpm_model.h"
#include "session/game_record.h"
#include "session/screens/game_fonts.h"

namespace {

constexpr Argb kDesignatorYellow = 0xFFFFFF00, kTeam1Zone = 0xFF4060FF, kTeam2Zone = 0xFFFF2020;
constexpr uint32_t kZoneFillAlpha = 0x60;
constexpr float kLeastZone = 6, kTargetIcon = 6;  // pixels
constexpr int kTopLayer = 3;

void DrawTarget(const HudMarker& marker) {
    if (marker.kind != kReportedTarget && marker.kind != kDesignatedTarget)
        return hud_DrawMapFrame(marker.kind, hud_MapPoint(marker.position), {kTargetIcon, kTargetIcon}, 0,
                                marker.color | kOpaque);
    const Argb color = hud_TowardsWhite(marker.color, hud_Pulse());
    hud_DrawMapCircle(marker.position, marker.radius, 4, color);
    if (marker.kind == kReportedTarget)
        hud_DrawMapCircle(marker.position, 0, 1, color, color);
    else
        hud_DrawMapCircle(marker.position, 0, 2, kDesignatorYellow, kDesignatorYellow);
}

void hud_DrawMapMarker(const HudMarker& marker, const DCB& object, const MapWindow& map) {
    Argb color = marker.color;
    if (object.objective_no != 0) {
        const Argb team_color = hud_TeamColor(object.team);
        color = hud_HalfBright(team_color);
        if (marker.parameter & (kToAttack | kToDefend))
            hud_DrawMapCircle(object.loc.pos, object.zone_radius * kFixOne, kLeastZone, team_color);
        else
            color = hud_HalfBright(color);
    }
    hud_DrawMapSymbol(object, map, map.heading - object.loc.yaw, color, marker.kind);
}

template <class Filter>
void DrawMarkers(std::span<const HudMarker> table, const MapWindow& map, int layer, Filter belongs) {
    for (const HudMarker& marker : table) {
        if (marker.handle == kNoHandle || hud_MarkerLayer(marker) != layer) continue;
        if (const DCB* object = hud_MarkedObject(marker); object && belongs(*object))
            hud_DrawMapMarker(marker, *object, map);
    }
}

// The names of those who stand together are listed below one another, and what several of them share is written once.
class NameDrawer {
public:
    void Draw(const DCB& soldier, std::string_view name) {
        const GPointF at = hud_MapPoint(soldier.loc.pos);
        const GSize size = font_Measure(GameFonts.plain, name);
        const int x = math_Trunc(at.x);
        int y = math_Trunc(at.y);
        for (size_t i = 0; i < drawn_.size();) {
            const Name& other = drawn_[i++];
            if (std::abs(other.x - x) >= (other.width + size.width) / 2 || std::abs(other.y - y) >= size.height)
                continue;
            if (other.name == name) return;
            y = other.y + size.height;
            i = 0;  // it may cover an earlier one there
        }
        drawn_.push_back({x, y, size.width, std::string(name)});
        font_DrawCentreOpaque(GameFonts.plain, {x, y}, kHudWhite, name, kFontNoTags);
    }

private:
    struct Name {
        int x, y, width;
        std::string name;
    };
    std::vector<Name> drawn_;
};

void DrawFallenPlayer(const ClientPlayerEntry& player, const MapWindow& map, Argb color, uint8_t alpha) {
    const DCB& soldier = *player.soldier;
    const bool waits_for_medic = !player.calls_medic && &soldier == HudContext.object && GameRecord.auto_medic;
    if (player.revive_seconds == 0 || waits_for_medic) hud_DrawMapSymbol(soldier, map, 0, color, kFrameFallen, alpha);
    if (player.revive_seconds == 0) return;
    hud_DrawMapSymbol(soldier, map, 0, hud_TowardsWhite(kMapBlue, player.calls_medic ? hud_Pulse() : 0),
                      kFrameNeedsMedic, alpha);
}

void DrawPlayer(const ClientPlayerEntry& player, const MapWindow& map, uint8_t alpha) {
    const DCB& soldier = *player.soldier;
    const std::optional<Argb> squad = hud_SquadColor(player.color);
    const Argb color = squad ? font_HalveColor(*squad) : hud_MapTeamColor(soldier.team);
    const int32_t turn = map.heading - soldier.loc.yaw;
    const uint8_t spot_alpha = HudSpot.object == &soldier ? hud_SpotAlpha() : 0;

    if (soldier.flags.Has(DcbFlag::kDead)) {
        DrawFallenPlayer(player, map, color, alpha);
    } else if (hud_WantsRide(soldier)) {
        hud_DrawMapSymbol(soldier, map, turn, color, kFrameWantsRide, alpha);
    } else if (spot_alpha == 255) {
        hud_DrawMapSymbol(soldier, map, turn, hud_HalfBright(HudSpot.color), kFrameSpotted);
    } else if (hud_IsFriend(soldier) && charattr_HasFlag(soldier.char_class, Ability::kMedic)) {
        const GPointF at = hud_MapPoint(soldier.loc.pos);
        const float x = std::trunc(at.x), y = std::trunc(at.y);
        hud_DrawBoxShape({x - 3.5f, y - 3.5f, x + 4.5f, y + 4.5f}, alpha, DepthTest::kYes);
    } else {
        hud_DrawMapSymbol(soldier, map, turn, color, kFrameSoldier, alpha);
    }
    if (spot_alpha != 0 && spot_alpha != 255)
        hud_DrawMapSymbol(soldier, map, turn, hud_HalfBright(HudSpot.color), kFrameSpotted, spot_alpha);
}

}  // namespace

void hud_DrawMapMarkers(const MapWindow& map, int layer) {
    // The outlines of buildings with lights lie under the layer's symbols, and all others over them, on purpose.
    const auto is_lit_building = [](const DCB& object) {
        return object.def->type == ItemType::kBuilding && !object.graphic->lights.empty();
    };
    DrawMarkers(hud_FixedMarkers(), map, layer,
                [&](const DCB& object) { return object.graphic && is_lit_building(object); });
    hud_FlushMapBatch();
    DrawMarkers(hud_FixedMarkers(), map, layer,
                [&](const DCB& object) { return object.graphic && !is_lit_building(object); });
    DrawMarkers(hud_MovingMarkers(), map, layer, [](const DCB&) { return true; });
    hud_FlushMapBatch();
    for (const HudMarker& marker : hud_TargetMarkers()) {
        if (marker.life > 0 && layer == (marker.flags & kMarkerOnTop ? kTopLayer : kTopLayer - 1)) DrawTarget(marker);
    }
}

void hud_DrawMapPlayers(const MapWindow& map, bool with_names, uint8_t alpha) {
    NameDrawer names;
    for (const ClientPlayerEntry& player : client_PlayerList) {
        const bool is_there = player.in_use && player.soldier && !player.soldier->flags.Has(DcbFlag::kHidden);
        if (!is_there || !hud_IsFriend(*player.soldier)) continue;
        DrawPlayer(player, map, alpha);
        if (with_names) names.Draw(*player.soldier, player.soldier->name);
    }
    if (!with_names) return;
    for (const HudMarker& marker : hud_MovingMarkers()) {
        const DCB* soldier = hud_MarkedObject(marker);
        if (!soldier || !dcb_IsPerson(*soldier) || soldier == HudContext.object || !hud_IsFriend(*soldier)) continue;
        if (const char* name = hud_GetNameTag(*soldier)) names.Draw(*soldier, name);
    }
}

void hud_DrawZoneCircle(const DCB& zone) {
    const int32_t lead = GameStanding.holds[0].seconds - GameStanding.holds[1].seconds;
    const Argb color = lead > 0 ? kTeam1Zone : lead < 0 ? kTeam2Zone : kHudGreen;
    hud_DrawMapCircle(zone.loc.pos, zone.bound_radius, kLeastZone, color,
                      lead != 0 ? hud_WithAlpha(color, kZoneFillAlpha) : 0);
}

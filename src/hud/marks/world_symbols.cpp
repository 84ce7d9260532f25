// hud/marks/world_symbols.cpp
#include "hud/marks/world_symbols.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/objectives.h"
#include "glib/materials/material_flags.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_font.h"
#include "hud/map/radar.h"
#include "hud/marks/objective_panels.h"
#include "hud/projection.h"
#include "hud/textures.h"
#include "netgame/capture_progress.h"
#include "render/view.h"
#include "weapons/local_player.h"

namespace {

constexpr float kPlainSize = 20;  // pixels
constexpr Argb kShapeFill = 0x50000000;
constexpr float kRingBand = 2, kRingStretch = 2;

constexpr FixVec3 kOverObjective = {0, 0, 2 * kFixOne}, kOverBay = {0, 0, 8 * kFixOne};
constexpr int32_t kBaySight = 150 * kFixOne;
constexpr double kBayAlphaPerUnit = 17.0 / 131072;

// In pixels.
struct Stalk {
    GPoint foot;
    int32_t length;

    GPoint At(int32_t right, int32_t up) const { return {foot.x + right * length, foot.y - up * length}; }
};

HudRing Ring(GPoint centre, int32_t radius, const WorldSymbol& symbol) {
    return {.centre = ToFloat(centre),
            .radius = static_cast<float>(radius),
            .width = kRingBand,
            .inner_color = symbol.ring_inner,
            .color = symbol.color,
            .scale_x = kRingStretch};
}

void DrawPath(std::initializer_list<GPoint> points, Argb color) {
    for (const GPoint* to = points.begin() + 1; to != points.end(); ++to) hud_DrawClippedLine({to[-1], *to}, color);
}

void DrawTriangleDown(const Stalk& stalk, Argb color) {
    hud_DrawTriangle({stalk.At(0, 1), stalk.At(-1, 3), stalk.At(1, 3)}, {kShapeFill, color});
}

// The labels then stand as much higher as the last shape does.
void DrawChevrons(Stalk& stalk, Argb color) {
    const Argb lit = (color & kOpaque) | ((color >> 1 & 0x7F7F7F) + 0x808080);
    const uint32_t phase = hud_BlinkPhase();
    for (uint32_t lit_in = 3; lit_in > 0; --lit_in) {
        DrawPath({stalk.At(1, 3), stalk.At(0, 1), stalk.At(-1, 3)}, phase == lit_in ? lit : color);
        stalk.foot.y -= stalk.length >> 1;
    }
    DrawTriangleDown(stalk, phase == 0 ? lit : color);
}

void DrawLogo(const HudTexture& logo, const Stalk& stalk, int32_t depth, const WorldSymbol& symbol) {
    const int32_t width = std::clamp(0x10000000 / depth, 32, 256), height = width / 2;
    const int32_t radius = math_Trunc(height * 0.66);
    GPoint centre = hud_UnscaleXY(stalk.At(0, 1));
    centre.y -= radius;
    hud_DrawRingScaled(Ring(centre, radius, symbol), kMatNoDepth);
    hud_DrawSpriteCentered(logo, hud_HalfBright(symbol.color), centre, {width, height}, KeepOnScreen::kNo);
}

void DrawEmblem(const HudTexture& emblem, const Stalk& stalk, Argb color) {
    const GPoint base = hud_UnscaleXY(stalk.At(0, 1)), size = hud_UnscaleXY({2 * stalk.length, 2 * stalk.length});
    hud_DrawSpriteCentered(emblem, hud_HalfBright(color), {base.x, base.y - size.y / 2}, {size.x, size.y},
                           KeepOnScreen::kNo);
}

void DrawShape(Stalk& stalk, int32_t depth, const WorldSymbol& symbol) {
    const Argb color = symbol.color;
    switch (symbol.shape) {
        case SymbolShape::kRing: return hud_DrawRing(Ring(stalk.At(0, 2), stalk.length, symbol), kMatNoDepth);
        case SymbolShape::kTriangleUp:
            return DrawPath({stalk.At(-1, 1), stalk.At(1, 1), stalk.At(0, 3), stalk.At(-1, 1)}, color);
        case SymbolShape::kTriangleDown: return DrawTriangleDown(stalk, color);
        case SymbolShape::kChevrons: return DrawChevrons(stalk, color);
        case SymbolShape::kSquare:
            return hud_DrawQuad({stalk.At(-1, 1), stalk.At(1, 1), stalk.At(1, 3), stalk.At(-1, 3)},
                                {kShapeFill, color});
        case SymbolShape::kHelicopter: return DrawLogo(HudPictures.helicopter_logo, stalk, depth, symbol);
        case SymbolShape::kCar: return DrawLogo(HudPictures.car_logo, stalk, depth, symbol);
        case SymbolShape::kBoat: return DrawLogo(HudPictures.boat_logo, stalk, depth, symbol);
        case SymbolShape::kAttack: return DrawEmblem(HudPictures.attack_emblem, stalk, color);
        case SymbolShape::kDefend: return DrawEmblem(HudPictures.defend_emblem, stalk, color);
    }
}

void DrawLabels(const Stalk& stalk, const WorldSymbol& symbol) {
    const auto draw = [&](std::string_view text, double stalks_up) {
        const GPoint at = {stalk.foot.x - 2, math_Trunc(stalk.foot.y - stalks_up * stalk.length)};
        if (!text.empty()) font_DrawCentreOpaque(HudFont, at, symbol.color, text);
    };
    draw(symbol.top, symbol.shape == SymbolShape::kAttack || symbol.shape == SymbolShape::kDefend ? 2.3 : 2.6);
    draw(symbol.middle, 0);
    draw(symbol.bottom, 4);
}

void DrawCampBar(FixVec3 point, const ProgressEntry& progress) {
    const GPoint foot = hud_ProjectWorldPoint(point).pixel, size = hud_ScaleXY({36, 8});
    const int32_t top = foot.y + hud_ScaleX(20);
    const Argb color = hud_TeamColor(progress.team);
    hud_DrawFillBar({foot.x - size.x, top, foot.x + size.x, top + size.y}, {color, color},
                    hud_ProgressShare(progress.camp));
}

void DrawObjectiveSymbol(DCB& point) {
    const ProgressEntry* progress = obj_FindProgressEntry(point);
    const bool is_own = hud_IsOwnPoint(point), in_detail = progress && LocalPlayer.binoculars;
    const bool blinks = progress && hud_IsUnderAttack(point, *progress) && hud_BlinkPhase() == 0;
    const char letter = progress ? static_cast<char>('A' + dcb_ObjectiveIndex(&point)) : ' ';
    const std::string name = in_detail ? hud_ObjectiveName(point) : "";

    const FixVec3 place = point.loc.pos + kOverObjective;
    const WorldSymbol symbol = {.shape = is_own ? SymbolShape::kDefend : SymbolShape::kAttack,
                                .color = blinks ? kUnderAttackColor : hud_TeamColor(point.team),
                                .top = {&letter, 1},
                                .middle = name};
    if (hud_DrawWorldSymbol(place, symbol) && in_detail) DrawCampBar(place, *progress);
}

void DrawBaySymbol(const DCB& bay) {
    const int32_t distance = hud_GroundDistance(bay.loc.pos, LocalPlayer.dcb->loc.pos);
    const FlagSet<SpawnKind> kinds = bay.def->spawn_kinds;
    if (distance > kBaySight || !kinds.HasAny({SpawnKind::kAir, SpawnKind::kGround, SpawnKind::kWater})) return;

    const uint32_t alpha = std::min(math_Trunc((kBaySight - distance) * kBayAlphaPerUnit), 255);
    const SymbolShape shape = kinds.Has(SpawnKind::kAir)      ? SymbolShape::kHelicopter
                              : kinds.Has(SpawnKind::kGround) ? SymbolShape::kCar
                                                              : SymbolShape::kBoat;
    hud_DrawWorldSymbol(bay.loc.pos + kOverBay, {.shape = shape,
                                                 .size = 2,
                                                 .color = hud_WithAlpha(hud_TeamColor(bay.team), alpha),
                                                 .ring_inner = hud_WithAlpha(0, alpha / 4)});
}

}  // namespace

bool hud_DrawWorldSymbol(FixVec3 point, const WorldSymbol& symbol) {
    const FixVec3 in_view = math_TransformPoint(SceneCamera.view, point);
    if (in_view.x < kViewNearDistance) return false;
    const ScreenPoint seen = hud_ProjectToScreen(in_view);
    if (!seen.InView()) return false;

    const float unit = symbol.top.empty() ? kPlainSize : static_cast<float>(font_CharHeight(HudFont, '0'));
    Stalk stalk = {seen.pixel, math_Trunc(symbol.size * unit)};
    hud_DrawClippedLineAlpha({stalk.foot, stalk.At(0, 1)}, symbol.color, static_cast<uint8_t>(symbol.color >> 24));
    DrawShape(stalk, in_view.x, symbol);
    DrawLabels(stalk, symbol);
    return true;
}

void hud_DrawObjectiveSymbols() {
    for (const HudMarker& marker : hud_Markers()) {
        DCB* object = marker.parameter >= kKnownObjective ? hud_MarkedObject(marker) : nullptr;
        if (object && object->def->attrib.Has(ItemAttrib::kSpawnPoint) && object->objective_no != 0)
            DrawObjectiveSymbol(*object);
    }
}

void hud_DrawVehicleClassSymbols() {
    for (const HudMarker& marker : hud_Markers()) {
        const DCB* object = marker.handle != kNoHandle ? hud_MarkedObject(marker) : nullptr;
        if (!object || !object->def->attrib2.Has(ItemAttrib2::kVehicleBay)) continue;
        if (object->team == LocalPlayer.dcb->team || object->team == kNoTeam) DrawBaySymbol(*object);
    }
}

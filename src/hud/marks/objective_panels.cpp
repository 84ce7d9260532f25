// hud/marks/objective_panels.cpp
#include "hud/marks/objective_panels.h"

#include <algorithm>
#include <utility>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "core/text/text.h"
#include "glib/materials/material.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/hud_font.h"
#include "hud/map/radar.h"
#include "hud/textures.h"
#include "netgame/capture_progress.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "session/team_spawn.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kPanelSize = 102, kColumnStep = 98, kRowStep = 86;
constexpr GPoint kPanelInside = {12, 30};
constexpr int kMostArrows = 5;
constexpr int32_t kArrowStep = 7, kArrowHeight = 5;

constexpr GSize kBar = {220, 14};
constexpr int32_t kBarStep = 18;
constexpr Argb kHeadlineColor = 0xFFD0D0D0, kRuleColor = 0xC0C0C0;

enum PanelFrame { kFramePlain, kFrameInZone, kFrameUnderAttack, kFrameReady };

// What a row's text warns of: the worst among its panels.
struct RowState {
    enum { kQuiet, kUnderAttack, kReady } alert = kQuiet;
    Argb color = 0;
};

const DCB& Player() { return *LocalPlayer.dcb; }
int GroupOf(const DCB& point) { return point.objective_no & kObjectiveOrderMask; }
char LetterOf(const DCB& point) { return static_cast<char>('A' + dcb_ObjectiveIndex(&point)); }

// By how many soldiers the holders are stronger there. One of nobody's counts both sides as others, on purpose.
int32_t Advantage(const DCB& point) { return point.zone_own - point.zone_others; }

bool IsKnown(const DCB* point) {
    const HudMarker* marker = point->objective_no != 0 ? hud_FindMarker(*point) : nullptr;
    return marker && marker->parameter >= kKnownObjective;
}

// A watcher is shown all points, also those that no front has come to.
bool IsReady(const DCB& point, const ProgressEntry& progress) {
    return !hud_IsOwnPoint(point) && progress.camp.start == 0 && (spawn_CanUse(&point, 1) || spawn_CanUse(&point, 2));
}

// One panel

// Flat figures, each in the panel's colour over a shadow.
class Figures {
public:
    explicit Figures(Argb color) : color(color | kOpaque), shadow(0x80000000 | (color >> 2 & 0x3F3F3F)) {}

    void Add(Argb paint, std::initializer_list<GPointF> corners) {
        for (const GPointF at : corners)
            vertices_[count_++] = {
                .x = at.x, .y = at.y, .z = kOverlayDepth, .diffuse = paint, .specular = kSpecularNoFog};
    }

    void Draw(gfx::Prim prim) {
        GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoCull | kMatNoDepth);
        GLib::DrawPrimitive(prim, std::span(vertices_).first(std::exchange(count_, 0)));
    }

    const Argb color, shadow;

private:
    std::array<GVertex2D, 6 * kMostArrows> vertices_;
    size_t count_ = 0;
};

// A pennant that is hoisted as the camp grows.
void DrawFlagGauge(GPoint at, float camp, Figures& figures) {
    const auto [left, top] = ToFloat(hud_ScaleXY({at.x + 44, at.y}));
    const auto [right, bottom] = ToFloat(hud_ScaleXY({at.x + 64, at.y + 52}));
    const float width = right - left, height = bottom - top;
    const float pole = left + width / 2, foot = top + 0.9f * height;
    figures.Add(figures.color, {{pole, foot}, {pole, top}});
    figures.Add(figures.shadow, {{pole + 1, foot}, {pole + 1, top}, {pole - 1, foot}, {pole - 1, top}});
    figures.Draw(gfx::Prim::LineList);

    const float upper = top + (1 - camp) * 0.7f * height, lower = upper + 0.15f * height;
    for (const float rim : {1.0f, 0.0f}) {
        figures.Add(rim != 0 ? figures.shadow : figures.color, {{pole - 1, upper - rim},
                                                                {left - 2 * rim, (upper + lower) / 2},
                                                                {pole - 1, lower + rim},
                                                                {pole, foot - rim},
                                                                {left + 0.1f * width - 2 * rim, bottom + rim},
                                                                {left + 0.9f * width + 2 * rim, bottom + rim}});
    }
    figures.Draw(gfx::Prim::TriangleList);
}

// Upwards for each soldier that the holders have more in the zone, downwards for each that they have fewer.
void DrawStrengthArrows(GPoint at, int32_t advantage, Figures& figures) {
    if (advantage == 0) return;
    const int count = std::min(std::abs(advantage), kMostArrows);
    const int32_t first = at.y - (kArrowStep * count >> 1) + 27;
    const gfx::Rect box = hud_ScaleRect({at.x + 64, first, at.x + 78, first + kArrowHeight});
    const float left = box.left, right = box.right, middle = box.left + (box.right - box.left) / 2;
    const float down = advantage > 0 ? 1 : -1;  // from the tip to the base
    for (int i = 0; i < count; ++i) {
        const float tip = (advantage > 0 ? box.top : box.bottom) + i * hud_ScaleY(kArrowStep);
        const float base = tip + down * (box.bottom - box.top);
        figures.Add(figures.shadow, {{left - 2, base + down}, {right + 2, base + down}, {middle, tip - down}});
        figures.Add(figures.color, {{left, base}, {right, base}, {middle, tip}});
    }
    figures.Draw(gfx::Prim::TriangleList);
}

void DrawCounts(GPoint at, const DCB& point) {
    if (point.team == kNoTeam || (point.zone_own == 0 && point.zone_others == 0)) return;
    // A watcher has no side, and sees the holders' men first.
    const int own_team = Player().team != kNoTeam ? Player().team : point.team;
    const int enemy_team = own_team == 1 ? 2 : 1;
    int32_t friends = point.zone_own, enemies = point.zone_others;
    if (point.team != own_team) std::swap(friends, enemies);
    hud_DrawTextAt(hud_TeamColor(own_team), std::to_string(friends), {at.x + 16, at.y + 66}, HudAlign::kLeft);
    hud_DrawTextAt(hud_TeamColor(enemy_team), std::to_string(enemies), {at.x + 47, at.y + 66}, HudAlign::kRight);
}

std::string DistanceText(const DCB& point) {
    const int32_t metres =
        std::max(hud_GroundDistance(Player().loc.pos, point.loc.pos) - point.bound_radius, 0) / kFixOne;
    return metres <= 1000 ? text_Format("%1dm", {metres}) : text_Format("%01.2fk", {metres * 0.001});
}

bool IsInZone(const DCB& point) {
    const int64_t radius = int64_t{point.zone_radius} * kFixOne;
    return hud_GroundDistance(Player().loc.pos, point.loc.pos) <= radius &&
           std::abs(int64_t{Player().loc.pos.z} - point.loc.pos.z) <= radius / 2;
}

void DrawBackground(GPoint corner, int team, PanelFrame frame) {
    const GHeld<GImage>& held = team == 1   ? HudPictures.blue_panel
                                : team == 2 ? HudPictures.red_panel
                                            : HudPictures.neutral_panel;
    if (const GImage* image = held.Get())
        image->DrawStretched(hud_ScaleRect({corner.x, corner.y, corner.x + kPanelSize, corner.y + kPanelSize}),
                             kNeutralTint, frame);
}

void hud_DrawObjectivePanel(GPoint corner, const DCB& point, const ProgressEntry& progress, RowState& row) {
    const bool is_own = hud_IsOwnPoint(point), in_zone = IsInZone(point), blinks = hud_BlinkPhase() == 0;
    const bool under_attack = hud_IsUnderAttack(point, progress), is_ready = IsReady(point, progress);

    Argb color = hud_TeamColor(point.team);
    if (!in_zone && Advantage(point) == 0) color = font_HalveColor(color) + (color >> 3 & 0x1F1F1F);
    if (blinks) color = under_attack ? kUnderAttackColor : is_ready ? font_HalveColor(color) : color;

    PanelFrame frame = in_zone ? kFrameInZone : kFramePlain;
    if (under_attack && blinks) frame = kFrameUnderAttack;
    if (is_ready && !blinks) frame = kFrameReady;
    DrawBackground(corner, point.team, frame);

    const GPoint at = {corner.x + kPanelInside.x, corner.y + kPanelInside.y};
    hud_DrawSpriteCentered(is_own ? HudPictures.defend_emblem : HudPictures.attack_emblem, hud_HalfBright(color),
                           {at.x + 22, at.y + 22}, {36, 36}, KeepOnScreen::kNo);
    font_DrawCentreScaled(HudFont, {at.x + 20, at.y + 14}, color, std::string(1, LetterOf(point)));
    Figures figures(color);
    DrawFlagGauge(at, hud_ProgressShare(progress.camp), figures);
    DrawStrengthArrows(at, Advantage(point), figures);
    DrawCounts(corner, point);
    hud_DrawTextAt(color, DistanceText(point), {corner.x + 16, corner.y + 18}, HudAlign::kLeft);

    if (under_attack) row = {RowState::kUnderAttack, color};
    if (is_ready && row.alert != RowState::kUnderAttack) row = {RowState::kReady, color};
}

// Rows

struct Row {
    int group;
    GPoint start;
    int32_t panels = 0;
    RowState state = {};
};

// It ends at the layout's place, with room for every point of its group.
Row BeginRow(int group, int32_t y) {
    const auto in_group = [&](const DCB* point) { return point->objective_no != 0 && GroupOf(*point) == group; };
    const auto count = static_cast<int32_t>(std::ranges::count_if(dcb_Objectives(), in_group));
    return {group, {HudPos.objective_panels.x - count * kColumnStep, y}};
}

void hud_DrawTakeoverText(const Row& row) {
    if (row.state.alert == RowState::kQuiet) return;
    const char* text = row.state.alert == RowState::kUnderAttack
                           ? text_GetAlt("Overlays", "STROVER_UNDERATTACK", "!Under\nAttack!!")
                           : text_GetAlt("Overlays", "STROVER_READYFORTAKEOVER", "!Ready for\nTakeover!");
    font_DrawRightScaled(HudFont, {row.start.x - 4, row.start.y + 12}, row.state.color, text);
}

// The box

const char* Overlay(const char* item, const char* fallback) { return text_GetAlt("Overlays", item, fallback); }

const char* TakeoverText(const DCB& object) {
    if (object.objective_no != 0) return Overlay("STROVER_TAKINGOVERLFP", "!Taking over LFP");
    const ItemType type = object.def ? object.def->type : ItemType::kNone;
    if (object.def && object.def->attrib.Has(ItemAttrib::kSpawnPoint)) {
        if (type == ItemType::kBuilding) return Overlay("STROVER_TAKINGOVERBLDPSP", "!Taking over building PSP");
        if (type == ItemType::kVehicle) return Overlay("STROVER_TAKINGOVERVEHPSP", "!Taking over vehicle PSP");
        return Overlay("STROVER_TAKINGOVERPSP", "!Taking over PSP");
    }
    if (type == ItemType::kBuilding) return Overlay("STROVER_TAKINGOVERBLD", "!Taking over building");
    if (type == ItemType::kVehicle) return Overlay("STROVER_TAKINGOVERVEH", "!Taking over vehicle");
    return Overlay("STROVER_TAKINGOVEROBJ", "!Taking over object");
}

const char* CampText(const ProgressEntry& progress) {
    const ProgressBar& camp = progress.camp;
    const bool is_own = progress.team == Player().team;
    if (camp.start == camp.total) return Overlay("STROVER_SETUPCAMP", "!Camp set up");
    if (camp.start < 1) return progress.team != kNoTeam ? Overlay("STROVER_NOCAMP", "") : "";
    if (camp.rate == 0) return "";
    if (camp.rate > 0) {
        return is_own ? Overlay("STROVER_SETTINGUPCAMP", "!Setting up camp")
                      : Overlay("STROVER_SETTINGUPCAMPENEMY", "!Enemy is setting up camp");
    }
    if (progress.owner_team == kNoTeam) return Overlay("STROVER_TAKINGNEUTRALCAMP", "!Taking down neutral camp");
    return is_own ? Overlay("STROVER_DESTROYINGCAMPENEMY", "!Enemy is destroying camp")
                  : Overlay("STROVER_DESTROYINGCAMP", "!Destroying enemy camp");
}

void DrawHeadline(GPoint at, const DCB& object) {
    const std::string name = object.objective_no != 0
                                 ? hud_ObjectiveName(object)
                                 : text_Format(text_Get("Overlays", "STROVER_PSP"), {LetterOf(object)});
    // Not as in DistanceText, on purpose: in space, and less half the radius.
    const int32_t distance = std::max(hud_Distance(Player().loc.pos, object.loc.pos) - object.bound_radius / 2, 0);
    font_DrawLeftScaled(GameFonts.title, at, kHeadlineColor, name);
    font_DrawRightScaled(GameFonts.title, {at.x + 230, at.y}, kHeadlineColor, text_Format("%dm", {distance / kFixOne}));
    hud_DrawLineScaled({{at.x, at.y + 26}, {at.x + 240, at.y + 26}}, kRuleColor);
}

// With a point, how many soldiers more its holders have there stands behind it.
void DrawProgressBar(GPoint at, const ProgressBar& bar, Argb color, const DCB* point) {
    hud_DrawFillBar(hud_ScaleRect({at.x, at.y, at.x + kBar.width, at.y + kBar.height}), {color, color},
                    hud_ProgressShare(bar));
    if (point)
        hud_DrawTextAt(color, text_Format("%dx", {Advantage(*point)}), {at.x + kBar.width + 2, at.y - 1},
                       HudAlign::kLeft);
}

}  // namespace

void hud_DrawTakeoverState() {
    const std::span<DCB* const> points = dcb_Objectives();
    const auto first = std::ranges::find_if(points, IsKnown);
    if (first == points.end()) return;

    const bool is_stacked = NetGame.game_type == GameType::kConquerAndControl;
    Row row = BeginRow(GroupOf(**first), HudPos.objective_panels.y);
    for (const DCB* point : std::span(first, points.end())) {
        if (point->objective_no == 0) continue;
        if (!is_stacked && GroupOf(*point) != row.group) {
            hud_DrawTakeoverText(row);
            row = BeginRow(GroupOf(*point), row.start.y + kRowStep);
        }
        const ProgressEntry* progress = obj_FindProgressEntry(*point);
        if (!progress || !IsKnown(point)) continue;
        hud_DrawObjectivePanel({row.start.x + kColumnStep * row.panels++, row.start.y}, *point, *progress, row.state);
        if (is_stacked) {
            hud_DrawTakeoverText(row);
            row = {row.group, {row.start.x, row.start.y + kRowStep}};
        }
    }
    hud_DrawTakeoverText(row);
}

void hud_DrawObjectiveInfo() {
    const ProgressEntry* progress = obj_NearestProgressEntry(Player().loc.pos, true);
    if (!progress || !progress->object) return;
    const DCB& object = *progress->object;
    const bool is_point = object.objective_no != 0, is_being_taken = progress->takeover.active;
    if (!is_point && !is_being_taken) return;

    GPoint at = HudPos.takeover_box;
    ui_DrawStdBox(HudScreen, {at.x - 20, at.y - 20, at.x + 260, at.y + 92}, "", kHudWhite);
    DrawHeadline(at, object);

    at.y += 32;
    const Argb color = hud_TeamColor(progress->team);
    const char* status = "";
    if (is_being_taken) {
        DrawProgressBar(at, progress->takeover, color, is_point ? &object : nullptr);
        at.y += kBarStep;
        status = TakeoverText(object);
    }
    if (is_point) {
        const ProgressBar& camp = progress->camp;
        DrawProgressBar(at, camp, color, camp.active && camp.rate != 0 ? &object : nullptr);
        at.y += kBarStep;
        if (camp.active && !is_being_taken) status = CampText(*progress);
    }
    hud_DrawTextAt(color, status, at, HudAlign::kLeft);
}

std::string hud_PointName(const DCB& point) {
    const std::string own = text_GetExtra("WPNames", text_Format("STRWPNAME%03d", {dcb_ObjectiveIndex(&point) + 1}));
    if (!own.empty()) return own;
    return point.name.empty() ? text_Format("%s %c", {point.def->name.view(), LetterOf(point)})
                              : std::string(point.name);
}

std::string hud_ObjectiveName(const DCB& point) {
    return text_Format(text_GetAlt("Overlays", "STROVER_OBJECTIVEPOINT_SHORT", "%s"), {hud_PointName(point)});
}

bool hud_IsOwnPoint(const DCB& point) { return point.team == Player().team && point.team != kNoTeam; }

bool hud_IsUnderAttack(const DCB& point, const ProgressEntry& progress) {
    return hud_IsOwnPoint(point) && progress.camp.rate < 0 && progress.owner_team == point.team;
}

float hud_ProgressShare(const ProgressBar& bar) {
    if (!bar.active || bar.total == 0) return 0;
    return std::clamp(static_cast<float>(bar.value) / static_cast<float>(bar.total), 0.0f, 1.0f);
}

uint32_t hud_BlinkPhase() { return SessionClock.running_ticks >> 3 & 3; }

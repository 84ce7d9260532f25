// hud/instruments/soldier_texts.cpp
//
// The texts about the viewed soldier: his weapon, his breath, where he is and where he is going.
#include <algorithm>
#include <cmath>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "code/weapons/weapondef.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/hud_font.h"
#include "hud/instruments/status_texts.h"
#include "hud/map/radar.h"
#include "hud/textures.h"
#include "mission/script/script_state.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kNarrowScreen = 640;

constexpr int32_t kLongestRange = 1000;
constexpr GPoint kFirstDigit = {486, 683};
constexpr int32_t kDigitSize = 16, kDigitStep = 10;

constexpr int32_t kBreathsPerSecond = 4, kLastBreaths = 10 * kBreathsPerSecond;
constexpr GSize kBreathBar = {200, 10};
constexpr Argb kOutOfBreath = 0xFFFF0000;

// Item types.
constexpr int32_t kBayOfTeam1 = 4098, kBayOfTeam2 = 4100;
constexpr int32_t kFlags[] = {kFlagOfTeam1, kFlagOfTeam2, kFlagOfNobody, 4096, 4097};
constexpr int32_t kFlagBays[] = {kBayOfTeam1, kBayOfTeam2, 4101, 4102, 4103};

int32_t g_shown_range = 0;

// The digits roll towards the range, and slow down as they near it.
int32_t RollStep(int32_t distance) {
    constexpr struct { int32_t from, step; } kSteps[] = {{112, 111}, {34, 33}, {12, 11}, {4, 3}, {1, 1}};
    if (distance > kLongestRange) return distance;
    for (const auto [from, step] : kSteps) {
        if (distance >= from) return step;
    }
    return 0;
}

void DrawAmmunition(const WeaponDef& weapon) {
    const HudTextPlace& place = HudPos.ammo_count;
    if (place.hidden || HudContext.reserve == kNotCounted || weapon.clip_size == kNotCounted) return;
    const bool has_clip = HudContext.loaded != kNotCounted && weapon.clip_size != 0 && weapon.clip_size != 1;
    const std::string count = has_clip ? text_Format("%d/%d", {HudContext.loaded, HudContext.reserve})
                                       : text_Format("%d", {HudContext.reserve});
    hud_DrawTextScaled(HudFont, place.at, HudPos.weapon_text_color, count, place.align);
}

const char* NameOfType(const ItemDefS& item) {
    const auto is_among = [&](const auto& types) { return std::ranges::count(types, item.type_id) != 0; };
    if (item.attrib.Has(ItemAttrib::kArmory)) return text_Get("WPNames", "STRWPNAMEARMORY");
    if (item.attrib.Has(ItemAttrib::kSearchAndDestroy)) return text_Get("WPNames", "STRWPNAMETARGET");
    if (is_among(kFlags)) return text_Get("WPNames", "STRWPNAMEFLAG");
    return is_among(kFlagBays) ? text_Get("WPNames", "STRWPNAMEFLAGBAY") : "";
}

// "m to The farm": the distance stands before it. Empty for a goal without a name.
std::string WaypointLine(const DCB& goal) {
    const std::string name = hud_GetWaypointName(goal);
    const char* metres_to = text_Get("hud", "mto");
    if (name.empty()) return {};
    if (goal.def && goal.def->attrib.Has(ItemAttrib::kSpawnPoint) && goal.objective_no != 0) {
        return text_Format("%s %s %c-%d", {metres_to, text_Get("Overlays", "LFP"),
                                           '@' + (goal.objective_no & kObjectiveOrderMask), goal.objective_no >> 5});
    }
    const int32_t type = goal.def && NetGame.game_type == GameType::kCaptureTheFlag ? goal.def->type_id : 0;
    if (type == kFlagOfTeam1 || type == kBayOfTeam1) return text_Format("%s <c4050FF>%s<co>", {metres_to, name});
    if (type == kFlagOfTeam2 || type == kBayOfTeam2) return text_Format("%s <cFF3535>%s<co>", {metres_to, name});
    return text_Format("%s %s", {metres_to, name});
}

}  // namespace

void hud_DrawWeaponName() {
    if (!HudContext.weapon) return;
    DrawAmmunition(*HudContext.weapon);

    HudTextPlace place = HudPos.weapon_name;
    if (place.hidden) return;
    if (HudScreen.width <= kNarrowScreen && place.align != HudAlign::kCentre)
        place.at.x += place.align == HudAlign::kRight ? 4 : -4;
    hud_DrawTextScaled(HudFont, place.at, HudPos.weapon_text_color, text_Get("WepDes", HudContext.weapon->name),
                       place.align);
}

void hud_DrawRangeReadout() {
    const int32_t way = std::clamp(HudContext.aim_distance / kFixOne, 1, kLongestRange) - g_shown_range;
    g_shown_range += way < 0 ? -RollStep(-way) : RollStep(way);

    const GImage* digits = HudPictures.range_digits.Get();
    if (!digits) return;
    int32_t x = kFirstDigit.x;
    for (int32_t unit = 1000; unit > 0; unit /= 10, x += kDigitStep) {
        digits->DrawStretched(hud_ScaleRect({x, kFirstDigit.y, x + kDigitSize, kFirstDigit.y + kDigitSize}),
                              kNeutralTint, g_shown_range / unit % 10);
    }
}

void hud_DrawBreathBar() {
    const int64_t most = int64_t{WacState.breathtime} * kBreathsPerSecond;
    const int64_t used = HudAlternateDisplay ? 1 : GameStanding.breath_used;
    if (!hud_Shows(HudGroup::kBreath) || most <= 0 || used == 0) return;

    const auto [at, hidden, align] = HudPos.breath;
    const Argb color = used > most - kLastBreaths ? kOutOfBreath : kHudGreen;
    const int32_t left = at.x - (align == HudAlign::kRight    ? kBreathBar.width
                                 : align == HudAlign::kCentre ? kBreathBar.width / 2
                                                              : 0);
    if (used < most) {
        hud_DrawFillBar(hud_ScaleRect({left, at.y, left + kBreathBar.width, at.y + kBreathBar.height}), {color, color},
                        1 - static_cast<float>(used) / static_cast<float>(most), BarGrows::kFromMiddle);
    }
    hud_DrawTextAt(color, text_Get("Overlays", "STROVER91"), {at.x, at.y + 15}, align);
}

void hud_DrawWaypointInfo() {
    if (HudContext.goal_number == 0) return;
    const FontRef& font = GameFonts.bold;
    const auto [place, frame_hidden, align] = HudPos.waypoint;
    const GPoint at = hud_ScaleXY(place);
    const std::string distance =
        text_Format("%d", {hud_GroundDistance(HudContext.object->loc.pos, HudContext.goal) / kFixOne});
    const int32_t width = font_MeasureScaled(font, distance);
    const std::string line = WaypointLine(*LocalPlayer.goal);

    constexpr int32_t kGap = 4;
    int32_t distance_end = align == HudAlign::kLeft ? at.x + width : at.x;
    if (!line.empty()) {
        if (align == HudAlign::kRight) distance_end -= font_MeasureScaled(font, line);
        if (align != HudAlign::kLeft) distance_end -= kGap;
        font_DrawLeftOpaque(font, {distance_end + kGap, at.y}, HudPos.text_color, line);
    }
    if (!frame_hidden) {
        const int32_t height = font_Measure(font, line.empty() ? distance : line).height;
        hud_DrawClippedFrame({distance_end - width, at.y - 2, distance_end + kGap, at.y + height - 1},
                             HudPos.text_color);
    }
    font_DrawRightOpaque(font, {distance_end, at.y}, HudPos.text_color, distance);
}

void hud_DrawGridReference(Argb color, GPoint at) {
    if (LocalPlayer.dcb) hud_DrawTextAt(color, hud_GridReference(LocalPlayer.dcb->loc.pos), at, HudAlign::kRight);
}

std::string hud_GetWaypointName(const DCB& waypoint) {
    const std::string_view by_type = NetGame.networked && waypoint.def ? NameOfType(*waypoint.def) : "";
    if (!by_type.empty()) return std::string(by_type);

    const bool counts_from_zero = NetGame.networked && NetGame.game_type != GameType::kCoopVariant;
    const char* own = text_GetExtra("WPNames", text_Format("STRWPNAME%03i", {waypoint.name_no + counts_from_zero}));
    return *own && !str_EqualNoCase(own, "null") ? own : text_Get("WPNames", "STRWPNAMEDEFAULT");
}

// hud/layout.cpp
#include "hud/layout.h"

#include <algorithm>
#include <cmath>
#include <variant>

#include "code/def_line.h"
#include "code/items/itemdef.h"
#include "core/files/seeds.h"
#include "hud/hud.h"
#include "render/models/model_cache.h"

namespace {

using Line = const ParseTokens&;

// The double just above 2.55, with which 100 percent come to 255.
constexpr double kAlphaPerPercent = 2.5500000000000003;

// A "VEHICLE_HUD" block while it is read.
struct VehicleBlock {
    bool open = false;
    std::string sid;
    VehicleHudLayout layout = {};
};
VehicleBlock g_block;

// Values

int32_t Number(Line line, int index, double factor = 1) {
    const double value = line.Real(index) * factor;
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

GPoint Point(Line line, int index) { return {Number(line, index), Number(line, index + 1)}; }

Argb Channels(Line line, int count) {
    Argb color = 0;
    for (int i = 1; i <= count; ++i) color = color << 8 | (static_cast<Argb>(Number(line, i)) & 0xFF);
    return color;
}

HudAlign hud_AlignWord(Line line, int index) {
    return line.Is(index, "right") ? HudAlign::kRight : line.Is(index, "center") ? HudAlign::kCentre : HudAlign::kLeft;
}

// A field's type says how its line is read.

struct Rgb {
    Argb* color;
};
struct AlwaysShown {
    HudTextPlace* place;
};
struct Pair {
    int32_t *first, *second;
};

void Read(int32_t* field, Line line) { *field = Number(line, 1); }
void Read(bool* field, Line line) { *field = Number(line, 1) != 0; }
void Read(std::string* field, Line line) { *field = line.Word(1); }
void Read(Argb* field, Line line) { *field = Channels(line, 4); }
void Read(Rgb field, Line line) { *field.color = Channels(line, 3); }
void Read(GPoint* field, Line line) { *field = Point(line, 1); }
void Read(Pair field, Line line) { *field.first = Number(line, 1), *field.second = Number(line, 2); }
void Read(gfx::Rect* field, Line line) {
    *field = {Number(line, 1), Number(line, 2), Number(line, 3), Number(line, 4)};
}
void Read(HudBox* field, Line line) { *field = {Number(line, 1), Number(line, 2), Number(line, 3), Number(line, 4)}; }
void Read(HudPicturePlace* field, Line line) { *field = {line.Word(1), Point(line, 2)}; }
void Read(HudTextPlace* field, Line line) { *field = {Point(line, 1), Number(line, 3) != 0, hud_AlignWord(line, 4)}; }
void Read(AlwaysShown field, Line line) { *field.place = {Point(line, 1), false, hud_AlignWord(line, 3)}; }
void Read(void (*read)(Line), Line line) { read(line); }

// Lines with a form of their own

void ReadFade(Line line) {
    HudPos.fade = {Number(line, 1, kAlphaPerPercent), Number(line, 2, kAlphaPerPercent),
                   Number(line, 3, kDefTicksPerSecond)};
}

void ReadStance(Line line) {
    const int32_t index = Number(line, 1);
    if (index >= 0 && index < kStanceIcons) HudPos.stances[index] = {line.Word(4), Point(line, 2)};
}

void ReadSlot(Line line) {
    const int32_t number = Number(line, 1);
    if (number >= 1 && number <= kSlotBarPlaces) HudPos.slots[number - 1] = Point(line, 2);
}

void ReadMoreMarker(Line line) {
    HudPos.slot_more = {line.Word(1), {static_cast<int8_t>(Number(line, 2)), static_cast<int8_t>(Number(line, 3))}};
}

void ReadNetworkIcons(Line line) { HudPos.network_icons = {Point(line, 1), Point(line, 3), Point(line, 5)}; }

// Vehicle blocks

VehicleHudLayout::Spot SpotAt(Line line, int index) { return {Number(line, index), Number(line, index + 1)}; }

void ReadSpots(std::span<VehicleHudLayout::Spot> spots, Line line) {
    const int count = std::min<int>(Number(line, 1), std::ssize(spots));
    for (int i = 0; i < count; ++i) spots[i] = SpotAt(line, 2 + 2 * i);
}

void EndVehicleBlock(Line) {
    if (!g_block.open) return;
    decltype(ItemDefS::sid) sid = {};
    sid = g_block.sid;  // no longer than items keep theirs
    for (ItemDefS& item : ItemDef) {
        if (str_EqualNoCase(item.sid.view(), sid.view())) item.hud.layout = g_block.layout;
    }
    g_block = {};
}

struct PosKey {
    std::string_view word;
    std::variant<int32_t*, bool*, std::string*, Argb*, Rgb, GPoint*, Pair, gfx::Rect*, HudBox*, HudPicturePlace*,
                 HudTextPlace*, AlwaysShown, void (*)(Line)>
        field;
};

// Older layouts have further keywords, for elements that are gone. Like any unknown word they are passed over.
// clang-format off
const PosKey kPosKeys[] = {
    {"HUDSPINMAPX1",      &HudPos.radar.left},
    {"HUDSPINMAPX2",      &HudPos.radar.right},
    {"HUDSPINMAPY1",      &HudPos.radar.top},
    {"HUDSPINMAPY2",      &HudPos.radar.bottom},
    {"SPINMAPWPDISTOFF",  &HudPos.goal_distance_hidden},
    {"mapcoords",         &HudPos.map_coords},

    {"HUDWEAPONNAME",     &HudPos.weapon_name},
    {"AMMOCOUNTPOS",      &HudPos.ammo_count},
    {"HUDCLIP",           &HudPos.clip},
    {"HUDWPNICON",        &HudPos.weapon_icon},
    {"HUDGeartext",       &HudPos.gear_text},
    {"alphafade",         ReadFade},
    {"HUDHEAT",           &HudPos.heat},
    {"HUDPOWERBAR",       &HudPos.power},
    {"HUDSCOPERANGEXY",   &HudPos.scope_range},
    {"HUDSCOPEZEROXY",    &HudPos.scope_zero},
    {"HUDSCOPEMAGXY",     &HudPos.scope_mag},
    {"ShowImpactDistPos", &HudPos.impact_distance},

    {"HUDHEALTH",         &HudPos.health},
    {"HUDSTANCE",         ReadStance},
    {"HUDSTANCEPOS",      &HudPos.stance_offset},
    {"HUDVEHSTANCEPOS",   &HudPos.crew_offset},
    {"cargopos",          &HudPos.cargo},
    {"ParachuteIcon",     &HudPos.parachute},
    {"ArmorIcon",         &HudPos.armor},
    {"STATICFRAME",       &HudPos.static_frame},
    {"BREATHTIME",        AlwaysShown{&HudPos.breath}},

    {"HUDAGLRADIUS",      &HudPos.height_radius},
    {"HUDAGLTLRX",        Pair{&HudPos.height_left, &HudPos.height_right}},
    {"HUDAGLYLEN",        Pair{&HudPos.height_top, &HudPos.height_length}},

    {"HUDWPDINFO",        &HudPos.waypoint},
    {"HUDFLAGCARRIER",    &HudPos.flag_carrier},
    {"HUDTEAMXY",         &HudPos.team},
    {"HUDPLAYERCOUNT",    &HudPos.player_count},
    {"GAMEINFO",          &HudPos.game_info},
    {"ZONEINFO",          AlwaysShown{&HudPos.zone_info}},
    {"CONNECTSTATUS",     AlwaysShown{&HudPos.connection}},
    {"HUDTIMECLOCK",      &HudPos.clock},
    {"PAUSEDPOS",         &HudPos.paused},
    {"STARTTIMER",        &HudPos.start_timer},
    {"NETWORKINDICATOR",  ReadNetworkIcons},
    {"HUDCHATTEXT",       &HudPos.chat},
    {"HUDSYSTEXT",        &HudPos.system_text},
    {"HUDORDERS",         &HudPos.orders},
    {"SPECMODE_LABEL",    &HudPos.spectator_label},
    {"LFP_FLAGS",         &HudPos.objective_panels},
    {"LFP_TAKEOVERDLG",   &HudPos.takeover_box},
    {"MRCLIPPYNORMAL",    &HudPos.tip},
    {"MRCLIPPYALTERNATE", &HudPos.tip_over_map},

    {"HUDLS_SYSTEM",      &HudPos.slot_bar},
    {"HUDLS_BRACKET",     &HudPos.slot_bracket},
    {"HUDLS_KEYOFST",     &HudPos.slot_key},
    {"HUDLS_MOREAV",      ReadMoreMarker},
    {"HUDLS_SLOT",        ReadSlot},

    {"HUDHEALTHBORDER",    &HudPos.health_border},
    {"HUDHEATBORDER",      &HudPos.heat_border},
    {"AGLCOLOR",           &HudPos.height_color},
    {"stanceicon_color",   &HudPos.icon_color},
    {"stancecolor_bad",    &HudPos.health_colors[0]},
    {"stancecolor_middle", &HudPos.health_colors[1]},
    {"stancecolor_good",   &HudPos.health_colors[2]},
    {"hud_textcolor",      Rgb{&HudPos.text_color}},
    {"weapon_textcolor",   Rgb{&HudPos.weapon_text_color}},
    {"tagcolor_blueteam",  Rgb{&HudPos.blue_tag_color}},
    {"tagcolor_redteam",   Rgb{&HudPos.red_tag_color}},
    {"tagcolor_bad",       Rgb{&HudPos.tag_colors[0]}},
    {"tagcolor_middle",    Rgb{&HudPos.tag_colors[1]}},
    {"tagcolor_good",      Rgb{&HudPos.tag_colors[2]}},
    {"fonthud1_lo",        &HudPos.font_low},
    {"fonthud1_hi",        &HudPos.font_high},

    {"VEHICLE_HUD",   +[](Line) { g_block = {.open = true}; }},
    {"sid",           &g_block.sid},
    {"icon",          +[](Line line) { g_block.layout.icon = line.Word(1); }},
    {"interface",     +[](Line line) { g_block.layout.interface = line.Word(1); }},
    {"statictexture", +[](Line line) { g_block.layout.static_texture = line.Word(1); }},
    {"driver",        +[](Line line) { g_block.layout.driver = SpotAt(line, 1); }},
    {"emplace",       +[](Line line) { ReadSpots(g_block.layout.emplacements, line); }},
    {"seats",         +[](Line line) { ReadSpots(g_block.layout.seats, line); }},
    {"VEHICLE_END",   EndVehicleBlock},
};

// After "HUDDECLUT_".
constexpr std::string_view kGroupWords[kHudGroups] = {
    "MSNTITLE", "FARPINFO", "BREATHTIME", "WAYPOINT", "ALTGRP", "SPEED", "CKPTCOND", "DMGBAR",
    "WPNGRP", "EXPPOINTS", "NWSTAT", "CFGDISP", "LOLLIS", "XHAIRS", "VELVECT", "FARPIND",
    "TARGDMGDISP", "SPINMAP", "TRGTCNT", "TEAMID", "PWRBAR", "CLOCK", "HUDLS", "CHAT",
};
// clang-format on

void ReadMask(std::string_view group_word, Line line) {
    for (int group = 0; group < kHudGroups; ++group) {
        if (!str_EqualNoCase(kGroupWords[group], group_word)) continue;
        uint8_t mask = 0;
        for (int level = 0; level <= kHudDetailNone; ++level) mask |= (Number(line, level + 1) != 0) << level;
        HudPos.declutter_masks[group] = mask;
    }
}

void ReadFile(std::string_view file, void (*read_line)(Line)) {
    const auto each_line = [&](const ParseTokens* line, int) {
        if (line) read_line(*line);
        return 0;
    };
    ParseASCIIFile(file, each_line, kTextSeed);
}

void LoadModel(HudFxModel& slot) {
    if (!slot.model && !slot.file.empty()) slot.model = modelgpm_LoadByName(slot.file);
}

}  // namespace

void hud_SetDeclutter(int32_t level) {
    const uint32_t bit = level >= 0 && level <= kHudDetailNone ? 1u << level : 0;
    for (int group = 0; group < kHudGroups; ++group) DeclutterFlags[group] = HudPos.declutter_masks[group] & bit;
}

void hud_FxDefKeyword(const ParseTokens& line) {
    if (line.Is(0, "3DIHud")) HudFxModels.instrument.file = line.Word(1);
    for (int i = 0; i < kHudPowerModels; ++i) {
        if (line.Is(0, "3DIPower" + std::to_string(i + 1))) HudFxModels.powers[i].file = line.Word(1);
    }
}

void hud_PosDefKeyword(const ParseTokens& line) {
    if (const auto group_word = str_PrefixNoCase(line.Word(0), "HUDDECLUT_")) return ReadMask(*group_word, line);
    if (const PosKey* key = def_FindWord(kPosKeys, line.Word(0)))
        std::visit([&](auto field) { Read(field, line); }, key->field);
}

void hud_ReadLayoutFiles() {
    ReadFile("hudfx.def", hud_FxDefKeyword);
    LoadModel(HudFxModels.instrument);
    std::ranges::for_each(HudFxModels.powers, LoadModel);
    g_block = {};
    ReadFile("hudpos.def", hud_PosDefKeyword);
}

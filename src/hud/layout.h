// hud/layout.h
//
// Where the elements of the head-up display stand, in which colours, and which of them show. "hudpos.def" says so, and
// is read at every mission's start (hud_LoadFxDef); what it does not name stays as it was. Places are units of the
// virtual screen (glib/screen.h).
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <string>

#include "core/types.h"
#include "glib/screen.h"
#include "glib/text/text_draw.h"

struct GpmModel;
struct ParseTokens;

// The groups of elements, in the order of their "HUDDECLUT_" lines. No element belongs to those without a name here.
enum class HudGroup {
    kBreath = 2,
    kWaypoint = 3,
    kHeight = 4,
    kHealth = 7,
    kWeapon = 8,
    kCrosshair = 13,
    kRadar = 17,
    kZone = 18,
    kTeam = 19,
    kPower = 20,
    kClock = 21,
    kSlotBar = 22,
    kChat = 23,
};
inline constexpr int kHudGroups = 24;
inline constexpr int32_t kHudDetailNone = 3;  // the last detail level; its masks say what a spectator sees

inline constexpr int kStanceIcons = 8;
inline constexpr int kSlotBarPlaces = 10;
inline constexpr int kHudPowerModels = 8;

struct HudTextPlace {
    GPoint at = {};
    bool hidden = false;
    HudAlign align = HudAlign::kLeft;
};

struct HudPicturePlace {
    std::string file;
    GPoint at = {};
};

// Where the file gives a corner and a size.
struct HudBox {
    int32_t x = 0, y = 0, width = 0, height = 0;
};

// After a change the weapon's and the stance's icons light up, and sink back to `base`.
struct HudFade {
    int32_t base = 0, peak = 0;  // alpha
    int32_t ticks = 0;
};

struct HudPositions {
    // The radar.
    gfx::Rect radar = {};
    bool goal_distance_hidden = false;
    HudTextPlace map_coords;

    // The weapon.
    HudTextPlace weapon_name, ammo_count;
    GPoint clip = {}, weapon_icon = {}, gear_text = {};
    HudFade fade;
    gfx::Rect heat = {};
    HudBox power;
    GPoint scope_range = {}, scope_zero = {}, scope_mag = {}, impact_distance = {};

    // The soldier.
    gfx::Rect health = {};
    std::array<HudPicturePlace, kStanceIcons> stances;
    GPoint stance_offset = {}, crew_offset = {}, cargo = {};
    HudPicturePlace parachute, armor, static_frame;
    HudTextPlace breath;

    // Flying.
    int32_t height_radius = 0, height_left = 0, height_right = 0, height_top = 0, height_length = 0;

    // The game.
    HudTextPlace waypoint, flag_carrier, team, player_count, game_info, zone_info, connection;
    GPoint clock = {}, paused = {};
    HudBox start_timer;
    std::array<GPoint, 3> network_icons = {{{4, 4}, {20, 4}, {52, 4}}};
    GPoint chat = {}, system_text = {}, orders = {}, spectator_label = {};
    GPoint objective_panels = {}, takeover_box = {};
    HudBox tip, tip_over_map;  // the size is that of the margins

    // The slot bar.
    bool slot_bar = false;
    std::string slot_bracket;
    HudPicturePlace slot_more;  // from the slot's corner
    GPoint slot_key = {};       // likewise
    std::array<GPoint, kSlotBarPlaces> slots = {};

    // Colours with an alpha ...
    Argb health_border = 0, heat_border = 0, height_color = 0, icon_color = 0;
    std::array<Argb, 3> health_colors = {};  // by HealthClass

    // ... and without.
    Argb text_color = 0, weapon_text_color = 0, blue_tag_color = 0, red_tag_color = 0;
    std::array<Argb, 3> tag_colors = {};  // by HealthClass

    std::string font_low, font_high;

    std::array<uint8_t, kHudGroups> declutter_masks = {};  // bit n: the group shows at detail level n
};
inline HudPositions HudPos;

// Which groups show at the present level; hud_SetDeclutter keeps it.
inline std::bitset<kHudGroups> DeclutterFlags;
inline bool hud_Shows(HudGroup group) { return DeclutterFlags[static_cast<size_t>(group)]; }

// "hudfx.def": the instrument that stands before the camera, and the icons of the items 3 to 10.
struct HudFxModel {
    std::string file;
    GpmModel* model = nullptr;
};
struct HudFxModelSet {
    HudFxModel instrument;
    std::array<HudFxModel, kHudPowerModels> powers;
};
inline HudFxModelSet HudFxModels;

// A line of either file. One whose keyword is unknown changes nothing.
void hud_FxDefKeyword(const ParseTokens& line);
void hud_PosDefKeyword(const ParseTokens& line);

// Reads both files, and loads the models that are not there yet. A missing file changes nothing.
void hud_ReadLayoutFiles();

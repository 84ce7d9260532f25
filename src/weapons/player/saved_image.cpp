// weapons/player/saved_image.cpp
#include "weapons/player/saved_image.h"

#include <algorithm>

#include "code/saved_fields.h"

namespace {

// Where each member lies. What is left out is written as 0 and not read: it belongs to the running program.
template <class Record, class Io>
void Layout(Record& p, Io& io) {
    io(0, p.dcb);
    io(20, p.special_slot, p.return_slot, p.class_counts, p.bucket_counts, p.location_id);
    io(1188, p.death_tick, p.wanted_slot, p.aimed, p.aimed_saved, p.want_crouch, p.want_prone);
    io(1216, p.radar_scale, p.map_scale, p.map_switch_a, p.map_switch_b);
    io(1236, p.display_bits, p.view_target, p.view_yaw, p.view_pitch);
    io(1252, p.hurt_level);  // the flashes behind it end with the saved moment
    io(1268, p.lock_warn);
    io(1276, p.weapon_loc, p.weapon_matrix, p.gun_offset);
    io.Bytes(1388, p.binocular_view, p.binoculars, p.binocular_raised, p.moving_keys);
    io(1392, p.jitter, p.nvg, p.nvg_gain, p.nvg_scoped, p.play_phase);
    io(1428, p.goal_count, p.goal, p.goal_list, p.map_cursor);
    io(1964, p.sight_dot, p.sway, p.session_mode);
    io(1988, p.marked, p.radio_tick);
    io(2092, p.fire_hold_tick, p.medic_wait, p.scope_range);
    io(12308, p.objective_bits, p.impact_point, p.impact_range, p.impact_spread);
    io(12340, p.absorb_pitch, p.saved_pitch);
    io(12368, p.centre_text, p.centre_text_tick);
}

}  // namespace

LocalPlayerImage player_WriteImage() {
    LocalPlayerImage image = {};
    SavedWriter writer(image);
    Layout(LocalPlayer, writer);
    return image;
}

bool player_ReadImage(const LocalPlayerImage& image) {
    LocalPlayerState read = {.slots = LocalPlayer.slots, .chosen_slot = LocalPlayer.chosen_slot};
    SavedReader reader(image);
    Layout(read, reader);
    if (!AsPerson(read.dcb)) return false;

    read.goal_count = std::clamp(read.goal_count, 0, kMaxGoals);
    read.wanted_slot = std::clamp(read.wanted_slot, 0, kWeaponCategories * kWeaponRanks - 1);
    read.nvg_gain = std::clamp(read.nvg_gain, 0, kMostNvgGain);
    read.sight_dot = std::clamp(read.sight_dot, 0, kSightDotSizes - 1);
    read.hurt_level = std::clamp(read.hurt_level, 0, kFullFlash);
    LocalPlayer = read;
    return true;
}

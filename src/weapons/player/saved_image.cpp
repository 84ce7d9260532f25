// weapons/player/saved_image.cpp
#include "weapons/player/saved_image.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "code/weapons/weapondef.h"
#include "weapons/local_player.h"

namespace {

// Where each member lies. What is left out is written as 0 and not read: it belongs to the running program.
template <class Record, class Io>
void Layout(Record& p, Io& io) {
    io(0, p.dcb);
    io(20, p.special_slot, p.return_slot, p.class_counts, p.bucket_counts, p.location_id);
    io(1188, p.death_tick, p.wanted_slot, p.aimed, p.aimed_saved, p.want_crouch, p.want_prone);
    io(1216, p.radar_scale, p.map_scale, p.map_switch_a, p.map_switch_b);
    io(1236, p.display_bits, p.view_target, p.view_yaw, p.view_pitch);
    io(1252, p.hurt_level, p.hit_flash, p.whiteout, p.fade_count, p.lock_warn);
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

// Both take members that follow each other from an offset. A switch, an object and a slot take a word each.
struct Writer {
    LocalPlayerImage image = {};
    size_t at = 0;

    template <class Plain>
    void Put(const Plain& value) {
        std::memcpy(&image[at], &value, sizeof value);
        at += sizeof value;
    }
    void Put(bool on) { Put<int32_t>(on); }
    void Put(DCB* object) { Put<uint32_t>(dcb_GetHandle(object)); }
    void Put(InvSlot* slot) { Put<int32_t>(slot && slot->weapon ? slot->weapon->SlotNumber() : 0); }
    template <size_t kCount>
    void Put(const std::array<DCB*, kCount>& objects) {
        for (DCB* object : objects) Put(object);
    }

    void operator()(size_t offset, const auto&... members) { at = offset, (Put(members), ...); }
    void Bytes(size_t offset, const auto&... switches) { at = offset, (Put<uint8_t>(switches), ...); }
};

struct Reader {
    ByteReader in;

    template <class Plain>
    void Get(Plain& value) {
        std::memcpy(&value, in.Take(sizeof value).data(), sizeof value);
    }
    void Get(bool& on) { on = in.I32() != 0; }
    void Get(DCB*& object) { object = dcb_FromHandle(static_cast<DcbHandle>(in.U32())); }
    void Get(InvSlot*& slot) {
        const uint32_t number = in.U32();
        slot = number != 0 && LocalPlayer.slots && number < LocalPlayer.slots->size() ? &(*LocalPlayer.slots)[number]
                                                                                      : nullptr;
    }
    template <size_t kCount>
    void Get(std::array<DCB*, kCount>& objects) {
        for (DCB*& object : objects) Get(object);
    }
    template <size_t kLength>
    void Get(FixedText<kLength>& text) {
        text = in.Text(kLength + 1);
    }

    void operator()(size_t offset, auto&... members) { in.Seek(offset), (Get(members), ...); }
    void Bytes(size_t offset, auto&... switches) { in.Seek(offset), ((switches = in.U8() != 0), ...); }
};

}  // namespace

LocalPlayerImage player_WriteImage() {
    Writer writer;
    Layout(LocalPlayer, writer);
    return writer.image;
}

bool player_ReadImage(const LocalPlayerImage& image) {
    LocalPlayerState read = {.slots = LocalPlayer.slots, .chosen_slot = LocalPlayer.chosen_slot};
    Reader reader = {ByteReader(image)};
    Layout(read, reader);
    if (!AsPerson(read.dcb)) return false;

    read.goal_count = std::clamp(read.goal_count, 0, kMaxGoals);
    read.wanted_slot = std::clamp(read.wanted_slot, 0, kWeaponCategories * kWeaponRanks - 1);
    read.nvg_gain = std::clamp(read.nvg_gain, 0, kMostNvgGain);
    read.sight_dot = std::clamp(read.sight_dot, 0, kSightDotSizes - 1);
    for (int32_t* flash : {&read.hurt_level, &read.hit_flash, &read.whiteout, &read.fade_count}) {
        *flash = std::clamp(*flash, 0, kFullFlash);
    }
    LocalPlayer = read;
    return true;
}

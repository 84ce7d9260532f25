// netgame/object_records.h
//
// A world object as a joining player's machine is told of it: what it is, where and how it stands, and whose it is.
// The host describes, a client makes the object anew. What moves, shoots or breaks has messages of its own from then
// on; whatever else may change is one of its traits, and the host tells everybody of those (server/object_changes.h).
#pragma once

#include <array>
#include <cstdint>
#include <tuple>

#include "code/dcb.h"
#include "mission/placement_rec.h"
#include "tarn/field_buffer.h"

// What an event, a script or a rule may change of an object while everybody looks on.
struct ObjectTraits {
    FlagSet<DcbFlag> flags;
    FlagSet<DcbFlag2> flags2;
    FlagSet<PlacementFlag> orders;  // of its placement record
    int16_t hit_points;
    int8_t team, home_team;
    int32_t own_scale;
    uint32_t hit_parts, hidden_parts;
    FixedText<31> name;
    int32_t carried_weight;             // of a soldier
    uint8_t parts_out;                  // a bit for each of its AI's attachments that is let out
    std::array<int32_t, 2> part_rates;  // how fast they move
    uint8_t turret;                     // its AI's: the yaw, in 256ths of a turn

    auto Parts() {
        return std::tie(flags, flags2, orders, hit_points, team, home_team, own_scale, hit_parts, hidden_parts, name,
                        carried_weight, parts_out, part_rates, turret);
    }
    void Fields(auto& io) {
        std::apply([&](auto&... parts) { io(parts...); }, Parts());
    }
};
inline constexpr size_t kObjectTraits = std::tuple_size_v<decltype(std::declval<ObjectTraits&>().Parts())>;
inline constexpr uint16_t kTraitsOfAi = 0b111 << (kObjectTraits - 3);  // in `which`: the last three

// Some of them: a bit of `which` for each part.
struct ChangedTraits {
    uint16_t which;
    ObjectTraits traits;

    void Fields(auto& io) {
        io(which);
        uint16_t bit = 1;
        const auto field = [&](auto& part) {
            if (which & bit) io(part);
            bit <<= 1;
        };
        std::apply([&](auto&... parts) { (field(parts), ...); }, traits.Parts());
    }
};

struct ObjectRecord {
    struct Door {
        uint8_t state;
        int32_t position;
        void Fields(auto& io) { io(state, position); }
    };

    DcbHandle handle;
    uint16_t type_id;
    FixVec3 pos;
    int32_t yaw, pitch, roll;
    ObjectTraits traits;
    int16_t group;
    int32_t ssn;
    DcbHandle parent, holder;
    uint8_t player_no;
    uint8_t gun_group, mount_index;
    uint8_t objective_no, budget;
    int16_t zone_radius;
    int32_t capture;

    // Soldiers.
    int32_t net_id;
    uint8_t char_class, voice;
    uint8_t weapon_index;  // a thing's too
    uint16_t avatar;

    // Things.
    FixedText<16> ai_name;
    std::array<DcbHandle, kSeatCount> riders;
    int16_t gun_yaw, gun_pitch;
    TarnList<Door, 32> doors;
    int32_t gun_rounds;  // of a weapon that lies about
    uint8_t break_state;
    int8_t lift_state;
    int32_t lift_height;

    // Markers.
    int32_t marker_key, target_key, name_no, location, bound_radius, wait;
    int16_t marker_mode, goal_event;
    std::array<uint8_t, 4> goal_teams;
    uint8_t goal_chain;
    FixedText<31> effect_name;

    void Fields(auto& io) {
        io(handle, type_id, pos, yaw, pitch, roll, traits, group, ssn, parent, holder, player_no, gun_group);
        io(mount_index, objective_no, budget, zone_radius, capture);
        switch (handle >> 12) {
            case 0: return io(net_id, char_class, voice, weapon_index, avatar);
            case 1:
            case 2:
                return io(ai_name, riders, gun_yaw, gun_pitch, doors, weapon_index, gun_rounds, break_state, lift_state,
                          lift_height);
            default:
                io(marker_key, target_key, name_no, location, bound_radius, wait, marker_mode, goal_event, goal_teams);
                io(goal_chain, effect_name);
        }
    }
};

// Of an object with an item.
ObjectRecord net_DescribeObject(const DCB& object);

// Makes the object in the slot that the host has it in, in place of what was there. Null when that cannot be. While a
// mission loads, its later steps complete it.
DCB* net_PlaceObject(const ObjectRecord& record);

// The same in the running game, where it is complete at once. What is there already stays; a soldier takes the record's
// class and looks.
void net_AddObject(const ObjectRecord& record);

// Whether the host means this object when he names it by that item. With his class a player's soldier becomes another
// item: he is the same all the same, and his own state dresses him.
bool net_IsSameObject(const DCB& object, uint16_t type_id);

// Those traits that no other message tells of; the rest is 0.
ObjectTraits net_LastingTraits(const DCB& object);
void net_TakeTraits(DCB& object, const ChangedTraits& changed);

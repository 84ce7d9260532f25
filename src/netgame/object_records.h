// netgame/object_records.h
//
// A world object as a joining player's machine is told of it: what it is, where and how it stands, and whose it is.
// The host describes, a client makes the object anew. What changes from then on travels in other messages.
#pragma once

#include <array>
#include <cstdint>

#include "code/dcb.h"
#include "tarn/field_buffer.h"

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
    FlagSet<DcbFlag> flags;
    FlagSet<DcbFlag2> flags2;
    int16_t hit_points;
    int8_t team, home_team;
    int16_t group;
    int32_t ssn;
    DcbHandle parent, holder;
    uint8_t player_no;
    uint8_t gun_group, mount_index;
    uint8_t objective_no, budget;
    int16_t zone_radius;
    int32_t capture;
    int32_t own_scale;
    uint32_t hit_parts, hidden_parts;
    FixedText<31> name;

    // Soldiers.
    int32_t net_id;
    uint8_t char_class, voice;
    uint8_t weapon_index;  // a thing's too
    uint16_t avatar;

    // Things.
    FixedText<16> ai_name;
    std::array<DcbHandle, kSeatCount> riders;
    TarnList<Door, 32> doors;
    int32_t gun_rounds;  // of a weapon that lies about
    uint8_t break_state;

    // Markers.
    int32_t marker_key, target_key, name_no, location, bound_radius, wait;
    int16_t marker_mode, goal_event;
    std::array<uint8_t, 4> goal_teams;
    uint8_t goal_chain;
    FixedText<31> effect_name;

    void Fields(auto& io) {
        io(handle, type_id, pos, yaw, pitch, roll, flags, flags2, hit_points, team, home_team, group, ssn, parent);
        io(holder, player_no, gun_group, mount_index, objective_no, budget, zone_radius, capture, own_scale, hit_parts);
        io(hidden_parts, name);
        switch (handle >> 12) {
            case 0: return io(net_id, char_class, voice, weapon_index, avatar);
            case 1:
            case 2: return io(ai_name, riders, doors, weapon_index, gun_rounds, break_state);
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

// The same in the running game, where it is complete at once.
void net_AddObject(const ObjectRecord& record);

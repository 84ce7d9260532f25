// mission/script/commands/tests.cpp
#include <algorithm>

#include "code/classes/anim_states.h"
#include "code/classes/doors.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "mission/areas.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/object_tests.h"
#include "mission/script/commands/routines.h"
#include "mission/script/voice.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

bool HasFired(size_t index) { return WacState.if_fired[index] != 0; }
int32_t Since(size_t index) { return WacState.ticks - WacState.if_time[index]; }

// The IF before this one, passing over those that lie deeper, has acted since this one did, and so long ago. While this
// one never has, an act in the first pass does not count, on purpose: scripts set up their world there.
bool FollowsPrevious(int32_t passes) {
    const size_t current = WacCells.current_if;
    for (size_t before = current; before-- > 0;) {
        if (WacNames.ifs[before].depth > WacNames.ifs[current].depth) continue;
        return HasFired(before) && WacState.if_time[before] > WacState.if_time[current] && Since(before) >= passes;
    }
    return false;
}

// With the IFs inside it.
bool ResetIf(size_t first) {
    const std::vector<WacIf>& ifs = WacNames.ifs;
    for (size_t i = first; i < ifs.size() && (i == first || ifs[i].depth > ifs[first].depth); ++i)
        WacState.if_fired[i] = WacState.if_time[i] = WacState.if_state[i] = 0;
    return first < ifs.size();
}

bool IsInArea(const DCB* object, int32_t id, bool with_height) {
    const MissionArea* area = id ? mission_FindArea(id) : nullptr;
    if (!area || !object || object->type_index == 0 || object->flags.Has(DcbFlag::kHidden)) return false;
    return area->HoldsFlat(object->loc.pos) && (!with_height || area->HoldsHeight(object->loc.pos));
}

int32_t LocationOf(const DCB& object) {
    if (const InteriorRef room = object.interior_refs[0]) {
        const DCB* building = dcb_Pool(PoolId::kStatics).Slot(collide_BuildingOf(room));
        return building && building->def ? building->def->sounds.music : 0;
    }
    const MissionZone* zone = mission_ZoneAt(object.loc.pos, ZoneKind::kLocation);
    return zone ? zone->value : 0;
}

bool IsRidden(const DCB& carrier) {
    for (const DCB& person : dcb_People()) {
        if (!person.flags.Has(DcbFlag::kDead) && mission_IsOn(person, carrier)) return true;
    }
    return false;
}

// Only the first door of the group's first door object counts.
bool IsDoorOpen(int32_t group) {
    for (const DCB& object : dcb_Statics()) {
        if (object.mission_group != group || object.ai_fn != door_Think) continue;
        const AnimState* door = animstate_OfDoor(object, 0);
        return door && door->state == PartState::kOpen;
    }
    return false;
}

bool IsWeapon(int32_t number) { return number >= 0 && number < kWacWeapons; }

bool BlockFire(int32_t weapon, bool blocked) {
    if (IsWeapon(weapon)) WacState.weapon_blocked[weapon] = blocked;
    return IsWeapon(weapon);
}

bool TakeUpSquadEvent(int32_t type) {
    for (size_t slot = 0; slot < kWacSquadSlots; ++slot) {
        if (WacState.squad_timer[slot] == 0 || WacState.squad_type[slot] != type) continue;
        WacCells.squad_slot = slot;
        WacCells.squad_object = WacState.squad_object[slot];
        WacCells.squad_sender = WacState.squad_sender[slot];
        return true;
    }
    return false;
}

int32_t ClearSquadEvent() {
    const size_t slot = WacCells.squad_slot;
    WacState.squad_object[slot] = WacState.squad_sender[slot] = WacState.squad_type[slot] = WacState.squad_timer[slot] =
        0;
    return WacCells.squad_object = WacCells.squad_sender = 0;
}

// clang-format off
constexpr WacNamedRoutine kRoutines[] = {
    // Time, and what the IFs have done.
    {"past",     [](int32_t passes) { return WacState.ticks >= passes; }},
    {"before",   [](int32_t passes) { return WacState.ticks < passes; }},
    {"ontick",   [](int32_t passes) { return WacState.ticks == passes; }},
    {"never",    [] { return !HasFired(WacCells.current_if); }},
    {"elapse",   [](int32_t passes) { return !HasFired(WacCells.current_if) || Since(WacCells.current_if) >= passes; }},
    {"previous", [] { return FollowsPrevious(INT32_MIN); }},
    {"chain",    [](int32_t passes) { return FollowsPrevious(passes); }},
    {"reset",    [](int32_t index) { return ResetIf(index); }},

    // Objects.
    {"SSNexists",   [](DCB&) { return true; }},
    {"SSNdead",     [](DCB& o) { return o.flags.Has(DcbFlag::kDead); }},
    {"SSNalive",    [](DCB& o) { return !o.flags.Has(DcbFlag::kDead); }},
    {"SSNwounded",  [](DCB& o) { return o.hit_points <= o.def->hit_points >> 1; }},
    {"SSNcritical", [](DCB& o) { return o.hit_points > 0 && o.hit_points <= o.def->critical_hp; }},
    {"SSNride",     [](DCB& o) { return IsRidden(o); }},
    {"SSNonSSN",    [](DCB& a, DCB& b) { return mission_IsOn(a, b); }},
    {"SSNnearSSN",  [](DCB& a, DCB& b, int32_t distance) { return mission_Distance(a, b) <= distance; }},
    {"SSNlosSSN",   [](DCB& a, DCB& b, int32_t distance) { return mission_HasLineTo(a, b, distance); }},
    {"SSNseesSSN",  [](DCB& a, DCB& b, int32_t distance) { return mission_Sees(a, b, distance); }},
    {"SSNarea",     [](DCB& o, int32_t area) { return IsInArea(&o, area, false); }},
    {"SSNarea3D",   [](DCB& o, int32_t area) { return IsInArea(&o, area, true); }},
    {"SSNloc",      [](DCB& o, int32_t number) { return !o.flags.Has(DcbFlag::kHidden) && LocationOf(o) == number; }},
    {"SSNLeadSSN2SSN", [](DCB& a, DCB& b, DCB& goal, int32_t lead) {
        return mission_Distance(b, goal) - mission_Distance(a, goal) > lead;
    }},

    // The local player.
    {"location",   [](int32_t number) { return LocalPlayer.dcb && LocalPlayer.location_id == number; }},
    {"area",       [](int32_t area) { return IsInArea(LocalPlayer.dcb, area, false); }},
    {"area3D",     [](int32_t area) { return IsInArea(LocalPlayer.dcb, area, true); }},
    {"outside",    [] { return LocalPlayer.dcb && LocalPlayer.dcb->interior_refs[0] == 0; }},
    {"meride",     [](DCB& o) { return mission_PlayerRides(o); }},
    {"meattached", [](DCB& o) { return mission_PlayerSitsIn(o); }},
    {"medrive",    [](DCB& o) { return mission_PlayerDrives(o); }},
    {"meongun",    [](DCB& o) { return mission_PlayerMans(o); }},

    // The mission.
    {"groupdead",  [](int32_t group) { return mission_IsGroupDead(group); }},
    {"groupalive", [](int32_t group) { return mission_IsGroup(group) && MissionGroups[group].living > 0; }},
    {"dooropen",   [](int32_t group) { return IsDoorOpen(group); }},
    {"event",      [](uint32_t number) { return number < MissionEvents.events.size() && MissionEvents.events[number].fired; }},

    // Flags.
    {"random",      [](int32_t chances) { return (WacCells.rnd = wac_RandomUpTo(chances) + 1) == 1; }},
    {"weaponfired", [](int32_t weapon) { return IsWeapon(weapon) && WacState.weapon_fired[weapon]; }},
    {"blockfire",   [](int32_t weapon, int32_t blocked) { return BlockFire(weapon, blocked); }},
    {"waveready",   [] { return !wac_IsSpeaking(); }},
    {"squadevent",  [](int32_t type) { return TakeUpSquadEvent(type); }},
    {"squadclear",  [] { return ClearSquadEvent(); }},

    // Values.
    {"eq",    [](int32_t a, int32_t b) { return a == b; }},
    {"ne",    [](int32_t a, int32_t b) { return a != b; }},
    {"lt",    [](int32_t a, int32_t b) { return a < b; }},
    {"gt",    [](int32_t a, int32_t b) { return a > b; }},
    {"le",    [](int32_t a, int32_t b) { return a <= b; }},
    {"ge",    [](int32_t a, int32_t b) { return a >= b; }},
    {"true",  [](int32_t a) { return a != 0; }},
    {"false", [](int32_t a) { return a == 0; }},
    {"load",  [](int32_t a) { return a; }},
    {"set",   [](int32_t& variable, int32_t value) { return variable = value; }},
    {"add",   [](int32_t& variable, int32_t value) { return variable += value; }},
    {"sub",   [](int32_t& variable, int32_t value) { return variable -= value; }},
    {"inc",   [](int32_t& variable) { return ++variable; }},
    {"dec",   [](int32_t& variable) { return --variable; }},
    {"store", [](int32_t& variable) { return variable = WacCells.result; }},
};
// clang-format on

}  // namespace

std::span<const WacNamedRoutine> wac_TestRoutines() { return kRoutines; }

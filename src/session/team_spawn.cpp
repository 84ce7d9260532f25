// session/team_spawn.cpp
#include "session/team_spawn.h"

#include <algorithm>
#include <array>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "netgame/net_game.h"

namespace {

constexpr int kTeamCount = 5;
constexpr int kLastSlot = 30;
constexpr int kSlotBits = 0x1F;  // of DCB::objective_no

struct SpawnEntry {
    const DCB* object;
    int order;
};

struct TeamSlots {
    SlotMask mask;  // where it has a point, as of the last count
    int base_slot;  // 0 = it has no base
};

struct TeamSpawnLists {
    std::array<TeamSlots, kTeamCount> teams{};
    std::vector<SpawnEntry> entries;  // in the order they were added
};

TeamSpawnLists g_lists;

struct BaseMarker {
    int32_t type_id;
    int team;
};

constexpr BaseMarker kBaseMarkers[] = {
    {6003, 1}, {6096, 1}, {6004, 2}, {6097, 2}, {6090, 3}, {6098, 3}, {6091, 4}, {6099, 4},
};

bool IsCounted(int team) { return team >= 0 && team < kTeamCount; }

TeamSlots SlotsOf(int team) { return IsCounted(team) ? g_lists.teams[team] : TeamSlots{}; }

int SlotOf(const DCB& object) { return object.objective_no & kSlotBits; }

SlotMask SlotBit(const DCB& object) { return SlotMask{1} << SlotOf(object); }

void NoteInTeamMask(const DCB& object) {
    if (IsCounted(object.team)) g_lists.teams[object.team].mask |= SlotBit(object);
}

template <typename Test>
SlotMask SlotsWhere(Test test) {
    SlotMask mask = 0;
    for (const SpawnEntry& entry : g_lists.entries) {
        if (test(*entry.object)) mask |= SlotBit(*entry.object);
    }
    return mask;
}

SlotMask SlotsWithOthers(int team) {
    return SlotsWhere([&](const DCB& point) { return point.team != team; });
}

}  // namespace

void spawn_Rebuild() {
    spawn_Clear();
    for (const DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (marker.def && SlotOf(marker) != 0) g_lists.teams[spawn_TeamOfBase(marker)].base_slot = SlotOf(marker);
    }
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            const bool changes_hands = object.def && object.def->attrib.Has(ItemAttrib::kChangeTeam);
            if (changes_hands && !object.flags.Has(DcbFlag::kHidden)) spawn_Add(object);
        }
    }
    spawn_AssignOrders();
}

void spawn_Clear() { g_lists = {}; }

void spawn_Add(DCB& object) {
    if (SlotOf(object) < 1 || SlotOf(object) > kLastSlot || spawn_FindEntry(&object)) return;
    g_lists.entries.push_back({&object, 0});
    NoteInTeamMask(object);
}

void spawn_Remove(const DCB& object) {
    if (std::erase_if(g_lists.entries, [&](const SpawnEntry& entry) { return entry.object == &object; }) != 0)
        spawn_BuildTeamMasks();
}

void spawn_AssignOrders() {
    std::array<int, kSlotBits + 1> later_in_slot{};
    for (auto entry = g_lists.entries.rbegin(); entry != g_lists.entries.rend(); ++entry) {
        entry->order = later_in_slot[SlotOf(*entry->object)]++;
    }
}

void spawn_BuildTeamMasks() {
    for (TeamSlots& team : g_lists.teams) team.mask = 0;
    for (const SpawnEntry& entry : g_lists.entries) NoteInTeamMask(*entry.object);
}

int spawn_TeamOfBase(const DCB& marker) {
    if (!marker.def) return 0;
    const auto base = std::ranges::find(kBaseMarkers, marker.def->type_id, &BaseMarker::type_id);
    return base == std::end(kBaseMarkers) ? 0 : base->team;
}

int spawn_CountTeam(int team) {
    return static_cast<int>(
        std::ranges::count_if(g_lists.entries, [&](const SpawnEntry& entry) { return entry.object->team == team; }));
}

std::optional<int> spawn_AllSameTeam() {
    const bool won_by_holding =
        NetGame.game_type == GameType::kAdvanceAndSecure || NetGame.game_type == GameType::kConquerAndControl;
    if (!won_by_holding || g_lists.entries.empty()) return std::nullopt;

    const int team = g_lists.entries.front().object->team;
    return SlotsWithOthers(team) == 0 ? std::optional(team) : std::nullopt;
}

SlotMask spawn_TeamMask(int team) {
    return SlotsWhere([&](const DCB& point) { return point.team == team; }) & ~SlotsWithOthers(team);
}

std::optional<SpawnPlace> spawn_FindEntry(const DCB* object) {
    const auto entry = std::ranges::find(g_lists.entries, object, &SpawnEntry::object);
    if (entry == g_lists.entries.end()) return std::nullopt;
    return SpawnPlace{SlotOf(*object), entry->order};
}

bool spawn_CanUse(const DCB* object, int team) {
    if (!spawn_FindEntry(object) || NetGame.game_type == GameType::kConquerAndControl) return true;

    const TeamSlots own = SlotsOf(team);
    const SlotMask slot = SlotBit(*object);
    if (SlotOf(*object) == own.base_slot || (own.mask & slot)) return object->team != team;

    const SlotMask neighbours = slot << 1 | slot >> 1;
    return (own.mask & neighbours & ~SlotsWithOthers(team)) != 0;
}

int spawn_FirstUsable(int team) {
    for (const SpawnEntry& entry : g_lists.entries) {
        if (spawn_CanUse(entry.object, team)) return SlotOf(*entry.object);
    }
    return 0;
}

bool spawn_CanTeamUse(int team, const DCB* object) {
    const int opponent = team == 1 ? 2 : 1;
    const SlotMask before = SlotsOf(opponent).mask;
    spawn_BuildTeamMasks();
    if (spawn_FindEntry(object) && !(before & SlotBit(*object))) return false;
    return SlotsOf(opponent).mask == before;
}

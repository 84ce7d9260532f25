// loop/saves/saved_world.cpp
#include "loop/saves/saved_world.h"

#include <algorithm>

#include "audio/music.h"
#include "code/ammo/ammodef.h"
#include "code/classes/anim_states.h"
#include "code/saved_fields.h"
#include "effects/weather.h"
#include "hud/context.h"
#include "loop/saves/saved_player.h"
#include "mission/events/events.h"
#include "mission/events/reinforcements.h"
#include "mission/events/relations.h"
#include "mission/groups.h"
#include "mission/script/script_state.h"
#include "mission/script/values.h"
#include "render/lights/lights.h"
#include "server/rules/mission_counters.h"
#include "session/session.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/rounds.h"

namespace {

constexpr size_t kDoorStates = 38400;  // more than the table of doors has
constexpr size_t kRoundBytes = 76;
constexpr size_t kInsertionBytes = 48, kInsertionsBytes = 416;
constexpr uint8_t kMostSaves = 9;

// Events

void WriteEvents(SaveBytes& out) {
    for (const MissionEvent& event : MissionEvents.events) save_Append(out, save_BytesOf(event));
}

// Which triggers and actions are an event's own stays as the mission has it.
void RestoreEvents(const FoundSection& found) {
    for (size_t i = 0; i < found.count; ++i) {
        MissionEvent& event = MissionEvents.events[i];
        const MissionEvent saved = found.As<MissionEvent>(i);
        event.rearm_timer = saved.rearm_timer;
        event.action_timer = saved.action_timer;
        event.fired = saved.fired;
    }
}

// Groups

constexpr size_t kGroupBytes = 48;

void WriteGroups(SaveBytes& out) {
    for (const MissionGroup& group : MissionGroups) {
        save_Append(out, save_BytesOf(group));
        out.resize(out.size() + kGroupBytes - sizeof group);
    }
}

void RestoreGroups(const FoundSection& found) {
    if (found.record_bytes != kGroupBytes) return;  // an old file has none
    for (size_t i = 0; i < found.count; ++i) MissionGroups[i] = found.As<MissionGroup>(i);
}

// Doors

PartState AtRest(PartState state) {
    return state == PartState::kOpening || state == PartState::kOpen ? PartState::kOpen : PartState::kClosed;
}

void WriteDoors(SaveBytes& out) {
    const size_t end = out.size() + kDoorStates;
    for (const AnimState& slot : animstate_Slots())
        out.push_back(slot.object ? static_cast<uint8_t>(AtRest(slot.state)) : 0);
    out.resize(end);
}

void RestoreDoors(const FoundSection& found) {
    for (size_t i = 0; AnimState & slot : animstate_Slots()) {
        const PartState state = AtRest(PartState{found.bytes[i++]});
        if (!slot.object) continue;
        slot.state = state;
        slot.position = state == PartState::kOpen ? kPartFullyOpen : 0;
    }
}

// Rounds in flight

struct SavedRound {
    DCB* owner = nullptr;
    int32_t team = 0;
    int32_t ammo = 0, ammo_type = 0;
    FlagSet<AmmoFlag> flags = {};
    int32_t max_life = 0, life = 0;
    Placement loc = {};
    FixVec3 vel = {};
    SpinRates spin = {};
};

void Layout(auto&& r, auto& io) {
    io(0, r.owner, r.team, r.ammo, r.flags, r.max_life, r.loc, r.vel, r.spin, r.life, r.ammo_type);
}

void WriteRounds(SaveBytes& out) {
    for (const RoundSlot& round : rounds_GetTable()) {
        if (!rounds_IsActive(round)) continue;
        std::array<uint8_t, kRoundBytes> record = {};
        SavedWriter writer(record);
        Layout(SavedRound{round.holder, round.holder ? round.holder->team : kNoTeam, round.ammo_type, round.ammo_type,
                          round.ammo_flags, round.max_life, round.think_timer, round.loc, round.vel, round.spin},
               writer);
        save_Append(out, record);
    }
}

// Pellets are gone in a moment, and firing one would fire the whole cartridge.
bool FliesAlone(int32_t ammo) {
    const FlagSet<AmmoFlag> others = {AmmoFlag::kShotgun, AmmoFlag::kClaymore, AmmoFlag::kInstantKillZone,
                                      AmmoFlag::kDetonateSatchels, AmmoFlag::kDesignateTarget};
    return ammo >= 0 && ammo < std::ssize(ammo_Defs()) && !ammo_GetDef(ammo).flags.HasAny(others);
}

void RestoreRound(const SavedRound& saved) {
    DCB* owner = saved.owner;
    if (!owner || !owner->def || !FliesAlone(saved.ammo_type) || saved.life <= 0) return;
    const auto [recoil, flags] = std::pair(owner->recoil, owner->flags);  // he has felt the shot already
    RoundSlot* round = rounds_Fire({.loc = saved.loc, .shooter = owner, .ammo = saved.ammo_type, .no_scatter = true});
    owner->recoil = recoil;
    owner->flags = flags;
    if (!round) return;
    round->ammo_flags = saved.flags;
    round->max_life = std::max(saved.max_life, saved.life);
    round->think_timer = saved.life;
    round->vel = saved.vel;
    round->spin = saved.spin;
}

void RestoreRounds(const FoundSection& found) {
    for (size_t i = 0; i < found.count; ++i) {
        SavedRound saved;
        SavedReader reader(found.Record(i));
        Layout(saved, reader);
        RestoreRound(saved);
    }
}

// Blocks with a keeper of their own

void WriteMusic(SaveBytes& out) { save_Append(out, save_BytesOf(music_SaveState())); }
void RestoreMusic(const FoundSection& found) { music_RestoreState(found.As<MusicState>()); }
void WriteHud(SaveBytes& out) { save_Append(out, hud_SaveState()); }
void RestoreHud(const FoundSection& found) { hud_LoadState(found.bytes); }

void WriteSky(SaveBytes& out) {
    Environment sky = EnvDef;
    sky.saved_precipitation = static_cast<int32_t>(weather_PrecipType);
    save_Append(out, save_BytesOf(sky));
}

void RestoreSky(const FoundSection& found) {
    env_Restore(found.As<Environment>());
    weather_SetType(static_cast<Precipitation>(EnvDef.saved_precipitation));
}

void WriteLights(SaveBytes& out) { save_Append(out, save_BytesOf(light_SaveSwitches())); }
void RestoreLights(const FoundSection& found) { light_RestoreSwitches(found.As<LightSwitches>()); }

void WriteCounters(SaveBytes& out) {
    MissionCounterBlock saved = MissionCounters;
    saved.has_fixed_gain = AutoGainSwitch == 0;
    saved.forced_anim = wac_ForcedAnim;
    saved.color_fade = WacCells.color_fade;
    save_Append(out, save_BytesOf(saved));
}

void RestoreCounters(const FoundSection& found) {
    MissionCounters = found.As<MissionCounterBlock>();
    MissionCounters.saves_allowed = std::clamp<uint8_t>(MissionCounters.saves_allowed, 1, kMostSaves);
    MissionCounters.saves_left = std::min(MissionCounters.saves_left, MissionCounters.saves_allowed);
    ++MissionCounters.loads_done;
    AutoGainSwitch = !MissionCounters.has_fixed_gain;
    wac_ForcedAnim = MissionCounters.forced_anim;
    WacCells.color_fade = MissionCounters.color_fade;
    MissionRun.blue_kills = MissionCounters.stats.team_units[0];
    MissionRun.green_kills = MissionCounters.stats.friendly_units[0];
}

// Reinforcements

struct SavedInsertion {
    DCB *caller = nullptr, *trooper_a = nullptr, *trooper_b = nullptr, *transport = nullptr;
    FixVec3 destination = {};
    int32_t heading = 0;
    InsertionState state = InsertionState::kFinished;
    bool started = false, reached = false;
    int32_t deadline = 0;
};

void Layout(auto&& i, auto& io, size_t at) {
    io(at, i.caller, i.trooper_a, i.trooper_b, i.transport, i.destination, i.heading, i.state, i.started, i.reached,
       i.deadline);
}

InsertionMember MemberOf(const DCB* object) {
    return object ? InsertionMember{dcb_GetHandle(object), object->ssn, object->type_index} : InsertionMember{};
}

void WriteInsertions(SaveBytes& out) {
    const InsertionTable table = event_InsertionsSave();
    std::array<uint8_t, kInsertionsBytes> record = {};
    SavedWriter writer(record);
    for (size_t i = 0; const InsertionSlot& slot : table.slots) {
        const auto object = [](const InsertionMember& member) { return dcb_FromHandle(member.handle); };
        Layout(
            SavedInsertion{object(slot.caller), object(slot.trooper_a), object(slot.trooper_b), object(slot.transport),
                           slot.destination, slot.heading, slot.state, slot.started, slot.reached, slot.deadline},
            writer, kInsertionBytes * i++);
    }
    writer(kInsertionBytes * kMaxInsertions, table.count);
    save_Append(out, record);
}

void RestoreInsertions(const FoundSection& found) {
    InsertionTable table;
    SavedReader reader(found.bytes);
    for (size_t i = 0; InsertionSlot & slot : table.slots) {
        SavedInsertion saved;
        Layout(saved, reader, kInsertionBytes * i++);
        slot = {MemberOf(saved.caller),
                MemberOf(saved.trooper_a),
                MemberOf(saved.trooper_b),
                MemberOf(saved.transport),
                saved.destination,
                saved.heading,
                saved.state,
                saved.started,
                saved.reached,
                saved.deadline};
    }
    reader(kInsertionBytes * kMaxInsertions, table.count);
    event_InsertionsLoad(table);
}

// What is stored as it lies in memory.
WorldSection Table(size_t number, void* table, size_t record_bytes, size_t records) {
    return {number, record_bytes, records, {static_cast<uint8_t*>(table), record_bytes * records}};
}

WorldSection Words(size_t number, auto& table) {
    return Table(number, &table, sizeof(uint32_t), sizeof table / sizeof(uint32_t));
}

}  // namespace

std::vector<WorldSection> save_WorldSections() {
    auto& [spotting, engaging, damaging, group_progress, object_progress] = MissionRelations;
    return {
        Words(22, group_progress),
        Words(23, object_progress),
        Words(7, spotting.group_group),
        Words(8, engaging.group_group),
        Words(9, damaging.group_group),
        Words(10, spotting.object_group),
        Words(11, engaging.object_group),
        Words(12, damaging.object_group),
        Words(13, spotting.group_object),
        Words(14, engaging.group_object),
        Words(15, damaging.group_object),
        Words(16, spotting.object_object),
        Words(17, engaging.object_object),
        Words(18, damaging.object_object),
        {19, sizeof(MissionEvent), MissionEvents.events.size(), {}, WriteEvents, RestoreEvents},
        Table(20, MissionEvents.triggers.data(), sizeof(MissionTrigger), MissionEvents.triggers.size()),
        Table(21, MissionEvents.actions.data(), sizeof(MissionAction), MissionEvents.actions.size()),
        {25, kGroupBytes, kMissionGroups, {}, WriteGroups, RestoreGroups, true},
        {24, 1, kDoorStates, {}, WriteDoors, RestoreDoors},
        {6, kRoundBytes, kMaxRounds, {}, WriteRounds, RestoreRounds, true},
        {kCountersSection, sizeof MissionCounters, 1, {}, WriteCounters, RestoreCounters},
        Table(27, &WacState, sizeof WacState, 1),
        {29, kInsertionsBytes, 1, {}, WriteInsertions, RestoreInsertions},
        {28, sizeof(MusicState), 1, {}, WriteMusic, RestoreMusic},
        {31, sizeof(HudSavedState), 1, {}, WriteHud, RestoreHud},
        {32, sizeof(Environment), 1, {}, WriteSky, RestoreSky},
        {36, sizeof(LightSwitches), 1, {}, WriteLights, RestoreLights},
        {34, kSavedHandOverBytes, 1, {}, save_WriteHandOver, save_RestoreHandOver, true},
    };
}

void save_WriteSection(const WorldSection& section, SaveBytes& out) {
    section.write ? section.write(out) : save_Append(out, section.table);
}

void save_RestoreSection(const WorldSection& section, const FoundSection& found) {
    if (section.restore) return section.restore(found);
    std::ranges::copy(found.bytes, section.table.begin());
}

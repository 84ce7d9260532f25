// mission/events/events.cpp
//
// Loading the events, and when each is run. What they ask is in triggers.cpp, what they do in actions.cpp.
#include "mission/events/events.h"

#include <algorithm>

#include "code/dcb.h"
#include "code/objects/mission_queries.h"
#include "mission/areas.h"
#include "mission/dialogs.h"
#include "mission/events/relations.h"
#include "netgame/net_game.h"
#include "session/input/input_record.h"
#include "weapons/local_player.h"
#include "weapons/player/goals.h"

namespace {

// An event's turn comes in every fourth tick of 16 ms.
constexpr size_t kPhases = 4;
constexpr int kTurnMilliseconds = 64;

size_t g_phase = 0;

template <class Record>
bool ReadRecords(ByteReader& in, size_t count, const char* name, MemArray<Record>& records) {
    if (count > in.Left() / sizeof(Record)) return false;
    records = mem_AllocArray<Record>(count, name);
    for (Record& record : records) record = in.Read<Record>();
    return static_cast<bool>(records);
}

std::span<DCB* const> PlayersGoals() { return std::span(LocalPlayer.goal_list).first(LocalPlayer.goal_count); }

// Null for one that is unknown or has no extent.
const MissionArea* UsableArea(int32_t id) {
    const MissionArea* area = mission_FindArea(id);
    return area && area->min_x != area->max_x && area->min_y != area->max_y ? area : nullptr;
}

int32_t* AreaIdOf(MissionTrigger& trigger) {
    const bool about_subject =
        trigger.category == TriggerCategory::kGroup || trigger.category == TriggerCategory::kObject;
    if (about_subject && SubjectCondition{trigger.condition} == SubjectCondition::kInArea) return &trigger.param2;
    const bool about_player = trigger.category == TriggerCategory::kPlayer;
    return about_player && PlayerCondition{trigger.condition} == PlayerCondition::kSatchelInArea ? &trigger.param1
                                                                                                 : nullptr;
}

void ResolveTriggerArea(MissionTrigger& trigger) {
    int32_t* const id = AreaIdOf(trigger);
    if (!id) return;
    if (const MissionArea* area = UsableArea(*id))
        *id = static_cast<int32_t>(area - mission_Areas().data());
    else
        trigger = {trigger.flags};
}

void ResolveActionArea(MissionAction& action) {
    if (action.type != ActionType::kChangeSideOneInArea && action.type != ActionType::kChangeSideTwoInArea) return;
    const MissionArea* area = UsableArea(action.param1);
    if (!area)
        action.type = ActionType::kNone;
    else
        action = {0, action.type, action.subtype, area->min_x, action.param2, area->min_y, area->max_x, area->max_y};
}

// Nothing when the run leaves its array.
template <class Record>
std::optional<std::span<const Record>> RunOf(const MemArray<Record>& records, size_t first, int count) {
    if (count <= 0) return std::span<const Record>();
    if (first + count > records.size()) return std::nullopt;
    return std::span(records.data() + first, count);
}

auto ActionsOf(const MissionEvent& event) {
    return RunOf(MissionEvents.actions, event.first_action, event.action_count);
}

// True when it runs out now. It counts as a signed number, so that the longest delays run out at once.
bool CountDown(uint16_t& timer) {
    if (timer == 0) return false;
    timer = static_cast<uint16_t>(std::max<int16_t>(static_cast<int16_t>(timer - kTurnMilliseconds), 0));
    return timer == 0;
}

void Act(const MissionEvent& event) {
    for (const MissionAction& action : ActionsOf(event).value_or(std::span<const MissionAction>()))
        event_DoAction(action);
    event_NotifyFired(event);
}

void Fire(MissionEvent& event) {
    input_KeyEventMask = MissionEvents.keys_left;
    event.fired = true;
    event.action_timer = event.action_delay;
    if (event.action_delay == 0) Act(event);
    if (!event.flags.Has(EventFlag::kRearm)) return;
    event.rearm_timer = event.rearm_delay;
    if (event.rearm_delay == 0) event.fired = false;
}

void RunAllWith(EventFlag flag) {
    for (MissionEvent& event : MissionEvents.events) {
        if (event.flags.Has(flag)) event_Run(event);
    }
}

}  // namespace

bool event_Load(ByteReader& in) {
    event_Free();
    const size_t events = in.U32(), triggers = in.U32(), actions = in.U32();
    if (!in.Ok() || !ReadRecords(in, events, "Events", MissionEvents.events) ||
        !ReadRecords(in, triggers, "Triggers", MissionEvents.triggers) ||
        !ReadRecords(in, actions, "Actions", MissionEvents.actions)) {
        event_Free();
        return false;
    }
    std::ranges::for_each(MissionEvents.triggers, ResolveTriggerArea);
    std::ranges::for_each(MissionEvents.actions, ResolveActionArea);
    MissionEvents.parity = !MissionEvents.parity;
    g_phase = 0;
    return true;
}

void event_Free() {
    MissionEvents = {.parity = MissionEvents.parity};
    MissionRelations = {};
}

void event_Frame() {
    if (g_phase == 0)
        MissionEvents.rounds_outside = mission_PlayerOutsideAreas() ? MissionEvents.rounds_outside + 1 : 0;
    const size_t share = (MissionEvents.events.size() + kPhases - 1) / kPhases;
    for (size_t i = g_phase * share; i < (g_phase + 1) * share && i < MissionEvents.events.size(); ++i) {
        MissionEvent& event = MissionEvents.events[i];
        if (!event.flags.HasAny({EventFlag::kAtStart, EventFlag::kAtLeave})) event_Run(event);
    }
    g_phase = (g_phase + 1) % kPhases;
}

void event_RunStartEvents() { RunAllWith(EventFlag::kAtStart); }
void event_RunFlaggedEvents() { RunAllWith(EventFlag::kAtLeave); }

void event_Run(MissionEvent& event) {
    if (event.action_timer == 0 && event.rearm_timer == 0) {
        if (!event.fired && event_TestTriggers(event)) Fire(event);
        return;
    }
    if (CountDown(event.action_timer)) Act(event);
    if (CountDown(event.rearm_timer)) event.fired = false;
}

bool event_TestTriggers(const MissionEvent& event) {
    MissionEvents.keys_left = input_KeyEventMask;
    const auto triggers = RunOf(MissionEvents.triggers, event.first_trigger, event.trigger_count);
    if (!triggers || !ActionsOf(event)) return false;

    bool holds = true;
    FlagSet<TriggerFlag> before = {};
    for (const MissionTrigger& trigger : *triggers) {
        const bool next = event_TestTrigger(trigger) != trigger.flags.Has(TriggerFlag::kNot);
        holds = before.Has(TriggerFlag::kOr)    ? holds || next
                : before.Has(TriggerFlag::kXor) ? holds != next
                                                : holds && next;
        before = trigger.flags;
    }
    return holds;
}

void event_NotifyFired(const MissionEvent& event) {
    if (!NetGame.is_host) return;
    const ptrdiff_t number = &event - MissionEvents.events.data();
    const std::span<DCB* const> goals = PlayersGoals();
    for (size_t i = 0; i < goals.size(); ++i) {
        if (!goals[i] || number == 0 || goals[i]->goal_claim != number) continue;
        goals[i]->goal_done = true;
        for (size_t before = i; before-- > 0 && goals[before] && goals[before]->goal_chain;)
            goals[before]->goal_done = true;
    }
    player_CurrentGoal();
}

void event_RestoreOutcomes() {
    const std::span<DCB* const> goals = PlayersGoals();
    const auto current = std::ranges::find(goals, LocalPlayer.goal);
    if (current != goals.end()) {
        for (DCB* passed : std::span(goals.begin(), current)) {
            if (passed) passed->goal_done = true;
        }
    }
    for (const MissionEvent& event : MissionEvents.events) {
        if (!event.fired || event.action_timer != 0) continue;
        event_NotifyFired(event);
        for (const MissionAction& action : ActionsOf(event).value_or(std::span<const MissionAction>())) {
            if (action.type == ActionType::kPlayDialog) dlgmgr_MarkFinished(action.param1);
        }
    }
}

bool event_HasReinforcements() {
    return std::ranges::any_of(MissionEvents.actions, [](const MissionAction& action) {
        const Reinforcement kind{action.subtype};
        return action.type == ActionType::kReinforce &&
               (kind == Reinforcement::kParadrop || kind == Reinforcement::kInsertion);
    });
}

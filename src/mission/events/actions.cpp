// mission/events/actions.cpp
#include <utility>

#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "audio/sound_effects.h"
#include "code/items/itemdef.h"
#include "code/objects/mission_actions.h"
#include "code/objects/mission_queries.h"
#include "code/objects/search.h"
#include "effects/effect_instance.h"
#include "hud/context.h"
#include "hud/hud.h"
#include "hud/mission_messages.h"
#include "mission/events/events.h"
#include "mission/events/reinforcements.h"
#include "mission/events/relations.h"
#include "mission/mission_header.h"
#include "mission/object_deeds.h"
#include "mission/object_record.h"
#include "mission/script/command_table.h"
#include "mission/script/script_messages.h"
#include "mission/script/script_state.h"
#include "netgame/net_game.h"
#include "render/lights/lights.h"
#include "server/host.h"
#include "server/objects.h"
#include "server/players/teams.h"
#include "server/rules/mission_counters.h"
#include "session/game_text.h"
#include "session/input/input_record.h"
#include "weapons/local_player.h"

namespace {

using enum PoolId;

constexpr int32_t kPointsInAUnit = 100;

// In the order of their four action types.
constexpr int16_t DCB::*kTargetKeys[] = {&DCB::key_obj2, &DCB::key_obj1, &DCB::key_player2, &DCB::key_player1};

// Group 0 and key 0 name nothing.
void ForGroup(std::initializer_list<PoolId> pools, int32_t group, auto change) {
    if (group != 0) dcb_ForEachInGroup(pools, group, change);
}

void ForObject(std::initializer_list<PoolId> pools, int32_t ssn, auto change) {
    if (DCB* object = ssn ? dcb_FindByKeyInPools(pools, ssn) : nullptr) change(*object);
}

bool IsCondition(int32_t number) { return number >= 1 && number <= kMissionConditions; }

void MeetWinCondition(int32_t number) {
    if (!IsCondition(number) || MissionEvents.wins_met >> number & 1) return;
    MissionEvents.wins_met |= 1u << number;
    server_CountEventScore(kPointsInAUnit * BmsHeader.win_points[number - 1]);
    const std::string key = event_WinTextKey(number);
    const char* text = text_GetExtra("WinConditions", key);
    if (!Server.mission_ended) hud_ShowSystemMessage(text, 1, key);
    if (BmsHeader.final_wins >> (number - 1) & 1) hud_SetMissionResult(text, true);
}

// Unlike a win, a loss is told each time, and decides nothing after the end, on purpose.
void MeetLoseCondition(int32_t number) {
    if (!IsCondition(number)) return;
    MissionEvents.losses_met |= 1u << number;
    if (Server.mission_ended) return;
    const std::string key = text_Format("STRLOSEMSG%03i", {BmsHeader.lose_texts[number - 1]});
    const char* text = text_GetExtra("LoseConditions", key);
    hud_ShowSystemMessage(text, 0, key);
    hud_SetLoseMessage(text);
    if (BmsHeader.final_losses >> (number - 1) & 1) hud_SetMissionResult(text, false);
}

void ShowDirective(int32_t number, bool shown, bool to_win) {
    if (!IsCondition(number)) return;
    event_NoteDirective(number, shown, to_win);
    hud_AnnounceObjective(shown, number, to_win, to_win);
    const DCB* player = LocalPlayer.dcb;  // guests read of it, and hear nothing
    if (shown && to_win && player) sfx_Play3DFull(player, sfx_NamedSound("NEW_GOAL"), player->loc.pos);
}

void ChangeVariable(VariableChange change, uint32_t number, int32_t value) {
    if (number >= WacState.v.size()) return;
    int32_t& variable = WacState.v[number];
    switch (change) {
        case VariableChange::kSet: variable = value; break;
        case VariableChange::kAdd: variable += value; break;
        case VariableChange::kSubtract: variable -= value; break;
        case VariableChange::kIncrement: ++variable; break;
        case VariableChange::kDecrement: --variable; break;
    }
}

// A dedicated server plays them too: its guests hear each line, and the plot may wait for the end.
void PlayDialog(int32_t number, bool after_the_end) {
    if (after_the_end || !Server.mission_ended) sfx_PlayDialogueLine(number);
}

void ChangeInterface(InterfaceChange change, uint32_t timer, int32_t value) {
    if (change == InterfaceChange::kForgetKeyEvents) input_KeyEventMask = 0;
    if (change != InterfaceChange::kHudGroup || timer - 1 >= HudTimers.size()) return;
    HudTimers[timer - 1] = value;
    hud_SetDeclutter(0);  // not the level that the player has chosen, on purpose
}

// The fallen stay in their group. Its total stays, too, on purpose: whoever leaves it counts as a loss.
void MergeGroup(int32_t from, int32_t into) {
    ForGroup({kStatics, kPeople, kVehicles}, from, [into](DCB& member) {
        if (!AsPerson(&member) || !member.flags.Has(DcbFlag::kDead)) member.mission_group = static_cast<int16_t>(into);
    });
    mission_CountGroupsAlive();
}

void MoveToGroup(int32_t ssn, int32_t group) {
    ForObject({kPeople, kVehicles, kStatics}, ssn,
              [group](DCB& object) { object.mission_group = static_cast<int16_t>(group); });
    mission_CountGroupsAlive();
}

// Those of group 0 are all that have none, on purpose.
void MoveDoors(int32_t group, ThinkEvent event) {
    for (const PoolId pool : {kStatics, kVehicles}) mission_MoveDoors(pool, group, event);
}

void ForgetProgress(auto& table, uint32_t row) {
    if (row < table.size()) table[row] = {};
}

// On every machine, as by the script.
void StartEffect(int32_t marker_key) {
    wac_SendCommand(*wac_FindCommand("targetfx"), {.values = {marker_key}});
    event_StartFlyover(marker_key);
}

void SwitchLights(int32_t group, bool on) {
    light_SetGroupSwitch(on, group);
    server_SendLightSwitches();
}

void Reinforce(Reinforcement kind, int32_t caller, int32_t marker) {
    if (kind == Reinforcement::kParadrop) event_StartParadrop(caller, marker);
    if (kind == Reinforcement::kInsertion) event_StartInsertion(caller, marker);
}

// Nothing for an action of any other type.
void SetTargetKey(ActionType type, int32_t whose, int32_t key) {
    const uint32_t which = static_cast<uint32_t>(type) - static_cast<uint32_t>(ActionType::kFirstObjectTarget);
    if (which >= 2 * std::size(kTargetKeys)) return;
    const auto set = [&](DCB& object) {
        object.*kTargetKeys[which % std::size(kTargetKeys)] = static_cast<int16_t>(key);
    };
    if (type < ActionType::kFirstGroupTarget)
        ForObject({kPeople, kVehicles}, whose, set);
    else
        ForGroup({kPeople, kVehicles}, whose, set);
}

}  // namespace

void event_DoAction(const MissionAction& action) {
    const int32_t subject = action.param1, value = action.param2;
    const StateChange change = {static_cast<int32_t>(action.subtype), value, action.param3, action.extra1};
    const StateArea area = {action.param1, action.extra1, action.param3, action.extra2};
    const bool can_order = subject != 0 && mission_IsWaypointGroup(value);
    const auto set_side = [value](DCB& object) { server_SetSide(object, static_cast<int8_t>(value)); };

    switch (action.type) {
        using enum ActionType;
        case kOrderGroup: return can_order ? mission_OrderGroup(action.param3, subject, value) : void();
        case kDestroyGroup: return mission_DestroyGroup(subject);
        case kChangeGroup: return mission_ApplyStateToGroup(subject, change);
        case kRemoveGroup: return mission_RemoveGroup(subject);
        case kSetGroupTimer: return mission_SetGroupTimer(value, subject);
        case kSetGroupSide: return ForGroup({kStatics, kPeople, kVehicles}, subject, set_side);
        case kMergeGroup: return MergeGroup(subject, value);
        case kMoveGroup: return mission_MoveGroupToMarker(value, subject);
        case kOpenDoors: return MoveDoors(subject, ThinkEvent::kOpen);
        case kCloseDoors: return MoveDoors(subject, ThinkEvent::kClose);
        case kForgetGroupProgress: return ForgetProgress(MissionRelations.group_progress, subject);
        case kChangeSideOneInArea: return mission_ApplyStateInArea(1, area, {change.kind, value});
        case kChangeSideTwoInArea: return mission_ApplyStateInArea(2, area, {change.kind, value});

        case kOrderObject: return can_order ? mission_OrderObject(subject, value, action.param3) : void();
        case kDestroyObject: return mission_TriggerObject(subject);
        case kChangeObject: return mission_ApplyStateToObject(subject, change);
        case kRemoveObject: return mission_RemoveObject(subject);
        case kSetObjectSide: return ForObject({kPeople, kVehicles, kStatics}, subject, set_side);
        case kSetObjectGroup: return MoveToGroup(subject, value);
        case kMoveObject: return subject ? mission_MoveObjectToMarker(value, subject) : void();
        case kBoard: return ForObject({kPeople}, subject, mission_Board);
        case kForgetObjectProgress: return ForgetProgress(MissionRelations.object_progress, subject);

        case kSideOneWins: return server_MissionEnd(1);
        case kSideTwoWins: return server_MissionEnd(2);
        case kNobodyWins: return server_MissionEnd(0);
        case kWinConditionMet: return MeetWinCondition(subject);
        case kLoseConditionMet: return MeetLoseCondition(subject);
        case kShowWinDirective: return ShowDirective(subject, value != 0, true);
        case kShowLoseDirective: return ShowDirective(subject, value != 0, false);

        case kShowText: return static_cast<void>(game_ShowTriggeredText(subject));
        case kPlayDialog: return PlayDialog(subject, value == 1);
        case kStartEffect: return StartEffect(subject);
        case kSwitchLights: return SwitchLights(subject, value != 0);
        case kReinforce: return Reinforce(Reinforcement{action.subtype}, subject, value);
        case kInterface: return ChangeInterface(InterfaceChange{action.subtype}, subject, value);
        case kSwitchWaypointDisplay: hud_WaypointSwitch = subject; return;
        case kChangeVariable: return ChangeVariable(VariableChange{action.subtype}, subject, value);
        case kRearmEvent:
            if (static_cast<uint32_t>(subject) < MissionEvents.events.size())
                MissionEvents.events[subject].fired = false;
            return;
        default: return SetTargetKey(action.type, subject, value);
    }
}

bool event_NoteDirective(int32_t number, bool shown, bool to_win) {
    if (!IsCondition(number)) return false;
    uint32_t& mask = to_win ? MissionEvents.wins_shown : MissionEvents.losses_shown;
    const uint32_t before = std::exchange(mask, (mask & ~(1u << number)) | uint32_t{shown} << number);
    return mask != before;
}

bool event_NoteSystemText(std::string_view key) {
    bool is_known = false;
    for (int32_t number = 1; number <= mission_WinObjectiveCount(BmsHeader); ++number) {
        if (key != event_WinTextKey(number)) continue;
        is_known = MissionEvents.wins_met >> number & 1;
        MissionEvents.wins_met |= 1u << number;
        if (!is_known) break;  // another condition may have the same text
    }
    return !is_known;
}

std::string event_WinTextKey(int32_t number) { return text_Format("STRWINMSG%03i", {BmsHeader.win_texts[number - 1]}); }

void event_StartFlyover(int32_t key) {
    for (DCB& marker : dcb_Objects(kMarkers)) {
        if (!marker.def || marker.def->type_id != kEffectMarkerId || marker.marker_key != key) continue;
        marker.effect = ptl_SpawnEffect({.name = marker.effect_name, .owner = &marker, .position = marker.loc.pos});
    }
}

void mission_TriggerObject(int32_t ssn) { ForObject({kPeople, kVehicles, kStatics, kMarkers}, ssn, mission_Destroy); }

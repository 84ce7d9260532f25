// mission/events/events.h
//
// A mission's events: "when these triggers hold, do these actions". They run on the host, a quarter of them in each
// server tick; clients learn of their effects from the server.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/byte_reader.h"
#include "core/memory/mem.h"
#include "mission/events/event_records.h"

struct MissionEventState {
    MemArray<MissionEvent> events;
    MemArray<MissionTrigger> triggers;
    MemArray<MissionAction> actions;

    // Bit n stands for objective n.
    uint32_t wins_shown = 0, losses_shown = 0;
    uint32_t wins_met = 0, losses_met = 0;  // of the second only saved games know

    uint32_t parity = 1;  // flips with every load. A saved game keeps all up to here

    uint32_t keys_left = 0;      // the pending key events, less those that the event being tested has taken
    int32_t rounds_outside = 0;  // of the schedule, since the player was last within the mission's boundaries
};

inline MissionEventState MissionEvents;

// Reads the events block of a mission file, whose areas are loaded. False, and no events, when it is cut short.
bool event_Load(ByteReader& in);

// Also forgets the objectives and all of mission/events/relations.h.
void event_Free();

// Call once a server tick.
void event_Frame();

// Run the events that wait for the start of the mission, or for its leaving, once each.
void event_RunStartEvents();
void event_RunFlaggedEvents();

// Advances one event by 64 ms: its timers, its triggers, its actions.
void event_Run(MissionEvent& event);

// Triggers combine from left to right, and all are asked.
bool event_TestTriggers(const MissionEvent& event);

// An unknown condition is false and an unknown action does nothing; so is it with a thing that does not exist.
bool event_TestTrigger(const MissionTrigger& trigger);
void event_DoAction(const MissionAction& action);

// On the machine of a guest, whose events never run: what the host's news of a directive, and the text of a system
// message, say about the objectives. False for what he knew already.
bool event_NoteDirective(int32_t number, bool shown, bool to_win);
bool event_NoteSystemText(std::string_view key);

// The item of the text that tells of a met win condition (1 to 8).
std::string event_WinTextKey(int32_t number);

// Ticks off the local player's goals that this event completes.
void event_NotifyFired(const MissionEvent& event);

// A saved game knows the events that have acted, but not all that came of them. This ticks off the goals that they
// completed or that he has passed, and what they said over the radio counts as said.
void event_RestoreOutcomes();

// Whether any action calls for reinforcements, whose items the mission then needs.
bool event_HasReinforcements();

// Starts the effect of every effect marker with that key.
void event_StartFlyover(int32_t key);

// Destroys the first object with that `ssn`; a marker is set off.
void mission_TriggerObject(int32_t ssn);

// mission/script/wac.h
//
// The mission script. "game.wac" and the mission's own NAME.wac are compiled into one block of byte code when the
// mission starts, and the host runs all of it about once a second. docs/missions.md describes the language.
// A mistake never stops the mission: the first is reported, and the script runs with 0 in place of what failed.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "code/dcb.h"
#include "core/byte_reader.h"
#include "mission/script/script_state.h"
#include "netgame/net_game.h"

// Compiles the scripts of MissionFileName and runs the first pass; a client gets an empty script.
// `keep_globals`: the mission before led here through a zone, and hands on its G variables.
void wac_Load(bool keep_globals);

// The G variables with which the mission began, and has again when it is restarted: renew them before it loads.
inline std::array<int32_t, kWacVariables> WacGlobalsAtStart = {};
void wac_RenewGlobals();

// Releases the script, its groups and its voice, and gives the variables that other rooms obey their defaults.
void wac_CloseScript();

// Closes the script and leaves it one group, "humans". The loaders call it first.
void wac_SetHumans();

// On the host, once a server tick: lists the humans; then counts towards the next pass and runs it.
void wac_TickObjects();
void wac_Tick();

// Whether a pass makes sense now: somebody is there, or none has run yet. Alone the player always is, even hidden.
inline bool wac_HasAudience() { return !NetGame.networked || wac_Humans != 0 || WacState.ticks == 0; }

// On the host: switches the script's CHEAT variable of that name. False when there is none.
bool wac_ToggleCheat(std::string_view name);

// On the host: compiles and runs one line, and shows its result or its mistake on the console.
void wac_RunConsoleLine(std::string_view line);

// What the script rules for every player: that he cannot leave his seat, his breath, his falls, the weapons that he
// cannot fire (a bit each), and whether his eye adapts. A client takes it from the host.
using WacPlayerRules = std::array<int32_t, 5>;
WacPlayerRules wac_PlayerRules();
void wac_TakePlayerRules(std::span<const int32_t> rules);

// On a client: runs a command that the host's script has sent, and answers its result. Safe for any bytes.
int32_t wac_ClientCommand(ByteSpan message);

// An object as scripts know it: its handle, and above that its `ssn`. When it is gone its slot may be another's.
int32_t wac_ObjectValue(const DCB* object);  // kNoHandle for null
int32_t wac_FindObjectByKey(int32_t key);    // the first whose `ssn` has the key's lower 16 bits; else kNoHandle
DCB* wac_Object(int32_t value);              // null unless that very object is in the world

// For the script's "squadevent". It is forgotten after `passes`, or when four others outlast it.
void wac_PostSquadEvent(int32_t object, int32_t sender, int32_t type, int32_t passes);

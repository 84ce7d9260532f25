// session/session_info.h
//
// At every mission's start the host describes the session in two records, and every player's machine fetches them.
// The first holds what the loading screen shows, as tagged fields; the second the session's identity and limits.
#pragma once

#include <array>
#include <cstdint>

#include "code/keyed_list.h"
#include "core/byte_reader.h"
#include "core/fixed_text.h"
#include "core/memory/mem_buf.h"
#include "netgame/game_type.h"

struct SessionInfoValues {
    FixedText<31> server_name = {};
    FixedText<63> mission_name = {};
    GameType game_type = {};
    FixedText<511> custom_text = {};
    FixedText<63> mission_file = {};
    std::array<uint8_t, 2> fanfare = {};
};
inline SessionInfoValues SessionInfo;

// It travels as it is.
struct SessionSetupRecord {
    std::array<uint8_t, 32> identity;
    uint32_t key;  // 16 bits, never 0; clients don't ask for it
    int32_t max_players;
    GameType game_type;
    uint32_t attributes;
    int32_t unlimited_vehicles;
    FixedText<31> server_name, mission_file, game_name;
    std::array<uint8_t, 32> second_identity;
};
static_assert(sizeof(SessionSetupRecord) == 180);
inline SessionSetupRecord SessionSetup;

// On the host: SessionInfo as it is sent.
struct HostedSession {
    MemBuf info;
    KeyedList roster;  // the players' names by their ids
};
inline HostedSession HostedRecords;

// In place of what the buffer held.
void game_BuildSessionInfo(const SessionInfoValues& values, MemBuf& record);

// Safe for any bytes. Fields may come in any order; unknown ones are passed over, and long texts cut.
SessionInfoValues game_ParseSessionInfo(ByteSpan bytes);

// A record with nothing but the limits.
SessionSetupRecord game_InitSessionInfo();

// Steps of a mission's start: the host fills the record, a client waits for it. When the wait ends otherwise, the
// record stays as it was.
void game_ExchangeSessionInfo();
void game_SetupSessionRecord();

void game_FreeSessionInfo();

// The menus call these before a session's first mission and after its last.
void server_ResetTimers();
void game_EndSessionCleanup();

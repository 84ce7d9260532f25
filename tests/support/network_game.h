// tests/support/network_game.h
//
// A game on 127.0.0.1: one machine hosts a mission, another joins it, as their pages do.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "netgame/sessions.h"
#include "platform/sockets.h"
#include "settings/mission_list.h"
#include "tests/support/lossy_relay.h"
#include "tests/support/other_machine.h"

// On this machine. Answers the port; 0 when the mission does not come to run.
uint16_t HostMission(ScriptedPlayer& player, std::string_view mission_text, SessionRole role);

// The same with missions that exist already: the sample game's, or some that were put into the player's folder.
uint16_t HostRotation(ScriptedPlayer& player, const std::vector<MissionInfo>& missions, SessionRole role);

// Finds the host at its port and joins it. Given a relay, everything goes through that. False when he is not let in.
bool JoinGame(ScriptedPlayer& player, PlAddress host, const LossyRelay* relay = nullptr,
              const JoinRecord& record = {.player_name = "Ben"});

// And enters the mission that runs there.
bool EnterGame(ScriptedPlayer& player);

// A host, and the line to it.
class HostAndLine : public Company {
public:
    HostAndLine(OtherMachine& host, LossyRelay& line) : host_(host), line_(line) {}
    void BeginTicks(int ticks) override { host_.BeginTicks(ticks); }
    void EndTicks() override;

private:
    OtherMachine& host_;
    LossyRelay& line_;
};

struct Visit {
    std::string_view mission;
    SessionRole role = SessionRole::kPlayingHost;
    JoinRecord guest = {.player_name = "Ben"};
    void (*settings)() = [] {};                      // of the host's machine, before its session is open
    void (*before)(ScriptedPlayer& host) = nullptr;  // once its mission runs; else he comes a second later
    const LineQuality* line = nullptr;               // else a perfect one
    bool knows_mission = false;                      // he has its file too
    int ticks = Seconds(1);                          // that he has been in the game
};

// Somebody hosts on another machine. The player here has joined him and is in the game.
struct GameOfTwo {
    explicit GameOfTwo(const Visit& visit);

    // Of the same moment on both machines.
    void Pictures(const char* name);

    OtherMachine host;
    std::unique_ptr<LossyRelay> line;
    std::unique_ptr<HostAndLine> host_and_line;
    ScriptedPlayer player;
    uint16_t port = 0;
    bool in = false;  // else net_ReportConnectError says why
};

// What one machine knows of a soldier or a thing.
struct Seen {
    FixVec3 pos;
    int32_t yaw;
    int16_t hit_points;
    int8_t team;
    bool there, dead, hidden;
    int carrier_no;  // the player who carries it; -1 = nobody
};

Seen LookAtPlayer(int number);
Seen LookAtKey(int key);  // placed by the mission
inline constexpr auto kLookAtPlayer = [](ScriptedPlayer&, int number) { return LookAtPlayer(number); };
inline constexpr auto kLookAtKey = [](ScriptedPlayer&, int key) { return LookAtKey(key); };

double MetresApart(const Seen& a, const Seen& b);

// The same object on both machines.
void ExpectSame(const Seen& here, const Seen& there, double within_metres);

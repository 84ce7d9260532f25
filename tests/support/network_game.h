// tests/support/network_game.h
//
// A game on 127.0.0.1: one machine hosts a mission, another joins it, as their pages do.
#pragma once

#include <string_view>

#include "netgame/sessions.h"
#include "platform/sockets.h"
#include "tests/support/lossy_relay.h"
#include "tests/support/other_machine.h"

// On this machine. Answers the port; 0 when the mission does not come to run.
uint16_t HostMission(ScriptedPlayer& player, std::string_view mission_text, SessionRole role);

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

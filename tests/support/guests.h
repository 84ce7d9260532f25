// tests/support/guests.h
//
// Players without a game of their own, by the handful, in the one that this process hosts. Their time goes on with the
// host's.
//
//     Guests guests;                     // before the player, who ticks once more when he goes
//     ScriptedPlayer player;
//     const uint16_t port = HostMission(player, ...);
//     SrvPlayer* ben = guests.LetIn(player, port, "Ben", 2);
#pragma once

#include <memory>
#include <vector>

#include "server/players.h"
#include "tests/support/bare_player.h"
#include "tests/support/scripted_player.h"

class Guests : public Company {
public:
    // He stands where he begins. Answers the host's record of him once he plays; null when it does not come to that.
    SrvPlayer* LetIn(ScriptedPlayer& host, uint16_t port, const char* name, int team = -1,
                     const char* side_password = "") {
        return LetIn(host, port, {.player_name = name, .wanted_team = team, .side_password = side_password});
    }
    SrvPlayer* LetIn(ScriptedPlayer& host, uint16_t port, const JoinRecord& record) {
        BarePlayer& guest = *all.emplace_back(std::make_unique<BarePlayer>(PlAddress{kPlLoopback, port}, record));
        guest.acts = false;
        host.company = this;
        if (!host.WaitUntil([&] { return guest.IsPlaying(); }, Seconds(60), 2)) return nullptr;
        return server_FindPlayerByNumber(guest.number);
    }

    void BeginTicks(int) override {}
    void EndTicks() override {
        for (const auto& guest : all) guest->Pump();
    }

    std::vector<std::unique_ptr<BarePlayer>> all;
};

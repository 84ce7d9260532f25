// tests/support/bare_player.h
//
// A player without a game: the network library, and what a client says to a host. He joins, loads, enters every
// mission, walks about, shoots and comes back from the dead, so a server can be filled with them. A test may also make
// him say anything else. For his shots this process must have the weapons' table.
//
//     BarePlayer wren(host);
//     while (!wren.IsPlaying()) wren.Pump();
//     wren.Say(ClientVoteKick{.player_no = 3});
#pragma once

#include <array>
#include <functional>
#include <random>
#include <string>

#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "netgame/sessions.h"
#include "tarn/tarn_np_manager.h"

class BarePlayer {
public:
    // On 127.0.0.1, or another address of this machine.
    explicit BarePlayer(PlAddress host, const JoinRecord& record = {.player_name = "Wren"},
                        uint32_t own_ip = kPlLoopback);

    // What has come, and what is due. Call it once a tick or so.
    void Pump(uint32_t now = pl_Ticks());

    bool IsPlaying() const { return stage_ == Stage::kPlaying; }
    bool IsOpen() const { return connection_ && connection_->State() != TarnState::kClosed; }
    TarnNPConnection& Connection() { return *connection_; }
    void Leave() { connection_->Close(); }

    void Say(uint8_t id, ByteSpan body, TarnDelivery how = TarnDelivery::kReliable) {
        connection_->SendMessage(id, body, how);
    }

    template <class M>
    void Say(const M& message) {
        Say(M::kId, PackedMessage(message).Bytes(), M::kDelivery);
    }

    // What he does by himself.
    bool loads = true;    // asks for the mission and enters it, each time that one begins
    bool acts = true;     // reports where he is, walks, and comes back when he has died
    bool walks = true;    // else he stands
    bool shoots = false;  // and reloads
    bool aims = false;    // looks through his sights
    FixVec3 lie = {};     // added to where he says that he is

    // What he has been told.
    uint8_t number = 0;
    uint16_t soldier = 0xFFFF;
    uint16_t soldier_item = 0;
    FixVec3 eye = {};
    ServerInventory inventory = {};
    std::array<uint32_t, 128> heard = {};  // messages, by id
    std::function<void(const ServerWorldState&)> on_state = {};

    uint16_t yaw = 0;  // that he looks along

private:
    enum class Stage { kOutside, kMission, kWorld, kEntering, kPlaying, kOver };

    static void Receive(TarnNPConnection& from, uint8_t id, ByteSpan body);
    void Hear(uint8_t id, ByteSpan body);
    void BeginMission();
    void LookForSoldier(ByteSpan objects);
    void Report();
    void Shoot();

    TarnNPManager manager_;
    TarnConnectionRef connection_;
    Stage stage_ = Stage::kOutside;
    std::minstd_rand random_;
    uint32_t reported_at_ = 0;
    uint32_t reports_ = 0;
    uint16_t next_round_ = 0;
};

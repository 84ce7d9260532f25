// netgame/messages/joining.h
//
// What a player says when he asks to be let in, and why he may be turned away. The request travels in the handshake
// (tarn/tarn_np_manager.h); passwords only as proofs that somebody knows them.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "netgame/messages/message.h"
#include "platform/secrets.h"

// Also the codes with which either side closes a connection.
enum class NetReason : int32_t {
    kNone = 0,
    kLeft,       // he has gone by himself
    kGameEnded,  // the host has stopped hosting
    kPunted,     // the reason's text may say why
    kBarred,
    kOtherVersion,
    kOtherExpansion,
    kPassword,
    kSidePassword,
    kSpectatorPassword,
    kNoSpectators,
    kFull,
    kLocked,
    kOtherFiles,   // his game data are not the host's
    kSameMachine,  // somebody else plays from his
};

// Of the challenge of this handshake and the password: worth nothing in any other.
PlSha256 net_ProvePassword(uint64_t challenge, std::string_view password);

struct SideChoiceFields {
    uint8_t char_class;
    uint16_t avatar;
    uint8_t voice;
    void Fields(auto& io) { io(char_class, avatar, voice); }
};

struct JoinRequest {
    uint32_t version;
    FixedText<31> expansion;
    uint32_t expansion_version;
    FixedText<63> machine_id;  // tells two players of one machine from one who comes again; empty = he does not say
    PlSha256 game_password, side_password, spectator_password;

    FixedText<31> name;
    std::array<SideChoiceFields, 2> sides;
    int8_t wanted_team;  // -1 = any
    bool spectate;
    bool auto_medic;
    uint32_t online_id;  // for the service, which gave it to him; 0 when he came without it

    void Fields(auto& io) {
        io(version, expansion, expansion_version, machine_id, game_password, side_password, spectator_password);
        io(name, sides, wanted_team, spectate, auto_medic, online_id);
    }
};

struct JoinAnswer {
    NetReason reason;  // kNone = he is in, or in the queue
    void Fields(auto& io) { io(reason); }
};

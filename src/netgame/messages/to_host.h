// netgame/messages/to_host.h
//
// What a player's machine sends to the host. Each message is a struct with its id and its fields
// (tarn/field_buffer.h), and has one row in the table of server/requests.cpp.
//
//     net_SendToHost(ClientSetViewMode{.posture = Posture::kCrouch});
#pragma once

#include "netgame/messages/message.h"

// The session

struct ClientConsoleCommand : Message<4> {
    FixedText<255> line;
    void Fields(auto& io) { io(line); }
};

// He has loaded the mission and wants to be in it.
struct ClientEnterGame : Message<11> {
    FixedText<63> name;
    std::array<int32_t, 2> spare;
    uint32_t version;
    void Fields(auto& io) { io(name, spare, version); }
};

struct ClientRequestGameSummary : EmptyMessage<45> {};
struct ClientStartMission : EmptyMessage<48> {};
struct ClientResetIdle : EmptyMessage<65> {};

struct ClientConnectionId : Message<72> {
    int32_t id;
    void Fields(auto& io) { io(id); }
};

// Loading a mission. The host answers once his own runs.

struct ClientRequestSessionInfo : EmptyMessage<51> {};
struct ClientRequestSessionSetup : EmptyMessage<55> {};
struct ClientRequestMission : EmptyMessage<9> {};  // its header, rules and places
struct ClientRequestWorld : EmptyMessage<10> {};   // its objects, his own soldier among them

// Check values of the game data that he plays with, each in the order of its table.
struct ClientCheckValues : Message<5> {
    uint32_t mission;
    uint32_t weapons, ammunition, classes;
    void Fields(auto& io) { io(mission, weapons, ammunition, classes); }
};

// Talking

struct ClientChat : Message<13> {
    ChatChannel channel;
    FixedText<127> text;
    void Fields(auto& io) { io(channel, text); }
};

// An entry of the radio menu and of the emote menu, from 1.
template <uint8_t kNumber>
struct ClientSpeak : Message<kNumber> {
    uint8_t entry;
    void Fields(auto& io) { io(entry); }
};
using ClientRadioSpot = ClientSpeak<19>;
using ClientRadioMacro = ClientSpeak<20>;

struct ClientVoteKick : Message<63> {
    uint8_t player_no;
    void Fields(auto& io) { io(player_no); }
};

template <uint8_t kNumber>
struct ClientKeyValue : Message<kNumber> {
    int32_t value;
    void Fields(auto& io) { io(value); }
};

// His soldier

// Header and class data as in code/netstream.h.
struct ClientObjectState : RawMessage<12, TarnDelivery::kUnreliable> {};

inline constexpr uint16_t kSpawnAtHome = 0xFFFF;
inline constexpr uint16_t kSpawnNearest = 0xFFFE;

template <uint8_t kNumber>
struct ClientSpawnRequest : Message<kNumber> {
    uint16_t point;  // the handle of a spawn point, or one of the two above
    void Fields(auto& io) { io(point); }
};
using ClientRespawn = ClientSpawnRequest<14>;
using ClientSpectatorRespawn = ClientSpawnRequest<81>;

struct ClientSetViewMode : Message<29> {
    Posture posture;
    void Fields(auto& io) { io(posture); }
};

struct ClientCallMedic : Message<46> {
    uint16_t soldier;
    void Fields(auto& io) { io(soldier); }
};

// Whether he calls for one as soon as he falls, when he changes that in the game.
struct ClientAutoMedic : Message<82> {
    bool calls;
    void Fields(auto& io) { io(calls); }
};

// Weapons

struct ClientFireRound : Message<6> {
    FiredRound round;
    void Fields(auto& io) { io(round); }
};

// What he wants to carry: before he enters the game, in an armoury, or for his next life.
struct ClientSetLoadout : Message<47> {
    int8_t team;
    uint8_t char_class;
    int16_t slot_number;  // to take in hand
    ByteSpan loadout;     // a LoadoutText, as far as it is used
    void Fields(auto& io) { io(team, char_class, slot_number, loadout); }
};

// A gunner chooses between his gun's own weapon (0) and the vehicle's (1).
struct ClientUseVehicleWeapon : Message<22> {
    uint16_t vehicles_weapon;
    void Fields(auto& io) { io(vehicles_weapon); }
};

struct ClientDropWeapon : Message<24> {
    uint16_t soldier;
    uint16_t item_type;
    uint8_t weapon_index;
    FixVec3 pos;
    int32_t yaw, pitch;
    bool indoors;
    void Fields(auto& io) { io(soldier, item_type, weapon_index, pos, yaw, pitch, indoors); }
};

struct ClientReload : Message<37> {
    uint16_t holder;
    int16_t slot_number;
    void Fields(auto& io) { io(holder, slot_number); }
};

// Vehicles and other objects

template <uint8_t kNumber>
struct ClientSeatRequest : Message<kNumber> {
    uint16_t rider;
    uint16_t carrier;
    uint8_t point;  // the seat's user point, from 1; 0 when he leaves
    uint8_t spare;  // 0
    void Fields(auto& io) { io(rider, carrier, point, spare); }
};
using ClientEnterSeat = ClientSeatRequest<38>;
using ClientLeaveSeat = ClientSeatRequest<39>;

struct ClientRequestVehicleList : EmptyMessage<66> {};

struct ClientRequestVehicle : Message<7> {
    uint8_t entry;  // of code/vehicle_spawn_list.h
    uint16_t bay;
    void Fields(auto& io) { io(entry, bay); }
};

// He was told of an object that he does not know.
struct ClientRequestObject : Message<15> {
    uint16_t object;
    void Fields(auto& io) { io(object); }
};

struct ClientRequestPart : Message<8> {
    uint16_t object;
    uint8_t part;
    void Fields(auto& io) { io(object, part); }
};

// Squads (server/players/squads.h). Other players are named by their numbers; orders and go codes reach only those who
// follow the sender.

struct ClientRequestFireteamInfo : EmptyMessage<71> {};

struct ClientRecruit : Message<70> {
    uint8_t player_no, leader;
    void Fields(auto& io) { io(player_no, leader); }
};

struct ClientJoinFireteam : Message<67> {
    uint8_t player_no;  // whom to follow; his own: he leaves his squad
    void Fields(auto& io) { io(player_no); }
};

using PlayerNumbers = TarnList<uint8_t, 128>;

struct ClientSetFireteams : Message<69> {
    uint8_t fire_team;  // 0 = none
    PlayerNumbers members;
    void Fields(auto& io) { io(fire_team, members); }
};

enum class OrderKind : uint8_t { kToPlayer, kToFireteam };

struct ClientIssueOrder : Message<68> {
    FixedText<127> text;  // empty = the order is taken back
    OrderKind kind;
    PlayerNumbers members;
    void Fields(auto& io) { io(text, kind, members); }
};

struct ClientGoCode : Message<75> {
    uint8_t player_no;  // his own
    uint8_t code;       // of menus/go_codes.h
    void Fields(auto& io) { io(player_no, code); }
};

inline constexpr uint8_t kWholeSquad = 255;

// A waypoint that he has placed on the command map.
struct ClientCreateWaypoint : Message<23> {
    uint8_t to;  // a player of his squad, or kWholeSquad
    PlayerWaypoint waypoint;
    void Fields(auto& io) { io(to, waypoint); }
};

struct ClientRemoveWaypoint : Message<79> {
    uint16_t waypoint;
    void Fields(auto& io) { io(waypoint); }
};

// To the other side, while he is not fighting.
struct ClientChangeTeam : EmptyMessage<77> {};

// Queues it on this machine's connection; the host's own player has one too. False without a connection.
bool net_SendToHost(uint8_t id, ByteSpan body, TarnDelivery delivery);

template <class M>
bool net_SendToHost(const M& message) {
    const PackedMessage packed(message);
    return packed.Ok() && net_SendToHost(M::kId, packed.Bytes(), M::kDelivery);
}

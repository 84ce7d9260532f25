// netgame/messages/to_clients.h
//
// What the host sends to the players' machines. Each message is a struct with its id and its fields
// (tarn/field_buffer.h), and has one row in the table of netgame/client_handlers.cpp.
//
//     net_SendMessage(kToOthers, ServerDialogLine{.dialog = AsFixedText{name}, .line = 2});
#pragma once

#include "netgame/capture_progress.h"
#include "netgame/game_standing.h"
#include "netgame/messages/message.h"
#include "netgame/object_records.h"
#include "session/score/score_rules.h"

struct SrvPlayer;
enum class BlastKind : uint8_t;
enum class HurtBy : uint8_t;

// Coming in

// The game is full, and he is so far down the queue.
struct ServerQueuePlace : Message<2> {
    uint16_t place, length;  // from 1
    void Fields(auto& io) { io(place, length); }
};

struct ServerAdmission : Message<3> {
    uint8_t player_no;
    void Fields(auto& io) { io(player_no); }
};

// Loading a mission, in the order in which they come

struct ServerSessionInfo : RawMessage<96> {};    // written by game_BuildSessionInfo
struct ServerSessionSetup : RawMessage<100> {};  // a SessionSetupRecord

struct ServerRules : Message<16> {
    enum Switch : uint8_t {
        kPermanentDeath = 0x1,
        kSpectators = 0x2,
        kScopeZoom = 0x4,
        kNoDropWeapons = 0x8,
        kGpsIcons = 0x10,
    };
    uint16_t class_mask;
    std::array<uint8_t, 255> availability;  // by row of the weapon list
    uint16_t char_options;                  // charattr_PackOptions
    uint32_t attributes;                    // GameAttribute
    uint8_t switches;
    int32_t clock, clock_step;
    int32_t koth_limit;  // minutes of holding the zone
    TarnList<ScoreColumn, kMaxScoreColumns> score_columns;
    void Fields(auto& io) {
        io(class_mask, availability, char_options, attributes, switches, clock, clock_step, koth_limit, score_columns);
    }
};

struct ServerBriefings : Message<9> {
    FixedText<1023> briefing, other;
    void Fields(auto& io) { io(briefing, other); }
};

// Several of them, from number `first` on: MissionArea, MissionZone, or the names of locations.
struct ServerPlaces : Message<34> {
    enum class Kind : uint8_t { kAreas, kZones, kLocations };
    Kind kind;
    uint8_t first;
    ByteSpan records;
    void Fields(auto& io) { io(kind, first, records); }
};

struct ServerMissionHeader : RawMessage<17> {};  // a MissionHeader
struct ServerTiles : RawMessage<69> {};          // written by polytrn_SendTileData
struct ServerObjects : RawMessage<11> {};        // one ObjectRecord behind the other
struct ServerBeginPlay : EmptyMessage<26> {};
struct ServerWelcome : EmptyMessage<15> {};  // he has entered the game, and knows all that he needs

// The session

struct ServerPlayerEntry : Message<5> {
    uint8_t player_no;
    bool in_use;
    FixedText<63> name;
    FixedText<7> clan_tag;
    int8_t team;
    uint16_t soldier;
    bool spectator;
    uint8_t leader, fire_team;
    uint8_t revive_seconds;
    bool calls_medic;
    void Fields(auto& io) {
        io(player_no, in_use, name, clan_tag, team, soldier, spectator, leader, fire_team, revive_seconds, calls_medic);
    }
};

// What has changed in the players' scores.
struct ServerScores : Message<32> {
    struct Cell {
        uint8_t player_no;
        uint8_t field;  // a ScoreField
        int32_t value;
        void Fields(auto& io) { io(player_no, field, value); }
    };
    TarnList<Cell, 255> cells;
    void Fields(auto& io) { io(cells); }
};

struct ServerMissionStart : EmptyMessage<92> {};
struct ServerEndSequence : EmptyMessage<29> {};

struct ServerMissionTimer : Message<31> {
    int32_t ticks;  // -1 = no limit
    void Fields(auto& io) { io(ticks); }
};

// Written by stats_PackGameSummary.
struct ServerGameSummary : RawMessage<88> {};

// The game type's rules

// A point that teams take over, whenever anything about it has changed.
struct ServerCapturePoint : Message<13> {
    uint16_t point;
    int8_t owner, team;   // whose it is, and who is busy there
    uint8_t own, others;  // soldiers there
    ProgressBar takeover, camp;
    void Fields(auto& io) { io(point, owner, team, own, others, takeover, camp); }
};

struct ServerZoneHolds : Message<41> {
    std::array<ZoneHold, 2> holds;
    void Fields(auto& io) { io(holds); }
};

// Where a flag, or another thing that is carried about, is, whenever that has changed.
struct ServerFlag : Message<47> {
    uint16_t flag;
    bool hidden;
    uint16_t carrier;
    FixVec3 pos;
    int32_t yaw;
    void Fields(auto& io) { io(flag, hidden, carrier, pos, yaw); }
};

// Saved: sent home by its own team, or come home by itself. The doer is then the flag.
enum class FlagDeed : uint8_t { kTaken, kSaved, kCaptured };

struct ServerFlagNews : Message<43> {
    FlagDeed deed;
    uint16_t doer;
    int8_t team;  // the doer's
    void Fields(auto& io) { io(deed, doer, team); }
};

// The end: first what each player did, then the result. The values are in the order of the result's fields.
struct ServerPlayerResult : Message<24> {
    FixedText<63> name;
    int8_t team;
    TarnList<int32_t, 34> values;
    void Fields(auto& io) { io(name, team, values); }
};

// What he has done in a game of the online service, whose pages count it.
struct ServerPlayerStats : Message<25> {
    struct Deed {
        FixedText<31> name;  // as in the service's list of his character's values
        int32_t count;
        void Fields(auto& io) { io(name, count); }
    };
    TarnList<Deed, 8> deeds;
    void Fields(auto& io) { io(deeds); }
};

struct ServerGameResult : Message<21> {
    int8_t winner;
    bool no_winner;
    std::array<int32_t, 2> side_scores;
    std::array<GameOverValues::Leader, 3> leaders;
    TarnList<uint8_t, 34> fields;  // numbers of ScoreField
    void Fields(auto& io) { io(winner, no_winner, side_scores, leaders, fields); }
};

// Texts and voices

struct ServerConsoleAnswer : Message<6> {
    FixedText<255> text;
    void Fields(auto& io) { io(text); }
};

struct ServerText : Message<20> {
    uint8_t sender;
    ChatChannel channel;
    FixedText<255> text;
    void Fields(auto& io) { io(sender, channel, text); }
};

// "SPECTATORTARGET 4103" and the like: what the host orders by word.
struct ServerTextCommand : Message<36> {
    FixedText<127> line;
    void Fields(auto& io) { io(line); }
};

// Somebody has died.
struct ServerKill : Message<37> {
    enum Manner : uint8_t { kPlain, kHeadShot, kKnifed };
    uint16_t killer, victim;
    Manner manner;
    bool announced;  // else only the killer hears of it
    void Fields(auto& io) { io(killer, victim, manner, announced); }
};

struct ServerRadioVoice : Message<27> {
    uint16_t speaker;
    uint8_t entry;
    bool emote;     // heard around him, not over the radio
    bool concerns;  // the listener: the speaker is pointed out to him
    void Fields(auto& io) { io(speaker, entry, emote, concerns); }
};

struct ServerDialogLine : Message<40> {
    FixedText<63> dialog;
    uint16_t line;
    void Fields(auto& io) { io(dialog, line); }
};

struct ServerHudMessage : Message<63> {
    enum class Kind : uint8_t { kObjective, kSystem };
    Kind kind;
    int32_t slot, won;  // of an objective
    int32_t value;
    uint8_t extra;      // of an objective
    FixedText<63> key;  // of a system message: its text in the mission's table

    void Fields(auto& io) {
        io(kind);
        kind == Kind::kObjective ? io(slot, won, value, extra) : io(value, key);
    }
};

// Written by the mission script, and read by wac_ClientCommand.
struct ServerScriptCommand : RawMessage<35> {};

// Read by hud_ApplyMarkerList.
struct ServerMapMarkers : RawMessage<64> {};

// Squads

// What the leader wants of him alone (line 0) and of his fire team (line 1). Empty: nothing any more.
struct ServerOrder : Message<114> {
    uint8_t line;
    FixedText<127> text;
    void Fields(auto& io) { io(line, text); }
};

struct ServerGoCode : Message<53> {
    uint8_t player_no, code;
    void Fields(auto& io) { io(player_no, code); }
};

// From a player of his squad.
struct ServerWaypoint : Message<51> {
    uint8_t player_no;
    PlayerWaypoint waypoint;
    void Fields(auto& io) { io(player_no, waypoint); }
};

struct ServerRemoveWaypoint : Message<54> {
    uint8_t player_no;
    uint16_t waypoint;
    void Fields(auto& io) { io(player_no, waypoint); }
};

// The world

struct ServerWorldState : Message<10, TarnDelivery::kUnreliable> {
    static constexpr uint8_t kWorldHalted = 0x1;

    FixVec3 reference;  // the records' positions count from here
    uint8_t flags;
    uint8_t hits;        // that the player has scored so far, so that one is told also when a state gets lost
    int16_t hit_points;  // of the player's own soldier
    ByteSpan records;
    void Fields(auto& io) { io(reference, flags, hits, hit_points, records); }
};

struct ServerRemoveObject : Message<18> {
    uint16_t object;
    void Fields(auto& io) { io(object); }
};

// It was destroyed, or has reached that stage of it.
struct ServerObjectEvent : Message<28> {
    uint16_t object;
    int32_t value;
    void Fields(auto& io) { io(object, value); }
};

// What has changed of it without a message of its own.
struct ServerObjectChange : Message<45> {
    uint16_t object, type_id;
    ChangedTraits changed;
    void Fields(auto& io) { io(object, type_id, changed); }
};

struct ServerPart : Message<12> {
    uint16_t object;
    uint8_t part;  // from 1
    uint8_t state;
    int32_t position;
    void Fields(auto& io) { io(object, part, state, position); }
};

// A shot that was fired elsewhere.
struct ServerRoundFired : Message<4> {
    FiredRound round;
    void Fields(auto& io) { io(round); }
};

// Header and class data as in code/netstream.h: of an object, and of a missile in flight.
struct ServerObjectState : RawMessage<23, TarnDelivery::kUnreliable> {};
struct ServerPendingObjectState : RawMessage<68> {};

struct ServerBlast : Message<33> {
    BlastKind kind;
    int8_t fragments;
    uint16_t owner;
    FixVec3 pos;
    int16_t yaw;  // its upper half
    void Fields(auto& io) { io(kind, fragments, owner, pos, yaw); }
};

// Read by dcb_ClientCreateFromMsg.
struct ServerPlacedCharge : RawMessage<89> {};

// Places that somebody has designated, in whole metres.
struct ServerTargetReports : Message<107> {
    struct Report {
        uint16_t object;
        std::array<int16_t, 3> pos;
        uint16_t seconds;
        uint8_t kind;
        uint8_t radius;
        void Fields(auto& io) { io(object, pos, seconds, kind, radius); }
    };
    TarnList<Report, 251> reports;
    void Fields(auto& io) { io(reports); }
};

// A sound, at a place in whole metres when it has one.
struct ServerObjectInfo : Message<52> {
    bool placed;
    FixedText<31> sound;
    std::array<int16_t, 3> pos;

    void Fields(auto& io) {
        io(placed, sound);
        if (placed) io(pos);
    }
};

// One player

// While he is dead, each second and whenever he chooses: how long he must wait, where, and who waits with him.
struct ServerSpawnPoints : Message<14> {
    struct Waiting {
        uint8_t player_no;
        uint16_t point;  // a handle, as below
        void Fields(auto& io) { io(player_no, point); }
        bool operator==(const Waiting&) const = default;
    };
    bool may_choose;          // his team holds points that he can come back at
    uint16_t seconds_to_lie;  // before he may come back anywhere
    uint16_t seconds_at_point;
    uint16_t point;  // that he has chosen; kNoHandle is his team's start
    TarnList<Waiting, 128> waiting;
    void Fields(auto& io) { io(may_choose, seconds_to_lie, seconds_at_point, point, waiting); }
};

// What he has to wait for.
struct PlayerWaits {
    bool choosing;             // weapons and spawn point, before he first appears
    uint16_t start_countdown;  // the rest are seconds, but for the rearm state's 0 and 255
    uint8_t armoury_delay;
    uint8_t rearm_state;
    void Fields(auto& io) { io(choosing, start_countdown, armoury_delay, rearm_state); }
    bool operator==(const PlayerWaits&) const = default;
};

// He has been hit. What he has left is in the next world state.
struct ServerHurt : Message<42, TarnDelivery::kUnreliable> {
    HurtBy by;
    FixVec3 source;
    void Fields(auto& io) { io(by, source); }
};

// He has fallen: what he looks at. That is who killed him, or else his own body.
struct ServerDeathFocus : Message<46> {
    FixVec3 place;
    void Fields(auto& io) { io(place); }
};

// Whenever they have changed.
struct ServerWaits : Message<38> {
    PlayerWaits waits;
    void Fields(auto& io) { io(waits); }
};

// What is left in the gun that he has taken, or that has been refilled under his hands.
struct ServerGunRounds : Message<39> {
    uint16_t gun;
    int16_t clip_rounds;
    int32_t reserve;
    void Fields(auto& io) { io(gun, clip_rounds, reserve); }
};

struct ServerPowerupTaken : Message<44> {
    uint16_t powerup;
    uint16_t taker;
    int32_t back_in = 0;  // ticks; 0 but for one who comes while it is away, and then there is no taker
    void Fields(auto& io) { io(powerup, taker, back_in); }
};

struct ServerViewMode : Message<7> {
    Posture posture;
    void Fields(auto& io) { io(posture); }
};

// What he carries now.
struct ServerInventory : Message<19> {
    struct Slot {
        uint16_t number;
        uint8_t weapon;
        int16_t clip_rounds;
        void Fields(auto& io) { io(number, weapon, clip_rounds); }
    };
    struct Count {
        uint8_t item;  // an ammunition class, or from 128 on a bucket
        int32_t rounds;
        void Fields(auto& io) { io(item, rounds); }
    };
    TarnList<Slot, 255> slots;
    TarnList<Count, 255> counts;
    bool new_life;
    void Fields(auto& io) { io(slots, counts, new_life); }
};

// What a vehicle bay offers.
struct ServerVehicleList : Message<112> {
    static constexpr uint8_t kUnlimited = 255;
    struct Entry {
        uint32_t item_id;
        uint8_t left;
        uint8_t total;
        void Fields(auto& io) { io(item_id, left, total); }
    };
    TarnList<Entry, 32> vehicles;
    void Fields(auto& io) { io(vehicles); }
};

// Who gets a message: one player, or all that are in the game.
struct Audience {
    const SrvPlayer* only = nullptr;
    bool with_own_player = true;
};
inline constexpr Audience kToPlayers = {};
inline constexpr Audience kToOthers = {.with_own_player = false};  // for what the host has done itself already
inline Audience ToPlayer(const SrvPlayer& player) { return {.only = &player}; }

// Nothing on a machine that is not the host.
void net_SendMessage(Audience audience, uint8_t id, ByteSpan body, TarnDelivery delivery);

template <class M>
void net_SendMessage(Audience audience, const M& message) {
    const PackedMessage packed(message);
    if (packed.Ok()) net_SendMessage(audience, M::kId, packed.Bytes(), M::kDelivery);
}

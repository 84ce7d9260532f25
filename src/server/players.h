// server/players.h
//
// The host's record of each player. Records never move, and last from his joining to his leaving, through every
// mission. Only the host has any.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "code/weapons/inventory.h"
#include "code/weapons/invslot.h"
#include "core/fixed_text.h"
#include "hud/map/marker_tables.h"
#include "netgame/client.h"
#include "netgame/line_quality.h"
#include "netgame/messages/message.h"
#include "netgame/player_list.h"
#include "server/allowance.h"
#include "session/game_record.h"
#include "session/score/player_stats.h"
#include "tarn/message.h"

enum class NetReason : int32_t;
class TarnNPConnection;
struct JoinRecord;

inline constexpr int kMaxPlayers = 128;  // a round's id has seven bits for its owner
inline constexpr int kRankedTargets = 4;

struct RankedTarget {
    uint16_t handle = 0xFFFF;
    uint16_t score = 0;
};

// What a player has to know of who comes later.
struct SquadPlans {
    FixedText<127> order = {};                       // his leader's to him alone
    std::array<FixedText<127>, 4> team_orders = {};  // his own, by fire team
    std::vector<PlayerWaypoint> waypoints = {};
};

// What he does in a mission, and how it shows here:
//
//     he loads it         kLoading; `has_world` as soon as all its objects have been sent to him
//     he chooses          kPlaying and `choosing`, before he first appears: his soldier is hidden
//     he fights           kPlaying
//     he lies fallen      kPlaying, and his soldier is dead; `waits_to_return` when he has named a place
//     he only watches     kPlaying and `spectating`; `is_out` too when he does so because he has fallen for good
struct SrvPlayer {
    DCB* soldier = nullptr;  // between a mission's end and the next start it may name a freed slot

    // Who he is.
    uint8_t number = 0;
    int32_t net_id = 0;
    std::shared_ptr<TarnNPConnection> connection;
    uint32_t came_at = 0;  // pl_Ticks
    PlayerState state = PlayerState::kLoading;
    FixedText<63> name = {};
    int8_t team = 0;
    int8_t wanted_team = 0;  // for the next mission; 0 = the same
    std::array<SideChoice, 2> sides = {};
    int8_t clan = 0;  // whose side password he has shown: 1 or 2, wherever they play now; 0 = none
    bool spectating = false;
    bool auto_medic = true;        // he calls for one as soon as he falls
    bool was_moved = false;        // to another side than he would be on, and does not know yet
    uint32_t team_changed_at = 0;  // pl_Ticks; 0 = he has not changed it
    uint8_t leader = kNoLeader;    // server/players/squads.h
    uint8_t fire_team = 0;
    SquadPlans plans;              // for the running mission
    std::string machine_id = {};   // see JoinRequest; may be empty
    uint32_t online_id = 0;        // likewise 0
    bool online_id_valid = false;  // the service has sent him

    bool muted = false;  // see server_Mute

    // What his machine knows.
    bool has_entered = false;      // any of this game's missions
    int32_t loading_requests = 0;  // in this mission
    int32_t seconds_loading = 0;
    bool is_checked = false;                         // and his game data have been compared in it
    bool has_world = false;                          // every object of the running mission, and hears what changes
    std::vector<TarnMessage> early_requests = {};    // that wait for the mission to run
    std::vector<uint32_t> told_at = {};              // by pool and slot, when he last had an object's state
    std::map<uint16_t, uint32_t> described_at = {};  // other players' soldiers, by handle, when he asked for them
    std::vector<MarkerUpdate> told_markers = {};     // on his map, by handle
    uint32_t markers_told_at = 0;                    // all of them
    PlayerWaits told_waits = {.rearm_state = kNotRearming};
    LineState line = {};
    int32_t bad_line_seconds = 0;  // that it has been beyond what the host allows

    // What everybody's machine knows of him, by ScoreField.
    std::array<int32_t, kScoreFields> told_scores = {};

    // What he carries. A single-player game keeps the counts in LocalPlayer: see inv_ArmsOf.
    LoadoutText loadout = {};
    std::array<LoadoutEntry, kLoadoutWeapons> items = {};
    Inventory slots = {};
    AmmoCounts class_counts = {};                // loose rounds, by ammunition class
    AmmoCounts bucket_counts = {};               // rounds in shared clips, by ammunition bucket
    std::array<uint8_t, 256> ammo_variant = {};  // 0 to 2, by the index of the ammunition

    // How he fares.
    PlayerStats stats;
    int32_t shot_count = 0;
    Allowance shots;
    std::array<FixVec3, 16> muzzles = {};             // of the last two seconds, see server_NoteMuzzle
    std::map<const InvSlot*, uint32_t> reloads = {};  // pl_Ticks, when each weapon's last one began
    Allowance work, sent;                             // what his requests cost the others (server/requests.cpp)
    Allowance corrections;                            // of where he is, by his own machine
    FixVec3 heard_at = {};                            // where his soldier was when his last word came
    uint8_t hits = 0;                                 // that he has scored; the number wraps
    uint32_t stood_level_at = 0;   // the last tick in which he did not stand higher than his soldier here
    uint32_t protected_until = 0;  // tick: nobody runs over one who has just come back and has not fired yet
    bool choosing = false;         // weapons and spawn point, before he first appears
    uint32_t armoury_opens = 0;    // the tick in which it serves him again
    Placement stood_at = {};       // in the last second
    int32_t seconds_still = 0;     // that he has been there
    uint32_t zone_bits = 0;        // bit 0: he is in a zone; bit t: in one of team t
    int32_t zone_seconds = 0;      // that he has stood in zones, in this mission
    int32_t alive_ticks = 0;
    int32_t dead_ticks = 0;
    int32_t medic_ticks = 0;  // left to a medic, while he lies fallen
    bool calls_medic = false;
    int16_t breath_used = 0;  // under water, in quarters of a second; the host's own player has GameStanding's

    // While he is dead (server/players/respawning.h).
    bool waits_to_return = false;  // he has named a place
    bool is_out = false;           // for the rest of the mission; he watches
    uint16_t return_point = 0xFFFF;
    int32_t penalty_ticks = 0;  // that he lies longer than others

    // As his machine last reported.
    std::array<uint8_t, 2> timing = {};  // these two are kept for whoever watches the server
    std::array<RankedTarget, kRankedTargets> targets = {};

    bool IsInGame() const { return state == PlayerState::kPlaying; }
    DCB* LiveSoldier() const;                                   // null when he has none, or its slot was freed
    bool IsLocal() const;                                       // the host's own player
    uint32_t Ip() const;                                        // that he plays from; 0 for the host's own player
    bool OnlyWatches() const { return spectating && !is_out; }  // has come for that
    void ForgetScore() { stats = {.object = stats.object}, zone_seconds = 0; }
    const SideChoice& Side() const { return sides[game_SideOfTeam(team)]; }
};

// In the order of their numbers.
std::span<SrvPlayer* const> server_Players();

// Null when there is none.
SrvPlayer* server_FindPlayerByObject(const DCB& soldier);
SrvPlayer* server_FindPlayerByNumber(int number);
SrvPlayer* server_FindPlayerByConnection(const TarnNPConnection& connection);
SrvPlayer* server_LocalPlayer();

// He gets the lowest free number. Null when there is none.
SrvPlayer* server_PlayerAdd(const JoinRecord& join, std::shared_ptr<TarnNPConnection> connection);

// The others neither read nor hear him, or do again. Who comes from his address later is muted too, or he would only
// have to join again.
void server_Mute(SrvPlayer& player, bool muted);

// Closes his connection. His soldier is the caller's to remove.
void server_PlayerRemove(SrvPlayer& player, NetReason reason);
void server_ClearPlayerSlots();  // the game has ended

// 10, 50, 80 or 100 for at most one, two, three or more playing players.
int32_t server_PlayerCountPercent();

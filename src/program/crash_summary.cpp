// program/crash_summary.cpp
#include <algorithm>

#include "core/crash/crash_dump.h"
#include "core/files/expansion.h"
#include "core/state.h"
#include "core/text/strings.h"
#include "netgame/net_game.h"
#include "session/score/game_summary.h"
#include "session/session.h"

namespace {

constexpr uint32_t kWholeTicksPerSecond = 62;

constexpr struct {
    GameType type;
    const char* name;
} kGameTypeNames[] = {
    {GameType::kCoop, "COOP"},
    {GameType::kCoopVariant, "COOP"},
    {GameType::kAdvanceAndSecure, "AAS"},
    {GameType::kTeamDeathmatch, "TEAMDEATHMATCH"},
    {GameType::kTeamKingOfTheHill, "TKOTH"},
    {GameType::kCaptureTheFlag, "CTF"},
    {GameType::kSearchAndDestroy, "SAD"},
    {GameType::kAttackAndDefend, "AAD"},
    {GameType::kFlagball, "FLAGBALL"},
    {GameType::kConquerAndControl, "CAC"},
    {GameType::kDeathmatch, "DEATHMATCH"},
    {GameType::kDeathmatchVariant, "DEATHMATCH"},
    {GameType::kKingOfTheHill, "KOTH"},
};

void WriteState(DumpFile& file) {
    if (state_Current == nullptr) return;
    if (str_Equal(state_Current->name, "MainMenu")) file.Print("In menu state...\n");
    if (str_Equal(state_Current->name, "Game Loop")) file.Print("In game state...\n");
}

void WriteConnection(DumpFile& file) {
    switch (NetGame.connect_type) {
        case ConnectType::kNone: return file.Print("Single player mission\n");
        case ConnectType::kOnline: return file.Print("Vestrahub ");
        case ConnectType::kLan: return file.Print("LAN ");
        case ConnectType::kDirect: return file.Print("Direct IP ");
    }
    file.Print("[%d%s]", static_cast<int>(NetGame.connect_type), "???");
}

void WriteRole(DumpFile& file) {
    if (NetGame.is_host)
        file.Print(NetGame.has_local_player ? "server-player\n" : "server\n");
    else if (NetGame.has_local_player)
        file.Print("client\n");
}

void WriteDuration(DumpFile& file, const char* label, uint32_t seconds) {
    file.Print("%s: %u %2.2u:%2.2u:%2.2u\n", label, seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60,
               seconds % 60);
}

void WriteGameType(DumpFile& file) {
    file.Print("Game type: ");
    for (const auto& row : kGameTypeNames) {
        if (row.type == NetGame.game_type) file.Print("%s\n", row.name);
    }
}

void WriteSummary(DumpFile& file) {
    WriteState(file);
    WriteConnection(file);
    if (NetGame.networked) WriteRole(file);
    file.Print("Number of players: %d, Max players: %d\n",
               NetGame.is_host ? NetGame.server_player_count : NetGame.client_player_count, NetGame.max_players);
    file.Print("Mission: \"%s\"\n", RunningMissionName.c_str());
    if (!sys_ExpansionFolder.empty()) file.Print("Expansion: \"%s\"\n", sys_ExpansionFolder.c_str());
    WriteDuration(file, "Server uptime", stats_GetPlayTime() / 1000);
    WriteDuration(file, "Mission time", gameTick / kWholeTicksPerSecond);
    if (NetGame.networked) WriteGameType(file);
}

void WriteLastPacket(DumpFile& file, const NetPacketRecord& packet) {
    file.Print("\nLast Network Packet : %d msgs.  %d bytes.\n", packet.message_count, packet.size);
    const int kept = std::clamp<int>(packet.message_count, 0, packet.messages.size());
    for (int i = 0; i < kept; ++i) file.Print("#%d(%d) ", packet.messages[i].id, packet.messages[i].length);
    file.Print(kept > 0 ? "\n\n" : "\n");
}

}  // namespace

void sys_DumpGameState(DumpFile& file) {
    pl_Guarded([&] { WriteSummary(file); });
    WriteLastPacket(file, NetGame.last_packet);
}

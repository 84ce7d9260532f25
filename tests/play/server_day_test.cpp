// A dedicated server on a fast clock: some crowded minutes, and a day, which is for the long nights: 20 minutes and
// more.
//
//     build/play/tests_play --gtest_also_run_disabled_tests --gtest_filter='*ServerDay*'
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <fstream>

#include "glib/object.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "server/rules/rotation.h"
#include "session/game_record.h"
#include "session/session.h"
#include "settings/mission_list.h"
#include "tests/support/bare_player.h"
#include "tests/support/scripted_player.h"

namespace {

constexpr int kHours = 24;
constexpr size_t kPlayersOfADay = 6;
constexpr int kTicksBetweenPumps = 4;

int HoursFromEnvironment() {
    const char* hours = std::getenv("GALESWORN_HOURS");
    return hours ? std::atoi(hours) : kHours;
}

size_t ResidentBytes() {
    size_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * static_cast<size_t>(sysconf(_SC_PAGESIZE));
}

struct Held {
    size_t heap, resident;
    int objects;
};

class BusyServer {
public:
    explicit BusyServer(size_t most_players)
        : most_players_(most_players), server_({.switches = "/SERVEONLY", .ticks_per_frame = 8, .clock = kClock}) {
        server_.Folder().PutText("game.cfg",
                                 server_.Folder().Read("game.cfg") +
                                     "time_limit = 7\r\nmphostpuntplayerswithsamepcids = 0\r\nmpmaxplayers = 64\r\n");
        server_.Launch();
        server_.WaitUntil([&] { return server_.IsInMission(); }, Seconds(60));
        address_ = {kPlLoopback, NetGame.manager->Address().port};
    }

    // People come, play for a while, and go; some of them without a word. Each happens once in so many pumps.
    void Run(double seconds, unsigned between_coming, unsigned between_going) {
        for (int ticks = 0; ticks < Seconds(seconds); ticks += kTicksBetweenPumps) {
            server_.Wait(kTicksBetweenPumps);
            if (random_() % between_coming == 0 && players_.size() < most_players_) Come();
            if (random_() % between_going == 0 && !players_.empty()) Go();
            for (const auto& player : players_) player->Pump();
            std::erase_if(players_, [](const auto& player) { return !player->IsOpen(); });
        }
    }

    bool IsFull() const {
        return players_.size() == most_players_ &&
               std::ranges::all_of(players_, [](const auto& player) { return player->IsPlaying(); });
    }

    // With nobody there, 100 ticks into the rotation's first mission.
    Held Measure() {
        players_.clear();
        server_.WaitUntil([] { return server_Players().empty(); }, Seconds(200), 8);
        const std::string first = server_MissionCycleCurrent()->file_name;
        if (first_.empty()) first_ = first;
        server_MissionCycleChooseNext(first_);
        MissionState = MissionCode::kGameOver;
        server_.WaitUntil([&] { return !server_.IsInMission(); }, Seconds(10));
        server_.WaitUntil([&] { return server_.IsInMission() && gameTick >= 100; }, Seconds(60));
        return {HeapBytesInUse(), ResidentBytes(), static_cast<int>(GObject::LiveCount())};
    }

    int came = 0;

private:
    static constexpr uint32_t kClock = 0u - 11u * 3600 * 1000;  // it wraps in the twelfth hour

    void Come() {
        // The host takes only ten hellos a second from one address.
        const uint32_t own_ip = kPlLoopback + static_cast<uint32_t>(came % 200);
        players_.push_back(std::make_unique<BarePlayer>(address_, JoinRecord{.player_name = "Wren"}, own_ip));
        players_.back()->shoots = true;
        ++came;
    }

    void Go() {
        const auto who = players_.begin() + random_() % players_.size();
        if (random_() % 2) (*who)->Leave();
        players_.erase(who);
    }

    size_t most_players_;
    ScriptedPlayer server_;
    PlAddress address_;
    std::vector<std::unique_ptr<BarePlayer>> players_;
    std::minstd_rand random_;
    std::string first_;
};

}  // namespace

// What breaks without it: the evening on which everybody comes.
PLAY(ServerDay, SixtyFourPlayAndOthersTakeThePlacesOfThoseWhoGo) {
    BusyServer server(64);
    const auto never = ~0u;
    for (int tries = 0; tries < 60 && !server.IsFull(); ++tries) server.Run(1, 1, never);
    ASSERT_TRUE(server.IsFull());
    EXPECT_EQ(server_Players().size(), 64u);

    server.Run(150, 20, 20);
    EXPECT_GT(server.came, 150);
    // Who went without a word keeps his place until his time is up.
    for (int tries = 0; tries < 90 && !server.IsFull(); ++tries) server.Run(1, 1, never);
    EXPECT_TRUE(server.IsFull());
    EXPECT_EQ(server_Players().size(), 64u);
}

PLAY(ServerDay, DISABLED_ItsMemoryIsWhatItWasAfterTheFirstHour) {
    alarm(0);
    BusyServer server(kPlayersOfADay);
    Held first = {};
    for (int hour = 1; hour <= HoursFromEnvironment(); ++hour) {
        server.Run(3600, 1000, 4000);
        const Held now = server.Measure();
        if (hour == 1) first = now;
        std::printf("hour %2d: heap %zu, resident %zu, graphics objects %d, %d have come, mission %d, clock %u\n", hour,
                    now.heap, now.resident, now.objects, server.came, Server.missions_started, pl_Ticks());
        std::fflush(stdout);
        EXPECT_NEAR(double(now.heap), double(first.heap), 100'000) << "hour " << hour;
        EXPECT_NEAR(double(now.resident), double(first.resident), 8e6) << "hour " << hour;
        EXPECT_EQ(now.objects, first.objects) << "hour " << hour;
    }
}

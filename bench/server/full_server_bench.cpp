// bench/server/full_server_bench.cpp
//
// The real program as a dedicated server, with players without a game who walk about and shoot, and some who do their
// worst. Its share of a core, the ticks that it holds, and each client's traffic, for 20 seconds of real time.
#include <benchmark/benchmark.h>

#include <memory>
#include <vector>

#include "platform/secrets.h"
#include "tests/support/armoury.h"
#include "tests/support/bare_player.h"
#include "tests/support/game_process.h"
#include "tests/support/troublemaker.h"

namespace {

constexpr uint32_t kMeasuredMs = 20'000;
constexpr uint32_t kMostMsToJoin = 60'000;
constexpr uint32_t kTickMs = 16;
constexpr int kTicksBetweenStates = 3;  // that each player is sent

class Crowd {
public:
    Crowd(PlAddress host, int64_t size) {
        for (int64_t i = 0; i < size; ++i) {
            // The host lets in only so many newcomers of one address.
            players_.push_back(std::make_unique<BarePlayer>(host, JoinRecord{.player_name = "Wren"},
                                                            kPlLoopback + static_cast<uint32_t>(i)));
            players_.back()->shoots = true;
        }
    }

    // From now on the last ones do.
    void LetDoTheirWorst(int64_t how_many) { worst_ = static_cast<size_t>(how_many); }

    void RunFor(uint32_t ms, auto until) {
        for (const uint32_t start = pl_Ticks(); pl_Ticks() - start < ms && !until(); pl_Sleep(4)) {
            for (const auto& player : players_) player->Pump();
            if (pl_Ticks() - worst_at_ < kTickMs) continue;
            worst_at_ = pl_Ticks();
            for (size_t i = players_.size() - worst_; i < players_.size(); ++i)
                DoHisWorst(*players_[i], players_[0]->number);
        }
    }
    void RunFor(uint32_t ms) {
        RunFor(ms, [] { return false; });
    }

    bool IsPlaying() const {
        return std::ranges::all_of(players_, [](const auto& player) { return player->IsPlaying(); });
    }

    double CountOpen() const {
        return static_cast<double>(
            std::ranges::count_if(players_, [](const auto& player) { return player->IsOpen(); }));
    }

    // Of all of them together.
    double Sum(auto what) const {
        double sum = 0;
        for (const auto& player : players_) sum += static_cast<double>(what(*player));
        return sum;
    }

private:
    std::vector<std::unique_ptr<BarePlayer>> players_;
    size_t worst_ = 0;
    uint32_t worst_at_ = 0;
};

uint64_t BytesHeard(BarePlayer& player) { return player.Connection().Link()->Received().bytes; }
uint64_t BytesSaid(BarePlayer& player) { return player.Connection().Link()->Sent().bytes; }
uint32_t StatesHeard(BarePlayer& player) { return player.heard[ServerWorldState::kId]; }

void FullServer(benchmark::State& state) {
    const SampleGame game;
    const ArmouryScope armoury;
    LoadArmoury();
    const auto port = static_cast<uint16_t>(40'000 + pl_RandomSecret() % 20'000);
    game.PutText(
        "game.cfg",
        game.Read("game.cfg") +
            "mpmaxplayers = 64\r\nmphostpuntplayerswithsamepcids = 0\r\nmpipaddressstring = \"127.0.0.1\"\r\n" +
            "mplanserverportmin = " + std::to_string(port) + "\r\nmplanserverportmax = " + std::to_string(port) +
            "\r\n");
    GameProcess server({"/SERVEONLY"});
    if (!server.WaitUntilRunning()) return state.SkipWithError(server.Output().c_str());

    Crowd crowd({kPlLoopback, port}, state.range(0));
    crowd.RunFor(kMostMsToJoin, [&] { return state.range(0) > 0 && crowd.IsPlaying(); });
    if (!crowd.IsPlaying()) return state.SkipWithError("not everybody has joined");
    crowd.LetDoTheirWorst(state.range(1));
    crowd.RunFor(5000);

    const double clients = std::max<double>(static_cast<double>(state.range(0)), 1);
    const double heard = crowd.Sum(BytesHeard), said = crowd.Sum(BytesSaid), states = crowd.Sum(StatesHeard);
    const double cpu = server.CpuSeconds();
    for (auto _ : state) crowd.RunFor(kMeasuredMs);
    const double seconds = kMeasuredMs / 1000.0;
    const double spent = server.CpuSeconds() - cpu;
    state.counters["core_percent"] = spent / seconds * 100;
    state.counters["ms_a_tick"] = spent * kTickMs / seconds;
    state.counters["still_there"] = crowd.CountOpen();
    state.counters["ticks_per_second"] = (crowd.Sum(StatesHeard) - states) / clients / seconds * kTicksBetweenStates;
    state.counters["bytes_to_each"] = (crowd.Sum(BytesHeard) - heard) / clients / seconds;
    state.counters["bytes_from_each"] = (crowd.Sum(BytesSaid) - said) / clients / seconds;
}
BENCHMARK(FullServer)
    ->ArgNames({"players", "of them hostile"})
    ->ArgsProduct({{0, 16, 32, 64}, {0}})
    ->Args({64, 1})
    ->Args({64, 8})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

}  // namespace

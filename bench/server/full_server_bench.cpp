// bench/server/full_server_bench.cpp
//
// The real program as a dedicated server, with players without a game who walk about and shoot, and some who do their
// worst. Its share of a core, the ticks that it holds, and each client's traffic, for 20 seconds of real time; and how
// old on average the last word is that a player has of the others: of those whom he may have in his sights (every
// fourth looks through them), of the others before him, and of those behind him.
#include <benchmark/benchmark.h>

#include <map>
#include <memory>
#include <vector>

#include "core/math/geometry.h"
#include "netgame/packed_value.h"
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

// What one player knows of the others.
class Watch {
public:
    enum Where { kInSights, kBefore, kBehind, kPlaces };

    void Take(const BarePlayer& player, const ServerWorldState& state) {
        // Counted by states: on a busy machine they come late to this process, which is no matter of the server's.
        const uint32_t now = ++states_ * kTicksBetweenStates * kTickMs;
        for (ByteReader in(state.records); in.Left() > 0;) {
            const size_t length = in.U8();
            const DcbHandle handle = in.U16();
            in.Skip(sizeof(uint16_t));
            ByteReader record(in.Take(length));
            record.Skip(sizeof(uint8_t) * 2 + sizeof(DcbHandle));  // a player's seat, gun and carrier
            const int32_t x = net_UnpackValue16(record.U16()), y = net_UnpackValue16(record.U16());
            if (length != kPlayerRecord || handle == player.soldier) continue;
            const auto [told, is_new] = told_.try_emplace(handle, now);
            const double gap = now - std::exchange(told->second, now);
            const int32_t off = math_AngleBetween(math_Atan2(y, x), player.yaw << 16);
            const Where where = player.aims && off < math_Degrees(20) ? kInSights
                                : off < math_Degrees(55)              ? kBefore
                                                                      : kBehind;
            time_[where] += gap;
            age_[where] += gap * gap / 2;
        }
    }

    // Of all of them together.
    static double MeanAge(std::span<const Watch> all, Where where) {
        double time = 0, age = 0;
        for (const Watch& watch : all) {
            time += watch.time_[where];
            age += watch.age_[where];
        }
        return age / std::max(time, 1.0);
    }

private:
    static constexpr size_t kPlayerRecord = 18;

    uint32_t states_ = 0;
    std::map<DcbHandle, uint32_t> told_;  // when, by handle
    std::array<double, kPlaces> time_ = {}, age_ = {};
};

class Crowd {
public:
    Crowd(PlAddress host, int64_t size) {
        for (int64_t i = 0; i < size; ++i) {
            // The host lets in only so many newcomers of one address.
            players_.push_back(std::make_unique<BarePlayer>(host, JoinRecord{.player_name = "Wren"},
                                                            kPlLoopback + static_cast<uint32_t>(i)));
            players_.back()->shoots = true;
            players_.back()->aims = i % 4 == 0;
        }
    }

    void BeginToWatch() {
        watches_.resize(players_.size());
        for (size_t i = 0; i < players_.size(); ++i)
            players_[i]->on_state = [this, i](const auto& state) { watches_[i].Take(*players_[i], state); };
    }
    double MeanAge(Watch::Where where) const { return Watch::MeanAge(watches_, where); }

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
    std::vector<Watch> watches_;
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
    crowd.BeginToWatch();
    const double cpu = server.CpuSeconds();
    for (auto _ : state) crowd.RunFor(kMeasuredMs);
    const double seconds = kMeasuredMs / 1000.0;
    const double spent = server.CpuSeconds() - cpu;
    state.counters["core_percent"] = spent / seconds * 100;
    state.counters["ms_a_tick"] = spent * kTickMs / seconds;
    state.counters["still_there"] = crowd.CountOpen();
    state.counters["ticks_per_second"] = (crowd.Sum(StatesHeard) - states) / clients / seconds * kTicksBetweenStates;
    state.counters["bytes_to_each"] = (crowd.Sum(BytesHeard) - heard) / clients / seconds;
    state.counters["ms_old_in_sights"] = crowd.MeanAge(Watch::kInSights);
    state.counters["ms_old_before"] = crowd.MeanAge(Watch::kBefore);
    state.counters["ms_old_behind"] = crowd.MeanAge(Watch::kBehind);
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

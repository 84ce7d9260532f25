// What the link alone costs a host in one tick: every client sends his state, and every third gets a full packet.
#include <benchmark/benchmark.h>

#include <list>

#include "tarn/tarn_np_manager.h"

namespace {

// One manager plays the host and up to 64 others join it over loopback, all in one process and on
// a made-up clock that moves 16 ms a step. After the joining, each round has the clients send and
// pump while the timer is paused, and then times the host's own sends and its pump. The clock also
// picks which third of the connections gets the large packet.
void Ignore(TarnNPConnection&, uint8_t, ByteSpan) {}

void HostTick(benchmark::State& state) {
    constexpr PlAddress kAnyPort[] = {{kPlLoopback}};
    std::vector<TarnConnectionRef> host_ends, client_ends;
    TarnNPManager host;
    std::list<TarnNPManager> clients(state.range(0));
    uint32_t now = 0;
    const auto pump_clients = [&] {
        now += 16;
        for (TarnNPManager& client : clients) client.Pump(now);
    };
    const auto admit = [&](const TarnApplicant& applicant) {
        host_ends.push_back(applicant.connection);
        return TarnVerdict{true};
    };

    host.OpenSocket(kAnyPort);
    host.StartHosting({nullptr, admit, Ignore});
    for (TarnNPManager& client : clients) {
        client.OpenSocket(kAnyPort);
        client_ends.push_back(client.Join(
            host.Address(), [](uint64_t) { return std::vector<uint8_t>(); }, Ignore, now));
    }
    for (; now < kTarnJoinTimeoutMs; host.Pump(now)) pump_clients();
    if (host_ends.size() != clients.size()) return state.SkipWithError("not everybody has joined");

    const std::vector<uint8_t> own_state(48), world_state(1272);
    for (auto _ : state) {
        state.PauseTiming();
        for (const TarnConnectionRef& end : client_ends) end->SendMessage(12, own_state, TarnDelivery::kUnreliable);
        pump_clients();
        state.ResumeTiming();
        // Tick 100 gives 100 % 3 = 1 and serves ends 1, 4, 7 and so on, so three ticks reach
        // everybody once.
        for (size_t i = now / 16 % 3; i < host_ends.size(); i += 3)
            host_ends[i]->SendMessage(10, world_state, TarnDelivery::kUnreliable);
        host.Pump(now);
    }
}
BENCHMARK(HostTick)->Arg(0)->Arg(16)->Arg(32)->Arg(64)->Unit(benchmark::kMicrosecond);

}  // namespace

// bench/core/mem_bench.cpp
//
// The heap through one mission, beside the system's allocator: loading keeps 3,000 blocks of 32 bytes to 64 KB, each
// made from a file that is freed right after; play replaces 5,000 of them; the end frees all.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <random>
#include <vector>

#include "core/mem.h"

namespace {

constexpr size_t kKeptBlocks = 3000;
constexpr size_t kReplacedBlocks = 5000;

template <class Allocate, class Free>
void PlayMission(benchmark::State& state, Allocate allocate, Free free_block) {
    std::mt19937 random(1);
    std::vector<size_t> sizes(kKeptBlocks + kReplacedBlocks);
    for (size_t& size : sizes) size = (32 + random() % 32) << random() % 11;

    std::vector<void*> kept(kKeptBlocks);
    for (auto _ : state) {
        for (size_t i = 0; i < kKeptBlocks; ++i) {
            void* file = allocate(sizes[i] * 2);
            benchmark::DoNotOptimize(file);
            kept[i] = allocate(sizes[i]);
            free_block(file);
        }
        for (size_t i = kKeptBlocks; i < sizes.size(); ++i) {
            void*& block = kept[i * 7919 % kKeptBlocks];
            free_block(block);
            block = allocate(sizes[i]);
        }
        for (void* block : kept) free_block(block);
    }
    state.SetItemsProcessed(state.iterations() * (2 * kKeptBlocks + kReplacedBlocks));
}

void MissionHeap(benchmark::State& state) {
    PlayMission(
        state, [](size_t size) { return mem_Alloc(size, 16, 0, "PFF LOADED FILE"); }, mem_Free);
}
BENCHMARK(MissionHeap)->Unit(benchmark::kMillisecond);

void MissionHeapYardstickMalloc(benchmark::State& state) { PlayMission(state, std::malloc, std::free); }
BENCHMARK(MissionHeapYardstickMalloc)->Unit(benchmark::kMillisecond);

}  // namespace

// bench/core/memory/mem_bench.cpp
//
// The heap through one mission, beside the system's allocator: loading keeps 3,000 blocks of 32 bytes to 64 KB, each
// made from a file that is freed right after; play replaces 5,000 of them; the end frees all.
#include <benchmark/benchmark.h>

#include <array>
#include <cstdlib>
#include <random>
#include <vector>

#include "bench/yardstick.h"
#include "core/memory/mem.h"

namespace {

constexpr size_t kKeptBlocks = 3000;
constexpr size_t kReplacedBlocks = 5000;

template <class Allocate, class Free>
void PlayMission(const std::vector<size_t>& sizes, Allocate allocate, Free free_block) {
    std::array<void*, kKeptBlocks> kept;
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

void* HeapAlloc(size_t size) { return mem_Alloc(size, 16, 0, "PFF LOADED FILE"); }

void MissionHeapBesideMalloc(benchmark::State& state) {
    std::mt19937 random(1);
    std::vector<size_t> sizes(kKeptBlocks + kReplacedBlocks);
    for (size_t& size : sizes) size = (32 + random() % 32) << random() % 11;

    CompareWithYardstick(
        state, [&] { return MillisecondsOf([&] { PlayMission(sizes, HeapAlloc, mem_Free); }); },
        [&] { return MillisecondsOf([&] { PlayMission(sizes, std::malloc, std::free); }); });
}
BENCHMARK(MissionHeapBesideMalloc)->Unit(benchmark::kMillisecond);

}  // namespace

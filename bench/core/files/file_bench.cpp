// bench/core/files/file_bench.cpp
//
// What loading a mission pays for its files, each beside the least that the same work can cost.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <unistd.h>
#include <zlib.h>

#include <random>

#include "bench/yardstick.h"
#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/files/pff.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"

namespace {

constexpr int kEntryCount = 2000;
constexpr size_t kLargestEntry = 64 << 10;

// Mounts entries of 1 to 64 KB, small ones more often, and answers their names in no order.
std::vector<std::string> MountEntries(const ScratchFolder& folder) {
    std::mt19937 random(1);
    std::map<std::string, Bytes> entries;
    std::vector<std::string> names;
    for (int i = 0; i < kEntryCount; ++i) {
        const size_t least = 1024 << random() % 6;
        entries[names.emplace_back("entry" + std::to_string(i) + ".dat")] = Bytes(least + random() % least, 'x');
    }
    folder.Mount(entries);
    std::ranges::shuffle(names, random);
    return names;
}

// It may take 1.3 times as long as reading the same bytes from known places into one buffer.
void ArchiveLoadBesidePread(benchmark::State& state) {
    const ScratchFolder folder;
    const std::vector<std::string> names = MountEntries(folder);
    const auto load = [&] {
        for (const std::string& name : names) benchmark::DoNotOptimize(file_Load(name).data());
    };

    std::vector<PffEntry> entries;
    for (const std::string& name : names) entries.push_back(*pff_FindEntry(name, *file_GetArchive(4)));
    const int archive = open("resource.pff", O_RDONLY);
    Bytes buffer(kLargestEntry);
    const auto read = [&] {
        for (const PffEntry& entry : entries)
            benchmark::DoNotOptimize(pread(archive, buffer.data(), entry.size, entry.offset));
    };

    CompareWithYardstick(
        state, [&] { return MillisecondsOf(load); }, [&] { return MillisecondsOf(read); });
    close(archive);
}
BENCHMARK(ArchiveLoadBesidePread)->Unit(benchmark::kMillisecond);

// A megabyte that packs about as well as a texture.
Bytes NoisyRamp() {
    std::mt19937 random(1);
    Bytes bytes(1 << 20);
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(i / 64 + random() % 8);
    return bytes;
}

// It may take 1.05 times as long. Both start from packed bytes that are loaded already.
void ExpandBesideZlib(benchmark::State& state) {
    Bytes plain = NoisyRamp();
    const Bytes packed = EncodeCompressed(plain);
    const auto expand = [&] {
        MemBytes block = mem_AllocBytes(packed.size(), "bench");
        std::ranges::copy(packed, block.begin());
        return MillisecondsOf([&] { benchmark::DoNotOptimize(DeCompressBFC(std::move(block)).data()); });
    };
    const auto zlib_alone = [&] {
        const Bytes stream(packed.begin() + 8, packed.end());
        uLongf size = plain.size();
        return MillisecondsOf(
            [&] { benchmark::DoNotOptimize(uncompress(plain.data(), &size, stream.data(), stream.size())); });
    };
    CompareWithYardstick(state, expand, zlib_alone);
}
BENCHMARK(ExpandBesideZlib)->Unit(benchmark::kMillisecond);

// Loading included. It should reach 150 MB a second.
void TokenizeDefinitions(benchmark::State& state) {
    std::string text;
    for (int item = 0; text.size() < 10'000'000; ++item) {
        text += "begin \"Supply truck " + std::to_string(item) + "\"\r\n\tid " + std::to_string(item * 7) +
                "\r\n\tgraphic truck.3di // the near model\r\n\tmass 5200.5\r\n\tseat 1, -0.75, 1.25, 0.5, 90\r\n"
                "\t; armour by side\r\n\tarmor 12 8 8 4\r\nend\r\n\r\n";
    }
    const ScratchFolder folder;
    folder.Mount({{"items.def", ToBytes(text)}});
    int64_t tokens = 0;
    const auto count = [&](const ParseTokens* line, int) {
        if (line) tokens += line->count;
        return 0;
    };
    for (auto _ : state) ParseASCIIFile("items.def", count, kTextSeed);
    state.SetBytesProcessed(state.iterations() * text.size());
    state.SetItemsProcessed(tokens);
}
BENCHMARK(TokenizeDefinitions)->Unit(benchmark::kMillisecond);

}  // namespace

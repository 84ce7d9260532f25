// bench/glib/textures/texture_bench.cpp
//
// What a texture costs while a level loads: from pixels or from a compressed file to the card, with its mip levels.
#include <benchmark/benchmark.h>

#include <bit>
#include <numeric>

#include "glib/textures/texture.h"
#include "tests/support/dds_file.h"
#include "tests/support/glib_session.h"

namespace {

// Times load() from the call until the card has finished with the upload. The side of the texture
// is the benchmark's argument, and the rate counts the pixels of the largest level only.
template <class Load>
void Measure(benchmark::State& state, Load load) {
    const test::GLibSession glib(test::Drawing::OpenGL);
    const auto card = glib.Device().CreateEventQuery();
    for (auto _ : state) {
        GTex2D* texture = load();
        if (!texture) return state.SkipWithError("no texture");
        // Issues the query once, then polls it. Otherwise the driver could put off the upload
        // beyond the measured time.
        for (card->Issue(); !card->IsDone();) continue;
        // Keeps textures from piling up over the iterations. Its cost is part of the result.
        GLib::FreeTexture(texture);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0) * state.range(0));
}

void UploadPixelsWithMipLevels(benchmark::State& state) {
    const int side = static_cast<int>(state.range(0));
    std::vector<Argb> pixels(side * side);
    // Even 1,024 * 1,024 pixels only count up to 0xFF0FFFFF, so all stay opaque.
    std::iota(pixels.begin(), pixels.end(), 0xFF000000);
    Measure(state, [&] { return GLib::CreateTextureFromMemory("pixels", pixels, GFormatIndex::Argb, side, side, 0); });
}

void UploadDxt5WithMipLevels(benchmark::State& state) {
    const uint32_t side = static_cast<uint32_t>(state.range(0));
    // DXT5 takes one byte a pixel. For a side of 256 all levels need 87,408 bytes, and this gives
    // 131,072.
    Bytes blocks(2 * side * side);  // more than all levels take
    std::iota(blocks.begin(), blocks.end(), 0);
    // The bit width is the number of levels down to 1 x 1: 9 for a side of 256, 11 for 1,024.
    const Bytes file = DdsFile({side, side, "DXT5", static_cast<uint32_t>(std::bit_width(side))}, blocks);
    Measure(state, [&] { return GLib::LoadTexture("file", file, kTexDdsFile); });
}

BENCHMARK(UploadPixelsWithMipLevels)->Arg(256)->Arg(1024)->Unit(benchmark::kMillisecond);
BENCHMARK(UploadDxt5WithMipLevels)->Arg(256)->Arg(1024)->Unit(benchmark::kMillisecond);

}  // namespace

// tests/support/test_terrain.h
//
// Ground for tests and benchmarks to stand on, without graphics.
#pragma once

#include "core/math/math.h"
#include "terrain/ground/tiles.h"
#include "tests/support/metres.h"
#include "tests/support/scratch_folder.h"
#include "tools/picture.h"

// The lines of a definition that put the map at x 0 to 1024 and y 0 to -1024, with empty sectors all round.
inline constexpr std::string_view kSectorsInARingOfSea =
    "polytrn_sectorcount 4\n"
    "polytrn_sectors 0 0 0 0\n"
    "polytrn_sectors 0 1 3 0\n"
    "polytrn_sectors 0 2 4 0\n"
    "polytrn_sectors 0 0 0 0\n"
    "polytrn_origin -1 -1\n";

// In place of the map's own.
void LayTiles(const std::vector<TileEntry>& tiles);

// The sample game with "isle1" loaded, road and all, by the settings in GameCfg. The environment file may be empty.
class SampleIsland : public SampleGame {
public:
    explicit SampleIsland(std::string_view environment = "");
    ~SampleIsland();
};

// A map made for one test. It lies at x 0 to 1024 and y 0 to -1024, in a ring of empty sectors.
// `samples` is 1,024 square; `more_keys` are further lines of the definition.
void LoadTestGround(const ScratchFolder& folder, const Grid<uint16_t>& samples, std::string_view more_keys = "");

class TestTerrain : public ScratchFolder {
public:
    ~TestTerrain();

    void Load(const Grid<uint16_t>& samples, std::string_view more_keys = "") const {
        LoadTestGround(*this, samples, more_keys);
    }
};

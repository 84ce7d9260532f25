// tools/main.cpp
//
// make_game SOURCES FOLDER: makes the sample game, "Range One", from data/ and the recipes in tools/.
#include <cstdio>
#include <filesystem>

#include "tools/archive_writer.h"
#include "tools/clips/sample_clips.h"
#include "tools/clouds.h"
#include "tools/game_files.h"
#include "tools/hud/hud_pictures.h"
#include "tools/island/island.h"
#include "tools/menus/menus.h"
#include "tools/missions/mission_builder.h"
#include "tools/models/sample_models.h"
#include "tools/particles.h"
#include "tools/screens/screens.h"
#include "tools/sounds/sample_sounds.h"
#include "tools/source_files.h"

namespace {

using Step = void (*)(GameFiles&);

// clang-format off
const std::vector<Step> kSteps = {
    BuildIsland,
    PaintClouds,
    AddSampleModels,
    DryIslandOut,
    clips::AddSoldierClips,
    clips::AddWeaponClips,
    clips::AddPortraitClips,
    BuildSightPictures,
    BuildFonts,
    BuildLoadingPictures,
    BuildMenuPictures,
    BuildMenuFonts,
    BuildSummaryPictures,
    BuildIntroFilm,
    BuildPanelPictures,
    BuildMarkPictures,
    PaintParticles,
    BuildOpticPictures,
    BuildSounds,
    BuildHudMarks,
    BuildHudIcons,
    BuildMapSymbols,
    AddSourceFiles,
    BuildMenuPages,
    BuildMissions,
};
// clang-format on

void Write(const GameFiles& game, const std::filesystem::path& folder) {
    WriteWholeFile(folder / "resource.pff", EncodeArchive(game.packed));
    WriteWholeFile(folder / "localres.pff", EncodeArchive(game.missions));
    WriteWholeFile(folder / "language.pff", EncodeArchive(game.language));
    for (const auto& [name, packed] : game.expansions)
        WriteWholeFile(folder / "expansion" / name / (name + ".pff"), EncodeArchive(packed));
    for (const auto& [name, bytes] : game.mission_kit) WriteWholeFile(folder / ".." / "mission_kit" / name, bytes);
    for (const auto& [name, bytes] : game.loose) WriteWholeFile(folder / name, bytes);
    for (const auto& [name, bytes] : game.settings) {
        if (!std::filesystem::exists(folder / name)) WriteWholeFile(folder / name, bytes);
    }
}

}  // namespace

int main(int argc, char** argv) try {
    if (argc != 3) throw std::runtime_error("usage: make_game SOURCES FOLDER");
    GameFiles game{argv[1]};
    for (const Step step : kSteps) step(game);
    Write(game, argv[2]);
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "make_game: %s\n", error.what());
    return 1;
}

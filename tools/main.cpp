// tools/main.cpp
//
// make_game SOURCES FOLDER: makes the sample game, "Range One", from data/ and the recipes in tools/.
#include <cstdio>
#include <filesystem>
#include <fstream>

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

namespace fs = std::filesystem;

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
    BuildHudMarks,
    BuildHudIcons,
    BuildMapSymbols,
    AddSourceFiles,
    BuildSounds,
    BuildMenuPages,
    BuildMissions,
};
// clang-format on

constexpr char kListOfFiles[] = ".made";

std::map<std::string, Bytes> FilesOf(const GameFiles& game) {
    std::map<std::string, Bytes> files = game.loose;
    files["resource.pff"] = EncodeArchive(game.packed);
    files["localres.pff"] = EncodeArchive(game.missions);
    files["language.pff"] = EncodeArchive(game.language);
    for (const auto& [name, packed] : game.expansions) {
        // A mission's title is looked for in the archive of texts alone.
        std::map<std::string, Bytes> texts, others;
        for (const auto& [file, bytes] : packed) (file.ends_with(".bin") ? texts : others)[file] = bytes;
        const std::string archive = "expansion/" + name + '/' + name;
        files[archive + ".pff"] = EncodeArchive(others);
        if (!texts.empty()) files[archive + "L.pff"] = EncodeArchive(texts);
    }
    return files;
}

// An expansion that is gone from the sources would stay on offer. What the player has added, or may have changed, is
// left alone.
void RemoveWhatIsGone(const std::map<std::string, Bytes>& files, const std::map<std::string, Bytes>& settings,
                      const fs::path& folder) {
    std::ifstream earlier(folder / kListOfFiles);
    for (std::string name; std::getline(earlier, name);) {
        if (files.contains(name) || settings.contains(name)) continue;
        std::error_code ignored;  // a folder with more in it stays
        fs::remove(folder / name, ignored);
        fs::remove((folder / name).parent_path(), ignored);
    }
}

void Write(const GameFiles& game, const fs::path& folder) {
    const std::map<std::string, Bytes> files = FilesOf(game);
    RemoveWhatIsGone(files, game.settings, folder);
    std::string list;
    for (const auto& [name, bytes] : files) {
        WriteWholeFile(folder / name, bytes);
        list += name + '\n';
    }
    for (const auto& [name, bytes] : game.settings) {
        if (!fs::exists(folder / name)) WriteWholeFile(folder / name, bytes);
    }
    for (const auto& [name, bytes] : game.mission_kit) WriteWholeFile(folder / ".." / "mission_kit" / name, bytes);
    WriteWholeFile(folder / kListOfFiles, AsBytes(list));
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

// tools/source_files.h
//
// The builder's step for the files that are written by hand. What lies under data/packed goes into the archive under
// its bare name, whatever folder it is in; what lies under data/loose goes beside the archive with its folders.
// What lies under data/settings goes there too, but only into a new game folder: after that it is the player's.
// A folder of data/expansions becomes the expansion of that name, with its texts in NAME.strings. Its missions and
// sounds are left to their own steps.
// What editors and merges leave beside a file ("vehicles.def~", "#vehicles.def#", ".orig") is passed over.
// A folder that is named like a file, such as "items.def", is that file: its pieces, joined in the order of their
// names. In such a piece the line "paste NAME" stands for the text of data/pasted/NAME. An expansion's folder of that
// name adds to the game's pieces, and takes the place of those that are called like its own.
//
// On the way NAME.strings becomes the string table NAME.bin, a text (any file without a zero byte) gets CR LF line
// ends, effects and what they include (".fx", ".fxh") are scrambled, and pictures and samples are fitted to the game.
#pragma once

#include <filesystem>
#include <vector>

#include "tools/game_files.h"

void AddSourceFiles(GameFiles& game);

// The sources of that kind in a folder of data/ and the folders within, by their names.
std::vector<std::filesystem::path> SourcesIn(const GameFiles& game, const std::filesystem::path& folder,
                                             std::string_view extension);

// tools/game_files.h
//
// The sample game while it is being made. Each step of the builder (the table in tools/main.cpp) adds its files here;
// nothing is written before all steps have run. A step that cannot go on throws std::runtime_error with a line for
// the developer.
#pragma once

#include <map>
#include <string>

#include "tools/byte_writer.h"

struct GameFiles {
    std::string source_folder;  // data/

    std::map<std::string, Bytes> packed;    // the archive's entries: names of at most 19 characters, without a folder
    std::map<std::string, Bytes> loose;     // files beside the archive
    std::map<std::string, Bytes> settings;  // loose files that become the player's: written only when they are missing

    // By folder, what their archives hold. Players choose them in the options, under "Mods".
    std::map<std::string, std::map<std::string, Bytes>> expansions;

    // Missions are listed only from archives of their own.
    std::map<std::string, Bytes> missions;     // "localres.pff"
    std::map<std::string, Bytes> language;     // "language.pff": their texts
    std::map<std::string, Bytes> mission_kit;  // what they are built from; tests find it beside the game's folder
};

// A text as the game's readers want it: in code page 1252, with CR LF at the end of its lines.
Bytes WithCrLf(std::string_view text);

Bytes ReadWholeFile(const std::string& path);
void WriteWholeFile(const std::string& path, ByteSpan bytes);  // makes the folders on the way

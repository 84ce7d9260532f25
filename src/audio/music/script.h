// audio/music/script.h
//
// Compiled music scripts ("SCR0"). One runs at a time: whenever a piece has ended or the game posts an event it goes on
// from where it stopped, until it starts the next piece.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "core/byte_reader.h"

// Places are offsets from the script's start.
struct MusicScript {
    std::string name;
    size_t start;  // in the file
    uint32_t variable_bytes, local_bytes;
    uint32_t parameters;  // where they lie among the locals
    uint32_t code;        // jumps count from here
    uint32_t handler;     // 0 = none
    uint32_t start_label;
    std::vector<uint32_t> labels, constants;
};

struct MusicScripts {
    std::vector<uint8_t> file;
    std::vector<MusicScript> scripts;  // at least one
    std::vector<std::string> natives;
};

struct RunningScript {
    const MusicScripts* source;
    const MusicScript* script;
    std::vector<int32_t> data;  // the variables, then the locals
    uint32_t position, label;

    ByteSpan Bytes() const { return ByteSpan(source->file).subspan(script->start); }
};

// Nothing when the file is damaged.
std::optional<MusicScripts> music_LoadScripts(ByteSpan file);

// The first script, when none has that name.
RunningScript music_StartScript(const MusicScripts& scripts, std::string_view name);

// An event of 0 is none. A run that goes astray, or on for ever, is ended.
void music_RunScript(RunningScript& running, uint8_t event);

// What scripts ask of the player.

void music_StartEntry(uint32_t index);
void music_EndEntry();

// 16.16, up to 255. The next piece fades from the current volume to the target.
struct PieceVolume {
    int32_t current, target;
};
inline PieceVolume music_PieceVolume = {};

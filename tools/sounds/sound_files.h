// tools/sounds/sound_files.h
//
// The writers of samples, sound banks, music banks and music scripts.
#pragma once

#include <string>
#include <vector>

#include "tools/byte_writer.h"
#include "tools/sounds/synth.h"

// 16 bits, mono.
Bytes EncodeWave(const Signal& signal, int rate);

struct LayerPlan {
    std::vector<std::string> files;  // one for each member
    uint32_t flags = 0x7;            // positional, in either view
    int near_range = 0, far_range = 0;
    int volume = 255;
    float pitch = 1;
};

struct SetPlan {
    std::string name;
    std::vector<LayerPlan> layers;
    int range = 0;
    float pitch = 1, pitch_range = 0;
};

// A sample's entry is named like its file, without the extension. The files may hold more than the sets name: dialogs
// play samples by their names.
Bytes EncodeSoundBank(const std::vector<SetPlan>& sets, std::vector<std::string> files = {});

struct MadeBank {
    size_t sets;
    std::vector<std::string> files;
};
MadeBank ReadSoundBank(ByteSpan bank);

inline constexpr int kMusicRate = 22050;

struct MusicPiece {
    std::string name;
    Signal left, right;
};

Bytes EncodeMusicBank(const std::vector<MusicPiece>& pieces);

// One script, "music", with 16 variables and 16 locals. It begins at its first word; events go to the mark "event".
Bytes AssembleMusicScript(const std::string& file, std::string_view text, const std::vector<std::string>& piece_names);

// audio/sets/bank.h
//
// What a sound bank holds. A set's layers sound together; of each layer one member is chosen; a member names an entry,
// which is a sample's file. Nothing moves while the bank is loaded. What playing changes is mutable, since the game
// only ever holds its sets as constants.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "audio/sound_banks.h"
#include "core/byte_reader.h"
#include "core/flag_set.h"

struct SampleEntry {
    std::string name, file;
    bool findable;
    Sample* sample = nullptr;  // loaded at its first use
};

// 16.16: the base and a random part of the range.
struct RandomPitch {
    uint32_t base, range;
};

struct LayerMember {
    SampleEntry* entry;  // null in a bank without entries
    RandomPitch pitch;
    int32_t volume, maximum;  // 0 to 255
};

enum class LayerFlag : uint32_t {
    kPositional = 0x1,
    kSequential = 0x10,
    kMatchedMode = 0x20,
    kKeep = 0x40,  // its samples are never purged
    kShuffled = 0x80,
};

struct SoundLayer {
    std::vector<LayerMember> members;
    FlagSet<LayerFlag> flags;       // and the modes that it plays in
    int32_t near_range, far_range;  // whole metres; 0 = none
    mutable size_t next = 0;
    mutable std::optional<size_t> shuffle_start;
};

struct SoundSet {
    std::string name;
    uint32_t name_hash;
    RandomPitch pitch;
    int32_t range;  // whole metres
    bool matches_mode;
    std::vector<SoundLayer> layers;
    mutable std::optional<uint32_t> last_played;  // pl_Ticks
};

struct SoundBankContents {
    std::vector<SampleEntry> entries;
    std::vector<SoundSet> sets;
};

// Null without a whole header. What else is damaged or cut off is missing, and the rest plays.
std::shared_ptr<SoundBankContents> sndtrig_ReadBank(ByteSpan file);

// Null when the member has none, or it cannot be loaded.
Sample* sndtrig_LoadEntry(SampleEntry* entry);

void sndtrig_UnloadSamples(SndTrigFile& bank);
void sndtrig_PurgeIdle(SndTrigFile& bank, int32_t seconds);

// Under water all that has a range is half as loud.
inline bool sndtrig_UnderWater = false;

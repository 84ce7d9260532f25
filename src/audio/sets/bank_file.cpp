// audio/sets/bank_file.cpp
#include <algorithm>

#include "audio/sets/bank.h"
#include "core/files/crc32.h"

namespace {

constexpr uint32_t kMagic = 0x4C574631;
constexpr size_t kEntryBytes = 52, kFileNameBytes = 256, kSetBytes = 80;
constexpr uint32_t kMostParts = 8;  // layers of a set, members of a layer
constexpr uint32_t kShuffleUnderWay = 0x100;
constexpr int32_t kFarthest = 0x7FFF;  // as 16.16 it still fits

using Offsets = std::array<uint32_t, kMostParts>;

struct StoredMember {
    uint32_t entry;
    RandomPitch pitch;
    int32_t volume, maximum;
    uint32_t unused[2];
};

struct StoredLayer {
    uint16_t count, next, far_range, near_range;
    uint32_t flags;
    uint16_t shuffle_start, unused;
    Offsets members;
};

struct StoredSet {
    uint32_t unused;
    std::array<uint8_t, 24> name;
    RandomPitch pitch;
    uint32_t count;
    Offsets layers;
    uint16_t range, unused_too;
    uint32_t flags;
};
static_assert(sizeof(StoredMember) == 28 && sizeof(StoredLayer) == 48 && sizeof(StoredSet) == kSetBytes);

template <class Record>
Record ReadAt(ByteReader& in, size_t offset) {
    in.Seek(offset);
    return in.Read<Record>();
}

int32_t Metres(uint16_t stored) { return std::min<int32_t>(stored, kFarthest); }

SampleEntry ReadEntry(ByteReader in, bool known_magic) {
    SampleEntry entry = {.name = std::string(in.Text(28))};
    entry.findable = in.U32() != 0 || known_magic;
    return entry;
}

LayerMember ReadMember(ByteReader& in, size_t offset, std::span<SampleEntry> entries) {
    const auto stored = ReadAt<StoredMember>(in, offset);
    return {entries.empty() ? nullptr : &entries[stored.entry < entries.size() ? stored.entry : 0], stored.pitch,
            std::clamp(stored.volume, 0, 255), std::clamp(stored.maximum, 0, 255)};
}

SoundLayer ReadLayer(ByteReader& in, size_t offset, std::span<SampleEntry> entries) {
    const auto stored = ReadAt<StoredLayer>(in, offset);
    SoundLayer layer = {.flags = FlagSet<LayerFlag>::FromBits(stored.flags & ~kShuffleUnderWay),
                        .near_range = Metres(stored.near_range),
                        .far_range = Metres(stored.far_range)};
    for (uint32_t i = 0; i < std::min<uint32_t>(stored.count, kMostParts); ++i)
        layer.members.push_back(ReadMember(in, stored.members[i], entries));
    if (stored.next < layer.members.size()) layer.next = stored.next;
    return layer;
}

SoundSet ReadSet(ByteReader& in, size_t offset, std::span<SampleEntry> entries) {
    const auto stored = ReadAt<StoredSet>(in, offset);
    const std::string_view name = ByteReader(stored.name).Text(stored.name.size());
    SoundSet set = {std::string(name), sys_NameHash(name), stored.pitch, Metres(stored.range), (stored.flags & 1) != 0};
    for (uint32_t i = 0; i < std::min(stored.count, kMostParts); ++i)
        set.layers.push_back(ReadLayer(in, stored.layers[i], entries));
    return set;
}

// One of which a part lies past the file's end is left out.
void ReadSets(ByteReader in, size_t table, SoundBankContents& bank) {
    in.Seek(table + 4);
    const size_t count = in.U32(), first = in.U32();
    in.Seek(first);
    for (size_t i = 0; i < std::min(count, in.Left() / kSetBytes); ++i) {
        ByteReader parts = in;
        SoundSet set = ReadSet(parts, first + i * kSetBytes, bank.entries);
        if (parts.Ok()) bank.sets.push_back(std::move(set));
    }
}

}  // namespace

std::shared_ptr<SoundBankContents> sndtrig_ReadBank(ByteSpan file) {
    ByteReader in(file);
    const size_t header_bytes = in.U32();
    const bool known_magic = in.U32() == kMagic;
    const size_t entries = in.U32();
    in.Skip(4);  // the triggers, which nobody reads
    const size_t set_table = in.U32(), file_names = in.U32();
    if (!in.Ok()) return nullptr;

    auto bank = std::make_shared<SoundBankContents>();
    in.Seek(header_bytes);
    for (size_t left = std::min(entries, in.Left() / kEntryBytes); left > 0; --left)
        bank->entries.push_back(ReadEntry(ByteReader(in.Take(kEntryBytes)), known_magic));
    if (set_table != 0) ReadSets(ByteReader(file), set_table, *bank);
    if (known_magic) {
        in.Seek(file_names);
        for (SampleEntry& entry : bank->entries) entry.file = in.Text(std::min(kFileNameBytes, in.Left()));
    }
    return bank;
}

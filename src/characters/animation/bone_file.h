// characters/animation/bone_file.h
//
// Bone files (".bad"). One holds one animation: rotation keys for every bone, positions for every frame if it has
// them, root keys that move the body and carry the markers, and rows of events. The file's block is its form in
// memory; the loader checks that every table lies inside it, and nothing is copied.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <string_view>
#include <vector>

#include "core/byte_reader.h"
#include "core/flag_set.h"
#include "core/memory/mem.h"
#include "core/types.h"

inline constexpr int kMaxBones = 64;
inline constexpr size_t kLargestBoneFile = 500'000;

// The low half is the file's; a track that plays it keeps its state in the high half.
enum class TrackFlag : uint32_t {
    kLoop = 0x1,
    kHasPositions = 0x2,
    kHeld = 0x10000,         // on its last frame, for want of a loop
    kFinished = 0x20000,     // the end has come since it was asked for
    kFinishAsked = 0x40000,  // a loop is to stop at its end
};

// What happens at a frame, in RootKey::markers.
enum class AnimMarker : uint32_t {
    kLeftFoot = 0x1,
    kRightFoot = 0x2,
    kFireClose = 0x4,  // a computer soldier's three kinds of shot
    kFireMain = 0x8,
    kFireMarker = 0x10,
    kFirstSound = 0x20,  // six bits, for "SSAudio1" to "SSAudio6"
    kSecondSound = 0x40,
};

// The records of the file. Offsets count from its start.

struct BoneFileHeader {
    uint32_t unused_a[2];
    uint32_t rate;  // frames a second
    uint32_t frames;
    uint16_t flags, unused_b;
    uint32_t bone_count;
    uint32_t rows_at;  // the positions follow the rows: frame by frame, one more than `frames`
    uint32_t key_index_at;
    uint32_t events_at, event_count;
    uint32_t unused_c[4];
    uint32_t frames_per_root_key, unused_d;
    uint32_t root_keys_at;
    uint32_t frames_per_event, unused_e;
    uint32_t spare_table_at;
};
static_assert(sizeof(BoneFileHeader) == 80);

struct BoneRow {
    char name[40];
    uint32_t unused[6];
    Mat3 reference;
};
static_assert(sizeof(BoneRow) == 100);

struct BoneKeyIndex {
    uint16_t count, unused;
    uint32_t durations_at;
    uint32_t rotations_at;  // one more than `count`
};
static_assert(sizeof(BoneKeyIndex) == 12);

struct RootKey {
    float x, y, z;  // left, up and forward, in half metres a tick
    float h, p;     // height of the pelvis, and of the eye less 0.125
    FlagSet<AnimMarker> markers;
};
static_assert(sizeof(RootKey) == 24);

struct EventFrame {
    uint16_t count, unused;
    uint32_t ids_at;
};
static_assert(sizeof(EventFrame) == 8);

// Records in the file's block, which need not be aligned. An index past the last one reads the last one.
template <class Record>
struct BoneTable {
    const uint8_t* first = nullptr;
    uint32_t count = 0;

    Record operator[](uint32_t index) const {
        Record record;
        std::memcpy(&record, first + size_t{index < count ? index : count - 1} * sizeof record, sizeof record);
        return record;
    }
};

struct BoneKeys {
    BoneTable<uint16_t> durations;  // frames; may be empty
    BoneTable<Quat> rotations;
};

struct BoneFile {
    uint32_t rate;    // 0 = a still pose
    uint32_t frames;  // 1 or more, like `frames_per_root_key`
    FlagSet<TrackFlag> flags;
    uint32_t frames_per_root_key;
    uint32_t frames_per_event;  // 0 = no events

    BoneTable<BoneRow> rows;
    std::vector<BoneKeys> keys;  // by bone
    BoneTable<Vec3> positions;   // empty without kHasPositions
    BoneTable<RootKey> root_keys;
    std::vector<BoneTable<uint16_t>> events;  // the ids of each row
    bool has_references;                      // some bone's reference rotation is not the identity

    MemBytes block;

    int BoneCount() const { return static_cast<int>(keys.size()); }  // 1 to kMaxBones
};

// Null when the file is missing or damaged, which is logged, or larger than kLargestBoneFile.
std::unique_ptr<BoneFile> bonefile_LoadBonesFile(std::string_view name);

// The number of the bone of that name, without regard to case; -1 when there is none.
int bone_FindByName(const BoneFile& file, std::string_view name);

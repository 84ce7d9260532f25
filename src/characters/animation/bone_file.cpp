// characters/animation/bone_file.cpp
#include "characters/animation/bone_file.h"

#include <string>

#include "core/error_log.h"
#include "core/files/file.h"
#include "core/text/strings.h"

namespace {

// Loads a bone file whole into one block and lays tables over it, which point into the block and
// live as long as it does. The header gives offsets and counts, and the cutter tests each table
// against the block's size. A table that does not fit comes out empty and marks the cutter, so the
// reading runs on harmlessly and the file is refused once at the end.
constexpr uint32_t kAnimationOwner = 0xB001;

// Hands out tables of the block, and remembers one that does not lie inside it.
struct TableCutter {
    ByteSpan block;
    bool ok = true;

    template <class Record>
    BoneTable<Record> Cut(uint64_t offset, uint64_t count) {
        // An empty table passes whatever its offset says.
        if (count == 0) return {};
        // The offset is tested first so that the subtraction cannot wrap, and the division avoids
        // a product that could overflow. With 500 bytes and an offset of 480, two records of 8
        // bytes fit and three do not.
        if (offset <= block.size() && count <= (block.size() - offset) / sizeof(Record)) {
            return {block.data() + offset, static_cast<uint32_t>(count)};
        }
        ok = false;
        return {};
    }
};

bool IsIdentity(const Mat3& rotation) {
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            // An exact comparison: a reference that is off by a rounding error counts as one and
            // is multiplied in.
            if (rotation.m[row][column] != (row == column ? 1.0f : 0.0f)) return false;
        }
    }
    return true;
}

void CutBones(BoneFile& file, const BoneFileHeader& header, TableCutter& cutter) {
    const uint64_t bones = header.bone_count;
    file.rows = cutter.Cut<BoneRow>(header.rows_at, bones);
    for (uint32_t bone = 0; bone < file.rows.count; ++bone) {
        // Starts from false because make_unique value-initializes the file.
        file.has_references |= !IsIdentity(file.rows[bone].reference);
    }
    if (file.flags.Has(TrackFlag::kHasPositions)) {
        // The 64-bit 1 keeps the sum from wrapping. 2 bones and 10 frames make 22 positions.
        file.positions = cutter.Cut<Vec3>(header.rows_at + bones * sizeof(BoneRow), (header.frames + 1ull) * bones);
    }

    const auto index = cutter.Cut<BoneKeyIndex>(header.key_index_at, bones);
    for (uint32_t bone = 0; bone < index.count; ++bone) {
        const BoneKeyIndex keys = index[bone];
        // A duration lies between two rotations, hence one more of these; a bone without durations
        // still has one.
        file.keys.push_back(
            {cutter.Cut<uint16_t>(keys.durations_at, keys.count), cutter.Cut<Quat>(keys.rotations_at, keys.count + 1)});
    }
}

void CutEvents(BoneFile& file, const BoneFileHeader& header, TableCutter& cutter) {
    // The player divides by this number, but not when the list of events is empty.
    if (header.frames_per_event == 0) return;
    const auto rows = cutter.Cut<EventFrame>(header.events_at, header.event_count);
    for (uint32_t row = 0; row < rows.count; ++row) {
        file.events.push_back(cutter.Cut<uint16_t>(rows[row].ids_at, rows[row].count));
    }
}

// Answers what is wrong with the block; null when nothing is.
const char* Resolve(BoneFile& file) {
    ByteReader in(file.block);
    const auto header = in.Read<BoneFileHeader>();
    if (!in.Ok()) return "it is shorter than its header";
    if (header.bone_count < 1 || header.bone_count > kMaxBones) return "it must have 1 to 64 bones";
    // Both are divisors when a track is set up and sampled.
    if (header.frames == 0 || header.frames_per_root_key == 0) return "it has no frames";

    file.rate = header.rate;
    file.frames = header.frames;
    file.flags = FlagSet<TrackFlag>::FromBits(header.flags);
    file.frames_per_root_key = header.frames_per_root_key;
    file.frames_per_event = header.frames_per_event;

    TableCutter cutter{file.block};
    // 30 frames with a key every 10 need 4 keys, at 0, 10, 20 and 30. The extra one also means
    // that the table is not empty.
    file.root_keys = cutter.Cut<RootKey>(header.root_keys_at, header.frames / header.frames_per_root_key + 1ull);
    CutBones(file, header, cutter);
    CutEvents(file, header, cutter);
    return cutter.ok ? nullptr : "a table lies outside it";
}

}  // namespace

std::unique_ptr<BoneFile> bonefile_LoadBonesFile(std::string_view name) {
    const std::optional<size_t> size = file_GetSize(name);
    if (!size) {
        sys_ReportError("bonefile_LoadBonesFile: Couldn't find %s", std::string(name).c_str());
        return nullptr;
    }
    // Refused without a message, unlike the other faults of size and content.
    if (*size > kLargestBoneFile) return nullptr;

    auto file = std::make_unique<BoneFile>();
    file->block = mem_AllocArray<uint8_t>(*size, "bonefile line: 81", kAnimationOwner);
    if (!file->block || file_ReadAll(name, file->block) != size) return nullptr;
    if (const char* fault = Resolve(*file)) {
        sys_ReportError("%s: %s", std::string(name).c_str(), fault);
        return nullptr;
    }
    return file;
}

int bone_FindByName(const BoneFile& file, std::string_view name) {
    for (int bone = 0; bone < file.BoneCount(); ++bone) {
        const BoneRow row = file.rows[bone];
        // A name may fill its 40 bytes without a closing zero. The view points into the local row,
        // which has to outlive the comparison.
        if (str_EqualNoCase(std::string_view(row.name, strnlen(row.name, sizeof row.name)), name)) return bone;
    }
    return -1;
}

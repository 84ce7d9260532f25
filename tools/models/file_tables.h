// tools/models/file_tables.h
//
// What the writers of a model file's three branches share: the way from metres to the file's numbers, and its tables.
#pragma once

#include <cmath>
#include <cstring>

#include "render/models/gpm_format.h"
#include "tools/chunk_writer.h"
#include "tools/models/model_plan.h"

namespace models {

// This mirrors, so a triangle must also be turned over on its way to the device's axes. The sums with zero
// get rid of -0, which would make equal vertices differ in their bytes.
constexpr Vec3 ToDevice(Vec3 p) { return Vec3{-p.y, p.z, p.x} + Vec3{0, 0, 0}; }

inline int32_t ToFix(float metres, int one = kFixOne) { return static_cast<int32_t>(std::lround(metres * one)); }
inline FixVec3 ToFix(Vec3 p) { return {ToFix(p.x), ToFix(p.y), ToFix(p.z)}; }
inline GpmBox ToFix(const Bounds& box) { return {ToFix(box.min), ToFix(box.max)}; }

// Throws when the name and its terminator do not fit.
void SetName(std::span<char> field, std::string_view name);

// The place of a record in a table, to which it is added when it is not there.
template <class Record>
size_t Intern(std::vector<Record>& table, const Record& record) {
    for (size_t i = 0; i < table.size(); ++i) {
        if (std::memcmp(&table[i], &record, sizeof record) == 0) return i;
    }
    table.push_back(record);
    return table.size() - 1;
}

template <class Record>
Bytes RecordChunk(const char (&tag)[5], const Record& record) {
    ByteWriter out;
    out.Write(record);
    return PayloadChunk(tag, out.bytes);
}

// `format` is the third word that only VERT has.
template <class Record>
Bytes TableChunk(const char (&tag)[5], const std::vector<Record>& records, std::optional<uint32_t> format = {}) {
    ByteWriter out;
    out.U32(records.size());
    out.U32(sizeof(Record));
    if (format) out.U32(*format);
    for (const Record& record : records) out.Write(record);
    return PayloadChunk(tag, out.bytes);
}

// The materials and control registers that the levels have asked for, in the order of the file's tables.
struct SharedTables {
    std::vector<Paint> materials;
    std::vector<gpmfile::Register> registers;

    uint32_t MaterialOf(const Paint& paint);
    uint8_t RegisterOf(std::string_view name);
};

Bytes LevelChunk(const ModelPlan& plan, const Level& level, SharedTables& shared);  // RLOD
Bytes HullChunk(const ModelPlan& plan);                                             // CDTA
Bytes OccluderChunk(const ModelPlan& plan);                                         // OCCL

}  // namespace models

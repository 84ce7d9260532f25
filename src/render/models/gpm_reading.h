// render/models/gpm_reading.h
//
// What the files of the model reader (render/models/gpm_reader.h) share; nobody else needs it. A reading remembers its
// first fault. A table that is missing or too short reads as empty, so each step runs to its end and the reader asks
// once.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "core/byte_reader.h"
#include "core/files/chunk.h"
#include "core/text/strings.h"
#include "render/models/gpm_format.h"
#include "render/models/gpm_model.h"

using ChunkTag = const char (&)[5];

// Records as they lie in a chunk, which does not align them.
template <class Record>
struct GpmFileTable {
    ByteSpan bytes;

    size_t size() const { return bytes.size() / sizeof(Record); }
    Record operator[](size_t index) const { return ByteReader(bytes.subspan(index * sizeof(Record))).Read<Record>(); }

    void CopyTo(std::span<Record> records) const {
        std::ranges::copy(std::as_bytes(bytes).first(records.size_bytes()), std::as_writable_bytes(records).begin());
    }
};

class GpmReading {
public:
    explicit GpmReading(const ChunkNode* root) : root_(root) {}

    const std::string& Fault() const { return fault_; }
    bool Ok() const { return fault_.empty(); }
    [[gnu::format(printf, 2, 3)]] void Fail(const char* format, ...);

    // Fails, and answers false, unless the index lies within a table of `count`.
    bool CheckIndex(const char* what, uint64_t index, size_t count);

    // A container of the root. When it is missing, the root stands in for it.
    const ChunkNode* Branch(ChunkTag tag) const;
    const ChunkNode* Root() const { return root_; }

    // The bytes of a chunk that must be there.
    ByteSpan Payload(const ChunkNode* parent, ChunkTag tag);

    template <class Record>
    Record Single(const ChunkNode* parent, ChunkTag tag) {
        ByteReader in(Payload(parent, tag));
        const auto record = in.Read<Record>();
        if (!in.Ok()) Fail("%s: cut short", tag);
        return record;
    }

    // The records of a table whose count is its first word.
    ByteSpan Records(const ChunkNode* parent, ChunkTag tag, size_t record_size, size_t header_size = 8);

    template <class Record>
    GpmFileTable<Record> Table(const ChunkNode* parent, ChunkTag tag) {
        return {Records(parent, tag, sizeof(Record))};
    }

    template <class Record>
    GpmFileTable<Record> OptionalTable(const ChunkNode* parent, ChunkTag tag) {
        return chunk_FindChild(parent, chunk_Tag(tag)) ? Table<Record>(parent, tag) : GpmFileTable<Record>{};
    }

    // Takes the next `count` records off the front of a table whose owners follow one another.
    template <class Record>
    std::span<Record> TakeRun(const char* what, std::span<Record>& left, uint32_t count) {
        if (count > left.size()) {
            Fail("%s: a run of %u, where %zu are left", what, count, left.size());
            return {};
        }
        return std::exchange(left, left.subspan(count)).first(count);
    }

    // The global number of one of the model's registers. A model without any names the global ones directly.
    uint8_t GlobalRegister(uint32_t number);
    void AddRegister(int global_number) { registers_.push_back(static_cast<uint8_t>(global_number)); }
    bool HasRegisters() const { return !registers_.empty(); }

    template <class Controller>
    Controller WithGlobalRegister(Controller controller) {
        if (controller.source >= kGpmSourceRegister) controller.index = GlobalRegister(controller.index);
        return controller;
    }

private:
    const ChunkNode* root_;
    std::string fault_;
    std::vector<uint8_t> registers_;
};

// Cleared records from the memory manager; no block for none of them, and none when there is no room.
template <class Record>
MemArray<Record> gpm_AllocTable(size_t count, const char* name) {
    return count == 0 ? MemArray<Record>() : mem_AllocArray<Record>(count, name);
}

// A name field of the file need not be terminated.
template <size_t kSize>
void gpm_CopyName(char (&name)[kSize], const char (&field)[kSize]) {
    str_CopyN(name, ByteReader(AsBytes({field, kSize})).Text(kSize));
}

void modelgpm_ReadMaterials(GpmReading& file, GpmModel& model);
void modelgpm_ReadCollision(GpmReading& file, GpmModel& model);
void modelgpm_ReadOccluders(GpmReading& file, GpmModel& model);

// Needs the model's materials and matrices. Null when there is no room for the level.
std::unique_ptr<GpmRModel> modelgpm_ReadRModel(GpmReading& file, const ChunkNode* chunk, GpmModel& model, int slot);

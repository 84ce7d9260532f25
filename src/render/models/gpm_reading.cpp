// render/models/gpm_reading.cpp
#include "render/models/gpm_reading.h"

#include <cstdarg>
#include <cstdio>

#include "render/models/control_drivers.h"

// Finds chunks and checks counts and indices against the bytes really present, for the functions
// that fill a model. Fail does nothing once a text is set, so the first fault stands whatever
// follows from it. A text longer than 127 characters is cut.
void GpmReading::Fail(const char* format, ...) {
    if (!Ok()) return;
    char line[128];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    fault_ = line;
}

bool GpmReading::CheckIndex(const char* what, uint64_t index, size_t count) {
    if (index >= count) Fail("%s %llu, of %zu", what, static_cast<unsigned long long>(index), count);
    return index < count;
}

const ChunkNode* GpmReading::Branch(ChunkTag tag) const {
    const ChunkNode* branch = chunk_FindChild(root_, chunk_Tag(tag));
    return branch ? branch : root_;
}

ByteSpan GpmReading::Payload(const ChunkNode* parent, ChunkTag tag) {
    if (const ChunkNode* chunk = chunk_FindChild(parent, chunk_Tag(tag))) return chunk->payload;
    Fail("%s: missing", tag);
    return {};
}

ByteSpan GpmReading::Records(const ChunkNode* parent, ChunkTag tag, size_t record_size, size_t header_size) {
    ByteReader in(Payload(parent, tag));
    const uint32_t count = in.U32();
    if (!in.Ok()) Fail("%s: cut short", tag);
    in.Seek(header_size);
    // The count is compared with a quotient, which rounds down: with 100 bytes left and records of
    // 12, a count of 8 passes and 9 is a fault.
    if (count > in.Left() / record_size) Fail("%s: %u records, room for %zu", tag, count, in.Left() / record_size);
    return in.Take(count * record_size);
}

uint8_t GpmReading::GlobalRegister(uint32_t number) {
    // After a fault the answer is register 0, so the caller can carry on.
    if (!CheckIndex("CTRL: register", number, HasRegisters() ? registers_.size() : ControlRegisters.size())) return 0;
    return HasRegisters() ? registers_[number] : static_cast<uint8_t>(number);
}

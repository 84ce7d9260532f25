// core/release_marks.cpp
#include "core/release_marks.h"

#include "core/byte_reader.h"
#include "platform/files.h"

namespace {

std::string FirstTwoCharacters(std::span<const uint8_t> bytes) {
    std::string text;
    for (size_t i = 0; i < 2 && i < bytes.size() && bytes[i] != 0; ++i) text += static_cast<char>(bytes[i]);
    return text;
}

}  // namespace

ReleaseMarks sys_ReadReleaseMarks() {
    const std::vector<uint8_t> channel = pl_ReadFile("CC.BIN").value_or(std::vector<uint8_t>());
    ByteReader in(channel);
    in.Skip(4);
    return {FirstTwoCharacters(channel), in.U32()};
}

// platform/gfx/effects/compiled_shaders.cpp
#include "platform/gfx/effects/compiled_shaders.h"

#include <algorithm>

#include "platform/files.h"
#include "platform/gfx/effects/shader_bytes.h"
#include "platform/gfx/effects/text_hash.h"
#include "platform/program.h"

namespace gfx {
namespace {

// The compiler is linked into the program, so one that was built at another time may give other results. Some packages
// give all files the same time. The first number is that of the records' layout (WalkShader).
std::string FileMark() {
    const PlFound program = pl_FileInfo(kOwnProgram).value_or(PlFound());
    return "galesworn shaders 2 " + std::to_string(program.times.written) + ' ' + std::to_string(program.size) + '\n';
}

}  // namespace

void CompiledShaders::Load(std::string_view path) {
    entries_.clear();
    compiled_count_ = 0;
    const std::optional<std::vector<uint8_t>> file = pl_ReadFile(path);
    const std::string mark = FileMark();
    if (!file || !AsText(*file).starts_with(mark)) return;
    ShaderReader io{ByteReader(ByteSpan(*file).subspan(mark.size()))};
    const uint64_t check = io.in.Read<uint64_t>();
    if (check != HashText<uint64_t>(AsText(ByteSpan(*file).last(io.in.Left())))) return;

    while (io.in.Left() > 0 && io.in.Ok()) {
        const uint64_t key = io.in.Read<uint64_t>();
        io(entries_[key].shader);
    }
}

bool CompiledShaders::Save(std::string_view path) {
    child_.End();
    if (compiled_count_ == 0) return true;
    ShaderWriter io;
    for (const auto& [key, entry] : entries_) {
        if (!entry.asked_for) continue;
        io(key);
        io(entry.shader);
    }
    ShaderWriter head;
    head(HashText<uint64_t>(io.bytes));
    compiled_count_ = 0;
    return pl_WriteFile(path, AsBytes(FileMark() + head.bytes + io.bytes));
}

const CompiledShader& CompiledShaders::Get(const HighLevelSource& source) {
    const uint64_t key = source.Hash();
    auto found = entries_.find(key);
    if (found == entries_.end()) {
        found = entries_.emplace(key, Entry{child_.Compile(source)}).first;
        ++compiled_count_;
    }
    found->second.asked_for = true;
    return found->second.shader;
}

}  // namespace gfx

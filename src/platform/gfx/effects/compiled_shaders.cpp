// platform/gfx/effects/compiled_shaders.cpp
#include "platform/gfx/effects/compiled_shaders.h"

#include <algorithm>

#include "core/byte_reader.h"
#include "platform/files.h"
#include "platform/gfx/effects/text_hash.h"

namespace gfx {
namespace {

// To be counted up whenever the compiler gives other results for the same source.
constexpr std::string_view kFileMark = "galesworn shaders 5\n";

uint64_t KeyOf(const HighLevelSource& source) {
    std::string heading =
        std::to_string(static_cast<int>(source.model)) + ' ' + std::to_string(source.version) + ' ' + source.function;
    for (const HighLevelSampler& sampler : source.samplers)
        heading += ' ' + sampler.name + ' ' + std::to_string(sampler.stage);
    return HashText(source.text, HashText<uint64_t>(heading + '\n'));
}

// One walk over the fields serves writing and reading.
struct Writer {
    std::string bytes;

    template <class Number>
    requires std::is_trivially_copyable_v<Number>
    void operator()(const Number& number) { bytes.append(reinterpret_cast<const char*>(&number), sizeof number); }
    void operator()(const std::string& text) {
        (*this)(static_cast<uint32_t>(text.size()));
        bytes += text;
    }
    template <class Item>
    void List(const std::vector<Item>& items, auto&& walk) {
        (*this)(static_cast<uint32_t>(items.size()));
        for (const Item& item : items) walk(item);
    }
};

struct Reader {
    ByteReader in;

    template <class Number>
    requires std::is_trivially_copyable_v<Number>
    void operator()(Number& number) { number = in.Read<Number>(); }
    void operator()(std::string& text) {
        const uint32_t size = in.U32();
        text = AsText(in.Take(size));
    }
    template <class Item>
    void List(std::vector<Item>& items, auto&& walk) {
        for (uint32_t left = in.U32(); left > 0 && in.Ok(); --left) walk(items.emplace_back());
    }
};

void Walk(auto& io, auto& shader, auto& code) {
    const auto link = [&](auto& l) { io(l.variable), io(l.type), io(l.semantic); };
    const auto constant = [&](auto& c) { io(c.name), io(c.first_register); };
    const auto sampler = [&](auto& s) { io(s.name), io(s.stage); };
    io.List(shader.constants, constant);
    io.List(shader.samplers, sampler);
    io(code.model), io(code.hash), io(code.sampled_stages), io(code.read_coords), io(code.whole_coords),
        io(code.constants_read);
    io(code.kinds);
    io.List(code.inputs, io);
    io(code.high_level.text), io(code.high_level.fogs_itself);
    io.List(code.high_level.inputs, link);
    io.List(code.high_level.outputs, link);
}

}  // namespace

void CompiledShaders::Load(std::string_view path) {
    entries_.clear();
    compiled_count_ = 0;
    const std::optional<std::vector<uint8_t>> file = pl_ReadFile(path);
    if (!file || !AsText(*file).starts_with(kFileMark)) return;
    Reader io{ByteReader(ByteSpan(*file).subspan(kFileMark.size()))};
    const uint64_t check = io.in.Read<uint64_t>();
    if (check != HashText<uint64_t>(AsText(ByteSpan(*file).last(io.in.Left())))) return;

    while (io.in.Left() > 0 && io.in.Ok()) {
        const uint64_t key = io.in.Read<uint64_t>();
        Entry entry;
        ShaderCode code;
        Walk(io, entry.shader, code);
        entry.shader.code = std::make_shared<const ShaderCode>(std::move(code));
        entries_[key] = std::move(entry);
    }
}

bool CompiledShaders::Save(std::string_view path) {
    if (compiled_count_ == 0) return true;
    Writer io;
    for (const auto& [key, entry] : entries_) {
        if (!entry.asked_for) continue;
        io(key);
        Walk(io, entry.shader, *entry.shader.code);
    }
    Writer head;
    head(HashText<uint64_t>(io.bytes));
    compiled_count_ = 0;
    return pl_WriteFile(path, AsBytes(std::string(kFileMark) + head.bytes + io.bytes));
}

const CompiledShader& CompiledShaders::Get(const HighLevelSource& source) {
    const uint64_t key = KeyOf(source);
    auto found = entries_.find(key);
    if (found == entries_.end()) {
        found = entries_.emplace(key, Entry{CompileHighLevel(source)}).first;
        ++compiled_count_;
    }
    found->second.asked_for = true;
    return found->second.shader;
}

}  // namespace gfx

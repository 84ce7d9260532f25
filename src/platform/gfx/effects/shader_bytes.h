// platform/gfx/effects/shader_bytes.h
//
// Compiled shaders as bytes: in the file that keeps them, and on their way from the process that compiles them. One
// walk over the fields serves writing and reading.
#pragma once

#include "core/byte_reader.h"
#include "platform/gfx/effects/high_level_compiler.h"

namespace gfx {

struct ShaderWriter {
    std::string bytes;

    template <class Number>
    requires std::has_unique_object_representations_v<Number>  // the gaps in a record hold whatever lay there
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
    void operator()(const CompiledShader& shader);
};

// What is cut short is remembered by `in`.
struct ShaderReader {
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
    void operator()(CompiledShader& shader);
};

void WalkShader(auto& io, auto& shader, auto& code) {
    const auto link = [&](auto& l) { io(l.variable), io(l.type), io(l.semantic); };
    const auto constant = [&](auto& c) { io(c.name), io(c.first_register); };
    const auto sampler = [&](auto& s) { io(s.name), io(s.stage); };
    const auto input = [&](auto& i) { io(i.index), io(i.usage), io(i.usage_index); };
    io.List(shader.constants, constant);
    io.List(shader.samplers, sampler);
    io(code.model), io(code.hash), io(code.sampled_stages), io(code.read_coords), io(code.whole_coords),
        io(code.constants_read);
    io(code.kinds);
    io.List(code.inputs, input);
    io(code.high_level.text), io(code.high_level.constants), io(code.high_level.fogs_itself);
    io.List(code.high_level.inputs, link);
    io.List(code.high_level.outputs, link);
}

inline void ShaderWriter::operator()(const CompiledShader& shader) { WalkShader(*this, shader, *shader.code); }

inline void ShaderReader::operator()(CompiledShader& shader) {
    ShaderCode code;
    WalkShader(*this, shader, code);
    shader.code = std::make_shared<const ShaderCode>(std::move(code));
}

}  // namespace gfx

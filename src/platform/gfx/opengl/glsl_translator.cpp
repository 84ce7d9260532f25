// platform/gfx/opengl/glsl_translator.cpp
//
// Assembler shaders as GLSL. Every register is a vec4 of its own name, every instruction one vec4 expression,
// of which the write mask picks.
#include <algorithm>
#include <charconv>
#include <utility>

#include "platform/gfx/opengl/glsl.h"

namespace gfx {
namespace {

constexpr char kComponents[] = "xyzw";

// A, B and C stand for the sources. The scalar instructions read the last component of their source's swizzle.
constexpr std::pair<Opcode, std::string_view> kFormulas[] = {
    {Opcode::Mov, "A"},
    {Opcode::Add, "A + B"},
    {Opcode::Sub, "A - B"},
    {Opcode::Mul, "A * B"},
    {Opcode::Mad, "A * B + C"},
    {Opcode::Lrp, "mix(C, B, A)"},
    {Opcode::Dp3, "vec4(dot(A.xyz, B.xyz))"},
    {Opcode::Dp4, "vec4(dot(A, B))"},
    {Opcode::Min, "min(A, B)"},
    {Opcode::Max, "max(A, B)"},
    {Opcode::Slt, "1.0 - step(B, A)"},
    {Opcode::Sge, "step(B, A)"},
    // A huge number in place of infinity: times 0 it is 0, as shaders that normalise a null vector expect.
    {Opcode::Rcp, "vec4(A.w == 0.0 ? 1e30 : 1.0 / A.w)"},
    {Opcode::Rsq, "vec4(inversesqrt(max(abs(A.w), 1e-36)))"},
    {Opcode::Frc, "fract(A)"},
    {Opcode::Expp, "vec4(exp2(floor(A.w)), fract(A.w), exp2(A.w), 1.0)"},
};

constexpr char kVertexRegisters[] = R"(
    vec4 oPos = vec4(0.0), oD0 = vec4(1.0), oD1 = vec4(0.0), oFog = vec4(1.0);
    int a0 = 0;
)";

std::string Number(float value) {
    char text[32];
    return {text, std::to_chars(text, text + sizeof text, value, std::chars_format::scientific).ptr};
}

std::string MaskText(uint8_t mask) {
    std::string text = ".";
    for (int i = 0; i < 4; ++i)
        if (mask >> i & 1) text += kComponents[i];
    return text;
}

std::string ZeroRegisters(const char* name, int count) {
    std::string text;
    for (int n = 0; n < count; ++n) text += std::string("    vec4 ") + name + std::to_string(n) + " = vec4(0.0);\n";
    return text;
}

class Translator {
public:
    Translator(const ShaderCode& code, const ProgramKey& key) : code_(code), key_(key) {}

    GlslBody Run() const;

private:
    bool IsVertex() const { return code_.model == ShaderModel::Vertex11; }
    std::string ConstantArray() const { return IsVertex() ? "u_vertex_c" : "u_pixel_c"; }
    std::string Declarations() const;
    std::string Registers() const;
    std::string Constant(int index, bool relative) const;
    std::string Name(Register reg) const;
    std::string Source(const SourceOperand& source) const;
    std::string Expression(const Instruction& instruction) const;
    std::string Result(const Instruction& instruction) const;
    std::string Write(const Instruction& instruction, const std::string& value) const;

    const ShaderCode& code_;
    const ProgramKey& key_;
};

std::string DefinedValue(const ShaderConstant& constant) {
    const auto& v = constant.value;
    return "vec4(" + Number(v[0]) + ", " + Number(v[1]) + ", " + Number(v[2]) + ", " + Number(v[3]) + ")";
}

std::string Translator::Declarations() const {
    std::string text =
        "uniform vec4 " + ConstantArray() + "[" + std::to_string(std::max(code_.constants_read, 1)) + "];\n";
    for (const ShaderInput& input : code_.inputs) {
        const std::string location = std::to_string(AttributeLocation(input.usage, input.usage_index));
        text += "layout(location = " + location + ") in vec4 v" + std::to_string(input.index) + ";\n";
    }
    return text;
}

std::string Translator::Registers() const {
    const std::string temporaries = ZeroRegisters("r", kVertexTempCount);
    if (IsVertex()) return temporaries + ZeroRegisters("oT", kStageCount) + kVertexRegisters;
    return temporaries + ZeroRegisters("t", kStageCount) +
           "    vec4 v0 = diffuse, v1 = specular;\n    float row = 0.0;\n";
}

std::string Translator::Constant(int index, bool relative) const {
    if (!relative) {
        const auto defined = std::ranges::find(code_.constants, index, &ShaderConstant::index);
        return defined != code_.constants.end() ? DefinedValue(*defined)
                                                : ConstantArray() + "[" + std::to_string(index) + "]";
    }
    const std::string place = "a0 + " + std::to_string(index);
    std::string text = "(";
    for (const ShaderConstant& constant : code_.constants)
        text += place + " == " + std::to_string(constant.index) + " ? " + DefinedValue(constant) + " : ";
    return text + ConstantArray() + "[clamp(" + place + ", 0, " + std::to_string(kVertexConstantCount - 1) + ")])";
}

std::string Translator::Name(Register reg) const {
    const std::string number = std::to_string(reg.index);
    switch (reg.file) {
        case RegisterFile::Temp: return "r" + number;
        case RegisterFile::Input: return "v" + number;
        case RegisterFile::Constant: return Constant(reg.index, false);
        case RegisterFile::Texture: return (code_.model == ShaderModel::Pixel14 ? "coord" : "t") + number;
        case RegisterFile::Address: return "a0";
        case RegisterFile::OutPosition: return "oPos";
        case RegisterFile::OutColor: return "oD" + number;
        case RegisterFile::OutCoord: return "oT" + number;
        case RegisterFile::OutFog: return "oFog";
    }
    return {};
}

std::string Translator::Source(const SourceOperand& source) const {
    std::string text = (source.relative ? Constant(source.reg.index, true) : Name(source.reg)) + ".";
    for (const uint8_t component : source.swizzle) text += kComponents[component];
    if (source.expand) text = "(2.0 * " + text + " - 1.0)";
    if (source.complement) text = "(1.0 - " + text + ")";
    return source.negate ? "(-" + text + ")" : text;
}

std::string Translator::Expression(const Instruction& instruction) const {
    const int stage = instruction.dest.index;
    const std::string coordinates = "coord" + std::to_string(stage);
    const auto matrix_row = [&] { return "dot(" + coordinates + ".xyz, " + Source(instruction.sources[0]) + ".xyz)"; };
    switch (instruction.opcode) {
        case Opcode::Tex: return SampleGlsl(key_, stage, coordinates);
        case Opcode::TexLd: return SampleGlsl(key_, stage, Name(instruction.sources[0].reg));
        case Opcode::TexM3x2Pad: return "vec4(row = " + matrix_row() + ")";
        case Opcode::TexM3x2Tex: return SampleGlsl(key_, stage, "vec4(row, " + matrix_row() + ", 0.0, 1.0)");
        default: break;
    }
    std::string text;
    for (const char letter :
         std::ranges::find(kFormulas, instruction.opcode, [](const auto& row) { return row.first; })->second)
        text += letter >= 'A' && letter <= 'C' ? Source(instruction.sources[letter - 'A']) : std::string(1, letter);
    return text;
}

std::string Translator::Result(const Instruction& instruction) const {
    std::string text = Expression(instruction);
    if (instruction.scale != 1) text = Number(instruction.scale) + " * (" + text + ")";
    return instruction.saturate ? "clamp(" + text + ", 0.0, 1.0)" : text;
}

std::string Translator::Write(const Instruction& instruction, const std::string& value) const {
    // An index that arrives as a colour's byte, times 255, may be a hair below its whole number.
    if (instruction.dest.file == RegisterFile::Address) return "    a0 = int(floor(" + value + ".x + 1.0 / 1024.0));\n";
    const std::string mask = MaskText(instruction.write_mask);
    return "    " + Name(instruction.dest) + mask + " = " + value + mask + ";\n";
}

GlslBody Translator::Run() const {
    std::string statements = Registers();
    std::string writes;  // held back until all instructions that are issued together have read their sources
    for (size_t n = 0; n < code_.instructions.size(); ++n) {
        const Instruction& instruction = code_.instructions[n];
        if (!instruction.with_previous) statements += std::exchange(writes, {});
        const std::string value = "value" + std::to_string(n);
        statements += "    vec4 " + value + " = " + Result(instruction) + ";\n";
        writes += Write(instruction, value);
    }
    return {Declarations(), statements + writes};
}

}  // namespace

GlslBody TranslateShader(const ShaderCode& code, const ProgramKey& key) { return Translator(code, key).Run(); }

}  // namespace gfx

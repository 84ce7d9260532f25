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
    {Opcode::Exp, "vec4(exp2(A.w))"},
    {Opcode::Expp, "vec4(exp2(floor(A.w)), fract(A.w), exp2(A.w), 1.0)"},
    {Opcode::Log, "vec4(log2(max(abs(A.w), 1e-36)))"},
    {Opcode::Logp, "Parts(max(abs(A.w), 1e-36))"},
    {Opcode::Lit, "Lit(A)"},
    {Opcode::Dst, "vec4(1.0, A.y * B.y, A.z, B.w)"},
    {Opcode::Pow, "vec4(pow(abs(A.w), B.w))"},
    {Opcode::Abs, "abs(A)"},
    {Opcode::Sgn, "sign(A)"},
    {Opcode::Nrm, "A * inversesqrt(max(dot(A.xyz, A.xyz), 1e-36))"},
    {Opcode::Crs, "vec4(cross(A.xyz, B.xyz), 0.0)"},
    {Opcode::SinCos, "vec4(cos(A.w), sin(A.w), 0.0, 0.0)"},
    {Opcode::Dp2Add, "vec4(dot(A.xy, B.xy) + C.w)"},
    {Opcode::Cnd, "mix(C, B, vec4(greaterThan(A, vec4(0.5))))"},
    {Opcode::Cmp, "mix(C, B, vec4(greaterThanEqual(A, vec4(0.0))))"},
};

constexpr char kVertexRegisters[] = R"(
    vec4 oPos = vec4(0.0), oD0 = vec4(1.0), oD1 = vec4(0.0), oFog = vec4(1.0);
    ivec4 a0 = ivec4(0);
)";

constexpr char kVertexFunctions[] = R"(
vec4 Lit(vec4 a) {
    float shine = a.x > 0.0 && a.y > 0.0 ? pow(a.y, clamp(a.w, -127.9961, 127.9961)) : 0.0;
    return vec4(1.0, max(a.x, 0.0), shine, 1.0);
}
vec4 Parts(float a) { return vec4(floor(log2(a)), a * exp2(-floor(log2(a))), log2(a), 1.0); }
)";

constexpr char kPixelFunctions[] = R"(
vec4 Depth(vec2 a) { return vec4(clamp(a.x / max(a.y, 1e-30), 0.0, 1.0)); }
vec4 Mirrored(vec3 eye, vec3 normal) {
    return vec4(2.0 * dot(normal, eye) / max(dot(normal, normal), 1e-30) * normal - eye, 1.0);
}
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
    bool IsVertex() const { return IsVertexModel(code_.model); }
    bool HasTextureRegisters() const {
        return code_.model == ShaderModel::Pixel11 || code_.model == ShaderModel::Pixel13;
    }
    std::string ConstantArray() const { return IsVertex() ? "vertex_c.c" : "pixel_c.c"; }
    std::string Declarations() const;
    std::string Registers() const;
    std::string Constant(int index, const SourceOperand* indexed = nullptr) const;
    std::string Coordinates(const SourceOperand& source) const;
    std::string Name(Register reg) const;
    std::string Source(const SourceOperand& source) const;
    std::string Expression(const Instruction& instruction) const;
    std::string Load(const Instruction& instruction) const;
    std::string Result(const Instruction& instruction) const;
    std::string Write(const Instruction& instruction, const std::string& value) const;
    std::string Effect(const Instruction& instruction) const;

    const ShaderCode& code_;
    const ProgramKey& key_;
};

std::string DefinedValue(const ShaderConstant& constant) {
    const auto& v = constant.value;
    return "vec4(" + Number(v[0]) + ", " + Number(v[1]) + ", " + Number(v[2]) + ", " + Number(v[3]) + ")";
}

std::string Translator::Declarations() const {
    std::string text;
    for (const ShaderInput& input : code_.inputs) {
        const std::string location = std::to_string(AttributeLocation(input.usage, input.usage_index));
        text += "layout(location = " + location + ") in vec4 v" + std::to_string(input.index) + ";\n";
    }
    return text + (IsVertex() ? kVertexFunctions : std::string(kBumpGlsl) + kPixelFunctions);
}

std::string Translator::Registers() const {
    const std::string temporaries = ZeroRegisters("r", kVertexTempCount);
    if (IsVertex()) return temporaries + ZeroRegisters("oT", kStageCount) + kVertexRegisters;
    return temporaries + ZeroRegisters("t", kStageCount) +
           "    vec4 v0 = diffuse, v1 = specular, oC0 = vec4(0.0);\n    vec3 rows = vec3(0.0);\n";
}

std::string Translator::Constant(int index, const SourceOperand* indexed) const {
    if (!indexed) {
        const auto defined = std::ranges::find(code_.constants, index, &ShaderConstant::index);
        return defined != code_.constants.end() ? DefinedValue(*defined)
                                                : ConstantArray() + "[" + std::to_string(index) + "]";
    }
    const std::string place =
        std::string("a0.") + kComponents[indexed->index_component] + " + " + std::to_string(index);
    std::string text = "(";
    for (const ShaderConstant& constant : code_.constants)
        text += place + " == " + std::to_string(constant.index) + " ? " + DefinedValue(constant) + " : ";
    return text + ConstantArray() + "[clamp(" + place + ", 0, " + std::to_string(code_.constants_read - 1) + ")])";
}

std::string Translator::Name(Register reg) const {
    const std::string number = std::to_string(reg.index);
    switch (reg.file) {
        case RegisterFile::Temp: return "r" + number;
        case RegisterFile::Input: return "v" + number;
        case RegisterFile::Constant: return Constant(reg.index);
        case RegisterFile::Texture: return (HasTextureRegisters() ? "t" : "coord") + number;
        case RegisterFile::Address: return "a0";
        case RegisterFile::Sampler: return "";
        case RegisterFile::OutPosition: return "oPos";
        case RegisterFile::OutColor: return (IsVertex() ? "oD" : "oC") + number;
        case RegisterFile::OutCoord: return "oT" + number;
        case RegisterFile::OutFog: return "oFog";
        case RegisterFile::OutDepth: return "gl_FragDepth";
    }
    return {};
}

std::string Translator::Source(const SourceOperand& source) const {
    std::string text = (source.relative ? Constant(source.reg.index, &source) : Name(source.reg)) + ".";
    for (const uint8_t component : source.swizzle) text += kComponents[component];
    if (source.bias != 0) text = "(" + text + " - 0.5)";
    if (source.doubled) text = "(2.0 * " + text + ")";
    if (source.complement) text = "(1.0 - " + text + ")";
    return source.negate ? "(-" + text + ")" : text;
}

// A place in a texture, for SampleGlsl.
std::string Translator::Coordinates(const SourceOperand& source) const {
    const std::string name = Name(source.reg);
    if (source.divisor) return "vec4(" + name + ".xy / " + name + "." + kComponents[source.divisor] + ", 0.0, 1.0)";
    const bool has_own_fourth = source.reg.file != RegisterFile::Texture || code_.whole_coords >> source.reg.index & 1;
    return has_own_fourth ? "vec4(" + name + ".xyz, 1.0)" : name;
}

std::string Translator::Expression(const Instruction& instruction) const {
    const int stage = instruction.dest.index;
    const std::string number = std::to_string(stage), coordinates = "coord" + number;
    const auto source = [&](int n) { return Source(instruction.sources[n]); };
    const auto sample = [&](const std::string& at) { return SampleGlsl(key_, stage, at); };
    const auto row = [&] { return "dot(" + coordinates + ".xyz, " + source(0) + ".xyz)"; };
    const auto three_rows = [&] { return "(rows = vec3(rows.yz, " + row() + "))"; };
    switch (instruction.opcode) {
        case Opcode::Tex: return sample(coordinates);
        case Opcode::TexCoord: return "vec4(clamp(" + coordinates + ".xyz, 0.0, 1.0), 1.0)";
        case Opcode::TexCrd: return Coordinates(instruction.sources[0]);
        case Opcode::TexBem: return sample("Moved(" + coordinates + ", " + number + ", " + source(0) + ")");
        case Opcode::TexBemL:
            return sample("Moved(" + coordinates + ", " + number + ", " + source(0) + ")") + " * Luminance(" + number +
                   ", " + source(0) + ")";
        case Opcode::Bem: return "Moved(vec4(" + source(0) + ".xy, 0.0, 1.0), " + number + ", " + source(1) + ")";
        case Opcode::TexReg2Ar: return sample("vec4(" + source(0) + ".wx, 0.0, 1.0)");
        case Opcode::TexReg2Gb: return sample("vec4(" + source(0) + ".yz, 0.0, 1.0)");
        case Opcode::TexReg2Rgb: return sample("vec4(" + source(0) + ".xyz, 1.0)");
        case Opcode::TexDp3: return "vec4(" + row() + ")";
        case Opcode::TexDp3Tex: return sample("vec4(" + row() + ", 0.0, 0.0, 1.0)");
        case Opcode::TexM3x2Pad:
        case Opcode::TexM3x3Pad: return "vec4(" + three_rows() + ", 1.0)";
        case Opcode::TexM3x2Tex: return sample("vec4(" + three_rows() + ".yz, 0.0, 1.0)");
        case Opcode::TexM3x2Depth: return "vec4(gl_FragDepth = Depth(" + three_rows() + ".yz).x)";
        case Opcode::TexM3x3: return "vec4(" + three_rows() + ", 1.0)";
        case Opcode::TexM3x3Tex: return sample("vec4(" + three_rows() + ", 1.0)");
        case Opcode::TexM3x3Spec: return sample("Mirrored(" + source(1) + ".xyz, " + three_rows() + ")");
        case Opcode::TexM3x3VSpec:
            return sample("Mirrored(vec3(coord" + std::to_string(stage - 2) + ".w, coord" + std::to_string(stage - 1) +
                          ".w, " + coordinates + ".w), " + three_rows() + ")");
        case Opcode::TexLd:
        case Opcode::TexLdP:
        case Opcode::TexLdB: return Load(instruction);
        default: break;
    }
    std::string text;
    for (const char letter :
         std::ranges::find(kFormulas, instruction.opcode, [](const auto& formula) { return formula.first; })->second)
        text += letter >= 'A' && letter <= 'C' ? source(letter - 'A') : std::string(1, letter);
    return text;
}

// From ps_2_0 on a register of its own names the texture.
std::string Translator::Load(const Instruction& instruction) const {
    const SourceOperand& place = instruction.sources[0];
    if (code_.model == ShaderModel::Pixel14) return SampleGlsl(key_, instruction.dest.index, Coordinates(place));
    const int stage = instruction.sources[1].reg.index;
    const bool divides = instruction.opcode == Opcode::TexLdP;
    return SampleGlsl(key_, stage, divides ? Source(place) : Coordinates(place),
                      instruction.opcode == Opcode::TexLdB ? Source(place) + ".w" : "");
}

std::string Translator::Result(const Instruction& instruction) const {
    std::string text = Expression(instruction);
    if (instruction.scale != 1) text = Number(instruction.scale) + " * (" + text + ")";
    return instruction.saturate ? "clamp(" + text + ", 0.0, 1.0)" : text;
}

std::string Translator::Write(const Instruction& instruction, const std::string& value) const {
    const std::string mask = MaskText(instruction.write_mask);
    if (instruction.dest.file == RegisterFile::OutDepth) return "    gl_FragDepth = " + value + ".x;\n";
    // An index that arrives as a colour's byte, times 255, may be a hair below its whole number. vs_2_0 rounds.
    if (instruction.dest.file == RegisterFile::Address)
        return "    a0" + mask + " = ivec4(floor(" + value +
               (code_.model == ShaderModel::Vertex11 ? " + 1.0 / 1024.0))" : " + 0.5))") + mask + ";\n";
    return "    " + Name(instruction.dest) + mask + " = " + value + mask + ";\n";
}

// Of the instructions that write no register.
std::string Translator::Effect(const Instruction& instruction) const {
    const std::string name = Name(instruction.dest);
    if (instruction.opcode == Opcode::TexDepth) return "    gl_FragDepth = Depth(" + name + ".xy).x;\n";
    const std::string looked_at = HasTextureRegisters() ? "coord" + std::to_string(instruction.dest.index) : name;
    return "    if (any(lessThan(" + looked_at + ".xyz, vec3(0.0)))) discard;\n";
}

GlslBody Translator::Run() const {
    std::string statements = Registers();
    std::string writes;  // held back until all instructions that are issued together have read their sources
    for (size_t n = 0; n < code_.instructions.size(); ++n) {
        const Instruction& instruction = code_.instructions[n];
        if (!instruction.with_previous) statements += std::exchange(writes, {});
        if (instruction.opcode == Opcode::TexKill || instruction.opcode == Opcode::TexDepth) {
            statements += Effect(instruction);
            continue;
        }
        const std::string value = "value" + std::to_string(n);
        statements += "    vec4 " + value + " = " + Result(instruction) + ";\n";
        writes += Write(instruction, value);
    }
    return {Declarations(), statements + writes + (code_.model == ShaderModel::Pixel20 ? "    r0 = oC0;\n" : "")};
}

}  // namespace

GlslBody TranslateShader(const ShaderCode& code, const ProgramKey& key) {
    return code.high_level.text.empty() ? Translator(code, key).Run() : WrapHighLevel(code);
}

}  // namespace gfx

// platform/gfx/effects/shader_assembler.cpp
#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "core/text/strings.h"
#include "platform/gfx/effects/shader_code.h"
#include "platform/gfx/effects/text_cursor.h"

namespace gfx {
namespace {

constexpr size_t kMaxInstructions = 512;

constexpr uint8_t ModelBit(ShaderModel model) { return 1 << static_cast<int>(model); }
constexpr uint8_t kVs = ModelBit(ShaderModel::Vertex11), kPs11 = ModelBit(ShaderModel::Pixel11),
                  kPs14 = ModelBit(ShaderModel::Pixel14);
constexpr uint8_t kPs = kPs11 | kPs14, kAny = kVs | kPs;

constexpr std::pair<std::string_view, ShaderModel> kVersions[] = {
    {"vs_1_1", ShaderModel::Vertex11}, {"ps_1_1", ShaderModel::Pixel11}, {"ps_1_4", ShaderModel::Pixel14}};

struct Mnemonic {
    std::string_view name;
    Opcode opcode;
    size_t source_count;
    uint8_t models;
    int matrix_rows = 0;
};

constexpr Mnemonic kMnemonics[] = {
    {"mov", Opcode::Mov, 1, kAny},
    {"add", Opcode::Add, 2, kAny},
    {"sub", Opcode::Sub, 2, kAny},
    {"mul", Opcode::Mul, 2, kAny},
    {"mad", Opcode::Mad, 3, kAny},
    {"lrp", Opcode::Lrp, 3, kPs},
    {"dp3", Opcode::Dp3, 2, kAny},
    {"dp4", Opcode::Dp4, 2, kVs | kPs14},
    {"min", Opcode::Min, 2, kVs},
    {"max", Opcode::Max, 2, kVs},
    {"slt", Opcode::Slt, 2, kVs},
    {"sge", Opcode::Sge, 2, kVs},
    {"rcp", Opcode::Rcp, 1, kVs},
    {"rsq", Opcode::Rsq, 1, kVs},
    {"frc", Opcode::Frc, 1, kVs},
    {"expp", Opcode::Expp, 1, kVs},
    {"m4x4", Opcode::Dp4, 2, kVs, 4},
    {"m4x3", Opcode::Dp4, 2, kVs, 3},
    {"m3x4", Opcode::Dp3, 2, kVs, 4},
    {"m3x3", Opcode::Dp3, 2, kVs, 3},
    {"m3x2", Opcode::Dp3, 2, kVs, 2},
    {"tex", Opcode::Tex, 0, kPs11},
    {"texm3x2pad", Opcode::TexM3x2Pad, 1, kPs11},
    {"texm3x2tex", Opcode::TexM3x2Tex, 1, kPs11},
    {"texld", Opcode::TexLd, 1, kPs14},
};

constexpr std::pair<std::string_view, float> kScales[] = {{"x2", 2}, {"x4", 4}, {"x8", 8}, {"d2", 0.5f}, {"d4", 0.25f}};

enum Access : uint8_t { kRead = 1, kWrite = 2 };

struct RegisterBank {
    std::string_view name;
    RegisterFile file;
    int count;  // 0: a single register without a number
    uint8_t models;
    uint8_t access;
};

constexpr RegisterBank kBanks[] = {
    {"r", RegisterFile::Temp, kVertexTempCount, kVs, kRead | kWrite},
    {"r", RegisterFile::Temp, 2, kPs11, kRead | kWrite},
    {"r", RegisterFile::Temp, 6, kPs14, kRead | kWrite},
    {"v", RegisterFile::Input, kVertexInputCount, kVs, kRead},
    {"v", RegisterFile::Input, 2, kPs, kRead},
    {"c", RegisterFile::Constant, kVertexConstantCount, kVs, kRead},
    {"c", RegisterFile::Constant, kPixelConstantCount, kPs, kRead},
    {"t", RegisterFile::Texture, 4, kPs11, kRead | kWrite},
    {"t", RegisterFile::Texture, 6, kPs14, kRead},
    {"a", RegisterFile::Address, 1, kVs, kWrite},
    {"opos", RegisterFile::OutPosition, 0, kVs, kWrite},
    {"ofog", RegisterFile::OutFog, 0, kVs, kWrite},
    {"od", RegisterFile::OutColor, 2, kVs, kWrite},
    {"ot", RegisterFile::OutCoord, kStageCount, kVs, kWrite},
};

struct InputName {
    std::string_view name;
    DeclUsage usage;
    int count;
};

constexpr InputName kInputNames[] = {
    {"position", DeclUsage::Position, 1},
    {"normal", DeclUsage::Normal, 1},
    {"color", DeclUsage::Color, 2},
    {"texcoord", DeclUsage::TexCoord, kStageCount},
    {"tangent", DeclUsage::Tangent, 1},
    {"binormal", DeclUsage::Binormal, 1},
    {"blendweight", DeclUsage::BlendWeight, 1},
    {"blendindices", DeclUsage::BlendIndices, 1},
};

// -1 for a letter that names none.
int ComponentOf(char letter) {
    const size_t place = std::string_view("xyzwrgba").find(letter);
    return place == std::string_view::npos ? -1 : static_cast<int>(place % 4);
}

// In lower case, without its comment, with one blank after the first word and none elsewhere.
std::string NormalStatement(std::string_view line) {
    line = line.substr(0, std::min(line.find("//"), line.find(';')));
    std::string statement;
    bool word_ended = false;
    for (const unsigned char letter : line) {
        if (letter > ' ') {
            statement += str_LowerChar(static_cast<char>(letter));
        } else if (!word_ended && !statement.empty() && statement != "+") {
            statement += ' ';
            word_ended = true;
        }
    }
    if (statement.ends_with(' ')) statement.pop_back();
    return statement;
}

uint32_t HashOn(uint32_t hash, std::string_view statement) {
    constexpr uint32_t kFnvPrime = 16777619;
    for (const unsigned char letter : statement) hash = (hash ^ letter) * kFnvPrime;
    return (hash ^ '\n') * kFnvPrime;
}

// Every Read function answers false, or nothing, after it has put the reason into error_.
class Assembler {
public:
    Assembled Run(std::string_view text);

private:
    bool Fail(std::string_view what, std::string_view where = {});
    bool IsFor(uint8_t models) const { return models & ModelBit(code_.model); }

    bool ReadVersion(std::string statement);
    bool ReadStatement(std::string_view statement);
    bool ReadDeclaration(std::string_view usage, std::string_view operand);
    bool ReadDefinition(std::span<const std::string_view> operands);
    bool ReadInstruction(std::string_view word, std::span<const std::string_view> operands);
    bool ReadResultModifiers(std::span<const std::string_view> suffixes, Instruction& instruction);
    bool ReadRegister(TextCursor& in, Access access, Register& reg, bool* relative = nullptr);
    bool ReadDest(std::string_view text, Instruction& instruction);
    bool ReadSource(std::string_view text, SourceOperand& source);
    bool AddMatrixRows(const Instruction& instruction, int rows);
    bool Add(const Instruction& instruction);
    bool NoteSampling(const Instruction& instruction);

    ShaderCode code_;
    std::string error_;
};

bool Assembler::Fail(std::string_view what, std::string_view where) {
    constexpr size_t kLongestQuote = 40;
    error_ = what;
    if (!where.empty()) error_.append(" '").append(where.substr(0, kLongestQuote)).append("'");
    return false;
}

Assembled Assembler::Run(std::string_view text) {
    constexpr uint32_t kFnvStart = 2166136261;
    uint32_t hash = kFnvStart;
    bool has_version = false;
    int number = 0;
    for (const std::string_view line : Split(text, '\n')) {
        ++number;
        const std::string statement = NormalStatement(line);
        if (statement.empty()) continue;
        if (!(has_version ? ReadStatement(statement) : ReadVersion(statement)))
            return {{}, "line " + std::to_string(number) + ": " + error_};
        has_version = true;
        hash = HashOn(hash, statement);
    }
    if (code_.instructions.empty()) return {{}, "the shader has no instructions"};
    code_.hash = std::max(hash, 1u);
    return {std::move(code_), {}};
}

bool Assembler::ReadVersion(std::string statement) {
    std::ranges::replace(statement, '.', '_');
    const auto* version = std::ranges::find(kVersions, statement, [](const auto& row) { return row.first; });
    if (version == std::end(kVersions)) return Fail("expected vs_1_1, ps_1_1 or ps_1_4, found", statement);
    code_.model = version->second;
    return true;
}

bool Assembler::ReadStatement(std::string_view statement) {
    TextCursor in{statement};
    const std::string_view word = in.TakeUntil(' ');
    const std::vector<std::string_view> operands = Split(in.rest, ',');
    if (word.starts_with("dcl_") && IsFor(kVs)) return ReadDeclaration(word.substr(4), in.rest);
    return word == "def" ? ReadDefinition(operands) : ReadInstruction(word, operands);
}

bool Assembler::ReadDeclaration(std::string_view usage, std::string_view operand) {
    TextCursor in{usage};
    const InputName* name = std::ranges::find(kInputNames, in.TakeLetters(), &InputName::name);
    const int usage_index = in.TakeNumber<int>().value_or(0);
    if (name == std::end(kInputNames) || !in.AtEnd() || usage_index < 0 || usage_index >= name->count)
        return Fail("unknown input", usage);

    in = {operand};
    Register reg;
    if (!ReadRegister(in, kRead, reg)) return false;
    if (reg.file != RegisterFile::Input || !in.AtEnd()) return Fail("expected a v register, found", operand);
    if (std::ranges::count(code_.inputs, reg.index, &ShaderInput::index)) return Fail("second declaration of", operand);
    for (const ShaderInput& input : code_.inputs)
        if (input.usage == name->usage && input.usage_index == usage_index) return Fail("second declaration of", usage);
    code_.inputs.push_back({reg.index, name->usage, static_cast<uint8_t>(usage_index)});
    return true;
}

bool Assembler::ReadDefinition(std::span<const std::string_view> operands) {
    if (operands.size() != 5) return Fail("def takes a register and four numbers");
    TextCursor in{operands[0]};
    Register reg;
    if (!ReadRegister(in, kRead, reg)) return false;
    if (reg.file != RegisterFile::Constant || !in.AtEnd()) return Fail("expected a c register, found", operands[0]);

    ShaderConstant constant = {reg.index};
    for (int i = 0; i < 4; ++i) {
        in = {operands[1 + i]};
        in.Take("+");
        const std::optional<float> value = in.TakeNumber<float>();
        in.Take("f");
        if (!value || !std::isfinite(*value) || !in.AtEnd()) return Fail("expected a number, found", operands[1 + i]);
        constant.value[i] = *value;
    }
    std::erase_if(code_.constants, [&](const ShaderConstant& earlier) { return earlier.index == reg.index; });
    code_.constants.push_back(constant);
    return true;
}

bool Assembler::ReadInstruction(std::string_view word, std::span<const std::string_view> operands) {
    Instruction instruction;
    TextCursor in{word};
    instruction.with_previous = IsFor(kPs) && in.Take("+");
    const Mnemonic* mnemonic = std::ranges::find(kMnemonics, in.TakeUntil('_'), &Mnemonic::name);
    if (mnemonic == std::end(kMnemonics) || !IsFor(mnemonic->models)) return Fail("unknown instruction", word);
    if (operands.size() != 1 + mnemonic->source_count) return Fail("wrong number of operands for", word);
    if (instruction.with_previous && code_.instructions.empty()) return Fail("nothing to pair with", word);

    instruction.opcode = mnemonic->opcode;
    if (!ReadResultModifiers(Split(in.rest, '_'), instruction) || !ReadDest(operands[0], instruction)) return false;
    for (const std::string_view operand : operands.subspan(1))
        if (!ReadSource(operand, instruction.sources.emplace_back())) return false;
    return mnemonic->matrix_rows ? AddMatrixRows(instruction, mnemonic->matrix_rows) : Add(instruction);
}

bool Assembler::ReadResultModifiers(std::span<const std::string_view> suffixes, Instruction& instruction) {
    for (const std::string_view suffix : suffixes) {
        const auto* scale = std::ranges::find(kScales, suffix, [](const auto& row) { return row.first; });
        if (!IsFor(kPs) || (suffix != "sat" && scale == std::end(kScales))) return Fail("unknown modifier", suffix);
        if (suffix == "sat") {
            instruction.saturate = true;
        } else {
            instruction.scale = scale->second;
        }
    }
    return true;
}

// r1, oPos, c[16] and, where `relative` is given, c[a0.x + 12].
bool Assembler::ReadRegister(TextCursor& in, Access access, Register& reg, bool* relative) {
    const std::string_view text = in.rest, name = in.TakeLetters();
    const RegisterBank* bank =
        std::ranges::find_if(kBanks, [&](const RegisterBank& row) { return row.name == name && IsFor(row.models); });
    if (bank == std::end(kBanks)) return Fail("unknown register", text);
    if (!(bank->access & access)) return Fail(access == kRead ? "cannot read" : "cannot write", text);
    reg = {bank->file, 0};
    if (bank->count == 0) return true;

    std::optional<int> index = in.TakeNumber<uint8_t>();
    if (bank->file == RegisterFile::Constant && in.Take("[")) {
        index = index.value_or(0);
        do {
            if (relative && IsFor(kVs) && !*relative && in.Take("a0.x")) {
                *relative = true;
            } else if (const std::optional<uint8_t> term = in.TakeNumber<uint8_t>()) {
                *index += *term;
            } else {
                return Fail("bad index in", text);
            }
        } while (in.Take("+"));
        if (!in.Take("]")) return Fail("bad index in", text);
    }
    if (!index || *index >= bank->count) return Fail("no such register", text);
    reg.index = *index;
    return true;
}

bool Assembler::ReadDest(std::string_view text, Instruction& instruction) {
    TextCursor in{text};
    if (!ReadRegister(in, kWrite, instruction.dest)) return false;
    if (in.AtEnd()) return true;
    if (!in.Take(".") || in.AtEnd()) return Fail("bad write mask in", text);
    instruction.write_mask = 0;
    for (const char letter : in.rest) {
        const int component = ComponentOf(letter);
        if (component < 0 || instruction.write_mask >> component) return Fail("bad write mask in", text);
        instruction.write_mask |= 1 << component;
    }
    return true;
}

bool Assembler::ReadSource(std::string_view text, SourceOperand& source) {
    TextCursor in{text};
    source.complement = IsFor(kPs) && in.Take("1-");
    source.negate = in.Take("-");
    if (!ReadRegister(in, kRead, source.reg, &source.relative)) return false;
    source.expand = IsFor(kPs) && in.Take("_bx2");
    if (in.Take(".")) {
        const std::string_view letters = in.TakeLetters();
        if (letters.empty() || letters.size() > 4 || std::ranges::count(letters, -1, ComponentOf))
            return Fail("bad swizzle in", text);
        // A short swizzle repeats its last component.
        for (size_t i = 0; i < 4; ++i) source.swizzle[i] = ComponentOf(letters[std::min(i, letters.size() - 1)]);
    }
    source.expand |= IsFor(kPs) && in.Take("_bx2");
    if (!in.AtEnd()) return Fail("bad operand", text);
    if (IsFor(kVs) && source.reg.file == RegisterFile::Input &&
        !std::ranges::count(code_.inputs, source.reg.index, &ShaderInput::index))
        return Fail("undeclared input", text);
    return true;
}

bool Assembler::AddMatrixRows(const Instruction& instruction, int rows) {
    const Register matrix = instruction.sources[1].reg;
    if (matrix.file == RegisterFile::Input ||
        matrix.index + rows > (matrix.file == RegisterFile::Temp ? kVertexTempCount : kVertexConstantCount))
        return Fail("the matrix does not lie within its registers");
    Instruction row = instruction;
    for (int i = 0; i < rows; ++i) {
        row.write_mask = instruction.write_mask & 1 << i;
        row.sources[1].reg.index = matrix.index + i;
        if (!row.write_mask) continue;
        if (!Add(row)) return false;
        row.with_previous = true;
    }
    return true;
}

bool Assembler::Add(const Instruction& instruction) {
    if (code_.instructions.size() == kMaxInstructions) return Fail("too many instructions");
    if (!NoteSampling(instruction)) return false;
    for (const SourceOperand& source : instruction.sources) {
        if (source.reg.file == RegisterFile::Constant)
            code_.constants_read =
                std::max(code_.constants_read, source.relative ? kVertexConstantCount : source.reg.index + 1);
    }
    code_.instructions.push_back(instruction);
    return true;
}

bool Assembler::NoteSampling(const Instruction& instruction) {
    const int stage = instruction.dest.index;
    if (instruction.opcode == Opcode::TexLd) {
        if (instruction.sources[0].reg.file != RegisterFile::Texture) return Fail("texld reads a t register");
        code_.sampled_stages |= 1 << stage;
        code_.read_coords |= 1 << instruction.sources[0].reg.index;
        return true;
    }
    if (IsFor(kPs14) && std::ranges::count(instruction.sources, RegisterFile::Texture,
                                           [](const SourceOperand& source) { return source.reg.file; }))
        return Fail("only texld reads t registers");
    if (instruction.opcode < Opcode::Tex) return true;

    if (instruction.dest.file != RegisterFile::Texture) return Fail("a texture instruction writes a t register");
    if (instruction.opcode == Opcode::TexM3x2Tex &&
        (code_.instructions.empty() || code_.instructions.back().opcode != Opcode::TexM3x2Pad))
        return Fail("texm3x2tex must follow texm3x2pad");
    if (instruction.opcode != Opcode::TexM3x2Pad) code_.sampled_stages |= 1 << stage;
    code_.read_coords |= 1 << stage;
    return true;
}

}  // namespace

Assembled AssembleShader(std::string_view text) { return Assembler().Run(text); }

}  // namespace gfx

// platform/gfx/effects/shader_assembler.cpp
#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "core/text/strings.h"
#include "platform/gfx/effects/shader_code.h"
#include "platform/gfx/effects/text_cursor.h"
#include "platform/gfx/effects/text_hash.h"

namespace gfx {
namespace {

constexpr size_t kMaxInstructions = 512;

constexpr uint8_t ModelBit(ShaderModel model) { return 1 << static_cast<int>(model); }
constexpr uint8_t kVs11 = ModelBit(ShaderModel::Vertex11), kVs20 = ModelBit(ShaderModel::Vertex20),
                  kPs11 = ModelBit(ShaderModel::Pixel11), kPs13 = ModelBit(ShaderModel::Pixel13),
                  kPs14 = ModelBit(ShaderModel::Pixel14), kPs20 = ModelBit(ShaderModel::Pixel20);
constexpr uint8_t kVs = kVs11 | kVs20, kPsT = kPs11 | kPs13, kPs1 = kPsT | kPs14, kPs = kPs1 | kPs20,
                  k20 = kVs20 | kPs20, kAny = kVs | kPs;

constexpr std::pair<std::string_view, ShaderModel> kVersions[] = {
    {"vs_1_1", ShaderModel::Vertex11}, {"vs_2_0", ShaderModel::Vertex20}, {"ps_1_1", ShaderModel::Pixel11},
    {"ps_1_2", ShaderModel::Pixel13},  {"ps_1_3", ShaderModel::Pixel13},  {"ps_1_4", ShaderModel::Pixel14},
    {"ps_2_0", ShaderModel::Pixel20}};

struct Mnemonic {
    std::string_view name;
    Opcode opcode;
    size_t source_count;
    uint8_t models;
    int matrix_rows = 0;
};

constexpr Mnemonic kMnemonics[] = {
    {"mov", Opcode::Mov, 1, kAny},
    {"mova", Opcode::Mov, 1, kVs20},
    {"add", Opcode::Add, 2, kAny},
    {"sub", Opcode::Sub, 2, kAny},
    {"mul", Opcode::Mul, 2, kAny},
    {"mad", Opcode::Mad, 3, kAny},
    {"lrp", Opcode::Lrp, 3, kPs | kVs20},
    {"dp3", Opcode::Dp3, 2, kAny},
    {"dp4", Opcode::Dp4, 2, kAny & ~kPs11},
    {"min", Opcode::Min, 2, kVs | kPs20},
    {"max", Opcode::Max, 2, kVs | kPs20},
    {"slt", Opcode::Slt, 2, kVs},
    {"sge", Opcode::Sge, 2, kVs},
    {"rcp", Opcode::Rcp, 1, kVs | kPs20},
    {"rsq", Opcode::Rsq, 1, kVs | kPs20},
    {"frc", Opcode::Frc, 1, kVs | kPs20},
    {"exp", Opcode::Exp, 1, kVs | kPs20},
    {"expp", Opcode::Expp, 1, kVs11},
    {"expp", Opcode::Exp, 1, kVs20},
    {"log", Opcode::Log, 1, kVs | kPs20},
    {"logp", Opcode::Logp, 1, kVs11},
    {"logp", Opcode::Log, 1, kVs20},
    {"lit", Opcode::Lit, 1, kVs},
    {"dst", Opcode::Dst, 2, kVs},
    {"pow", Opcode::Pow, 2, k20},
    {"abs", Opcode::Abs, 1, k20},
    {"sgn", Opcode::Sgn, 3, kVs20},  // the last two, and those of sincos, are for the card's notes
    {"nrm", Opcode::Nrm, 1, k20},
    {"crs", Opcode::Crs, 2, k20},
    {"sincos", Opcode::SinCos, 3, k20},
    {"dp2add", Opcode::Dp2Add, 3, kPs20},
    {"cnd", Opcode::Cnd, 3, kPs1},
    {"cmp", Opcode::Cmp, 3, kPs & ~kPs11},
    {"bem", Opcode::Bem, 2, kPs14},
    {"m4x4", Opcode::Dp4, 2, kVs | kPs20, 4},
    {"m4x3", Opcode::Dp4, 2, kVs | kPs20, 3},
    {"m3x4", Opcode::Dp3, 2, kVs | kPs20, 4},
    {"m3x3", Opcode::Dp3, 2, kVs | kPs20, 3},
    {"m3x2", Opcode::Dp3, 2, kVs | kPs20, 2},
    {"tex", Opcode::Tex, 0, kPsT},
    {"texcoord", Opcode::TexCoord, 0, kPsT},
    {"texkill", Opcode::TexKill, 0, kPs},
    {"texbem", Opcode::TexBem, 1, kPsT},
    {"texbeml", Opcode::TexBemL, 1, kPsT},
    {"texreg2ar", Opcode::TexReg2Ar, 1, kPsT},
    {"texreg2gb", Opcode::TexReg2Gb, 1, kPsT},
    {"texreg2rgb", Opcode::TexReg2Rgb, 1, kPs13},
    {"texdp3", Opcode::TexDp3, 1, kPs13},
    {"texdp3tex", Opcode::TexDp3Tex, 1, kPs13},
    {"texm3x2pad", Opcode::TexM3x2Pad, 1, kPsT},
    {"texm3x2tex", Opcode::TexM3x2Tex, 1, kPsT},
    {"texm3x2depth", Opcode::TexM3x2Depth, 1, kPs13},
    {"texm3x3pad", Opcode::TexM3x3Pad, 1, kPsT},
    {"texm3x3", Opcode::TexM3x3, 1, kPs13},
    {"texm3x3tex", Opcode::TexM3x3Tex, 1, kPsT},
    {"texm3x3spec", Opcode::TexM3x3Spec, 2, kPsT},
    {"texm3x3vspec", Opcode::TexM3x3VSpec, 1, kPsT},
    {"texld", Opcode::TexLd, 1, kPs14},
    {"texcrd", Opcode::TexCrd, 1, kPs14},
    {"texdepth", Opcode::TexDepth, 0, kPs14},
    {"texld", Opcode::TexLd, 2, kPs20},
    {"texldp", Opcode::TexLdP, 2, kPs20},
    {"texldb", Opcode::TexLdB, 2, kPs20},
};

// What the instructions of ps_1_1 to ps_1_3 that write a t register do with the stage of its number.
struct StageUse {
    Opcode opcode;
    bool samples, reads_coords;
    int rows_before = 0;  // of a matrix, each read by the instruction before
    Opcode pad = Opcode::TexM3x3Pad;
};

constexpr StageUse kStageUses[] = {
    {Opcode::Tex, true, true},
    {Opcode::TexCoord, false, true},
    {Opcode::TexKill, false, true},
    {Opcode::TexBem, true, true},
    {Opcode::TexBemL, true, true},
    {Opcode::TexReg2Ar, true, false},
    {Opcode::TexReg2Gb, true, false},
    {Opcode::TexReg2Rgb, true, false},
    {Opcode::TexDp3, false, true},
    {Opcode::TexDp3Tex, true, true},
    {Opcode::TexM3x2Pad, false, true},
    {Opcode::TexM3x2Tex, true, true, 1, Opcode::TexM3x2Pad},
    {Opcode::TexM3x2Depth, false, true, 1, Opcode::TexM3x2Pad},
    {Opcode::TexM3x3Pad, false, true},
    {Opcode::TexM3x3, false, true, 2},
    {Opcode::TexM3x3Tex, true, true, 2},
    {Opcode::TexM3x3Spec, true, true, 2},
    {Opcode::TexM3x3VSpec, true, true, 2},
};

constexpr std::pair<std::string_view, float> kScales[] = {{"x2", 2}, {"x4", 4}, {"x8", 8}, {"d2", 0.5f}, {"d4", 0.25f}};

struct SourceModifier {
    std::string_view name;
    float bias;
    bool doubled;
    uint8_t divisor = 0;
};

constexpr SourceModifier kSourceModifiers[] = {
    {"_bx2", 0.5f, true}, {"_bias", 0.5f, false}, {"_x2", 0, true},     {"_dz", 0, false, 2},
    {"_db", 0, false, 2}, {"_dw", 0, false, 3},   {"_da", 0, false, 3},
};

enum Access : uint8_t { kRead = 1, kWrite = 2 };

struct RegisterBank {
    std::string_view name;
    RegisterFile file;
    int count;  // 0: a single register without a number
    uint8_t models;
    uint8_t access;
};

constexpr RegisterBank kBanks[] = {
    {"r", RegisterFile::Temp, kVertexTempCount, kVs | kPs20, kRead | kWrite},
    {"r", RegisterFile::Temp, 2, kPsT, kRead | kWrite},
    {"r", RegisterFile::Temp, 6, kPs14, kRead | kWrite},
    {"v", RegisterFile::Input, kVertexInputCount, kVs, kRead},
    {"v", RegisterFile::Input, 2, kPs, kRead},
    {"c", RegisterFile::Constant, kVertex11ConstantCount, kVs11, kRead},
    {"c", RegisterFile::Constant, kVertexConstantCount, kVs20, kRead},
    {"c", RegisterFile::Constant, kPixel1ConstantCount, kPs1, kRead},
    {"c", RegisterFile::Constant, kPixel20ConstantCount, kPs20, kRead},
    {"t", RegisterFile::Texture, 4, kPsT, kRead | kWrite},
    {"t", RegisterFile::Texture, 6, kPs14, kRead},
    {"t", RegisterFile::Texture, kStageCount, kPs20, kRead},
    {"s", RegisterFile::Sampler, kStageCount, kPs20, kRead},
    {"a", RegisterFile::Address, 1, kVs, kWrite},
    {"opos", RegisterFile::OutPosition, 0, kVs, kWrite},
    {"ofog", RegisterFile::OutFog, 0, kVs, kWrite},
    {"od", RegisterFile::OutColor, 2, kVs, kWrite},
    {"ot", RegisterFile::OutCoord, kStageCount, kVs, kWrite},
    {"oc", RegisterFile::OutColor, 1, kPs20, kWrite},
    {"odepth", RegisterFile::OutDepth, 0, kPs20, kWrite},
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
    bool ReadRegister(TextCursor& in, Access access, Register& reg, SourceOperand* indexed = nullptr);
    bool TakeAddress(TextCursor& in, uint8_t& component) const;
    bool ReadDest(std::string_view text, Instruction& instruction);
    bool ReadSource(std::string_view text, SourceOperand& source);
    bool AddMatrixRows(const Instruction& instruction, int rows);
    bool Add(const Instruction& instruction);
    bool NoteTextureUse(const Instruction& instruction);
    bool NoteStageUse(const Instruction& instruction, const StageUse& use);
    int MostConstants() const;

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
    uint32_t hash = kEmptyTextHash<uint32_t>;
    bool has_version = false;
    int number = 0;
    for (const std::string_view line : Split(text, '\n')) {
        ++number;
        const std::string statement = NormalStatement(line);
        if (statement.empty()) continue;
        if (!(has_version ? ReadStatement(statement) : ReadVersion(statement)))
            return {{}, "line " + std::to_string(number) + ": " + error_};
        has_version = true;
        hash = HashText("\n", HashText(statement, hash));
    }
    if (code_.instructions.empty()) return {{}, "the shader has no instructions"};
    code_.hash = std::max(hash, 1u);
    return {std::move(code_), {}};
}

bool Assembler::ReadVersion(std::string statement) {
    std::ranges::replace(statement, '.', '_');
    const auto* version = std::ranges::find(kVersions, statement, [](const auto& row) { return row.first; });
    if (version == std::end(kVersions)) return Fail("expected a version from vs_1_1 to ps_2_0, found", statement);
    code_.model = version->second;
    return true;
}

bool Assembler::ReadStatement(std::string_view statement) {
    TextCursor in{statement};
    const std::string_view word = in.TakeUntil(' ');
    const std::vector<std::string_view> operands = Split(in.rest, ',');
    if (word.starts_with("dcl_") && IsFor(kVs)) return ReadDeclaration(word.substr(4), in.rest);
    if (word.starts_with("dcl") && IsFor(kPs20)) return true;  // the registers themselves say as much
    if (word == "nop" || (word == "phase" && IsFor(kPs14))) return true;
    return word == "def" ? ReadDefinition(operands) : ReadInstruction(word, operands);
}

bool Assembler::ReadDeclaration(std::string_view usage, std::string_view operand) {
    std::optional<ShaderInput> input = FindVertexElement(usage);
    if (!input) return Fail("unknown input", usage);

    TextCursor in{operand};
    Register reg;
    if (!ReadRegister(in, kRead, reg)) return false;
    if (reg.file != RegisterFile::Input || !in.AtEnd()) return Fail("expected a v register, found", operand);
    if (std::ranges::count(code_.inputs, reg.index, &ShaderInput::index)) return Fail("second declaration of", operand);
    for (const ShaderInput& earlier : code_.inputs)
        if (earlier.usage == input->usage && earlier.usage_index == input->usage_index)
            return Fail("second declaration of", usage);
    input->index = reg.index;
    code_.inputs.push_back(*input);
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
    instruction.with_previous = IsFor(kPs1) && in.Take("+");
    const std::string_view name = in.TakeUntil('_');
    const Mnemonic* mnemonic =
        std::ranges::find_if(kMnemonics, [&](const Mnemonic& row) { return row.name == name && IsFor(row.models); });
    if (mnemonic == std::end(kMnemonics)) return Fail("unknown instruction", word);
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
        if (suffix == "pp" && IsFor(kPs20)) continue;  // less precision would do
        const auto* scale = std::ranges::find(kScales, suffix, [](const auto& row) { return row.first; });
        if (!IsFor(suffix == "sat" ? kPs : kPs1) || (suffix != "sat" && scale == std::end(kScales)))
            return Fail("unknown modifier", suffix);
        if (suffix == "sat") {
            instruction.saturate = true;
        } else {
            instruction.scale = scale->second;
        }
    }
    return true;
}

// r1, oPos, c[16] and, where `indexed` is given, c[a0.x + 12].
bool Assembler::ReadRegister(TextCursor& in, Access access, Register& reg, SourceOperand* indexed) {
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
            if (indexed && IsFor(kVs) && !indexed->relative && TakeAddress(in, indexed->index_component)) {
                indexed->relative = true;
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

// "a0.x"; from vs_2_0 on, any component of it.
bool Assembler::TakeAddress(TextCursor& in, uint8_t& component) const {
    TextCursor ahead = in;
    if (!ahead.Take("a0.")) return false;
    const std::string_view letter = ahead.TakeLetters();
    if (letter.size() != 1 || ComponentOf(letter[0]) < 0 || (IsFor(kVs11) && letter != "x")) return false;
    component = ComponentOf(letter[0]);
    in = ahead;
    return true;
}

bool Assembler::ReadDest(std::string_view text, Instruction& instruction) {
    TextCursor in{text};
    // These look at a register, or at a stage's coordinates, and write nothing.
    const bool only_looks = instruction.opcode == Opcode::TexKill && !IsFor(kPsT);
    if (!ReadRegister(in, only_looks ? kRead : kWrite, instruction.dest)) return false;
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
    const auto take_modifier = [&] {
        if (!IsFor(kPs1)) return;
        const auto modifier =
            std::ranges::find_if(kSourceModifiers, [&](const auto& row) { return in.Take(row.name); });
        if (modifier == std::end(kSourceModifiers)) return;
        source.bias = modifier->bias;
        source.doubled = modifier->doubled;
        source.divisor = modifier->divisor;
    };
    source.complement = IsFor(kPs1) && in.Take("1-");
    source.negate = in.Take("-");
    if (!ReadRegister(in, kRead, source.reg, &source)) return false;
    take_modifier();
    if (in.Take(".")) {
        const std::string_view letters = in.TakeLetters();
        if (letters.empty() || letters.size() > 4 || std::ranges::count(letters, -1, ComponentOf))
            return Fail("bad swizzle in", text);
        // A short swizzle repeats its last component.
        for (size_t i = 0; i < 4; ++i) source.swizzle[i] = ComponentOf(letters[std::min(i, letters.size() - 1)]);
    }
    take_modifier();
    if (!in.AtEnd()) return Fail("bad operand", text);
    if (IsFor(kVs) && source.reg.file == RegisterFile::Input &&
        !std::ranges::count(code_.inputs, source.reg.index, &ShaderInput::index))
        return Fail("undeclared input", text);
    return true;
}

bool Assembler::AddMatrixRows(const Instruction& instruction, int rows) {
    const Register matrix = instruction.sources[1].reg;
    if ((matrix.file != RegisterFile::Temp && matrix.file != RegisterFile::Constant) ||
        matrix.index + rows > (matrix.file == RegisterFile::Temp ? kVertexTempCount : MostConstants()))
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
    if (!NoteTextureUse(instruction)) return false;
    for (const SourceOperand& source : instruction.sources) {
        if (source.reg.file == RegisterFile::Constant)
            code_.constants_read =
                std::max(code_.constants_read, source.relative ? MostConstants() : source.reg.index + 1);
    }
    code_.instructions.push_back(instruction);
    return true;
}

int Assembler::MostConstants() const {
    const auto bank =
        std::ranges::find_if(kBanks, [&](const RegisterBank& row) { return row.name == "c" && IsFor(row.models); });
    return bank->count;
}

bool Assembler::NoteTextureUse(const Instruction& instruction) {
    if (IsFor(kPsT)) {
        const StageUse* use = std::ranges::find(kStageUses, instruction.opcode, &StageUse::opcode);
        return use == std::end(kStageUses) || NoteStageUse(instruction, *use);
    }
    const bool samples = instruction.opcode == Opcode::TexLd || instruction.opcode == Opcode::TexLdP ||
                         instruction.opcode == Opcode::TexLdB;
    if (samples && IsFor(kPs20) && instruction.sources[1].reg.file != RegisterFile::Sampler)
        return Fail("the last operand must be an s register");
    if (samples) code_.sampled_stages |= 1 << (IsFor(kPs20) ? instruction.sources[1].reg : instruction.dest).index;

    const auto note_coords = [&](Register reg, bool whole) {
        if (reg.file != RegisterFile::Texture) return true;
        code_.read_coords |= 1 << reg.index;
        if (whole) code_.whole_coords |= 1 << reg.index;
        return IsFor(kPs20) || samples || instruction.opcode == Opcode::TexCrd ||
               instruction.opcode == Opcode::TexKill || Fail("only texld and texcrd read t registers");
    };
    for (const SourceOperand& source : instruction.sources)
        if (!note_coords(source.reg, IsFor(kPs20) || source.divisor != 0)) return false;
    return instruction.opcode != Opcode::TexKill || note_coords(instruction.dest, false);
}

bool Assembler::NoteStageUse(const Instruction& instruction, const StageUse& use) {
    const int stage = instruction.dest.index;
    if (instruction.dest.file != RegisterFile::Texture) return Fail("a texture instruction writes a t register");
    const std::vector<Instruction>& before = code_.instructions;
    for (int row = 1; row <= use.rows_before; ++row)
        if (row > std::ssize(before) || before[before.size() - row].opcode != use.pad || stage < row)
            return Fail(use.rows_before == 1 ? "it must follow texm3x2pad" : "it must follow two texm3x3pad");
    if (use.samples) code_.sampled_stages |= 1 << stage;
    if (use.reads_coords) code_.read_coords |= 1 << stage;
    // The way to the eye lies in the fourth components of the three rows.
    if (use.opcode == Opcode::TexM3x3VSpec) code_.whole_coords |= 0b111 << (stage - 2);
    return true;
}

}  // namespace

Assembled AssembleShader(std::string_view text) { return Assembler().Run(text); }

std::optional<ShaderInput> FindVertexElement(std::string_view semantic) {
    TextCursor in{semantic};
    const InputName* name = std::ranges::find(kInputNames, in.TakeLetters(), &InputName::name);
    const int usage_index = in.TakeNumber<int>().value_or(0);
    if (name == std::end(kInputNames) || !in.AtEnd() || usage_index < 0 || usage_index >= name->count)
        return std::nullopt;
    return ShaderInput{0, name->usage, static_cast<uint8_t>(usage_index)};
}

}  // namespace gfx

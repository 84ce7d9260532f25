// tools/sounds/music_assembler.cpp
#include <map>
#include <stdexcept>

#include "audio/music/opcodes.h"
#include "tools/sounds/sound_files.h"

namespace {

using enum MusicOp;

constexpr uint32_t kAreaBytes = 64;
constexpr uint32_t kFileHeaderBytes = 32, kScriptHeaderBytes = 72;
constexpr uint32_t kCodeStart = kScriptHeaderBytes + 4;  // after the one label

enum class Operand { kNone, kNumber, kVariable, kAddress, kMark, kPiece, kNative };

struct Mnemonic {
    std::string_view word;
    MusicOp op;
    Operand operand = Operand::kNone;
};

// clang-format off
constexpr Mnemonic kMnemonics[] = {
    {"push", kPushNumber, Operand::kNumber},
    {"get", kPushVariable, Operand::kVariable},
    {"set", kPopVariable, Operand::kVariable},
    {"address", kVariableAddress, Operand::kAddress},
    {"goto", kJump, Operand::kMark},
    {"if", kJumpUnlessZero, Operand::kMark},
    {"unless", kJumpIfZero, Operand::kMark},
    {"play", kPlay, Operand::kPiece},
    {"native", kCallNative, Operand::kNative},
    {"clear", kEmptyStack}, {"return", kReturn}, {"stop", kStop},
    {"+", kAdd}, {"-", kSubtract}, {"*", kMultiply}, {"/", kDivide}, {"%", kRemainder},
    {"=", kEqual}, {"<", kLess}, {">", kGreater},
};
// clang-format on

struct Assembly {
    const std::vector<std::string>& pieces;
    ByteWriter code;
    std::map<std::string, size_t> marks;
    std::map<size_t, std::string> jumps;  // by the operand's place
    std::vector<std::string> natives;

    void WriteOperand(Operand kind, const RecipeLine& line, size_t index) {
        const std::string& word = line.Word(index);
        switch (kind) {
            case Operand::kNone: return;
            case Operand::kNumber: return code.I32(std::stoi(word));
            case Operand::kVariable: return code.U8(4 * std::stoi(word));
            case Operand::kAddress: return code.U16(4 * std::stoi(word));
            case Operand::kMark: jumps[code.Size()] = word; return code.U32(0);
            case Operand::kNative: natives.push_back(word); return code.U8(natives.size() - 1);
            case Operand::kPiece:
                if (std::ranges::count(pieces, word) == 0) line.Fail("no piece " + word);
                return code.U8(std::ranges::find(pieces, word) - pieces.begin());
        }
    }

    void Read(const RecipeLine& line) {
        for (size_t index = 0; index < line.words.size(); ++index) {
            const std::string& word = line.words[index];
            if (word.ends_with(':')) {
                marks[word.substr(0, word.size() - 1)] = code.Size();
            } else if (word == "byte") {
                code.U8(static_cast<uint32_t>(line.Number(++index)));
            } else {
                const auto mnemonic = std::ranges::find(kMnemonics, word, &Mnemonic::word);
                if (mnemonic == std::end(kMnemonics)) line.Fail("no instruction " + word);
                code.Write(mnemonic->op);
                if (mnemonic->operand != Operand::kNone) WriteOperand(mnemonic->operand, line, ++index);
            }
        }
    }
};

}  // namespace

Bytes AssembleMusicScript(const std::string& file, std::string_view text, const std::vector<std::string>& piece_names) {
    Assembly assembly = {piece_names};
    for (const RecipeLine& line : SplitRecipe(text, file)) assembly.Read(line);
    for (const auto& [place, mark] : assembly.jumps) {
        if (!assembly.marks.contains(mark)) throw std::runtime_error("music: no mark " + mark);
        assembly.code.PatchU32(place, assembly.marks[mark]);
    }
    const uint32_t handler = assembly.marks.contains("event") ? kCodeStart + assembly.marks["event"] : 0;

    ByteWriter out;
    out.Text("SCR0");
    for (const uint32_t field :
         {0u, 1u, kFileHeaderBytes - 4, uint32_t(assembly.natives.size()), 0u, 0u, kFileHeaderBytes})
        out.U32(field);
    out.Zeros(8);
    out.Text("music", 16);
    for (const uint32_t field :
         {kAreaBytes, kAreaBytes, kCodeStart, kScriptHeaderBytes, 1u, 0u, 0u, 0u, 0u, 0u, handler, 0u, kCodeStart})
        out.U32(field);
    out.Append(assembly.code.bytes);

    out.PatchU32(20, out.Size());
    for (const std::string& name : assembly.natives) {
        out.U8(name.size() + 2);
        out.Text(name, name.size() + 1);
    }
    out.PatchU32(24, out.Size());
    out.Zeros(4 * assembly.natives.size());
    return out.bytes;
}

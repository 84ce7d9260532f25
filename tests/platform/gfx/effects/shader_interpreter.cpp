// tests/platform/gfx/effects/shader_interpreter.cpp
#include "tests/platform/gfx/effects/shader_interpreter.h"

#include <sstream>
#include <stdexcept>
#include <vector>

namespace test {
namespace {

using Registers = std::map<std::string, Float4>;

// Interprets a shader's text line by line. Run has Parse split a line into its word and operands,
// gets four values from Sampled or Arithmetic, and stores those that the destination's mask names.
// The register map is the state that statements share, and lines take effect in the order of the
// text. Arithmetic reads from a copy of that map, so that both halves of a pair see the same
// values.
struct Statement {
    std::string word;  // with its "+" and its modifiers
    std::vector<std::string> operands;

    // Looks anywhere in the word, so "tex" is found in texld as well as in texm3x2pad.
    bool Has(const char* modifier) const { return word.find(modifier) != std::string::npos; }
    // For "+mul_x2_sat" this starts at 1 and takes 4 - 1 letters: "mul". Without an underscore the
    // count is huge and substr stops at the end of the word.
    std::string Name() const { return word.substr(Has("+"), word.find('_') - Has("+")); }
};

Statement Parse(const std::string& line) {
    Statement statement;
    std::istringstream in(line);
    in >> statement.word;
    // Blank lines and the version line end up with no operands, by which Run knows to skip them.
    for (std::string operand; std::getline(in, operand, ',');) {
        std::erase(operand, ' ');
        statement.operands.push_back(operand);
    }
    return statement;
}

// Removes the first occurrence and tells whether there was one.
bool Strip(std::string& text, const std::string& piece) {
    const size_t at = text.find(piece);
    if (at != std::string::npos) text.erase(at, piece.size());
    return at != std::string::npos;
}

// Takes the letters after the point off the operand, as components.
std::vector<int> TakeComponents(std::string& operand) {
    const size_t point = operand.rfind('.');
    if (point == std::string::npos) return {0, 1, 2, 3};
    std::vector<int> components;
    // Both alphabets fall on the same indices: 'b' is at 2, and 'y' is at 5, which gives 1.
    for (const char letter : operand.substr(point + 1)) components.push_back(std::string("rgbaxyzw").find(letter) % 4);
    operand.erase(point);
    return components;
}

// With a0.x at 3, "-c[a0.x+12].xyz" is stripped to "c12", reads c15 and negates it. Matrix
// instructions pass their row in rows_on.
Float4 Read(Registers& registers, std::string operand, int rows_on = 0) {
    // The "1-" must go first, or its minus would be taken for a negation.
    const bool complement = Strip(operand, "1-"), negate = Strip(operand, "-"), expand = Strip(operand, "_bx2");
    const bool doubled = Strip(operand, "_x2"), biased = Strip(operand, "_bias");
    // Must come before the swizzle is taken, since the point in "a0.x" would otherwise pass for
    // the start of one.
    for (const int component : {0, 1})
        if (Strip(operand, component ? "a0.y+" : "a0.x+")) rows_on += std::floor(registers["a0"][component]);
    Strip(operand, "[");
    Strip(operand, "]");
    const std::vector<int> swizzle = TakeComponents(operand);
    const Float4 whole = registers[operand[0] + std::to_string(std::stoi(operand.substr(1)) + rows_on)];
    Float4 value;
    for (size_t i = 0; i < 4; ++i) {
        // A short swizzle repeats its last letter: ".a" reads wwww and ".xy" reads xyyy.
        const float x = whole[swizzle[std::min(i, swizzle.size() - 1)]];
        const float modified = expand ? 2 * x - 1 : doubled ? 2 * x : biased ? x - 0.5f : x;
        // The modifier on the register comes first, then the complement, then the sign.
        value[i] = (complement ? 1 - modified : modified) * (negate ? -1 : 1);
    }
    return value;
}

float Dot(const Float4& a, const Float4& b, int count) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + (count == 4 ? a[3] * b[3] : 0);
}

// Gives component i of the result. Instructions on a single number read a[3], where Read has
// repeated the letter of a one-letter swizzle.
float Compute(const std::string& name, int i, const Float4& a, const Float4& b, const Float4& c) {
    if (name == "mov") return a[i];
    // Rounds to the nearest, 2.7 to 3, whereas an address written by a plain mov is floored to 2
    // when Read uses it.
    if (name == "mova") return std::floor(a[i] + 0.5f);
    if (name == "add") return a[i] + b[i];
    if (name == "sub") return a[i] - b[i];
    if (name == "mul") return a[i] * b[i];
    if (name == "mad") return a[i] * b[i] + c[i];
    if (name == "lrp") return a[i] * b[i] + (1 - a[i]) * c[i];
    if (name == "dp3" || name == "dp4") return Dot(a, b, name[2] - '0');
    if (name == "min") return std::min(a[i], b[i]);
    if (name == "max") return std::max(a[i], b[i]);
    if (name == "slt") return a[i] < b[i];
    if (name == "sge") return a[i] >= b[i];
    if (name == "frc") return a[i] - std::floor(a[i]);
    if (name == "rcp") return 1 / a[3];
    if (name == "rsq") return 1 / std::sqrt(std::abs(a[3]));
    if (name == "expp") return Float4{std::exp2(std::floor(a[3])), a[3] - std::floor(a[3]), std::exp2(a[3]), 1}[i];
    if (name == "exp") return std::exp2(a[3]);
    if (name == "log") return std::log2(std::abs(a[3]));
    // For 10 this gives 3, 10 / 8 = 1.25, about 3.32, and 1.
    if (name == "logp") {
        const float whole = std::floor(std::log2(std::abs(a[3])));
        return Float4{whole, std::abs(a[3]) / std::exp2(whole), std::log2(std::abs(a[3])), 1}[i];
    }
    // The power counts only if both a[0] and a[1] are above zero; otherwise pow(0, 0) would light
    // a surface with 1.
    if (name == "lit") return Float4{1, std::max(a[0], 0.0f), a[0] > 0 && a[1] > 0 ? std::pow(a[1], a[3]) : 0, 1}[i];
    if (name == "dst") return Float4{1, a[1] * b[1], a[2], b[3]}[i];
    if (name == "pow") return std::pow(std::abs(a[3]), b[3]);
    if (name == "abs") return std::abs(a[i]);
    if (name == "sgn") return (a[i] > 0) - (a[i] < 0);
    if (name == "nrm") return a[i] / std::sqrt(Dot(a, a, 3));
    if (name == "crs") return i == 3 ? 0 : a[(i + 1) % 3] * b[(i + 2) % 3] - a[(i + 2) % 3] * b[(i + 1) % 3];
    if (name == "sincos") return Float4{std::cos(a[3]), std::sin(a[3])}[i];
    if (name == "dp2add") return a[0] * b[0] + a[1] * b[1] + c[3];
    // The limits differ: exactly 0.5 picks c here, while exactly 0 picks b in cmp.
    if (name == "cnd") return a[i] > 0.5f ? b[i] : c[i];
    if (name == "cmp") return a[i] >= 0 ? b[i] : c[i];
    throw std::runtime_error("the interpreter does not know " + name);
}

// The third letter tells m4x4 from mova, which is as long.
bool IsMatrix(const std::string& name) { return name.size() == 4 && name[0] == 'm' && name[2] == 'x'; }

Float4 Arithmetic(const Statement& statement, Registers& registers) {
    const std::string name = statement.Name();
    Float4 sources[3] = {}, result = {};
    for (size_t n = 1; n < statement.operands.size(); ++n) sources[n - 1] = Read(registers, statement.operands[n]);
    const float scale = statement.Has("_x2") ? 2 : statement.Has("_x4") ? 4 : statement.Has("_d2") ? 0.5f : 1;
    for (int i = 0; i < 4; ++i) {
        // Row i lies i registers after the named one: m4x3 with c4 takes c4 to c6 for x, y and z.
        // The fourth result is worked out too, but Run drops it.
        result[i] = IsMatrix(name) ? Dot(sources[0], Read(registers, statement.operands[2], i), name[1] - '0')
                                   : scale * Compute(name, i, sources[0], sources[1], sources[2]);
        // Comes after the scale: 0.7 with _x2_sat is 1.4, then 1.
        if (statement.Has("_sat")) result[i] = std::clamp(result[i], 0.0f, 1.0f);
    }
    return result;
}

Float4 Sampled(const Statement& statement, ShaderMachine& machine) {
    const int stage = statement.operands[0][1] - '0';
    // The comparison serves as an index: texld takes the coordinates of its second operand, other
    // texture instructions those of their destination. So "texld r1, t0" samples stage 1 at
    // coord0.
    const Float4 at = machine.registers[std::string("coord") + statement.operands[statement.word == "texld"][1]];
    if (!statement.Has("m3x2")) return machine.sample(stage, at[0], at[1]);
    const float row = Dot(at, Read(machine.registers, statement.operands[1]), 3);
    // The pad keeps its row in x of its own register, and the texm3x2tex of the next stage fetches
    // it from there as u. The pad must therefore have run just one stage below.
    return statement.Has("pad") ? Float4{row}
                                : machine.sample(stage, machine.registers["t" + std::to_string(stage - 1)][0], row);
}

}  // namespace

void ShaderMachine::Run(std::string_view text) {
    std::istringstream lines{std::string(text)};
    Registers before;  // what the second of a pair reads
    for (std::string line; std::getline(lines, line);) {
        Statement statement = Parse(line);
        if (statement.operands.empty()) continue;
        // Not renewed for the second of a pair, which must not see what the first has just
        // written.
        if (!statement.Has("+")) before = registers;

        Float4 value;
        if (statement.Has("dcl_")) {
            // The key is the whole word, such as "dcl_position", under which the caller has stored
            // the input.
            value = registers[statement.word];
        } else if (statement.word == "def") {
            for (int i = 0; i < 4; ++i) value[i] = std::stof(statement.operands[1 + i]);
        } else {
            value = statement.Has("tex") ? Sampled(statement, *this) : Arithmetic(statement, before);
        }
        std::string dest = statement.operands[0];
        const int rows = IsMatrix(statement.word) ? statement.word[3] - '0' : 4;
        // TakeComponents also cuts the mask off dest, which must happen before dest serves as a
        // key. Components outside the mask keep their old value.
        for (const int i : TakeComponents(dest))
            if (i < rows) registers[dest][i] = value[i];
    }
}

}  // namespace test

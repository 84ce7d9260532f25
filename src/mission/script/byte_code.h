// mission/script/byte_code.h
//
// What the compiler writes and the interpreter runs. A script is a row of 32-bit words up to a terminator. An
// instruction has an operand (bits 0 to 23), an opcode (24 to 29) and two flags; some are followed by further words.
// A target is the index of the word to go on with.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

enum class WacOp : uint8_t {
    kCommand = 0,  // the command's row; then a WacRef for each argument
    kIf = 1,       // the IF's index
    kThen = 2,     // the target when its actions do not run, like kEnter and kLeave
    kJump = 3,
    kDoSeq = 4,       // the target past the first branch; then the slot << 16 and the number of branches
    kDoRnd = 5,       // likewise
    kNext = 6,        // the target past this branch; then the slot
    kPop = 7,         // an operator for the value on the stack and the accumulator, with kWacPopNot
    kStore = 8,       // then a WacRef
    kLoopStep = 9,    // the target past the loop
    kLoopStart = 10,  // the group
    kEnter = 11,
    kLeave = 12,

    // A command whose result is combined with the accumulator.
    kAnd = 15,
    kOr,
    kAdd,
    kSubtract,
    kMultiply,
    kDivide,
    kRemainder,
    kPower,
    kEqual,
    kUnequal,
    kLess,
    kGreater,
    kAtMost,
    kAtLeast,
};

inline constexpr uint32_t kWacOperandMask = 0xFFFFFF;
inline constexpr uint32_t kWacPush = 1u << 30;  // the accumulator goes on the stack first
inline constexpr uint32_t kWacNot = 1u << 31;   // the command's result is negated
inline constexpr uint32_t kWacPopNot = 0x80;
inline constexpr uint32_t kWacTerminator = 0x7A7A7A7A;

inline constexpr size_t kWacStackDepth = 16;

// Compiling ends once more words than the limit are written. The rest is for what closes the open statements.
inline constexpr size_t kWacCodeLimit = 4084;
inline constexpr size_t kWacCodeWords = 4096 + 128;

constexpr uint32_t wac_Word(WacOp op, size_t operand = 0) {
    return static_cast<uint32_t>(op) << 24 | (operand & kWacOperandMask);
}

struct WacOutput {
    std::span<uint32_t> words;  // kWacCodeWords of them
    size_t size = 0;
};

// Appends the code of a source. A mistake is reported (wac_Report) and compiling goes on; false when it has ended
// early, because the output is full.
bool wac_Compile(std::string_view file, WacOutput& out, std::string_view source);

// The same for a file of the file layer. False when that is missing or empty.
bool wac_CompileFile(std::string_view file, WacOutput& out);

// One pass from that word to the next terminator. Nothing on a machine that is not the host.
void wac_Run(std::span<const uint32_t> code, size_t first_word);

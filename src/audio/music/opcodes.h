// audio/music/opcodes.h
//
// The instructions of music scripts, for the machine and for whoever writes them. Operands follow the opcode: a byte,
// unless it says otherwise. Numbers that are not listed, up to kCallNative, do nothing.
#pragma once

#include <cstdint>

// clang-format off
enum class MusicOp : uint8_t {
    kPushByte = 1, kPushNumber /* 32 bits */, kPushVariable, kPushLocal,
    kVariableAddress, kLocalAddress,  // and a byte that is not used
    kConstantAddress, kPopVariable, kPopLocal,
    kCopyToVariables, kCopyToLocals,  // offset, size
    kContextAddress,
    kEmptyStack = 15,
    kAdd, kSubtract, kMultiply, kDivide, kRemainder, kAnd, kOr, kBitAnd, kBitOr, kBitXor,
    kNegate, kBitNot, kShiftLeft, kShiftRight, kNot,
    kEqual = 32, kNotEqual, kAtLeast, kAtMost, kGreater, kLess,
    kRaiseVariable = 40, kLowerVariable, kRaiseLocal, kLowerLocal,
    kJump = 48, kJumpIfZero, kJumpUnlessZero,  // 32 bits, from the code's start
    kCallSystem,
    kCall,    // 32 bits, from the script's start
    kSelect,  // count, unused, size of an entry, length of the whole; then the entries, one instruction each
    kTakeParameters = 56, kReturn, kStop, kGoToLabel,
    kPlayFar = 61 /* 16 bits */, kPlay, kRestart, kCallNative,
};
// clang-format on

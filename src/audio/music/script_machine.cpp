// audio/music/script_machine.cpp
#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "audio/music/opcodes.h"
#include "audio/music/script.h"

namespace {

using enum MusicOp;

constexpr int kYieldAfter = 32, kLongestRun = 100000;
constexpr size_t kDeepestStack = 256;

// An address on the stack is an offset with a mark for what it counts from.
constexpr uint32_t kOffsetMask = 0x0FFFFFFF;
constexpr uint32_t kInData = 0x10000000, kInScript = 0x20000000, kContext = 0x30000000;

uint32_t g_random = 0xBABEFACE;

int32_t Truth(bool value) { return value ? -1 : 0; }

// One run. After a fault every step is harmless, and the run ends.
struct Machine {
    RunningScript& running;
    const MusicScript& script;
    ByteReader code;
    std::vector<int32_t> values;
    std::vector<uint32_t> returns;
    bool stopped = false, faulted = false;

    bool Require(bool holds) {
        faulted |= !holds;
        return holds;
    }

    void Push(int32_t value) {
        if (Require(values.size() < kDeepestStack)) values.push_back(value);
    }

    int32_t Peek(size_t depth) { return Require(depth < values.size()) ? values[values.size() - 1 - depth] : 0; }

    int32_t Pop() {
        const int32_t top = Peek(0);
        if (!values.empty()) values.pop_back();
        return top;
    }

    // Empty when it lies outside.
    std::span<uint8_t> Data(size_t offset, size_t size) {
        if (!Require(offset + size <= script.variable_bytes + script.local_bytes)) return {};
        return {reinterpret_cast<uint8_t*>(running.data.data()) + offset, size};
    }

    int32_t Load(size_t offset) { return ByteReader(Data(offset, 4)).I32(); }

    int32_t Store(size_t offset, int32_t value) {
        if (const std::span<uint8_t> place = Data(offset, 4); !place.empty()) std::memcpy(place.data(), &value, 4);
        return value;
    }

    size_t Variable() { return code.U8(); }
    size_t Local() { return script.variable_bytes + code.U8(); }

    size_t DataAt(uint32_t address) { return Require((address & ~kOffsetMask) == kInData) ? address & kOffsetMask : 0; }

    void PushAddress(size_t offset) {
        code.Skip(1);
        Push(kInData | offset);
    }

    void Copy(size_t to) {
        const std::span<uint8_t> target = Data(to, code.U8() & ~3u);
        const uint32_t address = Pop();
        ByteReader constants(running.Bytes());
        constants.Seek(address & kOffsetMask);
        const ByteSpan source = (address & ~kOffsetMask) == kInScript ? constants.Take(target.size())
                                                                      : Data(DataAt(address), target.size());
        if (Require(source.size() == target.size()) && !target.empty())
            std::memmove(target.data(), source.data(), target.size());
    }

    void Count(size_t offset, int change) {
        for (uint8_t& byte : Data(offset, 1)) byte += change;
    }

    void JumpIf(bool taken) {
        const uint32_t place = script.code + code.U32();
        if (taken) code.Seek(place);
    }

    void Call(uint32_t place) {
        if (Require(returns.size() < kDeepestStack)) returns.push_back(code.Offset());
        code.Seek(place);
    }

    void Return() {
        stopped = returns.empty() || returns.back() == 0;
        if (stopped) return;
        code.Seek(returns.back());
        returns.pop_back();
    }

    void TakeParameters() {
        for (size_t i = code.U8(); i-- > 0;) Store(script.variable_bytes + script.parameters + 4 * i, Pop());
    }

    void GoToLabel(uint32_t label) {
        if (!Require(label < script.labels.size() && script.labels[label] != 0)) return;
        running.label = label;
        code.Seek(script.labels[label]);
        stopped = true;
    }

    void Play(uint32_t entry) {
        if (code.Ok()) music_StartEntry(entry);
        stopped = true;
    }

    void Select();
    void CallNative();
    void Step();
};

// Natives. Their arguments stay on the stack.

int32_t RandomBetween(Machine& m) {
    const int32_t low = m.Peek(1);
    const uint32_t choices = m.Peek(0) - low + 1;
    g_random = std::rotl(std::rotl(g_random, 11) + g_random, 2);
    return choices == 0 ? low : low + (g_random & 0xFFFF) % choices;
}

int32_t VolumeArgument(Machine& m) { return std::clamp(m.Peek(0), 0, 255) << 16; }

int32_t FlagsArgument(Machine& m) { return m.Load(m.DataAt(m.Peek(0))); }

int32_t StoreFlags(Machine& m, int32_t flags) { return m.faulted ? 0 : m.Store(m.DataAt(m.Peek(0)), flags); }

struct Native {
    std::string_view name;
    int32_t (*call)(Machine&);
};

// clang-format off
constexpr Native kNatives[] = {
    {"GEcho",    [](Machine&) { return 0; }},
    {"GGRnd",    RandomBetween},
    {"GSV",      [](Machine& m) { return music_PieceVolume.current = music_PieceVolume.target = VolumeArgument(m); }},
    {"GSDV",     [](Machine& m) { return music_PieceVolume.target = VolumeArgument(m); }},
    {"GFB",      [](Machine&) { return music_EndEntry(), 0; }},
    {"FSet",     [](Machine& m) { return StoreFlags(m, FlagsArgument(m) | m.Peek(1)); }},
    {"FClear",   [](Machine& m) { return StoreFlags(m, FlagsArgument(m) & ~m.Peek(1)); }},
    {"FIsSet",   [](Machine& m) { return Truth((~FlagsArgument(m) & m.Peek(1)) == 0); }},
    {"FIsClear", [](Machine& m) { return Truth((FlagsArgument(m) & m.Peek(1)) == 0); }},
};

struct Operator {
    MusicOp op;
    int32_t (*apply)(int32_t, int32_t);
};

constexpr Operator kOperators[] = {
    {kAdd,        [](int32_t a, int32_t b) { return a + b; }},
    {kSubtract,   [](int32_t a, int32_t b) { return a - b; }},
    {kMultiply,   [](int32_t a, int32_t b) { return a * b; }},
    {kDivide,     [](int32_t a, int32_t b) { return b == 0 || (b == -1 && a == INT32_MIN) ? 0 : a / b; }},
    {kRemainder,  [](int32_t a, int32_t b) { return b == 0 || b == -1 ? 0 : a % b; }},
    {kAnd,        [](int32_t a, int32_t b) { return Truth(a && b); }},
    {kOr,         [](int32_t a, int32_t b) { return Truth(a || b); }},
    {kBitAnd,     [](int32_t a, int32_t b) { return a & b; }},
    {kBitOr,      [](int32_t a, int32_t b) { return a | b; }},
    {kBitXor,     [](int32_t a, int32_t b) { return a ^ b; }},
    {kShiftLeft,  [](int32_t a, int32_t b) { return a << (b & 31); }},
    {kShiftRight, [](int32_t a, int32_t b) { return a >> (b & 31); }},
    {kEqual,      [](int32_t a, int32_t b) { return Truth(a == b); }},
    {kNotEqual,   [](int32_t a, int32_t b) { return Truth(a != b); }},
    {kAtLeast,    [](int32_t a, int32_t b) { return Truth(a >= b); }},
    {kAtMost,     [](int32_t a, int32_t b) { return Truth(a <= b); }},
    {kGreater,    [](int32_t a, int32_t b) { return Truth(a > b); }},
    {kLess,       [](int32_t a, int32_t b) { return Truth(a < b); }},
};
// clang-format on

void Machine::CallNative() {
    const size_t slot = code.U8();
    const std::vector<std::string>& names = running.source->natives;
    const auto native =
        std::ranges::find(kNatives, slot < names.size() ? std::string_view(names[slot]) : "", &Native::name);
    Push(native != std::end(kNatives) ? native->call(*this) : 0);
}

// Each level of nesting takes a value off the stack, so it ends.
void Machine::Select() {
    const size_t start = code.Offset() - 1, count = code.U8();
    code.Skip(1);
    const size_t size = code.U8(), after = start + code.U8();
    const uint32_t choice = Pop();
    if (choice < count && !faulted) {
        const size_t entry = code.Offset() + choice * size;
        code.Seek(entry);
        if (ByteReader(code).U8() != 0) {
            Step();
            if (code.Offset() != entry + size) return;
        }
    }
    code.Seek(after);
}

void Machine::Step() {
    const auto op = static_cast<MusicOp>(code.U8());
    if (const auto binary = std::ranges::find(kOperators, op, &Operator::op); binary != std::end(kOperators)) {
        const int32_t top = Pop();
        return Push(binary->apply(Pop(), top));
    }
    // clang-format off
    switch (op) {
        case kPushByte:        return Push(code.U8());
        case kPushNumber:      return Push(code.I32());
        case kPushVariable:    return Push(Load(Variable()));
        case kPushLocal:       return Push(Load(Local()));
        case kVariableAddress: return PushAddress(Variable());
        case kLocalAddress:    return PushAddress(Local());
        case kConstantAddress: {
            const size_t number = code.U8();
            return Push(Require(number < script.constants.size()) ? kInScript | script.constants[number] : 0);
        }
        case kPopVariable:     return void(Store(Variable(), Pop()));
        case kPopLocal:        return void(Store(Local(), Pop()));
        case kCopyToVariables: return Copy(Variable());
        case kCopyToLocals:    return Copy(Local());
        case kContextAddress:  return Push(kContext);
        case kEmptyStack:      return values.clear();
        case kNegate:          return Push(0 - Pop());
        case kBitNot:          return Push(~Pop());
        case kNot:             return Push(Truth(Pop() == 0));
        case kRaiseVariable:   return Count(Variable(), 1);
        case kLowerVariable:   return Count(Variable(), -1);
        case kRaiseLocal:      return Count(Local(), 1);
        case kLowerLocal:      return Count(Local(), -1);
        case kJump:            return JumpIf(true);
        case kJumpIfZero:      return JumpIf(Pop() == 0);
        case kJumpUnlessZero:  return JumpIf(Pop() != 0);
        case kCallSystem:      return code.Skip(1), Push(0);
        case kCall:            return Call(code.U32());
        case kSelect:          return Select();
        case kTakeParameters:  return TakeParameters();
        case kReturn:          return Return();
        case kStop:            return void(stopped = true);
        case kGoToLabel:       return GoToLabel(code.U8());
        case kPlayFar:         return Play(code.U16());
        case kPlay:            return Play(code.U8());
        case kRestart:         return GoToLabel(script.start_label);
        case kCallNative:      return CallNative();
        default:               Require(op < kCallNative);
    }
    // clang-format on
}

}  // namespace

void music_RunScript(RunningScript& running, uint8_t event) {
    Machine machine = {running, *running.script, ByteReader(running.Bytes())};
    machine.code.Seek(running.position);
    if (event != 0 && machine.script.handler != 0) {
        machine.values = {event, 0};
        machine.Call(machine.script.handler);
    }
    for (int count = 1; count <= kLongestRun && !machine.stopped; ++count) {
        machine.Step();
        if (machine.faulted || !machine.code.Ok() || (count >= kYieldAfter && machine.values.empty())) break;
    }
    running.position = static_cast<uint32_t>(machine.code.Offset());
}

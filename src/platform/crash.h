// platform/crash.h
//
// Faults of the program itself: a bad address, a division by zero, an abort. One handler hears of a fault, on the
// thread that made it and on a stack of its own; when it returns, the fault ends the process.
//
// The handler may find any lock held and the allocator broken. Everything here is fit for use inside it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

// The numbers that crash dumps have always shown. Any other signal comes as kOtherSignal plus its number.
enum class PlFaultCode : uint32_t {
    kOtherSignal = 0x40000000,
    kMisalignment = 0x80000002,
    kBreakpoint = 0x80000003,
    kSingleStep = 0x80000004,
    kAccessViolation = 0xC0000005,
    kInPageError = 0xC0000006,
    kIllegalInstruction = 0xC000001D,
    kNoncontinuable = 0xC0000025,
    kInvalidDisposition = 0xC0000026,
    kArrayBounds = 0xC000008C,
    kFloatDenormal = 0xC000008D,
    kFloatDivideByZero = 0xC000008E,
    kFloatInexact = 0xC000008F,
    kFloatInvalid = 0xC0000090,
    kFloatOverflow = 0xC0000091,
    kFloatStackCheck = 0xC0000092,
    kFloatUnderflow = 0xC0000093,
    kIntegerDivideByZero = 0xC0000094,
    kIntegerOverflow = 0xC0000095,
    kPrivilegedInstruction = 0xC0000096,
    kStackOverflow = 0xC00000FD,
};

// The registers that every dump has shown. What a processor lacks stays 0.
struct PlRegisters {
    uint64_t ax = 0, bx = 0, cx = 0, dx = 0, si = 0, di = 0, bp = 0, sp = 0, ip = 0, flags = 0;
    uint16_t cs = 0, ss = 0;
};

struct PlNamedRegister {
    const char* name = nullptr;
    uint64_t value = 0;
};

struct PlFault {
    PlFaultCode code = PlFaultCode::kOtherSignal;
    uintptr_t address = 0;  // of an access violation: what was read or written
    bool writing = false;
    PlRegisters registers;
    std::array<PlNamedRegister, 33> all_registers;  // by the processor's own names, as many as it has

    // Where the function that faulted returns to, on processors that may keep that off the stack.
    uint64_t return_address = 0;

    // The part of the thread's stack that is in use. After an overflow it begins above the stack pointer.
    uintptr_t stack_bottom = 0;
    uintptr_t stack_top = 0;
};

// Null leaves faults to the system. A handler that takes longer than ten seconds is taken to hang, and the
// process ends. A second fault inside it ends the process too.
void pl_SetFaultHandler(void (*handler)(const PlFault&));

// While it lives, the handler has a stack to run on even when this thread has used up its own, and knows where
// this thread's stack begins. Make it the first local of a thread.
class PlFaultStack {
public:
    PlFaultStack();
    ~PlFaultStack();
    PlFaultStack(const PlFaultStack&) = delete;
    PlFaultStack& operator=(const PlFaultStack&) = delete;

private:
    std::span<std::byte> memory_;
};

// Copies memory that may not be there. False when some of it is not. A handler must be set.
bool pl_SafeRead(uintptr_t address, std::span<std::byte> out);

// Runs `work`, and abandons it when it faults. False then; no destructor of it has run. A handler must be set.
bool pl_Guarded(void (*work)(void* context), void* context);

template <typename Work>
bool pl_Guarded(Work work) {
    return pl_Guarded([](void* context) { (*static_cast<Work*>(context))(); }, &work);
}

// Zeroed pages straight from the system, kept until the process ends. Empty when there are none.
std::span<std::byte> pl_FaultMemory(size_t size);

// A private, writable copy of a whole file, kept until the process ends. Empty when it cannot be read.
std::span<char> pl_FaultReadFile(const char* path);

// A file that is written without the allocator. The path is taken as it stands.
class PlFaultFile {
public:
    explicit PlFaultFile(const char* path);
    ~PlFaultFile();
    PlFaultFile(const PlFaultFile&) = delete;
    PlFaultFile& operator=(const PlFaultFile&) = delete;

    // False when the file is not open, or does not take all the bytes.
    bool Write(std::string_view bytes);

private:
    int descriptor_;
};

// platform/crash.cpp
#include "platform/crash.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <ucontext.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csetjmp>
#include <csignal>

#include "platform/time.h"

namespace {

constexpr int kFaultSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGABRT};
constexpr size_t kHandlerStackSize = 1 << 20;  // the graphics driver is taken down on it
constexpr unsigned kHandlerSeconds = 10;
constexpr uintptr_t kPageSize = 4096;
constexpr uintptr_t kLargestFrame = 1 << 20;     // how far past its stack's end one call may reach
constexpr uintptr_t kForeignStackShown = 16384;  // of a library's thread, whose beginning is unknown

constexpr int kAnyCause = 0;

// The first row that fits holds.
constexpr struct {
    int signal;
    int cause;
    PlFaultCode code;
} kFaultCodes[] = {
    {SIGSEGV, kAnyCause, PlFaultCode::kAccessViolation},   {SIGBUS, BUS_ADRALN, PlFaultCode::kMisalignment},
    {SIGBUS, kAnyCause, PlFaultCode::kInPageError},        {SIGFPE, FPE_INTDIV, PlFaultCode::kIntegerDivideByZero},
    {SIGFPE, FPE_INTOVF, PlFaultCode::kIntegerOverflow},   {SIGFPE, FPE_FLTDIV, PlFaultCode::kFloatDivideByZero},
    {SIGFPE, FPE_FLTOVF, PlFaultCode::kFloatOverflow},     {SIGFPE, FPE_FLTUND, PlFaultCode::kFloatUnderflow},
    {SIGFPE, FPE_FLTRES, PlFaultCode::kFloatInexact},      {SIGFPE, FPE_FLTINV, PlFaultCode::kFloatInvalid},
    {SIGFPE, FPE_FLTSUB, PlFaultCode::kArrayBounds},       {SIGILL, ILL_PRVOPC, PlFaultCode::kPrivilegedInstruction},
    {SIGILL, kAnyCause, PlFaultCode::kIllegalInstruction}, {SIGTRAP, TRAP_TRACE, PlFaultCode::kSingleStep},
    {SIGTRAP, kAnyCause, PlFaultCode::kBreakpoint},
};

std::atomic<void (*)(const PlFault&)> g_handler = nullptr;
std::atomic<pid_t> g_faulted_thread = 0;
std::atomic<int> g_first_signal = 0;

thread_local uintptr_t t_stack_top = 0;
thread_local stack_t t_earlier_signal_stack;
thread_local sigjmp_buf* t_guard = nullptr;

PlFaultCode CodeOf(const siginfo_t& info) {
    for (const auto& row : kFaultCodes) {
        if (row.signal == info.si_signo && (row.cause == kAnyCause || row.cause == info.si_code)) return row.code;
    }
    return static_cast<PlFaultCode>(static_cast<uint32_t>(PlFaultCode::kOtherSignal) + info.si_signo);
}

#if defined(__x86_64__)

constexpr struct {
    const char* name;
    int index;
} kRegisters[] = {
    {"RAX", REG_RAX}, {"RBX", REG_RBX}, {"RCX", REG_RCX}, {"RDX", REG_RDX}, {"RSI", REG_RSI}, {"RDI", REG_RDI},
    {"RBP", REG_RBP}, {"RSP", REG_RSP}, {"R8", REG_R8},   {"R9", REG_R9},   {"R10", REG_R10}, {"R11", REG_R11},
    {"R12", REG_R12}, {"R13", REG_R13}, {"R14", REG_R14}, {"R15", REG_R15}, {"RIP", REG_RIP},
};

void ReadRegisters(const mcontext_t& machine, PlFault& fault) {
    constexpr uint64_t kPageFaultWriteBit = 2;
    const auto at = [&](int index) { return static_cast<uint64_t>(machine.gregs[index]); };
    fault.registers = {
        at(REG_RAX), at(REG_RBX), at(REG_RCX), at(REG_RDX), at(REG_RSI),
        at(REG_RDI), at(REG_RBP), at(REG_RSP), at(REG_RIP), at(REG_EFL),
    };
    fault.registers.cs = static_cast<uint16_t>(at(REG_CSGSFS));
    fault.registers.ss = static_cast<uint16_t>(at(REG_CSGSFS) >> 48);
    std::ranges::transform(kRegisters, fault.all_registers.begin(), [&](const auto& row) {
        return PlNamedRegister{row.name, at(row.index)};
    });
    fault.writing = (at(REG_ERR) & kPageFaultWriteBit) != 0;
}

#elif defined(__aarch64__)

constexpr const char* kRegisters[] = {
    "X0",  "X1",  "X2",  "X3",  "X4",  "X5",  "X6",  "X7",  "X8",  "X9",  "X10", "X11", "X12", "X13", "X14", "X15",
    "X16", "X17", "X18", "X19", "X20", "X21", "X22", "X23", "X24", "X25", "X26", "X27", "X28", "X29", "X30",
};
constexpr int kFrameRegister = 29, kLinkRegister = 30;

// Whether an instruction that faults at a bad address was to write there; not every emulator tells. Those that load
// have bit 22 set, but for two kinds: from beside the code, and with the sign extended.
bool Writes(uint32_t instruction) {
    return (instruction & 0x00400000) == 0 && (instruction & 0x3B000000) != 0x18000000 &&
           (instruction & 0x3E800000) != 0x38800000;
}

void ReadRegisters(const mcontext_t& machine, PlFault& fault) {
    fault.registers = {.bp = machine.regs[kFrameRegister], .sp = machine.sp, .ip = machine.pc, .flags = machine.pstate};
    for (size_t i = 0; i < std::size(kRegisters); ++i) fault.all_registers[i] = {kRegisters[i], machine.regs[i]};
    fault.all_registers[std::size(kRegisters)] = {"SP", machine.sp};
    fault.all_registers[std::size(kRegisters) + 1] = {"PC", machine.pc};
    fault.return_address = machine.regs[kLinkRegister];

    uint32_t instruction = 0;
    fault.writing = fault.address != machine.pc &&
                    pl_SafeRead(machine.pc, std::as_writable_bytes(std::span(&instruction, 1))) && Writes(instruction);
}

#else

void ReadRegisters(const mcontext_t&, PlFault&) {}

#endif

bool IsReadable(uintptr_t address) {
    std::byte byte[1];
    return pl_SafeRead(address, byte);
}

// A call that finds the stack used up faults in its own frame, or just below it.
bool IsStackOverflow(const PlFault& fault) {
    const uintptr_t sp = fault.registers.sp;
    return fault.code == PlFaultCode::kAccessViolation && fault.address + kPageSize >= sp &&
           fault.address < sp + kLargestFrame && fault.address < fault.stack_top;
}

PlFault Describe(const siginfo_t& info, const ucontext_t& context) {
    PlFault fault;
    fault.code = CodeOf(info);
    const bool sent_by_a_process = info.si_code <= 0;
    if (!sent_by_a_process) fault.address = reinterpret_cast<uintptr_t>(info.si_addr);
    ReadRegisters(context.uc_mcontext, fault);
    if (sent_by_a_process) fault.writing = false;

    fault.stack_bottom = fault.registers.sp;
    fault.stack_top = t_stack_top != 0 ? t_stack_top : fault.stack_bottom + kForeignStackShown;
    if (IsStackOverflow(fault)) {
        fault.code = PlFaultCode::kStackOverflow;
        while (fault.stack_bottom < fault.stack_top && !IsReadable(fault.stack_bottom)) {
            fault.stack_bottom = (fault.stack_bottom / kPageSize + 1) * kPageSize;
        }
    }
    return fault;
}

[[noreturn]] void DieOfFirstSignal(int) {
    signal(g_first_signal, SIG_DFL);
    raise(g_first_signal);
    _exit(128 + g_first_signal);
}

void OnFaultSignal(int number, siginfo_t* info, void* context) {
    if (t_guard != nullptr) siglongjmp(*t_guard, 1);

    pid_t earlier = 0;
    if (!g_faulted_thread.compare_exchange_strong(earlier, gettid())) {
        if (earlier == gettid()) DieOfFirstSignal(0);
        for (;;) pl_Sleep(1000);  // the first thread's handler is still writing, and will end the process
    }
    g_first_signal = number;
    signal(SIGALRM, DieOfFirstSignal);
    alarm(kHandlerSeconds);
    if (const auto handler = g_handler.load()) handler(Describe(*info, *static_cast<const ucontext_t*>(context)));
    DieOfFirstSignal(0);
}

}  // namespace

void pl_SetFaultHandler(void (*handler)(const PlFault&)) {
    g_handler = handler;
    struct sigaction action = {};
    action.sa_handler = SIG_DFL;
    if (handler != nullptr) {
        action.sa_sigaction = OnFaultSignal;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;  // guarded work may fault again
    }
    for (const int number : kFaultSignals) sigaction(number, &action, nullptr);
}

PlFaultStack::PlFaultStack() : memory_(pl_FaultMemory(kHandlerStackSize)) {
    t_stack_top = reinterpret_cast<uintptr_t>(__builtin_dwarf_cfa());  // just above this call's own frame
    const stack_t stack = {.ss_sp = memory_.data(), .ss_flags = 0, .ss_size = memory_.size()};
    sigaltstack(memory_.empty() ? nullptr : &stack, &t_earlier_signal_stack);
}

PlFaultStack::~PlFaultStack() {
    t_stack_top = 0;
    sigaltstack(&t_earlier_signal_stack, nullptr);
    if (!memory_.empty()) munmap(memory_.data(), memory_.size());
}

// Reading under a guard needs no system call that a sandbox may forbid. The sanitizers would take the
// stack's padding for an overrun.
bool pl_SafeRead(uintptr_t address, std::span<std::byte> out) {
    return pl_Guarded([&]() __attribute__((no_sanitize("address", "undefined"))) {
        const auto* from = reinterpret_cast<const volatile std::byte*>(address);
        for (std::byte& byte : out) byte = *from++;
    });
}

bool pl_Guarded(void (*work)(void* context), void* context) {
    sigjmp_buf* const outer = t_guard;
    sigjmp_buf guard;
    if (sigsetjmp(guard, 0) != 0) {
        t_guard = outer;
        return false;
    }
    t_guard = &guard;
    work(context);
    t_guard = outer;
    return true;
}

std::span<std::byte> pl_FaultMemory(size_t size) {
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return {};
    return {static_cast<std::byte*>(memory), size};
}

std::span<char> pl_FaultReadFile(const char* path) {
    const int descriptor = open(path, O_RDONLY | O_CLOEXEC);
    if (descriptor < 0) return {};
    struct stat status = {};
    const size_t size = fstat(descriptor, &status) == 0 ? static_cast<size_t>(status.st_size) : 0;
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE, descriptor, 0);
    close(descriptor);
    if (memory == MAP_FAILED) return {};
    return {static_cast<char*>(memory), size};
}

PlFaultFile::PlFaultFile(const char* path) : descriptor_(open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666)) {}

PlFaultFile::~PlFaultFile() {
    if (descriptor_ >= 0) close(descriptor_);
}

bool PlFaultFile::Write(std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = write(descriptor_, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        bytes.remove_prefix(static_cast<size_t>(written));
    }
    return descriptor_ >= 0;
}

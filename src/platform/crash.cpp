// platform/crash.cpp
#include "platform/crash.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <ucontext.h>
#include <unistd.h>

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

void ReadRegisters([[maybe_unused]] const ucontext_t& context, [[maybe_unused]] PlFault& fault) {
#if defined(__x86_64__)
    constexpr uint64_t kPageFaultWriteBit = 2;
    const auto at = [&](int index) { return static_cast<uint64_t>(context.uc_mcontext.gregs[index]); };
    fault.registers = {
        at(REG_RAX), at(REG_RBX), at(REG_RCX), at(REG_RDX), at(REG_RSI),
        at(REG_RDI), at(REG_RBP), at(REG_RSP), at(REG_RIP), at(REG_EFL),
    };
    for (int i = 0; i < 8; ++i) fault.registers.r8_to_r15[i] = at(REG_R8 + i);
    fault.registers.cs = static_cast<uint16_t>(at(REG_CSGSFS));
    fault.registers.ss = static_cast<uint16_t>(at(REG_CSGSFS) >> 48);
    fault.writing = (at(REG_ERR) & kPageFaultWriteBit) != 0;
#elif defined(__aarch64__)
    fault.registers.sp = context.uc_mcontext.sp;
    fault.registers.ip = context.uc_mcontext.pc;
#endif
}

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
    ReadRegisters(context, fault);
    const bool sent_by_a_process = info.si_code <= 0;
    if (sent_by_a_process)
        fault.writing = false;
    else
        fault.address = reinterpret_cast<uintptr_t>(info.si_addr);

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
    t_stack_top = reinterpret_cast<uintptr_t>(__builtin_frame_address(0));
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

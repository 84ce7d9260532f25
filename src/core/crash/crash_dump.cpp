// core/crash/crash_dump.cpp
#include "core/crash/crash_dump.h"

#include <algorithm>
#include <cinttypes>
#include <cstdarg>
#include <cstdio>
#include <optional>

#include "core/crash/map_file.h"
#include "core/memory/mem.h"
#include "core/sys.h"
#include "platform/dialogs/box.h"
#include "platform/time.h"

namespace {

// Turns a processor fault into a text report, section by section: header, the hook's lines, cause,
// registers, code bytes, stack words and, when it is switched on, a stack with names.
// sys_DumpException sets that order, and each Write function adds its part through one DumpFile,
// which gathers characters in a fixed buffer and writes them out when it is full. Code and stack
// are read through Peek, and steps that lean on other state run under pl_Guarded, so a second
// fault there costs a section and not the report.
constexpr char kMapName[] = "R1_6_9_2";
// Serves as both distance and length: one block starts this far before the instruction pointer and
// the next starts at it, so they join without a gap. Each fills 8 rows of 16 bytes.
constexpr uintptr_t kCodeBytes = 128;
constexpr uintptr_t kMostStackBytes = 1 << 20;  // after an overflow the rest is the same calls again
// An address 16,384 bytes or more past the nearest symbol is printed without a name. Without this
// limit a data word far above the last symbol would be given that symbol's name.
constexpr uint64_t kLongestFunction = 0x4000;

// Each phrase brings its own article, because it is set into the sentence that WriteCause prints.
// With its closing zero it must fit the 48 characters there.
constexpr struct {
    PlFaultCode code;
    const char* text;
} kFaultTexts[] = {
    {PlFaultCode::kMisalignment, "a datatype misalignment"},
    {PlFaultCode::kBreakpoint, "a breakpoint"},
    {PlFaultCode::kSingleStep, "a single step"},
    {PlFaultCode::kAccessViolation, "an access violation"},
    {PlFaultCode::kInPageError, "an in page error"},
    {PlFaultCode::kIllegalInstruction, "an illegal instruction"},
    {PlFaultCode::kNoncontinuable, "a noncontinuable"},
    {PlFaultCode::kInvalidDisposition, "an invalid dispostion"},
    {PlFaultCode::kArrayBounds, "an array bounds exceeded"},
    {PlFaultCode::kFloatDenormal, "a denormal float operand"},
    {PlFaultCode::kFloatDivideByZero, "a floating-point divide by zero"},
    {PlFaultCode::kFloatInexact, "a floating-point inexact result"},
    {PlFaultCode::kFloatInvalid, "a floating-point invalid operation"},
    {PlFaultCode::kFloatOverflow, "a floating-point overflow"},
    {PlFaultCode::kFloatStackCheck, "a floating-point stack check"},
    {PlFaultCode::kFloatUnderflow, "a floating-point underflow"},
    {PlFaultCode::kIntegerDivideByZero, "an integer divide by zero"},
    {PlFaultCode::kIntegerOverflow, "an integer overflow"},
    {PlFaultCode::kPrivilegedInstruction, "a priv instruction"},
    {PlFaultCode::kStackOverflow, "a stack overflow"},
};

// The dump's fixed lines have room for 32 bits. The program is linked at a low address, so its own code fits.
uint32_t Low(uint64_t value) { return static_cast<uint32_t>(value); }

// Copies a value from an address that may not be readable; nullopt then, so the caller can end its
// section instead of faulting again.
template <typename T>
std::optional<T> Peek(uintptr_t address) {
    T value{};
    if (!pl_SafeRead(address, std::as_writable_bytes(std::span(&value, 1)))) return std::nullopt;
    return value;
}

void WriteHeader(DumpFile& file) {
    const PlDateTime today = pl_UtcTime();
    file.Print("Context dump of %s (%s) on %d/%d/%d \n", sys_TitleText, sys_VersionText, today.month, today.day,
               today.year);
    file.Print("Use map file %s.map \n", kMapName);

    MemStats heap;
    // The crash may have damaged the heap's own records, so counting them runs under guard and the
    // lines after it are still written.
    pl_Guarded([&] { heap = mem_GetStats(); });
    file.Print("Memory Usage   Allocated:%08zxh   Used:%08xh   Pointers:%08xh   Fragmentation:%08xh\n", kMainHeapBytes,
               heap.used_bytes, heap.blocks, heap.wasted_bytes);

    const uint32_t ms = pl_Ticks() - SysBlock.start_tick;
    // Minutes are not split into hours. 125,000 ms prints as 2 minutes, 5 seconds and 0001e848h.
    file.Print("Execution time minutes: %u, seconds: %u    %08xh\n\n", ms / 60000, ms / 1000 % 60, ms);
}

void WriteCause(DumpFile& file, const PlFault& fault) {
    char text[48];
    // The number is the fallback; a matching row of the table overwrites it below.
    std::snprintf(text, sizeof text, "an unknown exception: (%08xh)", static_cast<uint32_t>(fault.code));
    for (const auto& row : kFaultTexts) {
        if (row.code == fault.code) std::snprintf(text, sizeof text, "%s", row.text);
    }
    file.Print("This program has caused %s exception at %08xh\n", text, Low(fault.registers.ip));
    if (fault.code == PlFaultCode::kAccessViolation) {
        file.Print("Attempting to %s from %08xh\n", fault.writing ? "write" : "read", Low(fault.address));
    }
    file.Print("\n");
}

// Keeps the low 32 bits of each general register: 140001000h shows as 40001000h.
// WriteWholeRegisters gives the full values.
void WriteRegisters(DumpFile& file, const PlRegisters& r) {
    file.Print("EAX: %08xh\tEBX:%08xh\n", Low(r.ax), Low(r.bx));
    file.Print("ECX: %08xh\tEDX:%08xh\n", Low(r.cx), Low(r.dx));
    file.Print("ESI: %08xh\tEDI:%08xh\n\n", Low(r.si), Low(r.di));
    file.Print("EBP: %08xh\tESP:%08xh\n", Low(r.bp), Low(r.sp));
    file.Print("EIP: %08xh\tEFlags:%08xh\n", Low(r.ip), Low(r.flags));
    file.Print("SegCS: %08xh\nSegSs: %08xh\n\n", r.cs, r.ss);
}

// By the processor's own names, and in full.
void WriteWholeRegisters(DumpFile& file, const PlFault& fault) {
    int column = 0;
    const auto write = [&](const char* name, uint64_t value) {
        // The count runs on across calls, so registers stand two to a row: odd ones end in a tab,
        // even ones in a new line.
        file.Print("%3s: %016" PRIx64 "h%c", name, value, ++column % 2 == 0 ? '\n' : '\t');
    };
    for (const PlNamedRegister& entry : fault.all_registers) {
        // An entry without a name is an empty place in the table and does not use up a column.
        if (entry.name != nullptr) write(entry.name, entry.value);
    }
    write("Address", fault.address);
    file.Print("\n");
}

// Reads byte by byte, so whatever is readable before a bad address is still shown; the first
// failure ends the block with a mark.
void WriteCode(DumpFile& file, uintptr_t start) {
    for (uintptr_t i = 0; i < kCodeBytes; ++i) {
        const std::optional<uint8_t> byte = Peek<uint8_t>(start + i);
        if (!byte) return file.Print("<IP ERROR>");
        file.Print("%02x%c", *byte, i % 16 == 15 ? '\n' : ' ');
    }
}

// Calls `write(index, word)` for the 32-bit words of the stack, from the newest.
template <typename Write>
void WalkStack(DumpFile& file, const PlFault& fault, Write write) {
    // Bounds that are equal or reversed count as an empty stack; the plain subtraction would wrap
    // to a huge size.
    const uintptr_t bytes = fault.stack_top > fault.stack_bottom ? fault.stack_top - fault.stack_bottom : 0;
    // The limit of 1 MiB allows 262,144 words. A remainder of less than four bytes is left out.
    for (uintptr_t i = 0; i < std::min(bytes, kMostStackBytes) / sizeof(uint32_t); ++i) {
        const std::optional<uint32_t> word = Peek<uint32_t>(fault.stack_bottom + i * sizeof(uint32_t));
        if (!word) return file.Print("\nSTACK ERROR\n");
        write(i, *word);
    }
}

void WriteStackWords(DumpFile& file, const PlFault& fault) {
    file.Print("Stack:");
    // The line break goes before words 0, 8, 16 and so on, which also ends the "Stack:" line.
    WalkStack(file, fault, [&](uintptr_t i, uint32_t word) { file.Print("%s%08x ", i % 8 == 0 ? "\n" : "", word); });
    file.Print("\n\n");
}

void WriteNamedAddress(DumpFile& file, std::span<const MapSymbol> symbols, uint64_t address) {
    file.Print("$%8.8x :", Low(address));
    const MapSymbol* symbol = map_FindSymbol(symbols, address);
    // The symbol found lies at or below the address, so the difference cannot wrap. With a symbol
    // at 401000h, the address 401025h prints a distance of 37 bytes [$25].
    if (symbol != nullptr && address - symbol->address < kLongestFunction) {
        const uint32_t distance = Low(address - symbol->address);
        // The names are views into the map's text with no zero after them, so their lengths must
        // be passed along.
        file.Print(" $%8.8x %.*s (%.*s) (%u bytes [$%x])", Low(symbol->address), static_cast<int>(symbol->name.size()),
                   symbol->name.data(), static_cast<int>(symbol->object.size()), symbol->object.data(), distance,
                   distance);
    }
    file.Print("\n");
}

// Every word is named that could be a return address, so it works where the chain of frames is broken.
void sys_DumpStackTrace(DumpFile& file, const PlFault& fault) {
    const std::span<const MapSymbol> symbols = map_ReadFile(SysBlock.map_file.c_str());
    // Without symbols the trace could only repeat the words that WriteStackWords has already
    // listed.
    if (symbols.empty()) return;
    file.Print("EIP = ");
    WriteNamedAddress(file, symbols, fault.registers.ip);
    file.Print("\nStack:\n");
    if (fault.return_address != 0) WriteNamedAddress(file, symbols, fault.return_address);
    WalkStack(file, fault, [&](uintptr_t, uint32_t word) { WriteNamedAddress(file, symbols, word); });
}

}  // namespace

void DumpFile::Print(const char* format, ...) {
    char text[2048];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);

    for (const char c : std::string_view(text)) {
        // A new line takes two characters, so two places must be free before any character is
        // stored.
        if (waiting_size_ + 2 > waiting_.size()) Flush();
        if (c == '\n') waiting_[waiting_size_++] = '\r';
        waiting_[waiting_size_++] = c;
    }
}

// A failure sticks: later calls answer false even if their own write succeeds. The buffer is
// emptied either way, so Print always finds room.
bool DumpFile::Flush() {
    if (!file_.Write({waiting_.data(), waiting_size_})) failed_ = true;
    waiting_size_ = 0;
    return !failed_;
}

bool sys_DumpException(const PlFault& fault, const char* path) {
    DumpFile file(path);
    // Nothing is waiting yet, so this flush only tests whether the file was opened.
    if (!file.Flush()) {
        pl_BoxAfterFault("SysMgr sys_DumpException", "System Dump file could not be opened.");
        return false;
    }
    WriteHeader(file);
    if (SysBlock.dump_hook != nullptr) pl_Guarded([&] { SysBlock.dump_hook(file); });

    WriteCause(file, fault);
    WriteRegisters(file, fault.registers);
    WriteWholeRegisters(file, fault);
    file.Print("Message = \"---\"\n\n");

    file.Print("Code bytes before EIP:\n");
    // For an instruction pointer below 128 the start wraps to the top of the address space; Peek
    // then decides whether anything can be shown.
    WriteCode(file, fault.registers.ip - kCodeBytes);
    file.Print("\nCode bytes at EIP:\n");
    WriteCode(file, fault.registers.ip);
    file.Print("\n\n");

    // The plain words come before the named trace, so they are already recorded if reading the map
    // or naming them fails.
    WriteStackWords(file, fault);
    if (SysBlock.dump_stack_trace) {
        if (!pl_Guarded([&] { sys_DumpStackTrace(file, fault); })) file.Print("\nTRACE STACK ERROR\n");
        file.Print("\n\n");
    }
    // Flushed here and not left to the destructor, which could not report a failed last write.
    return file.Flush();
}

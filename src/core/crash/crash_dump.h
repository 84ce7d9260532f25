// core/crash/crash_dump.h
//
// The report that a crash leaves behind: what the game was doing, the registers, the code and the stack, and
// the names of the functions on it. It is written inside the fault handler (platform/crash.h), without the
// allocator, and it trusts no address.
#pragma once

#include <array>
#include <cstddef>

#include "platform/crash.h"

// A text file, with CR LF on disk.
class DumpFile {
public:
    explicit DumpFile(const char* path) : file_(path) {}
    ~DumpFile() { Flush(); }

    // One call writes 2,047 characters at most.
    [[gnu::format(printf, 2, 3)]] void Print(const char* format, ...);

    // False when the file could not be opened, or something could not be written.
    bool Flush();

private:
    PlFaultFile file_;
    std::array<char, 4096> waiting_;
    size_t waiting_size_ = 0;
    bool failed_ = false;
};

// False when the file cannot be written.
bool sys_DumpException(const PlFault& fault, const char* path);

// The game's own lines: state, session, mission and the last network packet. Start-up makes it the dump hook.
void sys_DumpGameState(DumpFile& file);

// platform/gfx/effects/compiling_child.h
//
// The compiler falls over some slips of an author, and takes all memory for others. So it works in a child process,
// which the game asks for one shader after the other. When it dies of one, the next is given a new child.
#pragma once

#include <sys/types.h>

#include <chrono>

#include "platform/gfx/effects/high_level_compiler.h"

namespace gfx {

// What this thread and the children have worked so far. Limits are set by it: on a busy machine a clock would mostly
// count how long they waited.
std::chrono::nanoseconds WorkSoFar();

class CompilingChild {
public:
    CompilingChild() = default;
    CompilingChild(const CompilingChild&) = delete;
    ~CompilingChild() { End(); }

    // Throws a HighLevelFault when the text is wrong, also when the compiler cannot say why.
    CompiledShader Compile(const HighLevelSource& source);
    // To be called when there is nothing more to compile for now.
    void End();

private:
    void Start();
    std::string Ask(const HighLevelSource& source);
    int FindEndingLine(const HighLevelSource& source);

    pid_t child_ = -1;
    int line_ = -1;  // a socket
};

}  // namespace gfx

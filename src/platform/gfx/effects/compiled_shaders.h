// platform/gfx/effects/compiled_shaders.h
//
// Compiled high-level shaders, kept in a file from one run of the program to the next: reading them back takes no
// time that a player could notice. A text that has changed by a letter is compiled anew.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "platform/gfx/effects/compiling_child.h"

namespace gfx {

class CompiledShaders {
public:
    // A file that is missing, damaged or written by another build of the program counts as empty.
    void Load(std::string_view path);
    // Writes what has been asked for since Load, if any of it is new. False when the file cannot be written.
    bool Save(std::string_view path);

    // Throws a HighLevelFault when the text is wrong. The result holds as long as this object.
    const CompiledShader& Get(const HighLevelSource& source);

    int CompiledCount() const { return compiled_count_; }  // since Load or Save

private:
    struct Entry {
        CompiledShader shader;
        bool asked_for = false;
    };
    std::map<uint64_t, Entry> entries_;  // by the hash of their source
    int compiled_count_ = 0;
    CompilingChild child_;
};

}  // namespace gfx

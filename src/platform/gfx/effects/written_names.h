// platform/gfx/effects/written_names.h
//
// Finds out which names an effect's functions write to: those of "Tint.rgb *= 2", "++Level" and "modf(2.5, Whole)".
// It doesn't tell a parameter from what a function declares under the same name.
#pragma once

#include <set>
#include <utility>

#include "platform/gfx/effects/effect_tokens.h"

namespace gfx {

class WrittenNames {
public:
    // To be called for each function before the first that calls it.
    void AddFunction(std::string_view name, std::span<const Code> arguments);
    void Read(Code code);

    bool Contains(std::string_view name) const { return names_.contains(name); }

private:
    std::set<std::string_view> names_;
    // Functions that write to an argument, and which it is.
    std::set<std::pair<std::string_view, int>> written_arguments_ = {
        {"frexp", 1}, {"modf", 1}, {"sincos", 1}, {"sincos", 2}};
};

}  // namespace gfx

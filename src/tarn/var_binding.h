// tarn/var_binding.h
//
// A variable bound to a name, so that a table of them can be read from a settings file and written back.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

struct TarnText {
    std::string* text;
    size_t most;  // characters; a longer text is cut
};

struct TarnVarBinding {
    std::string_view name;
    std::variant<int32_t*, bool*, float*, TarnText> variable;

    // A number is the one that the text begins with, 0 without one; true is any number but 0.
    void SetFromText(std::string_view text) const;

    // A real has six decimals; true is "1".
    std::string ToText() const;

    bool IsText() const { return std::holds_alternative<TarnText>(variable); }
};

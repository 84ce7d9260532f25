// platform/gfx/effects/placed_text.h
//
// An author's functions as the compiler of shaders is given them. The compiler is stricter than the language, so what
// it can't take is written in another way. For each line the text knows where in the effect it comes from.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "platform/gfx/effects/effect_tokens.h"

namespace gfx {

// What a thing of the author's is called for the compiler, which keeps some words for itself.
std::string FreeName(std::string_view name);

// What the names of functions that stand in for the language's own begin with.
inline constexpr std::string_view kOwnPrefix = "own_";

// Those functions of the language among the words that the compiler lacks or gets wrong.
std::string FunctionsThatItLacks(const std::set<std::string_view>& words);

class PlacedText {
public:
    explicit PlacedText(bool for_vertices) : for_vertices_(for_vertices) {}

    void Add(std::string_view generated);
    void Add(Code code);

    std::string Text() const;
    const Token* PlaceOf(int line) const;  // null for a generated one

private:
    void Separate(const Token& token, const Token* last);
    void FindOperand(const Token& token, const Token* last);
    void FindType(const Token& token, const Token* last);
    const Token* AddAssignment(const Token& token, Code code);
    void EndValues(const Token& token);
    const Token* AddArray(const Token& equals, Code code);
    void AddElements(Code vector, const std::string& type, int count);
    void AddTable(std::span<const Code> numbers, std::span<const size_t> groups);
    void TakeElements(std::span<const std::string_view> elements);

    // Written in "((" and "))".
    struct Value {
        size_t brackets;  // that are open round it
        int choices = 0;  // each "?" in it that waits for its ":"
    };

    const bool for_vertices_;
    std::string text_ = "\n";  // the first line is for what turns out to be needed
    std::vector<const Token*> places_ = {nullptr, nullptr};
    size_t operand_ = 0;           // where that begins of which a "." behind it would take a part
    const Token* type_ = nullptr;  // of what is declared, if anything is
    std::vector<size_t> open_;     // the operands before the brackets that are open
    std::vector<Value> values_;    // within one another
    bool writes_parts_ = false;
};

}  // namespace gfx

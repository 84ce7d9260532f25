// platform/gfx/effects/written_names.cpp
#include "platform/gfx/effects/written_names.h"

#include <algorithm>

namespace gfx {
namespace {

struct Bracket {
    size_t operand;           // where that begins which the bracket belongs to
    size_t names;             // how many were known before it
    std::string_view called;  // the function whose arguments are in it
    bool is_stepped;          // as in "++(a)"
    int argument = 0;
};

// "=", also behind "+" and the like, but neither "==" nor "<=".
bool IsAssignment(const Token& token, const Token& last) {
    const bool compares = last.Is("=") || last.Is("!") || last.Is("<") || last.Is(">") || (&token + 1)->Is("=");
    return token.Is("=") && !compares;
}

bool IsStep(const Token& token) {
    const Token& next = *(&token + 1);
    return (token.Is("+") || token.Is("-")) && next.Is(token.text) && !next.follows_blank;
}

}  // namespace

void WrittenNames::AddFunction(std::string_view name, std::span<const Code> arguments) {
    const auto is_out = [](const Token& token) { return token.Is("out") || token.Is("inout"); };
    for (size_t i = 0; i < arguments.size(); ++i)
        if (std::ranges::any_of(arguments[i], is_out)) written_arguments_.emplace(name, static_cast<int>(i));
}

void WrittenNames::Read(Code code) {
    std::vector<std::string_view> names;
    size_t operand = 0;  // where the names begin that the last operand has: "Bones[i].x" one, "float2(Low, High)" three
    const auto write = [&] {
        names_.insert(names.begin() + static_cast<ptrdiff_t>(operand), names.end());
        names.resize(operand);
    };
    std::vector<Bracket> open(1);
    for (const Token& token : code.subspan(1)) {
        const Token& last = *(&token - 1);
        const bool goes_on = last.kind == Token::Kind::Word || last.Is(")") || last.Is("]");
        Bracket& bracket = open.back();
        const bool ends_argument = token.Is(",") || token.Is(")");
        if (ends_argument && written_arguments_.contains({bracket.called, bracket.argument})) write();
        if (DepthChange(token) > 0) {
            const bool is_stepped = &last > code.data() && IsStep(*(&last - 1));
            open.push_back(
                {goes_on ? operand : names.size(), names.size(), token.Is("(") ? last.text : "", is_stepped});
            operand = names.size();
        } else if (DepthChange(token) < 0) {
            if (token.Is("]")) names.resize(bracket.names);  // they only say which element it is
            operand = bracket.operand;
            if (bracket.is_stepped) write();
            open.pop_back();
        } else if (token.Is(",")) {
            ++bracket.argument;
        } else if (token.kind == Token::Kind::Word && !last.Is(".")) {
            operand = names.size();
            names.push_back(token.text);
        } else if (IsAssignment(token, last)) {
            write();
        } else if (IsStep(token)) {
            if (const Token& stepped = *(&token + 2); stepped.kind == Token::Kind::Word) {
                names_.insert(stepped.text);
            } else if (!stepped.Is("(")) {
                write();
            }
        }
    }
}

}  // namespace gfx

// platform/gfx/effects/inout_arguments.cpp
#include "platform/gfx/effects/inout_arguments.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "platform/gfx/effects/effect_tokens.h"
#include "platform/gfx/effects/placed_text.h"

namespace gfx {
namespace {

constexpr int kIn = 1, kOut = 2;

int WaysIn(const Token& token) {
    if (token.Is("inout")) return kIn | kOut;
    return token.Is("in") ? kIn : token.Is("out") ? kOut : 0;
}

// An argument is `inout` also when it says "in out".
int WaysIn(Code argument) {
    int ways = 0;
    for (const Token& token : argument) ways |= WaysIn(token);
    return ways;
}

// "all[Next()].x" can be written to, "Next()" and "v * 2" cannot.
bool IsVariable(Code argument) {
    int indices = 0;
    for (const Token& token : argument) {
        indices += token.Is("[") - token.Is("]");
        const bool calls = token.Is("(") && &token != argument.data() && (&token - 1)->kind == Token::Kind::Word;
        const bool calculates = token.kind != Token::Kind::Word && !token.Is(".") && DepthChange(token) == 0;
        if (indices == 0 && (calls || calculates)) return false;
    }
    return true;
}

// "in float v" becomes "float own_0". It may be declared without a name.
std::string WithName(Code argument, const std::string& name) {
    const Token& last = ArgumentName(argument);
    const bool has_name = argument.size() > 1 && WaysIn(*(&last - 1)) == 0 && !(&last - 1)->Is("const");
    std::string text;
    for (const Token& token : argument)
        if (WaysIn(token) == 0) text.append(has_name && &token == &last ? name : token.text).append(" ");
    return has_name ? text : text + name;
}

class Rewriter {
public:
    Rewriter(Code code, const HighLevelSource& source) : code_(code) {
        while (source.text.find(own_) != source.text.npos) own_ += '_';
        for (const Token& token : code)
            if (IsDeclared(token)) NoteArguments(functions_[token.text], ArgumentsOf(token));
        functions_.erase(source.function);  // which the card calls
        std::erase_if(functions_, [](const auto& function) { return function.second.changed.empty(); });
        if (functions_.empty()) return;
        for (const Token& token : code)
            if (IsCalled(token)) functions_[token.text].doubled.insert(PlacesToDouble(token, ArgumentsOf(token)));
        Write(code);
    }

    // Empty when no function has such an argument.
    std::string TakeText() { return text_.empty() ? "" : indices_ + text_; }

private:
    using Places = std::set<size_t>;  // of arguments

    // All that have one name.
    struct Functions {
        Places changed, kept;      // those that are `inout` in one of them, and those that are not
        std::set<Places> doubled;  // for each of these is a companion, which takes them twice
    };

    // It stands behind its type then. Where it is called, only these words may stand before it.
    bool IsDeclared(const Token& function) const {
        if (&function == code_.data() || !(&function + 1)->Is("(")) return false;
        const Token& last = *(&function - 1);
        return last.kind == Token::Kind::Word && !last.Is("return") && !last.Is("else") && !last.Is("do");
    }

    bool IsCalled(const Token& function) const {
        return functions_.contains(function.text) && (&function + 1)->Is("(") && !IsDeclared(function);
    }

    std::vector<Code> ArgumentsOf(const Token& function) const {
        TokenCursor in({&function + 2, &code_.back() + 1});
        return TakeList(in);
    }

    static void NoteArguments(Functions& functions, std::span<const Code> arguments) {
        for (size_t i = 0; i < arguments.size(); ++i)
            (WaysIn(arguments[i]) == (kIn | kOut) ? functions.changed : functions.kept).insert(i);
    }

    // Variables only, or what counts would count twice. A call that fits no function is left to the compiler to refuse.
    Places PlacesToDouble(const Token& function, std::span<const Code> arguments) const {
        const Functions& functions = functions_.at(function.text);
        Places places;
        for (const size_t i : functions.changed)
            if (i < arguments.size() && (IsVariable(arguments[i]) || !functions.kept.contains(i))) places.insert(i);
        return places;
    }

    // Of its companion, or its own when nothing is doubled.
    std::string NameOf(const Token& function, const Places& doubled) const {
        std::string name = doubled.empty() ? "" : own_;
        for (const size_t place : doubled) name += std::to_string(place) + "_";
        return name.append(function.text);
    }

    void Write(Code code) {
        for (TokenCursor in(code); &in.Peek() != code.data() + code.size();) {
            const Token& token = in.Take();
            if (IsCalled(token)) {
                in.Take();
                WriteCall(token, TakeList(in));
                continue;
            }
            Put(token);
            if (functions_.contains(token.text) && IsDeclared(token)) PrepareCompanions(token);
            if (&token == function_end_) text_ += companions_;
            if (again_ && token.Is("[") && !(in.Peek().kind == Token::Kind::Number && (&token + 2)->Is("]"))) {
                TakeList(in, "]");
                WriteIndex({&token + 1, &in.Peek() - 1});
            }
        }
    }

    void WriteCall(const Token& function, std::span<const Code> arguments) {
        const Places doubled = PlacesToDouble(function, arguments);
        Put(function, NameOf(function, doubled));
        Add("(");
        for (size_t i = 0; i < arguments.size(); ++i) {
            if (i > 0) Add(",");
            doubled.contains(i) ? GiveTwice(arguments[i]) : Write(arguments[i]);
        }
        Add(")");
    }

    void GiveTwice(Code argument) {
        std::string again;
        std::string* const outer = std::exchange(again_, &again);
        Write(argument);
        again_ = outer;
        if (outer) *outer += again;
        Add("," + again);
    }

    // To be added behind the function, and behind what only announces it.
    void PrepareCompanions(const Token& function) {
        int depth = 0;
        function_end_ = &function;
        do {
            depth += DepthChange(*++function_end_);
        } while (function_end_->kind != Token::Kind::End &&
                 (depth > 0 || !(function_end_->Is(";") || function_end_->Is("}"))));
        companions_.clear();
        for (const Places& doubled : functions_[function.text].doubled)
            if (!doubled.empty()) companions_ += CompanionOf(function, doubled, function_end_->Is("}"));
    }

    std::string CompanionOf(const Token& function, const Places& doubled, bool has_body) const {
        const Token* type = &function - 1;
        std::string head, copies, call = type->Is("void") ? "" : "return ";
        while (type != code_.data() && !(type - 1)->Is(";") && DepthChange(*(type - 1)) == 0) --type;
        for (const Token& token : Code(type, &function)) head.append(token.text).append(" ");
        head += NameOf(function, doubled) + "(";
        call.append(function.text).append("(");
        const std::vector<Code> arguments = ArgumentsOf(function);
        for (size_t i = 0; i < arguments.size(); ++i) {
            const std::string name = own_ + std::to_string(i), again = name + "_";
            const bool is_out = WaysIn(arguments[i]) & kOut;
            if (i > 0) head += ",", call += ",";
            if (doubled.contains(i)) head += WithName(arguments[i], name) + ",";
            if (doubled.contains(i) && is_out) copies += again + "=" + name + ";";
            head += (is_out ? "out " : "") + WithName(arguments[i], again);
            call += again;
        }
        return head + ")" + (has_body ? "{" + copies + call + ");}" : ";");
    }

    // It may count, and counts once: "all[Next()]" becomes "all[own_1=(Next())],all[own_1]".
    void WriteIndex(Code index) {
        const std::string name = own_ + std::to_string(++index_count_);
        indices_ += "static int " + name + ";";
        Add(name);
        std::string* const outer = std::exchange(again_, nullptr);
        text_ += "=(";
        Write(index);
        text_ += ")";
        again_ = outer;
        Add("]");
    }

    void Put(const Token& token) { Put(token, token.text); }

    void Put(const Token& token, std::string_view text) {
        for (; line_ < token.line; ++line_) text_ += '\n';
        if (token.follows_blank) Add(" ");
        Add(text);
    }

    void Add(std::string_view text) {
        text_ += text;
        if (again_) *again_ += text;
    }

    const Code code_;
    std::string own_{kOwnPrefix};                      // the author's names don't begin with it
    std::map<std::string_view, Functions> functions_;  // of which one has an `inout` argument
    std::string text_, indices_;
    std::string companions_;  // of the function that is being written
    const Token* function_end_ = nullptr;
    std::string* again_ = nullptr;  // where an argument is written for the second time
    int line_ = 1;
    int index_count_ = 0;
};

}  // namespace

std::string WithWaysBack(const HighLevelSource& source) {
    if (source.text.find("out") == source.text.npos) return source.text;
    try {
        const TokenList list = Preprocess({.text = source.text});
        const std::string changed = Rewriter(Code(list.tokens).first(list.tokens.size() - 1), source).TakeText();
        return changed.empty() ? source.text : changed;
    } catch (const EffectFault&) {
        return source.text;  // it ends within brackets, as when the line of a fault is searched for
    }
}

}  // namespace gfx

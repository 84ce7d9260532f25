// platform/gfx/effects/effect_tokens.cpp
#include "platform/gfx/effects/effect_tokens.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <tuple>

#include "core/text/strings.h"
#include "platform/gfx/effects/formula.h"

namespace gfx {
namespace {

// Bounds for files that include or expand themselves without end. Honest ones stay far below.
constexpr int kMaxNesting = 32;
constexpr size_t kMaxIncludes = 256;
constexpr size_t kMaxTokensVisited = 200'000;
constexpr size_t kMaxBytesVisited = 4 << 20;

constexpr size_t kMaxOpenBrackets = 256;

constexpr size_t kMaxQuotedLength = 40;  // of a token in an error line

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

class Lexer {
public:
    Lexer(std::string_view file, std::string_view text) : rest_(text) { place_ = {.file = file, .line = 1}; }

    std::vector<Token> All() {
        std::vector<Token> tokens;
        tokens.reserve(rest_.size() / 4);  // about as many as authors write
        place_.starts_line = true;
        for (SkipBlanks(); !rest_.empty(); SkipBlanks()) {
            tokens.push_back(NextToken());
            place_.starts_line = place_.follows_blank = false;
        }
        place_.starts_line = true;
        tokens.push_back(place_);
        return tokens;
    }

private:
    char At(size_t index) const { return index < rest_.size() ? rest_[index] : '\0'; }

    // How much of what comes next counts as a blank.
    size_t BlankLength() const {
        if (rest_.starts_with("//")) return std::min(rest_.find('\n'), rest_.size());
        if (rest_.starts_with("/*")) {
            const size_t end = rest_.find("*/", 2);
            if (end == std::string_view::npos) throw EffectFault(place_, "a comment that begins here never ends");
            return end + 2;
        }
        if (rest_.starts_with("\\\n")) return 2;
        if (rest_.starts_with("\\\r\n")) return 3;
        return At(0) == ' ' || At(0) == '\t' || At(0) == '\r' || At(0) == '\n' ? 1 : 0;
    }

    void SkipBlanks() {
        while (const size_t length = BlankLength()) {
            if (rest_[0] == '\n') place_.starts_line = true;
            place_.follows_blank = true;
            place_.line += static_cast<int>(std::ranges::count(rest_.substr(0, length), '\n'));
            rest_.remove_prefix(length);
        }
    }

    size_t WordLength() const {
        size_t length = 1;
        while (IsLetter(At(length)) || str_IsDigit(At(length))) ++length;
        return length;
    }

    size_t NumberLength() const {
        for (size_t length = 1;; ++length) {
            const char c = At(length);
            const bool exponent_sign = (c == '+' || c == '-') && (At(length - 1) == 'e' || At(length - 1) == 'E');
            if (!IsLetter(c) && !str_IsDigit(c) && c != '.' && !exponent_sign) return length;
        }
    }

    // Up to the quote that ends the text, which may have a \" in it. 0 when its line has no such quote: then the line's
    // further quotes are not looked at.
    size_t TextLength() {
        if (rest_.size() > size_after_lone_quote_) return 0;
        size_t length = 1;
        for (; length < rest_.size() && At(length) != '\n'; ++length) {
            if (At(length) == '"') return length + 1;
            if (At(length) == '\\' && (At(length + 1) == '"' || At(length + 1) == '\\')) ++length;
        }
        size_after_lone_quote_ = rest_.size() - std::min(length, rest_.size());
        return 0;
    }

    Token Cut(Token::Kind kind, size_t length) {
        Token token = place_;
        token.kind = kind;
        token.text = rest_.substr(0, length);
        rest_.remove_prefix(length);
        return token;
    }

    Token NextToken() {
        if (IsLetter(At(0))) return Cut(Token::Kind::Word, WordLength());
        if (str_IsDigit(At(0)) || (At(0) == '.' && str_IsDigit(At(1)))) return Cut(Token::Kind::Number, NumberLength());
        if (At(0) == '"') {
            // A lone quote stays a symbol: it may stand in lines that are switched off.
            if (const size_t length = TextLength()) {
                Token token = Cut(Token::Kind::String, length);
                token.text = token.text.substr(1, length - 2);
                return token;
            }
        }
        return Cut(Token::Kind::Symbol, 1);
    }

    std::string_view rest_;
    size_t size_after_lone_quote_ = std::string_view::npos;  // of `rest_`, when the quote's line has ended
    Token place_;                                            // an End token that stands where the next token will
};

class Preprocessor {
public:
    explicit Preprocessor(const EffectSource& source) : includes_(source.includes) {
        for (const std::string_view name : source.macros) macros_[name] = {};
        result_.tokens.reserve(4096);  // more than most effects have
        result_.tokens.push_back(ReadFile(source.name, source.text, 0));
    }

    TokenList TakeResult() { return std::move(result_); }

private:
    struct Macro {
        std::vector<Token> body;
        std::optional<std::vector<std::string_view>> arguments;  // of one that is used with brackets
        bool expanding = false;                                  // within its own body its name is just a word
    };

    // One #if with its #elif and #else branches.
    struct Choice {
        Token start;
        bool on = false;       // the lines that follow count
        bool settled = false;  // no later branch can be taken
        bool had_else = false;
    };

    // Answers the file's End token.
    Token ReadFile(std::string_view name, std::string_view text, int depth) {
        const std::vector<Token> tokens = Lexer(name, text).All();
        std::vector<Choice> choices;
        for (TokenCursor in(tokens); !in.AtEnd();) {
            const bool on = choices.empty() || choices.back().on;
            const Token& token = in.Take();
            Visit(token);
            if (token.starts_line && token.Is("#")) {
                const std::vector<Token> line = RestOfLine(token, in);
                TokenCursor arguments(line);
                const Token& directive = arguments.Take();
                if (!Choose(directive, arguments, choices) && on) Obey(directive, arguments, depth);
            } else if (on) {
                Expand(token, in, token, result_.tokens, 0);
            }
        }
        if (!choices.empty()) throw EffectFault(choices.back().start, "there is no #endif for it");
        return tokens.back();
    }

    void Visit(const Token& token) { Visit(token, token); }

    void Visit(const Token& token, const Token& place) {
        bytes_visited_ += token.text.size();
        if (++visited_ > kMaxTokensVisited || bytes_visited_ > kMaxBytesVisited)
            throw EffectFault(place, "the effect is too long");
    }

    std::vector<Token> RestOfLine(const Token& hash, TokenCursor& in) {
        std::vector<Token> line;
        while (!in.Peek().starts_line) {
            Visit(in.Peek());
            line.push_back(in.Take());
        }
        line.push_back({.file = hash.file, .line = hash.line});
        return line;
    }

    // False for a directive that has nothing to do with choosing lines.
    bool Choose(const Token& directive, TokenCursor& in, std::vector<Choice>& choices) {
        if (directive.Is("if") || directive.Is("ifdef") || directive.Is("ifndef")) {
            choices.push_back({.start = directive, .settled = !choices.empty() && !choices.back().on});
        } else if (!directive.Is("elif") && !directive.Is("else") && !directive.Is("endif")) {
            return false;
        } else if (choices.empty() || (choices.back().had_else && !directive.Is("endif"))) {
            throw EffectFault(directive, "no #if is open for it");
        }

        if (directive.Is("endif")) {
            choices.pop_back();
            return true;
        }
        Choice& choice = choices.back();
        choice.had_else = directive.Is("else");
        choice.on = !choice.settled && Holds(directive, in);
        choice.settled |= choice.on;
        return true;
    }

    bool Holds(const Token& directive, TokenCursor& in) {
        if (directive.Is("else")) return true;
        if (directive.Is("ifdef")) return macros_.contains(in.ExpectWord().text);
        if (directive.Is("ifndef")) return !macros_.contains(in.ExpectWord().text);

        const std::vector<Token> condition = ExpandCondition(in);
        TokenCursor terms(condition);
        const Formula value(terms, {.constants = {}, .others_are_zero = true});
        if (!terms.AtEnd()) throw EffectFault(terms.Peek(), "unknown operator");
        return value.Evaluate()[0] != 0;
    }

    std::vector<Token> ExpandCondition(TokenCursor& in) {
        std::vector<Token> condition;
        while (!in.AtEnd()) {
            Token token = in.Take();
            if (token.Is("defined")) {
                const bool bracketed = in.Accept("(");
                token.kind = Token::Kind::Number;
                token.text = macros_.contains(in.ExpectWord().text) ? "1" : "0";
                if (bracketed) in.Expect(")");
            }
            Expand(token, in, token, condition, 0);
        }
        condition.push_back(in.Peek());
        return condition;
    }

    void Obey(const Token& directive, TokenCursor& in, int depth) {
        if (directive.Is("define")) {
            Define(in);
        } else if (directive.Is("undef")) {
            macros_.erase(in.ExpectWord().text);
        } else if (directive.Is("include")) {
            Include(TakeFileName(in), depth);
        } else if (!directive.Is("pragma") && !directive.Is("line")) {
            throw EffectFault(directive, "unknown directive");
        }
    }

    void Define(TokenCursor& in) {
        const Token& name = in.ExpectWord();
        Macro& macro = macros_[name.text] = {};
        if (!in.Peek().follows_blank && (in.Peek().Is(",") || in.Peek().Is(")")))
            throw EffectFault(name, "the macro's arguments lack their \"(\"");
        if (in.Peek().Is("(") && !in.Peek().follows_blank) {
            in.Take();
            macro.arguments.emplace();
            while (!in.Accept(")")) {
                macro.arguments->push_back(in.ExpectWord().text);
                if (!in.Peek().Is(")")) in.Expect(",");
            }
        }
        int depth = 0;
        while (!in.AtEnd()) {
            Token& token = macro.body.emplace_back(in.Take());
            token.macro_file = token.file;
            token.macro_line = token.line;
            depth += DepthChange(token);
        }
        if (depth != 0 && result_.remark.empty())
            result_.remark = "; " + EffectFault(name, "the brackets of this macro don't close each other").line;
    }

    // "name" or <name>: there is one place for both.
    static Token TakeFileName(TokenCursor& in) {
        Token name = in.Take();
        if (name.Is("<")) {
            const char* const start = in.Peek().text.data();
            while (!in.AtEnd() && !in.Peek().Is(">")) in.Take();
            name.text = {start, in.Peek().text.data()};
            in.Expect(">");
        } else if (name.kind != Token::Kind::String) {
            throw EffectFault(name, "expected a file name in quotes");
        }
        return name;
    }

    void Include(const Token& name, int depth) {
        if (depth >= kMaxNesting || ++include_count_ > kMaxIncludes) throw EffectFault(name, "too many includes");
        std::optional<std::string> text = includes_ ? includes_->Read(name.text) : std::nullopt;
        if (!text) throw EffectFault(name, "the file cannot be read");
        ReadFile(name.text, result_.included.emplace_back(std::move(*text)), depth + 1);
    }

    // Appends the token, or what it stands for, as if written at `place`. A macro takes its arguments from `in`.
    void Expand(const Token& token, TokenCursor& in, const Token& place, std::vector<Token>& out, int depth) {
        const auto found = token.kind == Token::Kind::Word ? macros_.find(token.text) : macros_.end();
        if (found == macros_.end() || found->second.expanding || (found->second.arguments && !in.Peek().Is("("))) {
            out.push_back(token);
            out.back().file = place.file;
            out.back().line = place.line;
            if (in.Peek().Is("<")) JoinType(out.back(), in);
            return;
        }
        if (depth >= kMaxNesting) throw EffectFault(place, "macros are nested too deeply");
        Macro& macro = found->second;
        std::vector<Token> body = macro.arguments ? FillIn(macro, ReadArguments(in, place, depth), place) : macro.body;
        body.push_back({});
        const size_t first = out.size();
        macro.expanding = true;
        for (TokenCursor parts(body); !parts.AtEnd();) {
            const Token& part = parts.Take();
            Visit(part, place);
            Expand(part, parts, place, out, depth + 1);
        }
        macro.expanding = false;
        if (out.size() > first) out[first].follows_blank = token.follows_blank;
    }

    // "vector<float, 3>" is "float3", and "matrix<float, 4, 3>" is "float4x3".
    void JoinType(Token& type, TokenCursor& in) {
        if (!type.Is("vector") && !type.Is("matrix")) return;
        TokenCursor ahead = in;
        ahead.Expect("<");
        std::string joined(ahead.Take().text);
        for (const char* between = ""; ahead.Accept(",") && ahead.Peek().kind == Token::Kind::Number; between = "x")
            joined.append(between).append(ahead.Take().text);
        if (!ahead.Accept(">")) return;
        type.text = result_.included.emplace_back(std::move(joined));
        in = ahead;
    }

    // Each with its own macros filled in already.
    std::vector<std::vector<Token>> ReadArguments(TokenCursor& in, const Token& place, int depth) {
        std::vector<std::vector<Token>> arguments(1);
        const Token& bracket = in.Peek();
        in.Expect("(");
        for (int open = 0; open > 0 || !in.Peek().Is(")");) {
            if (in.AtEnd()) throw EffectFault(bracket, "the macro's brackets are never closed");
            const Token& token = in.Take();
            Visit(token, place);
            open += token.Is("(") - token.Is(")");
            if (open == 0 && token.Is(",")) {
                arguments.emplace_back();
            } else {
                Expand(token, in, place, arguments.back(), depth + 1);
            }
        }
        in.Expect(")");
        return arguments;
    }

    std::vector<Token> FillIn(const Macro& macro, const std::vector<std::vector<Token>>& arguments,
                              const Token& place) {
        const bool none = macro.arguments->empty() && arguments.size() == 1 && arguments[0].empty();
        if (!none && arguments.size() != macro.arguments->size())
            throw EffectFault(place, "the macro takes another number of arguments");
        std::vector<Token> filled;
        for (size_t i = 0; i < macro.body.size(); ++i) {
            // "##" makes one word of two.
            const bool joins =
                !filled.empty() && i + 2 < macro.body.size() && macro.body[i].Is("#") && macro.body[i + 1].Is("#");
            if (joins) i += 2;
            const Token& token = macro.body[i];
            const auto name = std::ranges::find(*macro.arguments, token.text);
            const bool is_argument = token.kind == Token::Kind::Word && name != macro.arguments->end();
            const std::vector<Token> text =
                is_argument ? arguments[name - macro.arguments->begin()] : std::vector<Token>{token};
            for (size_t n = 0; n < text.size(); ++n) {
                if (n == 0 && joins) {
                    filled.back().text =
                        result_.included.emplace_back(std::string(filled.back().text).append(text[0].text));
                } else {
                    filled.push_back(text[n]);
                    if (n == 0) filled.back().follows_blank = token.follows_blank;
                }
            }
        }
        return filled;
    }

    const EffectIncludes* includes_;
    std::map<std::string_view, Macro> macros_;
    size_t visited_ = 0;
    size_t bytes_visited_ = 0;
    size_t include_count_ = 0;
    TokenList result_;
};

}  // namespace

EffectFault::EffectFault(const Token& place, std::string_view problem) {
    line.append(place.file).append(", line ").append(std::to_string(place.line));
    if (place.kind != Token::Kind::End) {
        line += ", \"";
        for (const char c : place.text.substr(0, kMaxQuotedLength)) line += c >= ' ' && c <= '~' ? c : '?';
        line += '"';
    }
    line.append(": ").append(problem);
    if (place.macro_line > 0 && (place.macro_line != place.line || place.macro_file != place.file))
        line.append(", by the macro in ").append(place.macro_file).append(", line " + std::to_string(place.macro_line));
}

double NumberOf(const Token& token) {
    if (token.kind != Token::Kind::Number) throw EffectFault(token, "expected a number");
    const char* first = token.text.data();
    const char* last = first + token.text.size();
    double value = 0;
    std::from_chars_result parsed;
    if (token.text.starts_with("0x") || token.text.starts_with("0X")) {
        uint32_t word = 0;
        parsed = std::from_chars(first + 2, last, word, 16);
        value = word;
    } else {
        if (std::string_view("fFhHuUlL").find(token.text.back()) != std::string_view::npos) --last;
        parsed = std::from_chars(first, last, value);
    }
    if (parsed.ec != std::errc() || parsed.ptr != last) throw EffectFault(token, "not a number");
    return value;
}

bool IsWhole(const Token& number) {
    return str_PrefixNoCase(number.text, "0x") || number.text.find_first_of(".eEfFhH") == std::string_view::npos;
}

int ComponentsOf(const Token& type) {
    if (type.kind != Token::Kind::Word) return 0;
    for (const std::string_view number : {"float", "half", "double", "int", "bool"}) {
        const std::optional<std::string_view> size = str_PrefixNoCase(type.text, number);
        if (!size) continue;
        if (size->empty()) return 1;
        if (size->size() == 1 && size->front() >= '1' && size->front() <= '4') return size->front() - '0';
    }
    return 0;
}

const Token& ArgumentName(Code argument) {
    const auto ends = [](const Token& token) { return token.Is(":") || token.Is("=") || token.Is("["); };
    const auto end = std::ranges::find_if(argument, ends);
    return end == argument.begin() ? *argument.data() : *(end - 1);
}

int DepthChange(const Token& token) {
    if (token.Is("(") || token.Is("{") || token.Is("[")) return 1;
    return token.Is(")") || token.Is("}") || token.Is("]") ? -1 : 0;
}

void OpenBrackets::Note(const Token& token) {
    if (DepthChange(token) > 0) open_.push_back(&token);
    if (open_.size() > kMaxOpenBrackets) throw EffectFault(token, "too many brackets are open");
    if (DepthChange(token) >= 0) return;
    const auto is_closed = [&](const Token* open) { return token.Is(open->Is("(") ? ")" : open->Is("{") ? "}" : "]"); };
    // A "}" ends more than a "(" could hold, so of these two the "(" is wrong.
    if (open_.empty() || (!token.Is("}") && std::ranges::none_of(open_, is_closed)))
        throw EffectFault(token, "no bracket is open for it");
    if (!is_closed(open_.back())) throw EffectFault(*open_.back(), "no bracket closes it");
    open_.pop_back();
}

std::vector<Code> TakeList(TokenCursor& in, std::string_view last_bracket) {
    std::vector<Code> items;
    OpenBrackets open;
    for (const Token* start = &in.Peek(); !in.AtEnd() && !in.Peek().Is(";"); in.Take()) {
        const Token& token = in.Peek();
        const bool ends = open.None() && token.Is(last_bracket);
        if (ends || (open.None() && token.Is(","))) {
            if (&token != start || !ends || !items.empty()) items.emplace_back(start, &token);
            start = &token + 1;
        }
        if (ends) break;
        open.Note(token);
    }
    in.Expect(last_bracket);
    return items;
}

bool TokenCursor::Accept(std::string_view word_or_symbol) {
    if (!Peek().Is(word_or_symbol)) return false;
    Take();
    return true;
}

// What lacks at the end of a line, a file or a macro lacks there, and not where the text goes on.
void TokenCursor::Miss(const std::string& what) const {
    const auto place = [](const Token& t) { return std::tie(t.file, t.line, t.macro_file, t.macro_line); };
    if (last_ && place(*last_) != place(*next_)) throw EffectFault(*last_, "expected " + what + " behind it");
    throw EffectFault(*next_, "expected " + what);
}

void TokenCursor::Expect(std::string_view symbol) {
    if (!Accept(symbol)) Miss("\"" + std::string(symbol) + "\"");
}

const Token& TokenCursor::ExpectWord() {
    if (Peek().kind != Token::Kind::Word) Miss("a name");
    return Take();
}

TokenList Preprocess(const EffectSource& source) { return Preprocessor(source).TakeResult(); }

}  // namespace gfx

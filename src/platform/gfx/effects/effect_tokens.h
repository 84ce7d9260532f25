// platform/gfx/effects/effect_tokens.h
//
// The first step of reading an effect: its text is cut into tokens, comments are dropped, and the preprocessor's
// directives are carried out. Used by the effect reader, and by the compiler of its functions.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gfx/effects/effect.h"

namespace gfx {

struct Token {
    enum class Kind : uint8_t { Word, Number, String, Symbol, End };

    Kind kind = Kind::End;
    bool starts_line = false;
    bool follows_blank = false;
    std::string_view text;  // of a string: what stands between the quotes
    std::string_view file;  // for a macro's tokens, file and line are where it was used
    int line = 0;
    int macro_line = 0;  // of a macro's token: where the macro says it
    std::string_view macro_file;

    bool Is(std::string_view word_or_symbol) const { return kind != Kind::String && text == word_or_symbol; }
};

using Code = std::span<const Token>;

// The first fault ends the reading. It is thrown up to Effect::Create and never leaves it.
struct EffectFault {
    EffectFault(const Token& place, std::string_view problem);
    std::string line;  // `stone.fx, line 12, "ZEnabel": unknown state`
};

// Decimal, with or without a fraction, an exponent and a closing "f" or "u"; or hexadecimal after "0x".
double NumberOf(const Token& token);

// A number without a fraction, by how it is written: "7" and "0x7F", but not "7.0" or "7f".
bool IsWhole(const Token& number);

// "float" and "int" have one component, "half3" has three; 0 for a word that names no number or vector.
int ComponentsOf(const Token& type);

// Of "in float4 place : POSITION" it is "place".
const Token& ArgumentName(Code argument);

// Walks over tokens whose last one is an End, and stays on that.
class TokenCursor {
public:
    explicit TokenCursor(std::span<const Token> tokens) : next_(tokens.data()) {}

    const Token& Peek() const { return *next_; }
    bool AtEnd() const { return next_->kind == Token::Kind::End; }
    const Token& Take() { return AtEnd() ? *next_ : *(last_ = next_++); }

    // Takes the next token if it is this one.
    bool Accept(std::string_view word_or_symbol);

    // These take the next token, which must be the one asked for.
    void Expect(std::string_view symbol);
    const Token& ExpectWord();

private:
    [[noreturn]] void Miss(const std::string& what) const;

    const Token* next_;
    const Token* last_ = nullptr;  // that was taken
};

// 1 for a bracket that opens, -1 for one that closes, 0 for all else.
int DepthChange(const Token& token);

// Those brackets that a text has opened so far, and not closed.
class OpenBrackets {
public:
    bool None() const { return open_.empty(); }
    // To be called with each token. Throws when it closes another bracket than the last one, or none.
    void Note(const Token& token);

private:
    std::vector<const Token*> open_;
};

// Takes what stands between brackets, of which the first is taken already, and cuts it at its commas.
std::vector<Code> TakeList(TokenCursor& in, std::string_view last_bracket = ")");

struct TokenList {
    std::vector<Token> tokens;
    std::deque<std::string> included;  // the tokens point into these, and into the source
    std::string remark;                // to any fault in them: what may be behind it
};

TokenList Preprocess(const EffectSource& source);

}  // namespace gfx

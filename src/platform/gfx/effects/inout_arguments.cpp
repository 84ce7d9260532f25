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

// An argument is `inout` also when it says "in out".
int WaysIn(const Token& token) {
    if (token.Is("inout")) return kIn | kOut;
    return token.Is("in") ? kIn : token.Is("out") ? kOut : 0;
}

// "float v", and not "v.x".
bool IsDeclared(Code argument) {
    return argument.size() > 1 && argument[0].kind == Token::Kind::Word && argument[1].kind == Token::Kind::Word;
}

class Rewriter {
public:
    Rewriter(Code code, const HighLevelSource& source) {
        while (source.text.find(own_) != source.text.npos) own_ += '_';
        FindDoubled(code);
        doubled_.erase(source.function);  // which the card calls
        if (!doubled_.empty()) Write(code);
    }

    // Empty when no function has such an argument.
    std::string TakeText() { return text_.empty() ? "" : indices_ + text_; }

private:
    using Places = std::set<size_t>;

    void FindDoubled(Code code) {
        struct List {
            std::string_view function;
            size_t place = 0;
            int ways = 0;
        };
        std::vector<List> open(1);
        std::string_view last;
        for (const Token& token : code) {
            if (DepthChange(token) > 0) open.push_back({last});
            if (DepthChange(token) < 0 && open.size() > 1) open.pop_back();
            List& list = open.back();
            if (token.Is(",")) list = {list.function, list.place + 1};
            list.ways |= WaysIn(token);
            if (list.ways == (kIn | kOut)) doubled_[list.function].insert(list.place);
            last = token.text;
        }
    }

    void Write(Code code) {
        for (TokenCursor in(code); &in.Peek() != code.data() + code.size();) {
            const Token& token = in.Take();
            Put(token);
            if (token.Is("{")) text_ += std::exchange(copies_, "");
            if (token.Is(";")) copies_.clear();
            if (again_ && token.Is("[") && !(in.Peek().kind == Token::Kind::Number && (&token + 2)->Is("]"))) {
                TakeList(in, "]");
                WriteIndex({&token + 1, &in.Peek() - 1});
            } else if (const auto found = doubled_.find(token.text); found != doubled_.end() && in.Accept("(")) {
                WriteArguments(TakeList(in), found->second);
            }
        }
    }

    void WriteArguments(std::span<const Code> arguments, const Places& doubled) {
        const bool are_declared = std::ranges::any_of(arguments, IsDeclared);
        Add("(");
        for (size_t i = 0; i < arguments.size(); ++i) {
            if (i > 0) Add(",");
            if (!doubled.contains(i)) {
                Write(arguments[i]);
            } else if (are_declared) {
                DeclareTwice(arguments[i]);
            } else {
                GiveTwice(arguments[i]);
            }
        }
        Add(")");
    }

    // What another function of that name has in the place of an `inout` argument is doubled as well.
    void DeclareTwice(Code argument) {
        const Token& name = ArgumentName(argument);
        const bool has_name = argument.size() > 1 && WaysIn(*(&name - 1)) == 0;
        int ways = 0;
        std::string again;
        for (const Token& token : argument) {
            ways |= WaysIn(token);
            if (WaysIn(token) == 0) {
                Put(token, has_name && &token == &name ? own_ : "");
                again.append(" ").append(token.text);
            } else if (WaysIn(token) & kOut) {
                again += " out";
            }
        }
        text_ += "," + again;
        if (has_name && ways & kOut) copies_.append(name.text).append("=" + own_).append(name.text).append(";");
    }

    void GiveTwice(Code argument) {
        std::string again;
        std::string* const outer = std::exchange(again_, &again);
        Write(argument);
        again_ = outer;
        if (outer) *outer += again;
        Add("," + again);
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

    void Put(const Token& token, std::string_view prefix = "") {
        for (; line_ < token.line; ++line_) text_ += '\n';
        if (token.follows_blank) Add(" ");
        Add(prefix);
        Add(token.text);
    }

    void Add(std::string_view text) {
        text_ += text;
        if (again_) *again_ += text;
    }

    std::string own_{kOwnPrefix};                 // the author's names don't begin with it
    std::map<std::string_view, Places> doubled_;  // by the function's name
    std::string text_, indices_;
    std::string copies_;            // with which the function begins that is being declared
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

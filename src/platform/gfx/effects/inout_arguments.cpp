// platform/gfx/effects/inout_arguments.cpp
#include "platform/gfx/effects/inout_arguments.h"

#include <algorithm>
#include <map>
#include <set>

#include "platform/gfx/effects/effect_tokens.h"
#include "platform/gfx/effects/placed_text.h"

namespace gfx {
namespace {

using Words = std::set<std::string_view>;

// What numbers the variables of a text are made of: "float", "int", "uint" or "bool". Those of one name, in two blocks,
// may be of two kinds.
class NumberKinds {
public:
    explicit NumberKinds(Code code) {
        std::vector<const Token*> types(1);  // of what is being declared within each of the open brackets
        for (const Token& token : code) {
            if (DepthChange(token) > 0) types.push_back(nullptr);
            if (DepthChange(token) < 0) types.pop_back();
            if (token.Is(";")) types.back() = nullptr;
            const Token& next = *(&token + 1);
            if (next.kind != Token::Kind::Word || (&next + 1)->kind == Token::Kind::Word) continue;
            if (token.kind == Token::Kind::Word) types.back() = &token;
            if (types.back() && (&token == types.back() || token.Is(","))) kinds_[next.text].merge(Of(*types.back()));
        }
    }

    // Of a type, for which the text may have a name of its own. A structure has none.
    Words Of(const Token& type) const {
        if (const auto known = kinds_.find(type.text); known != kinds_.end()) return known->second;
        const std::string_view kind = type.text.substr(0, type.text.find_last_not_of("1234x") + 1);
        return {kind == "half" ? "float" : kind};
    }

    // Of a variable or a part of one, as in "lamp.places[i].xy".
    Words Of(Code variable) const {
        Words kinds;
        int depth = 0;
        for (const Token& token : variable) {
            depth += token.Is("[") - token.Is("]");
            const auto known = kinds_.find(token.text);
            if (depth == 0 && known != kinds_.end()) kinds.insert(known->second.begin(), known->second.end());
        }
        return kinds;
    }

private:
    std::map<std::string_view, Words> kinds_ = {{"struct", {}}};
};

// "float v", and not "v.x".
bool IsDeclared(Code argument) {
    return argument.size() > 1 && argument[0].kind == Token::Kind::Word && argument[1].kind == Token::Kind::Word;
}

// It may be written "in out".
bool IsInout(Code argument) {
    const auto has = [&](std::string_view word) {
        return std::ranges::any_of(argument, [&](const Token& token) { return token.Is(word); });
    };
    return has("inout") || (has("in") && has("out"));
}

class Rewriter {
public:
    explicit Rewriter(Code code) : kinds_(code) {
        FindFunctions(code);
        Write(code);
    }

    // Empty when nothing has to be written in another way.
    std::string TakeText() { return is_changed_ ? indices_ + text_ : ""; }

private:
    using Arguments = std::map<size_t, Words>;  // those that are `inout`, and their kinds

    // Blocks call functions, and don't declare any.
    void FindFunctions(Code code) {
        int depth = 0;
        for (const Token& token : code) {
            if (depth == 0 && token.Is("(")) {
                TokenCursor in(Code(&token + 1, 1));
                const std::vector<Code> arguments = TakeList(in);
                for (size_t i = 0; i < arguments.size(); ++i)
                    if (IsInout(arguments[i]))
                        functions_[(&token - 1)->text][i].merge(kinds_.Of(*(&ArgumentName(arguments[i]) - 1)));
            }
            depth += DepthChange(token);
        }
    }

    void Write(Code code) {
        int depth = 0;
        for (TokenCursor in(code); &in.Peek() != code.data() + code.size();) {
            const Token& token = in.Take();
            if (const auto function = functions_.find(token.text); function != functions_.end() && in.Peek().Is("(")) {
                TokenCursor behind = in;
                behind.Take();
                const std::vector<Code> arguments = TakeList(behind);
                if (std::ranges::any_of(arguments, IsDeclared)) {
                    MakeCompanion(token, arguments, function->second);
                } else if (IsConverted(arguments, function->second)) {
                    Call(token, arguments, function->second);
                    in = behind;
                    continue;
                }
            }
            Put(token, token.text);
            depth += DepthChange(token);
            if (depth > 0 || companion_.empty()) continue;
            if (token.Is(";")) text_ += companion_ + ";";
            if (token.Is("}")) text_ += companion_ + body_;
            if (token.Is(";") || token.Is("}")) companion_.clear();
        }
    }

    // Or may be. What is given twice without need means the same.
    bool IsConverted(std::span<const Code> arguments, const Arguments& inout) const {
        return std::ranges::any_of(inout, [&](const auto& argument) {
            Words kinds = argument.second;
            if (argument.first < arguments.size()) kinds.merge(kinds_.Of(arguments[argument.first]));
            return kinds.size() > 1;
        });
    }

    // "inout float v" becomes "float own_0, out float v". What another function of that name has in its place is
    // doubled as well.
    void MakeCompanion(const Token& name, std::span<const Code> arguments, const Arguments& inout) {
        std::string given, steps;
        companion_.assign((&name - 1)->text).append(" ").append(kOwnPrefix).append(name.text);
        for (size_t i = 0; i < arguments.size(); ++i) {
            const Token& argument = ArgumentName(arguments[i]);
            const std::string own = std::string(kOwnPrefix) + std::to_string(i);
            companion_ += i == 0 ? "(" : ",";
            given.append(i == 0 ? "" : ",").append(argument.text);
            if (inout.contains(i)) {
                for (const Token& token : arguments[i])
                    if (!token.Is("in") && !token.Is("out") && !token.Is("inout"))
                        companion_.append(" ").append(&token == &argument ? own : token.text);
                companion_ += ",";
                if (IsInout(arguments[i])) steps.append(argument.text).append("=" + own + ";");
            }
            for (const Token& token : arguments[i])
                if (!token.Is("in")) companion_.append(" ").append(token.Is("inout") ? "out" : token.text);
        }
        companion_ += ")";
        body_ = "{" + steps + ((&name - 1)->Is("void") ? "" : "return ");
        body_.append(name.text).append("(" + given + ");}");
    }

    void Call(const Token& name, std::span<const Code> arguments, const Arguments& inout) {
        is_changed_ = true;
        Put(name, std::string(kOwnPrefix).append(name.text));
        for (size_t i = 0; i < arguments.size(); ++i) {
            text_ += i == 0 ? "(" : ",";
            if (inout.contains(i)) {
                GiveTwice(arguments[i]);
            } else {
                Write(arguments[i]);
            }
        }
        text_ += ")";
    }

    // What is in brackets may count, and counts once: "all[Next()]" becomes "all[own_1=(Next())],all[own_1]".
    void GiveTwice(Code variable) {
        std::string again;
        for (TokenCursor in(variable); &in.Peek() != variable.data() + variable.size();) {
            const Token& token = in.Take();
            Put(token, token.text);
            again.append(token.text);
            if (!token.Is("[") || (in.Peek().kind == Token::Kind::Number && (&token + 2)->Is("]"))) continue;
            TakeList(in, "]");
            const std::string index = std::string(kOwnPrefix) + std::to_string(++index_count_);
            indices_ += "static int " + index + ";";
            text_ += index + "=(";
            Write({&token + 1, &in.Peek() - 1});
            text_ += ")]";
            again += index + "]";
        }
        text_ += "," + again;
    }

    void Put(const Token& token, std::string_view text) {
        for (; line_ < token.line; ++line_) text_ += '\n';
        if (token.follows_blank) text_ += ' ';
        text_ += text;
    }

    const NumberKinds kinds_;
    std::map<std::string_view, Arguments> functions_;
    std::string text_, indices_;
    std::string companion_, body_;  // of the function that is being written
    int line_ = 1;
    int index_count_ = 0;
    bool is_changed_ = false;
};

}  // namespace

std::string WithWaysBack(const std::string& text) {
    if (text.find("inout") == text.npos && text.find("in out") == text.npos) return text;
    try {
        const TokenList list = Preprocess({.text = text});
        const std::string changed = Rewriter(Code(list.tokens).first(list.tokens.size() - 1)).TakeText();
        return changed.empty() ? text : changed;
    } catch (const EffectFault&) {
        return text;  // only the start of one: of that the compiler is asked, too
    }
}

}  // namespace gfx

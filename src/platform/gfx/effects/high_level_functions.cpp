// platform/gfx/effects/high_level_functions.cpp
#include "platform/gfx/effects/high_level_functions.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/text/strings.h"
#include "platform/gfx/effects/placed_text.h"
#include "platform/gfx/effects/text_cursor.h"

namespace gfx {
namespace {

constexpr std::string_view kQualifiers[] = {"const",     "static",       "uniform",        "extern",
                                            "shared",    "volatile",     "inline",         "precise",
                                            "row_major", "column_major", "nointerpolation"};

// The registers hold floats, and keep them. So whole numbers and truth values, and what functions write to, lie there
// under their name with this behind it, and the functions get a copy.
constexpr std::string_view kStoredSuffix = "_stored";

constexpr std::string_view kEntryName = "EntryWithItsValues";
// The compiler takes what the first value of a "static" calls for calls by the function before it, and leaves out the
// functions that the entry doesn't reach. So an empty one stands before each such value, and the entry calls it.
constexpr std::string_view kCallerName = "CallerOfFirstValue";

// For the shaders of one effect: the game waits for them. Most take hundredths of a second.
constexpr std::chrono::seconds kMostWork(20);

struct Profile {
    ShaderModel model;
    int version;
};

// "vs_1_1" to "ps_3_0". What a card of that version could not do is not asked.
Profile ProfileOf(const Token& token) {
    const std::string name = str_LowerCopy(token.text);
    TextCursor in{name};
    const bool vertex = in.Take("vs_");
    if (vertex || in.Take("ps_")) {
        const std::optional<int> version = in.TakeNumber<int>();
        if (version && *version >= 1 && *version <= 3 && in.Take("_") && !in.AtEnd())
            return {vertex ? ShaderModel::HighLevelVertex : ShaderModel::HighLevelPixel, *version};
    }
    throw EffectFault(token, "expected a version from vs_1_1 to ps_3_0");
}

struct Function {
    Code result, semantic;  // "float4", ": COLOR"
    std::vector<Code> arguments;
};

Function Dissect(Code code) {
    const auto bracket = std::ranges::find_if(code, [](const Token& token) { return token.Is("("); });
    Function function = {{code.begin(), bracket - 1}};
    TokenCursor in(std::span(bracket + 1, code.end()));
    function.arguments = TakeList(in);
    const Code rest = code.subspan(&in.Peek() - code.data());
    function.semantic = {rest.begin(), std::ranges::find_if(rest, [](const Token& token) { return token.Is("{"); })};
    return function;
}

// More than the word: within functions, something may be called so.
bool IsTechniqueNext(TokenCursor in) {
    if (!str_EqualNoCase(in.Take().text, "technique")) return false;
    return in.Peek().Is("{") || (in.Take().kind == Token::Kind::Word && (in.Peek().Is("{") || in.Peek().Is("<")));
}

bool IsUniform(Code argument) {
    return std::ranges::any_of(argument, [](const Token& token) { return token.Is("uniform"); });
}

// "uniform bool lit = true" has one.
Code FirstValueOf(Code argument) {
    const auto equals = std::ranges::find_if(argument, [](const Token& token) { return token.Is("="); });
    return argument.subspan(std::min<size_t>(equals - argument.begin() + 1, argument.size()));
}

// "int(Steps_stored)", and for an array "{int(Steps_stored[0]), int(Steps_stored[1])}".
std::string Convert(const std::string& type, const std::string& stored, std::span<const int> lengths) {
    if (lengths.empty()) return type + "(" + stored + ")";
    std::string list;
    for (int i = 0; i < lengths[0]; ++i)
        list += (i == 0 ? "{" : ", ") + Convert(type, stored + "[" + std::to_string(i) + "]", lengths.subspan(1));
    return list + "}";
}

// A function that takes what the card supplies, and calls the named one with the values as well, after the callers.
void AddEntry(PlacedText& text, const Token& name, const Function& function, std::span<const Code> values,
              const std::string& callers) {
    text.Add(function.result);
    text.Add(std::string(kEntryName) + "(");
    bool first = true;
    for (const Code argument : function.arguments) {
        if (IsUniform(argument)) continue;
        if (!std::exchange(first, false)) text.Add(",");
        text.Add(argument);
    }
    text.Add(")");
    text.Add(function.semantic);
    const bool answers = std::ranges::none_of(function.result, [](const Token& token) { return token.Is("void"); });
    text.Add("{ " + callers + (answers ? "return " : "") + std::string(name.text) + "(");
    for (size_t i = 0, next = 0; i < function.arguments.size(); ++i) {
        if (i > 0) text.Add(",");
        if (!IsUniform(function.arguments[i])) {
            text.Add(FreeName(ArgumentName(function.arguments[i]).text));
            continue;
        }
        const Code value = next < values.size() ? values[next++] : FirstValueOf(function.arguments[i]);
        if (value.empty()) throw EffectFault(name, "the function needs a value for each uniform argument");
        text.Add(value.size() == 3 && value[0].Is("<") ? value.subspan(1, 1) : value);
    }
    text.Add("); }\n");
}

}  // namespace

bool HighLevelFunctions::IsNext(TokenCursor in) {
    bool is_static = false;
    while (std::ranges::any_of(kQualifiers, [&](std::string_view word) { return in.Peek().Is(word); }))
        is_static |= in.Take().Is("static");
    if (is_static || in.Peek().Is("struct") || in.Peek().Is("typedef")) return true;
    return in.Take().kind == Token::Kind::Word && in.Take().kind == Token::Kind::Word && in.Peek().Is("(");
}

void HighLevelFunctions::Read(TokenCursor& in) {
    const Token* const start = &in.Peek();
    const Token* function = nullptr;  // its name
    bool has_value = false;
    for (OpenBrackets open;;) {
        if (in.AtEnd() || IsTechniqueNext(in)) {
            Token place = *start;
            place.macro_line = 0;  // the fault is not in that
            throw EffectFault(place, "what begins here never ends");
        }
        const Token& token = in.Take();
        if (token.kind == Token::Kind::Word) words_.insert(token.text);
        has_value |= token.Is("=");
        if (open.None() && token.Is("(") && !has_value) function = &token - 1;
        open.Note(token);
        TokenCursor ahead = in;
        if (open.None() && !function && token.Is("}") && ahead.Take().kind == Token::Kind::Word &&
            ahead.Peek().kind == Token::Kind::Word)
            throw EffectFault(in.Peek(), "expected \";\" before it");
        if (open.None() && (token.Is(";") || (function && token.Is("}")))) break;
    }
    const Code code(start, &in.Peek());
    if (!known_.insert(code).second) return;
    code_.push_back(code);
    if (function) {
        Code& known = functions_[function->text];
        if (known.empty() || known.back().Is(";")) known = code;
        TokenCursor arguments(Code(function + 2, &in.Peek()));
        written_.AddFunction(function->text, TakeList(arguments));
    }
    written_.Read(code);
}

void HighLevelFunctions::AddSampler(std::string_view name, std::string_view type, int stage) {
    samplers_.push_back({name, type, stage});
}

// A plain "sampler" is of the kind that the functions read it as.
std::string_view HighLevelFunctions::SamplerTypeOf(const Sampler& sampler) const {
    if (str_EqualNoCase(sampler.type, "samplerCUBE")) return "samplerCUBE";
    if (str_EqualNoCase(sampler.type, "sampler3D")) return "sampler3D";
    if (!str_EqualNoCase(sampler.type, "sampler")) return "sampler2D";
    for (const Code code : code_) {
        for (size_t i = 2; i < code.size(); ++i) {
            if (!code[i].Is(sampler.name) || !code[i - 1].Is("(")) continue;
            if (code[i - 2].text.starts_with("texCUBE")) return "samplerCUBE";
            if (code[i - 2].text.starts_with("tex3D")) return "sampler3D";
        }
    }
    return "sampler2D";
}

std::string HighLevelFunctions::DeclareParameters(const Words& mentioned) const {
    std::string block, converted;
    int next_register = 0;
    for (const auto& [name, number, shape, lengths, is_const] : parameters_) {
        if (!mentioned.contains(name)) continue;
        std::string size = shape.rows > 1 ? std::to_string(shape.rows) + "x" : "";
        if (shape.rows > 1 || shape.columns > 1) size += std::to_string(shape.columns);
        std::string count;
        for (const int length : lengths) count += "[" + std::to_string(length) + "]";
        std::string stored(name);
        const std::string type = FreeName(std::string(number) + size);
        if (!type.starts_with("float") || FreeName(name) != name || (written_.Contains(name) && !is_const)) {
            stored += kStoredSuffix;
            converted.append("static " + type + " ").append(FreeName(name)).append(count + " = ");
            converted += Convert(type, stored, lengths) + ";\n";
        }
        block += "float" + size + " " + stored + count + " : packoffset(c" + std::to_string(next_register) + ");\n";
        next_register += shape.elements * (shape.rows > 1 ? shape.columns : 1);
    }
    return block.empty() ? "" : "cbuffer Parameters {\n" + block + "};\n" + converted;
}

std::string HighLevelFunctions::DeclareSamplers(const Words& mentioned) const {
    std::string text;
    for (const Sampler& sampler : samplers_)
        if (mentioned.contains(sampler.name))
            text.append(SamplerTypeOf(sampler)).append(" ").append(sampler.name) += ";\n";
    return text;
}

Code HighLevelFunctions::FindFunction(const Token& name) const {
    const auto found = functions_.find(name.text);
    if (found == functions_.end() || !found->second.back().Is("}")) throw EffectFault(name, "unknown function");
    return found->second;
}

bool HighLevelFunctions::CallsInFirstValue(Code code) const {
    if (code.back().Is("}")) return false;  // a function
    const auto value = std::ranges::find_if(code, [](const Token& token) { return token.Is("="); });
    const auto is_call = [&](const Token& token, const Token& next) {
        return next.Is("(") && (functions_.contains(token.text) || !FunctionsThatItLacks({token.text}).empty());
    };
    return std::adjacent_find(value, code.end(), is_call) != code.end();
}

CompiledShader HighLevelFunctions::Compile(TokenCursor& in, CompiledShaders* compiled) {
    const std::chrono::nanoseconds start = WorkSoFar();
    const Profile profile = ProfileOf(in.Take());
    const Token& name = in.ExpectWord();
    const Function function = Dissect(FindFunction(name));
    in.Expect("(");
    const std::vector<Code> values = TakeList(in);

    Words mentioned = words_;
    for (const Code value : values)
        for (const Token& token : value) mentioned.insert(token.text);

    PlacedText text(IsVertexModel(profile.model));
    text.Add(DeclareParameters(mentioned) + DeclareSamplers(mentioned));
    text.Add(FunctionsThatItLacks(words_));
    std::string callers;
    for (size_t i = 0; i < code_.size(); ++i) {
        if (CallsInFirstValue(code_[i])) {
            const std::string caller = std::string(kCallerName) + std::to_string(i) + "()";
            text.Add("void " + caller + " {}\n");
            callers += caller + "; ";
        }
        text.Add(code_[i]);
    }
    const bool needs_entry = !callers.empty() || std::ranges::any_of(function.arguments, IsUniform);
    if (needs_entry) AddEntry(text, name, function, values, callers);

    HighLevelSource source = {profile.model, profile.version, text.Text(),
                              std::string(needs_entry ? kEntryName : name.text)};
    for (const Sampler& sampler : samplers_)
        if (mentioned.contains(sampler.name)) source.samplers.push_back({std::string(sampler.name), sampler.stage});
    try {
        CompiledShader shader = compiled ? compiled->Get(source) : CompilingChild().Compile(source);
        work_ += WorkSoFar() - start;
        if (work_ > kMostWork) throw EffectFault(name, "the effect's shaders take too long to compile");
        for (CompiledShader::Constant& constant : shader.constants)
            if (constant.name.ends_with(kStoredSuffix))
                constant.name.resize(constant.name.size() - kStoredSuffix.size());
        return shader;
    } catch (HighLevelFault& fault) {
        if (fault.word.starts_with(kOwnPrefix))  // and not as the author knows it
            fault.word.erase(0, fault.word.find_first_not_of("_0123456789", kOwnPrefix.size()));
        const Token* const place = text.PlaceOf(fault.line);
        Token named = place ? *place : name;
        const auto is_there = [&](const Token& token) {
            return token.kind != Token::Kind::End && token.line == place->line && token.file == place->file;
        };
        for (const Token* word = place; word && is_there(*word); ++word)
            if (word->Is(fault.word)) throw EffectFault(*word, fault.problem);
        named.macro_line = 0;
        if (!fault.word.empty()) {
            named.text = fault.word;
        } else if (place) {
            named.kind = Token::Kind::End;  // the line is known, the word is not
        }
        throw EffectFault(named, fault.problem);
    }
}

}  // namespace gfx

// platform/gfx/effects/high_level_functions.cpp
#include "platform/gfx/effects/high_level_functions.h"

#include <algorithm>
#include <utility>

#include "core/text/strings.h"
#include "platform/gfx/effects/text_cursor.h"

namespace gfx {
namespace {

using Code = std::span<const Token>;

constexpr std::string_view kQualifiers[] = {"const",     "static",       "uniform",        "extern",
                                            "shared",    "volatile",     "inline",         "precise",
                                            "row_major", "column_major", "nointerpolation"};

// Whole numbers and truth values lie in the registers as floats, under their name with this behind it.
constexpr std::string_view kStoredSuffix = "_stored";
constexpr std::string_view kEntryName = "EntryWithItsValues";

// What stands before several elements is written again for each. Some of that within one another would fill the memory.
constexpr size_t kMostText = 4 << 20;

// Functions of the language that the compiler lacks or gets wrong, and by what name it is given others for them.
struct OwnFunction {
    std::string_view name, own_name, text;
};
constexpr OwnFunction kOwnFunctions[] = {
    // There are no textures of one dimension: the middle of a flat one serves.
    {"tex1D", "SampleLine", "float4 SampleLine(sampler2D s, float place) { return tex2D(s, float2(place, 0.5)); }\n"},
    {"noise", "Noise", ""},  // it knows this one and falls over it, but an author's own is welcome
    // The compiler's multiplies by the power.
    {"lit", "LitShares",
     "float4 LitShares(float light, float middle, float power) {"
     " return float4(1, max(light, 0), min(light, middle) < 0 ? 0 : pow(middle, power), 1); }\n"},
    // The card's language has these two only in later versions.
    {"ldexp", "Scaled", "#define Scaled(number, power) ((number) * exp2(power))\n"},
    {"frexp", "Mantissa",
     "float Mantissa(float number, out float power) {"
     " power = number == 0 ? 0 : floor(log2(abs(number))) + 1; return number * exp2(-power); }\n"},
};

// The compiler keeps these words for later versions of the language. Authors may call their things so.
constexpr std::string_view kLaterWords[] = {"Buffer", "layout", "line", "linear", "point", "triangle"};

std::string FreeName(std::string_view name) {
    // Cards of that time knew no finer numbers than floats.
    if (name.starts_with("double") && name.find_first_not_of("1234x", 6) == std::string_view::npos)
        return std::string(name).replace(0, 6, "float");
    const bool taken = std::ranges::find(kLaterWords, name) != std::end(kLaterWords);
    return std::string(name) + (taken ? "_" : "");
}

std::string NameForCompiler(const Token& token) {
    const auto own = std::ranges::find(kOwnFunctions, token.text, &OwnFunction::name);
    return own != std::end(kOwnFunctions) && (&token + 1)->Is("(") ? std::string(own->own_name) : FreeName(token.text);
}

int DepthChange(const Token& token) {
    if (token.Is("(") || token.Is("{") || token.Is("[")) return 1;
    return token.Is(")") || token.Is("}") || token.Is("]") ? -1 : 0;
}

// Takes what stands between brackets, of which the first is taken already, and cuts it at its commas.
std::vector<Code> TakeList(TokenCursor& in, std::string_view last_bracket = ")") {
    std::vector<Code> items;
    int depth = 0;
    for (const Token* start = &in.Peek(); !in.AtEnd(); in.Take()) {
        const Token& token = in.Peek();
        const bool ends = depth == 0 && token.Is(last_bracket);
        if (ends || (depth == 0 && token.Is(","))) {
            if (&token != start || !ends || !items.empty()) items.emplace_back(start, &token);
            start = &token + 1;
        }
        if (ends) break;
        depth += DepthChange(token);
    }
    in.Expect(last_bracket);
    return items;
}

// "_41_42_43" or "_m30_m31_m32" are several elements of a matrix. Empty for any other word.
std::vector<std::string_view> ElementsIn(std::string_view word) {
    const size_t length = word.starts_with("_m") ? 4 : 3;
    std::vector<std::string_view> elements;
    while (word.size() >= length && word[0] == '_' && str_IsDigit(word[length - 2]) && str_IsDigit(word[length - 1])) {
        elements.push_back(word.substr(0, length));
        word.remove_prefix(length);
    }
    if (!word.empty() || elements.size() < 2) elements.clear();
    return elements;
}

// The vector behind an "=" of which an array is made, as skinning files want it: "float w[4] = (float[4])weights".
Code VectorForArray(const Token& token, Code code) {
    if (!token.Is("=") || &token - code.data() < 5 || &code.back() - &token < 7) return {};
    const auto is_size = [&](int at) {
        return (&token + at)->Is("[") && (&token + at + 1)->kind == Token::Kind::Number && (&token + at + 2)->Is("]");
    };
    if (!is_size(-3) || !(&token + 1)->Is("(") || !is_size(3) || !(&token + 6)->Is(")")) return {};
    if (NumberOf(*(&token + 4)) > 4) return {};
    const Token *const start = &token + 7, *end = start;
    for (int depth = 0; end <= &code.back() && depth + DepthChange(*end) >= 0; depth += DepthChange(*end++))
        if (depth == 0 && (end->Is(",") || end->Is(";"))) break;
    return {start, end};
}

// The type of what is declared before the token. It stands before the first name only, and nowhere else do two words
// meet: "float2 a[2] = {1, 0, 0, 1}, b[2] =". Null when nothing is declared there.
const Token* TypeBefore(const Token& end, Code code) {
    int depth = 0;
    for (const Token* token = &end - 1; token > code.data() && depth >= 0 && !token->Is(";"); --token) {
        depth -= DepthChange(*token);
        if (depth == 0 && token->kind == Token::Kind::Word && (token - 1)->kind == Token::Kind::Word) return token - 1;
    }
    return nullptr;
}

struct Table {
    std::vector<Code> numbers;
    int size = 0;  // of each vector
    const Token* end = nullptr;
};

// Authors copy tables of vectors that are one list of numbers: "float2 taps[2] = {1, 0, 0, 1}". Answers the one behind
// an "="; one without numbers when none is there.
Table FlatTable(const Token& token, Code code) {
    const ptrdiff_t before = &token - code.data();
    if (!token.Is("=") || before < 4 || !(&token - 1)->Is("]")) return {};
    const Token* bracket = &token - 2;
    while (bracket - code.data() > 2 && !bracket->Is("[")) --bracket;
    const Token* const type = (bracket - 1)->kind == Token::Kind::Word ? TypeBefore(*bracket, code) : nullptr;
    Table table = {.size = type ? ComponentsOf(*type) : 0};
    TokenCursor in(code.subspan(before + 1));
    if (table.size < 2 || !in.Accept("{")) return {};
    const Token& first = in.Peek().Is("-") ? *(&in.Peek() + 1) : in.Peek();
    table.numbers = TakeList(in, "}");
    table.end = &in.Peek();
    if (!table.numbers.empty() && table.numbers.back().empty()) table.numbers.pop_back();  // a last comma

    // What begins with a name may be a list of whole vectors: then the array's length tells.
    const Token& length = *(bracket + 1);
    const size_t count = table.numbers.size();
    const bool is_flat = first.kind == Token::Kind::Number ||
                         (length.kind == Token::Kind::Number && count == NumberOf(length) * table.size);
    return is_flat && count % table.size == 0 ? table : Table();
}

// Remembers, for each line of the text, where in the effect it comes from.
class PlacedText {
public:
    void Add(std::string_view generated) {
        for (const char letter : generated) {
            text_ += letter;
            if (letter == '\n') places_.push_back(nullptr);
        }
    }

    void Add(Code code) {
        const Token *last = nullptr, *next = code.data();
        for (const Token& token : code) {
            if (&token < next) continue;
            if (text_.size() > kMostText) throw EffectFault(token, "the effect is too long");
            if (!last || token.line != last->line || token.file != last->file) {
                Add("\n");
                places_.back() = &token;
            } else if (last->text.data() + last->text.size() != token.text.data()) {
                text_ += ' ';  // also between what only macros have brought together: "-" and "-1"
            }
            FindOperand(token, last);
            const std::vector<std::string_view> elements = ElementsIn(token.text);
            if (last && last->Is(".") && !elements.empty()) {
                TakeElements(elements);
            } else if (!token.Is("uniform")) {  // the compiler would not convert what such an argument is given
                text_ += NameForCompiler(token);
            }
            last = &token;
            if (const Code vector = VectorForArray(token, code); !vector.empty()) {
                AddElements(vector, FreeName((&token + 2)->text), static_cast<int>(NumberOf(*(&token + 4))));
                next = &vector.back() + 1;
                last = nullptr;  // what follows has a place of its own again
            }
            if (const Table table = FlatTable(token, code); !table.numbers.empty()) {
                AddTable(table);
                next = table.end;
                last = nullptr;
            }
        }
        Add("\n");
    }

    const std::string& Text() const { return text_; }
    const Token* PlaceOf(int line) const {  // null for a generated one
        return line > 0 && line <= std::ssize(places_) ? places_[line - 1] : nullptr;
    }

private:
    // The compiler wants them one by one: "{((float2)(v))[0],((float2)(v))[1]}".
    void AddElements(Code vector, const std::string& type, int count) {
        for (int i = 0; i < count; ++i) {
            Add((i == 0 ? "{((" : ",((") + type + std::to_string(count) + ")(");
            Add(vector);
            Add("))[" + std::to_string(i) + "]");
        }
        Add("}");
    }

    // The compiler wants the vectors apart: "{{1, 0}, {0, 1}}".
    void AddTable(const Table& table) {
        for (size_t i = 0; i < table.numbers.size(); ++i) {
            Add(i == 0 ? "{{" : i % table.size == 0 ? "},{" : ",");
            Add(table.numbers[i]);
        }
        Add("}}");
    }

    // Called before each token is added: keeps `operand_` where that begins of which a "." behind it would take a part.
    void FindOperand(const Token& token, const Token* last) {
        const bool goes_on = last && (last->kind == Token::Kind::Word || last->Is(")") || last->Is("]"));
        if (DepthChange(token) > 0) {
            open_.push_back(goes_on ? operand_ : text_.size());
        } else if (DepthChange(token) < 0 && !open_.empty()) {
            operand_ = open_.back();
            open_.pop_back();
        } else if (!token.Is(".") && !(last && last->Is("."))) {
            operand_ = text_.size();
        }
    }

    // The compiler takes one element at a time: "World._41_42" becomes "World[3].xy", which may also be written to, and
    // "World._11_22" becomes "float2(World._11,World._22)".
    void TakeElements(std::span<const std::string_view> elements) {
        const char first = elements[0].starts_with("_m") ? '0' : '1';
        const auto row_of = [&](std::string_view element) { return element[element.size() - 2]; };
        const auto is_elsewhere = [&](std::string_view element) { return row_of(element) != row_of(elements[0]); };
        if (std::ranges::none_of(elements, is_elsewhere)) {
            text_.resize(text_.rfind('.'));
            text_.append("[").append(std::to_string(row_of(elements[0]) - first)).append("].");
            for (const std::string_view element : elements) text_ += "xyzw"[(element.back() - first) & 3];
            return;
        }
        const std::string operand = text_.substr(operand_);
        text_.insert(operand_, "float" + std::to_string(elements.size()) + "(");
        text_ += elements[0];
        for (const std::string_view element : elements.subspan(1)) Add("," + operand + std::string(element));
        text_ += ")";
    }

    std::string text_;
    std::vector<const Token*> places_ = {nullptr};
    size_t operand_ = 0;
    std::vector<size_t> open_;  // the operands before the brackets that are open
};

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
    const Token* const semantic = &in.Peek();
    while (!in.Peek().Is("{")) in.Take();
    function.semantic = {semantic, &in.Peek()};
    return function;
}

bool IsUniform(Code argument) {
    return std::ranges::any_of(argument, [](const Token& token) { return token.Is("uniform"); });
}

// "in float4 place : POSITION" has the name "place".
std::string_view NameOf(Code argument) {
    std::string_view name;
    for (const Token& token : argument) {
        if (token.Is(":") || token.Is("=") || token.Is("[")) break;
        name = token.text;
    }
    return name;
}

// A function that takes what the card supplies, and calls the named one with the values as well.
void AddEntry(PlacedText& text, const Token& name, const Function& function, std::span<const Code> values) {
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
    text.Add(std::string(answers ? "{ return " : "{ ").append(name.text) + "(");
    for (size_t i = 0, next = 0; i < function.arguments.size(); ++i) {
        if (i > 0) text.Add(",");
        if (!IsUniform(function.arguments[i])) {
            text.Add(FreeName(NameOf(function.arguments[i])));
            continue;
        }
        if (next == values.size()) throw EffectFault(name, "the function needs a value for each uniform argument");
        const Code value = values[next++];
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
    bool is_function = false;
    for (int depth = 0;;) {
        const Token& token = in.Take();
        if (token.kind == Token::Kind::End) throw EffectFault(*start, "what begins here never ends");
        if (token.kind == Token::Kind::Word) words_.insert(token.text);
        is_function |= depth == 0 && token.Is("(");
        depth += DepthChange(token);
        if (depth < 0) throw EffectFault(token, "no bracket is open for it");
        TokenCursor ahead = in;
        if (depth == 0 && !is_function && token.Is("}") && ahead.Take().kind == Token::Kind::Word &&
            ahead.Peek().kind == Token::Kind::Word)
            throw EffectFault(in.Peek(), "expected \";\" before it");
        if (depth == 0 && (token.Is(";") || (is_function && token.Is("}")))) break;
    }
    code_.emplace_back(start, &in.Peek());
}

void HighLevelFunctions::AddParameter(std::string_view name, std::string_view number, const ParameterShape& shape) {
    parameters_.push_back({name, number, shape});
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
    for (const auto& [name, number, shape] : parameters_) {
        if (!mentioned.contains(name)) continue;
        std::string size = shape.rows > 1 ? std::to_string(shape.rows) + "x" : "";
        if (shape.rows > 1 || shape.columns > 1) size += std::to_string(shape.columns);
        const std::string count = shape.elements > 1 ? "[" + std::to_string(shape.elements) + "]" : "";
        std::string stored(name);
        if (number != "float" || FreeName(name) != name) {
            stored += kStoredSuffix;
            const std::string type = std::string(number) + size;
            converted.append("static " + type + " ").append(FreeName(name)).append(count + " = ");
            if (shape.elements == 1) converted += type + "(" + stored + ");\n";
            for (int i = 0; shape.elements > 1 && i < shape.elements; ++i)
                converted += (i == 0 ? "{" : ", ") + type + "(" + stored + "[" + std::to_string(i) + "])";
            if (shape.elements > 1) converted += "};\n";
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

HighLevelFunctions::Code HighLevelFunctions::FindFunction(const Token& name) const {
    for (const Code code : code_)
        for (size_t i = 0; i + 1 < code.size() && !code[i].Is("{") && !code[i].Is("="); ++i)
            if (code[i].Is(name.text) && code[i + 1].Is("(") && code.back().Is("}")) return code;
    throw EffectFault(name, "unknown function");
}

CompiledShader HighLevelFunctions::Compile(TokenCursor& in, CompiledShaders* compiled) const {
    const Profile profile = ProfileOf(in.Take());
    const Token& name = in.ExpectWord();
    const Function function = Dissect(FindFunction(name));
    in.Expect("(");
    const std::vector<Code> values = TakeList(in);

    Words mentioned = words_;
    for (const Code value : values)
        for (const Token& token : value) mentioned.insert(token.text);

    PlacedText text;
    text.Add(DeclareParameters(mentioned) + DeclareSamplers(mentioned));
    for (const OwnFunction& own : kOwnFunctions)
        if (words_.contains(own.name)) text.Add(own.text);
    for (const Code code : code_) text.Add(code);
    const bool has_values = std::ranges::any_of(function.arguments, IsUniform);
    if (has_values) AddEntry(text, name, function, values);

    HighLevelSource source = {profile.model, profile.version, text.Text(),
                              std::string(has_values ? kEntryName : name.text)};
    for (const Sampler& sampler : samplers_)
        if (mentioned.contains(sampler.name)) source.samplers.push_back({std::string(sampler.name), sampler.stage});
    try {
        CompiledShader shader = compiled ? compiled->Get(source) : CompilingChild().Compile(source);
        for (CompiledShader::Constant& constant : shader.constants)
            if (constant.name.ends_with(kStoredSuffix))
                constant.name.resize(constant.name.size() - kStoredSuffix.size());
        return shader;
    } catch (const HighLevelFault& fault) {
        const Token* const place = text.PlaceOf(fault.line);
        Token named = place ? *place : name;
        if (!fault.word.empty()) {
            named.text = fault.word;
        } else if (place) {
            named.kind = Token::Kind::End;  // the line is known, the word is not
        }
        throw EffectFault(named, fault.problem);
    }
}

}  // namespace gfx

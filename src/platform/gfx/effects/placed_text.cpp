// platform/gfx/effects/placed_text.cpp
#include "platform/gfx/effects/placed_text.h"

#include <algorithm>

#include "core/text/strings.h"

namespace gfx {
namespace {

// What stands before several elements is written again for each. Some of that within one another would fill the memory.
constexpr size_t kMostText = 4 << 20;

// Functions of the language that the compiler lacks or gets wrong, and by what name it is given others for them. An
// author's own things must not have that name.
struct OwnFunction {
    std::string_view name, own_name, text;
    std::string_view for_vectors = "";  // given for each size, which stands for the "#"
};
constexpr OwnFunction kOwnFunctions[] = {
    // There are no textures of one dimension: the middle of a flat one serves.
    {"tex1D", "own_tex1D", "float4 own_tex1D(sampler2D s, float place) { return tex2D(s, float2(place, 0.5)); }\n",
     "float4 own_tex1D(sampler2D s, float# place) { return own_tex1D(s, place.x); }\n"},
    {"noise", "own_noise", ""},  // it knows this one and falls over it, but an author's own is welcome
    // The compiler's multiplies by the power.
    {"lit", "own_lit",
     "float4 own_lit(float light, float middle, float power) {"
     " return float4(1, max(light, 0), min(light, middle) < 0 ? 0 : pow(middle, power), 1); }\n"},
    // The card's language has these two only in later versions.
    {"ldexp", "own_ldexp", "#define own_ldexp(number, power) ((number) * exp2(power))\n"},
    {"frexp", "own_frexp",
     "float own_frexp(float number, out float power) {"
     " power = number == 0 ? 0 : floor(log2(abs(number))) + 1; return number * exp2(-power); }\n"},
    // The compiler's take vectors only. The last argument lets an author's own functions go first.
    {"any", "own_any", "bool own_any(bool v, int own = 0) { return v; }\n",
     "bool own_any(bool# v, int own = 0) { return any(v); }\n"},
    {"all", "own_all", "bool own_all(bool v, int own = 0) { return v; }\n",
     "bool own_all(bool# v, int own = 0) { return all(v); }\n"},
    // Under its name, or the compiler would not know the value of a constant in advance. It then turns no whole numbers
    // into fractions by itself.
    {"normalize", "normalize", "float normalize(float v, int own = 0) { return sign(v); }\n",
     "float# normalize(int# v, int own = 0) { return normalize(float#(v)); }\n"},
    // The compiler's gives the whole part as a fraction only.
    {"modf", "own_modf", "float own_modf(float v, out float whole, int own = 0) { return modf(v, whole); }\n",
     "float# own_modf(float# v, out float# whole, int own = 0) { return modf(v, whole); }\n"},
};

// Write a vector's numbers to several variables.
constexpr std::string_view kOwnParts =
    "void own_parts(out float a, out float b, float2 v) { a = v.x; b = v.y; }"
    "void own_parts(out float a, out float2 b, float3 v) { a = v.x; b = v.yz; }"
    "void own_parts(out float2 a, out float b, float3 v) { a = v.xy; b = v.z; }"
    "void own_parts(out float a, out float3 b, float4 v) { a = v.x; b = v.yzw; }"
    "void own_parts(out float2 a, out float2 b, float4 v) { a = v.xy; b = v.zw; }"
    "void own_parts(out float3 a, out float b, float4 v) { a = v.xyz; b = v.w; }"
    "void own_parts(out float a, out float b, out float c, float3 v) { a = v.x; b = v.y; c = v.z; }"
    "void own_parts(out float a, out float b, out float2 c, float4 v) { a = v.x; b = v.y; c = v.zw; }"
    "void own_parts(out float a, out float2 b, out float c, float4 v) { a = v.x; b = v.yz; c = v.w; }"
    "void own_parts(out float2 a, out float b, out float c, float4 v) { a = v.xy; b = v.z; c = v.w; }"
    "void own_parts(out float a, out float b, out float c, out float d, float4 v) { a = v.x; b = v.y; c = v.z; d = "
    "v.w; }";

// The compiler keeps these words for later versions of the language. Authors may call their things so.
constexpr std::string_view kLaterWords[] = {"Buffer", "centroid", "layout",   "line", "linear",
                                            "point",  "snorm",    "triangle", "unorm"};

// Newer names of semantics. The compiler would take them for the card's own variables.
struct NewerName {
    std::string_view name, for_vertices, for_pixels;
};
constexpr NewerName kNewerNames[] = {
    {"SV_Position", "POSITION", "VPOS"}, {"SV_Target", "COLOR", "COLOR"}, {"SV_Depth", "DEPTH", "DEPTH"}};

// Cards of that time had no halves of their own: "0.5h" is 0.5. And the compiler makes a matrix of fractions only, so
// the 0 of "(float4x4)0" is "0.".
std::string NumberForCompiler(const Token& token, const Token* last) {
    std::string number(token.text);
    const bool is_whole = IsWhole(token);
    if (!is_whole && std::string_view("fFhH").find(number.back()) != std::string_view::npos) number.pop_back();
    const bool fills_matrix = last && last->Is(")") && (last - 1)->text.find('x') != std::string_view::npos &&
                              (last - 2)->Is("(") && (last - 1)->kind == Token::Kind::Word;
    return std::ranges::all_of(number, str_IsDigit) && (!is_whole || fills_matrix) ? number + "." : number;
}

std::string NameForCompiler(const Token& token, bool for_vertices) {
    for (const NewerName& newer : kNewerNames)
        if (const std::optional<std::string_view> number = str_PrefixNoCase(token.text, newer.name))
            return std::string(for_vertices ? newer.for_vertices : newer.for_pixels).append(*number);
    const auto own = std::ranges::find(kOwnFunctions, token.text, &OwnFunction::name);
    return own != std::end(kOwnFunctions) && (&token + 1)->Is("(") ? std::string(own->own_name) : FreeName(token.text);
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

struct Table {
    std::vector<Code> numbers;
    std::vector<size_t> groups;  // how many numbers make a vector, and each of the arrays within the table
    const Token* end = nullptr;
};

// "float2" has two, "float2x2" four. 0 for a word that names no such type.
size_t NumbersOf(const Token& type) {
    const std::string_view size = type.text.substr(type.text.find_last_not_of("1234x") + 1);
    return size.size() == 3 ? (size[0] - '0') * (size[2] - '0') : ComponentsOf(type);
}

// Authors copy tables that are one list of numbers: "float2 taps[2] = {1, 0, 0, 1}". Answers the one behind an "=";
// one without numbers when none is there. `type` is that of what is declared, if anything is.
Table FlatTable(const Token& token, Code code, const Token* type) {
    const ptrdiff_t before = &token - code.data();
    TokenCursor in(code.subspan(before + 1));
    if (!type || NumbersOf(*type) == 0) return {};
    if (!token.Is("=") || before < 4 || !(&token - 1)->Is("]") || !in.Accept("{")) return {};
    std::vector<const Token*> lengths;  // the last one first
    const Token* at = &token - 1;
    while (at - code.data() > 2 && at->Is("]")) {
        while (at - code.data() > 2 && !at->Is("[")) --at;
        lengths.push_back(at-- + 1);
    }
    const Token& first = in.Peek().Is("-") ? *(&in.Peek() + 1) : in.Peek();
    Table table = {.numbers = TakeList(in, "}")};
    table.end = &in.Peek();
    if (!table.numbers.empty() && table.numbers.back().empty()) table.numbers.pop_back();  // a last comma

    const size_t count = table.numbers.size();
    size_t size = NumbersOf(*type);
    if (size > 1) table.groups.push_back(size);
    for (const Token* const length : std::span(lengths).first(lengths.size() - 1)) {
        if (length->kind != Token::Kind::Number || size * NumberOf(*length) > count) return {};
        table.groups.push_back(size *= NumberOf(*length));
    }
    // What begins with a name may be a list of whole vectors: then the array's length tells.
    const Token& length = *lengths.back();
    const bool is_flat =
        first.kind == Token::Kind::Number || (length.kind == Token::Kind::Number && count == NumberOf(length) * size);
    return is_flat && !table.groups.empty() && size > 0 && count % size == 0 ? table : Table();
}

// Of "float4(a, b)", to which an author may write: 4. 0 for any other operand.
int SizeOfParts(std::string_view operand) {
    if (operand.find_last_not_of(" \n") != operand.find_last_of(')')) return 0;
    const int size =
        ComponentsOf({.kind = Token::Kind::Word, .text = operand.substr(0, operand.find_first_of(" \n("))});
    return size > 1 ? size : 0;
}

// What counts, or calls a function, would do it again.
bool MustStandOnce(std::string_view operand) {
    if (SizeOfParts(operand) > 0) operand.remove_prefix(operand.find('(') + 1);
    return operand.find('(') != operand.npos || operand.find("++") != operand.npos ||
           operand.find("--") != operand.npos;
}

}  // namespace

std::string FreeName(std::string_view name) {
    // Cards of that time knew no finer numbers than floats, and the compiler knows no matrices of others.
    const size_t letters = name.find_last_not_of("1234x") + 1;
    const std::string_view number = name.substr(0, letters), size = name.substr(letters);
    if (number == "double" || (size.size() == 3 && (number == "int" || number == "bool" || number == "uint")))
        return "float" + std::string(size);
    const bool taken = std::ranges::find(kLaterWords, name) != std::end(kLaterWords);
    return std::string(name) + (taken ? "_" : "");
}

std::string FunctionsThatItLacks(const std::set<std::string_view>& words) {
    std::string text;
    for (const OwnFunction& own : kOwnFunctions) {
        if (!words.contains(own.name)) continue;
        text += own.text;
        for (const char* const size : {"2", "3", "4"}) {
            std::string function(own.for_vectors);
            str_Replace(function, "#", size);
            text += function;
        }
    }
    return text;
}

void PlacedText::Add(std::string_view generated) {
    for (const char letter : generated) {
        text_ += letter;
        if (letter == '\n') places_.push_back(nullptr);
    }
}

void PlacedText::Add(Code code) {
    const Token* last = nullptr;  // also behind an assignment: what follows then has a place of its own again
    for (const Token* next = code.data(); next < code.data() + code.size();) {
        const Token& token = *next;
        if (text_.size() > kMostText) throw EffectFault(token, "the effect is too long");
        Separate(token, last);
        EndValues(token);
        next = AddAssignment(token, code);
        if (next != &token) {
            last = nullptr;
            continue;
        }
        FindOperand(token, last);
        FindType(token, last);
        const std::vector<std::string_view> elements = ElementsIn(token.text);
        if (last && last->Is(".") && !elements.empty()) {
            TakeElements(elements);
        } else if (token.kind == Token::Kind::Number) {
            text_ += NumberForCompiler(token, last);
        } else if (!token.Is("uniform")) {  // the compiler would not convert what such an argument is given
            text_ += NameForCompiler(token, for_vertices_);
        }
        last = next++;
    }
    Add("\n");
}

std::string PlacedText::Text() const { return std::string(writes_parts_ ? kOwnParts : "") + text_; }

const Token* PlacedText::PlaceOf(int line) const {
    return line > 0 && line <= std::ssize(places_) ? places_[line - 1] : nullptr;
}

// Each token stands in the line that it comes from, or the compiler's faults would be said to lie elsewhere.
void PlacedText::Separate(const Token& token, const Token* last) {
    if (!last || token.line != last->line || token.file != last->file) {
        Add("\n");
        places_.back() = &token;
    } else if (last->text.data() + last->text.size() != token.text.data()) {
        text_ += ' ';  // also between what only macros have brought together: "-" and "-1"
    }
}

void PlacedText::FindOperand(const Token& token, const Token* last) {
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

// It stands before the first name only, and nowhere else do two words meet: "float2 a[2] = {1, 0, 0, 1}, b[2] =".
void PlacedText::FindType(const Token& token, const Token* last) {
    if (!last) return;
    if (token.kind == Token::Kind::Word && last->kind == Token::Kind::Word) type_ = last;
    if (token.Is("}") && last->Is(";")) type_ = nullptr;  // that of a structure's last member
}

// Where the compiler would refuse an assignment, or make it otherwise than the language. Answers the token behind what
// is done with: this one when it is to be added as it is.
const Token* PlacedText::AddAssignment(const Token& token, Code code) {
    const bool calculates =
        token.kind == Token::Kind::Symbol && std::string_view("+-*/%").find(token.text) != std::string_view::npos;
    const Token& equals = *(&token + calculates);
    if (!equals.Is("=") || (&equals + 1)->Is("=")) return &token;
    if (const Token* const behind = AddArray(token, code)) return behind;

    const std::string operand = text_.substr(operand_);
    const int parts = SizeOfParts(operand);
    if (calculates ? MustStandOnce(operand) : parts == 0) return &token;
    // It writes to one vector at a time: "float4(a, b) = value" becomes "own_parts(a, b, (float4)(value))".
    if (parts > 0) {
        text_[text_.find_last_of(')')] = ',';
        text_.replace(operand_, operand.find_first_of(" \n("), "own_parts");
        writes_parts_ = true;
    }
    // If n is a whole number, "n *= 0.5" must not make one of the 0.5 first: it becomes "n = n * ((0.5))".
    if (calculates) {
        Add((parts > 0 ? "" : "=") + operand);
        text_.append(token.text);
    } else {
        text_ += "(float" + std::to_string(parts) + ")";
    }
    text_ += parts > 0 ? "(" : "((";
    values_.push_back({.brackets = open_.size()});
    return &equals + 1;
}

// Several may end at once: "a *= b *= 2;". In "lit ? a *= 2 : 0" the ":" ends one, in "a *= lit ? 2 : 1" it doesn't.
void PlacedText::EndValues(const Token& token) {
    const auto is_in_value = [&] { return !values_.empty() && values_.back().brackets == open_.size(); };
    if (token.Is("?") && is_in_value()) ++values_.back().choices;
    if (!token.Is(";") && !token.Is(",") && !token.Is(":") && DepthChange(token) >= 0) return;
    for (; is_in_value(); values_.pop_back()) {
        if (token.Is(":") && values_.back().choices-- > 0) return;
        text_ += "))";
    }
}

// What an array starts with. Null when the compiler takes it as it is.
const Token* PlacedText::AddArray(const Token& equals, Code code) {
    if (const Code vector = VectorForArray(equals, code); !vector.empty()) {
        AddElements(vector, FreeName((&equals + 2)->text), static_cast<int>(NumberOf(*(&equals + 4))));
        return &vector.back() + 1;
    }
    const Table table = FlatTable(equals, code, type_);
    if (table.numbers.empty()) return nullptr;
    AddTable(table.numbers, table.groups);
    return table.end;
}

// The compiler wants them one by one: "{((float2)(v))[0],((float2)(v))[1]}".
void PlacedText::AddElements(Code vector, const std::string& type, int count) {
    for (int i = 0; i < count; ++i) {
        Add((i == 0 ? "={((" : ",((") + type + std::to_string(count) + ")(");
        Add(vector);
        Add("))[" + std::to_string(i) + "]");
    }
    Add("}");
}

// The compiler wants the groups apart: "{{1, 0}, {0, 1}}".
void PlacedText::AddTable(std::span<const Code> numbers, std::span<const size_t> groups) {
    for (size_t i = 0; i < numbers.size(); ++i) {
        const size_t count = std::ranges::count_if(groups, [&](size_t size) { return i % size == 0; });
        Add((i == 0 ? "={" : std::string(count, '}') + ",") + std::string(count, '{'));
        Add(numbers[i]);
    }
    Add(std::string(groups.size() + 1, '}'));
}

// The compiler takes one element at a time: "World._41_42" becomes "World[3].xy", which may also be written to, and
// "World._11_22" becomes "float2(World._11,World._22)".
void PlacedText::TakeElements(std::span<const std::string_view> elements) {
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

}  // namespace gfx

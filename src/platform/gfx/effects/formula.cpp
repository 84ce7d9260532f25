// platform/gfx/effects/formula.cpp
#include "platform/gfx/effects/formula.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "core/text/strings.h"
#include "platform/gfx/effects/effect_states.h"

namespace gfx {

// An operator or a function of the language.
struct FormulaRule {
    using Value = Formula::Value;

    // These calculate component by component.
    constexpr FormulaRule(std::string_view name, double (*one)(double)) : name(name), takes(1), one(one) {}
    constexpr FormulaRule(std::string_view name, double (*two)(double, double), int precedence = 0)
        : name(name), takes(2), precedence(precedence), two(two) {}
    constexpr FormulaRule(std::string_view name, double (*three)(double, double, double))
        : name(name), takes(3), three(three) {}
    // This needs the vectors as a whole, of which `width` components count. The result is as wide when its own width is
    // 0.
    constexpr FormulaRule(std::string_view name, int takes, int result_width, Value (*whole)(const Value*, int width))
        : name(name), takes(takes), result_width(result_width), whole(whole) {}

    Value Apply(const Value* from, int width) const {
        if (whole) return whole(from, width);
        Value value;
        for (size_t i = 0; i < value.size(); ++i)
            value[i] = takes == 1   ? one(from[0][i])
                       : takes == 2 ? two(from[0][i], from[1][i])
                                    : three(from[0][i], from[1][i], from[2][i]);
        return value;
    }

    std::string_view name;
    int takes;
    int precedence = 0;  // of an operator between two: the higher, the closer it binds
    int result_width = 0;
    double (*one)(double) = nullptr;
    double (*two)(double, double) = nullptr;
    double (*three)(double, double, double) = nullptr;
    Value (*whole)(const Value*, int) = nullptr;
};

namespace {

using Value = Formula::Value;

constexpr int kMaxNesting = 32;
constexpr size_t kMaxSteps = 256;

constexpr int kSum = 9, kProduct = 10;  // precedences

Value Filled(double number) { return {number, number, number, number}; }

double Dot(const Value& a, const Value& b, int width) {
    return std::inner_product(a.begin(), a.begin() + width, b.begin(), 0.0);
}

// a + b * factor
Value Sum(Value a, const Value& b, double factor) {
    for (size_t i = 0; i < a.size(); ++i) a[i] += b[i] * factor;
    return a;
}

double Length(const Value& a, int width) { return std::sqrt(Dot(a, a, width)); }

// clang-format off
constexpr FormulaRule kRules[] = {
    // What stands between two values comes first, and what has two characters before what it begins with.
    {"||", [](double a, double b) -> double { return a != 0 || b != 0; }, 1},
    {"&&", [](double a, double b) -> double { return a != 0 && b != 0; }, 2},
    {"==", [](double a, double b) -> double { return a == b; }, 6},
    {"!=", [](double a, double b) -> double { return a != b; }, 6},
    {"<=", [](double a, double b) -> double { return a <= b; }, 7},
    {">=", [](double a, double b) -> double { return a >= b; }, 7},
    {"<<", [](double a, double b) -> double { return WordOf(a) << (WordOf(b) & 31); }, 8},
    {">>", [](double a, double b) -> double { return WordOf(a) >> (WordOf(b) & 31); }, 8},
    {"<", [](double a, double b) -> double { return a < b; }, 7},
    {">", [](double a, double b) -> double { return a > b; }, 7},
    {"|", [](double a, double b) -> double { return WordOf(a) | WordOf(b); }, 3},
    {"^", [](double a, double b) -> double { return WordOf(a) ^ WordOf(b); }, 4},
    {"&", [](double a, double b) -> double { return WordOf(a) & WordOf(b); }, 5},
    {"+", [](double a, double b) { return a + b; }, kSum},
    {"-", [](double a, double b) { return a - b; }, kSum},
    {"*", [](double a, double b) { return a * b; }, kProduct},
    {"/", [](double a, double b) { return b != 0 ? a / b : 0; }, kProduct},
    {"%", std::fmod, kProduct},
    {"?", [](double a, double b, double c) { return a != 0 ? b : c; }},
    {"-", [](double a) { return -a; }},
    {"!", [](double a) -> double { return a == 0; }},
    {"~", [](double a) -> double { return ~WordOf(a); }},

    {"int", std::trunc}, {"bool", [](double a) -> double { return a != 0; }},
    {"abs", std::fabs}, {"sign", [](double a) -> double { return (a > 0) - (a < 0); }},
    {"ceil", std::ceil}, {"floor", std::floor}, {"round", std::round}, {"trunc", std::trunc},
    {"frac", [](double a) { return a - std::floor(a); }}, {"fmod", std::fmod},
    {"min", std::fmin}, {"max", std::fmax},
    {"clamp", [](double a, double least, double most) { return std::fmin(std::fmax(a, least), most); }},
    {"saturate", [](double a) { return std::fmin(std::fmax(a, 0), 1); }},
    {"lerp", [](double a, double b, double share) { return a + (b - a) * share; }},
    {"step", [](double edge, double a) -> double { return a >= edge; }},
    {"smoothstep", [](double from, double to, double a) {
         const double share = std::fmin(std::fmax((a - from) / (to - from), 0), 1);
         return share * share * (3 - 2 * share);
     }},
    {"sqrt", std::sqrt}, {"rsqrt", [](double a) { return 1 / std::sqrt(a); }},
    {"pow", std::pow}, {"ldexp", [](double a, double power) { return a * std::exp2(power); }},
    {"exp", std::exp}, {"exp2", std::exp2}, {"log", std::log}, {"log2", std::log2}, {"log10", std::log10},
    {"sin", std::sin}, {"cos", std::cos}, {"tan", std::tan}, {"asin", std::asin}, {"acos", std::acos},
    {"atan", std::atan}, {"atan2", std::atan2}, {"sinh", std::sinh}, {"cosh", std::cosh}, {"tanh", std::tanh},
    {"degrees", [](double a) { return a * (180 / std::numbers::pi); }},
    {"radians", [](double a) { return a * (std::numbers::pi / 180); }},

    {"all", 1, 1, [](const Value* a, int width) { return Filled(std::count(a->begin(), a->begin() + width, 0) == 0); }},
    {"any", 1, 1, [](const Value* a, int width) { return Filled(std::count(a->begin(), a->begin() + width, 0) < width); }},
    {"dot", 2, 1, [](const Value* a, int width) { return Filled(Dot(a[0], a[1], width)); }},
    {"length", 1, 1, [](const Value* a, int width) { return Filled(Length(*a, width)); }},
    {"distance", 2, 1, [](const Value* a, int width) { return Filled(Length(Sum(a[0], a[1], -1), width)); }},
    {"normalize", 1, 0, [](const Value* a, int width) {
         const double length = Length(*a, width);
         return length > 0 ? Sum({}, *a, 1 / length) : Value{};
     }},
    {"reflect", 2, 0, [](const Value* a, int width) { return Sum(a[0], a[1], -2 * Dot(a[0], a[1], width)); }},
    {"cross", 2, 3, [](const Value* a, int) {
         const Value &b = a[0], &c = a[1];
         return Value{b[1] * c[2] - b[2] * c[1], b[2] * c[0] - b[0] * c[2], b[0] * c[1] - b[1] * c[0]};
     }},
};
// clang-format on

bool Suits(const ParameterShape& shape, StateType type) {
    const bool is_numbers = shape.kind == ParameterShape::Kind::Numbers;
    const bool is_vector = is_numbers && shape.rows == 1 && shape.elements == 1;
    switch (type) {
        case StateType::Word:
        case StateType::Float: return shape == ParameterShape{};
        case StateType::Color: return is_vector && shape.columns != 2;
        case StateType::Vector: return is_vector;
        case StateType::Registers: return is_numbers;
        case StateType::Matrix: return is_numbers && shape.rows > 1 && shape.elements == 1;
        case StateType::Texture: return shape.kind == ParameterShape::Kind::Texture;
        default: return false;
    }
}

constexpr FormulaRule kComponent = {
    "[", 2, 1, [](const Value* a, int width) { return Filled(a[0][std::min<size_t>(WordOf(a[1][0]), width - 1)]); }};

// A packed colour as its shares.
constexpr FormulaRule kUnpack = {"", 1, 4, [](const Value* a, int) {
                                     const ColorF color = ToColorF(WordOf(a[0][0]));
                                     return Value{color.r, color.g, color.b, color.a};
                                 }};

// Of whole numbers they make whole ones, as all operators do.
constexpr std::string_view kWholeFunctions[] = {"-", "~", "abs", "clamp", "max", "min"};

constexpr std::pair<std::string_view, double> kWords[] = {{"true", 1}, {"false", 0}, {"null", 0}};

const FormulaRule& RuleOf(std::string_view name, int takes) {
    return *std::ranges::find_if(kRules, [&](const FormulaRule& r) { return r.name == name && r.takes == takes; });
}

}  // namespace

class FormulaReader {
public:
    FormulaReader(TokenCursor& in, const FormulaWords& words, Formula& formula)
        : in_(in), words_(words), formula_(formula) {}

    void ReadAll() {
        const Token& start = in_.Peek();
        Part all = ReadChoice(0);
        if (table_ && (formula_.steps_.size() > 1 || !words_.state)) throw EffectFault(*table_, kUnfit);
        if (words_.state) all = FitState(start, all);
        formula_.width_ = all.width;
        if (varies_ || table_) return;
        formula_.constant_ = formula_.Evaluate();
        formula_.steps_.clear();
    }

private:
    using Operation = Formula::Operation;

    static constexpr std::string_view kUnfit = "the parameter's type does not fit here";

    // What the steps of a part of the formula leave on the stack.
    struct Part {
        int width = 1;            // how many components it has
        bool is_constant = true;  // or chosen from constants
        bool is_whole = false;    // by its type, not its value
    };

    Part FitState(const Token& start, const Part& all) {
        const StateType type = words_.state->type;
        // A float gives all shares of a colour. A whole number is a packed one, which no parameter can hold.
        const bool is_packed = type == StateType::Color && all.width == 1 && (all.is_constant || all.is_whole);
        const std::shared_ptr<const EffectParameter> parameter = formula_.AsParameter();
        if ((parameter && !Suits(parameter->Shape(), type)) || (is_packed && !all.is_constant))
            throw EffectFault(*named_, kUnfit);
        if (parameter) return all;

        const auto is_null = [&] { return !varies_ && formula_.Evaluate() == Value{}; };
        if (type == StateType::Matrix || (type == StateType::Texture && !is_null()))
            throw EffectFault(start, "expected a parameter");
        if (all.width > 1 && (type == StateType::Word || type == StateType::Float))
            throw EffectFault(start, "expected a single number");
        return is_packed ? Calculate(kUnpack, all) : all;
    }

    // A single number stands for as many as the other side has.
    static Part Together(const Part& a, const Part& b) {
        const auto [narrow, wide] = std::minmax(a.width, b.width);
        return {narrow == 1 ? wide : narrow, a.is_constant && b.is_constant, a.is_whole && b.is_whole};
    }

    void Add(Formula::Step step) {
        if (formula_.steps_.size() == kMaxSteps) throw EffectFault(in_.Peek(), "the formula is too long");
        formula_.steps_.push_back(std::move(step));
    }

    Part AddNumber(double number, bool is_whole = true) {
        Add({.operation = Operation::Number, .number = Filled(number)});
        return {.is_whole = is_whole};
    }

    Part Calculate(const FormulaRule& rule, const Part& from) {
        Add({.operation = Operation::Calculate, .rule = &rule, .widths = {static_cast<uint8_t>(from.width)}});
        const bool keeps_whole = rule.precedence > 0 || std::ranges::count(kWholeFunctions, rule.name) > 0;
        return {rule.result_width > 0 ? rule.result_width : from.width, from.is_constant, from.is_whole && keeps_whole};
    }

    Part ReadChoice(int depth) {
        const Part condition = ReadBetween(1, depth);
        if (!in_.Accept("?")) return condition;
        const Part yes = ReadChoice(depth + 1);
        in_.Expect(":");
        const Part no = ReadChoice(depth + 1);
        Part all = Together(yes, no);
        all.width = Together(all, condition).width;
        Calculate(RuleOf("?", 3), all);
        return all;
    }

    // Takes the operator that comes next if it binds as closely as that.
    const FormulaRule* AcceptOperator(int least_precedence) {
        const Token& first = in_.Peek();
        for (const FormulaRule& rule : kRules) {
            if (rule.precedence == 0) break;  // all others come first
            if (first.kind != Token::Kind::Symbol || first.text[0] != rule.name[0]) continue;
            TokenCursor ahead = in_;
            ahead.Take();
            const bool is_pair = rule.name.size() == 2;
            if (is_pair && (ahead.Peek().follows_blank || !ahead.Accept(rule.name.substr(1)))) continue;
            if (rule.precedence < least_precedence) break;
            in_ = ahead;
            return &rule;
        }
        return nullptr;
    }

    Part ReadBetween(int least_precedence, int depth) {
        Part all = ReadOperand(depth);
        while (const FormulaRule* const rule = AcceptOperator(least_precedence)) {
            all = Calculate(*rule, Together(all, ReadBetween(rule->precedence + 1, depth)));
            if (all.is_whole && rule->name == "/") Calculate(RuleOf("int", 1), all);  // 7 / 2 is 3
        }
        return all;
    }

    Part ReadOperand(int depth) {
        if (depth > kMaxNesting) throw EffectFault(in_.Peek(), "the formula is nested too deeply");
        if (in_.Peek().kind == Token::Kind::Symbol) {
            if (in_.Accept("+")) return ReadOperand(depth + 1);
            for (const std::string_view sign : {"-", "!", "~"})
                if (in_.Accept(sign)) return Calculate(RuleOf(sign, 1), ReadOperand(depth + 1));
            if (const Token* const type = AcceptCast()) return Convert(*type, ReadOperand(depth + 1));
        }
        Part part = ReadTerm(depth + 1);
        while (in_.Accept(".")) part.width = Pick(in_.ExpectWord());
        return part;
    }

    // "(float3)"
    const Token* AcceptCast() {
        TokenCursor ahead = in_;
        if (!ahead.Accept("(")) return nullptr;
        const Token& type = ahead.Take();
        if (ComponentsOf(type) == 0 || !ahead.Accept(")")) return nullptr;
        in_ = ahead;
        return &type;
    }

    // Of a longer vector the first components stay.
    Part Convert(const Token& type, Part part) {
        part.is_whole = false;
        for (const std::string_view number : {"int", "bool"}) {
            if (!str_PrefixNoCase(type.text, number)) continue;
            Calculate(RuleOf(number, 1), part);
            part.is_whole = true;
        }
        const int width = ComponentsOf(type);
        if (width == 1 && part.width > 1) Add({.operation = Operation::Pick});
        if (part.width == 1 || part.width > width) part.width = width;
        return part;
    }

    Part ReadTerm(int depth) {
        const Token& token = in_.Take();
        if (token.kind == Token::Kind::Word) return in_.Accept("(") ? ReadCall(token, depth) : ReadName(token, depth);
        if (token.Is("{")) return ReadList("}", depth);
        if (!token.Is("(") && !token.Is("<")) return AddNumber(NumberOf(token), IsWhole(token));
        ++open_;
        const Part part = token.Is("(") ? ReadLast(depth) : ReadReference(depth);
        --open_;
        return part;
    }

    Part ReadCall(const Token& name, int depth) {
        if (ComponentsOf(name) > 0) return Convert(name, ReadList(")", depth));
        const auto rule = std::ranges::find(kRules, name.text, &FormulaRule::name);
        if (rule == std::end(kRules)) throw EffectFault(name, "unknown function");
        Part all = ReadChoice(depth);
        for (int i = 1; i < rule->takes; ++i) {
            in_.Expect(",");
            all = Together(all, ReadChoice(depth));
        }
        in_.Expect(")");
        return Calculate(*rule, all);
    }

    Part ReadReference(int depth) {
        const Part part = ReadBetween(kSum, depth);  // a comparison would take the ">"
        in_.Expect(">");
        return part;
    }

    // "(1, 0.5)" is the last of them.
    Part ReadLast(int depth) {
        const size_t first = formula_.steps_.size();
        const Token* const table = table_;
        Part part = ReadChoice(depth);
        while (in_.Accept(",")) {
            formula_.steps_.resize(first);
            table_ = table;
            part = ReadChoice(depth);
        }
        in_.Expect(")");
        return part;
    }

    // Up to four components, of numbers and shorter vectors. Those left out are 0. "float(9)" is no list.
    Part ReadList(std::string_view end, int depth) {
        Formula::Step list = {.operation = Operation::List};
        Part all = {.width = 0, .is_whole = true};
        int count = 0;
        do {
            const Token& start = in_.Peek();
            const Part item = ReadChoice(depth);
            const int width = all.width + item.width;
            all = Together(all, item);
            all.width = width;
            if (all.width > 4) throw EffectFault(start, "more than four numbers");
            list.widths[count++] = item.width;
        } while (in_.Accept(",") && !in_.Peek().Is(end) && all.width < 4);  // a last comma may follow
        in_.Expect(end);
        if (count == 1 && end == ")") return all;
        Add(std::move(list));
        all.width = std::max(all.width, 2);
        return all;
    }

    Part ReadName(const Token& name, int depth) {
        const std::optional<uint32_t> value = words_.state ? words_.state->ValueOf(name.text) : std::nullopt;
        if (value && open_ == 0) return AddNumber(*value);
        if (const auto parameter = words_.parameters ? FindParameter(*words_.parameters, name.text) : nullptr) {
            varies_ = true;
            return ReadParameter(name, parameter, {0, false, words_.whole_numbers->contains(name.text)}, depth);
        }
        if (value) return AddNumber(*value);
        if (words_.others_are_zero) return AddNumber(0);
        for (const auto& [word, number] : kWords)
            if (str_EqualNoCase(name.text, word)) return AddNumber(number);
        if (const auto constant = words_.constants.find(name.text); constant != words_.constants.end()) {
            const auto& [table, number, is_whole] = constant->second;
            if (table->Shape() == ParameterShape{}) return AddNumber(number, is_whole);
            return ReadParameter(name, table, {0, true, is_whole}, depth);
        }
        if (!words_.state || words_.state->names.empty() || open_ > 0) throw EffectFault(name, "unknown parameter");
        throw EffectFault(name, "unknown value for " + std::string(words_.state->name));
    }

    // Takes "[index]", which leaves the index on the stack.
    bool AcceptIndex(int depth) {
        if (!in_.Accept("[")) return false;
        ReadChoice(depth);
        in_.Expect("]");
        return true;
    }

    // "Tints[1]" and "World[3]" are vectors, "Tint[1]" and "World[3][0]" numbers.
    Part ReadParameter(const Token& name, std::shared_ptr<const EffectParameter> parameter, Part part, int depth) {
        const ParameterShape& shape = parameter->Shape();
        const bool is_table = shape.rows > 1 || shape.elements > 1;
        const bool has_index = is_table && (shape.rows == 1 || shape.elements == 1) && AcceptIndex(depth);
        if ((is_table && !has_index) || shape.kind != ParameterShape::Kind::Numbers) table_ = &name;
        named_ = &name;
        Add({.operation = has_index ? Operation::Element : Operation::Parameter, .parameter = std::move(parameter)});
        part.width = shape.columns;
        if (shape.elements == 1 && AcceptIndex(depth)) {
            Calculate(kComponent, part);
            part.width = 1;
        }
        return part;
    }

    int Pick(const Token& letters) {
        Formula::Step step{Operation::Pick};
        for (size_t i = 0; i < 4; ++i) {
            const char letter = letters.text[std::min(i, letters.text.size() - 1)];
            const size_t place = std::string_view("xyzwrgba").find(letter);
            if (place == std::string_view::npos || letters.text.size() > 4)
                throw EffectFault(letters, "no such components");
            step.picked[i] = place % 4;
        }
        Add(std::move(step));
        return std::ssize(letters.text);
    }

    TokenCursor& in_;
    const FormulaWords& words_;
    Formula& formula_;
    bool varies_ = false;
    const Token* named_ = nullptr;  // the last parameter
    const Token* table_ = nullptr;  // one that nothing can be calculated with: a matrix, an array or a texture
    int open_ = 0;                  // brackets: within them, parameters come before the names of the state's values
};

Formula::Formula(TokenCursor& in, const FormulaWords& words) { FormulaReader(in, words, *this).ReadAll(); }

Formula::Value Formula::Evaluate() const {
    if (steps_.empty()) return constant_;
    std::array<Value, kMaxSteps> stack;
    size_t size = 0;
    for (const Step& step : steps_) {
        switch (step.operation) {
            case Operation::Number: stack[size++] = step.number; break;
            case Operation::Element: --size; [[fallthrough]];
            case Operation::Parameter: {
                const std::span<const Vec4> rows = step.parameter->Rows();
                const size_t index = step.operation == Operation::Element ? WordOf(stack[size][0]) : 0;
                const Vec4& row = rows[std::min(index, rows.size() - 1)];
                stack[size++] = {row.x, row.y, row.z, row.w};
                break;
            }
            case Operation::Pick: {
                const Value whole = stack[size - 1];
                for (int i = 0; i < 4; ++i) stack[size - 1][i] = whole[step.picked[i]];
                break;
            }
            case Operation::List: {
                const size_t count = std::ranges::find(step.widths, 0) - step.widths.begin();
                size -= count;
                Value list = {};
                auto next = list.begin();
                for (size_t i = 0; i < count; ++i) next = std::copy_n(stack[size + i].begin(), step.widths[i], next);
                stack[size++] = list;
                break;
            }
            case Operation::Calculate: {
                size -= step.rule->takes;
                Value value = step.rule->Apply(&stack[size], step.widths[0]);
                for (double& number : value) number = std::isnan(number) ? 0 : number;  // such as sqrt(-1)
                stack[size++] = value;
                break;
            }
        }
    }
    return stack[0];
}

std::shared_ptr<const EffectParameter> Formula::AsParameter() const {
    return steps_.size() == 1 ? steps_[0].parameter : nullptr;
}

bool Formula::Reads(const EffectParameter& parameter) const {
    return std::ranges::any_of(steps_, [&](const Step& step) { return step.parameter.get() == &parameter; });
}

uint64_t Formula::ChangeStamp() const {
    uint64_t latest = 0;
    for (const Step& step : steps_)
        if (step.parameter) latest = std::max(latest, step.parameter->ChangeStamp());
    return latest;
}

}  // namespace gfx

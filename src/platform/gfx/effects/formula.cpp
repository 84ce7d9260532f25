// platform/gfx/effects/formula.cpp
#include "platform/gfx/effects/formula.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/text/strings.h"

namespace gfx {
namespace {

constexpr int kMaxNesting = 32;
constexpr size_t kMaxSteps = 64;

// A single number stands for as many as the other side has.
int WidthTogether(int a, int b) { return std::min(a, b) == 1 ? std::max(a, b) : std::min(a, b); }

}  // namespace

class FormulaReader {
public:
    FormulaReader(TokenCursor& in, const EffectParameters& parameters, Formula& formula)
        : in_(in), parameters_(parameters), formula_(formula) {}

    // Each Read function answers how many components its result has.
    int ReadSum(int depth = 0) {
        if (depth > kMaxNesting) throw EffectFault(in_.Peek(), "the formula is nested too deeply");
        int width = ReadProduct(depth);
        for (;;) {
            const auto operation = in_.Accept("+")   ? Operation::Add
                                   : in_.Accept("-") ? Operation::Subtract
                                                     : Operation::Number;
            if (operation == Operation::Number) return width;
            width = WidthTogether(width, ReadProduct(depth));
            Add({operation});
        }
    }

private:
    using Operation = Formula::Operation;

    void Add(const Formula::Step& step) {
        if (formula_.steps_.size() == kMaxSteps) throw EffectFault(in_.Peek(), "the formula is too long");
        formula_.steps_.push_back(step);
    }

    int ReadProduct(int depth) {
        int width = ReadOperand(depth);
        for (;;) {
            const auto operation = in_.Accept("*")   ? Operation::Multiply
                                   : in_.Accept("/") ? Operation::Divide
                                                     : Operation::Number;
            if (operation == Operation::Number) return width;
            width = WidthTogether(width, ReadOperand(depth));
            Add({operation});
        }
    }

    int ReadOperand(int depth) {
        bool negative = false;
        while (in_.Peek().Is("-") || in_.Peek().Is("+")) negative ^= in_.Take().Is("-");
        const int width = ReadTerm(depth);
        if (negative) Add({Operation::Negate});
        return width;
    }

    int ReadTerm(int depth) {
        if (in_.Accept("{")) return ReadList("}", depth);
        if (ComponentsOf(in_.Peek()) > 0) {
            in_.Take();
            in_.Expect("(");
            return ReadList(")", depth);
        }
        if (in_.Accept("(")) {
            const int width = ReadSum(depth + 1);
            in_.Expect(")");
            return width;
        }
        if (in_.Accept("<")) {
            const int width = ReadParameter(in_.ExpectWord());
            in_.Expect(">");
            return width;
        }
        if (in_.Accept("normalize")) {
            in_.Expect("(");
            const int width = ReadSum(depth + 1);
            in_.Expect(")");
            Add({.operation = Operation::Normalize, .widths = {static_cast<uint8_t>(width)}});
            return width;
        }
        const Token& token = in_.Take();
        const bool truth = token.Is("true") || str_EqualNoCase(token.text, "true");
        if (token.kind == Token::Kind::Word && !truth && !str_EqualNoCase(token.text, "false"))
            return ReadParameter(token);
        Formula::Step step{Operation::Number};
        step.number.fill(token.kind == Token::Kind::Word ? truth : NumberOf(token));
        Add(step);
        return 1;
    }

    // Up to four components, of numbers and shorter vectors. Those left out are 0. "float(9)" is no list.
    int ReadList(std::string_view end, int depth) {
        Formula::Step list{Operation::List};
        int width = 0, count = 0;
        do {
            const Token& start = in_.Peek();
            width += list.widths[count++] = ReadSum(depth + 1);
            if (width > 4) throw EffectFault(start, "more than four numbers");
        } while (width < 4 && in_.Accept(","));
        in_.Expect(end);
        if (count == 1 && end == ")") return width;
        Add(list);
        return std::max(width, 2);
    }

    int ReadParameter(const Token& name) {
        const EffectParameter* parameter = FindParameter(parameters_, name.text).get();
        if (!parameter) throw EffectFault(name, "unknown parameter");
        const ParameterShape& shape = parameter->Shape();
        if (shape.kind != ParameterShape::Kind::Numbers || shape.rows > 1 || shape.elements > 1)
            throw EffectFault(name, "the parameter's type does not fit here");
        Add({.operation = Operation::Parameter, .parameter = parameter});
        return in_.Accept(".") ? Pick(in_.ExpectWord()) : shape.columns;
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
        Add(step);
        return std::ssize(letters.text);
    }

    TokenCursor& in_;
    const EffectParameters& parameters_;
    Formula& formula_;
};

Formula::Formula(TokenCursor& in, const EffectParameters& parameters) {
    width_ = FormulaReader(in, parameters, *this).ReadSum();
    if (ChangeStamp() != 0) return;
    constant_ = Evaluate();
    steps_.clear();
}

Formula::Value Formula::Evaluate() const {
    if (steps_.empty()) return constant_;
    std::array<Value, kMaxSteps> stack;
    size_t size = 0;
    const auto combine = [&](auto rule) {
        --size;
        for (int i = 0; i < 4; ++i) stack[size - 1][i] = rule(stack[size - 1][i], stack[size][i]);
    };
    for (const Step& step : steps_) {
        switch (step.operation) {
            case Operation::Number: stack[size++] = step.number; break;
            case Operation::Parameter: {
                const Vec4& row = step.parameter->Rows()[0];
                stack[size++] = {row.x, row.y, row.z, row.w};
                break;
            }
            case Operation::Pick: {
                const Value whole = stack[size - 1];
                for (int i = 0; i < 4; ++i) stack[size - 1][i] = whole[step.picked[i]];
                break;
            }
            case Operation::Negate:
                for (double& component : stack[size - 1]) component = -component;
                break;
            case Operation::Add: combine([](double a, double b) { return a + b; }); break;
            case Operation::Subtract: combine([](double a, double b) { return a - b; }); break;
            case Operation::Multiply: combine([](double a, double b) { return a * b; }); break;
            case Operation::Divide: combine([](double a, double b) { return b != 0 ? a / b : 0; }); break;
            case Operation::Normalize: {
                Value& vector = stack[size - 1];
                const auto end = vector.begin() + step.widths[0];
                const double length = std::sqrt(std::inner_product(vector.begin(), end, vector.begin(), 0.0));
                for (double& component : vector) component = length > 0 ? component / length : 0;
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
        }
    }
    return stack[0];
}

bool Formula::Reads(const EffectParameter& parameter) const {
    return std::ranges::find(steps_, &parameter, &Step::parameter) != steps_.end();
}

uint64_t Formula::ChangeStamp() const {
    uint64_t latest = 0;
    for (const Step& step : steps_)
        if (step.parameter) latest = std::max(latest, step.parameter->ChangeStamp());
    return latest;
}

}  // namespace gfx

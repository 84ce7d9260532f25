// platform/gfx/effects/formula.h
//
// A value in a pass that is worked out from parameters each time that they change: "(Gloss * 0.5 + 1)",
// "{<FogStart>, 0, 0, 1}". Works on four components at once; a single number stands for four equal ones.
#pragma once

#include <array>
#include <vector>

#include "platform/gfx/effects/effect_tokens.h"

namespace gfx {

class Formula {
public:
    using Value = std::array<double, 4>;

    Formula() = default;
    explicit Formula(const Value& vector) : constant_(vector), width_(4) {}
    // Takes a formula from the tokens. Its parameters are one number or one vector each.
    Formula(TokenCursor& in, const EffectParameters& parameters);

    Value Evaluate() const;
    bool IsConstant() const { return steps_.empty(); }
    int Width() const { return width_; }  // how many components it has: 1 is a single number

    bool Reads(const EffectParameter& parameter) const;
    uint64_t ChangeStamp() const;  // the latest of its parameters; 0 when it has none

private:
    friend class FormulaReader;

    enum class Operation { Number, Parameter, Pick, Negate, Add, Subtract, Multiply, Divide, Normalize, List };
    struct Step {
        Operation operation;
        Value number = {};
        const EffectParameter* parameter = nullptr;
        std::array<uint8_t, 4> picked = {};  // components, of Pick
        std::array<uint8_t, 4> widths = {};  // of what is taken from the stack: a List's items, or the one to Normalize
    };

    Value constant_ = {};
    std::vector<Step> steps_;  // each takes what it needs from a stack, and leaves its result there
    int width_ = 1;
};

}  // namespace gfx

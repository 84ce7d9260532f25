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
    explicit Formula(const Value& vector) : constant_(vector), is_vector_(true) {}
    // Takes a formula from the tokens. Its parameters are one number or one vector each.
    Formula(TokenCursor& in, const EffectParameters& parameters);

    Value Evaluate() const;
    bool IsConstant() const { return steps_.empty(); }
    bool IsVector() const { return is_vector_; }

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
        size_t count = 0;                    // of items, in a List
    };

    Value constant_ = {};
    std::vector<Step> steps_;  // each takes what it needs from a stack, and leaves its result there
    bool is_vector_ = false;
};

}  // namespace gfx

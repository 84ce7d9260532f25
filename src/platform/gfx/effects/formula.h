// platform/gfx/effects/formula.h
//
// The values in an effect, and what its #if ask: numbers, names and what is calculated from them, as in
// "Both ? None : CCW", "Gloss * 0.5 + 1" or "{<FogStart>, 0, 0, 1}". One with parameters is worked out anew each time
// that they change. Works on four components at once; a single number stands for four equal ones.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/gfx/effects/effect_tokens.h"

namespace gfx {

struct StateRule;
struct FormulaRule;

struct FormulaConstant {
    std::shared_ptr<const EffectParameter> parameter;
    double number;  // the first one, exactly: a packed colour is more than a parameter can hold
    bool is_whole;  // of type int or bool
};
using FormulaConstants = std::map<std::string_view, FormulaConstant>;

// What a word in a formula may stand for, apart from the language's own.
struct FormulaWords {
    const FormulaConstants& constants;
    bool others_are_zero = false;  // in an #if, where no macro is left
    // Only of a state's value, which may change:
    const StateRule* state = nullptr;
    const EffectParameters* parameters = nullptr;
    const std::set<std::string_view>* whole_numbers = nullptr;  // those of the parameters that are int
};

class Formula {
public:
    using Value = std::array<double, 4>;

    Formula() = default;
    // Takes a formula from the tokens. That of a colour may be a packed one, 0xAARRGGBB, and has four components then.
    Formula(TokenCursor& in, const FormulaWords& words);

    Value Evaluate() const;
    bool IsConstant() const { return steps_.empty(); }
    int Width() const { return width_; }  // how many components it has: 1 is a single number

    // The parameter that it names; null when there is more to it. Matrices, arrays and textures can only be named.
    std::shared_ptr<const EffectParameter> AsParameter() const;

    bool Reads(const EffectParameter& parameter) const;
    uint64_t ChangeStamp() const;  // the latest of its parameters; 0 when it has none

private:
    friend class FormulaReader;

    enum class Operation { Number, Parameter, Element, Pick, List, Calculate };
    struct Step {
        Operation operation;
        Value number = {};
        std::shared_ptr<const EffectParameter> parameter = nullptr;
        const FormulaRule* rule = nullptr;   // of Calculate
        std::array<uint8_t, 4> picked = {};  // components, of Pick
        std::array<uint8_t, 4> widths = {};  // of a List's items, or of what a rule takes
    };

    Value constant_ = {};
    std::vector<Step> steps_;  // each takes what it needs from a stack, and leaves its result there
    int width_ = 1;
};

}  // namespace gfx

// platform/gfx/effects/high_level_functions.h
//
// The part of an effect that is in the high-level shader language: functions, structures and constants as they are
// written, and the parameters and samplers that they may read. Used by the effect reader only.
#pragma once

#include <algorithm>
#include <chrono>
#include <map>
#include <set>

#include "platform/gfx/effects/compiled_shaders.h"
#include "platform/gfx/effects/effect_tokens.h"
#include "platform/gfx/effects/written_names.h"

namespace gfx {

class HighLevelFunctions {
public:
    // Whether what comes next is for this part: no parameter, no technique.
    static bool IsNext(TokenCursor in);
    // Takes it. Throws when it never ends.
    void Read(TokenCursor& in);

    struct Parameter {
        std::string_view name, number;  // `number` is how the language calls one: "float", "int" or "bool"
        ParameterShape shape;
        std::vector<int> lengths;  // of an array: "[2][3]"
        bool is_const;
    };
    void AddParameter(Parameter parameter) { parameters_.push_back(std::move(parameter)); }
    // `type` is as written: "sampler", "samplerCUBE". -1 for any stage.
    void AddSampler(std::string_view name, std::string_view type, int stage);

    // Takes "vs_2_0 Name(value, ...)" and compiles the function of that name; the values are for its `uniform`
    // arguments. Compiles anew each time when `compiled` is null.
    CompiledShader Compile(TokenCursor& in, CompiledShaders* compiled);

private:
    struct Sampler {
        std::string_view name, type;
        int stage;
    };

    std::string_view SamplerTypeOf(const Sampler& sampler) const;
    using Words = std::set<std::string_view>;
    std::string DeclareParameters(const Words& mentioned) const;
    std::string DeclareSamplers(const Words& mentioned) const;
    Code FindFunction(const Token& name) const;
    bool CallsInFirstValue(Code code) const;

    struct LessByWords {
        bool operator()(Code a, Code b) const {
            return std::ranges::lexicographical_compare(a, b, {}, &Token::text, &Token::text);
        }
    };

    std::vector<Code> code_;
    std::chrono::nanoseconds work_{};    // of the compiler
    std::set<Code, LessByWords> known_;  // the same: what two included files have counts once
    Words words_;                        // that stand anywhere in it: what it doesn't mention need not be declared
    std::map<std::string_view, Code> functions_;  // of several with a name the first, or what only announces it
    WrittenNames written_;
    std::vector<Parameter> parameters_;
    std::vector<Sampler> samplers_;
};

}  // namespace gfx

// platform/gfx/effects/effect_states.h
//
// The states that a pass can assign: what they are called in an effect's text, what values they take, and how an
// assignment reaches the device. Used by the effect reader and by Effect only.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/gfx/effects/effect.h"
#include "platform/gfx/effects/formula.h"

namespace gfx {

// Which of the device's setters a state goes to.
enum class StateGroup {
    Render,
    Stage,
    Sampler,
    Texture,
    Transform,
    Material,
    Light,
    VertexShader,
    PixelShader,
    VertexConstants,
    PixelConstants,
    Idle,  // read, and without effect: a file need not be refused for what hardly shows
};

enum class StateType {
    Word,       // a whole number, or names joined by "|"
    Float,      // one number
    Color,      // 0xAARRGGBB, or a vector of red, green, blue and alpha
    Vector,     // up to four numbers
    Registers,  // a vector, or any parameter of numbers: a matrix fills one register for each column
    Matrix,     // a parameter
    Texture,    // a parameter, or NULL
    Shader,     // an asm block, a named shader, or NULL
    Sampler,    // all that a sampler sets
};

struct ValueName {
    std::string_view name;
    StateValue value;
};

struct StateRule {
    std::string_view name;
    StateGroup group;
    StateValue which;  // within the group
    StateType type;
    std::span<const ValueName> names = {};

    int IndexCount() const;  // how many stages, lights or registers there are to choose from
    std::optional<uint32_t> ValueOf(std::string_view value_name) const;
};

// Names of states and of values are matched without regard to case. Null for an unknown one.
const StateRule* FindStateRule(std::string_view name);

struct PassStates;
using ShaderTable = std::vector<PassStates>;  // each sets a shader, and then what it reads

// One line of a pass. Its value is `parameter` if there is one, else the member that the rule's type asks for.
struct StateAssignment {
    const StateRule* rule = nullptr;
    int index = 0;

    std::shared_ptr<const EffectParameter> parameter;
    uint32_t word = 0;  // of a constant; a formula with parameters gives its own
    Formula formula;
    Ref<Shader> shader;
    std::shared_ptr<const ShaderTable> table;  // from which the formula chooses

    bool Reads(const EffectParameter& candidate) const;
    int EndRegister() const;       // the first after the constants that it fills
    uint64_t ChangeStamp() const;  // the latest of the parameters it reads; 0 when it reads none
    void Send(Device& device) const;
};

struct PassStates {
    std::vector<StateAssignment> all;  // of those to one state only the last
    std::vector<size_t> variable;      // of these, the ones that read parameters
    bool overlaps = false;             // constants lie over others, so that their order counts at every change
    const Shader* vertex_shader = nullptr;
    const Shader* pixel_shader = nullptr;

    void Add(StateAssignment assignment);
};

// How many constant registers a parameter fills.
int RegisterCount(const ParameterShape& shape);

// A number as a state's word: the fraction is cut off, a negative one wraps, and what lies beyond 32 bits gives 0.
uint32_t WordOf(double number);

}  // namespace gfx

// platform/gfx/effects/shader_code.h
//
// Shaders in assembler (vs_1_1, ps.1.1, ps.1.4), read from their text into checked instructions.
// Whatever assembles can be translated for the card: all mistakes are found here, with their line.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gfx/states.h"

namespace gfx {

enum class ShaderModel : uint8_t { Vertex11, Pixel11, Pixel14 };

// The matrix instructions (m4x4 and its kin) are read as one Dp3 or Dp4 to a row, issued together.
enum class Opcode : uint8_t {
    Mov,
    Add,
    Sub,
    Mul,
    Mad,
    Lrp,
    Dp3,
    Dp4,
    Min,
    Max,
    Slt,
    Sge,
    Rcp,
    Rsq,
    Frc,
    Expp,
    Tex,
    TexLd,
    TexM3x2Pad,
    TexM3x2Tex,
};

enum class RegisterFile : uint8_t {
    Temp,      // r
    Input,     // v: a vertex's elements, or a pixel's two colours
    Constant,  // c
    Texture,   // t
    Address,   // a0
    OutPosition,
    OutColor,
    OutCoord,
    OutFog,
};

inline constexpr int kVertexTempCount = 12, kVertexInputCount = 16;

struct Register {
    RegisterFile file = RegisterFile::Temp;
    int index = 0;
    bool operator==(const Register&) const = default;
};

struct SourceOperand {
    Register reg;
    bool relative = false;  // c[a0.x + index]
    std::array<uint8_t, 4> swizzle = {0, 1, 2, 3};
    bool expand = false;      // _bx2: 2 x - 1
    bool complement = false;  // 1 - x
    bool negate = false;      // last of all
};

inline constexpr uint8_t kAllComponents = 0xF;

struct Instruction {
    Opcode opcode = Opcode::Mov;
    Register dest;
    uint8_t write_mask = kAllComponents;  // bit 0 is x or red
    float scale = 1;
    bool saturate = false;
    bool with_previous = false;  // both read their sources before either writes
    std::vector<SourceOperand> sources;
};

struct ShaderInput {
    int index;  // of the v register
    DeclUsage usage;
    uint8_t usage_index;
};

// A `def`: hides the device's constant of that number from this shader, and from no other.
struct ShaderConstant {
    int index;
    std::array<float, 4> value;
};

struct ShaderCode {
    ShaderModel model = ShaderModel::Vertex11;
    std::vector<ShaderInput> inputs;
    std::vector<ShaderConstant> constants;
    std::vector<Instruction> instructions;

    uint32_t hash = 0;           // of the statements, without spacing and comments; never 0
    uint8_t sampled_stages = 0;  // bit n: reads the texture of stage n
    uint8_t read_coords = 0;     // bit n: reads the coordinates of stage n
    int constants_read = 0;      // registers from c0 on
};

struct Assembled {
    ShaderCode code;
    std::string error;  // "line 4: unknown instruction 'mull'"; empty when all is well
};

// Comments begin with "//" or ";". A line holds one statement.
Assembled AssembleShader(std::string_view text);

}  // namespace gfx

// platform/gfx/effects/shader_code.h
//
// What the card's programs are made from. Shaders in assembler (vs_1_1 to ps_2_0) are read from their text into
// checked instructions: whatever assembles can be translated for the card, and all mistakes are found here, with their
// line. Those in the high-level language arrive compiled (high_level_compiler.h), as the text of a function.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/gfx/states.h"

namespace gfx {

enum class ShaderModel : uint8_t {
    Vertex11,
    Vertex20,
    Pixel11,
    Pixel13,  // ps_1_2 too
    Pixel14,
    Pixel20,
    HighLevelVertex,
    HighLevelPixel
};
constexpr bool IsVertexModel(ShaderModel model) {
    return model <= ShaderModel::Vertex20 || model == ShaderModel::HighLevelVertex;
}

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
    Exp,
    Expp,  // of vs_1_1: in four steps of precision
    Log,
    Logp,  // likewise
    Lit,
    Dst,
    Pow,
    Abs,
    Sgn,
    Nrm,
    Crs,
    SinCos,
    Dp2Add,
    Cnd,
    Cmp,
    Bem,
    Tex,
    TexLd,
    TexLdP,
    TexLdB,
    TexCoord,
    TexCrd,
    TexKill,
    TexDepth,
    TexBem,
    TexBemL,
    TexReg2Ar,
    TexReg2Gb,
    TexReg2Rgb,
    TexDp3,
    TexDp3Tex,
    TexM3x2Pad,
    TexM3x2Tex,
    TexM3x2Depth,
    TexM3x3Pad,
    TexM3x3,
    TexM3x3Tex,
    TexM3x3Spec,
    TexM3x3VSpec,
};

enum class RegisterFile : uint8_t {
    Temp,      // r
    Input,     // v: a vertex's elements, or a pixel's two colours
    Constant,  // c
    Texture,   // t
    Address,   // a0
    Sampler,   // s
    OutPosition,
    OutColor,
    OutCoord,
    OutFog,
    OutDepth,
};

inline constexpr int kVertexTempCount = 12, kVertexInputCount = 16;
inline constexpr int kVertex11ConstantCount = 96, kPixel1ConstantCount = 8, kPixel20ConstantCount = 32;

struct Register {
    RegisterFile file = RegisterFile::Temp;
    int index = 0;
    bool operator==(const Register&) const = default;
};

struct SourceOperand {
    Register reg;
    bool relative = false;        // c[a0.x + index]
    uint8_t index_component = 0;  // of a0
    std::array<uint8_t, 4> swizzle = {0, 1, 2, 3};
    float bias = 0;           // taken off first: _bias and _bx2
    bool doubled = false;     // _x2 and _bx2
    uint8_t divisor = 0;      // the component by which coordinates are divided: _dz and _dw; 0 for none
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

// What a high-level function takes or gives: a variable of its text, and the semantic by which it is linked.
struct ShaderLink {
    std::string variable, type;  // a GLSL type: "vec3"
    std::string semantic;        // in upper case, always with a number: "TEXCOORD0"
};

struct HighLevelCode {
    std::string text;       // GLSL, whose function is called Shade
    std::string constants;  // the members of a structure that lies over the constants, as in "mat4 c0; vec4 c4;"
    std::vector<ShaderLink> inputs, outputs;
    bool fogs_itself = false;  // from ps_3_0 on
};

struct ShaderCode {
    ShaderModel model = ShaderModel::Vertex11;
    std::vector<ShaderInput> inputs;
    std::vector<ShaderConstant> constants;
    std::vector<Instruction> instructions;

    uint32_t hash = 0;           // of what the author wrote, not of what a compiler made of it; never 0
    uint8_t sampled_stages = 0;  // bit n: reads the texture of stage n
    uint8_t read_coords = 0;     // bit n: reads the coordinates of stage n
    uint8_t whole_coords = 0;    // of these, the ones whose fourth component counts
    int constants_read = 0;      // registers from c0 on

    HighLevelCode high_level;                         // in place of the instructions
    std::array<TextureKind, kStageCount> kinds = {};  // of the textures that it reads
};

struct Assembled {
    ShaderCode code;
    std::string error;  // "line 4: unknown instruction 'mull'"; empty when all is well
};

// Comments begin with "//" or ";". A line holds one statement.
Assembled AssembleShader(std::string_view text);

// "texcoord1", in lower case, as an element of a vertex. Nothing for what no vertex has.
std::optional<ShaderInput> FindVertexElement(std::string_view semantic);

}  // namespace gfx

// platform/gfx/opengl/glsl.h
//
// The GLSL text of the program that a key stands for, and the inputs and uniforms that all such programs share.
// Every target keeps its top row first, so the vertex stage turns y over; nothing else ever does, until Present.
#pragma once

#include <string>

#include "platform/gfx/effects/shader_code.h"
#include "platform/gfx/opengl/program_key.h"

namespace gfx {

struct ProgramRecipe {
    ProgramKey key;
    const ShaderCode* vertex_shader = nullptr;  // those that the key names
    const ShaderCode* pixel_shader = nullptr;
    bool alpha_test = false;   // no uniform: a program that can discard loses the card's early depth test
    bool joins_draws = false;  // the card tells the draws of one call apart

    uint8_t ReadCoords() const { return pixel_shader ? pixel_shader->read_coords : key.sampled_stages; }
};

std::string VertexGlsl(const ProgramRecipe& recipe);
std::string FragmentGlsl(const ProgramRecipe& recipe);

// Statements for main(), and what they need in front of it.
struct GlslBody {
    std::string declarations, statements;
};
// A vertex shader reads its constants from vertex_c, and leaves its results in oPos, oD0, oD1, oFog.x and oT0 to oT7; a
// pixel shader has pixel_c and r0.
GlslBody TranslateShader(const ShaderCode& code, const ProgramKey& key);
GlslBody WrapHighLevel(const ShaderCode& code);  // the same for one in the high-level language

// What a pixel shader takes besides colours and coordinates, each as "link_NORMAL0": only a high-level vertex shader
// can give it, and from others it gets zeros.
std::string DeclareLinks(const ProgramRecipe& recipe, const char* direction);
std::string FillLinks(const ProgramRecipe& recipe);

// Reads the texture of a stage at a vec4, whose w divides. `bias` picks a smaller level, or, below 0, a larger one.
std::string SampleGlsl(const ProgramKey& key, int stage, const std::string& coordinates, const std::string& bias = "");

// Moved and Luminance: what a texture that holds a relief does to the place and the brightness of another.
extern const char* const kBumpGlsl;

// Where an element of a vertex arrives; -1 for one that no program reads.
int AttributeLocation(DeclUsage usage, int usage_index);

// Each is an array of vec4, which gl_uniforms.cpp fills.
inline constexpr std::array kUniformNames = {"u_viewport", "u_transforms", "u_coordinates", "u_lighting",
                                             "u_lights",   "u_fog",        "u_pixel",       "u_bump"};
// The constants of the vertex shader and of the pixel shader, each in a block of its own.
inline constexpr std::array kConstantBlocks = {"VertexConstants", "PixelConstants"};

inline constexpr int kVectorsPerCoordinate = 5, kVectorsPerLight = 4, kVectorsPerPlace = 10;

// A program can tell so many draws of one call apart: it holds the place in the world of each, or, with a vertex
// shader, the constants of each.
inline constexpr int kDrawsPerCall = 32;
inline constexpr int kMostVectorsPerDraw = 29;  // 32 times as many leave room for the other uniforms
// How many vectors are each draw's own; 0 when the program does not tell draws apart.
int VectorsPerDraw(const ProgramRecipe& recipe);
// A vertex shader that gives which draw of its call it works for, as "number". It asks for that as the others do.
std::string DrawNumberGlsl();

// The first number of u_fog, and where a stage's coordinates come from (0 to 3 are the vertex's sets).
enum class FogRule { Off, FromVertex, Linear, Exp, Exp2 };
enum class CoordinateSource { CameraNormal = 4, CameraPosition, CameraReflection };

}  // namespace gfx

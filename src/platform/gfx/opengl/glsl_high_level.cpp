// platform/gfx/opengl/glsl_high_level.cpp
//
// Puts a compiled high-level function between the registers that all shaders share: copies them into the variables that
// it takes, calls it, and copies back what it gives.
#include <algorithm>

#include "platform/gfx/opengl/glsl.h"

namespace gfx {
namespace {

constexpr char kWiden[] = R"(
vec4 Widen(float a) { return vec4(a, 0.0, 0.0, 1.0); }
vec4 Widen(vec2 a) { return vec4(a, 0.0, 1.0); }
vec4 Widen(vec3 a) { return vec4(a, 1.0); }
vec4 Widen(vec4 a) { return a; }
)";

// Like the assembler's instructions (glsl_translator.cpp): roots, powers and logarithms are those of the amount, and
// nothing is infinite. Shaders that normalise a null vector, or raise a light that comes from behind, expect it. None
// may write its argument twice: eight within one another would fill megabytes.
constexpr char kForgivingMath[] = R"(
#define pow(a, b) pow(max(abs(a), 1e-36), b)
#define log(a) log(max(abs(a), 1e-36))
#define log2(a) log2(max(abs(a), 1e-36))
#define sqrt(a) sqrt(abs(a))
#define inversesqrt(a) inversesqrt(max(abs(a), 1e-36))
#define normalize(a) ForgivingNormalize(a)
#define length(a) max(length(a), 1e-36)
#define acos(a) acos(clamp(a, -1.0, 1.0))
#define asin(a) asin(clamp(a, -1.0, 1.0))
float ForgivingNormalize(float a) { return a * inversesqrt(a * a); }
vec2 ForgivingNormalize(vec2 a) { return a * inversesqrt(dot(a, a)); }
vec3 ForgivingNormalize(vec3 a) { return a * inversesqrt(dot(a, a)); }
vec4 ForgivingNormalize(vec4 a) { return a * inversesqrt(dot(a, a)); }
)";

constexpr char kVertexResults[] = R"(
    vec4 oPos = vec4(0.0), oD0 = vec4(1.0), oD1 = vec4(0.0), oFog = vec4(1.0);
    vec4 oT0 = vec4(0.0), oT1 = oT0, oT2 = oT0, oT3 = oT0, oT4 = oT0, oT5 = oT0, oT6 = oT0, oT7 = oT0;
)";

struct Place {
    std::string_view semantic, variable;
};

constexpr Place kVertexPlaces[] = {
    {"POSITION0", "oPos"}, {"COLOR0", "oD0"},    {"COLOR1", "oD1"},    {"FOG0", "oFog"},
    {"TEXCOORD0", "oT0"},  {"TEXCOORD1", "oT1"}, {"TEXCOORD2", "oT2"}, {"TEXCOORD3", "oT3"},
    {"TEXCOORD4", "oT4"},  {"TEXCOORD5", "oT5"}, {"TEXCOORD6", "oT6"}, {"TEXCOORD7", "oT7"},
};

constexpr Place kPixelPlaces[] = {
    {"COLOR0", "diffuse"},
    {"COLOR1", "specular"},
    {"TEXCOORD0", "coord0"},
    {"TEXCOORD1", "coord1"},
    {"TEXCOORD2", "coord2"},
    {"TEXCOORD3", "coord3"},
    {"TEXCOORD4", "coord4"},
    {"TEXCOORD5", "coord5"},
    {"TEXCOORD6", "coord6"},
    {"TEXCOORD7", "coord7"},
    {"VPOS0", "vec4(gl_FragCoord.xy - 0.5, gl_FragCoord.zw)"},  // the game's pixel centres are whole numbers
    {"VFACE0", "vec4(gl_FrontFacing ? 1.0 : -1.0)"},
};

// Empty when there is none.
std::string_view VariableFor(std::span<const Place> places, std::string_view semantic) {
    const auto found = std::ranges::find(places, semantic, &Place::semantic);
    return found != places.end() ? found->variable : "";
}

std::vector<std::string> LinksOf(const ProgramRecipe& recipe) {
    std::vector<std::string> semantics;
    if (!recipe.pixel_shader) return semantics;
    for (const ShaderLink& input : recipe.pixel_shader->high_level.inputs)
        if (VariableFor(kPixelPlaces, input.semantic).empty()) semantics.push_back(input.semantic);
    return semantics;
}

std::string DeclareVariables(const HighLevelCode& code) {
    std::string text;
    for (const std::vector<ShaderLink>* links : {&code.inputs, &code.outputs})
        for (const ShaderLink& link : *links)
            if (!link.variable.ends_with(']')) text += link.type + " " + link.variable + ";\n";
    return text;
}

GlslBody WrapVertex(const ShaderCode& code) {
    GlslBody body = {"", kVertexResults};
    for (size_t i = 0; i < code.inputs.size(); ++i) {
        const ShaderLink& input = code.high_level.inputs[i];
        const std::string attribute = "v" + std::to_string(i);
        body.declarations +=
            "layout(location = " + std::to_string(AttributeLocation(code.inputs[i].usage, code.inputs[i].usage_index)) +
            ") in vec4 " + attribute + ";\n";
        body.statements += "    " + input.variable + " = " + input.type + "(" + attribute + ");\n";
    }
    body.statements += "    Shade();\n";
    for (const ShaderLink& output : code.high_level.outputs)
        if (const std::string_view place = VariableFor(kVertexPlaces, output.semantic); !place.empty())
            body.statements.append("    ").append(place) += " = Widen(" + output.variable + ");\n";
    return body;
}

GlslBody WrapPixel(const ShaderCode& code) {
    GlslBody body;
    for (const ShaderLink& input : code.high_level.inputs) {
        const std::string_view place = VariableFor(kPixelPlaces, input.semantic);
        body.statements += "    " + input.variable + " = " + input.type + "(" +
                           (place.empty() ? "link_" + input.semantic : std::string(place)) + ");\n";
    }
    body.statements += "    Shade();\n    vec4 r0 = vec4(0.0);\n";
    for (const ShaderLink& output : code.high_level.outputs) {
        if (output.semantic == "COLOR0") body.statements += "    r0 = Widen(" + output.variable + ");\n";
        if (output.semantic == "DEPTH0") body.statements += "    gl_FragDepth = " + output.variable + ";\n";
    }
    return body;
}

}  // namespace

std::string DeclareLinks(const ProgramRecipe& recipe, const char* direction) {
    std::string text;
    for (const std::string& semantic : LinksOf(recipe))
        text += std::string(direction) + " vec4 link_" + semantic + ";\n";
    return text;
}

std::string FillLinks(const ProgramRecipe& recipe) {
    std::string text;
    for (const std::string& semantic : LinksOf(recipe)) {
        std::string value = "vec4(0.0)";
        if (recipe.vertex_shader)
            for (const ShaderLink& output : recipe.vertex_shader->high_level.outputs)
                if (output.semantic == semantic) value = "Widen(" + output.variable + ")";
        text += "    link_" + semantic + " = " + value + ";\n";
    }
    return text;
}

GlslBody WrapHighLevel(const ShaderCode& code) {
    GlslBody body = IsVertexModel(code.model) ? WrapVertex(code) : WrapPixel(code);
    body.declarations += DeclareVariables(code.high_level) + kWiden + kForgivingMath + code.high_level.text;
    return body;
}

}  // namespace gfx

// platform/gfx/opengl/glsl.cpp
#include "platform/gfx/opengl/glsl.h"

#include <algorithm>
#include <bit>

namespace gfx {
namespace {

constexpr char kVersion[] = "#version 330 core\n";
constexpr char kTellsDrawsApart[] = "#extension GL_ARB_shader_draw_parameters : require\n";

constexpr char kVertexCommon[] = R"(
invariant gl_Position;
out vec4 diffuse, specular;
out float clearness;
uniform vec4 u_viewport[1];  // 2 / width, 2 / height, left, top
uniform vec4 u_fog[1];       // FogRule, its two numbers, 1 for range fog

// The game's pixel centres are whole numbers, its depth runs from 0 to w, and its y points up.
vec4 FromClipSpace(vec4 p) {
    return vec4(vec2(p.x, -p.y) + 0.5 * p.w * u_viewport[0].xy, 2.0 * p.z - p.w, p.w);
}

float GivenFog(float given) { return u_fog[0].x == 0.0 ? 1.0 : clamp(given, 0.0, 1.0); }
)";

// For both paths without a shader. COORDINATE_VECTORS is defined in front.
constexpr char kFixedInputs[] = R"(
layout(location = 0) in vec4 a_position;
layout(location = 1) in vec3 a_normal;
layout(location = 2) in vec4 a_diffuse;
layout(location = 3) in vec4 a_specular;
layout(location = 4) in vec3 a_set0;
layout(location = 5) in vec3 a_set1;
layout(location = 6) in vec3 a_set2;
layout(location = 7) in vec3 a_set3;
uniform vec4 u_coordinates[COORDINATE_VECTORS];  // for each stage: four columns, then its source

vec4 Coordinates(int first, vec3 eye, vec3 normal) {
    float source = u_coordinates[first + 4].x;
    vec3 given = source < 2.0 ? (source == 0.0 ? a_set0 : a_set1) : (source == 2.0 ? a_set2 : a_set3);
    if (source >= 4.0) given = source == 4.0 ? normal : source == 5.0 ? eye : reflect(normalize(eye), normal);
    return vec4(given, 1.0) * mat4(u_coordinates[first], u_coordinates[first + 1], u_coordinates[first + 2],
                                   u_coordinates[first + 3]);
}
)";

constexpr char kScreenStatements[] = R"(
    float w = a_position.w == 0.0 ? 1.0 : 1.0 / a_position.w;
    vec2 place = (a_position.xy + 0.5 - u_viewport[0].zw) * u_viewport[0].xy - 1.0;
    gl_Position = vec4(place, 2.0 * clamp(a_position.z, 0.0, 1.0) - 1.0, 1.0) * w;
    diffuse = a_diffuse;
    specular = a_specular;
    clearness = GivenFog(a_specular.a);
    vec3 eye = vec3(0.0, 0.0, 1.0), normal = vec3(0.0);
)";

// DRAWS and DRAW are defined in front: of how many the program holds the places, and which of them this is.
constexpr char kWorldDeclarations[] = R"(
uniform vec4 u_transforms[10 * DRAWS];  // columns: four into clip space, three into the camera's, three for normals
uniform vec4 u_lighting[5];     // the material's three colours, the ambient light, (their three sources, on)
uniform vec4 u_lights[33];      // their count; then each: (place, 1) or (way to it, 0), (diffuse, range), ambient, fall-off

vec4 SourceColor(int which) {
    float source = u_lighting[4][which];
    return source == 0.0 ? u_lighting[which] : source == 1.0 ? a_diffuse : a_specular;
}

float Fog(vec3 eye) {
    vec4 fog = u_fog[0];
    float d = fog.w == 1.0 ? length(eye) : abs(eye.z);
    if (fog.x == 2.0) return clamp((fog.y - d) * fog.z, 0.0, 1.0);
    if (fog.x >= 3.0) return min(exp(-fog.y * d * (fog.x == 4.0 ? fog.y * d : 1.0)), 1.0);
    return GivenFog(a_specular.a);
}
)";

// The text of Lit: its head, then each light that the program can add, then its end. There is no loop, as a place in
// u_lights that is known beforehand is read once for all vertices.
constexpr char kLitHead[] = R"(
vec4 Lit(vec3 eye, vec3 normal) {
    vec3 direct = vec3(0.0), ambient = u_lighting[3].rgb;
)";

constexpr char kAddLight[] = R"(
    if (u_lights[0].x > #.0) {
        vec3 to_light = u_lights[4 * # + 1].xyz - eye * u_lights[4 * # + 1].w;
        vec4 light = u_lights[4 * # + 2];
        float d = max(length(to_light), 1e-12);
        float share = d > light.w ? 0.0 : 1.0 / max(dot(u_lights[4 * # + 4].xyz, vec3(1.0, d, d * d)), 1e-12);
        direct += light.rgb * (share * max(dot(normal, to_light) / d, 0.0));
        ambient += u_lights[4 * # + 3].rgb * share;
    }
)";

constexpr char kLitEnd[] = R"(
    vec4 surface = SourceColor(0);
    return clamp(vec4(SourceColor(2).rgb + SourceColor(1).rgb * ambient + surface.rgb * direct, surface.a), 0.0, 1.0);
}
)";

constexpr char kWorldStatements[] = R"(
    int first = 10 * DRAW;
    vec4 position = vec4(a_position.xyz, 1.0);
    gl_Position = FromClipSpace(position * mat4(u_transforms[first], u_transforms[first + 1],
                                                u_transforms[first + 2], u_transforms[first + 3]));
    vec3 eye = position * mat3x4(u_transforms[first + 4], u_transforms[first + 5], u_transforms[first + 6]);
    vec3 normal = a_normal * mat3(u_transforms[first + 7].xyz, u_transforms[first + 8].xyz, u_transforms[first + 9].xyz);
    normal *= inversesqrt(max(dot(normal, normal), 1e-30));
    diffuse = a_diffuse;
    specular = a_specular;
    if (u_lighting[4].w == 1.0) {
        diffuse = Lit(eye, normal);
        specular.rgb = vec3(0.0);
    }
    clearness = Fog(eye);
)";

constexpr char kShaderResults[] = R"(
    gl_Position = FromClipSpace(oPos);
    diffuse = clamp(oD0, 0.0, 1.0);
    specular = clamp(oD1, 0.0, 1.0);
    clearness = GivenFog(oFog.x);
)";

constexpr char kFragmentCommon[] = R"(
in vec4 diffuse, specular;
in float clearness;
out vec4 result;
uniform vec4 u_pixel[3];  // texture factor; fog colour; (lowest, highest alpha, 1 to pass the others)
)";

constexpr char kAlphaTest[] = R"(
    float alpha = floor(color.a * 255.0 + 0.5);
    if ((alpha >= u_pixel[2].x && alpha <= u_pixel[2].y) == (u_pixel[2].z == 1.0)) discard;
)";

constexpr char kAddSpecular[] = "    color.rgb = min(color.rgb + specular.rgb, 1.0);\n";
constexpr char kFogAndResult[] = "    result = vec4(mix(u_pixel[1].rgb, color.rgb, clearness), color.a);\n";

constexpr char kBumpFunctions[] = R"(
uniform vec4 u_bump[16];  // for each stage: its matrix by rows; then the scale and the offset of luminance
vec4 Moved(vec4 place, int stage, vec4 by) {
    vec4 m = u_bump[2 * stage];
    return vec4(place.xy / place.w + by.x * m.xy + by.y * m.zw, 0.0, 1.0);
}
float Luminance(int stage, vec4 by) { return clamp(by.z * u_bump[2 * stage + 1].x + u_bump[2 * stage + 1].y, 0.0, 1.0); }
)";

// A, B and C stand for the arguments 0, 1 and 2.
constexpr std::pair<TexOp, std::string_view> kFormulas[] = {
    {TexOp::SelectArg1, "B"},
    {TexOp::SelectArg2, "C"},
    {TexOp::Modulate, "B * C"},
    {TexOp::Modulate2x, "min(2.0 * B * C, 1.0)"},
    {TexOp::Modulate4x, "min(4.0 * B * C, 1.0)"},
    {TexOp::Add, "min(B + C, 1.0)"},
    {TexOp::AddSigned, "clamp(B + C - 0.5, 0.0, 1.0)"},
    {TexOp::Subtract, "max(B - C, 0.0)"},
    {TexOp::DotProduct3, "vec4(clamp(4.0 * dot(B.rgb - 0.5, C.rgb - 0.5), 0.0, 1.0))"},
    {TexOp::Lerp, "mix(C, B, A)"},
    {TexOp::AddSigned2x, "clamp(2.0 * (B + C) - 1.0, 0.0, 1.0)"},
    {TexOp::AddSmooth, "B + C - B * C"},
    {TexOp::BlendDiffuseAlpha, "mix(C, B, diffuse.a)"},
    {TexOp::BlendTextureAlpha, "mix(C, B, texel.a)"},
    {TexOp::BlendFactorAlpha, "mix(C, B, u_pixel[0].a)"},
    {TexOp::BlendTextureAlphaPM, "min(B + C * (1.0 - texel.a), 1.0)"},
    {TexOp::BlendCurrentAlpha, "mix(C, B, color.a)"},
    {TexOp::ModulateAlphaAddColor, "min(B + B.a * C, 1.0)"},
    {TexOp::ModulateColorAddAlpha, "min(B * C + B.a, 1.0)"},
    {TexOp::ModulateInvAlphaAddColor, "min(B + (1.0 - B.a) * C, 1.0)"},
    {TexOp::ModulateInvColorAddAlpha, "min((1.0 - B) * C + B.a, 1.0)"},
    {TexOp::MultiplyAdd, "min(A + B * C, 1.0)"},
    {TexOp::BumpEnvMap, "color"},
    {TexOp::BumpEnvMapLuminance, "color"},
};

constexpr const char* kArgumentNames[] = {"diffuse", "color", "texel", "u_pixel[0]", "specular", "temp"};
constexpr const char* kSamplerTypes[] = {"sampler2D", "samplerCube", "sampler3D"};

// The text once for every stage or light of a mask, with its number in place of each '#'.
std::string ForStages(uint8_t stages, std::string_view text) {
    std::string all;
    for (int stage = 0; stage < kStageCount; ++stage)
        if (stages >> stage & 1)
            std::ranges::replace_copy(text, std::back_inserter(all), '#', static_cast<char>('0' + stage));
    return all;
}

std::string Argument(uint8_t arg) {
    std::string text = kArgumentNames[arg & kArgSourceMask];
    if (arg & kArgAlphaReplicate) text += ".aaaa";
    return arg & kArgComplement ? "(1.0 - " + text + ")" : text;
}

std::string Formula(const Combiner& combiner) {
    std::string text;
    for (const char letter : std::ranges::find(kFormulas, static_cast<TexOp>(combiner.op), [](const auto& row) {
                                 return row.first;
                             })->second)
        text += letter >= 'A' && letter <= 'C' ? Argument(combiner.args[letter - 'A']) : std::string(1, letter);
    return "(" + text + ")";
}

GlslBody StageChain(const ProgramKey& key) {
    std::string text = "    vec4 color = diffuse, temp = vec4(0.0), texel;\n", declarations;
    const auto moves_next = [&](int n, TexOp op) {
        return n >= 0 && key.stages[n].color.op == static_cast<uint8_t>(op);
    };
    for (int n = 0; n < key.stage_count; ++n) {
        const StageKey& stage = key.stages[n];
        const bool bright = moves_next(n - 1, TexOp::BumpEnvMapLuminance);
        std::string place = "coord" + std::to_string(n);
        if (bright || moves_next(n - 1, TexOp::BumpEnvMap)) {
            declarations = kBumpGlsl;
            text += "    vec4 relief" + std::to_string(n) + " = texel;\n";
            place = "Moved(" + place + ", " + std::to_string(n - 1) + ", relief" + std::to_string(n) + ")";
        }
        const bool fills_alpha = stage.color.op == static_cast<uint8_t>(TexOp::DotProduct3);
        if (key.Samples(n)) text += "    texel = " + SampleGlsl(key, n, place) + ";\n";
        if (bright)
            text += "    texel.rgb *= Luminance(" + std::to_string(n - 1) + ", relief" + std::to_string(n) + ");\n";
        text += stage.into_temp ? "    temp" : "    color";
        text +=
            " = vec4(" + Formula(stage.color) + ".rgb, " + Formula(fills_alpha ? stage.color : stage.alpha) + ".a);\n";
    }
    if (key.additions & kAddsSpecular) text += kAddSpecular;
    return {declarations, text};
}

std::string LitGlsl(VertexPath path) {
    const int lights = path == VertexPath::World ? 0 : path == VertexPath::Lit ? kFewLights : kMaxActiveLights;
    return kLitHead + ForStages((1 << lights) - 1, kAddLight) + kLitEnd;
}

std::string DrawsGlsl(const ProgramRecipe& recipe) {
    if (VectorsPerDraw(recipe) == 0) return "#define DRAWS 1\n#define DRAW 0\n";
    return "#define DRAWS " + std::to_string(kDrawsPerCall) + "\n#define DRAW gl_DrawIDARB\n";
}

GlslBody FixedVertexPath(const ProgramRecipe& recipe) {
    const int stages = std::max<int>(std::bit_width(recipe.ReadCoords()), 1);
    GlslBody body = {"#define COORDINATE_VECTORS " + std::to_string(stages * kVectorsPerCoordinate) + kFixedInputs,
                     kScreenStatements};
    if (recipe.key.path != VertexPath::Screen) {
        body.declarations += DrawsGlsl(recipe) + kWorldDeclarations + LitGlsl(recipe.key.path);
        body.statements = kWorldStatements;
    }
    body.statements += ForStages(recipe.ReadCoords(), "    coord# = Coordinates(# * 5, eye, normal);\n");
    return body;
}

// Lays a structure over the constants of a shader: for an assembler shader they are one row.
std::string DeclareConstants(const ShaderCode& code, std::string_view block, std::string_view variable) {
    if (code.constants_read == 0) return "";
    const std::string& members = code.high_level.constants;
    const std::string row = "vec4 c[" + std::to_string(code.constants_read) + "];";
    return "struct Constants { " + (members.empty() ? row : members) + " };\nlayout(std140, row_major) uniform " +
           std::string(block).append(" { Constants ").append(variable).append("; };\n");
}

GlslBody ShaderVertexPath(const ProgramRecipe& recipe) {
    GlslBody body = TranslateShader(*recipe.vertex_shader, recipe.key);
    body.declarations.insert(0, DrawsGlsl(recipe) + "#define vertex_c all_c[DRAW]\n" +
                                    DeclareConstants(*recipe.vertex_shader, kConstantBlocks[0], "all_c[DRAWS]"));
    const uint8_t whole = recipe.pixel_shader ? recipe.pixel_shader->whole_coords : 0;
    body.statements += kShaderResults + ForStages(recipe.ReadCoords() & whole, "    coord# = oT#;\n") +
                       ForStages(recipe.ReadCoords() & ~whole, "    coord# = vec4(oT#.xyz, 1.0);\n");
    return body;
}

// What a compiled function needs beyond this version of the language, such as arrays of arrays. Drivers want it named
// before all else.
std::string TakeExtensions(std::string& declarations) {
    std::string lines;
    for (size_t at; (at = declarations.find("#extension")) != std::string::npos;) {
        const size_t length = declarations.find('\n', at) + 1 - at;
        lines.append(declarations, at, length);
        declarations.erase(at, length);
    }
    return lines;
}

std::string WithMain(const std::string& head, GlslBody body) {
    const std::string extensions = TakeExtensions(body.declarations);
    return kVersion + extensions + head + body.declarations + "\nvoid main() {\n" + body.statements + "}\n";
}

static_assert(kVectorsPerCoordinate == 5 && kVectorsPerLight == 4 && kVectorsPerPlace == 10 && kMaxActiveLights == 8,
              "the texts above count on these");

}  // namespace

const char* const kBumpGlsl = kBumpFunctions;

int VectorsPerDraw(const ProgramRecipe& recipe) {
    if (!recipe.joins_draws || recipe.key.path == VertexPath::Screen) return 0;
    const int vectors = recipe.vertex_shader ? recipe.vertex_shader->constants_read : kVectorsPerPlace;
    return vectors <= kMostVectorsPerDraw ? vectors : 0;
}

std::string VertexGlsl(const ProgramRecipe& recipe) {
    GlslBody body = recipe.vertex_shader ? ShaderVertexPath(recipe) : FixedVertexPath(recipe);
    body.statements += FillLinks(recipe);
    return WithMain((VectorsPerDraw(recipe) > 0 ? kTellsDrawsApart : "") + std::string(kVertexCommon) +
                        ForStages(recipe.ReadCoords(), "out vec4 coord#;\n") + DeclareLinks(recipe, "out"),
                    body);
}

std::string FragmentGlsl(const ProgramRecipe& recipe) {
    const ProgramKey& key = recipe.key;
    std::string head =
        kFragmentCommon + ForStages(recipe.ReadCoords(), "in vec4 coord#;\n") + DeclareLinks(recipe, "in");
    for (int n = 0; n < kStageCount; ++n)
        if (key.Samples(n))
            head += std::string("uniform ") + kSamplerTypes[static_cast<int>(key.kinds[n])] + " u_texture" +
                    std::to_string(n) + ";\n";

    GlslBody body = recipe.pixel_shader ? TranslateShader(*recipe.pixel_shader, key) : StageChain(key);
    if (recipe.pixel_shader) head += DeclareConstants(*recipe.pixel_shader, kConstantBlocks[1], "pixel_c");
    if (recipe.pixel_shader) body.statements += "    vec4 color = clamp(r0, 0.0, 1.0);\n";
    if (recipe.alpha_test) body.statements += kAlphaTest;
    const bool can_have_fog = key.path != VertexPath::Screen || key.additions & kAddsFogOnScreen;
    const bool has_had_it = recipe.pixel_shader && recipe.pixel_shader->high_level.fogs_itself;
    body.statements += can_have_fog && !has_had_it ? kFogAndResult : "    result = color;\n";
    return WithMain(head, body);
}

std::string DrawNumberGlsl() {
    return WithMain(kTellsDrawsApart, {"flat out int number;\n", "    number = gl_DrawIDARB;\n"});
}

std::string SampleGlsl(const ProgramKey& key, int stage, const std::string& coordinates, const std::string& bias) {
    const std::string sampler = "u_texture" + std::to_string(stage), end = bias.empty() ? ")" : ", " + bias + ")";
    if (key.kinds[stage] == TextureKind::Cube) return "texture(" + sampler + ", " + coordinates + ".xyz" + end;
    return "textureProj(" + sampler + ", " + coordinates + end;
}

int AttributeLocation(DeclUsage usage, int usage_index) {
    constexpr int kNone = -1;
    if (usage == DeclUsage::TexCoord)
        return usage_index < 4 ? 4 + usage_index : usage_index < kStageCount ? 8 + usage_index : kNone;
    if (usage == DeclUsage::Color) return usage_index < 2 ? 2 + usage_index : kNone;
    if (usage_index != 0) return kNone;
    switch (usage) {
        case DeclUsage::Position:
        case DeclUsage::PositionT: return 0;
        case DeclUsage::Normal: return 1;
        case DeclUsage::BlendWeight: return 8;
        case DeclUsage::BlendIndices: return 9;
        case DeclUsage::Tangent: return 10;
        case DeclUsage::Binormal: return 11;
        default: return kNone;
    }
}

}  // namespace gfx

// Every shader of the game on the card, against an interpreter of its text. When these fail, the ground, the sky,
// the water or the optics look wrong.
#include <epoxy/gl.h>

#include <cstring>
#include <random>

#include "effects/shader_texts.h"
#include "platform/gfx/opengl/glsl.h"
#include "render/drawing/shader_texts.h"
#include "render/frame_fx/frame_fx_shaders.h"
#include "terrain/shader_texts.h"
#include "tests/platform/gfx/effects/shader_interpreter.h"
#include "tests/platform/gfx/opengl/gl_fixture.h"

namespace {

using namespace gfx;
using namespace test;

struct NamedText {
    const char* name;
    std::string_view text;
};
void PrintTo(const NamedText& shader, std::ostream* out) { *out << shader.name; }

// What the assembler offers and the game's own texts don't use. The pair swaps alpha and colour.
constexpr std::string_view kRestOfPixel = "ps.1.1\ntex t0\nsub r0, v1, -t0.b\nmov_d2 r0.rgb, r0.a\n+mov_d2 r0.a, r0.b";
constexpr std::string_view kRestOfVertex = R"(
    vs_1_1
    def c15, 0.25, -0.5, 0.75, 0.125
    dcl_position v2
    dcl_tangent v0
    dcl_binormal v1
    dcl_blendweight v9
    dcl_blendindices v15
    mul a0.x, v15.z, c4.x
    mov r0, v2
    m4x4 r0, r0, c[a0.x + 2]
    min oPos, r0, v0.wzy
    slt oD0, v1, v9
    sge oD1, v1, -v9
    expp r1, -r0.x
    add oT0, r1, r1.w
    frc oT1, r0
    mov oT2, c15
    m3x2 oT2, v0, c20
    mov a0.x, c15.y
    mov oFog, c[a0.x + 16].z
)";

#define NAMED(text) \
    NamedText { #text, text }
constexpr NamedText kPixelShaders[] = {NAMED(kFrameFxLuminanceShader),
                                       NAMED(kFrameFxAverageShader),
                                       NAMED(kFrameFxAlphaSumShader),
                                       NAMED(kFrameFxBlurShader),
                                       NAMED(kFrameFxBoxShader),
                                       NAMED(kFrameFxGreenViewShader),
                                       NAMED(kTerrainPixelShaderA),
                                       NAMED(kTerrainPixelShaderB),
                                       NAMED(kTerrainPixelShaderC),
                                       NAMED(kTerrainPixelShaderD),
                                       NAMED(kTerrainPixelShaderE),
                                       NAMED(kTerrainPixelShaderF),
                                       NAMED(kTerrainPixelShaderG),
                                       NAMED(kTerrainPixelShaderH),
                                       NAMED(kWaterPixelShader1),
                                       NAMED(kWaterPixelShader2),
                                       NAMED(kFoliagePixelShader),
                                       NAMED(kTerrainLightPixelShader),
                                       NAMED(kOpticGainPixelShader),
                                       NAMED(kOpticAveragePixelShader),
                                       NAMED(kOpticGreenPixelShader),
                                       NAMED(kOpticGlowPixelShader),
                                       NAMED(kParticleDistortionPixelShader),
                                       NAMED(kRestOfPixel)};
constexpr NamedText kVertexShaders[] = {NAMED(kSkyVertexShader1),
                                        NAMED(kSkyVertexShader2),
                                        NAMED(kFoliageNearVertexShader),
                                        NAMED(kFoliageCoverVertexShader),
                                        NAMED(kParticleVertexShader),
                                        NAMED(kParticleDistortionVertexShader),
                                        NAMED(kRestOfVertex)};
#undef NAMED

class GlShaders : public GlTest {
protected:
    Float4 Random(float least, float most) {
        Float4 value;
        for (float& x : value) x = least + (most - least) * (random() / 4294967296.0);
        return value;
    }

    std::mt19937 random{7};
};

class GlPixelShader : public GlShaders, public testing::WithParamInterface<NamedText> {
protected:
    static constexpr int kTextureSide = 4, kSets = 4, kStages = 6;

    struct Vertex {
        static constexpr uint32_t kFormat = kVertexXyzRhw | kVertexDiffuse | kVertexSpecular | VertexSets(kSets) |
                                            VertexSetOf3(0) | VertexSetOf3(1) | VertexSetOf3(2) | VertexSetOf3(3);
        Float4 position;
        Argb colors[2];
        float sets[kSets][3];
    };

    GlPixelShader() {
        for (int stage = 0; stage < kStages; ++stage) {
            pictures[stage] = Picture(kTextureSide, kTextureSide);
            std::ranges::generate(pictures[stage].pixels, std::ref(random));
            textures[stage] = MakeTexture(kTextureSide, kTextureSide, pictures[stage].pixels);
            device->SetTexture(stage, textures[stage].get());
        }
    }

    // Draws the whole back buffer with the same random inputs that the machine is given.
    ShaderMachine DrawWithRandomInputs() {
        ShaderMachine machine;
        machine.sample = [this](int stage, float u, float v) {
            const auto texel = [](float at) {
                return static_cast<int>(std::floor(at * kTextureSide)) & (kTextureSide - 1);
            };
            return ToFloat4(pictures[stage].At(texel(u), texel(v)));
        };
        for (int n = 0; n < kPixelConstantCount; ++n)
            device->SetPixelConstants(n, (machine.registers["c" + std::to_string(n)] = Random(0, 1)).data(), 1);
        Vertex vertex;
        for (int n = 0; n < 2; ++n) machine.registers["v" + std::to_string(n)] = ToFloat4(vertex.colors[n] = random());
        for (int n = 0; n < kSets; ++n)
            std::copy_n((machine.registers["coord" + std::to_string(n)] = Random(-1, 1)).begin(), 3, vertex.sets[n]);

        Vertex triangle[] = {vertex, vertex, vertex};
        for (int n = 0; n < 3; ++n)
            triangle[n].position = {n == 1 ? 2.0f * kSide : 0, n == 2 ? 2.0f * kSide : 0, 0.5f, 1};
        device->SetVertexFormat(Vertex::kFormat);
        device->DrawUp(Prim::TriangleList, 1, triangle, sizeof(Vertex));
        return machine;
    }

    Picture pictures[kStages];
    Ref<Texture> textures[kStages];
};

TEST_P(GlPixelShader, EqualsTheInterpreterOnRandomInputs) {
    std::string error;
    const auto shader = device->CreateShader(GetParam().text, &error);
    ASSERT_TRUE(shader) << error;
    device->SetPixelShader(shader.get());
    for (int round = 0; round < 60; ++round) {
        ShaderMachine machine = DrawWithRandomInputs();
        machine.Run(GetParam().text);
        ASSERT_TRUE(IsNear(Pixel(), ToArgb(machine.registers["r0"]))) << "round " << round;
    }
}

INSTANTIATE_TEST_SUITE_P(All, GlPixelShader, testing::ValuesIn(kPixelShaders));

// A vertex shader's results are floats that no pixel shows, so its GLSL is run by hand and they are caught in a buffer.
class GlVertexShader : public GlShaders, public testing::WithParamInterface<NamedText> {
protected:
    struct Results {
        Float4 position, colors[2], coords[3];
        float clearness;
    };

    void Link(const ShaderCode& code) {
        const ProgramRecipe recipe = {{.path = VertexPath::Shader, .sampled_stages = 0b111}, &code};
        const std::string text = VertexGlsl(recipe);
        const char* const source = text.c_str();
        const GLuint shader = glCreateShader(GL_VERTEX_SHADER);
        glShaderSource(shader, 1, &source, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        const char* const caught[] = {"gl_Position", "diffuse", "specular", "coord0", "coord1", "coord2", "clearness"};
        glTransformFeedbackVaryings(program, std::size(caught), caught, GL_INTERLEAVED_ATTRIBS);
        glLinkProgram(program);
        glUseProgram(program);
        glUniform4f(glGetUniformLocation(program, "u_fog"), static_cast<float>(FogRule::FromVertex), 0, 0, 0);

        GLuint array, buffer;
        glGenVertexArrays(1, &array);
        glBindVertexArray(array);
        glGenBuffers(1, &buffer);
        glBindBufferBase(GL_TRANSFORM_FEEDBACK_BUFFER, 0, buffer);
        glBufferData(GL_TRANSFORM_FEEDBACK_BUFFER, sizeof(Results), nullptr, GL_STREAM_READ);
        glEnable(GL_RASTERIZER_DISCARD);
    }

    ShaderMachine SetRandomInputs() {
        const struct {
            const char* name;
            DeclUsage usage;
            int index;
        } inputs[] = {{"position", DeclUsage::Position, 0},
                      {"normal", DeclUsage::Normal, 0},
                      {"color0", DeclUsage::Color, 0},
                      {"texcoord0", DeclUsage::TexCoord, 0},
                      {"texcoord1", DeclUsage::TexCoord, 1},
                      {"tangent", DeclUsage::Tangent, 0},
                      {"binormal", DeclUsage::Binormal, 0},
                      {"blendweight", DeclUsage::BlendWeight, 0},
                      {"blendindices", DeclUsage::BlendIndices, 0}};
        ShaderMachine machine = {{{"oD0", {1, 1, 1, 1}}}};
        for (const auto& input : inputs) {
            const bool is_color = input.usage == DeclUsage::Color || input.usage == DeclUsage::BlendIndices;
            const Float4 value = machine.registers[std::string("dcl_") + input.name] = Random(is_color ? 0 : -1, 1);
            glVertexAttrib4fv(AttributeLocation(input.usage, input.index), value.data());
        }
        std::array<Float4, kVertexConstantCount> constants;
        for (Float4& constant : constants) constant = Random(-1, 1);
        constants[4][0] = Random(0, 20)[0];  // it scales the index of the shaders that have one
        for (int n = 0; n < kVertexConstantCount; ++n) machine.registers["c" + std::to_string(n)] = constants[n];
        glUniform4fv(glGetUniformLocation(program, "u_vertex_c"), kVertexConstantCount, constants[0].data());
        return machine;
    }

    static Results RunOnCard() {
        glBeginTransformFeedback(GL_POINTS);
        glDrawArrays(GL_POINTS, 0, 1);
        glEndTransformFeedback();
        Results results;
        glGetBufferSubData(GL_TRANSFORM_FEEDBACK_BUFFER, 0, sizeof results, &results);
        return results;
    }

    const GLuint program = glCreateProgram();
};

TEST_P(GlVertexShader, EqualsTheInterpreterOnRandomInputs) {
    const Assembled assembled = AssembleShader(GetParam().text);
    ASSERT_EQ(assembled.error, "");
    Link(assembled.code);
    for (int round = 0; round < 40 && !HasFailure(); ++round) {
        ShaderMachine machine = SetRandomInputs();
        machine.Run(GetParam().text);
        const Results seen = RunOnCard();
        ASSERT_EQ(glGetError(), GL_NO_ERROR);

        const auto expect = [&](const std::string& name, const Float4& value, int count, bool clamped) {
            for (int i = 0; i < count; ++i) {
                const float wanted =
                    clamped ? std::clamp(machine.registers[name][i], 0.0f, 1.0f) : machine.registers[name][i];
                EXPECT_NEAR(value[i], wanted, 1e-3 * std::max(1.0f, std::abs(wanted)))
                    << name << "[" << i << "], round " << round;
            }
        };
        const auto [x, y, z, w] = seen.position;
        expect("oPos", {x, -y, (z + w) / 2, w}, 4, false);
        for (int n = 0; n < 2; ++n) expect("oD" + std::to_string(n), seen.colors[n], 4, true);
        for (int n = 0; n < 3; ++n) expect("oT" + std::to_string(n), seen.coords[n], 3, false);
        expect("oFog", {seen.clearness}, 1, true);
    }
}

INSTANTIATE_TEST_SUITE_P(All, GlVertexShader, testing::ValuesIn(kVertexShaders));

TEST_F(GlShaders, DefinedConstantHidesTheDevicesOnlyFromItsOwnShader) {
    const auto defining = device->CreateShader("ps.1.1\ndef c1, 1, 0, 0, 1\nmov r0, c1");
    const auto reading = device->CreateShader("ps.1.1\nmov r0, c1");
    device->SetPixelConstants(1, ToFloat4(kGreen).data(), 1);
    for (const auto& [shader, expected] : {std::pair{reading, kGreen}, {defining, kRed}, {reading, kGreen}}) {
        device->SetPixelShader(shader.get());
        Fill(kWhole);
        EXPECT_EQ(Pixel(), expected);
    }
}

TEST_F(GlShaders, EveryByteOfAColourPicksItsOwnConstantAndFogComesFromTheShader) {
    struct Vertex {
        Vec3 position;
        Argb indices;
    };
    const VertexElement elements[] = {{0, DeclType::Float3, DeclUsage::Position},
                                      {12, DeclType::Color, DeclUsage::BlendIndices}};
    const auto declaration = device->CreateDeclaration(elements);
    const auto shader = device->CreateShader(
        "vs_1_1\ndcl_position v4\ndcl_blendindices v1\ndef c95, 255, 0.5, 0, 0\n"
        "mul a0.x, v1.z, c95.x\nmov oPos, v4\nmov oD0, c[a0.x]\nmov oFog, c95.y");
    device->SetDeclaration(declaration.get());
    device->SetVertexShader(shader.get());
    device->SetRenderState(RS::FogEnable, true);
    device->SetRenderState(RS::FogColor, kBlue);
    Show(kArgDiffuse);
    for (Argb n = 0; n < 64; ++n) device->SetVertexConstants(n, ToFloat4(n << 24 | kRed % (1 << 24)).data(), 1);
    for (Argb n = 0; n < 64; ++n) {
        const Vertex triangle[] = {{{-1, 1, 0}, n}, {{3, 1, 0}, n}, {{-1, -3, 0}, n}};
        device->DrawUp(Prim::TriangleList, 1, triangle, sizeof(Vertex));
        EXPECT_EQ(Pixel() >> 24, n);
    }
    EXPECT_TRUE(IsNear(Pixel(), 0x3F800080));
}

}  // namespace

// Every shader of the game on the card, against an interpreter of its text. When these fail, the ground, the sky,
// the water or the optics look wrong.
#include <epoxy/gl.h>

#include <cstring>
#include <random>

#include "effects/shader_texts.h"
#include "picture/frame_fx/frame_fx_shaders.h"
#include "platform/gfx/opengl/glsl.h"
#include "render/drawing/shader_texts.h"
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

constexpr std::string_view kPixelChoices =
    "ps.1.2\ntex t0\ncmp r0, v0_bias, t0, v1\ncnd r1, r0.a, v0_x2, t0\nmul r0, r0, r1";
constexpr std::string_view kPixel2 =
    "ps_2_0\nnrm r0.xyz, v0\ncrs r1.xyz, v0, v1\ndp2add r0.w, v0, v1, v1.w\nexp r1.w, v1.x\nmad_sat r0, r1, v0, r0\n"
    "mov oC0, r0";
constexpr std::string_view kVertexFunctions = R"(
    vs_1_1
    dcl_position v0
    dcl_normal v1
    nop
    lit r0, v0.xyzw
    dst oPos, v0, v1
    exp r1, v1.x
    log r2, v0.y
    logp oT0, v0.z
    add oT1, r1, r2
    mov oT2, r0
    mov oD0, r0
    mov oD1, r0
    mov oFog, r0.y
)";
constexpr std::string_view kVertex2 = R"(
    vs_2_0
    def c200, 3.7, 9.1, 0.5, 1
    dcl_position v0
    dcl_normal v1
    mova a0.xy, c200
    abs r0, v0
    pow r1, r0.x, c200.z
    sgn r2, v1, r0, r0
    nrm r3, v0
    crs r4.xyz, v0, v1
    sincos r5.xy, v1.x, c0, c0
    lrp oPos, c200.z, r1, r2
    mov oT0, r3
    mad oT1, r4, r5.xyxy, c[a0.y + 150]
    mov oT2, r5.xyxy
    mov oD0, r0
    mov oD1, r0
    mov oFog, r0.y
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
                                       NAMED(kOpticGreenPixelShader),
                                       NAMED(kOpticAveragePixelShader),
                                       NAMED(kParticleDistortionPixelShader),
                                       NAMED(kRestOfPixel),
                                       NAMED(kPixelChoices),
                                       NAMED(kPixel2)};
constexpr NamedText kVertexShaders[] = {NAMED(kSkyVertexShader1),
                                        NAMED(kSkyVertexShader2),
                                        NAMED(kFoliageNearVertexShader),
                                        NAMED(kFoliageCoverVertexShader),
                                        NAMED(kParticleDistortionVertexShader),
                                        NAMED(kRestOfVertex),
                                        NAMED(kVertexFunctions),
                                        NAMED(kVertex2)};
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
        for (int n = 0; n < kPixel1ConstantCount; ++n)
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
        GLuint buffer;
        glGenBuffers(1, &buffer);
        glBindBufferBase(GL_UNIFORM_BUFFER, 0, buffer);
        glBufferData(GL_UNIFORM_BUFFER, sizeof constants, &constants, GL_STREAM_DRAW);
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

// Reflections and relief for each pixel: what one texture says is where another is read.
TEST_F(GlShaders, TextureInstructionsReadWhereTheirFormulaPoints) {
    constexpr int kSquares = 4;  // of the map: red tells the column, green the row
    std::vector<Argb> map;
    for (Argb i = 0; i < kSquares * kSquares; ++i) map.push_back(0xFF000000 | i % kSquares << 20 | i / kSquares << 12);
    const auto at = [](Argb column, Argb row) { return 0xFF000000 | column << 20 | row << 12; };
    const auto steering = MakeTexture(1, 1, {0x60A0E000}), places = MakeTexture(kSquares, kSquares, map);
    const auto cube = device->CreateCube(1, 1, 0, Format::A8R8G8B8, Pool::Managed);
    const Argb faces[] = {kRed, kBlack, kGreen, kBlack, kBlue, kBlack};
    for (int face = 0; face < kCubeFaceCount; ++face) cube->Level(0, face)->WriteArgb({&faces[face], 1});
    for (int stage = 0; stage < 4; ++stage) {
        device->SetTexture(stage, stage == 0 ? steering.get() : stage < 3 ? places.get() : cube.get());
        device->SetStage(stage, TS::TexCoordIndex, 0);
        device->SetStage(stage, TS::BumpEnvMat00, 0.8f);
        device->SetStage(stage, TS::BumpEnvMat11, -0.25f);
        device->SetStage(stage, TS::BumpEnvLOffset, 0.5f);
    }
    // The steering texture holds red 0.63, green 0.88, blue 0, alpha 0.38; the coordinates are (0.3, 0.6, 0).
    const std::pair<const char*, Argb> cases[] = {
        {"ps_1_1\ntex t0\ntexreg2ar t1, t0\nmov r0, t1", at(1, 2)},
        {"ps_1_1\ntex t0\ntexreg2gb t1, t0\nmov r0, t1", at(3, 0)},
        {"ps_1_1\ntex t0\ntexbem t1, t0\nmov r0, t1", at(3, 1)},
        {"ps_1_1\ntex t0\ntexbeml t1, t0\nmov r0, t1", 0x7F180800},
        {"ps_1_1\ntexcoord t1\nmov r0, t1", 0xFF4C9900},
        {"ps_1_1\ntexkill t1\nmov r0, v0", kWhite},
        {"ps_1_3\ntex t0\ntexdp3 t1, t0\nmov r0, t1", 0xB6B6B6B6},
        {"ps_1_3\ntex t0\ntexdp3tex t1, t0\nmov r0, t1", at(2, 0)},
        {"ps_1_1\ntex t0\ntexm3x3pad t1, t0_bx2\ntexm3x3pad t2, t0\ntexm3x3tex t3, 1-t0\nmov r0, t3", kGreen},
        {"ps_1_1\ntex t0\ntexm3x3pad t1, 1-t0\ntexm3x3pad t2, 1-t0\ntexm3x3spec t3, t0, c0\nmov r0, t3", kBlue},
        {"ps_1_4\ntexld r0, t0\nphase\ntexld r1, r0\nmov r0, r1", at(2, 3)},
        {"ps_1_4\ntexcrd r0.xyz, t0\nbem r1.rg, r0, r0\nmov r0.rgb, r1\n+mov r0.a, v0.a", 0xFF897200},
        {"ps_2_0\ndcl t0.xy\ndcl_2d s1\ntexld r0, t0, s1\nmov oC0, r0", at(1, 2)},
    };
    const Float4 eye = {0.1f, 0.2f, 1, 0};
    device->SetPixelConstants(0, eye.data(), 1);
    auto strip = QuadOver(kWhole, kWhite);
    for (ScreenVertex& vertex : strip) vertex.u = 0.3f, vertex.v = 0.6f;
    for (const auto& [text, expected] : cases) {
        std::string error;
        const auto shader = device->CreateShader(text, &error);
        ASSERT_TRUE(shader) << error << text;
        device->SetPixelShader(shader.get());
        DrawStrip(strip);
        EXPECT_TRUE(IsNear(Pixel(), expected, 2)) << text;
    }

    // The same in the stages without a shader.
    device->SetPixelShader(nullptr);
    device->SetStage(0, TS::ColorOp, TexOp::BumpEnvMap);
    for (const TS op : {TS::ColorOp, TS::AlphaOp}) device->SetStage(1, op, TexOp::SelectArg1);
    DrawStrip(strip);
    EXPECT_TRUE(IsNear(Pixel(), at(3, 1)));
}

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

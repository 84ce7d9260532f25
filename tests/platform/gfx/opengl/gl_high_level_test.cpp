// High-level shaders on the card. When these fail, the materials of effect files look wrong.
#include "core/math/math_float.h"
#include "platform/gfx/effects/compiled_shaders.h"
#include "platform/gfx/effects/effect.h"
#include "tests/platform/gfx/opengl/gl_fixture.h"

namespace {

using namespace gfx;
using namespace test;

class GlHighLevel : public GlTest {
protected:
    struct Vertex {
        Vec3 place, normal;
        Argb color;
        float u, v;
    };

    // Covers the back buffer with a triangle that the technique draws, and answers the pixel in the middle.
    Argb Draw(const std::string& text) {
        std::string error;
        const std::unique_ptr<Effect> effect =
            Effect::Create(*device, {.name = "a.fx", .text = text, .compiled = &shaders}, pool, &error);
        if (!effect) throw std::runtime_error(error + text);
        const auto set_texture = [&](const char* name, Texture* texture) {
            if (EffectParameter* parameter = effect->Parameter(name)) parameter->SetTexture(texture);
        };
        set_texture("Flat", flat.get());
        set_texture("Cube", cube.get());
        const Mat4 bones[] = {kMat4Identity, mat4_Translation({0.25f, 0, 0.5f})};
        if (EffectParameter* parameter = effect->Parameter("Bones")) parameter->SetMatrices(bones);

        const VertexElement elements[] = {{0, DeclType::Float3, DeclUsage::Position},
                                          {12, DeclType::Float3, DeclUsage::Normal},
                                          {24, DeclType::Color, DeclUsage::Color},
                                          {28, DeclType::Float2, DeclUsage::TexCoord}};
        const auto declaration = device->CreateDeclaration(elements);
        device->SetDeclaration(declaration.get());
        constexpr Vec3 kNormal = {0, 0.5f, 1};
        const Vertex triangle[] = {{{-1, 1, 0}, kNormal, 0x80402010, 0.75f, 0.25f},
                                   {{3, 1, 0}, kNormal, 0x80402010, 0.75f, 0.25f},
                                   {{-1, -3, 0}, kNormal, 0x80402010, 0.75f, 0.25f}};
        Wipe(0);
        effect->Begin(effect->Techniques()[0]);
        effect->BeginPass(0);
        EXPECT_TRUE(device->DrawUp(Prim::TriangleList, 1, triangle, sizeof(Vertex)));
        effect->End();
        return Pixel();
    }

    Ref<Texture> MakeCube() {
        auto made = device->CreateCube(1, 1, 0, Format::A8R8G8B8, Pool::Managed);
        const Argb faces[] = {kRed, kBlack, kGreen, kBlack, kBlue, kBlack};
        for (int face = 0; face < kCubeFaceCount; ++face) made->Level(0, face)->WriteArgb({&faces[face], 1});
        return made;
    }

    EffectPool pool;
    CompiledShaders shaders;
    const Ref<Texture> flat = MakeTexture(2, 1, {kGreen, 0xC0808080}), cube = MakeCube();
};

TEST_F(GlHighLevel, APixelFunctionSeesWhatItsVertexFunctionGives) {
    const std::string vertex = R"(
        float4x3 Bones[2];  int Which = 1;  bool On = true;
        texture Flat;  sampler FlatMap = sampler_state { Texture = <Flat>; MinFilter = Point; MagFilter = Point; };
        texture Cube;  sampler CubeMap = sampler_state { Texture = <Cube>; };
        sampler Edged = sampler_state { Texture = <Flat>; AddressU = Border; BorderColor = 0xFF0000FF; };
        sampler3D Missing;
        float3 PlaceOf(float4x3 bone) { return bone[3]; }
        float4 Tints[2] = {0, 0, 0, 0, 0.25, 0.5, 0.25, 0.5};
        static const float One = 1;
        static const float2 Taps[2] = {-One, 0, -1, One,}, Sides[] = {1, 0, 0, 1};
        matrix<float, 4, 4> Turn = {0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 1};
        int Places[][2] = {{0, 1}, {2, 3}};  float2 Ways[] = {1, 0, 0, 1};
        int4x4 Raster = {0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5};
        int Across(int2x2 raster) { return raster[0][1]; }
        static const float Kernel[2][2] = {{0, 1}, {0.5, 0}}, Flat[2][2] = {0, 1, 0.25, 0};
        float2 line = 0.5;  float Half(float2 point) { return point.x * line.y; }
        static float Level = 0.25;  float Raise(float gain) { Level = Level * gain + 0.25; return Level; }
        float Steps(float to) { float n = 0;  [unroll] for (int i = 0; i < 3; ++i) { if (i < to) n += 0.125; }
                                [branch] if (to > 2) n += 0.125;  return n; }
        static float4 Sum;  float4 Count() { Sum.ga += 1; return Sum; }
        float4 Last(float4 tints[2]) { return tints[1]; }
        float3 LastPlace(float4x3 bones[2]) { return bones[1][3]; }
        bool Halve(inout float4 v, inout int power) { v /= 2; power -= 1; return true; }
        float4 Halved(int4 whole) { float3 power = 2; return Halve(whole, power.y) ? whole * power.y / 4 : 0; }
        static int Calls;  int Next() { return Calls++; }
        void Double(inout float);  void Double(inout int2 v) { v *= 3; }  void Double(inout float v) { v *= 2; }
        float Double(float, const float);  float Double(float v, const float more) { return v * 2 + more; }
        float Once() { int n = 0;  Double(Next(), 0);  Double(n++, 0);  Double(n += 2, 0);  return n * Calls / 12.0; }
        struct Switch { bool on;  void Double(in  out bool own_v) { own_v = on; } };
        float4 Doubled() {
            int all[2] = {1, 1};  float off = 0.5;  Switch none = {false};
            Double(all[Next()]);  none.Double(off);
            return float4(all[0], all[1], Calls, 4 - off) / 4;
        }
        float4 Turned(float4 v) {
            float a; float2 b; float3x3 m = 0;
            float3(b, a) = v;
            if (a < 1) float2(b.y, b.x) = b; else b = 0;
            m._11_22 = float2(a, v.w);
            return float4(b, m._11, m._22);
        }
        float4 Grown(float4 v) {
            float2x2 m = 0;
            float2(v.x, v.y) *= float2(1, 4);
            v.x < 1 ? v.x *= v.x > 0 ? 2 : 1 : 0;
            m._11_22 += v.xy;
            return float4(m._11, m._22, v.zw);
        }
        int Lessened(int n) { int i = 1, all[2] = {0, n}; all[i + 0] *= n *= 0.5; all[1] *= 0.5; return all[1]; }
        static const float3 Ahead = normalize(float3(0, 3, 0));
        float4 Put(float4 v, out float4 there) { return there = v; }
        vector<float, 3> Stay(matrix<float, 4, 3> bone) { bone._41_42_43 = float3(0, 1, 0); return bone[3]; }
        float Second(float4 v) { float one = 1, all[4] = (float[4])v; int i = 0; return all[i] * one; }
        struct Seen { float4 place : POSITION; float4 color : COLOR; float2 uv : TEXCOORD0; float4 far : TEXCOORD5;
                      float3 normal : NORMAL; float2 taps[2] : TEXCOORD1; float2x3 frame : TEXCOORD3; };
        Seen Move(float4 place : POSITION, float3 normal : NORMAL, float4 color : COLOR, float2 uv : TEXCOORD0) {
            Seen seen = {float4(place.xyz, 1), color, uv, float4(mul(place, Bones[Which]), 2), normal,
                         {uv.yx, uv}, {normal.zyx, normal}};
            return seen;
        })";
    const struct {
        const char* version;
        const char* result;
        Argb expected;
    } cases[] = {
        {"ps_2_0", "seen.color", 0x80402010},
        {"ps_1_1", "float4(seen.far.zw - 0.5, 0, On)", 0xFF00FF00},
        {"ps_2_0", "float4(PlaceOf(Bones[1]), 1)", 0xFF400080},
        {"ps_2_0", "Second(seen.color)", 0x40404040},
        {"ps_2_0", "tex2D(FlatMap, seen.uv)", 0xC0808080},
        {"ps_2_0", "float4(Bones[1]._41_42_43, 1)", 0xFF400080},
        {"ps_2_0", "float4(Bones[1]._m30_m00_m32, 1)", 0xFF40FF80},
        {"ps_2_0", "float4(Stay(Bones[1]), 1)", 0xFF00FF00},
        {"ps_2_0", "Half(1)", 0x80808080},
        {"ps_2_0", "Halved(float4(2, 3, 4, 5))", 0x80404080},
        {"ps_2_0", "Doubled()", 0xFF804040},
        {"ps_2_0", "Once()", 0x40404040},
        {"ps_2_0", "Turned(seen.color)", 0x80204010},
        {"ps_2_0", "Grown(seen.color)", 0x80808010},
        {"ps_2_0", "Lessened(2) * seen.uv.yyyy", 0x40404040},
        {"ps_2_0", "float4(Ahead, normalize(seen.uv.x)) * float4(1, any(seen.uv.y), 1, all(Which))", kGreen},
        {"ps_2_0", "Last(Tints)", 0x80408040},
        {"ps_2_0", "((float4x4)1)[Which] * (On ? 0.5h : 0h)", 0x80808080},
        {"ps_2_0", "float4(LastPlace(Bones), 1)", 0xFF400080},
        {"ps_2_0", "Raise(line.x * 2)", 0x80808080},
        {"ps_2_0", "Count()", kGreen},
        {"ps_3_0", "Steps(seen.far.w + 1)", 0x80808080},
        {"ps_2_0", "Tints[1].xyzw *= 0.5", 0x40204020},
        {"ps_2_0", "++Turn[0].x / 4", 0x40404040},
        {"ps_2_0", "Put(seen.color, Tints[0])", 0x80402010},
        {"ps_2_0", "float4(Turn[Which].xyz, Tints[Which][Which + 1])", 0x40FF0000},
        {"ps_2_0", "Tints[seen.uv.x * 2]", 0x80408040},
        {"ps_2_0", "float4(Taps[1], 0, 1)", kGreen},
        {"ps_2_0", "float4(Places[Which][0] == 2, Ways[Which].y, Kernel[Which][0] + Flat[Which][0], 1)", 0xFFFFFFBF},
        {"ps_2_0", "float4(Raster[Which][2] == 14, Across(int2x2(1, 0, 1, 1)), 0, 1)", kRed},
        {"ps_2_0", "ldexp(seen.color, 1)", 0xFF804020},
        {"ps_2_0", "tex2D(Edged, seen.uv + 1)", kBlue},
        {"ps_2_0", "tex2Dproj(FlatMap, float4(0.5, 0, 0, 2))", kGreen},
        {"ps_2_0", "tex1D(FlatMap, 0.25)", kGreen},
        {"ps_2_0", "lit(1, 0.5, 2).zzzw", 0xFF404040},
        {"ps_2_0", "-fmod(-seen.uv.xxxx, 0.5)", 0x40404040},
        {"ps_2_0", "normalize(seen.color * 0) + sqrt(-seen.far.w / 8)", 0x80808080},
        {"ps_2_0", "texCUBE(CubeMap, seen.normal)", kBlue},
        {"ps_2_0", "tex3D(Missing, seen.normal) + float4(0, 0, 1, 0)", kBlue},
        {"ps_3_0", "float4(seen.normal, 1)", 0xFF0080FF},
        {"ps_2_0", "float4(seen.taps[1], seen.frame[1].y, 1)", 0xFFBF4080},
    };
    for (const auto& c : cases) {
        const std::string pixel = std::string("float4 Shade(Seen seen) : COLOR { return ") + c.result + "; }";
        EXPECT_TRUE(IsNear(Draw(vertex + pixel + "technique { pass { VertexShader = compile vs_3_0 Move();" +
                                "PixelShader = compile " + c.version + " Shade(); } }"),
                           c.expected))
            << c.result;
    }
}

TEST_F(GlHighLevel, ShadersOfEqualStatementsMayReadOtherThings) {
    const std::string pass = "technique { pass { PixelShader = compile ps_2_0 Shade(); } }";
    EXPECT_EQ(Draw("texture Flat;  sampler2D Map = sampler_state { Texture = <Flat>; };"
                   "float4 Shade(float2 at : TEXCOORD) : COLOR { return tex2D(Map, at); }" +
                   pass),
              0xC0808080);
    EXPECT_EQ(Draw("texture Cube;  samplerCUBE Map = sampler_state { Texture = <Cube>; };"
                   "float4 Shade(float3 at : TEXCOORD) : COLOR { return texCUBE(Map, at); }" +
                   pass),
              kRed);
    const std::string shade = "float4 Shade() : COLOR { return Tints[Last]; }" + pass;
    EXPECT_EQ(Draw("int Last = 1;  float4 Tints[2] = {{0, 0, 0, 0}, {1, 0, 0, 1}};" + shade), kRed);
    EXPECT_EQ(Draw("int Last = 2;  float4 Tints[3] = {{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 1, 0, 1}};" + shade), kGreen);
}

TEST_F(GlHighLevel, WhatAStaticStartsWithMayCallFunctions) {
    EXPECT_EQ(Draw("float4 Tint = {0, 1, 0, 1};  float4 Turned(float4 color) { return color.yzxw; }"
                   "static float4 Red = Turned(Tint), Others[2] = {Red.yzxw, Turned(Red) + float4(0, Red.x, 0, 0)};"
                   "void Put(float4 place : POSITION, out float4 there : POSITION, out float4 color : COLOR) {"
                   "    there = place;  color = Others[0]; }"
                   "float4 Shade(float4 color : COLOR) : COLOR { return color + Others[1]; }"
                   "technique { pass { VertexShader = compile vs_2_0 Put(); PixelShader = compile ps_2_0 Shade(); } }"),
              0xFF00FFFF);
}

TEST_F(GlHighLevel, WhatALoopDeclaresIsKnownToTheEndOfTheBlockRoundIt) {
    EXPECT_EQ(Draw("float4 Shade() : COLOR { float n = 0;  [unroll] for (int i = 0, j; i < 8; i++) if (i == 3) break;"
                   "if (i > 0) { n = i;  for (float i = 0; i < 0.9; i += 0.5) ;  n -= i; }"
                   "return float4(n - 2, i == 3, 0, 1); }"
                   "technique { pass { PixelShader = compile ps_3_0 Shade(); } }"),
              kGreen);
}

// What breaks without it: one slip in an effect file, and the card stands still.
TEST_F(GlHighLevel, ALoopThatNeverEndsIsLeft) {
    EXPECT_EQ(Draw("float4 Tint = {0, 1, 0, 1};"
                   "float4 Shade() : COLOR { float n = 0; while (Tint.y > 0) n += 1; return n == 65025 ? Tint : 1; }"
                   "technique { pass { PixelShader = compile ps_3_0 Shade(); } }"),
              kGreen);
}

// What breaks without it: the game stands still while the driver reads megabytes, when such a model is first seen.
TEST_F(GlHighLevel, FunctionsWithinOneAnotherKeepTheProgramShort) {
    std::string value = "Tint";
    for (int i = 0; i < 12; ++i) value = "normalize(" + value + ")";
    EXPECT_EQ(Draw("float4 Tint = {0, 3, 0, 4};  float4 Shade() : COLOR { return " + value +
                   "; } technique { pass { PixelShader = compile ps_2_0 Shade(); } }"),
              0xCC009900);
}

TEST_F(GlHighLevel, GoesTogetherWithStagesAndAssembler) {
    const std::string functions = R"(
        float4 Tint = {0, 1, 0, 1};
        float4 Move(float4 place : POSITION, out float4 color : COLOR, out float fog : FOG) : POSITION {
            color = Tint;
            fog = 0.5;
            return place;
        }
        void Put(float4 place : POSITION, out float4 there : POSITION, out float4 color : COLOR) {
            there = place;
            color = Tint;
        }
        float4 Shade(float4 color : COLOR, float2 place : VPOS) : COLOR { return color * Tint + (place.x == 16); }
        void Tell(float4 place : POSITION, out float4 there : POSITION, out float4 told[2] : TEXCOORD2) {
            there = place;
            told[0] = 1;
            told[1] = Tint;
        }
        float4 Hear(float4 told[2] : TEXCOORD2) : COLOR { return told[1]; }
        struct Sent { float4 place : SV_Position; float4 color : COLOR; };
        Sent Send(float4 place : sv_position) { Sent sent = {place, Tint}; return sent; }
        float4 Take(Sent sent) : SV_Target0 { return sent.color * (sent.place.x == 16); }
    )";
    const struct {
        const char* pass;
        Argb expected;
    } cases[] = {
        {"VertexShader = compile vs_1_1 Move(); ColorOp[0] = SelectArg1; ColorArg1[0] = Diffuse;", kGreen},
        {"VertexShader = compile vs_1_1 Put(); ColorOp[0] = SelectArg1; ColorArg1[0] = Diffuse;", kGreen},
        {"VertexShader = compile vs_1_1 Move(); FogEnable = true; FogColor = 0xFF0000FF; PixelShader = asm { ps_1_1\n"
         "mov r0, v0 };",
         0xFF008080},
        {"VertexShader = asm { vs_1_1\n dcl_position v0\n mov oPos, v0 };  PixelShader = compile ps_2_0 Shade();",
         kWhite},
        {"VertexShader = compile vs_2_0 Send();  PixelShader = compile ps_2_0 Take();", kGreen},
        {"VertexShader = compile vs_2_0 Tell();  PixelShader = compile ps_2_0 Hear();", kGreen},
    };
    for (const auto& c : cases)
        EXPECT_TRUE(IsNear(Draw(functions + "technique { pass { " + c.pass + " } }"), c.expected)) << c.pass;
}

}  // namespace

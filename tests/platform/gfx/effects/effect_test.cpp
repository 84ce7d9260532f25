#include "platform/gfx/effects/effect.h"

#include <gmock/gmock.h>

#include <map>

#include "core/math/math_float.h"
#include "platform/gfx/adapters.h"
#include "platform/gfx/call_log.h"
#include "platform/gfx/effects/compiled_shaders.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"

namespace {

using namespace gfx;
using testing::ElementsAre;
using testing::HasSubstr;

class EffectTest : public testing::Test, public EffectIncludes {
protected:
    std::optional<std::string> Read(std::string_view name) const override {
        const auto found = files.find(name);
        return found != files.end() ? std::optional(found->second) : std::nullopt;
    }

    std::unique_ptr<Effect> Compile(std::string_view text, std::vector<std::string_view> macros = {}) {
        error.clear();
        return Effect::Create(*device, {"a.fx", text, macros, this, &shaders}, pool, &error);
    }

    // Compiles the text and begins the first pass of its first technique.
    std::unique_ptr<Effect> Start(std::string_view text, std::vector<std::string_view> macros = {}) {
        std::unique_ptr<Effect> effect = Compile(text, macros);
        if (!effect) throw std::runtime_error(error);
        effect->Begin(effect->Techniques()[0]);
        effect->BeginPass(0);
        return effect;
    }

    const DeviceState& State() const { return device->State(); }

    std::unique_ptr<Adapters> adapters = Adapters::Open();
    std::unique_ptr<Device> device = adapters->CreateDevice({});
    std::map<std::string_view, std::string> files;
    EffectPool pool;
    CompiledShaders shaders;
    std::string error;
};

TEST_F(EffectTest, APassSendsStatesGivenAsNumbersNamesAndParameters) {
    Start(R"(
        static const int kTints = 2;
        float4 Tints[kTints] = {{1, 0.5, 0, 2}, {0, 0, 0, 0},};
        float4 Up = {normalize(float3(0, 5, 0)), 0.5};
        float4 Tint < string Help = "in two " "pieces"; string Mark = "\"\\"; > = float4(float3(1, 0.5, 0), 2);
        static const float kQuarter = 0.25h;
        float Fade = float( kQuarter );
        float3 Down = -normalize(half3(0, 3, 4)) * 5;
        int Reference = 77;
        float4x4 Scroll = {float4(1, 0, 0, 0), {0, 1, 0, 0}, {0.5, -2.5e-1, 1, 0}, {0, 0, 0, 1}};
        technique { pass {
            ZFunc = Never;  zfunc = GREATEREQUAL;
            AlphaRef = <Reference>;  StencilMask = -1;  FogEnable = (TRUE);
            FogEnd = 250;  FogStart = <Fade>;  Ambient = <Fade>;  MaterialAmbient = <Up>;
            FogColor = 0x80C0FFEE;  TextureFactor = <Tint>;
            ColorArg1[3] = Texture | Complement;
            TexCoordIndex[1] = CameraSpaceReflectionVector | 1;
            MipMapLodBias[2] = -2;
            TextureTransform[2] = <Scroll>;
            MaterialDiffuse = float4(1, 2, 3, <Fade>);  MaterialEmissive = <Tint>;
            LightDirection[4] = <Down>;  LightAttenuation2[4] = 3;  LightEnable[4] = true;
            LightDiffuse[4] = {Tint.bgr, Fade};  LightAmbient[4] = float4(normalize(float2(2, 3) + 1), 0, 1);
        } })");
    EXPECT_EQ(State().Get(RS::ZFunc), StateValue(Compare::GreaterEqual).word);
    EXPECT_EQ(State().Get(RS::AlphaRef), 77);
    EXPECT_EQ(State().Get(RS::StencilMask), 0xFFFFFFFF);
    EXPECT_EQ(State().Get(RS::FogEnable), 1);
    EXPECT_EQ(State().GetFloat(RS::FogEnd), 250);
    EXPECT_EQ(State().Get(RS::Ambient), 0x40404040);
    EXPECT_EQ(State().material.ambient, (ColorF{0, 1, 0, 0.5f}));
    EXPECT_EQ(State().GetFloat(RS::FogStart), 0.25f);
    EXPECT_EQ(State().Get(RS::FogColor), 0x80C0FFEE);
    EXPECT_EQ(State().Get(RS::TextureFactor), 0xFFFF8000);
    EXPECT_EQ(State().Get(3, TS::ColorArg1), 0x12);
    EXPECT_EQ(State().Get(1, TS::TexCoordIndex), 0x30001);
    EXPECT_EQ(State().Get(2, SS::MipLodBias), StateValue(-2.0f).word);
    EXPECT_THAT(State().texture_transforms[2].m[2], ElementsAre(0.5f, -0.25f, 1, 0));
    EXPECT_EQ(State().material.diffuse, (ColorF{1, 2, 3, 0.25f}));
    EXPECT_EQ(State().material.emissive, (ColorF{1, 0.5f, 0, 2}));
    EXPECT_THAT(State().enabled_lights, ElementsAre(4));
    EXPECT_THAT(State().lights.at(4).light.direction, ElementsAre(0, -3, -4));
    EXPECT_THAT(State().lights.at(4).light.attenuation, ElementsAre(0, 0, 3));
    EXPECT_EQ(State().lights.at(4).light.diffuse, (ColorF{0, 0.5f, 1, 0.25f}));
    EXPECT_EQ(State().lights.at(4).light.ambient, (ColorF{0.6f, 0.8f, 0, 1}));
}

TEST_F(EffectTest, ValuesAreCalculatedAsShadersWould) {
    const struct {
        const char* value;
        float number;
    } cases[] = {
        {"2 + 3 * 4 - 10 / 4 % 3", 12},
        {"7 / 2.0 + (float)7 / 2 + 7u / 2 + abs(-7) / (kOne + 1) + 1.f / 2", 13.5f},
        {"1 + 1 == 2 && 3 > 2 || 0", 1},
        {"!(2 <= 1) + (1 != 1) + (1 < 2) + (2 >= 3)", 2},
        {"1 | 6 & 3 ^ 8 | ~-17", 27},
        {"1 << 4 >> 2", 4},
        {"0 ? 1 : 2 < 3 ? 4 : 5", 4},
        {"-(1, 2, 3)", -3},
        {"(int)2.75 + (bool)5 + int(-0.5)", 3},
        {"float4(1, 2, 3, 4).wzy.y + (float)float2(5, 6)", 8},
        {"((float3)2).z * {1, 2, 3,}.y", 4},
        {"kPath[1].y * kDown[2] + kBase[kOne][3]", -7},
        {"sqrt(16) + rsqrt(4) + pow(2, 3) + ldexp(1, 4)", 28.5f},
        {"log2(exp2(5)) + log(exp(2)) + log10(1000)", 10},
        {"sin(radians(90)) + cos(0) + tan(0) + degrees(acos(-1))", 182},
        {"asin(0) + atan(0) + atan2(0, 1) + sinh(0) + cosh(0) + tanh(0)", 1},
        {"abs(-2) + sign(-3) + ceil(1.25) + floor(-1.25) + round(1.75) + trunc(-1.75)", 2},
        {"frac(-0.25) + fmod(-5, 3) + step(2, 2) + smoothstep(0, 4, 1)", -0.09375f},
        {"min(1, 2) + max(1, 2) + clamp(5, 0, 3) + saturate(-1) + lerp(2, 4, 0.25)", 8.5f},
        {"length(float2(3, 4)) + distance(float2(3, 9), 5) + dot(float3(1, 2, 3), 2)", 21.472136f},
        {"cross(float3(1, 0, 0), kDown.xzy).z + reflect(float2(1, -1), float2(0, 1)).y", -1},
        {"all(float2(1, 0)) + any(float2(0, 1)) * 2", 2},
        {"sqrt(-1) + 1 / 0 + normalize(0)", 0},
    };
    for (const auto& c : cases) {
        const std::string declared =
            "static const int kOne = 3 - 1.5;  static const float2 kPath[2] = {{1, 2}, {3, 4}};"
            "static const float4x4 kBase = 1;  static const float3 kDown = -float3(0, 0, 2), kNone = 0;";
        Start(declared + "float V = " + c.value + "; technique { pass { FogStart = V;  FogEnd = " + c.value + "; } }");
        EXPECT_FLOAT_EQ(State().GetFloat(RS::FogStart), c.number) << c.value;
        EXPECT_FLOAT_EQ(State().GetFloat(RS::FogEnd), c.number) << c.value;
    }
}

TEST_F(EffectTest, AStateTakesWhatIsChosenAndCalculatedFromParameters) {
    const auto effect = Start(R"(
        bool Solid = false;  int Mode = 2;  float4 Tints[2] = {{1, 0, 0, 1}, {0, 1, 0, 1}};  float Alpha = 0.5, One = 5;
        static const dword kSky = 0x80C0FFEE;  static const float4x4 kFlip = {-1, 0, 0, 0,  0, 1, 0, 0,  0, 0, 1, 0,  0, 0, 0, 1};
        texture Skin;  matrix World = {1, 0, 0, 0,  0, 1, 0, 0,  0, 0, 1, 0,  7, 8, 9, 1};
        pixelshader Red = asm { ps.1.1
            mov r0, c2 };
        technique { pass {
            CullMode = Solid ? Ccw : None;  ZEnable = !Solid;  ZFunc = (Mode == 2 ? LessEqual : Always);
            SrcBlend = One;  DestBlend = <One>;  ColorWriteEnable = Solid ? Red : Green | Blue;  StencilMask = Solid ? 0 : 0xFFFFFFFF;
            AlphaRef = Alpha * 255;  FogColor = Solid ? 0 : kSky;  TextureFactor = Tints[Mode - 1];  Ambient = Alpha;
            WorldTransform = World;  TextureTransform[1] = kFlip;  LightPosition[0] = World[3].xyz;
            Texture[1] = Skin;  Texture[2] = NULL;  AddressU[1] = Solid ? Wrap : Clamp;
            VertexShaderConstant[0] = World;  PixelShaderConstant[1] = Tints;  PixelShader = Red;
        } })");
    const Ref<Texture> skin = device->CreateTexture(4, 4, 1, 0, Format::A8R8G8B8, Pool::Managed);
    effect->Parameter("Skin")->SetTexture(skin.get());
    effect->Commit();
    EXPECT_EQ(State().Get(RS::CullMode), StateValue(Cull::None).word);
    EXPECT_EQ(State().Get(RS::ZEnable), 1);
    EXPECT_EQ(State().Get(RS::ZFunc), StateValue(Compare::LessEqual).word);
    EXPECT_EQ(State().Get(RS::SrcBlend), StateValue(Blend::One).word);
    EXPECT_EQ(State().Get(RS::DestBlend), 5);
    EXPECT_EQ(State().Get(RS::ColorWriteEnable), kWriteGreen | kWriteBlue);
    EXPECT_EQ(State().Get(RS::StencilMask), 0xFFFFFFFF);
    EXPECT_EQ(State().Get(RS::AlphaRef), 127);
    EXPECT_EQ(State().Get(RS::FogColor), 0x80C0FFEE);
    EXPECT_EQ(State().Get(RS::TextureFactor), 0xFF00FF00);
    EXPECT_EQ(State().Get(RS::Ambient), 0x80808080);
    EXPECT_EQ(State().texture_transforms[1].m[0][0], -1);
    EXPECT_THAT(State().lights.at(0).light.position, ElementsAre(7, 8, 9));
    EXPECT_EQ(State().textures[1], skin.get());
    EXPECT_EQ(State().Get(1, SS::AddressU), StateValue(Address::Clamp).word);
    EXPECT_THAT(State().vertex_constants[0], ElementsAre(1, 0, 0, 7));
    EXPECT_THAT(State().pixel_constants[2], ElementsAre(0, 1, 0, 1));
    EXPECT_TRUE(State().pixel_shader);

    effect->Parameter("Solid")->SetBool(true);
    effect->Commit();
    EXPECT_EQ(State().Get(RS::CullMode), StateValue(Cull::Ccw).word);
    EXPECT_EQ(State().Get(RS::FogColor), 0);
}

TEST_F(EffectTest, ThePreprocessorChoosesLinesAndFillsInMacros) {
    files = {{"outer", "#include \"inner\"\n#define N INNER\n"}, {"inner", "#define INNER 9"}};
    const struct {
        const char* lines;
        uint32_t n;
    } cases[] = {
        {"#ifdef GIVEN\n#define N 1\n#else\n#define N 2\n#endif", 1},
        {"#ifndef GIVEN\n#define N 1\n#else\n#define N 2\n#endif", 2},
        {"#undef GIVEN\n#if defined(GIVEN)\n#define N 1\n#elif !defined OTHER\n#define N 2\n#elif 1\n#define N "
         "3\n#endif",
         2},
        {"#define N 1\n#if 0\n#if 0\n#else\n#define N 2\n#endif\n#include \"missing\"\ndon't \"\n#endif", 1},
        {"#define LEVEL 3\n#define N 1\n#if 1 || 0 && 0\n#if (LEVEL >= 3) == 1 && UNKNOWN < 1\n#define N "
         "2\n#endif\n#endif",
         2},
        {"#define N 4 | \\\r\n 8 // | 16\n/* #define N 0\n#define N 0 */", 12},
        {"#define LEVEL 3\n#if LEVEL * 2 - 1 >= 5 && 7 / 2 == LEVEL && !true\n#define N LEVEL\n#endif", 3},
        {"#define MOST(a, b) (a >= b ? a : b)\n#define N MOST(3, 4)", 4},
        {"#define true true\n#define N GIVEN true", 1},
        {"#define SUM(a, b) (a + b)\n#define TWICE(x) SUM(x, x) * 2\n#define N TWICE(SUM(1, 2)) - 3", 9},
        {"#define JOIN(a, b) a##b\n#define LEVEL2 7\n#define N JOIN(LEVEL, 2)", 7},
        {"  #  include \"outer\"", 9},
        {"#include <outer> // for N", 9},
        {"#line 12 \"sky.fx\"\n#pragma once\n#define N 6", 6},
    };
    for (const auto& c : cases) {
        Start(std::string(c.lines) + "\ntechnique { pass { AlphaRef = N; } }", {"GIVEN"});
        EXPECT_EQ(State().Get(RS::AlphaRef), c.n) << c.lines;
    }
}

TEST_F(EffectTest, ShadersAreAssembledAndMatricesReachTheirRegistersByColumns) {
    const auto effect = Start(R"(
        #define BASE 10
        #define MOVE(to, from) mov to, from
        float4x3 Bones[2];
        float4 Lights[3];
        float Gain = 3;
        pixelshader Red = asm { ps.1.1
            MOVE(r0, c2) };
        technique { pass {
            VertexShaderConstant[BASE] = <Bones>;
            VertexShaderConstant[94] = <Lights>;
            VertexShaderConstant[96] = {9, 8, 7, 6};
            PixelShaderConstant[2] = <Gain>;
            PixelShader = <Red>;
            VertexShader = asm {
                vs_1_1
                dcl_position v0
                #ifdef BUMPS
                dcl_tangent v1
                #endif
                m4x4 oPos, v0, c[BASE]  ; a remark
            };
        } })",
                              {"BUMPS"});
    const Mat4 bones[] = {kMat4Identity, mat4_Translation({7, 8, 9}), mat4_Translation({1, 1, 1})};
    effect->Parameter("Bones")->SetMatrices(bones);
    effect->Parameter("Lights")->SetVectors(std::array{Vec4{1, 2, 3, 4}, Vec4{5, 6, 7, 8}});
    effect->Commit();

    EXPECT_THAT(State().vertex_constants[13], ElementsAre(1, 0, 0, 7));
    EXPECT_THAT(State().vertex_constants[15], ElementsAre(0, 0, 1, 9));
    EXPECT_THAT(State().vertex_constants[16], ElementsAre(0, 0, 0, 0));
    EXPECT_THAT(State().vertex_constants[95], ElementsAre(5, 6, 7, 8));
    EXPECT_THAT(State().vertex_constants[96], ElementsAre(9, 8, 7, 6)) << "it lies over a part of Lights";
    EXPECT_THAT(State().pixel_constants[2], ElementsAre(3, 3, 3, 3));
    EXPECT_TRUE(effect->Techniques()[0].VertexShaderTakes(DeclUsage::Tangent));
    EXPECT_FALSE(effect->Techniques()[0].VertexShaderTakes(DeclUsage::Normal));

    // Or the terrain, drawn next, would go through the soldier's shader.
    ASSERT_TRUE(State().vertex_shader && State().pixel_shader);
    effect->End();
    EXPECT_FALSE(State().vertex_shader || State().pixel_shader);
}

constexpr char kHighLevelEffect[] = R"(
    typedef float4x3 Bone;
    float4x4 World;  Bone Bones[4];  float Unread;  float3 Sun = {0, 1, 0};  int Lamps = 2;  float4 Gloss = 0.5;
    texture Skin;  textureCUBE Sky;  texture Unseen;
    uniform sampler2D OtherMap, SkinMap { Texture = <Skin>; MinFilter = Point; AddressU = Clamp; BorderColor = 0; };
    sampler SkyMap : register(vs, s1) : register(ps_2_0, s2[1]) = sampler_state { Texture = (Sky); };
    sampler UnseenMap = sampler_state { Texture = <Unseen>; };
    static const float3 kGrey = {0.3, 0.6, 0.1};

    struct Seen { float4 place : POSITION; float2 uv : TEXCOORD0; float3 light : TEXCOORD1; };

    Seen Move(float4 place : POSITION, float3 normal : NORMAL, float3 tangent : TANGENT, float2 uv : TEXCOORD0,
              uniform bool lit, uniform float gain = 3) {
        Seen seen;
        seen.place = mul(float4(mul(place, Bones[1]), 1), World);
        seen.uv = uv;
        seen.light = lit ? dot(normal, Sun) * gain * Lamps : tangent;
        return seen;
    }
    float4 Shade(Seen seen) : COLOR {
        return tex2D(SkinMap, seen.uv) * dot(seen.light, kGrey) + texCUBE(SkyMap, seen.light) * Gloss;
    }
    technique Lit { pass {
        VertexShader = compile vs_2_0 Move(true);  PixelShader = compile ps_2_0 Shade();
        AddressV[0] = Mirror;  FogEnd = (Lamps * 10 + Gloss.x);;  Sampler[5] = SkinMap;
    } }
    technique Plain { pass { VertexShader = compile vs_1_1 Move(false, <Unread>); } })";

TEST_F(EffectTest, CompiledFunctionsGetTheParametersThatTheyReadAndNoOthers) {
    const auto effect = Start(kHighLevelEffect);
    const Ref<Texture> skin = device->CreateTexture(4, 4, 1, 0, Format::A8R8G8B8, Pool::Managed);
    const Ref<Texture> sky = device->CreateCube(4, 1, 0, Format::A8R8G8B8, Pool::Managed);
    const Mat4 bones[] = {kMat4Identity, mat4_Translation({7, 8, 9})};
    effect->Parameter("Skin")->SetTexture(skin.get());
    effect->Parameter("Sky")->SetTexture(sky.get());
    effect->Parameter("Bones")->SetMatrices(bones);
    effect->Commit();

    EXPECT_EQ(State().textures[0], skin.get());
    EXPECT_EQ(State().textures[3], sky.get());
    EXPECT_EQ(State().textures[5], skin.get());
    EXPECT_EQ(State().Get(5, SS::AddressU), StateValue(Address::Clamp).word);
    EXPECT_EQ(State().Get(0, SS::MinFilter), StateValue(Filter::Point).word);
    EXPECT_EQ(State().Get(0, SS::AddressV), StateValue(Address::Mirror).word);
    EXPECT_EQ(State().GetFloat(RS::FogEnd), 20.5f);
    EXPECT_THAT(State().pixel_constants[0], ElementsAre(0.5f, 0.5f, 0.5f, 0.5f));
    int bone_columns = 0;  // wherever the compiler put them
    for (const auto& constant : State().vertex_constants) bone_columns += constant[3] >= 7 && constant[3] <= 9;
    EXPECT_EQ(bone_columns, 3);

    const auto& lit = effect->Techniques()[0];
    const auto& plain = effect->Techniques()[1];
    const struct {
        const char* name;
        bool by_lit, by_plain;
    } uses[] = {{"World", true, true}, {"Bones", true, true}, {"Sun", true, false},     {"Lamps", true, false},
                {"Skin", true, false}, {"Sky", true, false},  {"Unseen", false, false}, {"Unread", false, false}};
    for (const auto& [name, by_lit, by_plain] : uses) {
        EXPECT_EQ(lit.Uses(*effect->Parameter(name)), by_lit) << name;
        EXPECT_EQ(plain.Uses(*effect->Parameter(name)), by_plain) << name;
    }
    EXPECT_FALSE(lit.VertexShaderTakes(DeclUsage::Tangent));
    EXPECT_TRUE(plain.VertexShaderTakes(DeclUsage::Tangent));
}

TEST_F(EffectTest, AParameterChoosesAShaderOfATableTogetherWithWhatItReads) {
    const auto effect = Start(R"(
        int Hour = 2;  float4 Day = {1, 0, 0, 1};  float4 Night = {0, 0, 1, 1};
        float4 Shade(uniform float4 tint, uniform bool lit) : COLOR { return lit ? tint : 1 - tint; }
        pixelshader Shades[] = {NULL, compile ps_2_0 Shade(Day, true), compile ps_2_0 Shade(Night, false)};
        technique { pass { PixelShader = (Shades[Hour]); } })");
    const auto* const night = State().pixel_shader;
    EXPECT_THAT(State().pixel_constants[0], ElementsAre(0, 0, 1, 1));
    effect->Parameter("Hour")->SetInt(1);
    effect->Commit();
    EXPECT_NE(State().pixel_shader, night);
    EXPECT_THAT(State().pixel_constants[0], ElementsAre(1, 0, 0, 1));
    effect->Parameter("Day")->SetVector({1, 1, 0, 1});
    effect->Commit();
    EXPECT_THAT(State().pixel_constants[0], ElementsAre(1, 1, 0, 1));
    EXPECT_TRUE(effect->Uses(*effect->Parameter("Night")) && effect->Uses(*effect->Parameter("Hour")));
    effect->End();
    EXPECT_FALSE(State().pixel_shader);
}

// Or each start of the game would take a tenth of a second longer.
TEST_F(EffectTest, CompiledShadersAreKeptFromRunToRunUntilTheirTextChanges) {
    const ScratchFolder folder;
    CompiledShaders compiled;
    const auto compile = [&](std::string text) {
        compiled.Load("shaders.dat");
        const auto effect =
            Effect::Create(*device, {.name = "a.fx", .text = text, .compiled = &compiled}, pool, &error);
        const int count = compiled.CompiledCount();
        EXPECT_TRUE(effect && effect->Uses(*effect->Parameter("Gloss"))) << error;
        EXPECT_TRUE(compiled.Save("shaders.dat"));
        return count;
    };
    EXPECT_EQ(compile(kHighLevelEffect), 3);
    EXPECT_EQ(compile(kHighLevelEffect), 0);
    std::string changed = kHighLevelEffect;
    changed.replace(changed.find("* Gloss"), 1, "+");
    EXPECT_EQ(compile(changed), 3);

    const std::string written = folder.Read("shaders.dat");
    const Bytes file(written.begin(), written.end());
    ForEachDamage(
        file,
        [&](const Bytes& damaged) {
            folder.Put("shaders.dat", damaged);
            compiled.Load("shaders.dat");
        },
        file.size() / 50);
    EXPECT_EQ(compile(changed), 3);
}

TEST_F(EffectTest, CommitSendsOnlyWhatHasChanged) {
    const auto effect = Start(R"(
        matrix World;  float Alpha;  texture Skin;  float Unread;
        technique { pass {
            FogEnd = <Unread>;  FogEnd = 5;
            Lighting = false;  WorldTransform = <World>;  MaterialDiffuse = {1, 1, 1, <Alpha>};  Texture[1] = <Skin>;
        } })");
    CallLog log;
    const auto commit = [&] {
        log.Clear();
        device->Record(&log);
        effect->Commit();
        device->Record(nullptr);
        std::vector<CallKind> kinds;
        for (const Call& call : log.calls) kinds.push_back(call.kind);
        return kinds;
    };
    effect->Parameter("World")->SetMatrix(kMat4Identity);
    EXPECT_THAT(commit(), ElementsAre(CallKind::SetTransform));

    Ref<Texture> skin = device->CreateTexture(4, 4, 1, 0, Format::A8R8G8B8, Pool::Managed);
    effect->Parameter("World")->SetMatrix(kMat4Identity);
    effect->Parameter("World")->SetFloat(5);  // the wrong kind
    effect->Parameter("Unread")->SetFloat(1);
    effect->Parameter("Alpha")->SetFloat(0.5f);
    effect->Parameter("Skin")->SetTexture(skin.get());
    EXPECT_THAT(commit(), ElementsAre(CallKind::SetMaterial, CallKind::SetTexture));
    EXPECT_EQ(State().textures[1], skin.get());
    EXPECT_THAT(commit(), ElementsAre());

    // A level's textures go while the effects stay.
    skin.reset();
    effect->BeginPass(0);
    EXPECT_EQ(State().textures[1], nullptr);
    EXPECT_FALSE(effect->BeginPass(1));
}

TEST_F(EffectTest, SharedParametersHaveOneValueInAllEffectsOfAPool) {
    EXPECT_FALSE(Compile("shared texture End; nonsense"));  // must leave no mark on the pool
    const char* text =
        "shared float End = 10; float Start = 1; technique { pass { FogEnd = <End>; FogStart = <Start>; } }";
    const auto first = Start(text);
    first->Parameter("End")->SetFloat(20);
    first->Parameter("Start")->SetFloat(2);

    const auto second = Start(text);
    EXPECT_EQ(State().GetFloat(RS::FogEnd), 20);
    EXPECT_EQ(State().GetFloat(RS::FogStart), 1);
    first->Parameter("End")->SetFloat(30);
    second->Commit();
    EXPECT_EQ(State().GetFloat(RS::FogEnd), 30);

    EXPECT_FALSE(Compile("shared float4 End; technique {}"));
    EXPECT_THAT(error, HasSubstr("another type"));
}

TEST_F(EffectTest, IncludedFilesMayDeclareTheSame) {
    files = {{"common",
              "float Start : FOG = 2, End;  shared float Reference = 7;  texture Skin;  sampler SkinMap;"
              "static const float kGain = 2;  float4 Brighter(float4 color) { return color * kGain; }"}};
    const char* text = R"(
        #include "common"
        float End = 3;  sampler SkinMap = sampler_state { Texture = <Skin>; };
        #include "common"
        float4 Shade(float2 at : TEXCOORD) : COLOR { return Brighter(tex2D(SkinMap, at)); }
        technique { pass {
            FogStart = <Start>;  FogEnd = <End>;  AlphaRef = <Reference>;  PixelShader = compile ps_2_0 Shade();
        } })";
    const auto first = Start(text);
    const Ref<Texture> skin = device->CreateTexture(4, 4, 1, 0, Format::A8R8G8B8, Pool::Managed);
    first->Parameter("Skin")->SetTexture(skin.get());
    first->Commit();
    EXPECT_EQ(State().GetFloat(RS::FogStart), 2);
    EXPECT_EQ(State().GetFloat(RS::FogEnd), 3);
    EXPECT_EQ(State().Get(RS::AlphaRef), 7);
    EXPECT_EQ(State().textures[0], skin.get());

    first->Parameter("Reference")->SetFloat(8);
    const auto second = Start(text);
    EXPECT_EQ(State().Get(RS::AlphaRef), 8);
}

TEST_F(EffectTest, AFaultIsReportedWithItsFileLineAndWord) {
    files = {{"self", "#include \"self\""}, {"bad", "\n\nfloat 5;"}};
    const auto in_pass = [](std::string line) { return "float4 V; matrix M; technique { pass {\n" + line + "} }"; };
    const auto with_shader = [](std::string code) {
        return code + "\ntechnique { pass { PixelShader = compile ps_2_0 Shade(); } }";
    };
    std::string doubling = "#define M0\n", nested = "M[0]";
    for (int i = 1; i < 30; ++i) {
        const std::string before = " M" + std::to_string(i - 1);
        doubling += "#define M" + std::to_string(i) + before + before + "\n";
        nested = "M[" + nested + "._11_22.x]";
    }
    std::string ones;
    for (int i = 0; i < 1000; ++i) ones += " + 1";
    std::string rests;
    for (int i = 0; i < 9000; ++i) rests += " % 7";
    std::string quotes = "\"";
    for (int i = 0; i < 100'000; ++i) quotes += "\\\"";
    std::string loops;
    for (const std::string i : {"a", "b", "c", "d", "e", "f", "g", "h", "i"})
        loops += "for (int " + i + " = 0; " + i + " < uv.x; ++" + i + ") ";
    const struct {
        std::string text;
        const char* error;
    } cases[] = {
        {in_pass("ZEnabel = 1;"), R"(a.fx, line 2, "ZEnabel": unknown state)"},
        {in_pass("ZFunc = SrcAlpha;"), R"("SrcAlpha": unknown value for ZFunc)"},
        {in_pass("ColorOp[8] = Add;"), R"("8": must be from 0 to 7)"},
        {in_pass("Texture[0] = <Missing>;"), R"("Missing": unknown parameter)"},
        {in_pass("WorldTransform = <V>;"), "type does not fit"},
        {"dword Red = 0xFFFF0000; technique { pass { TextureFactor = <Red>; } }", "type does not fit"},
        {in_pass("MaterialDiffuse = {1, 1, 1, 1, 1};"), R"(expected "}")"},
        {in_pass("VertexShaderConstant[253] = <M>;"), "past the last register"},
        {in_pass("VertexShader = asm { ps.1.1\nmov r0, c0 };"), "of the other kind"},
        {in_pass("PixelShader = asm { ps.1.1\njump r0 };"), R"(a.fx, line 3, "jump": unknown instruction)"},
        {"technique { pass {\nZEnable = 1;\n}\n\n\n", R"(line 3, "}": expected "}" behind it)"},
        {with_shader("#define TWICE(x) ((x) * 2\nfloat4 Shade() : COLOR\n{\n return TWICE(1);\n}"),
         R"(line 4, "(": no bracket closes it, by the macro in a.fx, line 1; a.fx, line 1, "TWICE": the brackets)"},
        {with_shader("float4 Shade() : COLOR\n{\n return 1];\n}"), R"(line 3, "]": no bracket is open for it)"},
        {"#define suma, b) (a + b)", R"(line 1, "suma": the macro's arguments lack)"},
        {in_pass("VertexShader = asm {\nvs_1_1\nmov oPos, v0\n; PixelShader = asm { ps_1_1\nmov r0, c0 };"),
         R"(line 2, "{": no bracket closes it)"},
        {"#define GREY {0.5, 0.5, 0.5\n\nfloat3 V = GREY;",
         R"(line 3, "0.5": expected "}" behind it, by the macro in a.fx, line 1)"},
        {in_pass("PixelShader = compile ps_2_0 Main();"), R"(line 2, "Main": unknown function)"},
        {in_pass("PixelShader = compile ps_4_0 Main();"), R"("ps_4_0": expected a version)"},
        {in_pass("AlphaRef = V * 2;"), "expected a single number"},
        {in_pass("AlphaRef = V;"), R"("V": the parameter's type does not fit here)"},
        {in_pass("FogEnd = M + (1, 2);"), R"("M": the parameter's type does not fit here)"},
        {in_pass("Texture[0] = 5;"), R"("5": expected a parameter)"},
        {in_pass("FogEnd = sqr(2);"), R"("sqr": unknown function)"},
        {in_pass("FogEnd = " + std::string(5000, '-') + "1;"), "nested too deeply"},
        {in_pass("FogEnd = 1" + ones + ";"), "too long"},
        {in_pass("PixelShader = Main;"), R"("Main": unknown shader)"},
        {"pixelshader A[2] = {NULL, NULL};  pixelshader B[2] = {NULL, A[1]};", R"("A": only a pass can choose)"},
        {in_pass("FogEnd = (1 + (2 * Missing));"), R"("Missing": unknown parameter)"},
        {"float4 Main(float4 p : POSITION) : POSITION {", R"("float4": what begins here never ends)"},
        {with_shader("float4 Shade() : COLOR {\n    if (true) {\n        return 1;\n}"), R"(line 1, "float4": what)"},
        {with_shader("float4 Shade(float2 uv : TEXCOORD0,\n    return 1;\n}"), R"(line 1, "(": no bracket closes it)"},
        {"float4 Old(float2 uv : TEXCOORD0,\n float4 Shade(uniform bool lit) { return 1; }\n return float4(uv, 0, 1); "
         "}\n"
         "technique { pass { PixelShader = compile ps_2_0 Old(true)); } }",
         R"(line 1, "(": no bracket closes it)"},
        {"float4 Shade(uniform float2 uv) : COLOR { return 1; }\ntechnique { pass {\n"
         "PixelShader = compile ps_2_0 Shade(float2(1, 2);\nFogEnd = (1);\n} }",
         R"(line 3, ";": expected)"},
        {"struct Seen { float4 place : POSITION; }\nSeen Move(float4 place : POSITION) {}",
         R"(line 2, "Seen": expected ";" before it)"},
        {with_shader("float4 Shade(float2 uv : TEXCOORD0) : COLOR\n{\n    return Glos;\n}"),
         R"(a.fx, line 3, "Glos": unknown variable)"},
        {with_shader("float4 Shade() : COLOR\n{ return 1 }"), R"(a.fx, line 2: expected ";")"},
        {with_shader("const float Gain = 1;\nfloat4 Shade() : COLOR { return Gain *= 2; }"), "line 2, \"assign\""},
        {with_shader("float Half(float x) { return x / 2; }\nstatic float A = Half(1),\nB = Half(Glos);"
                     "float4 Shade() : COLOR { return A; }"),
         R"(line 3, "Glos")"},
        {with_shader("static const float2 taps[2] = {1, 0, 0};  float4 Shade() : COLOR { return taps[1].xyxy; }"),
         "cannot convert"},
        {with_shader("float4 Shade() : COLOR {\nfloat2 taps[2] = {1, 0, 0, 1}; return Glos; }"), R"(line 2, "Glos")"},
        {with_shader("float4 Shade(float4x4 M : COLOR) : COLOR { return " + nested + "; }"), "too long"},
        {with_shader("float4 Shade(float2 uv : TEXCOORD0) : COLOR { return noise(uv); }"),
         R"("noise": no matching overloaded)"},
        {with_shader("void Half(inout float v) { v /= 2; }\nfloat4 Shade(float2 uv : TEXCOORD0) : COLOR {\nHalf(uv);\n"
                     "return lit(uv.x, uv.y, 2); }"),
         R"(line 3, "Half": no matching overloaded)"},
        {with_shader(
             "float Half(float of) { return of / 2; }\n\nfloat4 Shade(float2 : TEXCOORD0) : COLOR\n{ return 1; }\n"),
         "line 4: the compiler cannot read"},
        {with_shader("float4 Shade(float2 uv : TEXCOORD0) : COLOR {\n  return " + std::string(300, '(') + "1; }"),
         R"(line 2, "(": too many brackets are open)"},
        {with_shader("float4 Shade(float2 uv : TEXCOORD0) : COLOR { " + loops + "uv.y += i; return uv.y; }"),
         "too much stands within one another"},
        {with_shader("float4 Shade(int2 at : TEXCOORD0) : COLOR { float4 a[999]; a[at.x] = 1; return a[at.y]; }"),
         "arrays of more than 768"},
        {with_shader("static const float4 a[5000]; float4 Shade(int at : TEXCOORD0) : COLOR { return a[at]; }"),
         "tables of more than 4096"},
        {with_shader("float4 Shade(float u : TEXCOORD0) : COLOR { return u" + rests + "; }"),
         R"("Shade": it is too long)"},
        {with_shader("float4 Shade() : COLOR { float taps[99999999] = {1}; return taps[0]; }"), "cannot read"},
        {with_shader("float4 Shade(float2 uv : TEXCOORD) : COLOR {\nreturn uv.x & uv.y; }"),
         "line 2: the compiler cannot do this"},
        {with_shader("float4 Shade(float u : TEXCOORD, float v : TEXCOORD0) : COLOR { return u + v; }"),
         "two have this"},
        {with_shader("float4 Shade() { return 1; }"), R"("Shade": what it returns has no semantic)"},
        {with_shader("float4 Shade(float4 taps[99999] : TEXCOORD) : COLOR { return taps[9]; }"),
         "more than 16 vectors"},
        {with_shader("float4 Shade() : COLOUR { return 1; }"), R"("COLOUR0": a pixel shader gives COLOR)"},
        {"float4 Move(float4 p : POSITION) : POSITON { return p; }\n"
         "technique { pass { VertexShader = compile vs_2_0 Move(); } }",
         R"("Move": it gives no POSITION)"},
        {with_shader("float4 Shade(uniform bool lit) : COLOR { return 1; }"), "needs a value for each uniform"},
        {with_shader("sampler Skin = sampler_state { ZEnable = 1; };"), R"("ZEnable": no state of a sampler)"},
        {"float3 V = {1, 2};", "expected 3 numbers"},
        {"float3 V = float2(1, 2);", "expected 3 numbers"},
        {"float4 V = float4(float3(1, 2, 3), float2(4, 5));", R"("float2": more than four numbers)"},
        {"float A; int A;", "the name is taken"},
        {"float A = 1, A = 2;", "the name is taken"},
        {"float A : WORLD, A : VIEW;", "the name is taken"},
        {"float A[100000000];", "must be from 1 to 256"},
        {"float A[2][200];", "must be from 1 to 128"},
        {"float A[];", R"(";": expected "=")"},
        {"float2 A[] = {1, 2, 3};", "expected 2 numbers"},
        {"float A;", "no technique"},
        {"#include \"bad\"", R"(bad, line 3, "5": expected a name)"},
        {"#include \"missing\"", R"("missing": the file cannot be read)"},
        {"#include \"self\"", "too many includes"},
        {"#define F(x) x\nF(1, 2)", R"(line 2, "F": the macro takes another number of arguments)"},
        {"#define F(x) x\nF(1", "never closed"},
        {"\n#ifdef A\n", R"(line 2, "ifdef": there is no #endif)"},
        {"#if 1\n#else\n#else\n#endif", "line 3"},
        {"#if " + std::string(5000, '('), "nested too deeply"},
        {quotes, "too long"},
        {"/* open", "never ends"},
        {doubling + "M29", "too long"},
        {"#define x " + std::string(8000, 'w') +
             "\n#define y x x x x x x x x x x\n#define z y y y y y y y y y y\nz z z z z z",
         "too long"},
    };
    for (const auto& c : cases) {
        EXPECT_FALSE(Compile(c.text)) << c.text;
        EXPECT_THAT(error, HasSubstr(c.error));
    }
}

TEST_F(EffectTest, DamagedTextsAreRefusedWithALineOrCanBeDrawnWith) {
    files = {{"i", "shared matrix M;"}};
    const std::string text = R"(#include "i"
#if defined(A) || 2 > 1
#define S 1
#endif
texture T < string s = "x"; >; float4x3 B[2]; float2 V : P = {1, .5}; float F = -1e9;
int K[][2] : register(vs, c0[1]) = {1, 2, 3, 4}; sampler Q, R { Texture = <T>; };
technique N < int t = 0x1; > { pass < bool b = true; > { /**/
Texture[S] = <T>; TextureTransform[S] = <M>; ColorOp[S] = Add | 1; AlphaRef = <F>; LightDiffuse[7] = {<F>, 2};
VertexShaderConstant[90] = <B>; PixelShaderConstant[7] = <V>; PixelShader = asm { ps.1.1
mov r0, c7 }; } })";
    Start(text);
    ForEachDamage(Bytes(text.begin(), text.end()), [&](const Bytes& damaged) {
        pool = {};
        const std::unique_ptr<Effect> effect = Compile(AsText(damaged));
        ASSERT_EQ(!effect, !error.empty());
        if (!effect) return;
        for (const EffectTechnique& technique : effect->Techniques()) {
            const int passes = effect->Begin(technique);
            for (int pass = 0; pass < passes; ++pass) EXPECT_TRUE(effect->BeginPass(pass));
        }
    });
}

}  // namespace

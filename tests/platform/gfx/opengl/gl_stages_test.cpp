// Texture stages on the card against their formulas. When these fail, materials have the wrong colours.
#include <algorithm>
#include <random>

#include "tests/platform/gfx/opengl/gl_fixture.h"
#include "tests/platform/gfx/reference_color.h"

namespace {

using namespace gfx;
using namespace test;

// Draws through the fixed texture stages and compares the pixel with the same formula worked out
// in floats. The parameterised test takes an index into the table below, sets the stages through
// the fixture's helpers and asks Combine for the expected colour. The table shares its order with
// the list of formulas in Combine, so an operation added or moved in one must be added or moved in
// the other. The remaining tests use fixed colours for saturation, missing textures, specular and
// fog, formats and samplers.
constexpr TexOp kOps[] = {TexOp::SelectArg1,
                          TexOp::SelectArg2,
                          TexOp::Modulate,
                          TexOp::Modulate2x,
                          TexOp::Modulate4x,
                          TexOp::Add,
                          TexOp::AddSigned,
                          TexOp::Subtract,
                          TexOp::DotProduct3,
                          TexOp::Lerp,
                          TexOp::AddSigned2x,
                          TexOp::AddSmooth,
                          TexOp::MultiplyAdd,
                          TexOp::BlendDiffuseAlpha,
                          TexOp::BlendTextureAlpha,
                          TexOp::BlendFactorAlpha,
                          TexOp::BlendTextureAlphaPM,
                          TexOp::BlendCurrentAlpha,
                          TexOp::ModulateAlphaAddColor,
                          TexOp::ModulateColorAddAlpha,
                          TexOp::ModulateInvAlphaAddColor,
                          TexOp::ModulateInvColorAddAlpha};
constexpr int kSourceCount = 6, kArgumentCount = 3 * kSourceCount;

// The remainder by 6 picks the source and the sixes within 18 pick the modifier, so callers may
// pass numbers past 17. For n = 14 the source is 2 and the modifier 14 / 6 = 2, alpha replicate; n
// = 20 wraps round to source 2 without a modifier.
uint32_t NthArgument(int n) {
    constexpr uint32_t kModifiers[] = {0, kArgComplement, kArgAlphaReplicate};
    return n % kSourceCount | kModifiers[n % kArgumentCount / kSourceCount];
}

using Arguments = std::array<uint32_t, 3>;

Float4 Combine(TexOp op, const Arguments& arguments, const std::array<Float4, kSourceCount>& sources) {
    Float4 a[3];
    for (int n = 0; n < 3; ++n) {
        const Float4& source = sources[arguments[n] & kArgSourceMask];
        for (int i = 0; i < 4; ++i)
            a[n][i] = arguments[n] & kArgComplement ? 1 - source[i] : source[arguments[n] & kArgAlphaReplicate ? 3 : i];
    }
    // Channels stand for -1 to 1 with 0.5 as zero, hence the factor 4. Two arguments of (1, 0.5,
    // 0.5) give 4 * 0.5 * 0.5 = 1, and this one sum goes to all four channels, alpha included.
    float dot = 0;
    for (int i = 0; i < 3; ++i) dot += 4 * (a[1][i] - 0.5f) * (a[2][i] - 0.5f);
    Float4 result;
    for (int i = 0; i < 4; ++i) {
        const float w = a[0][i], x = a[1][i], y = a[2][i], alpha = a[1][3];
        // The weight is the plain alpha of a fixed source, whatever modifiers the arguments carry:
        // 1 gives argument 1, 0 gives argument 2.
        const auto blend = [&](uint32_t source) { return y + (x - y) * sources[source][3]; };
        const float by_op[] = {x,
                               y,
                               x * y,
                               2 * x * y,
                               4 * x * y,
                               x + y,
                               x + y - 0.5f,
                               x - y,
                               dot,
                               w * x + (1 - w) * y,
                               2 * (x + y - 0.5f),
                               x + y - x * y,
                               w + x * y,
                               blend(kArgDiffuse),
                               blend(kArgTexture),
                               blend(kArgFactor),
                               x + y * (1 - sources[kArgTexture][3]),
                               blend(kArgCurrent),
                               x + alpha * y,
                               x * y + alpha,
                               x + (1 - alpha) * y,
                               (1 - x) * y + alpha};
        // The operation's place in kOps is the index, so it must be in that table. Clamping comes
        // last: Modulate4x of 0.75 and 0.5 is 1.5 and becomes 1, Subtract of 0.25 and 0.5 becomes
        // 0.
        result[i] = std::clamp(by_op[std::ranges::find(kOps, op) - kOps], 0.0f, 1.0f);
    }
    return result;
}

class GlStages : public GlTest {
protected:
    void SetColor(int stage, TexOp op, const Arguments& arguments) {
        device->SetStage(stage, TS::ColorOp, op);
        for (int n = 0; const TS arg : {TS::ColorArg0, TS::ColorArg1, TS::ColorArg2})
            device->SetStage(stage, arg, arguments[n++]);
    }
    void SetAlpha(int stage, TexOp op, const Arguments& arguments) {
        device->SetStage(stage, TS::AlphaOp, op);
        for (int n = 0; const TS arg : {TS::AlphaArg0, TS::AlphaArg1, TS::AlphaArg2})
            device->SetStage(stage, arg, arguments[n++]);
    }
    // Argument 0 becomes the plain source 0, which does for operations that do not read it; Lerp
    // and MultiplyAdd need SetColor and SetAlpha.
    void SetBoth(int stage, TexOp op, uint32_t arg1, uint32_t arg2 = kArgCurrent) {
        SetColor(stage, op, {0, arg1, arg2});
        SetAlpha(stage, op, {0, arg1, arg2});
    }
};

class GlStageOperation : public GlStages, public testing::WithParamInterface<int> {};

// Stages 0 and 1 give "current" and "temp" values of their own. Stage 2 meets every argument in every place, with one
// operation for colour and another for alpha.
TEST_P(GlStageOperation, EqualsItsFormulaForEveryArgument) {
    constexpr int kRounds = 8, kEverydayOps = 10;  // every argument is another program to link
    // The first ten operations meet all 18 arguments. The others take n = 0, 6 and 12, which keeps
    // the source in each place and goes through its three modifiers.
    const int step = GetParam() < kEverydayOps ? 1 : 6;
    const TexOp color_op = kOps[GetParam()], alpha_op = kOps[(GetParam() + 3) % std::size(kOps)];
    std::mt19937 random(GetParam());
    SetBoth(0, TexOp::SelectArg1, kArgTexture);
    SetBoth(1, TexOp::SelectArg1, kArgTexture);
    // Stage 1 writes to "temp" and so leaves the "current" of stage 0 as it was for stage 2.
    device->SetStage(1, TS::ResultArg, kArgTemp);

    for (int n = 0; n < kArgumentCount; n += step) {
        const Arguments color_args = {NthArgument(n + 5), NthArgument(n), NthArgument(n + 7)};
        const Arguments alpha_args = {NthArgument(n + 1), NthArgument(n + 14), NthArgument(n + 3)};
        SetColor(2, color_op, color_args);
        SetAlpha(2, alpha_op, alpha_args);
        for (int round = 0; round < kRounds; ++round) {
            std::array<Argb, kSourceCount> given;
            // Passed by reference: a copy of the generator would give the same six colours in
            // every round.
            std::ranges::generate(given, std::ref(random));
            const Ref<Texture> textures[] = {MakeTexture(1, 1, {given[kArgCurrent]}),
                                             MakeTexture(1, 1, {given[kArgTemp]}),
                                             MakeTexture(1, 1, {given[kArgTexture]})};
            for (int stage = 0; stage < 3; ++stage) device->SetTexture(stage, textures[stage].get());
            device->SetRenderState(RS::TextureFactor, given[kArgFactor]);
            Fill(kWhole, given[kArgDiffuse], 0.5f, given[kArgSpecular]);

            std::array<Float4, kSourceCount> sources;
            std::ranges::transform(given, sources.begin(), ToFloat4);
            Float4 expected = Combine(color_op, color_args, sources);
            // DotProduct3 as the colour operation fills alpha too and overrides the alpha
            // operation. Otherwise channel 3 comes from the alpha formula.
            if (color_op != TexOp::DotProduct3) expected[3] = Combine(alpha_op, alpha_args, sources)[3];
            ASSERT_TRUE(IsNear(Pixel(), ToArgb(expected))) << "argument " << n;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(All, GlStageOperation, testing::Range<int>(0, std::size(kOps)));

// Red: C0 + C0 saturates to FF, and FF - 40 = BF; carried on unclamped it would end at FF. Blue:
// 20 - 40 stops at 0. Stage 2 is not set up, so stage 3 behind it has no say.
TEST_F(GlStages, EachStageSaturatesAndADisabledOneEndsTheChain) {
    device->SetRenderState(RS::TextureFactor, 0x40404040);
    SetBoth(0, TexOp::Add, kArgDiffuse, kArgCurrent);  // in the first stage "current" is the diffuse colour
    SetColor(1, TexOp::Subtract, {0, kArgCurrent, kArgFactor});
    SetBoth(3, TexOp::SelectArg1, kArgFactor);
    Fill(kWhole, 0x30C05010);
    EXPECT_EQ(Pixel(), 0x60BF6000u);

    device->SetStage(0, TS::ColorOp, TexOp::Disable);
    Fill(kWhole, 0x30C05010);
    EXPECT_EQ(Pixel(), 0x30C05010u);
}

TEST_F(GlStages, MissingTextureIsWhiteToStagesAndBlackToShaders) {
    SetBoth(0, TexOp::Modulate, kArgTexture, kArgDiffuse);
    Fill(kWhole, 0x80402010);
    EXPECT_EQ(Pixel(), 0x80402010u);
    const auto shader = device->CreateShader("ps.1.1\ntex t0\nmov r0, t0");
    device->SetPixelShader(shader.get());
    Fill(kWhole, 0x80402010);
    EXPECT_EQ(Pixel(), kBlack);
}

// Red: F0 + 40 saturates to FF, then the fog factor, specular alpha 80, halves it to 80; blue gets
// 7F from the fog colour. Fog before the sum, or an unclamped sum, would give another red. With
// the shader nothing is added: F0 halves to 78 and 40 to 20.
TEST_F(GlStages, SpecularIsAddedBeforeFogAndNotAfterAShader) {
    device->SetRenderState(RS::SpecularEnable, true);
    device->SetRenderState(RS::FogEnable, true);
    device->SetRenderState(RS::FogColor, 0x000000FF);
    Show(kArgDiffuse);
    Fill(kWhole, 0x20F04000, 0.5f, 0x80404000);
    EXPECT_TRUE(IsNear(Pixel(), 0x2080407F));
    const auto shader = device->CreateShader("ps.1.1\nmov r0, v0");
    device->SetPixelShader(shader.get());
    Fill(kWhole, 0x20F04000, 0.5f, 0x80404000);
    EXPECT_TRUE(IsNear(Pixel(), 0x2078207F));
}

// At depth 0.5 a linear fog from 100 to 500 would leave the white untouched, so the 80 in each
// colour can come from the specular alpha but not from the depth.
TEST_F(GlStages, ScreenVerticesTakeTheirFogFromTheSpecularAlphaAlone) {
    device->SetRenderState(RS::FogEnable, true);
    device->SetRenderState(RS::FogVertexMode, Fog::Linear);
    device->SetRenderState(RS::FogStart, 100.0f);
    device->SetRenderState(RS::FogEnd, 500.0f);
    Fill(kWhole, kWhite, 0.5f, 0x80000000);
    EXPECT_EQ(Pixel(), 0xFF808080u);
    device->SetRenderState(RS::FogEnable, false);
    Fill(kWhole, kWhite, 0.5f, 0x80000000);
    EXPECT_EQ(Pixel(), kWhite);
}

TEST_F(GlStages, EveryFormatIsSampledAndReadBackWithItsMissingChannels) {
    // The texel is grey, so its luminance is the same whichever channel it is taken from. A
    // missing alpha reads as FF, the missing colours of A8 as 0.
    const std::pair<Format, Argb> cases[] = {{Format::A8R8G8B8, 0x40909090},
                                             {Format::X8R8G8B8, 0xFF909090},
                                             {Format::A8, 0x40000000},
                                             {Format::L8, 0xFF909090},
                                             {Format::A8L8, 0x40909090}};
    Show(kArgTexture);
    for (const auto& [format, expected] : cases) {
        // Three pixels to a row: rows of bytes are not padded.
        const auto texture = MakeTexture(3, 2, {0, 0, 0, 0, 0, 0x40909090}, format);
        device->SetTexture(0, texture.get());
        Fill(kWhole);
        EXPECT_EQ(Pixel(kSide - 1, kSide - 1), expected) << int(format);
        EXPECT_EQ(texture->Level(0)->ReadArgb().back(), expected) << int(format);
    }
}

TEST_F(GlStages, CompressedTexturesAreSampledAndReadBack) {
    if (!device->CreateTexture(4, 4, 1, 0, Format::Dxt1, Pool::Managed)) GTEST_SKIP() << "the driver knows none";
    Show(kArgTexture);
    for (const Format format : {Format::Dxt1, Format::Dxt3, Format::Dxt5}) {
        const auto texture = device->CreateTexture(6, 6, 0, 0, format, Pool::Managed);
        for (int level = 0; level < texture->LevelCount(); ++level)
            ASSERT_TRUE(texture->Level(level)->WriteArgb(std::vector<Argb>(36, 0x8800FF00)));
        device->SetTexture(0, texture.get());
        for (const int side : {kSide, 1}) {
            Fill({0, 0, side, side});
            // Dxt1 has no room for an alpha of 88 and gives opaque green. Dxt3 keeps four bits of
            // alpha, and 88 is one digit twice, so it comes back exactly.
            EXPECT_EQ(Pixel(0, 0), format == Format::Dxt1 ? kGreen : 0x8800FF00) << side;
        }
        EXPECT_EQ(texture->Level(0)->ReadArgb().back(), format == Format::Dxt1 ? kGreen : 0x8800FF00);
    }
}

TEST_F(GlStages, SamplersWrapClampAndPickTheirLevel) {
    const auto texture = device->CreateTexture(8, 8, 0, 0, Format::A8R8G8B8, Pool::Managed);
    ASSERT_EQ(texture->LevelCount(), 4);
    std::vector<Argb> halves(64);
    for (int i = 0; i < 64; ++i) halves[i] = i % 8 < 4 ? kRed : kWhite;
    texture->Level(0)->WriteArgb(halves);
    texture->Level(1)->WriteArgb(std::vector(16, kGreen));
    texture->Level(3)->WriteArgb(std::vector(1, kBlue));  // level 2 stays as it was made
    device->SetTexture(0, texture.get());
    Show(kArgTexture);

    auto beyond = QuadOver(kWhole, kWhite);
    // At u = 1.2 wrapping reads 0.2, in the red half; clamping reads the right edge and mirroring
    // 0.8, both white.
    for (ScreenVertex& vertex : beyond) vertex.u = 1.2f;
    for (const auto& [address, expected] :
         {std::pair{Address::Wrap, kRed}, {Address::Clamp, kWhite}, {Address::Mirror, kWhite}}) {
        device->SetSampler(0, SS::AddressU, address);
        DrawStrip(beyond);
        EXPECT_EQ(Pixel(), expected);
    }

    // Eight texels over 4 pixels are 2 to a pixel, which is level 1; over 2 pixels it is level 2,
    // over 1 pixel level 3. A bias of -2 brings 3 back to 1. Without a mip filter level 0 is read,
    // red at the left.
    const struct {
        Filter mip;
        float bias;
        int side;
        Argb expected;
    } cases[] = {{Filter::None, 0, 4, kRed},
                 {Filter::Point, 0, 4, kGreen},
                 {Filter::Point, 0, 2, 0},
                 {Filter::Linear, 0, 1, kBlue},
                 {Filter::Point, -2, 1, kGreen}};
    for (const auto& c : cases) {
        device->SetSampler(0, SS::MipFilter, c.mip);
        device->SetSampler(0, SS::MipLodBias, c.bias);
        Fill({0, 0, c.side, c.side});
        EXPECT_TRUE(IsNear(Pixel(0, 0), c.expected)) << c.side << ", bias " << c.bias;
    }
}

}  // namespace

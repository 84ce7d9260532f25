// tests/glib/materials/material_test.cpp
//
// When these fail, something is drawn with the textures or states of what was drawn before it.
#include "glib/materials/material.h"

#include <gmock/gmock.h>

#include "glib/textures/render_target.h"
#include "tests/support/glib_session.h"

namespace {

using gfx::CallKind;
using gfx::RS;
using gfx::SS;
using gfx::TS;
using testing::ElementsAre;
using testing::IsEmpty;

// Enums and bools convert to a StateValue on the way in, while the device's state holds plain
// words to compare them with.
uint32_t Word(gfx::StateValue value) { return value.word; }

// SelectArg1 passes its first argument on, so the diffuse colour named second has no effect.
constexpr GCombine kTextureAlone = Combine(gfx::TexOp::SelectArg1, gfx::kArgTexture, gfx::kArgDiffuse);
constexpr GStage kTextureStage = {kTextureAlone, kTextureAlone};

class GLibMaterial : public testing::Test {
protected:
    static GTexture* Texture(uint32_t flags = 0) {
        GTex2D* texture = GLib::NewTexture("");
        texture->InitFromPixels({std::array<Argb, 64>{}, GFormatIndex::Argb, 8, 8});
        texture->SetFlags(flags);
        return texture;
    }

    // The calls are cleared first, so what a test counts afterwards belongs to this selection. The
    // result refers to the device's live state: it shows later changes too, and a test that needs
    // the old values has to copy it.
    const gfx::DeviceState& Select(const GMaterial* material, uint32_t extra_flags = 0) {
        glib.calls.Clear();
        EXPECT_EQ(GLib::SelectMaterial(material, extra_flags), GERR_OK);
        return glib.Device().State();
    }

    size_t StatesSent() const {
        return glib.calls.Of(CallKind::SetRenderState).size() + glib.calls.Of(CallKind::SetStage).size() +
               glib.calls.Of(CallKind::SetSampler).size();
    }

    test::GLibSession glib;
};

TEST_F(GLibMaterial, EachStateFlagActsFromTheMaterialOrFromTheSelection) {
    const struct {
        uint32_t flag;
        RS state;
        gfx::StateValue without, with;
    } cases[] = {
        {kMatSpecular, RS::SpecularEnable, false, true},
        {kMatFog, RS::FogEnable, false, true},
        {kMatAlphaTest, RS::AlphaTestEnable, false, true},
        {kMatNoDepthWrite, RS::ZWriteEnable, true, false},
        {kMatNoDepthTest, RS::ZFunc, gfx::Compare::LessEqual, gfx::Compare::Always},
        {kMatNoCull, RS::CullMode, gfx::Cull::Ccw, gfx::Cull::None},
    };
    const GMaterial* plain = GLib::CreateMaterial(nullptr, kMatColorDiffuse);
    for (const auto& c : cases) {
        EXPECT_EQ(Select(GLib::CreateMaterial(nullptr, kMatColorDiffuse | c.flag)).Get(c.state), c.with.word);
        EXPECT_EQ(Select(plain).Get(c.state), c.without.word);
        EXPECT_EQ(Select(plain, c.flag).Get(c.state), c.with.word);
        // The plain material was selected just before, so the flag is the one difference, and one
        // state is sent instead of the material's whole set.
        EXPECT_EQ(StatesSent(), 1u);
    }
    EXPECT_EQ(GLib::SelectMaterial(nullptr), GERR_BAD_OBJECT);
}

TEST_F(GLibMaterial, FactorCullFlipDepthFunctionAndAlphaTestComeFromOutside) {
    const GMaterial* plain = GLib::GetDefaultMaterial(GBuiltIn::Solid);
    GLib::SetMaterialParam(0x01020304);
    GLib::SetCullFlip(true);
    const gfx::DeviceState& state = Select(plain);
    // The flip is switched off again before the state is read, and Cw still stands: the flip
    // counts at the moment of selection.
    GLib::SetCullFlip(false);
    EXPECT_EQ(state.Get(RS::TextureFactor), 0x01020304u);
    EXPECT_EQ(state.Get(RS::CullMode), Word(gfx::Cull::Cw));

    Ghw::SetZFunc(gfx::Compare::Less);
    // The depth function reaches the device at once. Under kMatNoDepthTest it has to wait: Always
    // stays, and Equal takes effect with the next material that tests depth.
    EXPECT_EQ(state.Get(RS::ZFunc), Word(gfx::Compare::Less));
    Select(plain, kMatNoDepthTest);
    Ghw::SetZFunc(gfx::Compare::Equal);
    EXPECT_EQ(state.Get(RS::ZFunc), Word(gfx::Compare::Always));
    EXPECT_EQ(Select(plain).Get(RS::ZFunc), Word(gfx::Compare::Equal));

    glib.calls.Clear();
    // The sign chooses the comparison and the amount is the reference: -128 lets alpha up to 128
    // pass, 0 lets alpha above 0 pass.
    GLib::SetAlphaTest(-128);
    GLib::SetAlphaTest(0);
    EXPECT_THAT(glib.calls.Sent(RS::AlphaFunc),
                ElementsAre(Word(gfx::Compare::LessEqual), Word(gfx::Compare::Greater)));
    EXPECT_THAT(glib.calls.Sent(RS::AlphaRef), ElementsAre(128, 0));
}

TEST_F(GLibMaterial, NothingIsSentTwiceUntilTheCacheIsReset) {
    const GMaterial* blended = GLib::CreateMaterialStaged(Texture(kTexClamp), kMatTintedBlended);
    const GMaterial* opaque = GLib::CreateMaterialStaged(Texture(), kMatTinted);
    // A copy and not a reference, because the changes below would otherwise also alter what they
    // are compared with.
    const gfx::DeviceState wanted = Select(blended);
    Select(blended);
    EXPECT_EQ(StatesSent(), 0u);

    // As an effect does, past the cache.
    glib.Device().SetRenderState(RS::SrcBlend, gfx::Blend::DestColor);
    glib.Device().SetRenderState(RS::CullMode, gfx::Cull::None);
    glib.Device().SetStage(0, TS::ColorArg1, gfx::kArgFactor);
    glib.Device().SetStage(1, TS::ColorOp, gfx::TexOp::Add);
    glib.Device().SetStage(0, TS::TexCoordIndex, 3);
    glib.Device().SetSampler(0, SS::MinFilter, gfx::Filter::Point);
    Ghw::SetZFunc(gfx::Compare::Less);
    // The cache does not see what was sent straight to the device, so after the reset its old
    // values must no longer keep a state from being sent. The reset also has to undo the depth
    // function Less, or the render states compared below would differ.
    Ghw::ResetStateCache();

    Select(opaque);  // sends no blend factors, so they must still count as unknown
    const gfx::DeviceState& state = Select(blended);
    EXPECT_EQ(state.render, wanted.render);
    EXPECT_EQ(state.stages, wanted.stages);
    EXPECT_EQ(state.samplers, wanted.samplers);
}

TEST_F(GLibMaterial, TheTexturesFlagsAndTheFilterModeChooseTheSampling) {
    using enum gfx::Filter;
    // Linear filtering between mip levels and anisotropic filtering need kTexMipFilter on the
    // texture; without it the mip filter stays Point and the anisotropy 2. When both flags are
    // set, kTexPointFilter gives way, as the last row shows. Anisotropic filtering serves for
    // minifying, while magnifying stays linear.
    const struct {
        uint32_t flags;
        GFilterMode mode;
        gfx::Filter minify, magnify, mip;
        uint32_t anisotropy;
    } cases[] = {
        {0, GFilterMode::AnisotropicMax, Linear, Linear, Point, 2},
        {kTexPointFilter | kTexClamp, GFilterMode::Trilinear, Point, Point, Point, 2},
        {kTexMipFilter, GFilterMode::Trilinear, Linear, Linear, Linear, 2},
        {kTexMipFilter, GFilterMode::AnisotropicMax, Anisotropic, Linear, Linear, 16},
        {kTexMipFilter, GFilterMode::Anisotropic2x, Anisotropic, Linear, Linear, 2},
        {kTexMipFilter | kTexPointFilter, GFilterMode::Bilinear, Linear, Linear, Point, 2},
    };
    for (const auto& c : cases) {
        Ghw::SetFilterMode(c.mode);
        const GMaterial* material = GLib::CreateMaterial(Texture(c.flags), kMatTinted);
        const gfx::DeviceState& state = Select(material);
        EXPECT_EQ(state.Get(0, SS::MinFilter), Word(c.minify));
        EXPECT_EQ(state.Get(0, SS::MagFilter), Word(c.magnify));
        EXPECT_EQ(state.Get(0, SS::MipFilter), Word(c.mip));
        EXPECT_EQ(state.Get(0, SS::MaxAnisotropy), c.anisotropy);
        EXPECT_EQ(state.Get(0, SS::AddressV), Word(c.flags & kTexClamp ? gfx::Address::Clamp : gfx::Address::Wrap));
        // The selection's flag clamps even a texture that is set to wrap.
        EXPECT_EQ(Select(material, kMatClampStage0).Get(0, SS::AddressU), Word(gfx::Address::Clamp));
    }
}

TEST_F(GLibMaterial, SlotsAreReadAtSelectionAndEmptiedByMakingAMaterial) {
    GTexture* tile = Texture();
    // The material keeps the slots and not their textures, so it can be made before they are
    // filled. The detail slot stays empty here and gives stage 0 no texture.
    const GMaterial* ground = GLib::CreateShaderMaterialStaged(kSlotDetail, kSlotMain, kMatTinted, kSecondMultiply);
    GlobalTextures[kSlotMain] = tile;
    EXPECT_EQ(Select(ground).textures[0], nullptr);
    EXPECT_EQ(Select(ground).textures[1], tile->Native());

    // Even a material that uses no slot empties them when it is made, so a slot has to be filled
    // after the materials are created.
    GLib::CreateMaterial(nullptr, kMatColorDiffuse);
    EXPECT_EQ(Select(ground).textures[1], nullptr);
}

TEST_F(GLibMaterial, AFreedTextureLeavesItsMaterialsAndSlots) {
    for (GTexture* texture : {Texture(), static_cast<GTexture*>(GLib::CreateRenderTarget(8, 8, GDepth::None))}) {
        const GMaterial* direct = GLib::CreateMaterial(texture, kMatTinted);
        const GMaterial* by_slot = GLib::CreateShaderMaterialKey(kSlotShadow, kMatTinted);
        // The slot is filled once both materials exist, since making one would empty it again.
        GlobalTextures[kSlotShadow] = texture;
        ASSERT_EQ(GLib::FreeTexture(texture), GERR_OK);
        EXPECT_EQ(Select(direct).textures[0], nullptr);
        EXPECT_EQ(Select(by_slot).textures[0], nullptr);
        EXPECT_EQ(GLib::FreeTexture(texture), GERR_BAD_OBJECT);
    }
}

TEST_F(GLibMaterial, OnlyLiveMaterialsAreFreed) {
    GMaterial* material = GLib::CreateMaterial(nullptr, kMatColorDiffuse);
    const int live = GObject::LiveCount();
    EXPECT_EQ(GLib::FreeMaterial(material), GERR_OK);
    EXPECT_EQ(GLib::FreeMaterial(material), GERR_BAD_OBJECT);
    EXPECT_EQ(GLib::FreeMaterial(nullptr), GERR_BAD_OBJECT);
    // Three calls, one object less: the refused ones must not count down as well.
    EXPECT_EQ(GObject::LiveCount(), live - 1);
}

TEST_F(GLibMaterial, LightingIsSentOnlyByMaterialsThatWereToldAboutIt) {
    GMaterial* lit = GLib::CreateMaterial(nullptr, kMatColorDiffuse);
    // The three sources are for diffuse, emissive and ambient, in this order.
    lit->SetLighting(true, gfx::ColorSource::Color1, gfx::ColorSource::Color2, gfx::ColorSource::Material);
    GMaterial* other = GLib::CreateMaterial(nullptr, kMatColorDiffuse);

    const gfx::DeviceState& state = Select(lit);
    EXPECT_EQ(state.Get(RS::DiffuseMaterialSource), 1u);
    EXPECT_EQ(state.Get(RS::EmissiveMaterialSource), 2u);
    EXPECT_EQ(state.Get(RS::AmbientMaterialSource), 0u);
    // The other material says nothing about lighting and so keeps what the lit one switched on.
    EXPECT_TRUE(Select(other).Get(RS::Lighting));
    EXPECT_FALSE(Select(lit, kMatUnlit).Get(RS::Lighting));

    // A null pointer also counts as being told: from here on this material switches lighting off.
    other->SetLightingPacked(nullptr);
    EXPECT_TRUE(Select(lit).Get(RS::Lighting));
    EXPECT_FALSE(Select(other).Get(RS::Lighting));
}

TEST_F(GLibMaterial, CoordinateModesStayUntilAMaterialHasItsOwn) {
    GMaterial* projected = GLib::CreateMaterialStaged(nullptr, kMatTinted);
    projected->SetStageModes(1, GTexGen::PositionProjected, kMatrixA);
    // The matrix number 99 does not keep the coordinate mode from being set. The calls for stages
    // 6 and -1 must leave the other modes as they are.
    projected->SetStageModes(2, GTexGen::Set1To2D, 99);
    projected->SetStageModes(6, GTexGen::Reflection3D);
    projected->SetStageModes(-1, GTexGen::Reflection3D);
    GMaterial* indifferent = GLib::CreateMaterial(nullptr, kMatTinted);

    const gfx::DeviceState& state = Select(projected);
    EXPECT_EQ(state.Get(2, TS::TexCoordIndex), 1u);
    EXPECT_EQ(state.Get(2, TS::TextureTransformFlags), gfx::kTransformCount2);
    // The matrix is read from TexTransforms at selection, so a change reaches the material without
    // another SetStageModes.
    TexTransforms[kMatrixA].m[3][0] += 5;
    EXPECT_EQ(Select(projected).texture_transforms[1], TexTransforms[kMatrixA]);

    Select(indifferent);
    EXPECT_EQ(state.Get(1, TS::TexCoordIndex), gfx::kCoordCameraPosition);
    EXPECT_EQ(state.Get(1, TS::TextureTransformFlags), gfx::kTransformCount3 | gfx::kTransformProjected);

    // From here on the material sends stage 1 back to coordinate set 1 without a transform. It
    // does not leave the old mode in place, as the indifferent one does.
    projected->ClearStateBit4();
    Select(projected);
    EXPECT_EQ(state.Get(1, TS::TexCoordIndex), 1u);
    EXPECT_EQ(state.Get(1, TS::TextureTransformFlags), gfx::kTransformOff);
}

TEST_F(GLibMaterial, StagesThatTheNextSetupDoesNotUseAreDisabled) {
    // The third member sends the stage's result to the temporary register, which is checked below
    // as ResultArg.
    const GStage lerp = {kTextureAlone, CombineLerp(gfx::kArgFactor, gfx::kArgTexture, gfx::kArgCurrent), true};
    const GMaterial* three =
        GLib::CreateShaderMaterial1(nullptr, {3, kBlendOff, {kTextureStage, lerp, kTextureStage}}, 0);
    const GMaterial* one = GLib::GetDefaultMaterial(GBuiltIn::Solid);

    // The second round starts from disabled stages and shows that they are switched on again; a
    // cache that missed the disabling would hold the states for sent.
    for (int round = 0; round < 2; ++round) {
        const gfx::DeviceState& state = Select(three);
        EXPECT_EQ(state.Get(1, TS::ColorOp), Word(gfx::TexOp::Lerp));
        EXPECT_EQ(state.Get(1, TS::ColorArg0), gfx::kArgFactor);
        EXPECT_EQ(state.Get(1, TS::ResultArg), gfx::kArgTemp);
        Select(one);
        for (const int stage : {1, 2})
            for (const TS op : {TS::ColorOp, TS::AlphaOp}) EXPECT_EQ(state.Get(stage, op), Word(gfx::TexOp::Disable));
    }
}

TEST_F(GLibMaterial, APixelShaderTakesThePlaceOfTheStagesButNotOfTheBlending) {
    const auto shader = glib.Device().CreateShader("ps.1.1\nmov r0, v0\n");
    // The setup takes a bare pointer, so the shader's owner above has to live for as long as the
    // materials are selected.
    const GStageSetup setup = {.stage_count = 1,
                               .blend = BlendWith(gfx::Blend::DestColor, gfx::Blend::Zero),
                               .stages = {kTextureStage},
                               .pixel_shader = shader.get()};
    const GMaterial* shaded = GLib::CreateShaderMaterial({kSlotMain}, setup, 0);
    const GMaterial* plain = GLib::CreateMaterialStaged(nullptr, kMatColorDiffuse);

    // The plain material goes first, so that the shaded one would have stage states to change if
    // it sent any.
    Select(plain);
    const gfx::DeviceState& state = Select(shaded);
    EXPECT_EQ(state.pixel_shader, shader.get());
    EXPECT_EQ(state.Get(RS::SrcBlend), Word(gfx::Blend::DestColor));
    EXPECT_THAT(glib.calls.Of(CallKind::SetStage), IsEmpty());
    EXPECT_EQ(Select(plain).pixel_shader, nullptr);
}

TEST_F(GLibMaterial, EqualSetupsAreSharedUpToTheLimitWhichALevelsEndLifts) {
    // The number alone makes one setup differ from the next. The result is null once no more
    // setups can be made.
    const auto numbered = [](uint32_t number) {
        return GLib::CreateShaderMaterial1(nullptr, {.stage_count = 1, .permutation = number}, 0)->Setup();
    };
    const GStageSetup* tinted = GLib::CreateMaterial(nullptr, kMatTinted)->Setup();
    // Fog is a state of the material and not part of its setup, so both share one.
    EXPECT_EQ(GLib::CreateMaterial(nullptr, kMatTinted | kMatFog)->Setup(), tinted);
    EXPECT_EQ(GLib::CreateMaterialPair(nullptr, nullptr, kMatTinted, 0)->Setup()->stage_count, 2);
    EXPECT_EQ(numbered(0), numbered(0));

    uint32_t made = 0;
    while (numbered(made)) ++made;
    // The 2 are the tinted setup and the pair's. Number 0 was made above already, but the loop
    // counts it too, so it needs no correction: 5 + 2 + 1017 = 1024.
    EXPECT_EQ(made, 1024u - 2 - 5);  // the built-in materials have five setups between them
    // At the limit a material is still made, and without a setup it sends its render states all
    // the same.
    const GMaterial* without_setup = GLib::CreateMaterial(nullptr, kMatColorFactor | kMatFog);
    EXPECT_TRUE(Select(without_setup).Get(RS::FogEnable));

    Ghw::DestroyAllObjects();
    // The number that was refused at the limit now gets its setup.
    EXPECT_NE(numbered(made), nullptr);
}

}  // namespace

// picture/frame_fx/frame_fx.cpp
//
// What FrameFX owns, and the copying of the frame. The effects are in frame_fx_effects.cpp.
#include "picture/frame_fx/frame_fx.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <utility>
#include <vector>

#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/frame_fx/frame_fx_quads.h"
#include "picture/frame_fx/frame_fx_shaders.h"
#include "picture/frame_fx/frame_fx_state.h"
#include "platform/gfx/device.h"

// Holds the one shared FrameFx state, makes and frees what is in it, and copies the picture for
// the effects. framefx_SetLevel comes first, because its choice of pixel shaders decides the
// vertex size of the quad buffer and which table the materials are built from. A copy stretches a
// surface into alt_texture, and ReduceAltTexture may then draw that into target_a, where most
// blurs begin. Failures on this path are counted by kind, and too many of them set the flags that
// framefx_IsDisabled and framefx_HasBloom report.
FrameFxState FrameFx;

namespace {

using gfx::Blend;
using gfx::TexOp;

constexpr int kToleratedFailures = 16;
constexpr uint32_t kDeviceRefused = 0x80004005;  // in the log: the device gives no reasons
// Counted in vertices, not bytes. Transfer compares the buffer's size with this capacity times its
// own vertex size.
constexpr uint32_t kQuadVertices = 100;
// RandomTiling in frame_fx_pass.cpp counts on a height of 64: one texture row then covers one
// screen row.
constexpr int kScanLinesSide = 64;

enum Program { kLuminance, kAverage, kAlphaSum, kBlur, kBox, kGreenView };

// Indexed by Program, as FrameFx.shaders is too, so the order here must follow the enum.
constexpr std::string_view kProgramTexts[] = {
    kFrameFxLuminanceShader, kFrameFxAverageShader, kFrameFxAlphaSumShader,
    kFrameFxBlurShader,      kFrameFxBoxShader,     kFrameFxGreenViewShader,
};

// The new colour counts by its alpha and the screen by the rest: alpha 128 of 255 gives about half
// of each.
constexpr GBlend kBlendByAlpha = BlendWith(Blend::SrcAlpha, Blend::InvSrcAlpha);

struct ShaderMaterial {
    FrameFxMaterial material;
    Program program;
    GBlend blend;
};

// kAverage and kBlur serve two materials each. The kAverage pair differs only in blending:
// kMeanBlended covers the screen by its alpha, kMeanAdded leaves the screen whole and adds to it.
constexpr ShaderMaterial kShaderMaterials[] = {
    {FrameFxMaterial::kMean, kLuminance, kBlendOff},
    {FrameFxMaterial::kMeanBlended, kAverage, kBlendByAlpha},
    {FrameFxMaterial::kAlphaSum, kAlphaSum, kBlendOff},
    {FrameFxMaterial::kBlurSum, kBlur, BlendWith(Blend::One, Blend::One)},
    {FrameFxMaterial::kMeanAdded, kAverage, BlendWith(Blend::SrcAlpha, Blend::One)},
    {FrameFxMaterial::kGlowBlur, kBlur, BlendWith(Blend::One, Blend::One)},
    {FrameFxMaterial::kEdgeBlended, kBox, kBlendByAlpha},
    {FrameFxMaterial::kGreenView, kGreenView, kBlendOff},
};

// Alpha comes straight from the vertices in every stage, so a quad's diffuse alpha alone sets how
// strongly a blended pass covers the screen.
constexpr GStage StageOf(GCombine color) {
    return {.alpha = Combine(TexOp::SelectArg1, gfx::kArgDiffuse, gfx::kArgDiffuse), .color = color};
}

// Hands the first sample on untouched. The stage below then mixes by the vertex colour: a channel
// of 0x80 keeps 128/255 of the first tap and takes 127/255 of the second.
constexpr GStage kFirstTap = StageOf(Combine(TexOp::SelectArg1, gfx::kArgTexture, gfx::kArgDiffuse));
// The vertices' colour is the first tap's share. Written the other way round because a weight argument of 0, which
// kArgDiffuse is, would not be sent.
constexpr GStage kMixInSecondTap =
    StageOf(CombineLerp(gfx::kArgDiffuse | gfx::kArgComplement, gfx::kArgTexture, gfx::kArgCurrent));

struct StageMaterial {
    FrameFxMaterial material;
    GStageSetup setup;
};

// Only these materials exist without pixel shaders; Transfer skips a pass that asks for another.
// In the green view DotProduct3 writes one sum to all three channels, which leaves a picture of
// brightness only, and the colour comes from the scan lines drawn over it.
constexpr StageMaterial kStageMaterials[] = {
    {FrameFxMaterial::kMean, {2, kBlendOff, {kFirstTap, kMixInSecondTap}}},
    {FrameFxMaterial::kMeanBlended, {2, kBlendByAlpha, {kFirstTap, kMixInSecondTap}}},
    {FrameFxMaterial::kGreenView,
     {2,
      kBlendOff,
      {StageOf(Combine(TexOp::Modulate, gfx::kArgTexture, gfx::kArgDiffuse)),
       StageOf(Combine(TexOp::DotProduct3, gfx::kArgCurrent, gfx::kArgFactor))}}},
};

// The blend adds source times screen twice, so the screen is multiplied by double the source. With
// the neutral colour 0x808080 a dark row of 96 becomes about 0.38 and leaves 76% of the picture,
// while noise of 128 to 151 gives about 101% to 119%.
constexpr GStageSetup kScanLinesSetup = {1,
                                         BlendWith(Blend::DestColor, Blend::SrcColor),
                                         {StageOf(Combine(TexOp::Modulate2x, gfx::kArgTexture, gfx::kArgDiffuse))}};

GTexRT* MakeTarget(int width, int height) {
    GTexRT* target = GLib::CreateRenderTarget(width, height, GDepth::None);
    // Clamped, so that taps beyond the border repeat the edge instead of bringing in the opposite
    // side.
    target->SetFlags(kTexClamp);
    return target;
}

// By default all four samplers read the main slot: the taps are one texture at different
// coordinates.
void MakeMaterial(FrameFxMaterial which, const GStageSetup& setup,
                  const std::array<int, 4>& slots = {kSlotMain, kSlotMain, kSlotMain, kSlotMain}) {
    FrameFx.materials[static_cast<size_t>(which)] = GLib::CreateShaderMaterial(slots, setup, kMatNoCull);
}

void MakeShaderMaterials(gfx::Device& device) {
    for (size_t i = 0; i < FrameFx.shaders.size(); ++i) FrameFx.shaders[i] = device.CreateShader(kProgramTexts[i]);
    for (const auto& [material, program, blend] : kShaderMaterials) {
        gfx::Shader* shader = FrameFx.shaders[program].get();
        // Without its shader a material stays empty, and Transfer draws nothing for it.
        if (shader) MakeMaterial(material, {.blend = blend, .pixel_shader = shader});
    }
}

// Dark rows, and between them rows of noise.
GTexture* MakeScanLines() {
    std::vector<Argb> pixels;
    for (int row = 0; row < kScanLinesSide; ++row) {
        for (int column = 0; column < kScanLinesSide; ++column) {
            // Even rows are a flat 96, odd rows random from 128 to 151.
            const Argb value = row % 2 == 0 ? 96 : 128 + (std::rand() >> 2) % 24;
            // Repeats the byte in all four channels: 96 is 0x60 and becomes 0x60606060.
            pixels.push_back(value * 0x01010101);
        }
    }
    return GLib::CreateTextureFromMemory("ffscan", pixels, GFormatIndex::Argb, kScanLinesSide, kScanLinesSide, 0);
}

// True when that was one failure too many.
bool CountFailure(int& counter, const char* step) {
    Ghw::Printf("FrameFX: could not %s! (%08X)\n", step, kDeviceRefused);
    // Raised before it is compared, so the counter at 16 still passes and 17 does not. A later
    // success does not lower it.
    return ++counter > kToleratedFailures;
}

// Returns the result it was given, so that a caller can count, report and leave in one statement.
FrameCopy CopyFailed(FrameCopy result, int& counter, const char* step) {
    if (CountFailure(counter, step)) {
        FrameFx.disabled = true;
        Ghw::Log("FrameFX: System Disabled\n");
    }
    return result;
}

// Falls back from linear to point filtering when the device refuses the stretch. The point filter
// is kept only once it has worked, so a failure with both leaves linear to be tried again next
// time.
bool Blit(gfx::Surface* from, gfx::Surface* to) {
    gfx::Device& device = *GLib::GetDevice();
    if (device.Stretch(from, to, FrameFx.copy_filter)) return true;
    if (FrameFx.copy_filter != gfx::Filter::Linear) return false;
    if (!device.Stretch(from, to, gfx::Filter::Point)) return false;
    FrameFx.copy_filter = gfx::Filter::Point;
    return true;
}

FrameCopy CopyToAltTexture(gfx::Surface* from) {
    GLib::CountTextureUse(FrameFx.alt_texture);
    const gfx::Texture* texture = FrameFx.alt_texture ? FrameFx.alt_texture->Native() : nullptr;
    if (!texture) return CopyFailed(FrameCopy::kNoSurface, FrameFx.failures.surface, "get surface");
    // A missing source, such as an alt buffer that could not be created, is counted as a failed
    // blit.
    if (!from || !Blit(from, texture->Level(0)))
        return CopyFailed(FrameCopy::kBlitFailed, FrameFx.failures.blit, "blit");
    return FrameCopy::kDone;
}

// Draws the large copy into target_a. The angle is measured from the vertical, so the 90 of the
// fixed-function form steps sideways.
void ReduceAltTexture() {
    const FrameFxPass pass{.source = FrameFx.alt_texture,
                           .base = 1 / 2048.0f,
                           .target = FrameFx.target_a,
                           .angle = FrameFx.pixel_shaders ? 30 : 90,
                           .scale = 1 / 1024.0f};
    FrameFx.pixel_shaders ? GenericTransferPS11(pass) : GenericTransferFFP(pass);
}

}  // namespace

void framefx_ResetState() {
    FrameFx.disabled = FrameFx.bloom_disabled = false;
    FrameFx.failures = {};
    FrameFx.copy_filter = gfx::Filter::Linear;
}

void framefx_SetLevel(int level) {
    FrameFx.level = level;
    FrameFx.pixel_shaders = GLib::GetDisplayCaps().Has(kCapsPixelShaders);
}

void framefx_PrepareLevel() {
    // Frees the old targets first, so that preparing twice leaks nothing.
    framefx_FreeTargets();
    const gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    if (framefx_LevelAbove2()) framefx_CreateAltBuffer();
    // The blit scales the screen to fit: 1280 by 1024 goes into a texture of 1024 by 512, as
    // FloorPow2 goes below an exact power.
    FrameFx.alt_texture = MakeTarget(math_FloorPow2(device->Params().width), math_FloorPow2(device->Params().height));
    FrameFx.target_a = MakeTarget(kFrameFxSmallSide, kFrameFxSmallSide);
    FrameFx.target_b = MakeTarget(kFrameFxSmallSide, kFrameFxSmallSide);
}

void framefx_CreateQuadVB() {
    // The two vertex types differ in size, so the buffer has to be made anew when framefx_SetLevel
    // changes the choice.
    FrameFx.quads.Init(FrameFx.pixel_shaders ? sizeof(FrameFxVertexPS) : sizeof(FrameFxVertexFFP), kQuadVertices);
}

void framefx_CreateMaterials() {
    framefx_ReleaseShaders();
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    if (FrameFx.pixel_shaders) {
        MakeShaderMaterials(*device);
    } else {
        for (const auto& [material, setup] : kStageMaterials) MakeMaterial(material, setup);
    }
    // The scan lines use this one fixed stage in both modes; only the quads under them differ.
    MakeMaterial(FrameFxMaterial::kScanLines, kScanLinesSetup, {kSlotMain});
    FrameFx.scan_lines = MakeScanLines();
}

// The materials and the texture go with all others of the level, in Ghw::DestroyAllObjects.
void framefx_ReleaseShaders() {
    FrameFx.shaders = {};
    FrameFx.materials = {};
    FrameFx.scan_lines = nullptr;
}

void framefx_ReleaseQuadVB() { FrameFx.quads.Release(); }

void framefx_FreeTargets() {
    framefx_ReleaseAltSurface();
    for (GTexRT** target : {&FrameFx.target_a, &FrameFx.target_b, &FrameFx.alt_texture}) {
        // The pointer is cleared as it is handed over, so a second call finds nothing to free.
        if (*target) GLib::FreeRenderTarget(std::exchange(*target, nullptr));
    }
}

void framefx_ReleaseAltSurface() { FrameFx.alt_buffer.reset(); }

void framefx_CreateAltBuffer() {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    const gfx::PresentParams& screen = device->Params();
    // X8R8G8B8 stores no alpha, so the buffer takes the format that does. Size and sample count
    // follow the screen, because the glow is drawn here against the world's own depth buffer.
    const gfx::Format format = screen.color == gfx::Format::X8R8G8B8 ? gfx::Format::A8R8G8B8 : screen.color;
    FrameFx.alt_buffer = device->CreateColorSurface(screen.width, screen.height, format, screen.samples);
    if (!FrameFx.alt_buffer) Ghw::Printf("FrameFX: Failure creating altbuffer! (%08X)\n", kDeviceRefused);
}

int framefx_Level() { return FrameFx.level; }
bool framefx_HasPixelShaders() { return FrameFx.pixel_shaders; }
bool framefx_IsDisabled() { return FrameFx.disabled; }

bool framefx_HasBloom() {
    return framefx_LevelAbove2() && FrameFx.pixel_shaders && !FrameFx.disabled && !FrameFx.bloom_disabled;
}

FrameCopy framefx_CopyBackBuffer(bool reduce) {
    const gfx::Device* device = GLib::GetDevice();
    gfx::Surface* back_buffer = device ? device->BackBuffer() : nullptr;
    if (!back_buffer) return CopyFailed(FrameCopy::kNoBackBuffer, FrameFx.failures.back_buffer, "get BB");
    const FrameCopy result = CopyToAltTexture(back_buffer);
    // Only after a good copy, or target_a would be filled again from an older picture.
    if (result == FrameCopy::kDone && reduce) ReduceAltTexture();
    return result;
}

// Overwrites alt_texture, and with pixel shaders target_a, so an effect that needs the frame
// itself must copy it again after the bloom.
FrameCopy framefx_ResolveAltBuffer() {
    const FrameCopy result = CopyToAltTexture(FrameFx.alt_buffer.get());
    if (result == FrameCopy::kDone && FrameFx.pixel_shaders) ReduceAltTexture();
    return result;
}

// On success the alt buffer stays selected, and the caller must put the former target back. Only
// colour is cleared, since the depth is still needed.
bool framefx_SelectAltBuffer() {
    gfx::Device* device = GLib::GetDevice();
    if (device && FrameFx.alt_buffer && device->SetTarget(FrameFx.alt_buffer.get())) {
        device->Clear(gfx::kClearTarget, 0);
        return true;
    }
    if (CountFailure(FrameFx.failures.select, "select altbuffer")) {
        FrameFx.bloom_disabled = true;
        Ghw::Log("FrameFX: Bloom Disabled\n");
    }
    return false;
}

// 1280 gives 1024, 1024 gives 512 and 1 gives 0. Zero is caught first because n - 1 would wrap
// round to the largest value.
uint32_t math_FloorPow2(uint32_t n) { return n == 0 ? 0 : std::bit_floor(n - 1); }

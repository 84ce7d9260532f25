// picture/optics/optic_graphics.cpp
#include "picture/optics/optic_graphics.h"

#include <utility>

#include "glib/images/image.h"
#include "glib/materials/material.h"
#include "hud/hud_images.h"
#include "picture/optics/optics.h"
#include "platform/gfx/device.h"
#include "render/drawing/shader_texts.h"
#include "render/models/model_textures.h"

namespace {

using gfx::Blend;
using gfx::TexOp;

constexpr GSize kEdgeSize = {64, 16};
constexpr std::array<int, 4> kMainSlots = {kSlotMain, kSlotMain, kSlotMain, kSlotMain};
constexpr uint32_t kFrameFlags = kMatColorTexture | kMatAlphaTexture | kMatBlendAlpha;

// A dot product takes 0.5 for nothing, so the picture is first pressed into the upper half of the range. The factor's
// colour holds the weights of red, green and blue in the same way, and its alpha the half.
constexpr Argb kBrightnessWeights = 0x80BFFFBF;
constexpr GStageSetup kFixedGreenSetup = {
    .stage_count = 4,
    .blend = BlendWith(Blend::One, Blend::One),
    .stages = {
        {Combine(TexOp::SelectArg1, gfx::kArgDiffuse, gfx::kArgDiffuse),
         Combine(TexOp::Modulate, gfx::kArgTexture, gfx::kArgFactor | gfx::kArgAlphaReplicate)},
        {Combine(TexOp::SelectArg1, gfx::kArgCurrent, gfx::kArgCurrent),
         Combine(TexOp::Add, gfx::kArgCurrent, gfx::kArgFactor | gfx::kArgAlphaReplicate)},
        {Combine(TexOp::SelectArg1, gfx::kArgCurrent, gfx::kArgCurrent),
         Combine(TexOp::DotProduct3, gfx::kArgCurrent, gfx::kArgFactor)},
        {Combine(TexOp::SelectArg1, gfx::kArgCurrent, gfx::kArgCurrent),
         Combine(TexOp::Modulate, gfx::kArgCurrent, gfx::kArgDiffuse)},
    }};

GTexRT* MakeTarget(GSize size, uint32_t flags) {
    GTexRT* target = GLib::CreateRenderTargetWithDepth(size.width, size.height);
    target->SetFlags(flags);
    return target;
}

GMaterial* ShaderMaterial(std::shared_ptr<gfx::Shader>& shader, std::string_view text, int taps, GBlend blend) {
    shader = GLib::GetDevice()->CreateShader(text);
    if (!shader) return nullptr;
    return GLib::CreateShaderMaterial(kMainSlots, {.stage_count = taps, .blend = blend, .pixel_shader = shader.get()},
                                      0);
}

GMaterial* FrameMaterial(std::string_view file) {
    GTex2D* picture = mdltex_LoadNamed(file, 0, kTexClamp);
    return picture ? GLib::CreateMaterialStaged(picture, kFrameFlags) : nullptr;
}

}  // namespace

bool optics_SelectPicture(const GHeld<GMaterial>& material, GTexture* picture) {
    GlobalTextures[kSlotMain] = picture;
    GLib::SetMaterialParam(kBrightnessWeights);
    return picture && GLib::SelectMaterial(material.Get(), kMatNoDepth | kMatNoCull | kMatUnlit) == GERR_OK;
}

void optics_InitSizes() {
    OpticGraphics.has_shaders = GLib::GetDisplayCaps().Has(kCapsPixelShaders);
    OpticGraphics.size = {512, OpticGraphics.has_shaders ? 512 : 256};
}

void optics_CreateTargets() {
    optics_FreeTargets();
    optics_InitSizes();
    const GSize size = OpticGraphics.size;
    OpticGraphics.full = MakeTarget(size, kTexClamp);
    OpticGraphics.half = MakeTarget({size.width / 2, size.height / 2}, kTexClamp);
    OpticGraphics.edge = MakeTarget(kEdgeSize, kTexClamp);
}

void optics_FreeTargets() {
    for (GTexRT** target : {&OpticGraphics.full, &OpticGraphics.half, &OpticGraphics.edge})
        GLib::FreeRenderTarget(std::exchange(*target, nullptr));
}

void optics_CreateShaders() {
    optics_FreeShaders();
    if (!GLib::GetDevice()) return;
    OpticGraphicsState& optic = OpticGraphics;
    optic.blended = GLib::CreateShaderMaterialKey(kSlotMain, kMatTinted | kMatAlphaDiffuse | kMatBlendAlpha);
    optic.added = GLib::CreateShaderMaterialKey(kSlotMain, kMatTinted | kMatBlendAdd);
    optic.rim = GLib::CreateShaderMaterialStaged(kSlotMain, kSlotMain, kMatTinted, kSecondMultiply);
    if (optic.has_shaders) {
        optic.green = ShaderMaterial(optic.green_shader, kOpticGreenPixelShader, 1, kBlendOff);
        optic.average = ShaderMaterial(optic.average_shader, kOpticAveragePixelShader, 4, kBlendOff);
    } else {
        optic.green = GLib::CreateShaderMaterial({kSlotMain}, kFixedGreenSetup, 0);
    }

    optic.binocular_frame = FrameMaterial("Binoculr.tga");
    optic.binocular_cross = FrameMaterial("BinoCH.tga");
    optic.goggles_frame = FrameMaterial("NVG.tga");
    optic.gain_scale =
        hud_LoadImage("NVGScale.tga", {kMatNoDepth | kMatColorTexture | kMatBlendAdd, kTexNoEffect | kTexPointFilter});
}

void optics_FreeShaders() {
    OpticGraphicsState& optic = OpticGraphics;
    for (GHeld<GMaterial>* material : {&optic.blended, &optic.added, &optic.rim, &optic.green, &optic.average,
                                       &optic.binocular_frame, &optic.binocular_cross, &optic.goggles_frame})
        GLib::FreeMaterial(std::exchange(*material, {}).Get());
    GImage::Destroy(std::exchange(optic.gain_scale, {}).Get());
    optic.green_shader = optic.average_shader = nullptr;
}

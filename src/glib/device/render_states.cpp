// glib/device/render_states.cpp
#include "glib/device/render_states.h"

#include <cstdlib>

#include "glib/device/ghw.h"
#include "glib/device/hardware.h"

namespace {

using gfx::RS;
using gfx::SS;

// Keeps a desired and a last-sent copy of the render states, so that the device is sent only what
// differs. Materials and other callers change the desired copy; ApplyStates compares, sends, and
// then takes the desired copy as the sent one. ForceStates makes the next ApplyStates send
// everything, which is needed whenever the device's states may have changed behind the cache. The
// alpha reference and the base states lie outside the two copies and go to the device directly.
constexpr gfx::Argb kBaseAmbient = 0x88888888;
constexpr int kBaseStages = 2;
constexpr int kModestAnisotropy = 2;
constexpr uint32_t kAllStencilBits = 0xFFFFFFFF;

// By GStencilMode.
constexpr struct {
    gfx::Compare function;
    gfx::StencilOp operation;
} kStencilModes[] = {
    {gfx::Compare::Always, gfx::StencilOp::Keep},      {gfx::Compare::Always, gfx::StencilOp::Replace},
    {gfx::Compare::Always, gfx::StencilOp::IncrSat},   {gfx::Compare::Always, gfx::StencilOp::DecrSat},
    {gfx::Compare::NotEqual, gfx::StencilOp::Replace}, {gfx::Compare::NotEqual, gfx::StencilOp::Keep},
};

GRenderStates g_desired;
GRenderStates g_sent;
// True at first, because g_sent says nothing about the device until ApplyStates has run once.
bool g_force = true;

gfx::Compare g_depth_function = gfx::Compare::LessEqual;
GFilterMode g_filter_mode = GFilterMode::Bilinear;
gfx::Argb g_material_factor = 0;
bool g_cull_flipped = false;
int g_alpha_reference = 0;

// The pointer to member picks the same field out of both copies, so one comparison serves fields
// of different types.
template <class Value>
bool Changed(Value GRenderStates::*state) {
    return g_force || g_desired.*state != g_sent.*state;
}

template <class Value>
void SendIfChanged(gfx::Device& device, RS device_state, Value GRenderStates::*state) {
    if (Changed(state)) device.SetRenderState(device_state, g_desired.*state);
}

void SendFilters(gfx::Device& device, int stage, gfx::Filter minify, gfx::Filter magnify, gfx::Filter mip) {
    device.SetSampler(stage, SS::MinFilter, minify);
    device.SetSampler(stage, SS::MagFilter, magnify);
    device.SetSampler(stage, SS::MipFilter, mip);
}

void SendStageFilter(gfx::Device& device, int stage, GStageFilter filter) {
    using enum gfx::Filter;
    if (filter == GStageFilter::Point) return SendFilters(device, stage, Point, Point, Point);
    // A stage that asks for Point or Bilinear keeps it whatever the global mode is. The global
    // mode decides for the remaining stages only.
    if (filter == GStageFilter::Bilinear || g_filter_mode == GFilterMode::Bilinear)
        return SendFilters(device, stage, Linear, Linear, Point);
    if (g_filter_mode == GFilterMode::Trilinear) return SendFilters(device, stage, Linear, Linear, Linear);

    SendFilters(device, stage, Anisotropic, Linear, Linear);
    // The 2x mode asks for 2, the highest mode for as much as the adapter was found to offer.
    const bool modest = g_filter_mode == GFilterMode::Anisotropic2x;
    device.SetSampler(stage, SS::MaxAnisotropy, modest ? kModestAnisotropy : Ghw::Hardware().max_anisotropy);
}

void SendSampling(gfx::Device& device, int stage) {
    const GSampling desired = g_desired.stages[stage];
    const GSampling sent = g_sent.stages[stage];
    // Filter and clamping are tracked apart: a change of clamping alone sends three address states
    // and no filter.
    if (g_force || desired.filter != sent.filter) SendStageFilter(device, stage, desired.filter);
    if (!g_force && desired.clamp == sent.clamp) return;
    for (const SS axis : {SS::AddressU, SS::AddressV, SS::AddressW})
        device.SetSampler(stage, axis, desired.clamp ? gfx::Address::Clamp : gfx::Address::Wrap);
}

void SendStencil(gfx::Device& device) {
    // ApplyStates still records the mode as sent. Once ExchangeStencilBits brings the stencil
    // back, an unchanged mode goes out only after ForceStates.
    if (Ghw::Hardware().display.stencil_bits == 0) return;
    // Reference and masks have no field in GRenderStates, so they are sent with a forced pass.
    if (g_force) {
        device.SetRenderState(RS::StencilRef, 0);
        device.SetRenderState(RS::StencilMask, kAllStencilBits);
        device.SetRenderState(RS::StencilWriteMask, kAllStencilBits);
    }
    const auto& mode = kStencilModes[static_cast<size_t>(g_desired.stencil)];
    device.SetRenderState(RS::StencilFunc, mode.function);
    // Fail and pass get the same operation, so in the NotEqual entry with Replace the stencil is
    // written whichever way the comparison goes.
    device.SetRenderState(RS::StencilFail, mode.operation);
    device.SetRenderState(RS::StencilPass, mode.operation);
}

}  // namespace

GRenderStates& Ghw::DesiredStates() { return g_desired; }

void Ghw::DesireMaterialStates(uint32_t flags, GStencilMode stencil) {
    g_desired.depth_write = !(flags & kMatNoDepthWrite);
    g_desired.depth_test = !(flags & kMatNoDepthTest);
    g_desired.fog = flags & kMatFog;
    g_desired.alpha_test = flags & kMatAlphaTest;
    g_desired.specular = flags & kMatSpecular;
    // The flags can only switch clamping on. Without its flag a stage keeps what the desired
    // states already hold, so stages must be set up before this call.
    if (flags & kMatClampStage0) g_desired.stages[0].clamp = true;
    if (flags & kMatClampStage1) g_desired.stages[1].clamp = true;
    g_desired.texture_factor = g_material_factor;
    g_desired.stencil = stencil;
    // kMatNoCull wins over the flip. A new flip counts from the next call, since the culling side
    // is worked out here.
    g_desired.cull = flags & kMatNoCull ? gfx::Cull::None : g_cull_flipped ? gfx::Cull::Cw : gfx::Cull::Ccw;
}

void Ghw::ApplyStates() {
    if (!GLib::GetDevice()) return;
    gfx::Device& device = *GLib::GetDevice();

    SendIfChanged(device, RS::ZWriteEnable, &GRenderStates::depth_write);
    // The test is turned off by a comparison that always passes, while ZEnable stays on. With
    // ZEnable off the device would not write depth either.
    if (Changed(&GRenderStates::depth_test))
        device.SetRenderState(RS::ZFunc, g_desired.depth_test ? g_depth_function : gfx::Compare::Always);
    SendIfChanged(device, RS::FogEnable, &GRenderStates::fog);
    SendIfChanged(device, RS::AlphaTestEnable, &GRenderStates::alpha_test);
    SendIfChanged(device, RS::SpecularEnable, &GRenderStates::specular);
    SendIfChanged(device, RS::TextureFactor, &GRenderStates::texture_factor);
    SendIfChanged(device, RS::CullMode, &GRenderStates::cull);
    for (int stage = 0; stage < kMaterialStages; ++stage) SendSampling(device, stage);
    if (Changed(&GRenderStates::stencil)) SendStencil(device);
    SendIfChanged(device, RS::FogColor, &GRenderStates::fog_color);

    // Must follow all the sending, because Changed reads both g_sent and g_force.
    g_sent = g_desired;
    g_force = false;
}

void Ghw::ApplyFogColor() {
    if (!GLib::GetDevice()) return;
    SendIfChanged(*GLib::GetDevice(), RS::FogColor, &GRenderStates::fog_color);
    // Marks this one field as sent. Other pending changes, and a pending force, stay for
    // ApplyStates.
    g_sent.fog_color = g_desired.fog_color;
}

void Ghw::ForceStates() { g_force = true; }

void Ghw::SendBaseStates() {
    // The device must exist by now.
    gfx::Device& device = *GLib::GetDevice();
    g_depth_function = gfx::Compare::LessEqual;
    const std::pair<RS, gfx::StateValue> base_states[] = {
        {RS::DitherEnable, true},      {RS::SpecularEnable, false},
        {RS::Ambient, kBaseAmbient},   {RS::ColorVertex, true},
        {RS::Clipping, true},          {RS::Lighting, false},
        {RS::ZEnable, true},           {RS::CullMode, gfx::Cull::None},
        {RS::ZFunc, g_depth_function},
    };
    for (const auto& [state, value] : base_states) device.SetRenderState(state, value);

    for (int stage = 0; stage < kBaseStages; ++stage) {
        device.SetStage(stage, gfx::TS::TexCoordIndex, stage);
        // Asking for Bilinear makes the base independent of the global filter mode.
        SendStageFilter(device, stage, GStageFilter::Bilinear);
        device.SetSampler(stage, SS::MaxMipLevel, 0);
        device.SetSampler(stage, SS::MaxAnisotropy, kModestAnisotropy);
        device.SetSampler(stage, SS::MipLodBias, 0.0f);
    }
    // Alpha test and fog range are remembered outside the cached states, so ApplyStates would not
    // bring them back on a new device.
    GLib::SetAlphaTest(g_alpha_reference);
    ResendFog();

    // The values sent above went past the cache, which may hold others. Without this, ApplyStates
    // could skip a state that the device no longer has.
    ForceStates();
    ForceTexGen();
}

void Ghw::ResetStateCache() {
    ForceStates();
    // Nothing is sent here; the forced pass carries the comparison to the device.
    g_depth_function = gfx::Compare::LessEqual;
    GLib::ResetMaterialCache();
}

void Ghw::SetZFunc(gfx::Compare function) {
    if (function == g_depth_function) return;
    g_depth_function = function;
    // While the depth test is off the device has to keep Always. The new comparison then waits
    // until ApplyStates turns the test on again.
    if (g_sent.depth_test && GLib::GetDevice()) GLib::GetDevice()->SetRenderState(RS::ZFunc, function);
}

void Ghw::SetFilterMode(GFilterMode mode) {
    // 0 becomes Bilinear and 9 becomes AnisotropicMax.
    mode = std::clamp(mode, GFilterMode::Bilinear, GFilterMode::AnisotropicMax);  // it comes from "game.cfg"
    // The global mode is no part of GRenderStates, so without a force the stages would look
    // unchanged and keep their old filters.
    if (mode != g_filter_mode) ForceStates();
    g_filter_mode = mode;
}

// Reaches the desired states with the next DesireMaterialStates, not at once.
void GLib::SetMaterialParam(gfx::Argb texture_factor) { g_material_factor = texture_factor; }

void GLib::SetCullFlip(bool flipped) { g_cull_flipped = flipped; }

void GLib::SetAlphaTest(int reference) {
    // Stored before the device is looked for, so that SendBaseStates can send a reference that was
    // set without one.
    g_alpha_reference = reference;
    gfx::Device* device = GetDevice();
    if (!device) return;
    // The sign picks the side: 128 passes alpha above 128, while -128 passes alpha of 128 or less.
    device->SetRenderState(RS::AlphaFunc, reference >= 0 ? gfx::Compare::Greater : gfx::Compare::LessEqual);
    // The argument is widened to long long first, so even the lowest int has an absolute value.
    device->SetRenderState(RS::AlphaRef, std::llabs(reference));
}

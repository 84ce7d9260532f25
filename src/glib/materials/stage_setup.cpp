// glib/materials/stage_setup.cpp
#include "glib/materials/stage_setup.h"

#include "glib/device/hardware.h"
#include "glib/device/render_states.h"

namespace {

using gfx::TS;

// What the device was last sent; nothing where that is not known.
using SentWord = std::optional<uint32_t>;

// Turns a stage setup into device state calls and skips those the device has already had. The
// words last sent sit in g_sent, which IsNews compares and updates in one step, so a value noted
// there must go to the device at once. ApplySetup does the blend first, then walks the usable
// stages; ForceStageStates empties the record, after which the next setup is sent afresh.
struct SentStates {
    SentWord blending, source_blend, dest_blend;
    std::array<std::array<SentWord, gfx::kStageStateCount>, kMaterialStages> stages;
};

SentStates g_sent;

constexpr GCombine kDiffuseAlone = Combine(gfx::TexOp::SelectArg1, gfx::kArgDiffuse, gfx::kArgCurrent);
constexpr GStageSetup kDefaultSetup = {.stage_count = 1, .stages = {{kDiffuseAlone, kDiffuseAlone}}};

// Notes the value, and tells whether the device has yet to hear of it.
bool IsNews(SentWord& sent, gfx::StateValue value) {
    // An empty record never equals a word, so a state that is not known is sent.
    if (sent == value.word) return false;
    sent = value.word;
    return true;
}

void Send(gfx::Device& device, int stage, TS state, gfx::StateValue value) {
    if (IsNews(g_sent.stages[stage][static_cast<size_t>(state)], value)) device.SetStage(stage, state, value);
}

void SendStage(gfx::Device& device, int stage, const GStage& wanted) {
    Send(device, stage, TS::AlphaOp, wanted.alpha.op);
    // Stage 0 never gets a third argument, and on later stages a 0 leaves both the device's value
    // and the record untouched.
    if (stage > 0 && wanted.alpha.arg0 != 0) Send(device, stage, TS::AlphaArg0, wanted.alpha.arg0);
    Send(device, stage, TS::AlphaArg1, wanted.alpha.arg1);
    Send(device, stage, TS::AlphaArg2, wanted.alpha.arg2);
    Send(device, stage, TS::ColorOp, wanted.color.op);
    if (stage > 0 && wanted.color.arg0 != 0) Send(device, stage, TS::ColorArg0, wanted.color.arg0);
    Send(device, stage, TS::ColorArg1, wanted.color.arg1);
    Send(device, stage, TS::ColorArg2, wanted.color.arg2);
    Send(device, stage, TS::ResultArg, wanted.to_temp ? gfx::kArgTemp : gfx::kArgCurrent);
}

void DisableStage(gfx::Device& device, int stage) {
    // The arguments stay on the device and in g_sent, so using the stage again sends only the
    // operations and what differs.
    Send(device, stage, TS::AlphaOp, gfx::TexOp::Disable);
    Send(device, stage, TS::ColorOp, gfx::TexOp::Disable);
}

}  // namespace

void GLib::ApplySetup(const GStageSetup& setup) {
    gfx::Device* device = GetDevice();
    if (!device) return;
    ApplyBlend(setup.blend);
    for (int stage = 0, usable = Ghw::Hardware().usable_stages; stage < usable; ++stage) {
        // Stage 0 is never disabled, even with a stage_count of 0; stages beyond the usable ones
        // are dropped.
        if (stage < setup.stage_count)
            SendStage(*device, stage, setup.stages[stage]);
        else if (stage > 0)
            DisableStage(*device, stage);
    }
}

void GLib::ApplyBlend(const GBlend& blend) {
    gfx::Device* device = GetDevice();
    if (!device) return;
    if (Ghw::Hardware().workarounds.resend_states) g_sent.blending = g_sent.source_blend = g_sent.dest_blend = {};

    if (IsNews(g_sent.blending, blend.enabled)) device->SetRenderState(gfx::RS::AlphaBlendEnable, blend.enabled);
    // The factors are neither sent nor noted while blending is off, so the record still matches
    // the device when it comes back on.
    if (!blend.enabled) return;
    if (IsNews(g_sent.source_blend, blend.source)) device->SetRenderState(gfx::RS::SrcBlend, blend.source);
    if (IsNews(g_sent.dest_blend, blend.dest)) device->SetRenderState(gfx::RS::DestBlend, blend.dest);
}

void GLib::ApplyDefaultSetup() {
    ResetMaterialCache();
    ApplySetup(kDefaultSetup);
}

void Ghw::ForceStageStates() { g_sent = {}; }

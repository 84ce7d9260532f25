// glib/materials/setup_search.h
//
// From a material's blend, alpha and colour modes to a stage setup. Most modes can be expressed in several ways, and
// adapters differ in which of them they can run: the variants are tried in a fixed order until one is accepted.
// When none is, the first is taken all the same, so that every material draws something.
#pragma once

#include "glib/device/vendor_rules.h"
#include "glib/materials/stage_setup.h"

struct GSetupJudge {
    GWorkarounds workarounds;
    int (*passes_needed)(const GStageSetup& candidate);  // 0: the adapter cannot run it at all
};

namespace GLib {

// The judge of the device in use.
GSetupJudge DeviceSetupJudge();

// For one texture and for two. Only the kMatSetupMask bits of `flags` count.
GStageSetup FindSetup1(uint32_t flags, const GSetupJudge& judge);
GStageSetup FindSetup2(uint32_t flags, int second_key, const GSetupJudge& judge);

}  // namespace GLib

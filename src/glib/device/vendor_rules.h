// glib/device/vendor_rules.h
//
// The adapters and drivers that are known to need special treatment, recognised by their identifiers.
// An adapter that no rule names gets none.
#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace gfx {
struct AdapterId;
}

// Stage setups that an adapter must be given, whatever it claims to accept (setup_search.cpp has them).
enum class GForcedSetups { None, AtiA, AtiB, ThreeDfxA, ThreeDfxB, ThreeDfxC };

struct GWorkarounds {
    bool no_texture_ops = false;
    bool prefers_three_stages = false;  // for materials with two textures
    bool no_current_first = false;      // stage 1 cannot take the result of stage 0 as its first argument
    bool small_textures = false;        // at most 256 x 256
    bool resend_states = false;         // it forgets its states between scenes
    bool static_vb = false;             // static buffers that are rewritten must be made dynamic
    bool multilight = false;
    bool multipass = false;
    bool keep_dxt5 = false;  // its DXT1 looks too poor to use where DXT5 was asked for
    bool nvidia_early_family = false;
    bool nvidia_family_1 = false;
    bool nvidia_family_2 = false;
    bool ati_family = false;
    GForcedSetups forced_setups = GForcedSetups::None;

    bool operator==(const GWorkarounds&) const = default;
};

namespace Ghw {

// Also writes the vendor and the workarounds that matter to a player into the log.
GWorkarounds DetectVendor(const gfx::AdapterId& id);

// An adapter's identifier as the log shows it.
std::string GuidText(const std::array<uint8_t, 16>& guid);

}  // namespace Ghw

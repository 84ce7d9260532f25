// glib/device/caps.h
//
// What the graphics adapter can do, in the form in which the game chooses its rendering paths,
// and the screen sizes that the game offers.
#pragma once

#include <cstdint>

#include "glib/result.h"

// GDisplayCaps::features.
inline constexpr uint32_t kCapsPretransformed = 0x1;
inline constexpr uint32_t kCapsDriverLevel6 = 0x2;
inline constexpr uint32_t kCapsDriverLevel7 = 0x4;
inline constexpr uint32_t kCapsDriverLevel8 = 0x8;
inline constexpr uint32_t kCapsDriverLevel9 = 0x10;
inline constexpr uint32_t kCapsCertified = 0x20;
inline constexpr uint32_t kCapsHardwareTransform = 0x40;
inline constexpr uint32_t kCapsVertexShaders = 0x80;
inline constexpr uint32_t kCapsPixelShaders = 0x100;
inline constexpr uint32_t kCapsPixelShaders11 = 0x200;
inline constexpr uint32_t kCapsPixelShaders14 = 0x400;
inline constexpr uint32_t kCapsPixelShaders20 = 0x800;
inline constexpr uint32_t kCapsPaletteSkinning = 0x1000;

struct GDisplayCaps {
    int max_texture_width = 0;
    int max_texture_height = 0;
    int max_texture_aspect = 0;
    int max_simultaneous_textures = 0;
    bool texture_ops = false;  // stages can be disabled and can select their second argument
    bool non_local_video_memory = false;
    uint32_t texture_memory = 0;  // bytes; 0 without a device
    bool cube_maps = false;
    bool volume_maps = false;
    uint32_t features = 0;  // kCaps... bits
    bool texture_size_rule_off = false;
    int antialias_modes = 0;  // 0 without a device
    bool full_screen_gamma = false;
    bool static_buffers_allowed = false;
    bool multilight_workaround = false;  // no world lights
    bool multipass_workaround = false;
    bool nvidia_family_1 = false;
    bool nvidia_family_2 = false;
    bool ati_family = false;
    bool table_fog = false;
    bool w_fog = false;

    bool Has(uint32_t feature_bits) const { return (features & feature_bits) == feature_bits; }
    bool operator==(const GDisplayCaps&) const = default;
};

// Shader versions: major << 8 | minor.
inline constexpr uint32_t kShaderNone = 0, kShader11 = 0x101, kShader14 = 0x104;

namespace Ghw {

// All zero for an adapter that does not exist.
GDisplayCaps GetAdapterCaps(int adapter);

}  // namespace Ghw

namespace GLib {

using Ghw::GetAdapterCaps;

// Of the current adapter: everything it can do.
GDisplayCaps GetDisplayInfo();

// The same without the shaders that the player's settings forbid. Until SetShaderLimits they forbid all.
GDisplayCaps GetDisplayCaps();
void SetShaderLimits(uint32_t vertex_shader_version, uint32_t pixel_shader_version);

}  // namespace GLib

struct GSize {
    int width = 0;
    int height = 0;
    bool operator==(const GSize&) const = default;
};

inline constexpr int kVideoModeCount = 11;

// Modes count from 1 (640 x 480) to kVideoModeCount; any other is 0 x 0.
GSize vid_ModeSize(int mode);

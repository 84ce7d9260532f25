// glib/device/caps.cpp
#include "glib/device/caps.h"

#include <algorithm>

#include "glib/device/hardware.h"

namespace {

// Turns what the device reports into the GDisplayCaps by which rendering paths are chosen, and
// maps mode numbers to screen sizes. DescribeAdapter does the translation from the raw abilities
// and the hardware record, with workarounds applied and some zeros replaced by modest defaults.
// GetAdapterCaps wraps it with checks for a missing adapter or device, and GetDisplayInfo asks it
// for the current adapter. GetDisplayCaps then takes away shader features according to the two
// limits held here, which SetShaderLimits sets.
constexpr GSize kModeSizes[kVideoModeCount] = {
    {640, 480},   {800, 600},   {1024, 768},  {1280, 720},  {1280, 768},  {1280, 960},
    {1280, 1024}, {1600, 1200}, {1920, 1080}, {1920, 1440}, {2048, 1536},
};

constexpr int kSmallTextureSide = 256;
constexpr int kModestAspect = 8;
constexpr int kSkinningMatrices = 24;
// In the form of kShader11 and kShader14: major version 2 in the upper byte, minor 0 in the lower.
constexpr uint32_t kShader20 = 0x200;

// Both start at kShaderNone, below every version that GetDisplayCaps compares with, so its shader
// bits are cleared until SetShaderLimits is called.
uint32_t g_vertex_shader_limit = kShaderNone;
uint32_t g_pixel_shader_limit = kShaderNone;

// The device's versions carry the kind of shader in their upper half.
uint32_t BareVersion(uint32_t version) { return version & 0xFFFF; }

// A device that reports 0 is taken to manage 256. The workaround only ever lowers: 2048 becomes
// 256, while 128 stays 128.
int TextureSide(int reported, const GWorkarounds& workarounds) {
    if (reported == 0) return kSmallTextureSide;
    return workarounds.small_textures ? std::min(reported, kSmallTextureSide) : reported;
}

// Each row whose condition holds adds its bits. The versions must be bare before they are
// compared: 0xFFFF0104 becomes 0x104, which earns the 1.1 and 1.4 bits but not 2.0, whereas the
// raw value would pass every test.
uint32_t Features(const gfx::Caps& abilities, bool certified) {
    const uint32_t vertex_version = BareVersion(abilities.vertex_shader_version);
    const uint32_t pixel_version = BareVersion(abilities.pixel_shader_version);
    const struct {
        uint32_t bits;
        bool present;
    } features[] = {
        {kCapsPretransformed | kCapsDriverLevel6 | kCapsDriverLevel7, true},
        {kCapsDriverLevel8, abilities.max_streams > 0},
        {kCapsDriverLevel9, abilities.stream_offsets},
        {kCapsCertified, certified},
        {kCapsHardwareTransform, abilities.hardware_transform},
        {kCapsVertexShaders, vertex_version != 0 && pixel_version != 0 && abilities.max_vertex_shader_constants > 0},
        {kCapsPixelShaders, pixel_version != 0},
        {kCapsPixelShaders11, pixel_version >= kShader11},
        {kCapsPixelShaders14, pixel_version >= kShader14},
        {kCapsPixelShaders20, pixel_version >= kShader20},
        {kCapsPaletteSkinning,
         abilities.max_vertex_blend_matrix_index != 0 && abilities.max_vertex_blend_matrices >= kSkinningMatrices},
    };
    uint32_t word = 0;
    for (const auto& feature : features)
        if (feature.present) word |= feature.bits;
    return word;
}

}  // namespace

GDisplayCaps Ghw::DescribeAdapter(const gfx::Caps& abilities, const GHardware& hardware) {
    const GWorkarounds& workarounds = hardware.workarounds;
    return {
        .max_texture_width = TextureSide(abilities.max_texture_width, workarounds),
        .max_texture_height = TextureSide(abilities.max_texture_height, workarounds),
        .max_texture_aspect = abilities.max_texture_aspect != 0 ? abilities.max_texture_aspect : kModestAspect,
        .max_simultaneous_textures = std::max(abilities.max_simultaneous_textures, 1),
        .texture_ops = !workarounds.no_texture_ops,
        .non_local_video_memory = abilities.non_local_video_memory,
        .texture_memory = hardware.texture_memory,
        .cube_maps = abilities.cube_maps,
        .volume_maps = abilities.volume_maps,
        .features = Features(abilities, hardware.certified),
        .texture_size_rule_off = !workarounds.nvidia_early_family,
        .antialias_modes = static_cast<int>(hardware.display.antialias_samples.size()),
        .full_screen_gamma = abilities.gamma_ramp,
        .static_buffers_allowed = !workarounds.static_vb,
        .multilight_workaround = workarounds.multilight,
        .multipass_workaround = workarounds.multipass,
        .nvidia_family_1 = workarounds.nvidia_family_1,
        .nvidia_family_2 = workarounds.nvidia_family_2,
        .ati_family = workarounds.ati_family,
        .table_fog = abilities.table_fog,
        .w_fog = abilities.w_fog,
    };
}

GDisplayCaps Ghw::GetAdapterCaps(int adapter) {
    // Also covers the time before GLib::Init, when no adapter has a name and GetD3D() is null.
    if (!GLib::GetAdapterName(adapter)) return {};
    GDisplayCaps caps = DescribeAdapter(GLib::GetD3D()->GetCaps(), Hardware());
    // The hardware record keeps its figures after GLib::Shutdown, so without a device they are
    // cleared in this copy.
    if (!GLib::GetDevice()) {
        caps.texture_memory = 0;
        caps.antialias_modes = 0;
    }
    return caps;
}

GDisplayCaps GLib::GetDisplayInfo() { return GetAdapterCaps(Ghw::Hardware().adapter); }

GDisplayCaps GLib::GetDisplayCaps() {
    GDisplayCaps caps = GetDisplayInfo();
    // A pixel limit of 0x101 keeps 1.1 and removes 1.4; a limit of 0 removes both, along with the
    // general bit.
    if (g_vertex_shader_limit < kShader11) caps.features &= ~kCapsVertexShaders;
    if (g_pixel_shader_limit < kShader14) caps.features &= ~kCapsPixelShaders14;
    if (g_pixel_shader_limit < kShader11) caps.features &= ~(kCapsPixelShaders11 | kCapsPixelShaders);
    return caps;
}

// Takes versions with or without the upper half that names the kind of shader.
void GLib::SetShaderLimits(uint32_t vertex_shader_version, uint32_t pixel_shader_version) {
    g_vertex_shader_limit = BareVersion(vertex_shader_version);
    g_pixel_shader_limit = BareVersion(pixel_shader_version);
}

// Modes count from 1 and the table from 0, so mode 3 is entry 2, 1024 x 768.
GSize vid_ModeSize(int mode) { return mode >= 1 && mode <= kVideoModeCount ? kModeSizes[mode - 1] : GSize{}; }

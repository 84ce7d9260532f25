// picture/video/quality.cpp
#include "picture/video/quality.h"

#include <algorithm>

#include "core/sys.h"
#include "glib/device/caps.h"
#include "glib/device/ghw.h"
#include "picture/video/video.h"
#include "settings/game_cfg.h"

namespace {

constexpr uint32_t kMegabyte = 1 << 20;

// The classes that the rules below speak of.
struct VidHwProfile {
    explicit VidHwProfile(const VidHardware& hardware)
        : fast_cpu(hardware.cpu_mhz > 2980),
          slow_cpu(hardware.cpu_mhz < 1980),
          big_video_memory(hardware.video_memory > 120 * kMegabyte),
          small_video_memory(hardware.video_memory < 60 * kMegabyte),
          low_system_memory(hardware.system_memory_mb < 255),
          shaders(hardware.shaders),
          ps20(hardware.shaders && hardware.ps20),
          fixed_only(!hardware.hardware_tnl && !hardware.shaders) {}

    bool fast_cpu, slow_cpu;
    bool big_video_memory, small_video_memory;
    bool low_system_memory;
    bool shaders, ps20, fixed_only;
};

int TerrainPolygons(const VidHwProfile& pc) {
    if (pc.shaders) return pc.fast_cpu ? 2 : 1;
    return pc.slow_cpu ? 0 : 1;
}

int ObjectPolygons(const VidHwProfile& pc) {
    if (pc.slow_cpu && !(pc.shaders && pc.big_video_memory)) return 0;
    return pc.fast_cpu && pc.big_video_memory ? 2 : 1;
}

int ObjectTextures(const VidHwProfile& pc) {
    if (pc.low_system_memory || pc.small_video_memory) return 0;
    return pc.big_video_memory && pc.ps20 ? 2 : 1;
}

int Shadows(const VidHwProfile& pc) {
    if (!pc.shaders) return pc.fast_cpu ? 2 : pc.slow_cpu ? 0 : 1;
    if (pc.big_video_memory) return pc.fast_cpu ? 3 : 2;
    return pc.slow_cpu ? 1 : 2;
}

int Particles(const VidHwProfile& pc) {
    if (pc.slow_cpu && !pc.shaders) return 0;
    return pc.fast_cpu ? 2 : 1;
}

int FrameEffects(const VidHwProfile& pc) {
    if (!pc.ps20) return 1;
    return pc.small_video_memory ? 0 : 2;
}

int ShaderUsage(const VidHardware& hardware) {
    if (!hardware.shaders || !hardware.ps11) return 0;
    return hardware.ps20 && hardware.ps14 ? 2 : 1;
}

}  // namespace

VidHardware vid_ReadHardware() {
    const GDisplayCaps caps = GLib::GetDisplayInfo();
    return {.cpu_mhz = static_cast<uint32_t>(Ghw::CpuSpeed() / 1'000'000),
            .video_memory = Ghw::GetDeviceRecord().video_memory,
            .system_memory_mb = SysBlock.physical_memory_mb,
            .antialias_modes = caps.antialias_modes,
            .hardware_tnl = caps.Has(kCapsHardwareTransform),
            .shaders = caps.Has(kCapsVertexShaders | kCapsPixelShaders),
            .ps11 = caps.Has(kCapsPixelShaders11),
            .ps14 = caps.Has(kCapsPixelShaders14),
            .ps20 = caps.Has(kCapsPixelShaders20)};
}

QualitySettings vid_DetectPresets(QualityBias bias, const VidHardware& hardware) {
    const VidHwProfile pc(hardware);
    if (pc.fixed_only) return {.water_quality = 1};

    const int lean = static_cast<int>(bias);
    const auto biased = [lean](int level, int lowest = 0, int highest = 3) {
        return std::clamp(level + lean, lowest, highest);
    };
    return {
        .terrain_polydetail = biased(TerrainPolygons(pc)),
        .terrain_texdetail = biased((pc.ps20 && pc.fast_cpu ? 3 : 2) - (pc.big_video_memory ? 0 : 1)),
        .object_polydetail = biased(ObjectPolygons(pc)),
        .object_texdetail = biased(ObjectTextures(pc)),
        .water_quality = biased(pc.shaders ? 2 : 1, 1),
        .shadow_quality = biased(Shadows(pc)),
        .particle_density = biased(Particles(pc), 0, 2),
        .antialias_mode = pc.shaders && lean > 0 ? std::min(hardware.antialias_modes, 3) : 0,
        .texfilter_level = biased(pc.shaders ? 1 + lean : 1),  // with shaders the bias counts twice
        .fbeffects_level = biased(FrameEffects(pc)),
        .shader_usage_level = ShaderUsage(hardware),
        .texcompression_level = biased(pc.ps20 ? 1 : 0, 0, 2),
    };
}

QualitySettings vid_SettingLimits(const VidHardware& hardware) {
    const VidHwProfile pc(hardware);
    const int big = pc.big_video_memory ? 1 : 0;

    // In the order of QualitySettings.
    QualitySettings limits = {1, 1, 1, 1, 1, 1, 1, 3, 0, 1, 0, 0, 2};
    if (pc.ps20) {
        limits = {2 + big, 2 + big, 2 + big, 2 + big, 3, 3, 2, 3, 0, 2 + big, 3, 2, 2};
    } else if (pc.shaders) {
        limits = {2 + big, 2, 2 + big, 2, 3, 3, 2, 3, 0, 2 + big, 3, hardware.ps14 ? 2 : 1, 2};
    } else if (hardware.hardware_tnl) {
        limits = {1 + big, 2, 1 + big, 2, 1, 3, 2, 3, 0, 2, 2, 0, 2};
    }

    if (hardware.system_memory_mb < 511) {
        limits.object_texdetail = std::min(limits.object_texdetail, pc.low_system_memory ? 0 : 2);
    }
    return limits;
}

int vid_RecommendedMode(QualityBias bias, const VidHardware& hardware) {
    const VidHwProfile pc(hardware);
    const int plain = pc.shaders ? kMode1024x768 : pc.small_video_memory ? kMode640x480 : kMode800x600;
    const int mode = std::max<int>(plain + static_cast<int>(bias), kMode640x480);
    if (mode <= kMode1024x768) return mode;

    for (const DisplayMode finer : {kMode1280x1024, kMode1280x960}) {
        if (GameCfg.tested_modes & vid_ModeBit(finer)) return finer;
    }
    return kMode1024x768;
}

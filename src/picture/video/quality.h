// picture/video/quality.h
//
// How much detail the game draws, and how much a machine can bear. The player's choice and the highest level that
// the options menu offers are two records of the same shape, both kept in GameCfg.
#pragma once

#include <cstdint>

// Fields are named after their keys in "game.cfg". Higher is finer.
struct QualitySettings {
    int32_t terrain_polydetail = 0;    // 0 to 3
    int32_t terrain_texdetail = 0;     // 0 to 3
    int32_t object_polydetail = 0;     // 0 to 3
    int32_t object_texdetail = 0;      // 0 to 3
    int32_t water_quality = 0;         // 1 to 3
    int32_t shadow_quality = 0;        // 0 (off) to 3
    int32_t particle_density = 0;      // 0 to 2
    int32_t antialias_mode = 0;        // 0 (off), or one of the adapter's modes, from 1
    int32_t display_16x9 = 0;          // 0 or 1
    int32_t texfilter_level = 0;       // 0 to 3
    int32_t fbeffects_level = 0;       // 0 (off) to 3
    int32_t shader_usage_level = 0;    // 0 no pixel shaders, 1 up to version 1.1, 2 up to 1.4
    int32_t texcompression_level = 0;  // 0 to 2

    bool operator==(const QualitySettings&) const = default;
};

// The three buttons of the options menu.
enum class QualityBias { kPerformance = -1, kDefault = 0, kQuality = 1 };

// What of a machine decides its settings.
struct VidHardware {
    uint32_t cpu_mhz = 0;
    uint32_t video_memory = 0;  // bytes
    uint32_t system_memory_mb = 0;
    int antialias_modes = 0;
    bool hardware_tnl = false;  // transform and lighting
    bool shaders = false;       // both vertex and pixel shaders
    bool ps11 = false;
    bool ps14 = false;
    bool ps20 = false;
};

// This machine with its current adapter, read afresh. The video memory is known once a device has been made.
VidHardware vid_ReadHardware();

// The settings that suit a machine.
QualitySettings vid_DetectPresets(QualityBias bias, const VidHardware& hardware = vid_ReadHardware());

// The highest level of each setting that it can run.
QualitySettings vid_SettingLimits(const VidHardware& hardware = vid_ReadHardware());

// The display mode that suits it. One above 1024 x 768 is chosen only among GameCfg's tested modes.
int vid_RecommendedMode(QualityBias bias, const VidHardware& hardware = vid_ReadHardware());

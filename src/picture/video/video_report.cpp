// picture/video/video_report.cpp
#include "picture/video/video_report.h"

#include <array>

#include "picture/video/video.h"
#include "session/game_text.h"
#include "settings/game_cfg.h"

namespace {

constexpr size_t kMaxInformationLength = 1023;

using LevelKeys = std::array<const char*, 4>;
constexpr LevelKeys kDetailLevels = {"Low", "Normal", "High", "Highest"};
constexpr LevelKeys kWaterLevels = {"Unknown", "Low", "Normal", "High"};
constexpr LevelKeys kShadowLevels = {"Off", "Low", "Normal", "High"};
constexpr LevelKeys kParticleLevels = {"Low", "Normal", "High", "Unknown"};

const char* LevelName(const LevelKeys& keys, int level) {
    return vid_Text(level >= 0 && level < std::ssize(keys) ? keys[level] : "Unknown");
}

std::string ModeName(int mode) {
    const GSize size = vid_ModeSize(mode);
    return size.width == 0 ? vid_Text("Unknown") : text_Format("%dx%d", {size.width, size.height});
}

std::string ModeResult(int mode, uint32_t tested_modes) {
    const GSize size = vid_ModeSize(mode);
    const std::string label = vid_Text(text_Format("RES_%dX%d", {size.width, size.height}));
    return label + vid_Text(tested_modes & vid_ModeBit(mode) ? "PASS" : "FAIL");
}

std::string Settings(std::string_view key, int mode, const QualitySettings& levels) {
    return text_Format(
        vid_Text(key),
        {ModeName(mode), LevelName(kDetailLevels, levels.terrain_polydetail),
         LevelName(kDetailLevels, levels.terrain_texdetail), LevelName(kDetailLevels, levels.object_polydetail),
         LevelName(kDetailLevels, levels.object_texdetail), LevelName(kWaterLevels, levels.water_quality),
         LevelName(kShadowLevels, levels.shadow_quality), LevelName(kParticleLevels, levels.particle_density)});
}

}  // namespace

const char* vid_Text(std::string_view key) { return text_Get("Vidtest", key); }

std::string vid_DeviceInformation(const VidDevice& device) {
    std::string text = "\r\n" + device.name + ":\r\n\r\n";
    bool any_problem = false;
    const auto require = [&](bool met, std::string_view complaint) {
        if (!met) text += vid_Text(complaint);
        any_problem |= !met;
    };

    require(device.caps.Has(kCapsHardwareTransform), "NO_TNL");
    require(device.caps.max_simultaneous_textures > 1, "NO_MULTITEXTURES");
    if (device.IsQualified()) {
        require(device.caps.Has(kCapsDriverLevel9), "NO_DIRECTX9");
        require(device.caps.Has(kCapsCertified), "NO_WHQL");
        if (device.HasShaders()) text += vid_Text("HAS_SHADERS");
    }
    if (!any_problem) text += vid_Text("MEETS_REQUIREMENTS");
    return text.substr(0, kMaxInformationLength);
}

std::string vid_TestResults(const VidDevice& device, const GameSettings& settings, uint32_t cpu_mhz) {
    const uint32_t tested = settings.tested_modes;
    std::string text = vid_Text("TESTPASSED_TITLE");

    const auto add_two_columns = [&](DisplayMode mode, std::string_view ability, bool detected) {
        text += text_Format("%s\t\t\t\t%s%s\n", {ModeResult(mode, tested), vid_Text(ability),
                                                 vid_Text(detected ? "Detected" : "Not_Detected")});
    };
    add_two_columns(kMode640x480, "RESULTS_DX9", device.caps.Has(kCapsDriverLevel9));
    add_two_columns(kMode800x600, "RESULTS_HWTNL", device.caps.Has(kCapsHardwareTransform));
    add_two_columns(kMode1024x768, "RESULTS_SHADERS", device.HasShaders());
    for (int mode = kMode1280x960; mode <= kVideoModeCount; ++mode) {
        if (mode <= kMode1600x1200 || tested & vid_ModeBit(mode)) text += ModeResult(mode, tested) + "\n";
    }

    text += "\n" + text_Format(vid_Text("RESULTS_CPUSPEED"), {cpu_mhz}) + "\n\n";
    text += Settings("TESTPASSED_DEFAULTS", settings.game_res, settings.quality);
    text += Settings("TESTPASSED_LIMITS", settings.highest_tested_mode, settings.quality_limits);
    return text + vid_Text("TESTPASSED_OK");
}

// picture/video/video_test.cpp
#include "picture/video/video_test.h"

#include <algorithm>
#include <vector>

#include "core/byte_reader.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "glib/glib.h"
#include "glib/screen.h"
#include "picture/video/video.h"
#include "picture/video/video_dialog.h"
#include "platform/dialogs/box.h"
#include "platform/screen_cover.h"
#include "platform/window.h"
#include "session/input/mouse.h"
#include "settings/game_cfg.h"

namespace {

constexpr size_t kMaxDeviceNameLength = 127;
constexpr uint32_t kSlowestCpuMhz = 1150;  // a little less than the message demands, on purpose
constexpr double kRequiredCpuGhz = 1.2;

// Cards with this much memory can make the large modes, but have no room left for a level then.
constexpr uint32_t kTightMemoryFrom = 28 << 20, kTightMemoryBelow = 120 << 20;
constexpr uint32_t kLargeModes = vid_ModeBit(kMode1600x1200) | vid_ModeBit(kMode1920x1080) |
                                 vid_ModeBit(kMode1920x1440) | vid_ModeBit(kMode2048x1536);

// 1280 x 720 comes before 1280 x 768 on purpose.
constexpr DisplayMode kModesFromHighest[] = {kMode2048x1536, kMode1920x1440, kMode1920x1080, kMode1600x1200,
                                             kMode1280x1024, kMode1280x960,  kMode1280x720,  kMode1280x768,
                                             kMode1024x768,  kMode800x600};

std::vector<VidDevice> g_devices;

std::string GuidText(const GGuid& guid) {
    ByteReader in(guid);
    std::string text = text_Format("%08X-%04X-%04X-", {in.U32(), in.U16(), in.U16()});
    while (in.Left() > 0) text += text_Format("%02X", {in.U8()});
    return text;
}

uint32_t CheckModes(int adapter) {
    uint32_t passed = 0;
    for (int mode = 1; mode <= kVideoModeCount; ++mode) {
        const GSize size = vid_ModeSize(mode);
        const GResult result = GLib::ValidateDisplayMode(adapter, size.width, size.height, GModeType::Color32Depth32);
        if (result == GERR_OK || result == GERR_MODE_OK) passed |= vid_ModeBit(mode);
    }
    return passed;
}

// Some things only a device can tell.
VidHardware ProbeHardware(int adapter) {
    const bool created = GLib::CreateDevice(adapter, {.windowed = false}) == GERR_OK;
    const VidHardware hardware = vid_ReadHardware();
    if (created) GLib::Shutdown();
    pl_SetWindowMode(pl_PictureSize(), PlWindowStyle::kFramed);  // or it would hide the boxes to come
    return hardware;
}

int HighestMode(uint32_t modes) {
    for (const DisplayMode mode : kModesFromHighest) {
        if (modes & vid_ModeBit(mode)) return mode;
    }
    return kMode640x480;
}

void ChooseSettings(const VidHardware& hardware) {
    GameCfg.quality = vid_DetectPresets(QualityBias::kDefault, hardware);
    GameCfg.quality_limits = vid_SettingLimits(hardware);
    GameCfg.game_res = vid_RecommendedMode(QualityBias::kDefault, hardware);
    if (hardware.video_memory >= kTightMemoryFrom && hardware.video_memory < kTightMemoryBelow) {
        GameCfg.tested_modes &= ~kLargeModes;
    }
    GameCfg.highest_tested_mode = HighestMode(GameCfg.tested_modes);
}

void ShowResults(const VidDevice& device, uint32_t cpu_mhz) {
    if (cpu_mhz < kSlowestCpuMhz) {
        pl_Box({.caption = vid_Text("ERROR"),
                .text = text_Format(vid_Text("CPUFAIL"), {cpu_mhz * 0.001, kRequiredCpuGhz}),
                .kind = PlBoxKind::kError});
    }
    pl_Box({.caption = vid_Text("RESOLUTION_TEST_COMPLETE"),
            .text = vid_TestResults(device, GameCfg, cpu_mhz),
            .kind = PlBoxKind::kWarning});
}

bool ChooseAndTestDevice() {
    const PlScreenCover cover;
    const auto handler = [](PlDialog& dialog, PlDialogEvent event) { vid_TestDialogProc(dialog, event, g_devices); };
    if (pl_RunDialog(kVideoTestDialog, handler) == 0) return false;

    const int adapter = GameCfg.hw3d_deviceno;
    Mouse_HideCursor();
    GameCfg.tested_modes = CheckModes(adapter);
    const VidHardware hardware = ProbeHardware(adapter);
    ChooseSettings(hardware);
    Mouse_ShowCursorOnce();
    cover.Restore();

    if (GameCfg.tested_modes == 0) {
        pl_Box({.text = vid_Text("RESOLUTION_TEST_FAILED"), .kind = PlBoxKind::kError});
        GameCfg.hw3d_name.clear();  // so that the next start tests again
        GameCfg.hw3d_guid.clear();
        return false;
    }
    cfg_Write();
    ShowResults(g_devices[adapter], hardware.cpu_mhz);
    return true;
}

}  // namespace

bool vid_ListDevices() {
    g_devices.clear();
    for (int adapter = 0; adapter < std::min(GLib::GetAdapterCount(), kMaxListedDevices); ++adapter) {
        g_devices.push_back({std::string(GLib::GetAdapterName(adapter)).substr(0, kMaxDeviceNameLength),
                             GuidText(GLib::GetAdapterGuid(adapter).value_or(GGuid{})), GLib::GetAdapterCaps(adapter)});
    }
    if (!g_devices.empty()) return true;
    pl_Box({.caption = vid_Text("INIT3DHWDEVICELIST"), .text = vid_Text("NO_3DCARDS"), .kind = PlBoxKind::kError});
    return false;
}

bool vid_DeviceChanged() {
    if (GameCfg.hw3d_deviceno < 0 || GameCfg.hw3d_deviceno >= std::ssize(g_devices)) return true;
    const VidDevice& listed = g_devices[GameCfg.hw3d_deviceno];
    const auto stored_part = [](std::string_view name) { return name.substr(0, kStoredDeviceNameLength); };
    return !str_EqualNoCase(stored_part(GameCfg.hw3d_name), stored_part(listed.name)) ||
           !str_EqualNoCase(GameCfg.hw3d_guid, listed.guid);
}

bool vid_RunVideoTest() {
    if (file_IsSingleFile("_VIDTEST.TXT")) return true;
    const bool passed = !g_devices.empty() && ChooseAndTestDevice();
    pl_RaiseWindow();
    return passed;
}

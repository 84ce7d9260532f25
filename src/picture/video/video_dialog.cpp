// picture/video/video_dialog.cpp
#include "picture/video/video_dialog.h"

#include <optional>

#include "core/text/text.h"
#include "platform/dialogs/box.h"
#include "settings/game_cfg.h"

namespace {

using enum PlControlKind;

// Most texts are replaced from the string table when the dialog opens.
constexpr PlControlRow kRows[] = {
    {kInstructionsLabel, kLabel, "!Instructions", 15, 10, 290, 8},
    {kDeviceListBox, kGroupBox, "!3D Hardware", 10, 30, 130, 165},
    {kFirstDeviceButton, kRadioButton, "Device 0", 15, 41, 115, 25},
    {kFirstDeviceButton + 1, kRadioButton, "Device 1", 15, 75, 115, 25},
    {kFirstDeviceButton + 2, kRadioButton, "Device 2", 15, 105, 115, 25},
    {kRecommendationLabel, kLabel, "!General Info", 20, 145, 115, 40},
    {kInformationBox, kGroupBox, "!Selected Video Card", 145, 30, 230, 165},
    {kDeviceInformationView, kTextView, "", 150, 40, 220, 150},
    {kPlOk, kDefaultButton, "OK", 265, 210, 50, 14},
    {kPlCancel, kButton, "Cancel", 325, 210, 50, 14},
};

// From the best kind of card down.
constexpr uint32_t kRecommendedFeatures[] = {
    kCapsHardwareTransform | kCapsDriverLevel9 | kCapsVertexShaders | kCapsPixelShaders,
    kCapsHardwareTransform | kCapsDriverLevel9,
    kCapsHardwareTransform,
};

std::optional<int> Recommend(std::span<const VidDevice> devices) {
    for (const uint32_t features : kRecommendedFeatures) {
        for (int i = 0; i < std::ssize(devices); ++i) {
            if (devices[i].caps.Has(features)) return i;
        }
    }
    return std::nullopt;
}

int SelectedDevice(PlDialog& dialog) {
    for (int i = 0; i < kMaxListedDevices; ++i) {
        if (dialog.Control(kFirstDeviceButton + i).checked) return i;
    }
    return 0;
}

void Open(PlDialog& dialog, std::span<const VidDevice> devices) {
    dialog.caption = vid_Text("SELECT_DEVICE");
    dialog.Control(kInstructionsLabel).text = vid_Text("CHOOSE_CARD");
    dialog.Control(kDeviceListBox).text = vid_Text("VIDEO_CARD_LIST");
    dialog.Control(kInformationBox).text = vid_Text("INFORMATION");

    const std::optional<int> best = Recommend(devices);
    for (int i = 0; i < kMaxListedDevices; ++i) {
        PlControl& button = dialog.Control(kFirstDeviceButton + i);
        button.visible = i < std::ssize(devices);
        button.bold = i == best;
        if (button.visible) button.text = devices[i].name;
    }
    dialog.CheckRadio(kFirstDeviceButton + best.value_or(0));

    std::string& advice = dialog.Control(kRecommendationLabel).text;
    if (!best) {
        advice = vid_Text("NOTHING_SUITABLE");
    } else {
        advice = devices.size() > 1 ? text_Format(vid_Text("RECOMMENDATION"), {devices[*best].name}) : "";
    }
}

void Accept(PlDialog& dialog, const VidDevice& device, int number) {
    if (!device.IsQualified()) {
        pl_Box({.caption = vid_Text("ERROR"), .text = vid_Text("CARD_NOT_QUALIFIED"), .kind = PlBoxKind::kError});
        return;
    }
    GameCfg.hw3d_deviceno = number;
    GameCfg.hw3d_name = device.name.substr(0, kStoredDeviceNameLength);
    GameCfg.hw3d_guid = device.guid;
    pl_Box(
        {.caption = vid_Text("RESOLUTION_TEST"), .text = vid_Text("PREPARE_FOR_RESTEST"), .kind = PlBoxKind::kWarning});
    dialog.End(1);
}

}  // namespace

const PlDialogLayout kVideoTestDialog = {"Video Test", 392, 237, kRows};

void vid_TestDialogProc(PlDialog& dialog, PlDialogEvent event, std::span<const VidDevice> devices) {
    if (event.kind == PlDialogEvent::kOpened) Open(dialog, devices);
    const int selected = SelectedDevice(dialog);
    dialog.Control(kDeviceInformationView).text = vid_DeviceInformation(devices[selected]);

    if (event.Clicked(kPlOk)) Accept(dialog, devices[selected], selected);
    if (event.Clicked(kPlCancel)) dialog.End(0);
}

// picture/video/video_dialog.h
//
// The dialog in which the player picks a graphics card. It ends with 1 once a qualified card is stored in GameCfg,
// and with 0 on Cancel.
#pragma once

#include <span>

#include "picture/video/video_report.h"
#include "platform/dialogs/dialog.h"

inline constexpr int kMaxListedDevices = 3;
inline constexpr size_t kStoredDeviceNameLength = 31;

enum VideoDialogControl {
    kFirstDeviceButton = 1101,  // one for each listed card
    kDeviceInformationView = 1201,
    kDeviceListBox = 1203,
    kRecommendationLabel = 1204,
    kInformationBox = 1205,
    kInstructionsLabel = 1206,
};

extern const PlDialogLayout kVideoTestDialog;

// `devices` holds one card at least.
void vid_TestDialogProc(PlDialog& dialog, PlDialogEvent event, std::span<const VidDevice> devices);

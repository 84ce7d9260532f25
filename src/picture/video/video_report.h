// picture/video/video_report.h
//
// What the video test knows of a card, and what it tells the player. The words come from the group "Vidtest" of the
// main string table.
#pragma once

#include <string>
#include <string_view>

#include "glib/device/caps.h"

struct GameSettings;

struct VidDevice {
    std::string name;
    std::string guid;
    GDisplayCaps caps;

    bool HasShaders() const { return caps.Has(kCapsVertexShaders | kCapsPixelShaders); }
    bool IsQualified() const { return caps.Has(kCapsHardwareTransform) && caps.max_simultaneous_textures > 1; }
};

// Empty for a key that the table lacks.
const char* vid_Text(std::string_view key);

// What speaks for and against a card, in at most 1,023 characters.
std::string vid_DeviceInformation(const VidDevice& device);

// The modes that passed, the card's abilities, and the settings and limits that the test has chosen.
std::string vid_TestResults(const VidDevice& device, const GameSettings& settings, uint32_t cpu_mhz);

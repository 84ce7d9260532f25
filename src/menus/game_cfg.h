// menus/game_cfg.h
//
// The player's settings, kept in "game.cfg". Fields are named after their keys and start at their defaults.
// The file is read before the heaps exist, so nothing here may come from them.
#pragma once

#include <cstdint>
#include <string>

#include "render/video/quality.h"

struct GameSettings {
    int32_t hw3d_deviceno = 0;
    std::string hw3d_name;  // 31 characters at most
    std::string hw3d_guid;
    uint32_t tested_modes = 0;  // bit 0 is display mode 1 (640 x 480)
    int32_t highest_tested_mode = 0;
    int32_t game_res = 2;  // a display mode, from 1
    float gamma = 1.0f;
    QualitySettings quality;
    QualitySettings quality_limits;  // the highest levels that the card can take
    int32_t lock_framerate = 1;
    int32_t force_vsync = 0;

    int32_t audio_channels = 2;
    int32_t audio_rate = 44100;

    bool force_feedback = false;

    bool mp_allowsniperscopezoom = true;  // else a sniper's scope stays at its highest magnification

    int32_t remote_admin_port = 0;  // 0: no remote administration
};

inline GameSettings GameCfg;

// The defaults, then the file, then the range checks.
void cfg_Load();

// False when the file cannot be written.
bool cfg_Write();

// Replaces a display mode that the video test has not passed by one that is safe.
void cfg_ValidateResolution();

// stubs/game_cfg.cpp
//
// Stands in for the menus' reader and writer of "game.cfg". It knows the display section only.
#include "menus/game_cfg.h"

#include <algorithm>

#include "core/files/parse.h"
#include "core/text/text.h"
#include "glib/device/caps.h"
#include "platform/files.h"
#include "render/video/video.h"

namespace {

// Reads the display settings from a text file into GameCfg and writes them back. One table of
// names, references and ranges serves both directions for the plain numbers, while tested modes,
// adapter names and gamma have code of their own. Loading ends with a check that the chosen
// resolution has been tested.
constexpr char kFile[] = "game.cfg";
// Written at the top of the file; ReadLine does not look at it.
constexpr int kVersion = 26;
constexpr int kKey = 0, kValue = 2;  // tokens of a line; "=" stands between them

struct NumberKey {
    const char* name;
    // Refers to the live setting, so reading a line changes GameCfg directly.
    int32_t& value;
    // Both ends are allowed. They bind on reading only; cfg_Write puts out the value as it stands.
    int32_t lowest, highest;
};

// The full int32_t range means no limit here. game_res is checked later by cfg_ValidateResolution.
const NumberKey kNumberKeys[] = {
    {"hw3d_deviceno", GameCfg.hw3d_deviceno, INT32_MIN, INT32_MAX},
    {"game_res", GameCfg.game_res, INT32_MIN, INT32_MAX},
    {"terrain_polydetail", GameCfg.quality.terrain_polydetail, 0, 3},
    {"terrain_texdetail", GameCfg.quality.terrain_texdetail, 0, 3},
    {"object_polydetail", GameCfg.quality.object_polydetail, 0, 3},
    {"object_texdetail", GameCfg.quality.object_texdetail, 0, 3},
    {"display_16x9", GameCfg.quality.display_16x9, 0, 1},
    {"water_quality", GameCfg.quality.water_quality, 1, 3},
    {"shadow_quality", GameCfg.quality.shadow_quality, 0, 3},
    {"particle_density", GameCfg.quality.particle_density, 0, 2},
    {"antialias_mode", GameCfg.quality.antialias_mode, 0, 16},
    {"texfilter_level", GameCfg.quality.texfilter_level, 0, 3},
    {"fbeffects_level", GameCfg.quality.fbeffects_level, 0, 3},
    {"shader_usage_level", GameCfg.quality.shader_usage_level, 0, 2},
    {"texcompression_level", GameCfg.quality.texcompression_level, 0, 2},
    {"lock_framerate", GameCfg.lock_framerate, 0, 1},
    {"force_vsync", GameCfg.force_vsync, 0, 1},
};

std::string ModeKey(int mode) {
    // A mode of 800 by 600 gives "hw3d_res800x600".
    return text_Format("hw3d_res%dx%d", {vid_ModeSize(mode).width, vid_ModeSize(mode).height});
}

// The range is tested before the bit, because the mode may be any number the file held.
bool IsTested(int mode) { return mode >= 1 && mode <= kVideoModeCount && GameCfg.tested_modes & vid_ModeBit(mode); }

int ReadLine(const ParseTokens* line, int) {
    if (!line) return 0;
    for (const NumberKey& key : kNumberKeys) {
        // Values out of range are pulled in, not refused: object_polydetail = 7 becomes 3.
        if (line->Is(kKey, key.name)) key.value = std::clamp(line->Int(kValue), key.lowest, key.highest);
    }
    for (int mode = 1; mode <= kVideoModeCount; ++mode) {
        // Lines can only add a mode: a value other than 1 leaves the bit as it was.
        if (line->Is(kKey, ModeKey(mode)) && line->Int(kValue) == 1) GameCfg.tested_modes |= vid_ModeBit(mode);
    }
    if (line->Is(kKey, "hw3d_name")) GameCfg.hw3d_name = line->Word(kValue);
    if (line->Is(kKey, "hw3d_guid")) GameCfg.hw3d_guid = line->Word(kValue);
    // A missing number counts as 1, and the result is held between 0.5 and 2.
    if (line->Is(kKey, "gamma")) GameCfg.gamma = std::clamp(line->Float(kValue, 1), 0.5f, 2.0f);
    return 0;
}

}  // namespace

void cfg_Load() {
    ParseASCIIStdFile(kFile, ReadLine);
    // Waits for the whole file, since the tested modes may stand after game_res.
    cfg_ValidateResolution();
}

bool cfg_Write() {
    std::string text = text_Format("%-20s = %d\n\n// DISPLAY\n", {"version", kVersion});
    text += text_Format("%-20s = \"%s\"\n", {"hw3d_name", GameCfg.hw3d_name});
    text += text_Format("%-20s = \"%s\"\n", {"hw3d_guid", GameCfg.hw3d_guid});
    // Untested modes are written too, as 0.
    for (int mode = 1; mode <= kVideoModeCount; ++mode)
        text += text_Format("%-20s = %d\n", {ModeKey(mode), IsTested(mode)});
    text += text_Format("%-20s = %.1f\n", {"gamma", GameCfg.gamma});
    for (const NumberKey& key : kNumberKeys) text += text_Format("%-20s = %d\n", {key.name, key.value});
    return pl_WriteTextFile(kFile, text);
}

void cfg_ValidateResolution() {
    // An untested choice falls back to 800x600 if that was tested, and otherwise to 640x480
    // without asking.
    if (!IsTested(GameCfg.game_res)) GameCfg.game_res = IsTested(kMode800x600) ? kMode800x600 : kMode640x480;
}

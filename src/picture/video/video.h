// picture/video/video.h
//
// The video system: the graphics device as a whole, driven by the player's settings. Start-up calls, in this order,
// vid_InitDeviceList, the test of picture/video/video_test.h, vid_SetDisplayMode, vid_ComputeBudgets and
// vid_RecreateDynamicBuffers. The loading screen is in glib/load_screen.h, a level's graphics in
// picture/video/level_graphics.h.
#pragma once

#include <cstdint>

class GDynamicIB;
class GDynamicVB;

// Display modes are numbered; vid_ModeSize (glib/device/caps.h) has all their sizes.
enum DisplayMode : int {
    kMode640x480 = 1,
    kMode800x600,
    kMode1024x768,
    kMode1280x720,
    kMode1280x768,
    kMode1280x960,
    kMode1280x1024,
    kMode1600x1200,
    kMode1920x1080,
    kMode1920x1440,
    kMode2048x1536,
};

// A mode's bit in GameCfg.tested_modes.
constexpr uint32_t vid_ModeBit(int mode) { return 1u << (mode - 1); }

// What the device was really made with, which may be less than was asked for.
struct VideoState {
    bool windowed = false;
    int mode = 0;
    int antialias = 0;

    bool operator==(const VideoState&) const = default;
};

inline VideoState VideoSystem;

// Starts the graphics library. False, after a box for the player, when the machine cannot run it.
bool vid_InitDeviceList();

// Frees every graphics object, the device and the library. Harmless when they are not there.
void vid_Shutdown();

// Makes the device anew, so every graphics object is lost: for start-up only. When the mode cannot be had it gives up
// anti-aliasing, then tries ever smaller modes. False when not even 640 x 480 works.
bool vid_SetDisplayMode(int mode);

// Changes the mode while the game runs; textures, fonts and images stay. False when the device refuses, and then the
// mode stays as it was.
bool vid_ChangeDisplayMode(const VideoState& wanted);

// Sizes the models' buffer pools by the video memory.
void vid_ComputeBudgets();

// Makes what all drawing shares: draw lists, pool buffers, vertex declarations, the general buffers, the effects.
void vid_RecreateDynamicBuffers();

// Releases all of that.
void vid_LostDevice();

// Room for 200 vertices (position, normal, colour, two texture sets) and 200 indices, for any small draw in the world.
GDynamicVB& vid_GeneralVertices();
GDynamicIB& vid_GeneralIndices();

// Put GameCfg's texfilter_level and shader_usage_level into effect. The first rebuilds the effect library.
void vid_ApplyFilterLevel();
void vid_ApplyShaderLevel();

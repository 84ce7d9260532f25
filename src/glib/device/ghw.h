// glib/device/ghw.h
//
// The hardware side of the graphics library: what is known of the machine and of the display in use, and the
// handles for those who go to the device past GLib. Whoever sets states on the device directly calls
// Ghw::ResetStateCache afterwards.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "glib/device/log.h"
#include "glib/result.h"
#include "platform/gfx/states.h"

enum class GCpuVendor { Intel, Amd };

// The machine and its first adapter.
struct GDeviceRecord {
    GCpuVendor cpu_vendor = GCpuVendor::Intel;  // also for an unknown maker
    int cpu_mhz = 0;
    int memory_mb = 0;
    uint16_t vendor_id = 0;
    uint16_t device_id = 0;
    std::array<uint16_t, 4> driver_version = {};  // product, version, sub-version, build
    uint32_t video_memory = 0;                    // bytes; 0 while unknown, as it is before the first device
    std::string name;                             // the first four characters of the adapter's description
};

// How textures with mip levels are filtered.
enum class GFilterMode { Bilinear = 1, Trilinear, Anisotropic2x, AnisotropicMax };

namespace Ghw {

GDeviceRecord GetDeviceRecord();

// The processor's clock in Hz, rounded up to a whole MHz. The first call takes a tenth of a second.
uint64_t CpuSpeed();

// Of an adapter, in bytes; -1 when it is not known.
int64_t GetVideoMemory(int adapter);

// Whether the device keeps textures in that compressed format.
bool HasDXT1();
bool HasDXT3();
bool HasDXT5();

// The back buffer has several samples to a pixel.
bool IsMultisampled();

// For full-screen devices made from now on: 1 to 4 show a frame every so many sixtieths of a second,
// 0 leaves it to the mode's vsync flag, anything else never waits.
void SetPresentIntervalMode(int mode);

// The next selection of a material sends every state. Also empties the global texture slots and puts the
// depth function back to LessEqual.
void ResetStateCache();

// Sends the render states that differ from what the device has. Selecting a material does it.
void ApplyStates();

// The comparison of materials that test depth.
void SetZFunc(gfx::Compare function);

void SetFilterMode(GFilterMode mode);

// The number of frames presented so far.
uint32_t FrameNumber();

// Marks the end of a frame's commands, and asks whether the card has got there. Without a mark, and on a
// lost device, it has.
void IssueFrameQuery();
bool IsFrameQueryDone();

// Between levels: frees all images, materials and textures, and makes the built-in materials again.
// Render targets, environment cubes, fonts and buffers stay with their owners.
void DestroyAllObjects();

}  // namespace Ghw

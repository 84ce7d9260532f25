// platform/gfx/adapters.h
//
// The way to a graphics device: what the machine's adapter is and can do, and the making of the device.
// There is always exactly one adapter: OpenGL 3.3 in the game's window, or, where that cannot be had,
// one that accepts everything and draws nothing. Both report the same abilities.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "platform/gfx/device.h"

namespace gfx {

enum class BackendChoice {
    Automatic,  // OpenGL when the game's window is open and offers it, else Null
    Null,
    OpenGL,  // in a hidden window of its own when the game has none
};

// Holds for every later Adapters::Open.
void ChooseBackend(BackendChoice choice);

inline constexpr uint32_t kMaxVideoMemory = 1u << 30;  // more is not reported: the game counts it in 32 bits

struct AdapterId {
    std::string description;  // without version numbers: it stays the same over driver updates
    std::string driver;
    std::array<uint16_t, 4> driver_version = {};              // product, version, sub-version, build
    uint32_t vendor_id = 0, device_id = 0, subsystem_id = 0;  // always 0
    std::array<uint8_t, 16> guid = {};                        // always 0
    uint32_t whql_level = 1;
    uint32_t video_memory = kMaxVideoMemory;  // bytes; never 0
};

constexpr uint32_t VertexShaderVersion(uint32_t major, uint32_t minor) { return 0xFFFE0000 | major << 8 | minor; }
constexpr uint32_t PixelShaderVersion(uint32_t major, uint32_t minor) { return 0xFFFF0000 | major << 8 | minor; }

// Every operation of TexOp is always there.
struct Caps {
    int max_texture_width = 4096, max_texture_height = 4096, max_texture_aspect = 4096;
    int max_simultaneous_textures = kStageCount;
    int max_anisotropy = 16;
    int max_streams = 1;
    int max_vertex_blend_matrices = 24, max_vertex_blend_matrix_index = 23;  // through vertex shaders
    int max_vertex_shader_constants = kVertexConstantCount;
    uint32_t vertex_shader_version = VertexShaderVersion(2, 0);
    uint32_t pixel_shader_version = PixelShaderVersion(2, 0);
    bool hardware_transform = true, stream_offsets = true;
    bool non_power_of_two = true, cube_maps = true, volume_maps = true;
    bool compressed_textures = false;  // Dxt1, Dxt3 and Dxt5 can be made ...
    bool compression_pays = true;      // ... and are offered
    bool gamma_ramp = true;
    bool table_fog = false, w_fog = false;
    bool non_local_video_memory = false;
};

enum class ResourceType { Surface, Texture, CubeTexture, VolumeTexture };

// What the null adapter says of itself, for trying the game's rules for other cards.
struct AdapterProfile {
    AdapterId id = {"No graphics card", "none"};
    Caps caps;
    int max_samples = 4;
    bool makes_devices = true;
};

// Holds for every later Adapters::Open; `{}` is the usual one.
void SetNullAdapterProfile(const AdapterProfile& profile);

class GlContext;

class Adapters {
public:
    // Null only when OpenGL was chosen outright and cannot be had.
    static std::unique_ptr<Adapters> Open();

    int Count() const { return 1; }
    bool Draws() const { return context_ != nullptr; }  // false for the null adapter
    const AdapterId& Id() const { return profile_.id; }
    const Caps& GetCaps() const { return profile_.caps; }

    bool DisplayOk(Format adapter, Format back_buffer) const;
    bool FormatOk(uint32_t usage, ResourceType type, Format format) const;
    bool DepthOk(Format color, Format depth) const;
    // The number of quality levels of a sample count (2 or more): 1, or 0 when it is not offered.
    int MultisampleLevels(Format format, int samples) const;

    // Null when the parameters are not offered, or OpenGL serves a device already. The device may outlive this object.
    std::unique_ptr<Device> CreateDevice(const PresentParams& params);

private:
    std::shared_ptr<GlContext> context_;
    AdapterProfile profile_;
};

}  // namespace gfx

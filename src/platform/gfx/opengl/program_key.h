// platform/gfx/opengl/program_key.h
//
// What tells one program of the card from another: the way vertices go, the kinds of the textures that are read, and
// the pixel shader or the stage operations. Everything else that a draw depends on is a uniform.
//
// As text, a key is one line of words, for example
//
//     screen f modulate2x(texture,diffuse)/modulate(texture,diffuse)
//     lit+specular f modulate(texture,diffuse)/modulate(texture,diffuse)
//     vs:5d0c11aa fc ps:0be3a712
//
// First how the vertices go: "world", "lit" with one to three lights, "manylit" with more, "screen", or a vertex
// shader's hash; "+fog" or "+specular" follow where that is added to the colour and is not the rule; then a letter for
// each stage's texture (flat, cube, volume, or "-" for one that is not read); then a pixel shader's hash, or
// colour/alpha of each stage.
#pragma once

#include <optional>
#include <string>

#include "platform/gfx/device.h"

namespace gfx {

// A program for any number of lights would take a vertex of the ground, which has none, twice the time.
enum class VertexPath : uint8_t { World, Lit, ManyLit, Screen, Shader };
inline constexpr int kFewLights = 3;  // the sun, the sky and the ground light every model

struct Combiner {
    uint8_t op = 0;                    // a TexOp
    std::array<uint8_t, 3> args = {};  // arguments 0, 1 and 2; those that the operation doesn't read are 0
    bool operator==(const Combiner&) const = default;

    bool Reads(int arg) const;
};

struct StageKey {
    Combiner color, alpha;
    bool into_temp = false;
    bool operator==(const StageKey&) const = default;
};

// What few draws need costs the others time for each pixel. In the world everything can have fog.
inline constexpr uint8_t kAddsFogOnScreen = 1, kAddsSpecular = 2;

struct ProgramKey {
    uint32_t vertex_shader = 0, pixel_shader = 0;  // hashes; 0 for none
    VertexPath path = VertexPath::World;
    uint8_t sampled_stages = 0;  // bit n: the texture of stage n is read
    uint8_t stage_count = 0;     // 0 with a pixel shader
    uint8_t additions = 0;       // kAdds... bits
    std::array<TextureKind, kStageCount> kinds = {};
    std::array<StageKey, kStageCount> stages = {};
    bool operator==(const ProgramKey&) const = default;

    bool Samples(int stage) const { return sampled_stages >> stage & 1; }
};

struct ProgramKeyHash {
    size_t operator()(const ProgramKey& key) const;
};

// States that cannot show in the picture don't show in the key. An unknown operation selects argument 1.
ProgramKey KeyOfState(const DeviceState& state, bool pre_transformed);
VertexPath PathOfState(const DeviceState& state, bool pre_transformed);

std::string KeyToText(const ProgramKey& key);
std::optional<ProgramKey> KeyFromText(std::string_view line);

}  // namespace gfx

// terrain/plants/foliage_types.h
//
// What the plants near the camera (terrain/plants/foliage_near.h) and the cover round distant objects
// (terrain/plants/foliage_cover.h) have in common: the loaded types, their shaders, and the spots on which plants may
// grow.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "glib/held.h"
#include "platform/gfx/resources.h"
#include "render/models/gpm_vertex.h"
#include "terrain/ground/terrain_def.h"
#include "terrain/mesh_buffers.h"

class GTexture;
struct GpmMaterial;

// Plants are drawn at half the height of their models.
inline constexpr float kPlantHeightScale = 0.5f;

struct FoliageType {
    // The first batch of its model, a triangle list. None for a type that does not grow.
    std::vector<GpmVertex> vertices;
    std::vector<uint16_t> indices;
    const GpmMaterial* model_material = nullptr;

    // Seen from above.
    float centre_x = 0, centre_z = 0;
    float radius = 0;

    GHeld<GTex2D> fade_texture;  // the model's, but its smaller levels turn grey: far plants take the ground's colour
    GHeld<GMaterial> translucent, opaque, cover;
    GSheet stampdown;  // nothing draws with it

    bool Grows() const { return !indices.empty(); }
    int VertexCount() const { return static_cast<int>(vertices.size()); }
    int IndexCount() const { return static_cast<int>(indices.size()); }
    GTexture* Texture() const;

    // The triangles of so many copies of the model, one behind the other.
    void WriteIndices(int copies, std::span<uint16_t> out) const;
};

struct FoliageState {
    std::array<FoliageType, kFoliageTypes> types;
    gfx::Ref<gfx::Shader> near_shader;  // null without vertex shaders on the card
    gfx::Ref<gfx::Shader> cover_shader;
    gfx::Ref<gfx::Shader> pixel_shader;  // null where the ground has none
};

inline FoliageState Foliage;

struct FoliageVertex {
    Vec3 position;
    Vec3 normal;
    Argb diffuse;  // for the vertex shaders: how far it sways, or which copy it belongs to
    GpmTexCoord uv;
};
static_assert(sizeof(FoliageVertex) == 36);

using FoliageBuffers = MeshBuffers<FoliageVertex>;

// Draws so many copies of the type's model from the start of a slot.
void foliage_DrawCopies(const FoliageType& type, const FoliageBuffers& buffers, int slot, int copies);

// Vertex-shader constants.
void foliage_SetConstants(int first_register, std::span<const Vec4> rows);
void foliage_SetMatrixColumns(int first_register, const Mat4& matrix, int columns = 4);
// Those that both shaders read: the way to the screen, the fog and the colour.
void foliage_SetCommonConstants(const Mat4& to_screen, Vec4 color);

// A cell is 16 units square, and has one spot in each square of a 6 x 6 grid.
inline constexpr int kSpotsPerCell = 36;

struct PlantSpot {
    float column, row;  // from the cell's north-west corner
    float angle;        // radians
};

// Only the lower nine bits of the key's halves count, so every sector has the same pattern.
std::array<PlantSpot, kSpotsPerCell> foliage_Spots(uint32_t key);

// Whether a road or a pad keeps that type from a point of the world.
bool foliage_IsPaved(int type, int32_t x, int32_t y);

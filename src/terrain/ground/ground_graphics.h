// terrain/ground/ground_graphics.h
//
// What the ground is painted and drawn with, as the files of this folder share it. terrain/ground/terrain_textures.h
// makes and frees all of it; whatever could not be made is null.
#pragma once

#include <array>
#include <string_view>

#include "glib/images/image_import.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "terrain/ground/scorches.h"
#include "terrain/ground/terrain_def.h"

struct GroundTextures {
    GTex2D* detail;  // the first of three, where there are c2 and c3
    GTex2D *detail_c2, *detail_c3;
    GTex2D* second_detail;
    GTex2D* bump;  // the detail's normals, for world lights
    std::array<GTex2D*, kQuadrants> blend, normals, colors;
    GTex2D* heights;  // whole units in the alpha, for the map view
    GTex2D* clip;     // transparent where u < 0.5
    GTex2D *checker, *noise;
    std::array<GTex2D*, kScorchPictures> scorches;
    GTex2D* tile_strip;
};

struct GroundMaterials {
    // A patch is drawn with `base`. Under world lights their passes come first, `light_combine` multiplies them by the
    // tile, and `detail` adds the base. The last two exist only where the colour map is split.
    GMaterial *base, *light_combine, *detail;
    GMaterial* clip;  // for mirror images

    // For painting tiles.
    GMaterial *tile_color, *tile_sun, *tile_shadow_sun, *tile_shadow_copy;
    GMaterial* tile_strip;
    std::array<GMaterial*, kScorchPictures> scorches;

    std::array<GMaterial*, kQuadrants> map_colors;
    GMaterial* map_water;
    GMaterial* noise;
};

struct GroundLight {
    gfx::ColorF sun, ambient;  // for the pixel shaders, which weight the sun by the tile's alpha

    // Without them the tile is lit when it is painted, and drawn in one light.
    gfx::ColorF whole;
    Argb ambient_share;  // of that light, which shadows keep
};

struct GroundGraphics {
    GroundTextures textures = {};
    GroundMaterials materials = {};
    GSize strip_cells;  // across and down the tile strip
    Vec3 average_detail = {0.5f, 0.5f, 0.5f};
    GroundLight light = {};

    bool IsReady() const { return materials.base != nullptr; }
};

inline GroundGraphics Ground;

// A TGA, a PCX, or the DDS file that stands in for either. No pixels when there is none.
PffImage polytrn_ReadPicture(std::string_view file);

// The materials and shaders, once the textures are there. Freeing is for materials that still exist.
void polytrn_CreateMaterials();
void polytrn_FreeMaterials();
void polytrn_CreateShaders();
void polytrn_ReleaseShaders();

enum class GroundPass { kBase, kLightCombine, kDetail };

struct PatchPlace;
struct TerrainView;

// Fills the global texture slots for a patch; then a pass's material can be selected.
void polytrn_BindPatchTextures(const PatchPlace& place, const TerrainView& view);
void polytrn_SelectPassMaterial(GroundPass pass, const TerrainView& view);

// After the material of the shadow copy: only the alpha is to change.
void polytrn_SelectShadowCopyShader();

// Pixel-shader constants 0 and 1: the light from all round, and the sun.
void polytrn_SendLightColors();

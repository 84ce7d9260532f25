// render/models/model_textures.h
//
// Textures from image files, for the materials of models and for whoever else wants one by name: the terrain, the
// sky, effects, the HUD. The graphics layer keeps them under a key made of the names and the variant, so asking again
// gives the same texture until the level's textures are released. `flags` are those of glib/textures/texture.h.
//
// The loaders answer null, without a word, when a file is missing or unreadable.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class GTex2D;
class GTexVolume;

// Stands before every file name: empty, or ending in a backslash.
extern std::string ModelTextureFolder;

// Images

// A TGA, MDT or PCX image. A ".dds" of the same name is read in its place, except of an MDT, and of a loose file while
// loose files come first. What follows the extension only tells textures apart: "grass.tga:fd".
GTex2D* mdltex_LoadNamed(std::string_view image, int variant, uint32_t flags);

// The same, but never the ".dds"; a PCX becomes white, with its blue as alpha.
GTex2D* mdltex_LoadSimple(std::string_view image, int variant, uint32_t flags);

// Like mdltex_LoadNamed, but a PCX takes its alpha from the greys of a second PCX of its size.
GTex2D* mdltex_LoadVariant(std::string_view alpha_image, std::string_view image, int variant, uint32_t flags);

// Computed from images

// The normals of the heights in the blue of a TGA or PCX; `scale` turns a step of height into a slope.
GTex2D* mdltex_LoadBumpTexture(std::string_view image, int variant, uint32_t flags, float scale);

// The same of the heights in the alpha of a TGA, whose blue becomes the alpha, or in the greys of a PCX. An MDT is a
// finished normal map.
GTex2D* mdltex_LoadBumpFromAlpha(std::string_view image, int variant, uint32_t flags, float scale);

// From a TGA only: the horizons of the heights in its alpha (render/models/height_maps.h), and plain white in its size.
GTexVolume* mdltex_LoadHorizonFromAlpha(std::string_view image, int variant, uint32_t flags);
GTex2D* mdltex_LoadWhiteAmbient(std::string_view image, int variant, uint32_t flags);

// The alpha of `alpha_source` as an opaque grey picture; when `image` is a PCX, its greys instead.
GTex2D* mdltex_LoadAlphaCombined(std::string_view image, std::string_view alpha_source, int variant, uint32_t flags);

// Stored in chunk files

GTex2D* mdltex_LoadAOTexture(std::string_view file, uint32_t flags);
GTexVolume* mdltex_LoadHZTexture(std::string_view file, uint32_t flags);
GTex2D* mdltex_LoadNormalTexture(std::string_view file, uint32_t flags);

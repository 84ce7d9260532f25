// terrain/ground/terrain_textures.cpp
#include "terrain/ground/terrain_textures.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/error_log.h"
#include "core/files/file.h"
#include "core/random.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "glib/held.h"
#include "render/models/model_textures.h"
#include "settings/game_cfg.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/terrain_state.h"
#include "terrain/ground/tiles.h"

namespace {

using Pixels = std::vector<Argb>;

constexpr uint32_t kMapFlags = kTexClamp | kTexNoEffect;
constexpr uint32_t kCompressedKeepingAlpha = kTexCompressHard | kTexCompressAlpha;
constexpr float kBumpScale = 0.03125f;
constexpr int kStripCellSize = 64;  // pixels

constexpr const char* kScorchFiles[kScorchPictures] = {"trscrch1.tga", "trscrch2.tga", "trscrch3.tga", "",
                                                       "qburn01.tga"};

// Reads null once the library has swept the level's textures and materials away by itself.
GHeld<GroundGraphics> g_built;

constexpr uint32_t Red(Argb color) { return color >> 16 & 0xFF; }
constexpr uint32_t Green(Argb color) { return color >> 8 & 0xFF; }
constexpr uint32_t Blue(Argb color) { return color & 0xFF; }

// Each colour channel times factor / 256.
constexpr Argb ScaleColor(Argb color, uint32_t factor) {
    return (color & 0xFF000000) | (Red(color) * factor >> 8) << 16 | (Green(color) * factor >> 8) << 8 |
           Blue(color) * factor >> 8;
}

// The three weights then add up to nearly 255.
constexpr Argb NormalizeWeights(Argb weights) {
    const uint32_t sum = Red(weights) + Green(weights) + Blue(weights);
    return sum == 0 ? weights | 0xFF0000 : ScaleColor(weights, 0xFFFF / sum);
}

uint32_t DetailFlags() { return TerrainState.detail.texture_flags | kTexMipFilter; }

uint32_t CompressionFlags() {
    return GameCfg.quality.texcompression_level < 1 ? kTexCompressHard | kTexCompress : kCompressedKeepingAlpha;
}

uint32_t OptionalCompressionFlags() { return GameCfg.quality.texcompression_level > 1 ? 0 : kCompressedKeepingAlpha; }

bool Fail(LoadError kind, const char* item) {
    sys_AddError(kind, item, "Polytrn");
    return false;
}

template <class Paint>
GTex2D* PaintTexture(std::string_view name, int side, uint32_t flags, Paint paint) {
    Pixels pixels;
    pixels.reserve(side * side);
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) pixels.push_back(paint(row, column));
    return GLib::CreateTextureFromMemory(name, pixels, GFormatIndex::Argb, side, side, flags);
}

std::array<GTex2D*, kQuadrants> polytrn_SplitQuadrants(const std::string& name, std::span<const Argb> picture, int side,
                                                       uint32_t flags) {
    std::array<GTex2D*, kQuadrants> textures;
    const int half = side / 2;
    Pixels pixels(static_cast<size_t>(half) * half);
    for (int quadrant = 0; quadrant < kQuadrants; ++quadrant) {
        const std::span<const Argb> part = picture.subspan(quadrant % 2 * half * side + quadrant / 2 * half);
        for (int row = 0; row < half; ++row) std::ranges::copy(part.subspan(row * side, half), &pixels[row * half]);
        textures[quadrant] = GLib::CreateTextureFromMemory(name + std::to_string(quadrant), pixels, GFormatIndex::Argb,
                                                           half, half, flags);
    }
    return textures;
}

bool CanBeSplit(const PffImage& picture) {
    return picture.pixels && picture.width == picture.height && picture.width > 1;
}

// Detail textures

// Its smaller levels, which the distance shows, fade into the far picture.
void FadeWithDistance(GTex2D& texture, const PffImage& near, const std::string& far_file, uint32_t flags) {
    PffImage far = polytrn_ReadPicture(far_file);
    if (!near.pixels || !far.pixels) return;
    const bool same_size = far.width == near.width && far.height == near.height;
    if (same_size || img_Resample(far, {near.width, near.height}))
        texture.InitFromPixelsEx({near.pixels, GFormatIndex::Argb, near.width, near.height, flags}, far.pixels);
}

enum class DetailSource { kColors, kAlphaAsGrey };

GTex2D* LoadDetail(const std::string& file, const std::string& far_file, uint32_t flags,
                   DetailSource source = DetailSource::kColors) {
    if (file.empty()) return nullptr;
    const bool from_alpha = source == DetailSource::kAlphaAsGrey;
    GTex2D* texture = from_alpha ? mdltex_LoadAlphaCombined(file, file, 1, flags) : mdltex_LoadNamed(file, 0, flags);
    if (!texture) sys_ReportError("terrain detail \"%s\" cannot be read", file.c_str());
    if (!texture || far_file.empty()) return texture;

    PffImage near = polytrn_ReadPicture(file);
    if (from_alpha)
        for (Argb& pixel : near.pixels) pixel = 0xFF000000 | (pixel >> 24) * 0x010101;
    FadeWithDistance(*texture, near, far_file, flags);
    return texture;
}

Vec3 AverageColor(const PffImage& picture) {
    if (!picture.pixels) return Vec3{128, 128, 128} * (1.0f / 255);
    uint64_t red = 0, green = 0, blue = 0;
    for (const Argb pixel : picture.pixels) {
        red += Red(pixel);
        green += Green(pixel);
        blue += Blue(pixel);
    }
    const auto mean = [&](uint64_t sum) { return static_cast<float>(sum / picture.pixels.size()) / 255; };
    return {mean(red), mean(green), mean(blue)};
}

bool BlendsDetails() {
    return TerrainState.def.HasBlendMap() && TerrainState.shader_level != ShaderLevel::kFixedFunction;
}

void LoadDetails() {
    const TerrainDef& def = TerrainState.def;
    GroundTextures& textures = Ground.textures;
    if (TerrainState.shader_level == ShaderLevel::kPixelShader14 && !def.detail_map_c1.empty()) {
        const uint32_t flags = DetailFlags() | OptionalCompressionFlags();
        textures.detail = LoadDetail(def.detail_map_c1, def.detail_map_dist, flags);
        textures.detail_c2 = LoadDetail(def.detail_map_c2, def.detail_map_dist, flags);
        textures.detail_c3 = LoadDetail(def.detail_map_c3, def.detail_map_dist, flags);
    } else if (TerrainState.shader_level == ShaderLevel::kFixedFunction) {
        // The colours of a blended detail map are three layers, which only shaders can take apart.
        textures.detail = LoadDetail(def.detail_map, def.detail_map_dist, DetailFlags() | CompressionFlags(),
                                     def.HasBlendMap() ? DetailSource::kAlphaAsGrey : DetailSource::kColors);
    } else {
        textures.detail = LoadDetail(def.detail_map, def.detail_map_dist, DetailFlags());
    }
    textures.second_detail = LoadDetail(def.detail_map2, def.detail_map_dist2, DetailFlags());
    Ground.average_detail = AverageColor(BlendsDetails() ? PffImage() : polytrn_ReadPicture(def.detail_map));
    textures.bump = mdltex_LoadBumpTexture(def.detail_map, 1, DetailFlags(), kBumpScale);
}

// The maps

bool LoadBlendMap() {
    if (!BlendsDetails()) return true;
    PffImage picture = polytrn_ReadPicture(TerrainState.def.blend_map);
    if (!CanBeSplit(picture)) return Fail(LoadError::kFileNotFound, "blendermap");
    for (Argb& pixel : picture.pixels) pixel = NormalizeWeights(pixel);
    Ground.textures.blend = polytrn_SplitQuadrants("DBlendmap", picture.pixels, picture.width, kMapFlags);
    return true;
}

// One pixel for each sample of the height map, whatever the picture's size.
bool KeepLitColors(const PffImage& picture) {
    TerrainState.lit_colors = {};
    TerrainState.lit_colors = mem_AllocArray<Argb>(kMapSize * kMapSize, "PolyTrn colormap", kTerrainOwner);
    if (!TerrainState.lit_colors) return Fail(LoadError::kOutOfMemory, "colormipmap");
    Argb* color = TerrainState.lit_colors.data();
    for (int row = 0; row < kMapSize; ++row) {
        const Argb* line = &picture.pixels[static_cast<size_t>(row * picture.width / kMapSize) * picture.width];
        for (int column = 0; column < kMapSize; ++column) *color++ = line[column * picture.width / kMapSize];
    }
    return true;
}

bool LoadColorMap() {
    const std::string& file = TerrainState.def.color_map;
    PffImage picture = polytrn_ReadPicture(file);
    if (!picture.pixels && !file_Exists(file)) return Fail(LoadError::kFileNotFound, "colormap");
    if (!CanBeSplit(picture)) return Fail(LoadError::kOutOfMemory, "colortga");

    const auto make_quadrants = [&] {
        Ground.textures.colors =
            polytrn_SplitQuadrants("Colormap", picture.pixels, picture.width, kMapFlags | OptionalCompressionFlags());
    };
    if (TerrainState.normals)
        Ground.textures.normals = polytrn_SplitQuadrants("TrnNMap", TerrainState.normals, kMapSize, kMapFlags);
    if (TerrainState.split_color_map) make_quadrants();
    for (Argb& pixel : picture.pixels) pixel = ScaleColor(pixel, pixel >> 24);
    if (!KeepLitColors(picture)) return false;
    if (!TerrainState.split_color_map) make_quadrants();
    return true;
}

// The small textures

Argb HeightTexel(int row, int column) {
    const auto sample = [=](int down, int across) { return polytrn_Sample({4 * row + down, 4 * column + across}); };
    return static_cast<Argb>((sample(0, 0) + sample(0, 2) + sample(2, 0) + sample(2, 2)) >> 10) << 24 | 0xFFFFFF;
}

// Four steps of a stream that others share: what they draw afterwards depends on that number.
Argb NoiseTexel(int, int) {
    const int from_grey = (math_Rand16A() & 7) - 4;
    Argb texel = 0xFF000000;
    for (const int shift : {0, 8, 16}) {
        const int further = math_Rand16A() & 1;
        texel |= static_cast<Argb>(128 + from_grey + (from_grey < 0 ? -further : further)) << shift;
    }
    return texel;
}

void PaintSmallTextures() {
    GroundTextures& textures = Ground.textures;
    textures.heights = PaintTexture("depthspin", kMapSize / 4, kMapFlags | kTexOneLevel, HeightTexel);
    textures.clip = PaintTexture("PolyTrnClip", 4, kMapFlags | kTexOneLevel | kTexPointFilter,
                                 [](int, int column) { return column < 2 ? 0x00808080 : 0xFF808080; });
    textures.checker = PaintTexture("PolyTrnTemp", 64, 0,
                                    [](int row, int column) { return (row ^ column) & 1 ? 0xFFFF40C0 : 0xFFFFC040; });
    textures.noise = PaintTexture("PolyTrnNoise", 128, 0, NoiseTexel);
}

// What is painted into tiles

void polytrn_LoadScorchTextures() {
    for (int picture = 0; picture < kScorchPictures; ++picture) {
        if (*kScorchFiles[picture])
            Ground.textures.scorches[picture] = mdltex_LoadNamed(kScorchFiles[picture], 0, kMapFlags);
    }
}

void polytrn_LoadTileStrip(const std::string& file) {
    const PffImage picture = polytrn_ReadPicture(file);
    if (!picture.pixels) return;
    Ground.textures.tile_strip = GLib::CreateTextureFromMemory(file, picture.pixels, GFormatIndex::Argb, picture.width,
                                                               picture.height, kMapFlags);
    Ground.strip_cells = {std::max(picture.width / kStripCellSize, 1), std::max(picture.height / kStripCellSize, 1)};
}

void FreeEachTexture() {
    const GroundTextures& t = Ground.textures;
    for (GTex2D* texture : {t.detail, t.detail_c2, t.detail_c3, t.second_detail, t.bump, t.heights, t.clip, t.checker,
                            t.noise, t.tile_strip})
        GLib::FreeTexture(texture);
    for (const auto& quadrants : {t.blend, t.normals, t.colors})
        for (GTex2D* texture : quadrants) GLib::FreeTexture(texture);
    for (GTex2D* texture : t.scorches) GLib::FreeTexture(texture);
}

}  // namespace

PffImage polytrn_ReadPicture(std::string_view file) {
    PffImage picture;
    if (file.empty()) return picture;
    const std::string_view stem = file.substr(0, file.rfind('.'));
    const bool is_pcx = str_EqualNoCase(file.substr(stem.size()), ".pcx");
    if ((is_pcx ? ImportPCXFromPff32(picture, file) : ImportTGAFromPff32(picture, file)) == ImportResult::kOk)
        return picture;
    if (DecompressDDSFromPff32(std::string(stem) + ".dds", picture) != ImportResult::kOk) img_Free(picture);
    return picture;
}

void polytrn_BuildBlendMaps() {
    polytrn_FreeTextures();
    if (!TerrainState.heights) return;
    g_built = &Ground;

    LoadDetails();
    if (!LoadBlendMap() || !LoadColorMap()) return;
    PaintSmallTextures();
    polytrn_LoadScorchTextures();
    polytrn_LoadTileStrip(TerrainState.def.tile_strip);
    polytrn_LoadTileKinds();
    polytrn_CreateMaterials();
    polytrn_CreateShaders();
}

void polytrn_FreeTextures() {
    if (g_built.Get()) {
        polytrn_FreeMaterials();
        FreeEachTexture();
    }
    polytrn_ReleaseShaders();
    polytrn_InvalidateAllTiles();
    g_built = {};
    Ground = {.light = Ground.light};
}

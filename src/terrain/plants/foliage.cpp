// terrain/plants/foliage.cpp
//
// Loads and releases the foliage types.
#include "terrain/plants/foliage.h"

#include <algorithm>
#include <string>

#include "core/error_log.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "render/models/model_textures.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/terrain_state.h"
#include "terrain/plants/foliage_cover.h"
#include "terrain/plants/foliage_defs.h"
#include "terrain/plants/foliage_near.h"
#include "terrain/plants/foliage_types.h"
#include "terrain/shader_texts.h"

namespace {

using enum gfx::TexOp;
using gfx::kArgCurrent, gfx::kArgDiffuse, gfx::kArgTemp, gfx::kArgTexture;

constexpr GpmLoadOptions kPlantLoadOptions = {.tag = 0x40000, .mask = 0xFFCFFFF0};

constexpr GBlend kSeeThrough = BlendWith(gfx::Blend::SrcAlpha, gfx::Blend::InvSrcAlpha);
constexpr GCombine kTextureTimesDiffuse = Combine(Modulate, kArgTexture, kArgDiffuse);

// The plant, then the ground's tile, whose alpha is the sunlight. It serves only when the pixel shader is missing.
constexpr GStageSetup kOnSplitTile = {
    .stage_count = 3,
    .blend = kSeeThrough,
    .stages = {
        {.alpha = kTextureTimesDiffuse, .color = kTextureTimesDiffuse, .to_temp = true},
        {.alpha = Combine(SelectArg1, kArgTexture, kArgCurrent), .color = Combine(Modulate4x, kArgTexture, kArgTemp)},
        {.alpha = Combine(SelectArg1, kArgTemp, kArgCurrent),
         .color = Combine(Modulate2x, kArgCurrent, kArgCurrent | gfx::kArgAlphaReplicate)}}};

// The plant, then a tile that is lit already.
constexpr GStageSetup kOnLitTile = {
    .stage_count = 2,
    .blend = kSeeThrough,
    .stages = {{.alpha = kTextureTimesDiffuse, .color = Combine(Modulate2x, kArgTexture, kArgDiffuse)},
               {.alpha = Combine(SelectArg2, kArgTexture, kArgCurrent),
                .color = Combine(Modulate2x, kArgTexture, kArgCurrent)}}};

// Adds the vertices' black: only the depth changes.
constexpr GStageSetup kDepthOnly = {
    .stage_count = 1,
    .blend = BlendWith(gfx::Blend::One, gfx::Blend::One),
    .stages = {{.alpha = kTextureTimesDiffuse, .color = Combine(SelectArg2, kArgTexture, kArgDiffuse)}}};

constexpr uint32_t kLeafFlags = kMatAlphaTest | kMatNoCull;

void CreateShaders(gfx::Device& device) {
    if (GLib::GetDisplayCaps().Has(kCapsVertexShaders))
        Foliage.near_shader = device.CreateShader(kFoliageNearVertexShader);
    Foliage.cover_shader = device.CreateShader(kFoliageCoverVertexShader);
    if (TerrainState.split_color_map) Foliage.pixel_shader = device.CreateShader(kFoliagePixelShader);
}

GMaterial* CreateNearMaterial(uint32_t flags) {
    GMaterial* material =
        GLib::CreateShaderMaterial({kSlotMain, kSlotDetail}, TerrainState.split_color_map ? kOnSplitTile : kOnLitTile,
                                   flags | kLeafFlags | kMatFog | kMatClampStage1);
    if (!Foliage.near_shader) {
        material->SetStageModes(1, GTexGen::Position2D, kMatrixFoliage);
        material->SetLighting(true);
    }
    return material;
}

bool TakeGeometry(FoliageType& type, const GpmModel& model) {
    const GpmRModel* level = model.levels[0].get();
    if (!level || level->strips.empty()) return false;
    const GpmStrip& batch = level->strips[0];
    if (!batch.material || batch.primitive != gfx::Prim::TriangleList || batch.index_count < 3) return false;

    type.model_material = batch.material;
    for (uint32_t index = 0; index < level->vertex_count; ++index) type.vertices.push_back(level->Vertex(index));
    for (const uint16_t index : std::span(level->indices).subspan(batch.first_index, batch.index_count / 3 * 3))
        type.indices.push_back(static_cast<uint16_t>(batch.base_vertex + index));
    return true;
}

void MeasureFootprint(FoliageType& type) {
    const auto [west, east] = std::ranges::minmax(type.vertices, {}, [](const GpmVertex& v) { return v.position.x; });
    const auto [back, front] = std::ranges::minmax(type.vertices, {}, [](const GpmVertex& v) { return v.position.z; });
    const float half_x = (east.position.x - west.position.x) / 2, half_z = (front.position.z - back.position.z) / 2;
    type.centre_x = west.position.x + half_x;
    type.centre_z = back.position.z + half_z;
    type.radius = std::max(half_x, half_z);
}

// Weighted 1 2 1 along each axis; the edges wrap.
std::vector<uint32_t> BlurredAlphas(const PffImage& picture) {
    const int width = picture.width, height = picture.height;
    const auto alpha = [&](int row, int column) { return picture.pixels[row * width + column] >> 24; };
    std::vector<uint32_t> across(width * height), blurred(width * height);
    for (int row = 0; row < height; ++row) {
        for (int column = 0; column < width; ++column) {
            const int left = (column > 0 ? column : width) - 1, right = column + 1 < width ? column + 1 : 0;
            across[row * width + column] = alpha(row, left) + 2 * alpha(row, column) + alpha(row, right);
        }
    }
    for (int row = 0; row < height; ++row) {
        const int above = (row > 0 ? row : height) - 1, below = row + 1 < height ? row + 1 : 0;
        for (int column = 0; column < width; ++column)
            blurred[row * width + column] =
                (across[above * width + column] + 2 * across[row * width + column] + across[below * width + column]) /
                16;
    }
    return blurred;
}

GTex2D* LoadFadeTexture(const std::string& file) {
    GTex2D* texture = mdltex_LoadNamed(file + ":fd", 0, kTexNoEffect);
    const PffImage picture = polytrn_ReadPicture(file);
    if (!texture || !picture.pixels) return texture;

    std::vector<Argb> near, grey;
    for (size_t pixel = 0; const uint32_t alpha : BlurredAlphas(picture)) {
        near.push_back(alpha << 24 | (picture.pixels[pixel++] & 0xFFFFFF));
        grey.push_back(alpha << 24 | 0x808080);
    }
    texture->InitFromPixelsEx({near, GFormatIndex::Argb, picture.width, picture.height, kTexCompressAlpha}, grey);
    return texture;
}

void LoadType(FoliageType& type, const FoliageDef& def) {
    if (def.graphic.empty()) return;
    ModelLoadOptions = kPlantLoadOptions;
    GpmModel* model = modelgpm_LoadByName(def.graphic);
    ModelLoadOptions = {};
    if (!model) return;
    model->textures_word = 1;
    model->excluded_from_vid_list = true;  // it is drawn from buffers of our own
    if (!TakeGeometry(type, *model))
        return sys_ReportError("foliage \"%s\": the model must begin with a list of triangles", def.graphic.c_str());

    MeasureFootprint(type);
    if (!def.stampdown_file.empty()) {
        GTex2D* texture = mdltex_LoadNamed(def.stampdown_file, 0, kTexNoEffect | kTexClamp);
        type.stampdown = {texture, GLib::CreateMaterial(texture, kMatTintedBlended)};
    }
    type.translucent = CreateNearMaterial(kMatNoDepthWrite);
    type.opaque = CreateNearMaterial(0);
    type.cover = GLib::CreateShaderMaterial({kSlotMain}, kDepthOnly, kLeafFlags);
    type.fade_texture = LoadFadeTexture(type.model_material->stages[0].name);
}

}  // namespace

void foliage_LoadTypes() {
    foliage_Release();
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    CreateShaders(*device);
    for (int type = 0; type < kFoliageTypes; ++type) {
        LoadType(Foliage.types[type], foliage_Def(type));
        if (!Foliage.types[type].Grows()) continue;
        foliage_InitCellBuffers(type);
        foliage_InitBatchBuffers(type);
    }
}

// The models and textures stay with their owners.
void foliage_Release() {
    for (int type = 0; type < kFoliageTypes; ++type) {
        foliage_ReleaseCellBuffers(type);
        foliage_ReleaseBatchBuffers(type);
        const FoliageType& loaded = Foliage.types[type];
        for (const auto& material : {loaded.translucent, loaded.opaque, loaded.cover, loaded.stampdown.material})
            GLib::FreeMaterial(material.Get());
    }
    Foliage = {};
}

void foliage_ResetCellCache() {
    for (int type = 0; type < kFoliageTypes; ++type) {
        foliage_InvalidateCells(type);
        foliage_FillBatch(type);
    }
}

FoliageStats foliage_GetBufferStats() {
    FoliageStats stats = {.cells_built = foliage_CellsBuilt()};
    for (int type = 0; type < kFoliageTypes; ++type) {
        for (const FoliageBuffers* buffers : {&foliage_CellBuffers(type), &foliage_BatchBuffers(type)}) {
            stats.vertex_bytes += buffers->VertexBytes();
            stats.index_bytes += buffers->IndexBytes();
        }
    }
    return stats;
}

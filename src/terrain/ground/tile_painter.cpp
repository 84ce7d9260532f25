// terrain/ground/tile_painter.cpp
#include "terrain/ground/tile_painter.h"

#include <algorithm>
#include <utility>

#include "core/math/math.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "glib/textures/render_target.h"
#include "platform/gfx/device.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/tile_shadows.h"
#include "terrain/ground/tiles.h"
#include "terrain/sky/time_of_day.h"

namespace {

constexpr Argb kNeutral = 0xFF808080;
constexpr float kPaintDepth = 0.5f;

// A target that shows a tile's area, north up.
struct Canvas {
    PatchPlace place;
    GTexRT& target;

    // The centres of the pixels lie at whole numbers, so the area's edges lie half a pixel before them. That way roads
    // and coasts keep their place from one size of tile to the next.
    GRectF Whole() const {
        const float end = static_cast<float>(target.Width()) - 0.5f;
        return {-0.5f, -0.5f, end, end};
    }

    GRectF PixelsOf(const GroundRect& rect) const {
        const GroundRect area = polytrn_TileArea(place);
        const float scale = static_cast<float>(target.Width()) / static_cast<float>(place.Size());
        const auto pixel = [scale](int32_t from_edge) { return math_FixToFloat(from_edge) * scale - 0.5f; };
        return {pixel(rect.x0 - area.x0), pixel(area.y1 - rect.y1), pixel(rect.x1 - area.x0), pixel(area.y1 - rect.y0)};
    }

    int Quadrant() const { return polytrn_Quadrant(polytrn_PatchCorner(place.key)); }

    // Its part of the quadrant's textures. Flat ground takes the first texel.
    GRectF InQuadrant() const {
        if (place.IsFlat()) return {};
        const MapPoint corner = polytrn_PatchCorner(place.key);
        const auto share = [](int samples) { return static_cast<float>(samples) / kSectorSize; };
        const float u = share(corner.column % kSectorSize), v = share(corner.row % kSectorSize);
        return {u, v, u + share(place.Size()), v + share(place.Size())};
    }
};

// Layer lies on layer, whatever their depth and whichever way round.
void SelectLayer(const GMaterial* material) { GLib::SelectMaterial(material, kMatNoDepth | kMatNoCull); }

void DrawLayer(Argb color, const GRectF& texture_area, const GRectF& pixels) {
    GLib::SetDrawColor(color);
    GLib::DrawRect(texture_area, pixels);
}

void WriteChannels(uint32_t channels) { GLib::GetDevice()->SetRenderState(gfx::RS::ColorWriteEnable, channels); }

// In the frame of the normal map: east, south, up.
Argb DirectionAsColor(Vec3 direction) {
    const auto channel = [](float part) {
        return static_cast<Argb>(std::clamp(math_Trunc((part + 1) * 127.5f), 0, 255));
    };
    return 0xFF000000 | channel(direction.z) << 16 | channel(direction.x) << 8 | channel(direction.y);
}

void PaintColors(const Canvas& canvas) {
    GlobalTextures[kSlotMain] = Ground.textures.colors[canvas.Quadrant()];
    SelectLayer(Ground.materials.tile_color);
    DrawLayer(kNeutral, canvas.InQuadrant(), canvas.Whole());
}

GRectF StripCell(int cell) {
    const int across = Ground.strip_cells.width;
    const float width = 1.0f / static_cast<float>(across),
                height = 1.0f / static_cast<float>(Ground.strip_cells.height);
    const float u = static_cast<float>(cell % across) * width, v = static_cast<float>(cell / across) * height;
    return {u, v, u + width, v + height};
}

void polytrn_DrawTileQuad(const GRectF& pixels, Argb color, GRectF cell, uint8_t flags) {
    if (flags & kTileMirrorU) std::swap(cell.left, cell.right);
    if (flags & kTileMirrorV) std::swap(cell.top, cell.bottom);

    // Corners count top left, top right, bottom left, bottom right.
    constexpr int kTurnedFrom[] = {1, 3, 0, 2};
    GVertex2D corners[4];
    for (int corner = 0; corner < 4; ++corner) {
        const int source = flags & kTileQuarterTurn ? kTurnedFrom[corner] : corner;
        corners[corner] = {.x = corner & 1 ? pixels.right : pixels.left,
                           .y = corner & 2 ? pixels.bottom : pixels.top,
                           .z = kPaintDepth,
                           .diffuse = color,
                           .specular = kSpecularNoFog,
                           .u0 = source & 1 ? cell.right : cell.left,
                           .v0 = source & 2 ? cell.bottom : cell.top};
    }
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, corners);
}

void PaintRoads(const Canvas& canvas) {
    if (!Ground.materials.tile_strip) return;
    SelectLayer(Ground.materials.tile_strip);
    const GroundRect area = polytrn_TileArea(canvas.place);
    for (const TileEntry& tile : polytrn_Tiles()) {
        const GroundRect rect = {tile.x, tile.y - kTileSize, tile.x + kTileSize, tile.y};
        if (rect.Touches(area))
            polytrn_DrawTileQuad(canvas.PixelsOf(rect), TerrainState.half_light_color, StripCell(tile.cell),
                                 tile.flags);
    }
}

void PaintScorches(const Canvas& canvas) {
    constexpr GRectF kTopToTheSouth = {0, 1, 1, 0};
    const GroundRect area = polytrn_TileArea(canvas.place);
    for (const Scorch& scorch : polytrn_Scorches()) {
        const GMaterial* material = Ground.materials.scorches[scorch.picture];
        if (!material || !scorch.rect.Touches(area)) continue;
        SelectLayer(material);
        DrawLayer(kNeutral, kTopToTheSouth, canvas.PixelsOf(scorch.rect));
    }
}

void PaintSunlight(const Canvas& canvas, const GMaterial* material, Argb factor) {
    GlobalTextures[kSlotBump] = Ground.textures.normals[canvas.Quadrant()];
    GLib::SetMaterialParam(factor);
    SelectLayer(material);
    DrawLayer(DirectionAsColor(env_LightDirection()), canvas.InQuadrant(), canvas.Whole());
}

// The sunlight of the whole area, with the shadows in it. False when there are none.
bool polytrn_RenderTileShadows(const Canvas& canvas) {
    if (TerrainState.detail.shadow_quality <= 0 || canvas.place.IsFlat() || !canvas.target.Native()) return false;
    const std::vector<const DCB*> casters = polytrn_FindShadowCasters(canvas.place, env_LightDirection());
    if (casters.empty() || canvas.target.Select(0xFFFFFFFF, kTileClearDepth) != GERR_OK) return false;

    GLib::BeginScene();
    PaintSunlight(canvas, Ground.materials.tile_shadow_sun, ~Ground.light.ambient_share);
    polytrn_DrawShadowCasters(casters, canvas.place, env_LightDirection());
    if (!TerrainState.split_color_map) {
        SelectLayer(GLib::GetDefaultMaterial(GBuiltIn::Added));
        DrawLayer(Ground.light.ambient_share, kWholeTexture, canvas.Whole());
    }
    GLib::EndScene();
    canvas.target.Deselect();
    return true;
}

void CopyShadows(const Canvas& canvas, const GTexRT& shadows) {
    SelectLayer(Ground.materials.tile_shadow_copy);
    shadows.BindTexture(0);
    polytrn_SelectShadowCopyShader();
    DrawLayer(kNeutral, kWholeTexture, canvas.Whole());
    GLib::GetDevice()->SetPixelShader(nullptr);
    GLib::GetDevice()->SetTexture(0, nullptr);
}

}  // namespace

GroundRect polytrn_TileArea(const PatchPlace& place) {
    const int32_t west = place.Column() * kFixOne, north = -place.Row() * kFixOne, size = place.Size() * kFixOne;
    return {west, north - size, west + size, north};
}

bool polytrn_PaintTile(const PatchPlace& place, GTexRT& target, GTexRT& shadow_target) {
    GLib::SetDrawDepth(kPaintDepth);
    const bool shadowed = polytrn_RenderTileShadows({place, shadow_target});
    if (target.Select(0, kTileClearDepth) != GERR_OK) return false;

    const Canvas canvas = {place, target};
    GLib::BeginScene();
    WriteChannels(gfx::kWriteRgb);  // the alpha stays 0 until the light is added to it
    PaintColors(canvas);
    if (!place.IsFlat()) {
        PaintRoads(canvas);
        PaintScorches(canvas);
    }
    WriteChannels(gfx::kWriteRgba);
    if (shadowed)
        CopyShadows(canvas, shadow_target);
    else
        PaintSunlight(canvas, Ground.materials.tile_sun, TerrainState.split_color_map ? 0 : Ground.light.ambient_share);
    GLib::EndScene();
    target.Deselect();
    return true;
}

// glib/images/image.cpp
#include "glib/images/image.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>

#include "glib/device/ghw.h"
#include "glib/shapes/polygon_clip.h"
#include "glib/textures/texture.h"

namespace {

constexpr size_t kMaxLabelLength = 15;
constexpr std::array<uint16_t, 3> kQuadTriangles[] = {{0, 1, 2}, {0, 2, 3}};

GObjectList<GImage> g_images;

int TileSide(int picture_side, int max_side) {
    return std::min<int64_t>(std::bit_ceil<uint32_t>(picture_side), std::max(max_side, 1));
}

int TilesAlong(int picture_side, int tile_side) { return (picture_side - 1) / tile_side + 1; }

// A picture that is drawn larger blends its last pixels with what lies beyond them, so they are there once more.
std::vector<Argb> CutTile(std::span<const Argb> picture, int picture_width, const gfx::Rect& part, GSize tile_size) {
    const int width = part.right - part.left, height = part.bottom - part.top;
    std::vector<Argb> tile(tile_size.width * tile_size.height);
    for (int y = 0; y < std::min(height + 1, tile_size.height); ++y) {
        const Argb* from = &picture[(part.top + std::min(y, height - 1)) * picture_width + part.left];
        Argb* to = &tile[y * tile_size.width];
        std::copy_n(from, width, to);
        if (width < tile_size.width) to[width] = from[width - 1];
    }
    return tile;
}

// Where a place along the picture's side falls between two screen edges.
float Spread(int from, int to, int place, int picture_side) {
    return from + static_cast<float>(to - from) * place / picture_side;
}

}  // namespace

GImage* GImage::Create() { return g_images.Add(); }

GResult GImage::Destroy(GImage* image) {
    if (!g_images.Contains(image)) return GERR_FAIL;
    image->FreeTiles();
    g_images.Free(image);
    return GERR_OK;
}

void GImage::FreeTiles() {
    for (Tile& tile : tiles_) tile.sheet.Free();
    tiles_.clear();
}

GResult GImage::UploadPixels(std::span<const Argb> pixels, GSize size, GImageFlags flags) {
    if (size.width < 1 || size.height < 1 || std::ssize(pixels) < int64_t{size.width} * size.height) return GERR_FAIL;
    const GDisplayCaps caps = GLib::GetDisplayInfo();
    const GSize tile_size = {TileSide(size.width, caps.max_texture_width),
                             TileSide(size.height, caps.max_texture_height)};
    const int across = TilesAlong(size.width, tile_size.width);
    const int count = across * TilesAlong(size.height, tile_size.height);
    if (count > kMaxImageTiles) return GERR_FAIL;

    FreeTiles();
    size_ = size;
    tile_size_ = tile_size;
    frame_height_ = 0;
    for (int i = 0; i < count; ++i) {
        const int left = i % across * tile_size.width, top = i / across * tile_size.height;
        const gfx::Rect part = {left, top, std::min(left + tile_size.width, size.width),
                                std::min(top + tile_size.height, size.height)};
        const std::vector<Argb> texels = CutTile(pixels, size.width, part, tile_size);
        char name[48];
        std::snprintf(name, sizeof name, "GIMG:%p:%d", static_cast<void*>(this), i);
        const GPixels record = {texels, GFormatIndex::Argb, tile_size.width, tile_size.height,
                                flags.texture | kTexClamp};
        tiles_.push_back({part, GSheet::Make(name, record, flags.material)});
    }
    return GERR_OK;
}

GResult GImage::UploadAnimated(std::span<const Argb> pixels, GSize size, int frame_height, GImageFlags flags) {
    const GResult result = UploadPixels(pixels, size, flags);
    if (result == GERR_OK) frame_height_ = frame_height;
    return result;
}

void GImage::SetLabel(std::string_view label) { label_ = label.substr(0, kMaxLabelLength); }

GResult GImage::FindFrame(int frame, Rows& rows) const {
    if (tiles_.empty()) return GERR_FAIL;
    const int64_t first = int64_t{frame} * frame_height_;
    const int64_t end = frame_height_ == 0 ? size_.height : first + frame_height_;
    if (first < 0 || end <= first || end > size_.height) return GERR_BAD_ARG;
    rows = {static_cast<int>(first), static_cast<int>(end)};
    return GERR_OK;
}

// Pixel centres lie at whole numbers and texel centres between them, hence half a texel inwards.
GRectF GImage::TextureArea(const Tile& tile, Rows rows, float drawn_height) const {
    const auto u = [&](int x) { return (x - tile.part.left + 0.5f) / tile_size_.width; };
    const auto v = [&](float y) { return (y - tile.part.top + 0.5f) / tile_size_.height; };
    const int height = rows.end - rows.first;
    float end = rows.end;
    // The last line of an enlarged frame is its last row, or that would blend with the next frame's first.
    if (height < tile.part.bottom - tile.part.top && drawn_height > height)
        end = rows.first + (height - 1) * drawn_height / (drawn_height - 1);
    return {u(tile.part.left), v(rows.first), u(tile.part.right), v(end)};
}

void GImage::DrawTile(const Tile& tile, Rows rows, GRectF place) const {
    const float width = place.right - place.left, height = place.bottom - place.top;
    if (width == 0 || height == 0 || !tile.sheet.Select()) return;
    GRectF texture_area = TextureArea(tile, rows, height);
    if (Ghw::IsMultisampled()) {
        // With several samples to a pixel, an edge through the pixels' centres would cover only half of each.
        const float half_column = (texture_area.right - texture_area.left) / width / 2;
        const float half_line = (texture_area.bottom - texture_area.top) / height / 2;
        texture_area = {texture_area.left - half_column, texture_area.top - half_line, texture_area.right - half_column,
                        texture_area.bottom - half_line};
        place = {place.left - 0.5f, place.top - 0.5f, place.right - 0.5f, place.bottom - 0.5f};
    }
    GLib::DrawRect(texture_area, place);
}

GResult GImage::Draw(const gfx::Rect& area, Argb color) const {
    if (tiles_.empty()) return GERR_FAIL;
    GLib::SetDrawColor(color);
    const auto x = [&](int column) { return Spread(area.left, area.right, column, size_.width); };
    const auto y = [&](int row) { return Spread(area.top, area.bottom, row, size_.height); };
    for (const Tile& tile : tiles_) {
        const gfx::Rect& part = tile.part;
        DrawTile(tile, {part.top, part.bottom}, {x(part.left), y(part.top), x(part.right), y(part.bottom)});
    }
    return GERR_OK;
}

GResult GImage::DrawStretched(const gfx::Rect& area, Argb color, int frame) const {
    Rows rows;
    if (const GResult result = FindFrame(frame, rows); result != GERR_OK) return result;
    GLib::SetDrawColor(color);
    const auto x = [&](int column) { return Spread(area.left, area.right, column, size_.width); };
    for (const Tile& tile : tiles_) {
        if (rows.first < tile.part.top || rows.first >= tile.part.bottom) continue;
        DrawTile(tile, rows, {x(tile.part.left), float(area.top), x(tile.part.right), float(area.bottom)});
    }
    return GERR_OK;
}

GResult GImage::DrawTransformed(const std::array<GPointF, 4>& corners, Argb color, int frame) const {
    Rows rows;
    if (const GResult result = FindFrame(frame, rows); result != GERR_OK) return result;
    for (const Tile& tile : tiles_) {
        if (rows.first < tile.part.top || rows.first >= tile.part.bottom || !tile.sheet.Select()) continue;
        const float drawn_height = std::hypot(corners[3].x - corners[0].x, corners[3].y - corners[0].y);
        const GRectF uv = TextureArea(tile, rows, drawn_height);
        const GPointF texture_corners[] = {
            {uv.left, uv.top}, {uv.right, uv.top}, {uv.right, uv.bottom}, {uv.left, uv.bottom}};

        std::array<GVertex2D, 4 + 2 * kMaxClippedCorners> vertices;
        int count = 0;
        for (const auto [u, v] : texture_corners) {
            vertices[count] = {
                corners[count].x, corners[count].y, GLib::GetDrawDepth(), 1, color, kSpecularNoFog, u, v};
            ++count;
        }
        for (const auto& triangle : kQuadTriangles) {
            const GClippedPolygon polygon = GLib::ClipPolygon2D(vertices, count, triangle, corners.size());
            if (polygon.count == 0) continue;
            GLib::DrawIndexedPrimitive(gfx::Prim::TriangleFan, std::span(vertices).first(count), polygon.Fan());
        }
    }
    return GERR_OK;
}

void GLib::FreeAllImages() {
    while (g_images.begin() != g_images.end()) GImage::Destroy(g_images.begin()->get());
}

void GLib::DumpImages() {
    for (const auto& image : g_images) {
        Ghw::Printf("GImage:  %p   %dx%d  %d  %s\n", static_cast<void*>(image.get()), image->Size().width,
                    image->Size().height, image->FrameHeight(), image->Label().c_str());
    }
}

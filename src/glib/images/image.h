// glib/images/image.h
//
// Images: 32-bit pictures of any size, ready to be drawn on the screen. One is kept as a grid of textures that the
// adapter can hold, and may be a stack of equally high animation frames. GLib owns all images: they go with Destroy,
// or all together between levels.
//
// The draw operations answer GERR_FAIL for an image without pixels. With the usual material flags (kMatTinted,
// kMatTintedBlended) the colour 0xFF7F7F7F shows the picture as it is.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/types.h"
#include "glib/glib.h"
#include "glib/held.h"
#include "glib/points.h"

inline constexpr Argb kNeutralTint = 0xFF7F7F7F;
inline constexpr int kMaxImageTiles = 32;

struct GImageFlags {
    uint32_t material = 0;  // kMat... bits
    uint32_t texture = 0;   // kTex... bits
};

class GImage : public GObject {
public:
    GImage() : GObject(GObjectKind::Image) {}

    static GImage* Create();
    static GResult Destroy(GImage* image);  // GERR_FAIL for null, and for what is not a live image

    // Takes a copy of the pixels in place of those before. GERR_FAIL, with the image as it was, for a picture without
    // area, one with too few pixels and one that needs more than kMaxImageTiles.
    GResult UploadPixels(std::span<const Argb> pixels, GSize size, GImageFlags flags);
    GResult UploadAnimated(std::span<const Argb> pixels, GSize size, int frame_height, GImageFlags flags);

    // For the list in the log; 15 characters are kept.
    void SetLabel(std::string_view label);

    // The whole picture, stretched into the area.
    GResult Draw(const gfx::Rect& area, Argb color) const;

    // One frame; a still picture is its only frame. GERR_BAD_ARG for a frame that does not exist.
    GResult DrawStretched(const gfx::Rect& area, Argb color, int frame) const;

    // One frame with its corners, clockwise from the top left, put on four points, and cut by GLib::SetClipRect.
    // For pictures that are one texture wide.
    GResult DrawTransformed(const std::array<GPointF, 4>& corners, Argb color, int frame) const;

    GSize Size() const { return size_; }
    int FrameHeight() const { return frame_height_; }  // 0 for a still picture
    const std::string& Label() const { return label_; }

private:
    struct Tile {
        gfx::Rect part;  // of the picture; it lies in the texture's top left corner
        GSheet sheet;
    };
    struct Rows {
        int first, end;
    };

    void FreeTiles();
    GResult FindFrame(int frame, Rows& rows) const;
    GRectF TextureArea(const Tile& tile, Rows rows, float drawn_height) const;
    void DrawTile(const Tile& tile, Rows rows, GRectF place) const;

    GSize size_;
    GSize tile_size_;
    int frame_height_ = 0;
    std::vector<Tile> tiles_;  // row by row
    std::string label_;
};

namespace GLib {

void FreeAllImages();

// Writes a line for each live image into the log.
void DumpImages();

}  // namespace GLib

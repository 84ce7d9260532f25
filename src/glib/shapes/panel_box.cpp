// glib/shapes/panel_box.cpp
#include "glib/shapes/panel_box.h"

#include <algorithm>
#include <cstdio>
#include <utility>
#include <vector>

#include "core/text/strings.h"
#include "glib/images/image_import.h"
#include "glib/materials/material.h"
#include "glib/screen.h"
#include "glib/textures/texture.h"

namespace {

// Draws resizable boxes from a frame picture cut into a grid of four by four cells, with an
// optional tile multiplied over the frame and an optional picture in the middle. box_Add hands out
// a slot in g_boxes, box_Create loads its textures, and box_Draw puts down the centre, the picture
// and then the frame. Release empties a slot but keeps its name, so a box can be created again
// with other pictures.
constexpr int kGridSide = 4;

// Column and row in the frame's picture.
using Cell = GPoint;
constexpr Cell kTopLeft = {0, 0}, kTopEdge = {1, 0}, kTopRight = {2, 0}, kFill = {3, 0};
constexpr Cell kLeftEdge = {0, 1}, kCentre = {1, 1}, kRightEdge = {2, 1};
constexpr Cell kBottomLeft = {0, 2}, kBottomEdge = {1, 2}, kBottomRight = {2, 2};
constexpr Cell kTitleLeft = {0, 3}, kTitle = {1, 3}, kTitleRight = {2, 3};

constexpr GPointF kTiledCentreInset = {16, 24};
constexpr float kBottomRowShown = 0.9f;
// The top byte is zero so that box_Draw can put the alpha there: alpha 128 with the frame tint
// gives 0x807F7F7F.
constexpr Argb kFrameTint = 0x7F7F7F, kPictureTint = 0x282828;
constexpr uint32_t kPictureMaterial = kMatTinted | kMatAlphaDiffuse | kMatBlendAdd;

// A fixed array, so the pointers that box_Add returns do not move when more boxes are added.
std::array<PanelBox, kMaxPanelBoxes> g_boxes;
int g_box_count = 0;

// Whole texels only: a frame 130 wide has cells of 32, and its last two columns are not used.
GSize CellSize(const PanelBox& box) { return {box.frame_size.width / kGridSide, box.frame_size.height / kGridSide}; }

// The box's address tells apart the textures of different boxes that share a stem.
std::string TextureName(const char* stem, const PanelBox& box) {
    char address[24];
    std::snprintf(address, sizeof address, "%p", static_cast<const void*>(&box));
    return std::string(stem) + address;
}

bool Import(PffImage& image, std::string_view file) {
    // An empty file name means that the box goes without this picture.
    return !file.empty() && ImportTGAFromPff32(image, file) == ImportResult::kOk;
}

GPixels PixelsOf(const PffImage& image, uint32_t flags) {
    return {image.pixels, GFormatIndex::Argb, image.width, image.height, flags};
}

void Release(PanelBox& box) {
    for (GSheet* sheet : {&box.frame, &box.centre, &box.picture}) sheet->Free();
    GLib::FreeTexture(box.tile.Get());
    // Everything but the name returns to its default, which must wait until the textures have been
    // freed through the old members.
    box = {box.name};
}

// The fill needs a texture of its own to repeat, and must not bleed into the corner beside it.
void MoveFillOut(PanelBox& box, PffImage& frame) {
    const GSize cell = CellSize(box);
    std::vector<Argb> fill;
    for (int y = 0; y < cell.height; ++y) {
        for (int x = 0; x < cell.width; ++x) {
            // The fill lies in row 0, so y needs no offset: with cells of 64 it takes columns 192
            // to 255 of rows 0 to 63. The zeros left behind are transparent, so this must run
            // before the frame's texture is made.
            fill.push_back(std::exchange(frame.pixels[y * frame.width + kFill.x * cell.width + x], 0));
        }
    }
    box.centre = GSheet::Make(TextureName("BoxCtr", box),
                              {fill, GFormatIndex::Argb, cell.width, cell.height, kTexNoEffect}, kMatTintedBlended);
}

void AddTile(PanelBox& box, const PffImage& tile) {
    box.tile = GLib::CreateTextureFromMemory(TextureName("BoxTexB", box), tile.pixels, GFormatIndex::Argb, tile.width,
                                             tile.height, kTexOneLevel);
    // Without both textures the frame keeps its plain material, and tile_size stays zero, which
    // Repeated answers with zero coordinates.
    if (!box.tile.Get() || !box.frame.texture.Get()) return;
    box.tile_size = {tile.width, tile.height};
    // The pair takes the place of the material made along with the frame's sheet, so that one is
    // freed first.
    GLib::FreeMaterial(box.frame.material.Get());
    box.frame.material =
        GLib::CreateMaterialPair(box.frame.texture.Get(), box.tile.Get(), kMatTintedBlended, kSecondMultiply);
}

// Texture coordinates that repeat a picture over the screen, a texel to a pixel.
GRectF Repeated(const GRectF& place, GSize size) {
    if (size.width == 0) return {};
    // The half lines texel centres up with pixel centres. A place from 0 to 512 with a picture 128
    // wide gives 0.5 / 128 to 512.5 / 128, which is four repeats.
    return {(place.left + 0.5f) / size.width, (place.top + 0.5f) / size.height, (place.right + 0.5f) / size.width,
            (place.bottom + 0.5f) / size.height};
}

void DrawQuad(const GRectF& place, Argb color, const GRectF& first, const GRectF& second = {}) {
    const auto corner = [&](float GRectF::*x, float GRectF::*y) {
        return GVertex2D{place.*x,       place.*y, kOverlayDepth, 1,         color,
                         kSpecularNoFog, first.*x, first.*y,      second.*x, second.*y};
    };
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip,
                        std::array{corner(&GRectF::left, &GRectF::top), corner(&GRectF::right, &GRectF::top),
                                   corner(&GRectF::left, &GRectF::bottom), corner(&GRectF::right, &GRectF::bottom)});
}

void DrawCell(const PanelBox& box, Cell cell, GRectF place, Argb color) {
    const float width = CellSize(box).width, height = CellSize(box).height;
    GRectF texels = {cell.x * width, cell.y * height, (cell.x + 1) * width, (cell.y + 1) * height};
    if (cell.y == kBottomEdge.y) {
        // Place and texels shrink alike, so the bottom row is cut off rather than squeezed: a cell
        // of 64 texels drawn 100 high shows 57.6 of them in a height of 90.
        for (GRectF* area : {&place, &texels}) area->bottom = area->top + (area->bottom - area->top) * kBottomRowShown;
    }
    // The second set comes from the place on the screen, not from the cell, so the tile runs on
    // without a seam from one cell to the next.
    DrawQuad(place, color, Repeated(texels, box.frame_size), Repeated(place, box.tile_size));
}

GRectF Inset(const gfx::Rect& area, GPointF by) {
    return {area.left + by.x, area.top + by.y, area.right - by.x, area.bottom - by.y};
}

// The largest rectangle of that shape in the middle of the area.
GRectF FitAspect(const GRectF& area, float aspect) {
    const float width = area.right - area.left, height = area.bottom - area.top;
    // At most one of the two is above zero. An area of 400 by 200 with aspect 1 spares 100 on the
    // left and right and nothing above or below, leaving 200 by 200.
    const float spare_x = std::max(width - height * aspect, 0.0f) / 2,
                spare_y = std::max(height - width / aspect, 0.0f) / 2;
    return {area.left + spare_x, area.top + spare_y, area.right - spare_x, area.bottom - spare_y};
}

// `inner` is what the frame's cells leave free of `outer`.
void DrawFrame(const PanelBox& box, const GRectF& outer, const GRectF& inner, int title_width, Argb color) {
    float x = outer.left;
    const auto draw_up_to = [&](float right, Cell cell) {
        DrawCell(box, cell, {std::exchange(x, right), outer.top, right, inner.top}, color);
    };

    draw_up_to(inner.left, title_width != 0 ? kTitleLeft : kTopLeft);
    // A title puts three cells before the top edge. With outer.left 0, inner.left 64 and
    // title_width 100 they end at 64, 164 and 228, and the edge fills the rest up to inner.right.
    // The title's width is taken as it is, not multiplied by the look's scale.
    if (title_width != 0) {
        draw_up_to(x + title_width, kTitle);
        draw_up_to(x + (inner.left - outer.left), kTitleRight);
    }
    draw_up_to(inner.right, kTopEdge);
    draw_up_to(outer.right, kTopRight);

    DrawCell(box, kLeftEdge, {outer.left, inner.top, inner.left, inner.bottom}, color);
    DrawCell(box, kRightEdge, {inner.right, inner.top, outer.right, inner.bottom}, color);

    DrawCell(box, kBottomLeft, {outer.left, inner.bottom, inner.left, outer.bottom}, color);
    DrawCell(box, kBottomEdge, {inner.left, inner.bottom, inner.right, outer.bottom}, color);
    DrawCell(box, kBottomRight, {inner.right, inner.bottom, outer.right, outer.bottom}, color);
}

}  // namespace

PanelBox* box_Add(std::string_view name) {
    // Null when the slots are used up. Names are not checked for duplicates; box_Find returns the
    // one added first.
    if (g_box_count == kMaxPanelBoxes) return nullptr;
    return &(g_boxes[g_box_count++] = {std::string(name)});
}

PanelBox* box_Find(std::string_view name) {
    for (PanelBox& box : std::span(g_boxes).first(g_box_count)) {
        if (str_EqualNoCase(box.name, name)) return &box;
    }
    return nullptr;
}

bool box_Create(PanelBox* box, const BoxPictures& pictures, BoxCentre centre_mode) {
    if (!box) return false;
    // The old textures go before anything is loaded, so a failure leaves the box empty and
    // box_Draw passes over it.
    Release(*box);
    PffImage image;
    // Only the frame is required. A side below four texels would give cells of size zero.
    if (!Import(image, pictures.frame) || image.width < kGridSide || image.height < kGridSide) return false;

    box->centre_mode = centre_mode;
    box->frame_size = {image.width, image.height};
    MoveFillOut(*box, image);
    box->frame =
        GSheet::Make(TextureName("BoxTexA", *box), PixelsOf(image, kTexNoEffect | kTexOneLevel), kMatTintedBlended);

    // The image is reused for the next file, so the frame's texture has to be made by now.
    if (Import(image, pictures.tile)) AddTile(*box, image);
    if (Import(image, pictures.picture)) {
        box->picture = GSheet::Make(TextureName("BoxMG", *box), PixelsOf(image, kTexOneLevel), kPictureMaterial);
        box->picture_aspect = static_cast<float>(image.width) / image.height;
    }
    return true;
}

void box_Draw(const PanelBox* box, const gfx::Rect& area, const BoxLook& look) {
    if (!box || !box->frame.material.Get()) return;
    const Argb alpha = Argb{look.alpha} << 24;
    const GSize cell = CellSize(*box);
    const GRectF within_frame = Inset(area, {cell.width * look.scale, cell.height * look.scale});

    GRectF centre = within_frame;
    if (box->centre_mode == BoxCentre::kTiled) {
        // This inset does not depend on the cell size. With cells of 64 at scale 1 the fill
        // reaches 48 under the left column, and the frame drawn later lies over it.
        centre = Inset(area, {kTiledCentreInset.x * look.scale, kTiledCentreInset.y * look.scale});
        if (box->centre.Select(kMatNoDepth)) DrawQuad(centre, alpha | kFrameTint, Repeated(centre, cell));
    } else {
        box->frame.Select(kMatNoDepth);
        DrawCell(*box, kCentre, centre, alpha | kFrameTint);
    }

    if (box->picture.Select(kMatNoDepth))
        DrawQuad(FitAspect(centre, box->picture_aspect), alpha | kPictureTint, kWholeTexture);

    // Selected again, because the centre or the picture may have chosen another material since.
    // The frame comes last so that its border lies on top.
    box->frame.Select(kMatNoDepth);
    DrawFrame(*box, Inset(area, {0, 0}), within_frame, look.title_width, alpha | kFrameTint);
}

void box_FreeAll() {
    for (PanelBox& box : std::span(g_boxes).first(g_box_count)) Release(box);
    // The slots are handed out again from the first, so pointers from earlier box_Add calls must
    // not be kept.
    g_box_count = 0;
}

// tests/glib/images/image_test.cpp
#include "glib/images/image.h"

#include <gtest/gtest.h>

#include <cfloat>

#include "glib/materials/material_flags.h"
#include "glib/shapes/polygon_clip.h"
#include "glib/textures/texture.h"
#include "platform/gfx/adapters.h"
#include "tests/support/glib_session.h"

namespace {

using namespace test;

// Takes the texture's colours as they are.
constexpr GImageFlags kUntinted = {kMatColorTexture | kMatNoDepth, kTexOneLevel};
// The ground has no alpha, since it is compared with pixels read from the screen, which come
// without it.
constexpr Argb kGround = 0x123456;

// Neighbours differ widely, so the least blur shows.
Argb Texel(int x, int y) {
    // Green switches between 0 and 255 like a chessboard, red depends on both coordinates and blue
    // on the row. Texel(1, 0) is 0xFF6CFF00, with a red of 97 + 11 = 108.
    return 0xFF000000 | (x * 97 + y * 57 + 11) % 256 << 16 | (x + y) % 2 * 255 << 8 | y * 83 % 256;
}

std::vector<Argb> Pattern(GSize size) {
    std::vector<Argb> pixels;
    for (int i = 0; i < size.width * size.height; ++i) pixels.push_back(Texel(i % size.width, i / size.width));
    return pixels;
}

GImage* MakeImage(GSize size, int frame_height = 0, GImageFlags flags = kUntinted) {
    GImage* image = GImage::Create();
    EXPECT_EQ(image->UploadAnimated(Pattern(size), size, frame_height, flags), GERR_OK);
    return image;
}

// The 32 x 32 screen shows the pattern from `first_row` on in the area, and the ground everywhere else.
void ExpectPattern(const GLibSession& glib, const gfx::Rect& area, int first_row = 0) {
    const std::vector<uint32_t> pixels = glib.Pixels();
    for (int i = 0; i < std::ssize(pixels); ++i) {
        const int x = i % 32, y = i / 32;
        const bool inside = x >= area.left && x < area.right && y >= area.top && y < area.bottom;
        const Argb expected = inside ? Texel(x - area.left, y - area.top + first_row) & 0xFFFFFF : kGround;
        ASSERT_EQ(pixels[i], expected) << "at " << x << ", " << y;
    }
}

TEST(Image, DrawnAtItsOwnSizeComesBackTexelForTexel) {
    GLibSession glib(Drawing::OpenGL, {32, 32});
    for (const GSize size : {GSize{4, 4}, GSize{13, 7}}) {
        const gfx::Rect area = {10, 20, 10 + size.width, 20 + size.height};
        glib.BeginFrame(kGround);
        MakeImage(size)->Draw(area, kNeutralTint);
        ExpectPattern(glib, area);
        GLib::EndScene();
    }
}

TEST(Image, AFrameIsDrawnStraightOrTurnedAndClipped) {
    GLibSession glib(Drawing::OpenGL, {32, 32});
    const GImage* image = MakeImage({8, 24}, 8);
    glib.BeginFrame(kGround);
    image->DrawStretched({3, 4, 11, 12}, kNeutralTint, 2);
    ExpectPattern(glib, {3, 4, 11, 12}, 16);
    GLib::EndScene();

    glib.BeginFrame(kGround);
    // The clip leaves 4 x 4 of the 8 x 8 pixels, and those must show the same texels as without
    // it: clipping cuts the frame and does not shrink it.
    GLib::SetClipRect({0, 0, 7, 8});
    image->DrawTransformed({{{3, 4}, {11, 4}, {11, 12}, {3, 12}}}, kNeutralTint, 1);
    ExpectPattern(glib, {3, 4, 7, 8}, 8);

    GLib::SetClipRect({0, 0, 32, 32});
    image->DrawTransformed({{{24, 16}, {24, 24}, {16, 24}, {16, 16}}}, kNeutralTint, 0);  // a quarter turn to the right
    // The picture's top left corner lies at (24, 16), its top edge runs down the screen and its
    // rows follow to the left. Pixel (22, 21) is 5 down and 2 left of that corner and so shows
    // column 5 of row 2.
    EXPECT_EQ(glib.Pixel(22, 21), Texel(5, 2) & 0xFFFFFF);
}

// With several samples to a pixel, no edge may be half lit.
TEST(Image, CoversItsAreaAndNoMoreWithAntialiasing) {
    GLibSession glib(Drawing::OpenGL, {32, 32});
    ASSERT_EQ(GLib::ChangeMode({.width = 32, .height = 32, .antialias = 1}), GERR_OK);
    // Without this the test could pass on a screen where nothing is multisampled.
    ASSERT_TRUE(Ghw::IsMultisampled());
    glib.BeginFrame(kGround);
    MakeImage({4, 4})->Draw({10, 20, 14, 24}, kNeutralTint);
    ExpectPattern(glib, {10, 20, 14, 24});
}

// Or a button would have a line of its pressed look along its edge.
TEST(Image, AnEnlargedFrameShowsNothingOfItsNeighbours) {
    GLibSession glib(Drawing::OpenGL, {32, 32});
    // Three frames of 4 x 4, the middle one green between two red ones. When it is enlarged from 4
    // to 10 pixels, a filter that reached over its border would mix in red.
    std::vector<Argb> pixels(4 * 12, 0xFFFF0000);
    std::fill_n(&pixels[4 * 4], 4 * 4, 0xFF00FF00);
    for (const int antialias : {0, 1}) {
        ASSERT_EQ(GLib::ChangeMode({.width = 32, .height = 32, .antialias = antialias}), GERR_OK);
        GImage* image = GImage::Create();
        image->UploadAnimated(pixels, {4, 12}, 4, kUntinted);
        for (const bool turned : {false, true}) {
            glib.BeginFrame(kGround);
            if (turned) {
                image->DrawTransformed({{{10, 10}, {20, 10}, {20, 20}, {10, 20}}}, kNeutralTint, 1);
            } else {
                image->DrawStretched({10, 10, 20, 20}, kNeutralTint, 1);
            }
            for (int y = 9; y < 21; ++y) {
                if (turned && antialias && (y == 10 || y == 20)) continue;  // its edges are meant to be soft
                EXPECT_EQ(glib.Pixel(15, y), y >= 10 && y < 20 ? 0x00FF00 : kGround) << y << antialias << turned;
            }
            GLib::EndScene();
        }
    }
}

TEST(Image, TintsCountDouble) {
    GLibSession glib(Drawing::OpenGL, {32, 32});
    GImage* image = GImage::Create();
    image->UploadPixels(std::array{0xFF6464C8u}, {1, 1}, {kMatTinted | kMatNoDepth});
    glib.BeginFrame();
    // The product of colour and tint is doubled and then capped. With 0x40 the blue of 200 becomes
    // 200 * 64 * 2 / 255 = 100; with 0xFF it would be 400 and stops at 255. The neutral tint may
    // cost one step: 0xC8 comes back as 0xC7.
    for (const auto& [tint, expected] :
         {std::pair{kNeutralTint, 0x6464C7u}, {0xFF404040, 0x323264}, {0xFFFFFFFF, 0xC8C8FF}}) {
        image->Draw({0, 0, 1, 1}, tint);
        EXPECT_EQ(glib.Pixel(0, 0), expected);
    }
}

TEST(Image, ALargePictureIsCutIntoTilesThatTheAdapterHolds) {
    gfx::SetNullAdapterProfile({.caps = {.max_texture_width = 64, .max_texture_height = 64}});
    GLibSession glib;
    gfx::SetNullAdapterProfile({});
    // 80 columns make a tile of 64 and one of 16, and 60 rows fit in one. Drawn at half size, the
    // second tile covers 32 to 40.
    GImage* image = MakeImage({80, 60});
    image->Draw({0, 0, 40, 30}, kNeutralTint);

    ASSERT_EQ(glib.calls.draws.size(), 2u);
    const std::vector<GVertex2D> second = glib.calls.draws[1].Vertices<GVertex2D>();
    EXPECT_EQ((GRectF{second[0].x, second[0].y, second[3].x, second[3].y}), (GRectF{32, 0, 40, 30}));
    // Both ends are moved by half a texel: the 16 columns run from 0.5 to 16.5 and the 60 rows
    // from 0.5 to 60.5, in a texture of 64 x 64.
    EXPECT_EQ((GRectF{second[0].u0, second[0].v0, second[3].u0, second[3].v0}),
              (GRectF{0.5f / 64, 0.5f / 64, 16.5f / 64, 60.5f / 64}));

    char name[48];
    // The tile's texture is found by its name, made of the image's address and the tile's number,
    // counted from 0.
    std::snprintf(name, sizeof name, "GIMG:%p:1", static_cast<void*>(image));
    std::vector<Argb> texels(64 * 64);
    ASSERT_EQ(GLib::ReadTexturePixels(GLib::FindTexture(name), texels), GERR_OK);
    // Column 15 of the second tile is column 64 + 15 = 79 of the picture. Just beyond the edge the
    // last texel is repeated, and after that the texture stays 0.
    EXPECT_EQ(texels[59 * 64 + 15], Texel(79, 59));
    EXPECT_EQ(texels[60 * 64 + 16], Texel(79, 59)) << "a dark rim when it is drawn larger";
    EXPECT_EQ(texels[59 * 64 + 17], 0u);

    EXPECT_EQ(image->UploadPixels(Pattern({64 * 33, 1}), {64 * 33, 1}, kUntinted), GERR_FAIL);
    EXPECT_EQ(image->Size(), (GSize{80, 60}));
}

TEST(Image, RefusesWhatItCannotDrawAndLeavesNothingBehind) {
    GLibSession glib;
    const int objects = GObject::LiveCount();
    GImage* image = GImage::Create();
    EXPECT_EQ(image->Draw({0, 0, 4, 4}, 0), GERR_FAIL);
    EXPECT_EQ(image->UploadPixels({}, {0, 4}, kUntinted), GERR_FAIL);
    EXPECT_EQ(image->UploadPixels(Pattern({4, 3}), {4, 4}, kUntinted), GERR_FAIL);

    for (int upload = 0; upload < 2; ++upload) image->UploadAnimated(Pattern({4, 10}), {4, 10}, 4, kUntinted);
    // After two uploads the image accounts for three objects, itself included. If the first
    // upload's were left behind, the count would be higher.
    EXPECT_EQ(GObject::LiveCount(), objects + 3);
    // Ten rows hold two whole frames of 4, numbered 0 and 1; the two rows left over make no frame.
    // INT32_MAX times the frame's height would overflow an int.
    for (const int frame : {-1, 2, INT32_MAX}) EXPECT_EQ(image->DrawStretched({0, 0, 4, 4}, 0, frame), GERR_BAD_ARG);

    image->SetLabel("a label that is too long");
    GLib::DumpImages();
    EXPECT_TRUE(glib.Logged("   4x10  4  a label that is\n"));
    EXPECT_EQ(GImage::Destroy(image), GERR_OK);
    EXPECT_EQ(GImage::Destroy(nullptr), GERR_FAIL);
    EXPECT_EQ(GObject::LiveCount(), objects);
}

class PolygonClip : public testing::Test {
protected:
    PolygonClip() { GLib::SetClipRect({0, 0, 10, 10}); }
    // The clip rectangle belongs to GLib and outlives the fixture, so it is opened wide again for
    // whoever draws next.
    ~PolygonClip() override { GLib::SetClipRect({-FLT_MAX, -FLT_MAX, FLT_MAX, FLT_MAX}); }

    void Put(std::initializer_list<GPointF> corners) {
        count = 0;
        for (const GPointF at : corners) {
            // The colour is the corner's number, which tells from which corner a new one took its
            // colour.
            vertices[count] = {.x = at.x, .y = at.y, .diffuse = Argb(count)};
            ++count;
        }
    }

    std::array<GVertex2D, 16> vertices;
    int count = 0;
};

TEST_F(PolygonClip, KeepsWhatIsInside) {
    const struct {
        GPointF a, b, c;
        // Corners of the result, and vertices appended for it. For (2, 2), (14, 5), (2, 8) the
        // right tip is cut off: (10, 4) and (10, 6) are added, and with the two corners that stay
        // the polygon has 4.
        int corners, added;
    } cases[] = {
        {{1, 1}, {10, 5}, {1, 9}, 3, 0},                                         // the border is inside
        {{-5, 1}, {-1, 5}, {-3, 9}, 0, 0},  {{-4, 3}, {3, -4}, {-4, -4}, 0, 0},  // passes the corner by
        {{2, 2}, {14, 5}, {2, 8}, 4, 2},    {{-50, -50}, {100, -40}, {5, 90}, 4, 4},
        {{-2, 5}, {5, -2}, {30, 30}, 7, 7}, {{9, 9}, {-4, 6}, {6, -4}, 5, 4},
    };
    for (const auto& c : cases) {
        Put({c.a, c.b, c.c});
        const GClippedPolygon polygon = GLib::ClipPolygon2D(vertices, count, {0, 1, 2}, 3);
        EXPECT_EQ(polygon.count, c.corners) << c.a.x << ", " << c.a.y;
        EXPECT_EQ(count, 3 + c.added) << c.a.x << ", " << c.a.y;
        for (const int index : polygon.Fan()) {
            EXPECT_TRUE(vertices[index].x >= 0 && vertices[index].x <= 10 && vertices[index].y >= 0 &&
                        vertices[index].y <= 10);
        }
    }
}

TEST_F(PolygonClip, NewCornersFollowPerspectiveAndTakeThePreviousCornersColour) {
    Put({{5, 2}, {15, 2}, {5, 8}});
    vertices[1].rhw = 3;
    vertices[1].u0 = vertices[1].z = 1;
    const GClippedPolygon polygon = GLib::ClipPolygon2D(vertices, count, {0, 1, 2}, 3);
    ASSERT_EQ(polygon.count, 4);
    // The edge from (5, 2) to (15, 2) meets x = 10 halfway, so z is 0.5 and rhw is 2, the mean of
    // 1 and 3. The texture coordinate is weighted by rhw: (0 * 1 + 1 * 3) / 2 / 2 = 0.75, where a
    // plain mean would give 0.5.
    EXPECT_EQ(vertices[polygon.indices[1]],
              (GVertex2D{.x = 10, .y = 2, .z = 0.5f, .rhw = 2, .diffuse = 0, .u0 = 0.75f}));
    EXPECT_EQ(vertices[polygon.indices[2]].diffuse, 1u);
}

// Else the map's grid would show cracks along its window's edge.
TEST_F(PolygonClip, NeighboursShareTheirCornerOnTheBorder) {
    Put({{3.3f, 1.7f}, {13.9f, 1.1f}, {14.7f, 8.3f}, {2.1f, 9.1f}});
    GLib::ClipPolygon2D(vertices, count, {0, 1, 2}, 4);
    // Both triangles cut the diagonal between corners 0 and 2, from opposite ends. Each needs two
    // new corners, yet three must do: the second has to find the one that the first made.
    GLib::ClipPolygon2D(vertices, count, {0, 2, 3}, 4);
    EXPECT_EQ(count, 4 + 3);

    count = 4;
    // Two new corners are needed and one place is free. The result is an empty polygon, not a
    // write past the span.
    EXPECT_EQ(GLib::ClipPolygon2D(std::span(vertices).first(5), count, {0, 1, 2}, 4).count, 0);  // no room
}

}  // namespace

// Render targets, copies, and the way into the window. When these fail, reflections stand on their heads, the frame
// effects show nothing, or the picture is stretched.
#include <SDL.h>
#include <epoxy/gl.h>

#include "tests/platform/gfx/opengl/gl_fixture.h"

namespace {

using namespace gfx;
using namespace test;

// Draws into textures and the back buffer, copies between them, presents to the window, and checks
// pixels at places where a flip, a shift or a lost setting would show. The red-above-green picture
// tells upright from upside down. Back buffer pixels are read through the fixture, window pixels
// straight from OpenGL after a present. One check of the window serves two tests, with and without
// samples.
class GlTargets : public GlTest {
protected:
    Ref<Texture> MakeTarget(int side, Format format = Format::A8R8G8B8) {
        return device->CreateTexture(side, side, 1, kUsageRenderTarget, format, Pool::Default);
    }

    // Red above green, in the current target.
    void DrawHalves(int side) {
        Fill({0, 0, side, side / 2}, kRed);
        Fill({0, side / 2, side, side}, kGreen);
    }

    // Of the hidden window, which is 640 x 480 and has a single buffer; from the top left.
    static Argb WindowPixel(int x, int y) {
        Argb color = 0;
        glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
        // OpenGL counts rows from the bottom, so y = 0 reads row 479.
        glReadPixels(x, 479 - y, 1, 1, GL_BGRA, GL_UNSIGNED_BYTE, &color);
        return color | kBlack;
    }

    void ExpectPictureInWindow();
};

TEST_F(GlTargets, TargetHasItsTopRowAtVZeroAndKeepsItsPixels) {
    const auto target = MakeTarget(8, Format::X8R8G8B8);
    device->SetTarget(target->Level(0));  // with the larger main depth surface
    Wipe();
    DrawHalves(8);
    Fill({0, 0, 1, 1}, 0x000000FF, 0.2f);
    // Behind the blue at 0.2, so the depth test must drop it; a white pixel below means that the
    // target was drawn without depth.
    Fill({0, 0, 1, 1}, kWhite, 0.3f);
    EXPECT_EQ(PictureOf(*target->Level(0)).At(0, 0), kBlue);

    // The target is let go before it is sampled: reading a texture while drawing into it is
    // undefined in OpenGL.
    device->SetTarget(device->BackBuffer());
    device->SetTexture(0, target.get());
    Wipe();
    Fill(kWhole);
    EXPECT_EQ((std::array{Pixel(0, 0), Pixel(16, 0), Pixel(16, 31)}), (std::array{kBlue, kRed, kGreen}));
}

TEST_F(GlTargets, TargetWithoutAFittingDepthSurfaceIsStillClearedAndDrawn) {
    const auto target = MakeTarget(2 * kSide);
    // The main depth surface is too small for this target, and the second pass has none. The
    // pixels checked lie outside the main surface's size, where a clear or a drawing cut down to
    // it would not reach.
    for (Surface* depth : {device->MainDepth(), static_cast<Surface*>(nullptr)}) {
        device->SetTarget(target->Level(0));
        device->SetDepth(depth);
        Wipe(kBlue);
        Fill({kSide, kSide, 2 * kSide, 2 * kSide}, kRed);
        const Picture picture = PictureOf(*target->Level(0));
        EXPECT_EQ(picture.At(2 * kSide - 1, 0), kBlue);
        EXPECT_EQ(picture.At(2 * kSide - 1, 2 * kSide - 1), kRed);
    }
}

TEST_F(GlTargets, StretchScalesWhateverTheViewportAndDrawingGoesOnUndisturbed) {
    const auto target = MakeTarget(4);
    DrawHalves(kSide);
    device->SetViewport({0, 0, 2, 2});
    Fill(kWhole, kRed);
    EXPECT_TRUE(device->Stretch(device->BackBuffer(), target->Level(0), Filter::Linear));
    Fill(kWhole, kBlue);
    // Behind the blue, so it shows if the copy left the depth test off. Pixel (2, 2) stays red
    // only if the 2 x 2 viewport is still in force as well.
    Fill(kWhole, kWhite, 0.9f);

    const Picture copy = PictureOf(*target->Level(0));
    EXPECT_EQ((std::array{copy.At(0, 0), copy.At(3, 1), copy.At(3, 2)}), (std::array{kRed, kRed, kGreen}));
    EXPECT_EQ((std::array{Pixel(1, 1), Pixel(2, 2)}), (std::array{kBlue, kRed}));
}

TEST_F(GlTargets, MultisampledBackBufferIsResolvedForReadingAndStretching) {
    ASSERT_TRUE(device->Reset({kSide, kSide, Format::X8R8G8B8, Format::D24S8, 4}));
    Wipe(0);
    DrawStrip({{{-1, -1}, {8, -1}, {-1, 40}, {8, 40}}});  // its edge runs through the middle of column 8
    EXPECT_TRUE(IsNear(Pixel(8, 5), 0xFF808080, 2));

    const auto target = MakeTarget(kSide / 2);
    EXPECT_TRUE(device->Stretch(device->BackBuffer(), target->Level(0), Filter::Linear));
    const Picture copy = PictureOf(*target->Level(0));
    EXPECT_EQ(copy.At(3, 5), kWhite);
    // Column 4 of the half-size copy averages columns 8 and 9, which are 80 and 0, hence 40.
    EXPECT_TRUE(IsNear(copy.At(4, 5), 0xFF404040, 2));
    EXPECT_EQ(copy.At(5, 5), kBlack) << "a picture without alpha is opaque";
    EXPECT_FALSE(device->Stretch(target->Level(0), device->BackBuffer(), Filter::Point));
}

void GlTargets::ExpectPictureInWindow() {
    DrawHalves(kSide);
    Fill({0, 0, 4, 4}, 0xFF204080);
    const auto expect_window = [&](Argb corner, Argb top, Argb bottom) {
        EXPECT_TRUE(device->Present());
        // The square picture is 480 pixels wide in the window and starts at (640 - 480) / 2 = 80,
        // so 79 and 560 are the first columns of the black bars.
        EXPECT_EQ((std::array{WindowPixel(79, 0), WindowPixel(80, 0), WindowPixel(559, 0), WindowPixel(559, 479),
                              WindowPixel(560, 479)}),
                  (std::array{kBlack, corner, top, bottom, kBlack}));
    };
    expect_window(0xFF204080, kRed, kGreen);

    std::array<uint16_t, 256> inverse;
    // 257 spreads a byte over 16 bits: level 0 gives 255 * 257 = 65535, level 255 gives 0. The
    // corner's 20 thus becomes DF. The bars stay black, so the ramp must not reach them.
    for (int level = 0; level < 256; ++level) inverse[level] = (255 - level) * 257;
    device->SetGammaRamp(inverse);
    expect_window(0xFFDFBF7F, 0xFF00FFFF, 0xFFFF00FF);

    Fill(kWhole, kBlue);
    EXPECT_EQ(Pixel(), kBlue) << "the ramp acts on the window only";
    EXPECT_EQ(glGetError(), GL_NO_ERROR);
}

TEST_F(GlTargets, PresentFitsThePictureUprightIntoTheWindowThroughTheGammaRamp) { ExpectPictureInWindow(); }

// Drivers can be told to smooth the edges of all programs. Without this the game then stays black.
TEST_F(GlTargets, PresentReachesAWindowWithSamples) {
    device = TestDevice(BackendChoice::Null);
    // SDL reads these attributes when it makes a window, so they come before the new device, and
    // are reset after it to spare later windows.
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLEBUFFERS, 1);
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLESAMPLES, 4);
    device = TestDevice(BackendChoice::OpenGL, kParams);
    SDL_GL_ResetAttributes();
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    ASSERT_EQ(samples, 4);
    Wipe();
    ExpectPictureInWindow();
}

TEST_F(GlTargets, PresentedPictureGoesPastTheBackBuffer) {
    Wipe(kBlue);
    std::vector<Argb> pixels(12, kGreen);
    pixels[0] = kRed;
    // Sixteen pixels are asked for and twelve given, which must be refused.
    EXPECT_FALSE(device->PresentPicture(pixels, 4, 4));
    EXPECT_TRUE(device->PresentPicture(pixels, 4, 3));
    EXPECT_EQ((std::array{WindowPixel(0, 0), WindowPixel(639, 479), Pixel()}), (std::array{kRed, kGreen, kBlue}));
    EXPECT_EQ(device->LiveObjectCount(), 0);
}

TEST_F(GlTargets, QueryIsDoneOnceTheCardHasDrawn) {
    const auto query = device->CreateEventQuery();
    Fill(kWhole);
    query->Issue();
    // Returns once the card has finished all earlier commands, so the query needs no waiting loop.
    glFinish();
    EXPECT_TRUE(query->IsDone());
}

}  // namespace

// tests/platform/gfx/opengl/gl_fixture.h
//
// A small back buffer with alpha on real OpenGL, and rectangles to draw into it.
#pragma once

#include <gtest/gtest.h>

#include "tests/support/test_device.h"

namespace test {

struct ScreenVertex {
    static constexpr uint32_t kFormat =
        gfx::kVertexXyzRhw | gfx::kVertexDiffuse | gfx::kVertexSpecular | gfx::VertexSets(1);

    float x, y, z = 0.5f, rhw = 1;
    Argb diffuse = 0xFFFFFFFF, specular = 0xFF000000;
    float u = 0, v = 0;
};

inline constexpr Argb kBlack = 0xFF000000, kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF,
                      kWhite = 0xFFFFFFFF;

// A strip that runs clockwise and covers exactly the rectangle's pixels, with the whole texture.
inline std::array<ScreenVertex, 4> QuadOver(const gfx::Rect& rect, Argb diffuse, float z = 0.5f,
                                            Argb specular = kBlack) {
    const float left = rect.left - 0.5f, top = rect.top - 0.5f, right = rect.right - 0.5f, bottom = rect.bottom - 0.5f;
    return {{{left, top, z, 1, diffuse, specular, 0, 0},
             {right, top, z, 1, diffuse, specular, 1, 0},
             {left, bottom, z, 1, diffuse, specular, 0, 1},
             {right, bottom, z, 1, diffuse, specular, 1, 1}}};
}

inline testing::AssertionResult IsNear(Argb seen, Argb expected, int tolerance = 1) {
    if (ColorDistance(seen, expected) <= tolerance) return testing::AssertionSuccess();
    char text[64];
    std::snprintf(text, sizeof text, "seen %08X, expected %08X", seen, expected);
    return testing::AssertionFailure() << text;
}

class GlTest : public testing::Test {
protected:
    static constexpr int kSide = 32;
    static constexpr gfx::Rect kWhole = {0, 0, kSide, kSide};
    static constexpr gfx::PresentParams kParams = {kSide, kSide, gfx::Format::A8R8G8B8};

    GlTest() { Wipe(); }

    void Wipe(Argb color = kBlack) { device->Clear(gfx::kClearTarget | gfx::kClearDepth | gfx::kClearStencil, color); }

    void DrawStrip(const std::array<ScreenVertex, 4>& strip) {
        device->SetVertexFormat(ScreenVertex::kFormat);
        EXPECT_TRUE(device->DrawUp(gfx::Prim::TriangleStrip, 2, strip.data(), sizeof(ScreenVertex)));
    }
    void Fill(const gfx::Rect& rect, Argb diffuse = kWhite, float z = 0.5f, Argb specular = kBlack) {
        DrawStrip(QuadOver(rect, diffuse, z, specular));
    }

    gfx::Ref<gfx::Texture> MakeTexture(int width, int height, const std::vector<Argb>& pixels,
                                       gfx::Format format = gfx::Format::A8R8G8B8) {
        gfx::Ref<gfx::Texture> texture = device->CreateTexture(width, height, 1, 0, format, gfx::Pool::Managed);
        EXPECT_TRUE(texture->Level(0)->WriteArgb(pixels));
        return texture;
    }

    // Stage 0 hands on one argument, colour and alpha.
    void Show(uint32_t argument) {
        for (const gfx::TS op : {gfx::TS::ColorOp, gfx::TS::AlphaOp}) device->SetStage(0, op, gfx::TexOp::SelectArg1);
        for (const gfx::TS arg : {gfx::TS::ColorArg1, gfx::TS::AlphaArg1}) device->SetStage(0, arg, argument);
    }

    Argb Pixel(int x = kSide / 2, int y = kSide / 2) { return Screenshot(*device).At(x, y); }

    TestDevice device{gfx::BackendChoice::OpenGL, kParams};
};

}  // namespace test

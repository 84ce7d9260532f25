// tools/hud/stencil.cpp
#include "tools/hud/stencil.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

float Alpha(Argb color) { return static_cast<float>(color >> 24) / 255; }

}  // namespace

Stencil::Stencil(int width, int height, float scale) : cover_(width, height), scale_(scale) {}

Brush Stencil::Pen() {
    return Brush(cover_, Vec3{255, 255, 255} * ink_, {cover_.width / 2.0f, cover_.height / 2.0f}, scale_);
}

Stencil& Stencil::Polygon(std::initializer_list<Spot> corners) {
    Pen().Polygon(corners);
    return *this;
}

Stencil& Stencil::Box(float left, float top, float right, float bottom) {
    return Polygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
}

Stencil& Stencil::Stroke(const std::vector<Spot>& points, float width) {
    for (size_t i = 0; i < points.size(); ++i) {
        Disc(points[i], width / 2);
        if (i > 0) Pen().Line(points[i - 1], points[i], width);
    }
    return *this;
}

Stencil& Stencil::Ring(Spot centre, float inner_radius, float outer_radius) {
    Pen().Ring(centre, inner_radius, outer_radius);
    return *this;
}

Stencil& Stencil::Ink(float share) {
    ink_ = share;
    return *this;
}

Picture Stencil::Finish(float brightness, float rim, int rim_texels) const {
    const auto cover = [this](int x, int y) {
        return x >= 0 && x < cover_.width && y >= 0 && y < cover_.height ? ToRgb(cover_.At(x, y)).x / 255 : 0;
    };
    return Picture(cover_.width, cover_.height).Paint([&](int x, int y) {
        float shade = 0;
        for (int dy = -rim_texels; dy <= rim_texels && rim > 0; ++dy) {
            for (int dx = -rim_texels; dx <= rim_texels; ++dx) {
                const float reach = std::clamp(rim_texels + 1 - std::hypotf(dx, dy), 0.0f, 1.0f);
                shade = std::max(shade, cover(x + dx, y + dy) * reach * rim);
            }
        }
        const float shape = cover(x, y), alpha = shape + shade * (1 - shape);
        const float grey = rim == 0 ? brightness : alpha > 0 ? brightness * shape / alpha : 0;
        return ToArgb({grey, grey, grey}, alpha * 255);
    });
}

Spot Polar(float degrees, float radius) {
    const float angle = degrees * std::numbers::pi_v<float> / 180;
    return {radius * std::sin(angle), -radius * std::cos(angle)};
}

Picture Strip(const std::vector<Picture>& frames) {
    const int height = frames[0].height;
    return Picture(frames[0].width, height * static_cast<int>(frames.size())).Paint([&](int x, int y) {
        return frames[y / height].At(x, y % height);
    });
}

Picture Over(const Picture& top, const Picture& below) {
    return Picture(top.width, top.height).Paint([&](int x, int y) {
        const float own = Alpha(top.At(x, y)), alpha = own + Alpha(below.At(x, y)) * (1 - own);
        return ToArgb(Mix(ToRgb(below.At(x, y)), ToRgb(top.At(x, y)), alpha > 0 ? own / alpha : 0), alpha * 255);
    });
}

Picture Tinted(Picture picture, Vec3 color) {
    for (Argb& texel : picture.cells) texel = ToArgb(color * (ToRgb(texel).x / 255), Alpha(texel) * 255);
    return picture;
}

// tools/screens/brush.cpp
#include "tools/screens/brush.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int kSamples = 4;  // along each side of a pixel

}  // namespace

void Brush::Dab(int x, int y, float coverage) {
    if (coverage == 0 || x < 0 || x >= picture_.width || y < 0 || y >= picture_.height) return;
    picture_.At(x, y) = ToArgb(Mix(ToRgb(picture_.At(x, y)), color_, coverage * opacity));
}

template <class Inside>
void Brush::Fill(Spot least, Spot most, Inside inside) {
    const auto pixel = [this](float place, float origin) {
        return static_cast<int>(std::floor(origin + place * scale_));
    };
    const auto sample = [this](int at, int i, float origin) { return (at + (i + 0.5f) / kSamples - origin) / scale_; };
    for (int y = pixel(least.y, origin_.y); y <= pixel(most.y, origin_.y); ++y) {
        for (int x = pixel(least.x, origin_.x); x <= pixel(most.x, origin_.x); ++x) {
            float hits = 0;
            for (int i = 0; i < kSamples * kSamples; ++i) {
                hits += inside(Spot{sample(x, i % kSamples, origin_.x), sample(y, i / kSamples, origin_.y)});
            }
            Dab(x, y, hits / (kSamples * kSamples));
        }
    }
}

void Brush::Polygon(std::initializer_list<Spot> corners) {
    const auto [left, right] = std::ranges::minmax(corners, {}, &Spot::x);
    const auto [top, bottom] = std::ranges::minmax(corners, {}, &Spot::y);
    Fill({left.x, top.y}, {right.x, bottom.y}, [&](Spot at) {
        bool inside = false;
        Spot from = *std::rbegin(corners);
        for (const Spot to : corners) {
            const bool spans = (from.y > at.y) != (to.y > at.y);
            if (spans && at.x < Mix(from.x, to.x, (at.y - from.y) / (to.y - from.y))) inside = !inside;
            from = to;
        }
        return inside;
    });
}

void Brush::Line(Spot from, Spot to, float width) {
    const float reach = width / 2 / std::hypot(to.x - from.x, to.y - from.y);
    const float dx = (to.y - from.y) * reach, dy = (from.x - to.x) * reach;
    Polygon({{from.x + dx, from.y + dy}, {to.x + dx, to.y + dy}, {to.x - dx, to.y - dy}, {from.x - dx, from.y - dy}});
}

void Brush::Ring(Spot centre, float inner_radius, float outer_radius) {
    const Spot least = {centre.x - outer_radius, centre.y - outer_radius};
    Fill(least, {centre.x + outer_radius, centre.y + outer_radius}, [&](Spot at) {
        const float distance = std::hypot(at.x - centre.x, at.y - centre.y);
        return distance >= inner_radius && distance <= outer_radius;
    });
}

void Brush::Text(PlTypeface& typeface, std::string_view text, int tracking) {
    std::vector<PlGlyph> glyphs;
    int width = -tracking;
    for (const char character : text) width += glyphs.emplace_back(typeface.Render(character)).advance + tracking;

    int pen = static_cast<int>(origin_.x) - width / 2;
    for (const PlGlyph& glyph : glyphs) {
        for (int i = 0; i < std::ssize(glyph.coverage); ++i) {
            Dab(pen + glyph.left + i % glyph.width, static_cast<int>(origin_.y) + glyph.top + i / glyph.width,
                glyph.coverage[i] / 255.0f);
        }
        pen += glyph.advance + tracking;
    }
}

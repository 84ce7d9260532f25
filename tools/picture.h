// tools/picture.h
//
// Pictures that the builder paints, and the files it keeps them in. Row 0 is the top row.
#pragma once

#include <array>

#include "core/types.h"
#include "tools/byte_writer.h"

template <class Cell>
struct Grid {
    Grid(int columns, int rows, Cell fill = {}) : width(columns), height(rows), cells(columns * rows, fill) {}

    Cell& At(int x, int y) { return cells[y * width + x]; }
    const Cell& At(int x, int y) const { return cells[y * width + x]; }

    // Sets every cell to paint(x, y).
    template <class Painter>
    Grid& Paint(Painter paint) {
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) At(x, y) = paint(x, y);
        }
        return *this;
    }

    int width, height;
    std::vector<Cell> cells;
};

using Picture = Grid<Argb>;
using IndexedPicture = Grid<uint8_t>;
using Palette = std::array<Argb, 256>;

// Colours are mixed as vectors of red, green and blue from 0 to 255. ToArgb rounds, and holds each within that range.
Argb ToArgb(Vec3 rgb, float alpha = 255);
constexpr Vec3 ToRgb(Argb color) { return {float(color >> 16 & 255), float(color >> 8 & 255), float(color & 255)}; }

template <class T>
constexpr T Mix(T a, T b, float share_of_b) {
    return a + (b - a) * share_of_b;
}

// 0 at `from`, 1 at `to`, and a smooth way between them.
float SmoothStep(float from, float to, float value);

Palette GreyPalette();

Bytes EncodeTga(const Picture& picture);                                 // 32 bits
Bytes EncodePng(const Picture& picture);                                 // the same
Bytes EncodePcx(const Picture& picture);                                 // 24 bits
Bytes EncodePcx(const IndexedPicture& picture, const Palette& palette);  // 8 bits

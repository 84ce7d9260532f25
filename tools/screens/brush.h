// tools/screens/brush.h
//
// Shapes and lettering with smooth edges, laid over an opaque picture.
#pragma once

#include <string_view>

#include "platform/typeface.h"
#include "tools/picture.h"

struct Spot {
    float x, y;
};

class Brush {
public:
    // Shapes are given around `origin`, in units of `scale` pixels.
    Brush(Picture& picture, Vec3 color, Spot origin = {0, 0}, float scale = 1)
        : picture_(picture), color_(color), origin_(origin), scale_(scale) {}

    float opacity = 1;

    void Polygon(std::initializer_list<Spot> corners);
    void Line(Spot from, Spot to, float width);
    void Ring(Spot centre, float inner_radius, float outer_radius);

    // Centred on the origin, which is the top of the line. `tracking` pixels are added between letters.
    void Text(PlTypeface& typeface, std::string_view text, int tracking);

private:
    void Dab(int x, int y, float coverage);

    // Paints wherever inside(spot) holds between two corners.
    template <class Inside>
    void Fill(Spot least, Spot most, Inside inside);

    Picture& picture_;
    Vec3 color_;
    Spot origin_;
    float scale_;
};

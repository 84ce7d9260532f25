// tools/hud/stencil.h
//
// The head-up display's pictures are shapes without a colour of their own. A stencil is cut with a few strokes, and
// then given a brightness and a dark rim that keeps it readable against sand and sky.
#pragma once

#include <vector>

#include "tools/picture.h"
#include "tools/screens/brush.h"

// Pictures that the game draws in a halved colour are white; those that it draws in a full one are grey.
inline constexpr float kWhite = 255, kGrey = 128;

class Stencil {
public:
    // Shapes are given from the picture's middle, in units of `scale` texels; y runs down.
    Stencil(int width, int height, float scale = 1);

    Stencil& Polygon(std::initializer_list<Spot> corners);
    Stencil& Box(float left, float top, float right, float bottom);
    Stencil& Stroke(const std::vector<Spot>& points, float width);  // with round ends and joints
    Stencil& Disc(Spot centre, float radius) { return Ring(centre, 0, radius); }
    Stencil& Ring(Spot centre, float inner_radius, float outer_radius);

    // How much of what follows shows: 0 cuts it out again.
    Stencil& Ink(float share);

    // `rim` is the opacity of the dark rim, and `rim_texels` its width.
    Picture Finish(float brightness, float rim = 0, int rim_texels = 1) const;

private:
    Brush Pen();

    Picture cover_;
    float scale_;
    float ink_ = 1;
};

// So many degrees clockwise from straight up.
Spot Polar(float degrees, float radius);

// The frames one below the other.
Picture Strip(const std::vector<Picture>& frames);

// `top` laid over `below`, which has its size.
Picture Over(const Picture& top, const Picture& below);

// Its grey in that colour.
Picture Tinted(Picture picture, Vec3 color);

// picture/optics/lens.cpp
#include "picture/optics/lens.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "glib/materials/material.h"
#include "glib/screen.h"
#include "picture/optics/optic_graphics.h"
#include "render/context.h"
#include "weapons/player/view_model.h"

namespace {

// In lens units, of which the viewport's height has 1.6.
constexpr float kGlassRadius = 0.71f, kHousingRadius = 1.5f;
constexpr Argb kHousingInside = 0xFF181820, kHousingOutside = 0xFF040408;

constexpr uint32_t kOverlayStates = kMatNoDepth | kMatNoCull | kMatUnlit;

// The rings of the lens, from its middle outwards.
struct LensEdge {
    float screen_radius;
    float picture_radius;  // of 0.5
    float swirl;           // how far the later passes stray here
};
constexpr LensEdge kLensEdges[] = {
    {0, 0, 0}, {0.5f, 0.324f, 8}, {0.7f, 0.475f, 26}, {0.705f, 0.4775f, 32}, {0.71f, 0.48f, 36}};

struct Lens {
    GPointF centre;
    float unit;

    static Lens OfViewport() {
        const gfx::Rect area = GLib::GetViewportRect();
        const int half_height = (area.bottom - area.top) / 2;
        return {ToFloat({(area.left + area.right) / 2, area.top + half_height}),
                static_cast<float>(half_height + half_height / 4)};
    }

    ScreenCircle Circle(float radius, Argb color) const { return {centre, radius * unit, color}; }
    ScreenCircle Glass() const { return Circle(kGlassRadius, kHousingInside); }

    // It must reach the corners of a wide screen too.
    ScreenCircle Housing() const {
        const float corner = std::hypot(centre.x / RenderContext.aspect_scale, centre.y) * 1.01f;
        return Circle(std::max(kHousingRadius, corner / unit), kHousingOutside);
    }

    void DrawReticle() const {
        optics_DrawReticle(static_cast<int>(kGlassRadius * unit),
                           {static_cast<int>(centre.x), static_cast<int>(centre.y)});
    }
};

// The four ways in which a pass is shifted by half a texel, shrunk and turned blur the picture, most at the rim.
void DrawLensPass(const Lens& lens, int way, Argb color) {
    const GPointF middle = {0.5f + (way & 1 ? 0.5f : -0.5f) / OpticGraphics.size.width,
                            0.5f + (way & 2 ? 0.5f : -0.5f) / OpticGraphics.size.height};
    const float steps_per_swirl = (way == 2 ? 1.0f : way == 3 ? -1.0f : 0.0f) * kCircleSteps / 32768;
    for (size_t band = 0; band + 1 < std::size(kLensEdges); ++band) {
        optics_DrawBand([&](int step, bool outer) {
            const LensEdge& edge = kLensEdges[band + outer];
            GVertex2D vertex = lens.Circle(edge.screen_radius, color).At(step, kOverlayDepth);
            const GPointF from = optics_OnCircle(middle, edge.picture_radius - edge.swirl * way * 0.00018f,
                                                 step + edge.swirl * steps_per_swirl);
            vertex.u0 = from.x;
            vertex.v0 = from.y;
            return vertex;
        });
    }
}

void DrawGlass(const Lens& lens) {
    const bool shaders = OpticGraphics.has_shaders;
    if (!optics_SelectPicture(OpticGraphics.green, OpticGraphics.full)) return;
    DrawLensPass(lens, 0, shaders ? 0xFF408040 : 0xFF084808);
    if (shaders && !optics_SelectPicture(OpticGraphics.added, OpticGraphics.half)) return;
    for (int way = shaders ? 0 : 1; way < 4; ++way) DrawLensPass(lens, way, shaders ? 0xFF202020 : 0xFF102810);
}

// The housing takes a little of the picture's light.
void DrawLitHousing(const Lens& lens) {
    if (!optics_SelectPicture(OpticGraphics.rim, OpticGraphics.edge)) return;
    optics_DrawBand([inner = lens.Glass(), housing = lens.Housing()](int step, bool outer) {
        GVertex2D vertex = (outer ? housing : inner).At(step, kOverlayDepth);
        vertex.u0 = vertex.u1 = static_cast<float>(step) / kCircleSteps;
        vertex.v0 = vertex.v1 = outer ? 1 : 0;
        return vertex;
    });
}

// Black in the middle, fading out to four points.
void DrawDiamond(GPointF middle, float half_size) {
    const auto at = [&](float x, float y, Argb color) {
        return GVertex2D{middle.x + x, middle.y + y, kOverlayDepth, 1, color, kSpecularNoFog};
    };
    const GVertex2D fan[] = {at(0, 0, 0xFF000000), at(half_size, 0, 0),  at(0, half_size, 0),
                             at(-half_size, 0, 0), at(0, -half_size, 0), at(half_size, 0, 0)};
    GLib::DrawPrimitive(gfx::Prim::TriangleFan, fan);
}

// Black along its middle, fading out to both sides.
void DrawBar(GPointF from, GPointF to, GPointF aside) {
    const auto at = [&](GPointF end, float side) {
        return GVertex2D{end.x + aside.x * side,     end.y + aside.y * side, kOverlayDepth, 1,
                         side == 0 ? 0xFF000000 : 0, kSpecularNoFog};
    };
    const GVertex2D strip[] = {at(from, -1), at(to, -1), at(from, 0), at(to, 0), at(from, 1), at(to, 1)};
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, strip);
}

}  // namespace

void optics_DrawRing(bool with_reticle) {
    const Lens lens = Lens::OfViewport();
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kOverlayStates);
    optics_DrawBetween(lens.Glass(), lens.Housing(), kOverlayDepth);
    if (with_reticle) lens.DrawReticle();
}

void optics_DrawReticle(int radius, GPoint centre) {
    const float thickness = static_cast<float>(HudScreen.width) / 320,
                dot_spacing = static_cast<float>(HudScreen.width) / 64;
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kOverlayStates);
    for (const GPointF arm : {GPointF{1, 0}, {0, 1}, {-1, 0}, {0, -1}}) {
        const auto out = [&](float pixels) { return GPointF{centre.x + arm.x * pixels, centre.y + arm.y * pixels}; };
        DrawBar(out(0.4f * radius), out(0.71f * radius), {arm.y * thickness, arm.x * thickness});
        for (int dot = 1; dot <= 4; ++dot) DrawDiamond(out(dot * dot_spacing), thickness);
    }
}

void optics_DrawLens() {
    const Lens lens = Lens::OfViewport();
    DrawGlass(lens);
    DrawLitHousing(lens);
    if (!player_DrawSights()) lens.DrawReticle();
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kMatUnlit);
}

void optics_DrawBinocularFrame() {
    optics_DrawFrame(OpticGraphics.binocular_frame, GLib::GetViewportRect());
    optics_DrawFrame(OpticGraphics.binocular_cross, hud_ScaleRect({384, 256, 640, 512}));
}

GPointF optics_OnCircle(GPointF centre, float radius, float step) {
    const float angle = step * (2 * std::numbers::pi_v<float> / kCircleSteps);
    return {centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle)};
}

GVertex2D ScreenCircle::At(int step, float depth) const {
    const GPointF offset = optics_OnCircle({}, radius, static_cast<float>(step % kCircleSteps));
    return {centre.x + offset.x * RenderContext.aspect_scale, centre.y + offset.y, depth, 1, color, kSpecularNoFog};
}

void optics_DrawBetween(const ScreenCircle& inner, const ScreenCircle& outer, float depth) {
    optics_DrawBand([&](int step, bool is_outer) { return (is_outer ? outer : inner).At(step, depth); });
}

void optics_DrawRect(const gfx::Rect& area, Argb color) {
    GLib::SetDrawColor(color);
    GLib::SetDrawDepth(kOverlayDepth);
    GLib::DrawRect(kWholeTexture, {area.left - 0.5f, area.top - 0.5f, area.right - 0.5f, area.bottom - 0.5f});
}

void optics_DrawFrame(const GHeld<GMaterial>& picture, const gfx::Rect& area) {
    if (GLib::SelectMaterial(picture.Get(), kOverlayStates) == GERR_OK) optics_DrawRect(area, 0xFF808080);
}

// glib/shapes/draw_2d.cpp
#include <utility>

#include "glib/buffers.h"
#include "glib/device/frame.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "platform/gfx/device.h"

namespace {

// Draws 2D primitives straight from screen coordinates, with one colour and depth shared by the
// rectangles and lines that follow. Vertices are appended to a dynamic buffer and drawn from
// there; if they find no place, the device draws from the caller's memory instead. DrawRect and
// LineTo build their vertices and go through DrawPrimitive. The buffers must be opened before
// drawing, and apart from lines the caller selects the material.
constexpr uint32_t kRingVertices = 1600;
constexpr uint32_t kRingIndices = 8192;

GDynamicVB g_vertices;
GDynamicIB g_indices;

gfx::Argb g_draw_color = 0xFFFFFFFF;
float g_draw_depth = 0.5f;
GMaterial* g_line_material = nullptr;
int g_pen_x = 0;
int g_pen_y = 0;

// Follows the device pointer unchecked, so callers test GetDevice first. Shader, format and stream
// are set for each draw, because other drawing may have changed them.
gfx::Device& PrepareDevice() {
    gfx::Device& device = *GLib::GetDevice();
    device.SetVertexShader(nullptr);
    device.SetVertexFormat(kVertex2DFormat);
    device.SetStream(g_vertices.Native(), 0, sizeof(GVertex2D));
    return device;
}

GResult ResultOf(bool drawn) { return drawn ? GERR_OK : GERR_FAIL; }

GVertex2D Corner(float x, float y, float u, float v) {
    return {x, y, g_draw_depth, 1, g_draw_color, kSpecularNoFog, u, v, u, v};
}

// The coordinates left out are zero. With u at 0 and 1 on the two ends, a texture stretches once
// along the line, whatever its length.
GVertex2D LineEnd(int x, int y, float u) {
    return {static_cast<float>(x), static_cast<float>(y), g_draw_depth, 1, g_draw_color, kSpecularNoFog, u};
}

}  // namespace

void Ghw::OpenDrawBuffers() {
    g_vertices.Init(sizeof(GVertex2D), kRingVertices);
    g_indices.Init(kRingIndices);
}

void Ghw::CloseDrawBuffers() {
    g_vertices.Release();
    g_indices.Release();
}

// Keeps LineTo from selecting a material that is gone; the pointer is only compared.
void Ghw::ForgetLineMaterial(const GMaterial* material) {
    if (g_line_material == material) g_line_material = nullptr;
}

GResult GLib::DrawPrimitive(gfx::Prim prim, std::span<const GVertex2D> vertices) {
    if (!GetDevice()) return GERR_NOT_READY;
    const int count = gfx::PrimitiveCount(prim, vertices.size());
    // Too few vertices for one primitive count as success, not as an error.
    if (count <= 0) return GERR_OK;

    const std::optional<int> first = g_vertices.Append(vertices);
    gfx::Device& device = PrepareDevice();
    if (!first) return ResultOf(device.DrawUp(prim, count, vertices.data(), sizeof(GVertex2D)));
    return ResultOf(device.Draw(prim, *first, count));
}

GResult GLib::DrawIndexedPrimitive(gfx::Prim prim, std::span<const GVertex2D> vertices,
                                   std::span<const uint16_t> indices) {
    if (!GetDevice()) return GERR_NOT_READY;
    const int count = gfx::PrimitiveCount(prim, indices.size());
    // Prims that come before TriangleList in the enumeration draw nothing here and still answer
    // GERR_OK.
    if (count <= 0 || prim < gfx::Prim::TriangleList || vertices.empty()) return GERR_OK;

    const int vertex_count = static_cast<int>(vertices.size());
    const std::optional<int> first_vertex = g_vertices.Append(vertices);
    // Indices are appended only once the vertices have a place. If either fails, both are drawn
    // from the caller's memory.
    const std::optional<int> first_index = first_vertex ? g_indices.Append(indices) : std::nullopt;
    gfx::Device& device = PrepareDevice();
    if (!first_index) {
        return ResultOf(
            device.DrawIndexedUp(prim, vertex_count, count, indices.data(), vertices.data(), sizeof(GVertex2D)));
    }
    device.SetIndices(g_indices.Native());
    // The indices count from the caller's first vertex, and the base shifts them: with
    // first_vertex 100, index 2 reads vertex 102.
    return ResultOf(device.DrawIndexed(prim, *first_vertex, 0, vertex_count, *first_index, count));
}

void GLib::SetDrawColor(gfx::Argb color) { g_draw_color = color; }

void GLib::SetDrawDepth(float depth) { g_draw_depth = depth; }

float GLib::GetDrawDepth() { return g_draw_depth; }

GResult GLib::DrawRect(const GRectF& texture_area, const GRectF& screen_area) {
    // Strip order: top left, top right, bottom left, bottom right, which makes two triangles
    // sharing the diagonal.
    const GVertex2D corners[] = {
        Corner(screen_area.left, screen_area.top, texture_area.left, texture_area.top),
        Corner(screen_area.right, screen_area.top, texture_area.right, texture_area.top),
        Corner(screen_area.left, screen_area.bottom, texture_area.left, texture_area.bottom),
        Corner(screen_area.right, screen_area.bottom, texture_area.right, texture_area.bottom),
    };
    return DrawPrimitive(gfx::Prim::TriangleStrip, corners);
}

// Hands back the material before, so that a caller can restore it; null returns to the built-in
// solid one.
GMaterial* GLib::SetLineMaterial(GMaterial* material) { return std::exchange(g_line_material, material); }

void GLib::MoveTo(int x, int y) {
    g_pen_x = x;
    g_pen_y = y;
}

void GLib::LineTo(int x, int y) {
    const GVertex2D ends[] = {LineEnd(g_pen_x, g_pen_y, 0), LineEnd(x, y, 1)};
    if (g_line_material)
        SelectMaterial(g_line_material);
    else
        SelectMaterial(GetDefaultMaterial(GBuiltIn::Solid), kMatNoDepth);
    DrawPrimitive(gfx::Prim::LineList, ends);
    // The pen moves even when nothing could be drawn, so a chain of LineTo calls keeps its shape.
    MoveTo(x, y);
}

void GLib::DrawLine(int x0, int y0, int x1, int y1) {
    MoveTo(x0, y0);
    LineTo(x1, y1);
}

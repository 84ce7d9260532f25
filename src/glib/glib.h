// glib/glib.h
//
// GLib4, the game's graphics library: the life of the device, the frame, fog, and drawing in screen pixels.
// Materials, textures, targets, cubes and buffers have headers of their own. Everything runs on the game thread.
//
// Start with Init and CreateDevice. A frame is:
//     if (GLib::CheckDevice() != GERR_OK) return;
//     GLib::BeginScene();
//     GLib::ClearRect(nullptr, GClear::ColorAndDepth);
//     GLib::SelectMaterial(material);
//     GLib::DrawRect(kWholeTexture, {10, 20, 110, 70});
//     GLib::EndScene();
//     GLib::Present();
// Without a device, setters only store and everything else answers GERR_NOT_READY.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "glib/device/caps.h"
#include "glib/device/log.h"
#include "glib/object.h"
#include "glib/result.h"
#include "platform/gfx/states.h"

class GMaterial;
namespace gfx {
class Adapters;
class Device;
}  // namespace gfx

// Bits of colour and of depth. In a window the desktop decides.
enum class GModeType { Color16Depth16 = 1, Color16Depth32 = 2, Color32Depth32 = 3, Desktop16 = 16, Desktop32 = 32 };

struct GDisplayMode {
    int width = 640;
    int height = 480;
    bool windowed = true;
    GModeType type = GModeType::Color32Depth32;
    int antialias = 0;  // 1 to GDisplayCaps::antialias_modes; anything else is none
    bool vsync = false;
};

using GGuid = std::array<uint8_t, 16>;

// A vertex that is already on the screen.
struct GVertex2D {
    float x = 0, y = 0;  // pixels; their centres lie at whole numbers
    float z = 0;         // 0 to 1
    float rhw = 1;
    gfx::Argb diffuse = 0;
    gfx::Argb specular = 0;  // its alpha is the fog: 0xFF is none
    float u0 = 0, v0 = 0;
    float u1 = 0, v1 = 0;
    bool operator==(const GVertex2D&) const = default;
};
static_assert(sizeof(GVertex2D) == 40);

inline constexpr uint32_t kVertex2DFormat =
    gfx::kVertexXyzRhw | gfx::kVertexDiffuse | gfx::kVertexSpecular | gfx::VertexSets(2);
inline constexpr gfx::Argb kSpecularNoFog = 0xFF000000;

struct GRectF {
    float left, top, right, bottom;
    bool operator==(const GRectF&) const = default;
};
inline constexpr GRectF kWholeTexture = {0, 0, 1, 1};

// What ClearRect clears. The stencil goes with the depth.
enum class GClear { Color = 1, Depth = 2, ColorAndDepth = 3 };

// A fog mode is a range plus a colour: kFogFar + kFogBlack. Whether a draw is fogged at all, its material says.
inline constexpr int kFogNear = 0;     // the range of SetFogRange
inline constexpr int kFogFar = 4;      // the same, ending three times as far away
inline constexpr int kFogNoRange = 8;  // only what the vertices bring
inline constexpr int kFogOwnColor = 0, kFogGrey = 1, kFogBlack = 2, kFogWhite = 3;
inline constexpr int kFogUnset = -1;  // sends no range, so that the next mode sends its own

enum class GFogCurve { Exponential, Linear };

enum class GPictureFile { Jpeg = 1, Png = 3 };

namespace GLib {

// Start and adapters.

// Opens the machine's graphics. GERR_ALREADY the second time.
GResult Init();
// Closes them again, after Shutdown.
GResult ReleaseD3D();

gfx::Adapters* GetD3D();   // null before Init
gfx::Device* GetDevice();  // null before CreateDevice

int GetAdapterCount();
const char* GetAdapterName(int adapter);  // null for an adapter that does not exist
std::optional<GGuid> GetAdapterGuid(int adapter);

// GERR_MODE_OK when the type can be had in full screen, GERR_FAIL when not, GERR_BAD_ARG for an unknown type.
GResult ValidateDisplayMode(int adapter, int width, int height, GModeType type);

// The device.

// Makes the device and gives the window the mode's size and style.
GResult CreateDevice(int adapter, const GDisplayMode& mode);

// Resets the device into another mode. Textures and materials stay; buffers, targets and rendered cubes come
// back empty. After a failure CheckDevice goes back to the old mode.
GResult ChangeMode(const GDisplayMode& mode);

// GERR_OK when this frame can be drawn. Resets a lost device as soon as it can, and skips that frame too. While the
// window is minimised the device counts as lost: nobody would see the frame.
GResult CheckDevice();

// Around every reset: the first runs before anything is released, the second when all is back. Either may be null.
void SetResetCallback(void (*before_reset)(), void (*after_reset)());

// Frees all images, materials and textures, and the device.
void Shutdown();

// 1 shows colours as they are; more is darker. It outlasts resets.
void SetGamma(float gamma);

// The frame.

GResult BeginScene();
GResult EndScene();
GResult Present();

// Clears a part of the viewport, or with null all of it, to the clear colour and the clear depth.
GResult ClearRect(const gfx::Rect* area, GClear what);
void SetClearColor(gfx::Argb color);
void SetClearDepth(float depth);

gfx::Rect GetViewportRect();  // all zero without a device

// States that materials leave open.

// The texture factor, from the next selection of a material on.
void SetMaterialParam(gfx::Argb texture_factor);

// Culled materials drop counter-clockwise triangles; flipped, as in a mirror, clockwise ones.
void SetCullFlip(bool flipped);

// Alpha-tested materials keep what lies above the reference; for a negative one, what is at most its magnitude.
void SetAlphaTest(int reference);

// The range reaches the device when SetFogMode next changes from one range to another.
void SetFogRange(float start, float end, GFogCurve curve);
// Of exponential fog that ends there: what lies d metres away keeps e^(-density d) of its colour.
float FogDensity(float end);
void SetFogMode(int mode);
void SetFogColor(gfx::Argb color);

// Drawing in screen pixels, with the material that is selected.

GResult DrawPrimitive(gfx::Prim prim, std::span<const GVertex2D> vertices);
// Triangles only.
GResult DrawIndexedPrimitive(gfx::Prim prim, std::span<const GVertex2D> vertices, std::span<const uint16_t> indices);

// Colour and depth of rectangles and lines.
void SetDrawColor(gfx::Argb color);
void SetDrawDepth(float depth);
float GetDrawDepth();

GResult DrawRect(const GRectF& texture_area, const GRectF& screen_area);

// Lines select the line material themselves; without one they are solid and ignore depth. Answers the one before.
GMaterial* SetLineMaterial(GMaterial* material);
void MoveTo(int x, int y);
void LineTo(int x, int y);
void DrawLine(int x0, int y0, int x1, int y1);

// Copies of what has been drawn.

// Saves the current render target as a picture file.
GResult TakeSnapshot(const char* file, GPictureFile type);

// Copies an area of the current render target (null: its top left corner, in the viewport's size) row by row as
// 0x00RRGGBB, through the gamma ramp, until `pixels` is full. Fails for an area that leaves the target.
GResult CaptureBackBuffer(const gfx::Rect* area, std::span<uint32_t> pixels);

}  // namespace GLib

// glib/textures/snapshot.cpp
//
// Reading back what has been drawn: screenshots and the pictures of saved games.
#include <algorithm>

#include "glib/device/frame.h"
#include "glib/glib.h"
#include "glib/textures/render_target.h"
#include "platform/files.h"
#include "platform/gfx/device.h"
#include "platform/gfx/pictures/picture_codec.h"

namespace {

// Pixels are read back from a surface into ordinary memory, either for a picture file or for a
// buffer of the caller. Each route goes through ReadSurface, which fetches the entire surface even
// for a small area, and an empty pixel list from it counts as failure. CaptureBackBuffer alone
// then passes the pixels through the gamma ramp, so its result can differ from the file that
// TakeSnapshot writes.
constexpr gfx::Argb kOpaque = 0xFF000000;

// A device that has refused a mode has none until it is reset.
bool HasTarget() { return GLib::GetDevice() && GLib::GetDevice()->GetTarget(); }

gfx::Picture ReadSurface(gfx::Surface& surface) {
    Ghw::Log("Taking Snapshot\n");
    gfx::Picture picture;
    picture.width = surface.Width();
    picture.height = surface.Height();
    picture.pixels = surface.ReadArgb();
    return picture;
}

// Right and bottom are exclusive: on a picture 640 wide, right may be 640 but not 641. An empty
// area passes.
bool LiesWithin(const gfx::Rect& area, const gfx::Picture& picture) {
    return area.left >= 0 && area.left <= area.right && area.right <= picture.width && area.top >= 0 &&
           area.top <= area.bottom && area.bottom <= picture.height;
}

// The part of `pixels` that was filled. Nothing when the area cannot be read.
std::optional<std::span<gfx::Argb>> CopyArea(gfx::Surface& surface, const gfx::Rect& area,
                                             std::span<gfx::Argb> pixels) {
    if (pixels.empty()) return std::nullopt;
    const gfx::Picture picture = ReadSurface(surface);
    if (picture.pixels.empty() || !LiesWithin(area, picture)) return std::nullopt;

    size_t filled = 0;
    // A full span ends the copy without an error: a 4 by 4 area into 6 pixels gives the first row
    // and two pixels of the second.
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right && filled < pixels.size(); ++x) pixels[filled++] = picture.At(x, y);
    return pixels.first(filled);
}

uint32_t AsShown(gfx::Argb pixel, std::span<const uint16_t, 256> ramp) {
    // The ramp's entries have 16 bits, of which the upper 8 are kept: 0x8040 becomes 0x80. The
    // alpha is left out and comes out as 0.
    const auto channel = [&](int shift) { return static_cast<uint32_t>(ramp[(pixel >> shift) & 0xFF] >> 8) << shift; };
    return channel(16) | channel(8) | channel(0);
}

}  // namespace

// The picture as it was drawn, without the brightness that the player has set, on purpose.
GResult GLib::TakeSnapshot(const char* file, GPictureFile type) {
    if (!HasTarget()) return GERR_NOT_READY;
    gfx::Picture picture = ReadSurface(*GetDevice()->GetTarget());
    if (picture.pixels.empty()) return GERR_FAIL;
    // Whatever alpha the drawing left behind would otherwise make parts of a PNG transparent.
    for (gfx::Argb& pixel : picture.pixels) pixel |= kOpaque;

    const std::vector<uint8_t> bytes = type == GPictureFile::Png ? gfx::EncodePng(picture) : gfx::EncodeJpeg(picture);
    return !bytes.empty() && pl_WriteFile(file, bytes) ? GERR_OK : GERR_FAIL;
}

GResult GLib::CaptureBackBuffer(const gfx::Rect* area, std::span<uint32_t> pixels) {
    if (!HasTarget()) return GERR_NOT_READY;
    const gfx::Viewport& viewport = GetDevice()->GetViewport();
    const gfx::Rect corner = {0, 0, viewport.width, viewport.height};
    const auto filled = CopyArea(*GetDevice()->GetTarget(), area ? *area : corner, pixels);
    if (!filled) return GERR_FAIL;
    // Only the filled part goes through the ramp; pixels of the caller beyond it stay untouched.
    for (uint32_t& pixel : *filled) pixel = AsShown(pixel, Ghw::GammaRamp());
    return GERR_OK;
}

GResult GTexRT::GetSnapshot(const gfx::Rect* area, std::span<gfx::Argb> pixels) const {
    if (!texture_) {
        Ghw::Log("GTexRT::GetSnapshot()   Error calling GetSurfaceLevel()\n");
        return GERR_FAIL;
    }
    const gfx::Rect whole = {0, 0, width_, height_};
    return CopyArea(*texture_->Level(0), area ? *area : whole, pixels) ? GERR_OK : GERR_FAIL;
}

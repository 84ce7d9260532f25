// glib/text/font.h
//
// Bitmap fonts: measuring text, drawing it on the screen, and blending it into a picture in memory. Texts are 8-bit
// characters with the tags of glib/text/text_style.h; a line feed begins a new line. Most callers want
// glib/text/text_draw.h.
//
// On the screen colours count double: 0xFF7F7F7F is white. A font whose pages went with the sweep between levels
// still measures, but draws nothing until it is filled again.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "glib/device/caps.h"
#include "glib/held.h"
#include "glib/object.h"
#include "glib/points.h"
#include "glib/text/font_data.h"
#include "glib/text/text_style.h"

// The flags of a draw. Each line is aligned by itself.
inline constexpr uint32_t kTextCentred = 0x1;
inline constexpr uint32_t kTextRightAligned = 0x2;
inline constexpr uint32_t kTextDepthTest = 0x4;
inline constexpr uint32_t kTextBold = 0x10;
inline constexpr uint32_t kTextItalic = 0x20;
inline constexpr uint32_t kTextUnderlined = 0x40;
inline constexpr uint32_t kTextRaw = 0x100;

inline constexpr GResult GERR_NO_TYPEFACE = static_cast<GResult>(0x80004005);

struct GTextScale {
    float x = 1, y = 1;
    bool operator==(const GTextScale&) const = default;
};

struct GTextOptions {
    GTextScale scale = {};
    uint32_t flags = 0;
    float z = 0;
    GTextStyle* style = nullptr;  // to start from, in place of the colour; it is left as the text leaves it
    int cursor = -1;              // the character at this place of each line is underlined
};

// The caller's pixels, row after row.
struct GTextCanvas {
    std::span<Argb> pixels;
    int width = 0;
};

class GFont : public GObject {
public:
    GFont() : GObject(GObjectKind::Font) {}

    // Bakes it from a typeface of the machine, with the kFont... flags. After GERR_NO_TYPEFACE it has no pages.
    GResult InitFromGdi(std::string_view face, int point_size, uint32_t build_flags);

    // In place of what it held.
    void Fill(GFontData data, bool with_pixels);
    void FreePages();

    void SetTabWidth(int pixels);
    int TabWidth() const { return tab_width_; }

    // How far a character advances, and the height of a line. 0 x 0 for a control character other than the tab.
    GSize GetCharSize(char character) const;
    int GetScaledSpacing() const;

    // Every line feed adds a line, also one at the very end.
    GSize MeasureText(std::string_view text, GTextScale scale, const GTextStyle* style = nullptr) const;
    GSize MeasureTextUnscaled(std::string_view text) const { return MeasureText(text, {}); }

    // The length of the longest beginning that measures no more than that width. Tags are not cut.
    size_t FittingLength(std::string_view text, int width, float scale_x = 1, const GTextStyle* style = nullptr) const;

    // Where the next character of a line would be drawn, which is not where the last one ends.
    float PenBehind(std::string_view line, float scale_x, const GTextStyle* style = nullptr) const;

    // `at` is the top of the first line, in pixels. GERR_FAIL without a device.
    GResult DrawText(GPointF at, Argb color, std::string_view text, const GTextOptions& options = {});
    GResult DrawTextUnscaled(GPointF at, Argb color, std::string_view text, uint32_t flags = 0, float z = 0,
                             GTextStyle* style = nullptr) {
        return DrawText(at, color, text, {.flags = flags, .z = z, .style = style});
    }

    // Blends into `target`, a texel to a pixel; here 0xFFFFFF is white. The pixels touched lose their alpha, and
    // what leaves the target is cut. GERR_FAIL for a font that has not kept its pixels.
    GResult DrawTextToImage(GPoint at, Argb color, std::string_view text, uint32_t flags = 0,
                            GTextStyle* style = nullptr);

    const GTextStyle& LastStyle() const { return last_style_; }  // as the last draw left it

    bool keep_pixels = false;  // set it before GLib::InitFontFromFile to be able to draw into a target
    GTextCanvas target;

private:
    GTextStyle StartStyle(Argb color, uint32_t flags, const GTextStyle* given) const;

    GFontMetrics metrics_;
    std::vector<GSheet> pages_;
    std::vector<GFontPagePixels> kept_pixels_;
    int tab_width_ = 0;
    GTextStyle last_style_;
};

namespace GLib {

GFont* CreateFont();

// GERR_FAIL, with the font as it was, for a file that is no sound "FNT0".
GResult InitFontFromFile(GFont& font, ByteSpan file);

// Both accept null. FreeFont frees the pages too.
void FreeFontPages(GFont* font);
void FreeFont(GFont* font);

// The font's own operations, for a font that may be null.
void SetFontTabWidth(GFont* font, int pixels);
GSize GetCharSize(const GFont* font, char character);
GSize MeasureText(const GFont* font, std::string_view text, GTextScale scale = {});
GResult DrawText(GFont* font, GPointF at, Argb color, std::string_view text, const GTextOptions& options = {});

}  // namespace GLib

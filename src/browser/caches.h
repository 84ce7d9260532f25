// browser/caches.h
//
// What the pages' windows share: the texts of the menu string tables, sounds, fonts and pictures. Each file is loaded
// once and known by a number from 1 on; 0 is none, and everything here takes it and does nothing.
//
// Places and sizes are page units: a page has 800 x 600 of them, and `scale` turns them into pixels. At a scale of 1
// texts measure in page units. Colours are given as they shall look.
//
// Fonts and pictures give up their graphics objects when the game leaves the menus (the Release operations), and make
// them anew at their next use.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "audio/sound_banks.h"
#include "core/types.h"
#include "glib/glib.h"
#include "glib/materials/material_flags.h"
#include "glib/text/font.h"

using PageScale = GTextScale;

// Texts

// From the group "menu" of a string table (".bin"). Null when there is no such file or text.
const char* strc_Get(std::string_view file, std::string_view item);
void strc_Clear();

// Sounds

int sndc_Load(std::string_view file);  // 0 when it cannot be had
void sndc_Play(std::string_view set, const SndTrigPlayParams& params, int sound);
void sndc_Clear();

// Fonts

// Flags of the operations below.
inline constexpr uint32_t kFontcRaw = kTextRaw;              // tags are drawn, not obeyed
inline constexpr uint32_t kFontcOwnAlpha = 0x10000;          // else texts are opaque
inline constexpr uint32_t kFontcLinePerParagraph = 0x20000;  // what does not fit into its line is left out
inline constexpr uint32_t kFontcStopAtBottom = 0x40000;      // of the box

enum class FontAlign { kLeft, kCentre, kRight };  // of a line to its x

// The file is the name with the extension "fnt". 0 when it cannot be had.
int fontc_Find(std::string_view name);

GSize fontc_Measure(int font, std::string_view text, PageScale scale = {}, uint32_t flags = 0);
GSize fontc_CharSize(int font, char character);

// The longest beginning of a text that is no wider than that.
struct FontCut {
    std::string_view text;
    GSize size;
};
FontCut fontc_Cut(int font, std::string_view text, int width, uint32_t flags = 0);

// One line, whose top left corner is `at`.
void fontc_Draw(int font, std::string_view text, GPoint at, Argb color, PageScale scale, uint32_t flags = 0);

struct FontLine {
    GPoint at;
    FontAlign align = FontAlign::kLeft;
    int mark = -1;  // the character at this place is underlined: a hot key, or the caret
    uint32_t flags = 0;
};

// Answers where the line began.
GPoint fontc_DrawLine(int font, std::string_view text, Argb color, PageScale scale, const FontLine& line);

// A block of lines, each as long as the box is wide. They end at a blank, within a word that is wider than the box, and
// at a line feed.
struct FontBox {
    GPoint at;
    GSize size;  // a side of 0 has no end
    FontAlign align = FontAlign::kLeft;
    int first_line = 0;
    int caret = -1;  // a "|" is drawn before the character at this place
    uint32_t flags = 0;
};
void fontc_DrawWrapped(int font, std::string_view text, Argb color, PageScale scale, const FontBox& box);

struct FontLineCount {
    int visible = 0;  // that fit into the box with one more below them
    int total = 0;
};
FontLineCount fontc_CountLines(int font, std::string_view text, GSize box, PageScale scale = {}, uint32_t flags = 0);

void fontc_Release();
void fontc_Clear();

// Pictures

// How pages draw them: opaque, or by their alpha.
inline constexpr uint32_t kImageStandard = kMatTinted | kMatNoDepth;
inline constexpr uint32_t kImageTransparent = kMatTintedBlended | kMatNoDepth;

struct ImageOptions {
    uint32_t format = kImageTransparent;  // material flags
    int frame_height = -1;                // of a stack of frames; -1 for a single picture
    bool from_web = false;                // the name is a URL; until it is there, "temp_art.png" is drawn
    bool as_texture = false;              // for imgc_Select and imgc_Compose, and not for imgc_Draw
    uint32_t texture_flags = 0;           // kTex... bits

    bool operator==(const ImageOptions&) const = default;
};

// Once at the start of the browser.
void imgc_Init();

// A TGA, PCX or PNG file. 0 when it cannot be had.
int imgc_Load(std::string_view name, const ImageOptions& options = {});

GSize imgc_Size(int image);  // in pixels; 0 x 0 when the picture cannot be had

// Stretches one frame over an area in page units. White shows the picture as it is.
void imgc_Draw(int image, const gfx::Rect& area, PageScale scale, int frame = 0, Argb tint = 0xFFFFFFFF);

// Pictures that are textures: chosen for the next draws, and made from two others, from pixels or from a part of
// another. 0 when one cannot be made.
bool imgc_Select(int image, uint32_t material_flags = 0);
int imgc_Compose(std::string_view name, int first, int second, uint32_t format, int second_key);
int imgc_FromPixels(std::string_view name, std::span<const Argb> pixels, GSize size, const ImageOptions& options);
int imgc_CopyRegion(std::string_view name, int source, const gfx::Rect& part, const ImageOptions& options);

void imgc_Release();
void imgc_Clear();

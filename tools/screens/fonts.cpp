// tools/screens/fonts.cpp
#include <algorithm>

#include "tools/screens/font_writer.h"
#include "tools/screens/screens.h"

namespace {

constexpr char kPlain[] = "Liberation Sans";
constexpr char kHeadline[] = "Liberation Sans Narrow";
constexpr char kTypewriter[] = "Liberation Mono";

struct FontRecipe {
    const char* file;
    const char* family;
    bool bold;
    int em_pixels;  // chosen so that a line is about as high as the file's name says
};

constexpr FontRecipe kFonts[] = {
    {"Arial12b.fnt", kPlain, true, 11},    {"Arial14n.fnt", kPlain, false, 12},
    {"Arial14b.fnt", kPlain, true, 12},    {"Arial16n.fnt", kPlain, false, 14},
    {"Arial16b.fnt", kPlain, true, 14},    {"Arials18.fnt", kPlain, false, 13},
    {"Arial22.fnt", kPlain, false, 19},    {"Impac22b.fnt", kHeadline, true, 20},
    {"Impac38b.fnt", kHeadline, true, 33}, {"couri20b.fnt", kTypewriter, true, 18},
};

// The display writes on clouds and sand: a thin dark rim keeps its letters apart from them.
void AddRim(GFontPagePixels& page) {
    constexpr Argb kDarkness = 140;
    const GFontPagePixels ink = page;
    const auto coverage = [&](size_t texel) { return texel < ink.size() ? ink[texel] >> 24 : 0; };
    for (size_t i = 0; i < page.size(); ++i) {
        const Argb own = coverage(i);
        const Argb beside =
            std::max({coverage(i - 1), coverage(i + 1), coverage(i - kFontPageSide), coverage(i + kFontPageSide)});
        const Argb alpha = own + beside * kDarkness / 255 * (255 - own) / 255;
        page[i] = alpha << 24 | (alpha == 0 ? 0 : own * 255 / alpha) * 0x010101;
    }
}

}  // namespace

void BuildFonts(GameFiles& game) {
    for (const FontRecipe& font : kFonts) {
        GFontData data = PackTypeface(*OpenTypeface({font.family, font.bold}, font.em_pixels));
        if (font.bold) std::ranges::for_each(data.pages, AddRim);  // it would drown thin letters
        game.packed[font.file] = EncodeFont(data);
    }
}

// tools/screens/fonts.cpp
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

}  // namespace

void BuildFonts(GameFiles& game) {
    for (const FontRecipe& font : kFonts) {
        game.packed[font.file] = EncodeFont(PackTypeface(*OpenTypeface({font.family, font.bold}, font.em_pixels)));
    }
}

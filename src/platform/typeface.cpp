// platform/typeface.cpp
#include "platform/typeface.h"

#include <fontconfig/fontconfig.h>
#include <freetype/freetype.h>
#include <freetype/ftsynth.h>
#include <freetype/tttables.h>

#include <algorithm>

#include "platform/code_page.h"

namespace {

using Config = std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)>;
using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// FreeType measures in 64ths of a pixel.
int ToPixels(FT_Pos length) { return static_cast<int>((length + 32) >> 6); }
int ToWholePixels(FT_Pos length) { return static_cast<int>((length + 63) >> 6); }

// How far a line reaches from where its letters stand.
struct LineReach {
    int up = 0;
    int down = 0;
};

// A typeface tells it several times. FreeType's choice hangs on a flag that not all releases of one typeface have, and
// may leave no room for the accents of capitals; the horizontal header stays the same.
LineReach ReachOf(FT_Face face) {
    FT_Pos up = face->ascender, down = -face->descender;
    const auto* header = static_cast<const TT_HoriHeader*>(FT_Get_Sfnt_Table(face, FT_SFNT_HHEA));
    if (header && header->Ascender != 0) up = header->Ascender, down = -header->Descender;
    const FT_Fixed scale = face->size->metrics.y_scale;
    return {ToWholePixels(FT_MulFix(up, scale)), ToWholePixels(FT_MulFix(down, scale))};
}

bool HasFamily(FcPattern* face, const std::string& family) {
    FcChar8* name = nullptr;
    for (int i = 0; FcPatternGetString(face, FC_FAMILY, i, &name) == FcResultMatch; ++i) {
        if (family == reinterpret_cast<const char*>(name)) return true;
    }
    return false;
}

}  // namespace

struct PlTypeface::Face {
    ~Face() {
        if (library) FT_Done_FreeType(library);  // takes its faces along
    }

    FT_Library library = nullptr;
    FT_Face face = nullptr;

    // For a family that has no face of that style.
    bool embolden = false;
    bool slant = false;
};

std::optional<PlFaceFile> pl_FindFace(const PlFaceStyle& style) {
    const Config config(FcInitLoadConfigAndFonts(), FcConfigDestroy);
    const Pattern wanted(FcPatternCreate(), FcPatternDestroy);
    if (!config || !wanted) return std::nullopt;

    FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(style.family.c_str()));
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, style.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted.get(), FC_SLANT, style.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
    FcConfigSubstitute(config.get(), wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());

    FcResult result;
    const Pattern found(FcFontMatch(config.get(), wanted.get(), &result), FcPatternDestroy);
    FcChar8* path = nullptr;
    if (!found || FcPatternGetString(found.get(), FC_FILE, 0, &path) != FcResultMatch) return std::nullopt;
    if (style.exact && !HasFamily(found.get(), style.family)) return std::nullopt;

    PlFaceFile file{reinterpret_cast<const char*>(path)};
    FcPatternGetInteger(found.get(), FC_INDEX, 0, &file.index);
    return file;
}

std::unique_ptr<PlTypeface> PlTypeface::Open(const PlFaceStyle& style, int em_pixels) {
    if (em_pixels < 1) return nullptr;
    const std::optional<PlFaceFile> file = pl_FindFace(style);
    if (!file) return nullptr;

    auto opened = std::make_unique<Face>();
    if (FT_Init_FreeType(&opened->library) != 0) return nullptr;
    if (FT_New_Face(opened->library, file->path.c_str(), file->index, &opened->face) != 0) return nullptr;
    if (FT_Set_Pixel_Sizes(opened->face, 0, em_pixels) != 0) return nullptr;

    opened->embolden = style.bold && !(opened->face->style_flags & FT_STYLE_FLAG_BOLD);
    opened->slant = style.italic && !(opened->face->style_flags & FT_STYLE_FLAG_ITALIC);
    return std::unique_ptr<PlTypeface>(new PlTypeface(std::move(opened)));
}

PlTypeface::PlTypeface(std::unique_ptr<Face> face) : face_(std::move(face)) {}
PlTypeface::~PlTypeface() = default;

int PlTypeface::LineHeight() const {
    const LineReach reach = ReachOf(face_->face);
    return reach.up + reach.down;
}

PlGlyph PlTypeface::Render(uint8_t character) {
    const FT_Face face = face_->face;
    const FT_UInt index = FT_Get_Char_Index(face, pl_ToUnicode(character));
    // The automatic hinter puts stems on whole pixels in both directions, which small type needs.
    if (index == 0 || FT_Load_Glyph(face, index, FT_LOAD_NO_BITMAP | FT_LOAD_FORCE_AUTOHINT) != 0) return {};

    const FT_GlyphSlot slot = face->glyph;
    if (face_->embolden) FT_GlyphSlot_Embolden(slot);
    if (face_->slant) FT_GlyphSlot_Oblique(slot);
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0) return {};

    PlGlyph glyph{.advance = ToPixels(slot->advance.x),
                  .left = slot->bitmap_left,
                  .top = ReachOf(face).up - slot->bitmap_top,
                  .width = static_cast<int>(slot->bitmap.width),
                  .height = static_cast<int>(slot->bitmap.rows)};
    glyph.coverage.resize(glyph.width * glyph.height);
    for (int y = 0; y < glyph.height; ++y) {
        std::copy_n(slot->bitmap.buffer + y * slot->bitmap.pitch, glyph.width,
                    glyph.coverage.begin() + y * glyph.width);
    }
    return glyph;
}

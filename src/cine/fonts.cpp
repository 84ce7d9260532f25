// cine/fonts.cpp
#include "cine/fonts.h"

#include <array>
#include <string>
#include <utility>

#include "cine/cinematics.h"
#include "cine/player.h"
#include "core/files/file.h"
#include "glib/text/font.h"
#include "session/screens/game_fonts.h"

namespace {

struct TableFont {
    const char* face = "";
    int32_t size = 0;
    uint32_t build_flags = 0;
    GFont* font = nullptr;
};

std::array<TableFont, kCineFonts> CineFontTable = {{{"Courier New", 20, kFontBold | kFontOutlined}}};

TableFont* Entry(int32_t font) { return font >= 0 && font < kCineFonts ? &CineFontTable[font] : nullptr; }

}  // namespace

void cine_PrepareFont(int32_t font) {
    TableFont* entry = Entry(font);
    if (!entry || entry->font) return;
    entry->font = GLib::CreateFont();
    if (!entry->font) return;
    const MemBytes file = file_Load("couri20b.fnt");
    if (!file || GLib::InitFontFromFile(*entry->font, file) != GERR_OK)
        entry->font->InitFromGdi(entry->face, entry->size, entry->build_flags);
}

FontRef cine_Font(int32_t font) {
    const float scale = CinePlayer.screen.FontScale();
    switch (font) {
        case -1: return GameFonts.bold;
        case -2: return GameFonts.title;
        case -3: return GameFonts.large;
        default: {
            const TableFont* entry = Entry(font);
            return entry ? FontRef{entry->font, scale, scale} : FontRef{};
        }
    }
}

void cine_FreeFont(int32_t font) {
    if (TableFont* entry = Entry(font)) GLib::FreeFont(std::exchange(entry->font, nullptr));
}

void cine_FreeFonts() {
    for (int32_t font = 0; font < kCineFonts; ++font) cine_FreeFont(font);
}

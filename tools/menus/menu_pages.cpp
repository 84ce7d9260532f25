// tools/menus/menu_pages.cpp
#include <filesystem>

#include "tools/menus/menus.h"
#include "tools/menus/page_writer.h"
#include "tools/source_files.h"
#include "tools/text_source.h"

namespace {

namespace fs = std::filesystem;

std::vector<PageFile> ReadSources(const GameFiles& game) {
    std::vector<PageFile> files;
    for (const fs::path& file : SourcesIn(game, "menus", ".pages"))
        files.push_back({file.stem().string() + ".mnu", ReadPageSource(ReadPlainText(file), file.filename())});
    return files;
}

}  // namespace

void BuildMenuPages(GameFiles& game) {
    const fs::path folder = fs::path(game.source_folder) / "menus";
    MenuTexts texts;
    for (const auto& [name, page] : WritePages(ReadSources(game), texts)) game.packed[name] = WithCrLf(page);

    game.packed["menu_style.mns"] = WithCrLf(ReadPlainText(folder / "menu_style.mns"));

    std::vector<StringGroup> groups = ParseStringSource(ReadPlainText(folder / "texts.strings"));
    const std::vector<StringItem> items = texts.Group().items;
    groups.front().items.insert(groups.front().items.end(), items.begin(), items.end());
    game.packed["menutxt.bin"] = EncodeStringTable(groups);
}

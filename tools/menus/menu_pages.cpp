// tools/menus/menu_pages.cpp
#include <algorithm>
#include <filesystem>

#include "tools/menus/menus.h"
#include "tools/menus/page_writer.h"

namespace {

namespace fs = std::filesystem;

std::vector<PageFile> ReadSources(const fs::path& folder) {
    std::vector<PageFile> files;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
        if (entry.path().extension() != ".pages") continue;
        const Bytes bytes = ReadWholeFile(entry.path());
        files.push_back(
            {entry.path().stem().string() + ".mnu", ReadPageSource(AsText(bytes), entry.path().filename().string())});
    }
    std::ranges::sort(files, {}, &PageFile::name);  // the texts' keys must not depend on the folder's order
    return files;
}

}  // namespace

void BuildMenuPages(GameFiles& game) {
    const fs::path folder = fs::path(game.source_folder) / "menus";
    MenuTexts texts;
    for (const auto& [name, page] : WritePages(ReadSources(folder), texts)) game.packed[name] = WithCrLf(page);

    game.packed["menu_style.mns"] = WithCrLf(AsText(ReadWholeFile(folder / "menu_style.mns")));

    std::vector<StringGroup> groups = ParseStringSource(AsText(ReadWholeFile(folder / "texts.strings")));
    const std::vector<StringItem> items = texts.Group().items;
    groups.front().items.insert(groups.front().items.end(), items.begin(), items.end());
    game.packed["menutxt.bin"] = EncodeStringTable(groups);
}

// tools/menus/menu_pages.cpp
#include <filesystem>

#include "tools/menus/menus.h"
#include "tools/menus/page_writer.h"
#include "tools/source_files.h"
#include "tools/text_source.h"

namespace {

namespace fs = std::filesystem;

void AddSources(const GameFiles& game, const fs::path& folder, std::map<std::string, PageFile>& files) {
    for (const fs::path& file : SourcesIn(game, folder, ".pages")) {
        const std::string name = file.stem().string() + ".mnu";
        files[name] = {name, ReadPageSource(ReadPlainText(file), file.filename())};
    }
}

void WriteInto(std::map<std::string, Bytes>& archive, const std::map<std::string, PageFile>& files,
               std::vector<StringGroup> groups) {
    MenuTexts texts;
    std::vector<PageFile> pages;
    for (const auto& [name, file] : files) pages.push_back(file);
    for (const auto& [name, page] : WritePages(pages, texts)) archive[name] = WithCrLf(page);

    const std::vector<StringItem> items = texts.Group().items;
    groups.front().items.insert(groups.front().items.end(), items.begin(), items.end());
    archive["menutxt.bin"] = EncodeStringTable(groups);
}

}  // namespace

void BuildMenuPages(GameFiles& game) {
    const fs::path folder = fs::path(game.source_folder) / "menus";
    const std::vector<StringGroup> texts = ParseStringSource(ReadPlainText(folder / "texts.strings"));
    std::map<std::string, PageFile> files;
    AddSources(game, "menus", files);
    WriteInto(game.packed, files, texts);
    game.packed["menu_style.mns"] = WithCrLf(ReadPlainText(folder / "menu_style.mns"));

    // All pages share one table of texts, so an expansion that has one of its own gets them all.
    for (auto& [name, archive] : game.expansions) {
        const fs::path own = "expansions/" + name;
        if (SourcesIn(game, own, ".pages").empty()) continue;
        std::map<std::string, PageFile> with_own = files;
        AddSources(game, own, with_own);
        WriteInto(archive, with_own, texts);
    }
}

// The sample game's pages as the browser will find them: no window that it can't build, no text without words, no
// button that leads nowhere, no picture that is not there.
#include <gtest/gtest.h>

#include <regex>
#include <set>

#include "browser/markup/markup.h"
#include "browser/window_messages.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "tests/support/scratch_folder.h"

namespace {

constexpr const char* kPages[] = {"main.mnu",   "lan.mnu",    "pre.mnu",     "game.mnu", "stat.mnu",
                                  "player.mnu", "weapon.mnu", "vehicle.mnu", "cmap.mnu", "death.mnu"};

std::string ReadText(const std::string& file) {
    const MemBytes bytes = file_Load(file);
    return std::string(AsText(bytes));
}

std::string NameOf(const MarkupNode& window) {
    const MarkupAttr* name = window.Attribute("NAME");
    return name ? name->Value() : "";
}

void ForEachNode(const MarkupNode& node, const std::function<void(const MarkupNode&)>& visit) {
    visit(node);
    for (const MarkupNode* child : node.children) ForEachNode(*child, visit);
}

struct Screens {
    std::map<std::string, std::set<std::string>> windows;  // by screen
    std::vector<MarkupTree> pages;
};

Screens ReadScreens() {
    Screens screens;
    for (const char* file : kPages) {
        if (!file_Exists(file)) continue;
        screens.pages.push_back(markup_ParseToTree(AsBytes(ReadText(file))).value());
        for (const MarkupNode* screen : screens.pages.back().roots) {
            std::set<std::string>& names = screens.windows[screen->Child("NAME")->Text()];
            ForEachNode(*screen, [&](const MarkupNode& node) {
                if (!node.Is("WINDOW")) return;
                EXPECT_TRUE(node.Attribute("TYPE") && !node.children.empty()) << NameOf(node);
                EXPECT_TRUE(names.insert(NameOf(node)).second) << "twice on a screen: " << NameOf(node);
            });
        }
    }
    return screens;
}

TEST(SamplePages, EveryTextHasWordsAndEveryActionATarget) {
    const SampleGame game;
    const auto texts = text_LoadResourceKeep("menutxt.bin");
    const Screens screens = ReadScreens();
    for (const MarkupTree& page : screens.pages) {
        for (const MarkupNode* screen : page.roots) {
            const std::set<std::string>& names = screens.windows.at(screen->Child("NAME")->Text());
            ForEachNode(*screen, [&](const MarkupNode& node) {
                const MarkupAttr* type = node.Attribute("TYPE");
                const std::string text = node.text ? node.Text() : "";
                if (!type) return;
                if (type->Value() == "ID") {
                    EXPECT_TRUE(text_Find(texts.get(), "menu", text)) << text;
                }
                if (!node.Is("ACTION")) return;
                if (type->Value() == "WINDOW") {
                    EXPECT_TRUE(names.contains(text)) << text;
                }
                if (type->Value() == "SCREEN") {
                    EXPECT_TRUE(screens.windows.contains(text)) << text;
                }
            });
        }
    }
}

TEST(SamplePages, TheFilesThatTheyNameAreThere) {
    const SampleGame game;
    std::string all = ReadText("menu_style.mns");
    for (const char* file : kPages) all += file_Exists(file) ? ReadText(file) : "";
    const std::regex name(">([A-Za-z0-9_]+\\.(tga|pcx|png|fnt|lwf|bin))<");
    std::set<std::string> files;
    for (std::sregex_iterator found(all.begin(), all.end(), name), end; found != end; ++found)
        files.insert((*found)[1]);
    EXPECT_GT(files.size(), 10u);
    for (const std::string& file : files) EXPECT_TRUE(file_Exists(file)) << file;
}

bool IsOfType(const MarkupNode& node, std::initializer_list<const char*> types) {
    const MarkupAttr* type = node.Is("WINDOW") ? node.Attribute("TYPE") : nullptr;
    return type && std::ranges::count(types, type->Value()) != 0;
}

bool HasCombo(const MarkupNode& window) {
    bool has = false;
    ForEachNode(window, [&](const MarkupNode& node) { has |= IsOfType(node, {"COMBOBOX"}); });
    return has;
}

WndRect PlaceOf(const MarkupNode& window) {
    const MarkupNode* place = window.Child("POSITION");
    const auto side = [&](const char* name) { return place ? sys_ParseInt(place->Child(name)->Text()) : 0; };
    return {side("LEFT"), side("TOP"), side("RIGHT"), side("BOTTOM")};
}

// A combo box that opens brings all that it stands in to the front. A button there could not be clicked any more.
TEST(SamplePages, NothingToClickLiesWhereAComboBoxComesToTheFront) {
    const SampleGame game;
    int panels = 0;
    const Screens screens = ReadScreens();
    const auto check = [&](const MarkupNode& parent) {
        for (const MarkupNode* panel : parent.children) {
            if (!IsOfType(*panel, {"PANEL"}) || !HasCombo(*panel)) continue;
            ++panels;
            const WndRect area = PlaceOf(*panel);
            for (const MarkupNode* other : parent.children) {
                if (!other->Is("WINDOW") || IsOfType(*other, {"PANEL", "STATIC"})) continue;
                const WndRect place = PlaceOf(*other);
                EXPECT_TRUE(place.right <= area.left || place.left >= area.right || place.bottom <= area.top ||
                            place.top >= area.bottom)
                    << NameOf(*panel) << " covers " << NameOf(*other);
            }
        }
    };
    for (const MarkupTree& page : screens.pages) {
        for (const MarkupNode* screen : page.roots) ForEachNode(*screen, check);
    }
    EXPECT_GT(panels, 6);
}

}  // namespace

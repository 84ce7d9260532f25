// What a developer writes in data/menus becomes pages that the browser can read, and his slips are named.
#include "tools/menus/page_writer.h"

#include <gmock/gmock.h>

#include "browser/appearance.h"
#include "browser/markup/markup.h"
#include "tests/support/scratch_folder.h"
#include "tools/menus/menus.h"
#include "tools/source_files.h"

namespace {

struct Written {
    MarkupTree tree;
    MenuTexts texts;
};

Written Write(std::string_view source) {
    Written written;
    const auto pages = WritePages({{"a.mnu", ReadPageSource(source, "a.pages")}}, written.texts);
    written.tree = markup_ParseToTree(AsBytes(pages.at("a.mnu"))).value();
    return written;
}

const MarkupNode* FindWindow(const MarkupNode& node, std::string_view name) {
    const MarkupAttr* its_name = node.Attribute("NAME");
    if (node.Is("WINDOW") && its_name && its_name->Value() == name) return &node;
    for (const MarkupNode* child : node.children) {
        if (const MarkupNode* found = FindWindow(*child, name)) return found;
    }
    return nullptr;
}

std::string Edge(const MarkupNode* window, std::string_view edge) {
    return window->Child("POSITION")->Child(edge)->Text();
}

TEST(PageWriter, RowsStandOneBelowTheOtherWithTheirLabelsBesideThem) {
    const Written page = Write(
        "screen HOME\n"
        "    rows 10 20 300 step 30 label 100\n"
        "        edit FIRST \"First name\"\n"
        "        edit SECOND \"Second\"\n");
    const MarkupNode& screen = *page.tree.roots.at(0);
    EXPECT_EQ(Edge(FindWindow(screen, "FIRST"), "LEFT"), "110");
    EXPECT_EQ(Edge(FindWindow(screen, "SECOND"), "TOP"), "50");
    EXPECT_EQ(Edge(FindWindow(screen, "FIRST_L"), "LEFT"), "10");
}

TEST(PageWriter, ACheckBoxHasRoomForItsTextWhereverItStands) {
    const Written page = Write(
        "screen HOME\n"
        "    check NEWS \"Send me news\" 10 20 200 36\n"
        "    rows 10 40 300\n"
        "        toggle LIGHTS \"Lights\"\n");
    const MarkupNode& screen = *page.tree.roots.at(0);
    EXPECT_EQ(Edge(FindWindow(screen, "NEWS"), "RIGHT"), "26");
    EXPECT_EQ(FindWindow(screen, "NEWS")->Child("STRING")->Text(), "NEWS");
    EXPECT_EQ(Edge(FindWindow(screen, "LIGHTS"), "RIGHT"), "300");
}

// Or the title's entries would reach into their neighbours.
TEST(PageWriter, ACentredTextHasAsMuchRoomOnEitherSide) {
    const Written page = Write("screen HOME\n    entry PLAY \"Play\" 0 0 200 30 centre\n");
    WndLayout layout;
    for (const MarkupAttr& attribute : FindWindow(*page.tree.roots.at(0), "PLAY")->Child("STRING")->attributes)
        layout.Read(attribute);
    EXPECT_EQ(layout.Place({0, 0, 200, 30}, {100, 10}).x, 50);
}

TEST(PageWriter, ATabShowsItsOwnWindowAndHidesThoseOfTheOthers) {
    const Written page = Write(
        "screen HOME\n"
        "    tab A \"a\" 0 0 9 9 opens ONE\n"
        "    tab B \"b\" 9 0 18 9 opens TWO\n"
        "    box ONE 0 9 18 18\n"
        "    box TWO 0 9 18 18 hidden\n");
    std::string actions;
    for (const MarkupNode* child : FindWindow(*page.tree.roots.at(0), "B")->children) {
        if (child->Is("ACTION")) actions += child->Attribute("STATE")->Value() + " " + child->Text() + "; ";
    }
    EXPECT_EQ(actions, "SHOW TWO; HIDE ONE; ");
}

TEST(PageWriter, OneNameMaySayAnotherThingOnAnotherScreen) {
    const Written page = Write(
        "screen ONE\n    button BACK \"Back\" 0 0 9 9\n"
        "screen TWO\n    button BACK \"Cancel\" 0 0 9 9\n"
        "screen THREE\n    button BACK \"Back\" 0 0 9 9\n");
    const auto key = [&](int screen) {
        return FindWindow(*page.tree.roots.at(screen), "BACK")->Child("STRING")->Text();
    };
    EXPECT_EQ(key(0), "BACK");
    EXPECT_EQ(key(1), "TWO.BACK");
    EXPECT_EQ(key(2), "BACK");
}

TEST(PageWriter, NamesTheLineOfASlip) {
    const struct {
        const char* line;
        const char* problem;
    } cases[] = {
        {"buton OK 0 0 9 9", "no such kind"},
        {"button OK 0 0 9", "needs left"},
        {"button OK 9 0 9 9", "no size"},
        {"button OK 0 0 9 9 -> NOWHERE", "no screen NOWHERE"},
        {"button HOME 0 0 9 9", "of that name"},
        {"use NOTHING", "no such piece"},
        {"button OK 0 0 9 9 max x", "x is no number"},
        {"rows 1 2", "needs left, top and right"},
        {"button OK 0 0 9 9 center", "has no use for center"},
        {"box HALL \"Hall\" 0 0 9 9", "has no use for Hall"},
    };
    for (const auto& slip : cases) {
        try {
            Write("screen HOME\n    " + std::string(slip.line) + "\n");
            ADD_FAILURE() << slip.line;
        } catch (const std::runtime_error& error) {
            EXPECT_NE(std::string(error.what()).find("a.pages, line 2"), std::string::npos) << error.what();
            EXPECT_NE(std::string(error.what()).find(slip.problem), std::string::npos) << error.what();
        }
    }
}

TEST(PageWriter, AnExpansionHasPagesOfItsOwn) {
    const ScratchFolder folder;
    folder.PutText("data/menus/menu_style.mns", "");
    folder.PutText("data/menus/texts.strings", "[menu]\n");
    folder.PutText("data/menus/main.pages", "screen MAIN\n    label NAME \"Summer\" 0 0 9 9\n");
    folder.PutText("data/expansions/north/main.pages", "screen MAIN\n    label NAME \"Winter\" 0 0 9 9\n");
    GameFiles game{"data"};
    AddSourceFiles(game);
    BuildMenuPages(game);
    EXPECT_THAT(AsText(game.packed.at("menutxt.bin")), testing::HasSubstr("Summer"));
    EXPECT_THAT(AsText(game.expansions.at("north").at("menutxt.bin")), testing::HasSubstr("Winter"));
    EXPECT_TRUE(game.expansions.at("north").contains("main.mnu"));
}

}  // namespace

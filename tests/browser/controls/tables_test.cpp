// Tables. The font's characters are 8 x 12 and advance by 10.
#include <gmock/gmock.h>

#include "browser/controls/table.h"
#include "core/text/text.h"
#include "tests/support/page_player.h"
#include "tests/support/test_font.h"

namespace {

std::string Table(const std::string& columns, const std::string& rows = "",
                  const std::string& position = At(0, 0, 400, 72)) {
    return "<WINDOW TYPE=TABLE NAME=table>" + position + columns + rows + "</WINDOW>";
}

std::string Header(int column, const std::string& title, const std::string& attributes = "") {
    return text_Format("<HEADER JUSTIFY=LEFT VJUSTIFY=TOP %s COLUMN=%d>%s</HEADER>", {attributes, column, title});
}

// "ann,12;bob,-3" makes two rows of two cells; a "-" leaves a cell without a text.
void Fill(_TableWnd& table, std::string_view rows) {
    while (!rows.empty()) {
        std::string_view row = rows.substr(0, rows.find(';'));
        rows.remove_prefix(std::min(row.size() + 1, rows.size()));
        const int index = table.AddRow({}, table.GetRowCount());
        for (int column = 0; column < table.GetColumnCount(); ++column) {
            const std::string_view cell = row.substr(0, row.find(','));
            row.remove_prefix(std::min(cell.size() + 1, row.size()));
            if (cell != "-") table.SetCellText(index, cell, column);
        }
    }
}

// The rows by the number under which they were added.
std::string Order(const _TableWnd& table) {
    std::string order;
    for (int row = 0; row < table.GetRowCount(); ++row) {
        if (table.IsRowShown(row)) order += std::to_string(table.GetRowValue(row));
    }
    return order;
}

// Where each character of a frame stands: "10,22:a ".
std::string Glyphs(PagePlayer& page) {
    page.Drawn();
    std::string glyphs;
    for (const test::DrawnGlyph& glyph : test::DrawnGlyphs(page.glib.calls)) {
        glyphs += text_Format("%d,%d:%c ", {int(glyph.at.x), int(glyph.at.y), glyph.character});
    }
    return glyphs;
}

const std::string kTwoColumns =
    "<COLUMN COUNT=2>" + Header(0, "name", "WIDTH=100") + Header(1, "ping", "SORT=1") + "</COLUMN>";

TEST(Table, IsSortedByClicksOnItsTitles) {
    PagePlayer page(Table(kTwoColumns));
    auto& table = page.Get<_TableWnd>("table");
    Fill(table, "bob,12;Ann,-3;cid,x;ann,;eve,2147483647");
    const struct {
        GPoint click;
        std::string_view order;
    } cases[] = {
        {{150, 5}, "13042"},  // numbers, an empty cell is 0, and words come last
        {{150, 5}, "24031"},  // the other way round
        {{50, 5}, "42013"},   // by name, those of one name by the ping; all directions have turned each time
        {{250, 5}, "42013"},  // beside the titles
    };
    for (const auto& c : cases) {
        page.Click(c.click);
        EXPECT_EQ(Order(table), c.order) << c.click.x;
    }
}

// The times of a game's results: " 2:05" is no number.
TEST(Table, SortsACellByTheNumberThatItsTextStandsFor) {
    PagePlayer page(Table(kTwoColumns));
    auto& table = page.Get<_TableWnd>("table");
    Fill(table, "a, 2:50;b, 8:20;c,11:00;d, 2:05");
    for (const auto& [row, seconds] : {std::pair{0, 170}, {1, 500}, {2, 660}, {3, 125}})
        table.SetCellNumber(row, 1, seconds);
    page.Click({150, 5});
    EXPECT_EQ(Order(table), "3012");
}

TEST(Table, LeavesOutWhatItsFiltersLeaveOut) {
    PagePlayer page(Table(kTwoColumns));
    auto& table = page.Get<_TableWnd>("table");
    Fill(table, "bob,11;ann,10;bill,3;-,-");
    table.AddFilterNumber(10, _WindowAction::kGreaterEqual, 1);
    EXPECT_EQ(Order(table), "01");
    table.AddFilterPattern("b*", 0);
    EXPECT_EQ(Order(table), "0");
    table.ClearFilters(1);
    EXPECT_EQ(Order(table), "02");
    table.AddFilterNumber(0, _WindowAction::kLess, 99);
    table.ClearFilters(-1);
    EXPECT_EQ(Order(table), "0123");
    page.Drawn();
    EXPECT_FALSE(page.Get("TABLEWND_SCROLL").IsVisible());
    Fill(table, "a,1;b,2;c,3;d,4");
    table.AddFilterPattern("a*", 0);
    table.ClearFilters(-1);
    page.Drawn();
    EXPECT_TRUE(page.Get("TABLEWND_SCROLL").IsVisible()) << "else the last rows are out of reach";
}

TEST(Table, ShowsItsRowsUnderTheirTitlesAndOnASecondLineWhereTheyAreTooWide) {
    const std::string body =
        "<BODY JUSTIFY=LEFT VJUSTIFY=TOP COLUMN=0></BODY><BODY JUSTIFY=LEFT VJUSTIFY=TOP COLUMN=1></BODY>";
    const std::string rows =
        "<ITEMS><ROW><ITEM VALUE=7>a</ITEM><ITEM COLUMN=1>b</ITEM></ROW><ROW><ITEM>c</ITEM><ITEM "
        "COLUMN=1>d</ITEM></ROW>"
        "<ROW><ITEM>e</ITEM></ROW></ITEMS>";
    PagePlayer page(
        Table("<COLUMN COUNT=2 SPACING=5>" + Header(0, "x", "WIDTH=50") + Header(1, "y") + body + "</COLUMN>", rows,
              At(10, 10, 210, 46)));
    auto& table = page.Get<_TableWnd>("table");
    EXPECT_EQ(Glyphs(page), "10,10:x 65,10:y 10,22:a 65,22:b 10,34:c 65,34:d ");
    EXPECT_EQ(table.GetRowValue(0), 7);
    page.Click({200, 43});  // the bar's lower arrow
    EXPECT_EQ(Glyphs(page), "10,10:x 65,10:y 10,22:c 65,22:d 10,34:e ");
    table.AddRow("f");
    EXPECT_EQ(Glyphs(page), "10,10:x 65,10:y 10,22:a 65,22:b 10,34:c 65,34:d ") << "from the first row again";

    table.SetColumn(1, false, 180, "wide", {});
    table.DeleteRow(-1);
    Fill(table, "f,g");
    EXPECT_EQ(page.Drawn(), "10,10:x|10,22:f|10,34:g") << "the second title has no room";
    page.Click({100, 40});
    EXPECT_EQ(table.GetSelectedRow(), 0);
}

TEST(Table, IsNotSortedByATitleBehindOneThatHasNoRoom) {
    PagePlayer page(Table("<COLUMN COUNT=4>" + Header(0, "a", "WIDTH=100") + Header(1, "b", "WIDTH=0") +
                          Header(2, "c", "WIDTH=350") + Header(3, "d", "WIDTH=50") + "</COLUMN>"));
    auto& table = page.Get<_TableWnd>("table");
    Fill(table, "2,,,1;1,,,2;3,,,0");
    EXPECT_THAT(page.Drawn(), testing::StartsWith("0,0:ad|"));
    page.Click({110, 5});
    EXPECT_EQ(Order(table), "012");
    page.Click({50, 5});
    EXPECT_EQ(Order(table), "102");
}

TEST(Table, KeepsItsCellsFromTheEdgeWhenAColumnIsDefinedAnew) {
    PagePlayer page(Table("<COLUMN COUNT=1>" + Header(0, "x") + "<BODY JUSTIFY=6 COLUMN=0></BODY></COLUMN>"));
    auto& table = page.Get<_TableWnd>("table");
    table.SetColumn(0, false, 100, "y", {});
    Fill(table, "a");
    EXPECT_EQ(Glyphs(page), "0,0:y 6,12:a ");
}

TEST(Table, LetsItsPageDrawAColumn) {
    PagePlayer page(Table("<COLUMN COUNT=2>" + Header(0, "a", "WIDTH=50") + Header(1, "b") +
                          "<BODY CUSTOM_DRAW COLUMN=1></BODY></COLUMN>"));
    auto& table = page.Get<_TableWnd>("table");
    Fill(table, "x,y");
    table.SetCellValue(0, 1, 9);
    static std::string cells;
    const WndHandler draw = [](WndCode code, const WndMsg& message, intptr_t table) {
        if (code != kWndDrawCell) return;
        const CellMsg& cell = static_cast<const CellMsg&>(message);
        cells += text_Format("%d,%d=%d at %d,%d ",
                             {cell.row, cell.column, int(cell.value), cell.pixels.left, cell.pixels.top});
        reinterpret_cast<_TableWnd*>(table)->DrawCell(cell.row, cell.column, _TableWnd::kContent);
    };
    page->AddHandler("page", "table", WndMask(kWndDrawCell), draw, reinterpret_cast<intptr_t>(&table));
    cells.clear();
    EXPECT_EQ(Glyphs(page), "0,0:a 50,0:b 0,12:x 71,12:y ");
    EXPECT_EQ(cells, "-1,1=0 at 50,0 0,1=9 at 50,12 ");
}

// COLUMN, COUNT and the sort keys come from pages of the network.
TEST(Table, IgnoresNumbersOutOfRange) {
    PagePlayer page(Table("<COLUMN COUNT=3>" + Header(2, "c", "PRIMARY_SORT") + "</COLUMN><COLUMN COUNT=2>" +
                              Header(-1, "x", "SECONDARY_SORT") + Header(1000000, "x", "TERTIARY_SORT") +
                              "<BODY COLUMN=77></BODY><SUBST COLUMN=-5 VALUE=x>y</SUBST></COLUMN>"
                              "<COLUMN COUNT=2000000000></COLUMN><MIN_ITEM_HEIGHT>0</MIN_ITEM_HEIGHT>",
                          "<ITEMS><ROW><ITEM COLUMN=9>a</ITEM><ITEM COLUMN=-9>b</ITEM></ROW></ITEMS>"),
                    {.origin = PageOrigin::kRemote});
    auto& table = page.Get<_TableWnd>("table");
    EXPECT_EQ(table.GetColumnCount(), 2);
    Fill(table, "b,1;a,2");
    table.SortByColumn(-1);
    table.SortByColumn(9);
    EXPECT_EQ(table.GetRowCount(), 3);
    page.Drawn();
    page.Click({20, 20});
    page.Click({20, 5});
}

}  // namespace

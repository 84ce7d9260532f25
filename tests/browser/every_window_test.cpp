// One page with every class of window, worked as a player does it, on a small and on a large display.
#include <gmock/gmock.h>

#include "browser/controls/check_box.h"
#include "browser/controls/combo_box.h"
#include "browser/controls/edit.h"
#include "browser/controls/list.h"
#include "browser/controls/radio.h"
#include "browser/controls/scroll_bar.h"
#include "browser/controls/server_table.h"
#include "browser/controls/spin_list.h"
#include "browser/controls/table.h"
#include "platform/keys.h"
#include "tests/support/damage.h"
#include "tests/support/page_player.h"
#include "tools/picture.h"

namespace {

std::string Window(const std::string& type_and_name, const std::string& inside) {
    return "<WINDOW TYPE=" + type_and_name + ">" + inside + "</WINDOW>\n";
}

std::string Text(const std::string& text) { return "<STRING VJUSTIFY=CENTER JUSTIFY=CENTER>" + text + "</STRING>"; }

std::string Items(std::initializer_list<const char*> items, int row_height = 18) {
    std::string out = "<ITEMS JUSTIFY=LEFT JUSTIFY=6>%ITEMS%";
    int value = 0;
    for (const char* item : items) out += "<ITEM VALUE=" + std::to_string(value++) + ">" + item + "</ITEM>";
    return out + "</ITEMS><MIN_ITEM_HEIGHT>" + std::to_string(row_height) + "</MIN_ITEM_HEIGHT>";
}

std::string ScrollBar(int width, int height) {
    return "<SCROLLBAR>" + At(width - 12, 0, width, height) + "%BAR%</SCROLLBAR>";
}

std::string EveryWindow() {
    const std::string columns =
        "<COLUMN COUNT=2><HEADER COLUMN=0 WIDTH=130>Island</HEADER><HEADER COLUMN=1 WIDTH=90 SORT=1>Height</HEADER>"
        "</COLUMN>";
    const std::string rows =
        "<ITEMS>%ITEMS%<ROW><ITEM COLUMN=0>Skerry</ITEM><ITEM COLUMN=1>120</ITEM></ROW><ROW><ITEM COLUMN=0>Holm</ITEM>"
        "<ITEM COLUMN=1>9</ITEM></ROW><ROW><ITEM COLUMN=0>Ness</ITEM><ITEM COLUMN=1>45</ITEM></ROW></ITEMS>"
        "<MIN_ITEM_HEIGHT>18</MIN_ITEM_HEIGHT>";
    return "%PAGE%<APPEARANCE TYPE=COLOR STATE=DEFAULT>FF1C2833</APPEARANCE>" +
           Window("STATIC NAME=title", At(20, 8, 400, 32) + "%HEADING%<STRING>Every window there is</STRING>") +
           // The left column
           Window("BUTTON NAME=button",
                  At(20, 40, 180, 66) + "%BUTTON%" +
                      "<STRING TYPE=ID VJUSTIFY=CENTER JUSTIFY=CENTER>Sa{hot}ve</STRING>" +
                      "<TOGGLE_STRING>Saved</TOGGLE_STRING><ACTION TYPE=WINDOW STATE=HIDE TOGGLE>title</ACTION>") +
           Window("CHECKBOX NAME=check", At(20, 80, 36, 96) + "%CHECK%<STRING VJUSTIFY=CENTER>Invert</STRING>") +
           Window("RADIO NAME=radio1", At(20, 110, 70, 130) + "%TAB%<GROUP>1</GROUP>" + Text("Low")) +
           Window("RADIO NAME=radio2", At(75, 110, 125, 130) + "%TAB%<GROUP>1</GROUP>" + Text("High")) +
           Window("RADIOEDIT NAME=other", At(130, 110, 210, 130) + "%TAB%<GROUP>1</GROUP>" + Text("Other")) +
           Window("SPINLIST NAME=spin", At(20, 140, 200, 160) + "%FIELD%" + Items({"Morning", "Noon", "Night"}) +
                                            "<SPINUP>" + At(160, 0, 180, 10) + "%FIELD%</SPINUP><SPINDOWN>" +
                                            At(160, 10, 180, 20) + "%FIELD%</SPINDOWN>") +
           Window("EDIT NAME=edit MAXLEN=12", At(20, 200, 200, 220) + "%FIELD%<ACTION TYPE=TAB>lines</ACTION>") +
           Window("MULTILINE_EDIT NAME=lines", At(20, 230, 200, 300) + "%FIELD%" + ScrollBar(180, 70)) +
           Window("SCROLL NAME=scroll", At(20, 310, 200, 326) + "%SLIDER%<ORIENTATION>HORIZONTAL</ORIENTATION>") +
           Window("MARQUEE_WND NAME=credits", At(20, 340, 200, 580) + "%LIST%<DATASOURCE>credits.txt</DATASOURCE>") +
           // The middle
           Window("LIST NAME=list", At(220, 40, 420, 130) + "%LIST%" + ScrollBar(200, 90) +
                                        Items({"Rifle", "Carbine", "Marksman", "Shotgun", "Launcher", "Pistol"})) +
           Window("TABLE NAME=table", At(220, 140, 460, 240) + "%LIST%" + columns + rows) +
           Window("LAN_LIST NAME=lan", At(220, 250, 420, 320) + "%LIST%" + Items({}) + "<JOIN_BUTTON>" +
                                           At(0, 75, 90, 95) + "%BUTTON%" + Text("Join") + "</JOIN_BUTTON>" +
                                           "<SEARCH_BUTTON>" + At(100, 75, 190, 95) + "%BUTTON%" + Text("Search") +
                                           "</SEARCH_BUTTON>") +
           // The right
           Window("GLB_TABLE NAME=servers", At(480, 40, 780, 300) + "<GLB_TABLE>" + At(0, 0, 300, 200) + "%LIST%" +
                                                "<COLUMN COUNT=2><HEADER FIELD=Name WIDTH=180 COLUMN=0>Server</HEADER>"
                                                "<HEADER FIELD=ping WIDTH=80 COLUMN=1>Ping</HEADER></COLUMN>"
                                                "</GLB_TABLE>") +
           Window("GOPHER NAME=gopher", At(220, 360, 460, 580) + "<TARGET>servers</TARGET><GOPHER_BACK>" +
                                            At(0, 190, 80, 210) + "%BUTTON%" + Text("Back") +
                                            "</GOPHER_BACK><FILTERS>" + "<CATEGORY><ITEM TARGET=servers>" +
                                            At(0, 0, 100, 20) + "All servers</ITEM></CATEGORY></FILTERS>") +
           Window("PANEL NAME=framed DRAW_FRAME", At(500, 340, 760, 540) +
                                                      "<FRAME><STENCIL SIZE=8>stencil.tga</STENCIL>"
                                                      "<BRUSH>brush.tga</BRUSH></FRAME>") +
           // It drops over what was made before it.
           Window("COMBOBOX NAME=combo", At(20, 170, 200, 190) + "%FIELD%<LIST_BOX>" + At(0, 20, 180, 80) + "%DROP%" +
                                             Items({"Isle", "Coast", "Ridge"}) + "</LIST_BOX>");
}

void WorkEveryWindow(GSize display) {
    SCOPED_TRACE(display.width);
    PagePlayer page("", {.display = display, .for_pictures = true, .sample_game = true});
    page.folder->PutText("credits.txt",
                         "[ENV]\nSCROLL_RATE=0.5\nVERTICAL_SPACE=20\n[TEXT]\nTEXT=~CFFF0C88C\nTEXT=~JC\n"
                         "TEXT=Made_by,menubold\nTEXT=<CR>\nTEXT=Wind@_rain,menutext\n");
    // Four by four pieces, of which the first three lines are the border and the last of the first line the fill.
    page.folder->Put("stencil.tga", EncodeTga(Picture(32, 32).Paint([](int x, int y) {
                         const bool on_line = (x < 24 && (x < 2 || x >= 22)) || (y < 24 && (y < 2 || y >= 22));
                         return x >= 24 ? 0xFF303C48 : on_line ? 0xFF7F7F7F : 0x407F7F7F;
                     })));
    page.folder->Put(
        "brush.tga",
        EncodeTga(Picture(16, 16).Paint([](int x, int y) { return (x + y) % 16 < 8 ? 0xFFF0C88C : 0xFFB07C3C; })));
    ASSERT_TRUE(
        page->LoadPageText("<SCREEN><NAME>every</NAME>" + Window("PANEL NAME=every", EveryWindow()) + "</SCREEN>"));
    ASSERT_TRUE(page->SetScreen("every"));
    page.Frame(2);
    page.Save("every_" + std::to_string(display.width) + "_before");

    page.ClickOn("button");
    EXPECT_EQ(page.Get<_StaticWnd>("button").GetText(), "Saved");
    EXPECT_FALSE(page.Get("title").IsVisible());
    page.Type("v");
    page.Frame();
    EXPECT_TRUE(page.Get("title").IsVisible());
    page.ClickOn("check");
    EXPECT_EQ(page.Get<_CheckWnd>("check").IsChecked(), 1);
    page.ClickOn("radio1");
    page.ClickOn("radio2");
    EXPECT_EQ(page.Get<_RadioWnd>("radio1").IsChecked(), 0);
    EXPECT_EQ(page.Get<_RadioWnd>("radio2").IsChecked(), 1);
    page.ClickOn("SPINLISTWND_UP");
    EXPECT_NE(page.Get<_SpinListWnd>("spin").GetText(), "Morning");

    page.ClickOn("combo");
    page.Save("every_" + std::to_string(display.width) + "_open");
    page.Click({50, 219});
    EXPECT_EQ(page.Get<_ComboWnd>("combo").list.GetSelectedValue(), 1);

    page.ClickOn("edit");
    page.Type("Holmes");
    page.Key(kKeyBackspace);
    EXPECT_EQ(page.Get<_StaticWnd>("edit").GetText(), "Holme");
    page.Key(kKeyTab);
    page.Type("two words");
    EXPECT_EQ(page.Get<_StaticWnd>("lines").GetText(), "two words");
    page.Get<_ScrollWnd>("scroll").SetRange(0, 100);
    page.Click({190, 318});
    EXPECT_EQ(page.Get<_ScrollWnd>("scroll").GetPos(), 10);

    page.Click({260, 68});
    EXPECT_EQ(page.Get<_ListWnd>("list").GetSelectedIndex(), 1);
    page.Click({400, 150});  // the heights' title
    page.Click({250, 190});
    EXPECT_EQ(page.Get<_TableWnd>("table").GetCell(1, 0)->text, "Ness");
    EXPECT_TRUE(page.Get<_TableWnd>("table").IsRowSelected(1));

    page->SetLanSessions({{"Holm at noon", "7"}, {"Ness by night", "8"}});
    page.Click({250, 262});
    EXPECT_TRUE(page.Get("LANJOIN").IsEnabled());
    EXPECT_FALSE(page.Get("servers").IsVisible());
    page.ClickOn("GOPHER_BUTTON");
    EXPECT_TRUE(page.Get("servers").IsVisible());

    // A second click on a checked one shows its field.
    page.ClickOn("other");
    page.ClickOn("other");
    page.Type("75");
    page.Frame();
    page.Save("every_" + std::to_string(display.width) + "_after");
    page.ClickOn("edit");
    page.MoveTo({170, 120});
    EXPECT_EQ(page.Get<_RadioWnd>("RADIOEDIT_RADIO").GetText(), "Other75");
}

TEST(EveryWindow, IsWorkedOnDisplaysOfAnySize) {
    for (const GSize display : {GSize{640, 480}, GSize{1920, 1080}}) WorkEveryWindow(display);
}

TEST(EveryWindow, IsBuiltFromWhatIsLeftOfADamagedPage) {
    PagePlayer page("", {.sample_game = true});
    const std::string text = "<SCREEN><NAME>every</NAME>" + Window("PANEL NAME=every", EveryWindow()) + "</SCREEN>";
    const auto work = [&](const Bytes& damaged) {
        page->DeleteWindow("every", "every");
        page->LoadPageText(AsText(damaged), {}, PageOrigin::kRemote);
        page->SetScreen("every");
        page.Click({260, 68});
        page->Draw();
    };
    ForEachDamage(Bytes(text.begin(), text.end()), work, 101);
}

}  // namespace

// What every window of a page does with the mouse, the keys and its messages.
#include <gmock/gmock.h>

#include "browser/static_text.h"
#include "platform/keys.h"
#include "tests/support/page_player.h"

namespace {

std::string Button(const std::string& name, const std::string& position, const std::string& inside = "") {
    return "<WINDOW TYPE=BUTTON NAME=" + name + ">" + position + inside + "</WINDOW>";
}

std::string Look(const std::string& state, const std::string& color) {
    return "<APPEARANCE TYPE=COLOR STATE=" + state + ">" + color + "</APPEARANCE>";
}

TEST(PageWindow, IsClickedByAReleaseAfterAPressOnIt) {
    PagePlayer page(Button("a", At(10, 10, 50, 30)) + Button("b", At(60, 10, 100, 30)));
    page.MoveTo({49, 29});
    page.Press();
    page.Frame();
    EXPECT_EQ(page.Heard(), "");
    page.Release();
    page.Frame(3);
    EXPECT_EQ(page.Heard(), "a");

    page.MoveTo({50, 29});  // the right edge lies outside
    page.Press();
    page.Frame();
    page.Release();
    page.Frame();
    EXPECT_EQ(page.Heard(), "panel");

    page.MoveTo({20, 20});
    page.Press();
    page.Frame();
    page.MoveTo({70, 20});  // the button holds the mouse
    page.Frame();
    page.Release();
    page.Frame(2);
    EXPECT_EQ(page.Heard(), "");

    page.Click({70, 20});
    EXPECT_EQ(page.Heard(), "b") << "shorter than a frame";

    page.MoveTo({300, 300});
    page.Press();
    page.Frame();
    page.MoveTo({70, 20});
    page.Frame();
    page.Release();
    page.Frame(2);
    EXPECT_EQ(page.Heard(), "") << "pressed elsewhere";

    // A player who still holds the trigger when his menu opens must not leave the mission by letting go, nor one who
    // left it while he held a button down.
    for (const int frames : {0, 1}) {
        page.MoveTo({70, 20});
        page.Press();
        page.Frame(frames);
        page->SetScreen("page");
        page.Frame(2);
        page.Release();
        page.Frame(2);
        EXPECT_EQ(page.Heard(), "") << "pressed on another screen";
    }
}

// Who double-clicks "Accept" must not quit the game by the button that stands there on the title.
TEST(PageWindow, OfANewScreenIsNotPressedByASecondClickWhoseFirstHasBroughtItUp) {
    PagePlayer page(Button("toggles", At(10, 10, 50, 30), "<ACTION TYPE=WINDOW STATE=SHOW TOGGLE>pops</ACTION>") +
                    Button("pops", At(60, 10, 100, 30), "<ACTION TYPE=POP_SCREEN></ACTION>"));
    page.DoubleClick({20, 20});
    EXPECT_EQ(page.Heard(), "toggles toggles");
    EXPECT_TRUE(page.Get("pops").IsVisible());

    page->SetScreen("page", true);
    page.DoubleClick({70, 20});
    EXPECT_EQ(page.Heard(), "pops");
}

TEST(PageWindow, IsNotClickedWhileItIsHiddenDisabledOrBehindAModalWindow) {
    PagePlayer page(Button("a", At(10, 10, 50, 30)) + "<WINDOW TYPE=PANEL NAME=box HIDDEN>" + At(0, 0, 800, 600) +
                    "<WINDOW TYPE=PANEL NAME=question MODAL>" + At(100, 100, 200, 200) +
                    Button("yes", At(10, 10, 50, 30)) + "</WINDOW></WINDOW>");
    page.Get("a").Enable(false);
    page.Click({20, 20});
    EXPECT_EQ(page.Heard(), "");
    page.Get("a").Enable();
    page.Get("a").Show(false);
    page.Click({20, 20});
    EXPECT_EQ(page.Heard(), "panel");
    page.Get("a").Show();

    page.Get("box").Show();
    page.Drawn();
    page.Click({20, 20});
    EXPECT_EQ(page.Heard(), "");
    page.Click({120, 120});
    EXPECT_EQ(page.Heard(), "yes");

    // Hidden with its parent, it must not leave the page dead.
    page.Get("box").Show(false);
    page.Click({20, 20});
    EXPECT_EQ(page.Heard(), "a");
}

TEST(PageWindow, ShowsTheLookOfItsStateOrElseTheNormalOne) {
    PagePlayer page(Button("all", At(0, 0, 10, 10),
                           Look("DEFAULT", "FF000001") + Look("MOUSEOVER", "FF000002") + Look("SELECTED", "FF000003") +
                               Look("DISABLED", "FF000004")) +
                    Button("one", At(20, 0, 30, 10), Look("DEFAULT", "FF000005")) +
                    Button("over", At(40, 0, 50, 10), Look("MOUSEOVER", "FF000006")));
    EXPECT_EQ(page.Fills(), "0,0,10,10=FF000002 20,0,30,10=FF000005");
    page.Press();
    page.Frame();
    EXPECT_EQ(page.Fills(), "0,0,10,10=FF000003 20,0,30,10=FF000005");
    page.Release();
    page.Get("all").Enable(false);
    page.MoveTo({45, 5});
    page.Frame();
    EXPECT_EQ(page.Fills(), "0,0,10,10=FF000004 20,0,30,10=FF000005 40,0,50,10=FF000006");
    page.MoveTo({25, 5});
    page.Frame();
    EXPECT_EQ(page.Fills(), "0,0,10,10=FF000004 20,0,30,10=FF000005");
}

int g_heard;

TEST(PageWindow, TellsAListenerTheClassesThatItNames) {
    PagePlayer page(Button("a", At(0, 0, 50, 30)));
    const WndHandler count = [](WndCode, const WndMsg&, intptr_t digit) { g_heard += static_cast<int>(digit); };
    g_heard = 0;
    page->AddHandler("page", "a", WndMask(kWndActivate), count, 1);
    page->AddHandler("page", "a", WndMask(kWndLeftDown), count, 10);
    page.Click({20, 20});
    EXPECT_EQ(g_heard, 31) << "a move, a press and a release; and a click";

    page->AddHandler("page", "a", WndMask(kWndKeyDown), count, 10);  // the same one again: only the mask changes
    page.Click({20, 20});
    EXPECT_EQ(g_heard, 32);
}

// Letters must not come twice on a screen with two panels, nor a button that holds the mouse swap its text back.
TEST(PageWindow, HearsEachKeyAndEachPressOnceHoweverManyPanelsThereAre) {
    PagePlayer page(Button("a", At(0, 0, 50, 30), "<STRING>on</STRING><TOGGLE_STRING>off</TOGGLE_STRING>"));
    const std::string panel = "<WINDOW TYPE=PANEL NAME=more>" + At(0, 0, 800, 600) + "</WINDOW>";
    ASSERT_TRUE(page->LoadPageText("<SCREEN><NAME>two</NAME>" + panel + panel + "</SCREEN>"));
    page.Get("a").SetFocus();
    const WndHandler count = [](WndCode, const WndMsg&, intptr_t) { ++g_heard; };
    page->AddHandler("page", "a", WndMask(kWndChar), count);
    g_heard = 0;
    page.Type("xy");
    EXPECT_EQ(g_heard, 2);

    _Window::KillFocus();
    page.Click({20, 20});
    EXPECT_EQ(page.Get<_StaticWnd>("a").GetText(), "off");
    page.Click({20, 20});
    EXPECT_EQ(page.Get<_StaticWnd>("a").GetText(), "on");
}

TEST(PageWindow, RunsItsActionsFromTheLastOneOn) {
    PagePlayer page(Button("a", At(0, 0, 50, 30),
                           "<ACTION TYPE=WINDOW STATE=SHOW>b</ACTION><ACTION TYPE=WINDOW STATE=HIDE>b</ACTION>"
                           "<ACTION TYPE=WINDOW STATE=DISABLE TOGGLE>c</ACTION><ACTION TYPE=WINDOW>none</ACTION>") +
                    Button("b", At(100, 0, 150, 30)) + Button("c", At(200, 0, 250, 30)));
    page.Click({20, 20});
    EXPECT_TRUE(page.Get("b").IsVisible());
    EXPECT_FALSE(page.Get("c").IsEnabled());
    page.Click({20, 20});
    EXPECT_TRUE(page.Get("c").IsEnabled());
}

TEST(PageWindow, IsPressedByItsHotKeyUnlessSomebodyTypes) {
    PagePlayer page(Button("quit", At(0, 0, 50, 30), "<HOTKEY VIRTUAL>VK_ESCAPE</HOTKEY><HOTKEY>q</HOTKEY>") +
                    Button("other", At(0, 50, 50, 80)));
    const auto heard_after = [&](auto press) {
        press();
        page.Frame();
        return page.Heard();
    };
    EXPECT_EQ(heard_after([&] { page.Key(kKeyEscape); }), "quit");
    EXPECT_EQ(heard_after([&] { page.Type("Q"); }), "quit");
    EXPECT_EQ(heard_after([&] { page.Key('Q'); }), "");
    page.Get("other").SetFocus();
    EXPECT_EQ(heard_after([&] { page.Type("q"); }), "");
    _Window::KillFocus();
    page.Get("quit").Show(false);
    EXPECT_EQ(heard_after([&] { page.Type("q"); }), "");
}

// A page's handler may throw its own window away, or have all handlers installed anew.
TEST(PageWindow, MayBeDeletedFromWithinItsOwnMessage) {
    PagePlayer page(Button("a", At(0, 0, 50, 30), "<HOTKEY>q</HOTKEY><ACTION TYPE=WINDOW STATE=HIDE>b</ACTION>") +
                    Button("b", At(0, 50, 50, 80)));
    static PagePlayer* player;
    player = &page;
    const WndHandler delete_all = [](WndCode, const WndMsg&, intptr_t) {
        (*player)->InstallHandlers();
        (*player)->DeleteWindow("page", "panel");
    };
    page->AddHandler("page", "a", WndMask(kWndActivate), delete_all);
    page.Click({20, 20});
    EXPECT_EQ(page->FindWindow("page", "a"), nullptr);
    page.Type("q");
    page.Click({20, 20});
    EXPECT_EQ(page.Drawn(), "");
}

// A service's page may ask for the deletion of any window. Parts of another are not there by themselves.
TEST(PageWindow, KeepsItsPartsWhateverAPageDeletes) {
    PagePlayer page("<WINDOW TYPE=LAN_LIST NAME=games>" + At(0, 0, 50, 30) +
                    "</WINDOW><WINDOW TYPE=RADIOEDIT NAME=other><SOUND STATE=SELECTED>x.lwf</SOUND></WINDOW>");
    for (const char* part : {"LANJOIN", "LANSEARCH", "RADIOEDIT_EDIT", "RADIOEDIT_RADIO"}) {
        page->DeleteWindow("page", part);
        EXPECT_NE(page->FindWindow("page", part), nullptr) << part;
    }
}

TEST(PageWindow, GivesItsChildrenWhatTheyLack) {
    PagePlayer page("<WINDOW TYPE=PANEL NAME=outer>" + At(100, 50, 300, 250) + "<TEXT_RSRC>menu.bin</TEXT_RSRC>" +
                    Button("a", At(10, 20, 60, 40)) + "</WINDOW>");
    const _Window& window = page.Get("A");
    EXPECT_EQ(window.ScreenRect(), (WndRect{110, 70, 160, 90}));
    EXPECT_EQ(window.GetTextResource(), "menu.bin");
    EXPECT_EQ(window.GetScreenName(), "page");
    EXPECT_EQ(window.GetColors().Of(WndState::kNormal), 0xFFE0E0E0);
    page.Get("A").MoveTo({0, 0});
    EXPECT_EQ(window.GetRect(), (WndRect{0, 0, 50, 20}));
}

TEST(PageWindow, StopsReadingAtABrokenElement) {
    PagePlayer page(Button("a", "<SOUND STATE=SELECTED>x.lwf</SOUND>" + At(1, 2, 3, 4)) + Button("b", At(5, 6, 7, 8)));
    EXPECT_EQ(page.Get("a").GetRect(), WndRect{});
    EXPECT_EQ(page.Get("b").GetRect(), (WndRect{5, 6, 7, 8}));
}

// Texts. The font's characters are 8 x 12 and advance by 10.

struct TextCase {
    std::string position;
    std::string string;
    std::string drawn;
};

TEST(PageText, StandsWhereThePageJustifiesIt) {
    const std::string box = At(100, 100, 200, 150);
    const TextCase cases[] = {
        {box, "<STRING>abc</STRING>", "100,100:abc"},
        {box, "<STRING JUSTIFY=CENTER VJUSTIFY=CENTER>abc</STRING>", "136,119:abc"},
        {box, "<STRING JUSTIFY=RIGHT VJUSTIFY=BOTTOM>abc</STRING>", "172,138:abc"},
        {box, "<STRING JUSTIFY=12 VJUSTIFY=-5>abc</STRING>", "112,95:abc"},
        {box, "<STRING>abcdefghijklmnop</STRING>", "100,100:abcdefghij"},
        {box, "<STRING EDGE=30>abcdefgh</STRING>", "100,100:abcd"},
        {box, "<STRING EDGE=50>abc</STRING>", ""},
        {box, "<STRING WRAP>abc def ghi</STRING>", "100,100:abc def|100,112:ghi"},
        // Where the page leaves a side out, the text gives it.
        {At(400, 10, 400, 0), "<STRING JUSTIFY=CENTER>abcde</STRING>", "376,10:abcde"},
        {At(400, 10, 0, 0), "<STRING>abc</STRING>", "400,10:abc"},
        {At(400, 0, 400, 50), "<STRING JUSTIFY=RIGHT VJUSTIFY=BOTTOM>abc</STRING>", "372,38:abc"},
    };
    for (const TextCase& c : cases) {
        PagePlayer page("<WINDOW TYPE=STATIC NAME=text>" + c.position + c.string + "</WINDOW>");
        EXPECT_EQ(page.Drawn(), c.drawn) << c.position << c.string;
    }
}

TEST(PageText, MarksItsHotLetter) {
    PagePlayer page(Button("a", At(0, 0, 200, 30), "<STRING TYPE=ID>Sa{hot}ve {hot}</STRING>"));
    EXPECT_EQ(page.Get<_StaticWnd>("a").GetText(), "Save {hot}");
    page.Type("V");
    page.Frame();
    EXPECT_EQ(page.Heard(), "a");

    page.Get<_StaticWnd>("a").SetText("{hot}New");
    page->RebuildHotkeys("page");
    page.Type("v");
    page.Frame();
    EXPECT_EQ(page.Heard(), "");
    page.Type("n");
    page.Frame();
    EXPECT_EQ(page.Heard(), "a");
}

TEST(PageText, GoesIntoItsForm) {
    PagePlayer page("<WINDOW TYPE=STATIC NAME=user FORM=1>" + At(0, 0, 9, 9) + "<STRING>a b&c</STRING></WINDOW>" +
                    "<WINDOW TYPE=STATIC NAME=other FORM=2>" + At(0, 0, 9, 9) + "</WINDOW>");
    std::string body;
    page.Get("panel").AppendFormData(1, body, true);
    EXPECT_EQ(body, "&user=a%20b%26c");
}

}  // namespace

// Pages, screens, the way back, and what the browser tells the game.
#include "browser/menu.h"

#include <gmock/gmock.h>

#include "browser/http/cache.h"
#include "browser/markup/defines.h"
#include "browser/page_template.h"
#include "browser/static_text.h"
#include "platform/time.h"
#include "tests/support/damage.h"
#include "tests/support/page_player.h"
#include "tests/support/web_server.h"

namespace {

std::string Screen(const std::string& name, const std::string& inside = "") {
    return "<SCREEN><WINDOW TYPE=PANEL NAME=" + name + ">" + At(0, 0, 800, 600) + inside + "</WINDOW><NAME>" + name +
           "</NAME><MUSICVAR>4\"</MUSICVAR></SCREEN>";
}

std::string Text(const std::string& name, const std::string& text) {
    return "<WINDOW TYPE=STATIC NAME=" + name + ">" + At(0, 0, 400, 20) + "<STRING>" + text + "</STRING></WINDOW>";
}

class Browser : public testing::Test {
protected:
    Browser() {
        const WndHandler hear = [](WndCode code, const WndMsg& message, intptr_t events) {
            std::string& list = *reinterpret_cast<std::string*>(events);
            list.append(std::to_string(code)).append(" ").append(message.name).append(",");
        };
        page->AddHandler({}, {}, kAllEvents, hear, reinterpret_cast<intptr_t>(&events_));
    }
    std::string Events() { return std::exchange(events_, {}); }

    std::string events_;
    PagePlayer page{""};
};

TEST_F(Browser, TellsTheGameOfItsScreens) {
    ASSERT_TRUE(page->LoadPageText(Screen("one") + Screen("two")));
    EXPECT_EQ(Events(), "3 one,3 two,");
    EXPECT_TRUE(page->SetScreen("ONE", true));
    EXPECT_FALSE(page->SetScreen("three"));
    EXPECT_TRUE(page->SetScreen("two", true));
    EXPECT_EQ(Events(), "6 page,5 one,6 one,5 two,");
    EXPECT_EQ(page->GetScreenMusicVar(), 4);
    page->LeaveScreen();
    EXPECT_EQ(Events(), "6 two,");
    EXPECT_EQ(page->GetScreenMusicVar(), std::nullopt);
}

TEST_F(Browser, FindsTheWayBackUpToAMark) {
    ASSERT_TRUE(page->LoadPageText(Screen("one") + Screen("two") + Screen("three")));
    page->SetScreen("one");
    page->SetScreen("two", true);
    page->PushHistoryMark();
    page->SetScreen("three");
    page->PopScreen();
    EXPECT_EQ(page->GetScreenName(), "three");
    page->PushHistory("one");
    page->PopToHistoryMark();
    EXPECT_EQ(page->GetScreenName(), "two");
    page->PopScreen();
    EXPECT_EQ(page->GetScreenName(), "one");
    page->PopScreen();
    EXPECT_EQ(page->GetScreenName(), "one");
}

TEST_F(Browser, BuildsAPageAgainOnlyWhenItHasChanged) {
    page.folder->PutText("a.mnu", Screen("one", Text("t", "old")));
    ASSERT_TRUE(page->LoadPage("a.mnu", "one"));
    page->Find<_StaticWnd>("one", "t")->SetText("typed");
    ASSERT_TRUE(page->LoadPage("a.mnu", "one"));
    EXPECT_EQ(page->Find<_StaticWnd>("one", "t")->GetText(), "typed");
    page.folder->PutText("style.mns", "COLOR FF0000");
    ASSERT_TRUE(page->LoadDefines("style.mns") && page->LoadPage("a.mnu", "one"));
    EXPECT_EQ(page->Find<_StaticWnd>("one", "t")->GetText(), "old") << "it may look otherwise now";
    page->Find<_StaticWnd>("one", "t")->SetText("typed");

    page.folder->PutText("a.mnu", "<SCREEN");
    EXPECT_FALSE(page->LoadPage("a.mnu", "one"));
    EXPECT_EQ(page->Find<_StaticWnd>("one", "t")->GetText(), "typed") << "a broken page takes nothing away";

    page.folder->PutText("a.mnu", Screen("one", Text("t", "new")));
    ASSERT_TRUE(page->LoadPage("a.mnu", "one"));
    EXPECT_EQ(page->Find<_StaticWnd>("one", "t")->GetText(), "new");
    EXPECT_FALSE(page->LoadPage("missing.mnu", "one"));
    EXPECT_EQ(page->Find<_ButtonWnd>("one", "t"), nullptr) << "another class is as good as missing";
}

TEST_F(Browser, ReachesWindowsThatAreMadeLater) {
    static int heard;
    heard = 0;
    const WndHandler count = [](WndCode, const WndMsg&, intptr_t) { ++heard; };
    page->AddHandler("one", "t", WndMask(kWndActivate), count);
    ASSERT_TRUE(page->LoadPageText(Screen("one", Text("t", "x"))));
    page->FindWindow("one", "t")->SendActivate();
    EXPECT_EQ(heard, 1);
    page->DeleteWindow("one", "t");
    ASSERT_TRUE(page->ReplaceWindow(Text("t", "y"), "one", "one", PageOrigin::kLocal));
    page->FindWindow("one", "t")->SendActivate();
    EXPECT_EQ(heard, 2);
}

TEST_F(Browser, PutsTemplatesIntoItsScreens) {
    ASSERT_TRUE(page->LoadPageText(Screen("one", Text("t", "old"))));
    page->SetScreen("one");
    Events();
    page.folder->PutText("t.mnx", "news { ACTION:REPLACE TYPE:WINDOW SCREEN:one NAME:t PARENT:one ACTIVATE:t\n" +
                                      Text("t", "@X@!") +
                                      "} {ACTIVATE:none} { ACTION:REPLACE SCREEN:one } { ACTIVATE:one }");
    page->AddHandler(
        "one", {}, WndMask(kWndActivate),
        [](WndCode, const WndMsg& message, intptr_t events) {
            reinterpret_cast<std::string*>(events)->append("click ").append(message.name).append(",");
        },
        reinterpret_cast<intptr_t>(&events_));
    const std::string said = "@X@ %TITLE% <3</STRING> &amp;";  // by a host
    const NamedValue texts[] = {{"", "endless"}, {"@X@", said}};
    page.folder->PutText("style.mns", "TITLE Captain");
    ASSERT_TRUE(page->LoadDefines("style.mns"));
    ASSERT_TRUE(page->LoadDataFile("t.mnx", texts));
    EXPECT_EQ(page->Find<_StaticWnd>({}, "t")->GetText(), said + "!");
    EXPECT_EQ(Events(), "14 t,14 t,click t,") << "the block without a TYPE ends it";
}

// What anybody on the way may have written names no files, and deletes no part of a window.
TEST_F(Browser, KeepsRemotePagesAwayFromFiles) {
    const std::string files =
        "<WINDOW TYPE=BUTTON NAME=t><TEXT_RSRC>../a.bin</TEXT_RSRC><ACTION TYPE=SCREEN FILE=c:a.mnu>x</ACTION>"
        "<ACTION TYPE=MNX>/etc/a</ACTION><ACTION TYPE=SCREEN FILE=a.mnu>x</ACTION></WINDOW>";
    for (const PageOrigin origin : {PageOrigin::kLocal, PageOrigin::kRemote}) {
        ASSERT_TRUE(page->ReplaceWindow(files, "page", "panel", origin));
        const _Window& window = *page->FindWindow("page", "t");
        const bool local = origin == PageOrigin::kLocal;
        EXPECT_EQ(window.GetTextResource(), local ? "../a.bin" : "");
        EXPECT_EQ(window.GetActions()[0].file, "a.mnu");
        EXPECT_EQ(window.GetActions()[1].text, local ? "/etc/a" : "");
        EXPECT_EQ(window.GetActions()[2].file, local ? "c:a.mnu" : "");
        page->DeleteWindow("page", "t");
    }
}

// What breaks without it: the online service's error page comes up over the options, or over a game.
TEST_F(Browser, HearsNoAnswerThatComesAfterThePlayerHasLeft) {
    WebServer server([](const std::string& request) {
        return request.starts_with("GET /late") ? "HTTP/1.0 500 Error\r\n\r\n"
                                                : "HTTP/1.0 200 OK\r\n\r\n<TITLE>[NK=1]</TITLE>";
    });
    server.bytes_at_once = 0;
    page->OpenURL(server.Url("/late"));
    ASSERT_TRUE(server.ServeUntil([&] { return server.requests.size() == 1; }));
    page->StopLoading();
    server.bytes_at_once = SIZE_MAX;
    page->OpenURL(server.Url("/news"));
    ASSERT_TRUE(server.ServeUntil([&] { return !events_.empty(); }));
    EXPECT_EQ(Events(), "7 ,");

    // Two that he has asked for are both answered.
    page->OpenURL(server.Url("/late"));
    page->OpenURL(server.Url("/news"));
    ASSERT_TRUE(server.ServeUntil([&] { return events_.size() >= 6; }));
    EXPECT_THAT(Events(), testing::AnyOf("8 ,7 ,", "7 ,8 ,"));
}

TEST_F(Browser, StaysOnItsPageWhereNothingIsChosen) {
    const std::string button = "<ACTION TYPE=URL FIELD=clans></ACTION>" + At(0, 50, 60, 70);
    ASSERT_TRUE(
        page->LoadPageText(Screen("online", "<WINDOW TYPE=LIST NAME=clans>" + At(0, 0, 60, 40) +
                                                "</WINDOW><WINDOW TYPE=BUTTON NAME=go>" + button + "</WINDOW>")));
    page->SetScreen("online");
    WebServer server([](const std::string&) { return "HTTP/1.0 200 OK\r\n\r\n<TITLE>Clans</TITLE>"; });
    page->OpenURL(server.Url("/clans?page=2"));
    ASSERT_TRUE(server.ServeUntil([&] { return !page->GetBaseURL().empty(); }));
    page.ClickOn("go");
    ASSERT_TRUE(server.ServeUntil([&] { return server.requests.size() == 2; }));
    EXPECT_TRUE(server.requests[1].starts_with("GET /clans?page=2")) << server.requests[1];
}

std::string Repeated(int times, const std::string& text) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

// What breaks without it: whoever can write a page on its way to the player ends or hangs his game.
TEST_F(Browser, NoPageOfAServerKeepsThePlayerWaiting) {
    const std::string head = "{ACTION:REPLACE TYPE:WINDOW SCREEN:page NAME:t PARENT:panel ",
                      link = "<WINDOW TYPE=BUTTON NAME=t><ACTION TYPE=URL>/page</ACTION></WINDOW>}";
    std::string doubling;
    for (int i = 0; i < 60; ++i)
        doubling += "<PW3_SUBST NAME=@" + std::to_string(i) + "@>" + Repeated(2, "@" + std::to_string(i + 1) + "@");
    struct {
        const char* name;
        std::string page, form;
    } const cases[] = {
        {"opens itself", "", head + "ACTIVATE:t " + link},
        {"nested options", "", head + Repeated(60, "<WINDOW TYPE=RADIOEDIT NAME=r>")},
        {"texts that double", doubling, head + "<WINDOW TYPE=STATIC NAME=t><STRING>@0@</STRING></WINDOW>}"},
        {"many blocks", "", Repeated(10'000, head + "ACTIVATE:t " + Text("t", "x") + "}")},
        {"many windows", "", head + "<WINDOW TYPE=PANEL NAME=t>" + Repeated(30'000, "<WINDOW TYPE=A><A></WINDOW>")},
        {"many conditions", Repeated(20'000, "<PW3_COND NAME=a IF='EXISTS b' THEN=x>"), head + "@a@"},
        {"many fields", "<PW3_FORM VALUE=1>" + Repeated(40'000, "<INPUT NAME=a VALUE=b>"), head + "@PW3_FORM_1@"},
    };
    for (const auto& c : cases) {
        WebServer server([&](const std::string& request) {
            const bool is_form = request.starts_with("GET /form");
            return "HTTP/1.0 200 OK\r\n\r\n" + (is_form ? c.form : "<PW3_TEMPLATE FILE=/form>" + c.page);
        });
        // What a picture of that address has left in the cache.
        for (const char* kept : {"/page", "/form"}) {
            bool is_there = false;
            cache_Get({}, server.Url(kept), {.keep = true}, [&](std::string_view, ByteSpan) { is_there = true; });
            ASSERT_TRUE(server.ServeUntil([&] { return is_there; }));
        }
        page->OpenURL(server.Url("/page"));
        uint32_t longest = 0;
        for (int frame = 0; frame < 20; ++frame) {
            const uint32_t start = pl_Ticks();
            page.Frame();
            longest = std::max(longest, pl_Ticks() - start);
        }
        RecordProperty(c.name, static_cast<int>(longest));
        std::printf("%s: %u ms\n", c.name, longest);
        EXPECT_LT(longest, 3000u) << c.name;
        page->StopLoading();
        page->DeleteWindow("page", "t");
    }
}

TEST_F(Browser, SurvivesDamagedAndEndlessPages) {
    const std::string text = "<SCREEN><NAME>d</NAME><WINDOW TYPE=BUTTON NAME=b FORM=1 DRAW_FRAME>" + At(1, 2, 30, 40) +
                             "<APPEARANCE TYPE=COLOR STATE=DEFAULT>FF0000FF</APPEARANCE><STRING WRAP>a {hot}b</STRING>"
                             "<HOTKEY VIRTUAL>VK_ESCAPE</HOTKEY><ACTION TYPE=WINDOW>b</ACTION></WINDOW></SCREEN>";
    const auto load = [&](const Bytes& damaged) {
        page->LoadPageText(AsText(damaged));
        page->SetScreen("d");
        page.Frame();
        page.Drawn();
    };
    ForEachDamage(Bytes(text.begin(), text.end()), load, 9);

    std::string deep;
    for (int i = 0; i < 10000; ++i) deep += "<WINDOW TYPE=PANEL NAME=w>" + At(0, 0, 9, 9);
    EXPECT_TRUE(page->LoadPageText("<SCREEN><NAME>deep</NAME>" + deep));
    EXPECT_TRUE(page->SetScreen("deep"));
    page.Frame();
    page.Drawn();
}

TEST(PageTemplate, IsFilledWithinBounds) {
    const std::vector<TemplateBlock> blocks = template_Read("x {a:1  b:2 <W>} {c:} {d:4");
    ASSERT_EQ(blocks.size(), 3u);
    EXPECT_EQ(blocks[0].Value("B"), "2");
    EXPECT_EQ(blocks[0].markup, "<W>");
    EXPECT_TRUE(blocks[1].Has("c"));
    EXPECT_EQ(blocks[2].Value("d"), "4");

    std::vector<NamedValue> growing;
    for (char name = 'a'; name < 'z'; ++name) growing.push_back({{name}, std::string(1000, name + 1)});
    EXPECT_LE(template_Fill("a", growing, 10'000).size(), 10'000u);
}

TEST(PageTemplate, CarriesTheFormsOfItsServerPage) {
    PageData page;
    page.forms.push_back({1, "f", "/go", {{"b", "2"}, {"a", "1"}}});
    const std::vector<NamedValue> values = template_ValuesOf(page);
    ASSERT_EQ(values.size(), 1u);
    EXPECT_EQ(values[0].name, "@PW3_FORM_1@");
    EXPECT_EQ(values[0].value,
              "<WINDOW type=\"static\" name=\"b\" form=\"1\" HIDDEN><STRING>2</STRING></WINDOW>"
              "<WINDOW type=\"static\" name=\"a\" form=\"1\" HIDDEN><STRING>1</STRING></WINDOW>");
}

TEST(PageDefines, AreReadLineByLine) {
    std::vector<NamedValue> defines;
    EXPECT_TRUE(
        defines_Parse("  A 1 // one\r\n\r\n// none\n#if 0\nA 2\n#else\nB x  y \\\n  z\n#endif\nb 3 \\\n  4\nC \n D",
                      defines) == false);
    ASSERT_EQ(defines.size(), 3u);
    EXPECT_EQ(defines[0].value, "1");
    EXPECT_EQ(defines[1].value, "3 4");
    EXPECT_EQ(defines[2].value, "");

    EXPECT_EQ(defines_Apply("%A%%b% %none% 5% %A <RAW_TEXT>%A%</RAW_TEXT>%a%", defines),
              "13 4 %none% 5% %A <RAW_TEXT>%A%</RAW_TEXT>1");
}

TEST(PageDefines, AndTemplatesSurviveDamage) {
    const std::string style = "A 1 \\\n 2 // x\n#if 1\nB <RAW_TEXT>%A%</RAW_TEXT>\n#else\nC 1\n#endif\n";
    ForEachDamage(Bytes(style.begin(), style.end()), [](const Bytes& damaged) {
        std::vector<NamedValue> defines;
        defines_Parse(AsText(damaged), defines);
        defines_Apply(AsText(damaged), defines);
    });
    const std::string page = "{A:1 B:2 <W>@X@</W>} {C:3}";
    ForEachDamage(Bytes(page.begin(), page.end()), [](const Bytes& damaged) {
        for (const TemplateBlock& block : template_Read(AsText(damaged)))
            template_Fill(block.markup, block.pairs, 10'000);
    });
}

}  // namespace

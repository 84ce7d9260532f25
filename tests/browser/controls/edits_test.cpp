// Fields to type into. The font's characters are 8 x 12 and advance by 10.
#include <gmock/gmock.h>

#include "browser/controls/edit.h"
#include "platform/keys.h"
#include "platform/time.h"
#include "tests/support/page_player.h"
#include "tests/support/test_font.h"

namespace {

std::string Field(const std::string& attributes, const std::string& inside = "") {
    return "<WINDOW TYPE=EDIT NAME=field " + attributes + ">" + At(0, 0, 60, 20) + inside + "</WINDOW>";
}

struct Typed {
    std::string attributes;
    std::string before;
    std::string typed;  // "<" is Backspace, "[" and "]" are Home and End, "{" and "}" the arrows, "X" is Delete
    std::string after;
};

TEST(EditField, TakesWhatItsPageAllows) {
    const Typed cases[] = {
        {"", "", "hello", "hello"},
        {"", "held", "{{l<<p", "hpld"},
        {"", "abc", "[XX]d}e", "cde"},
        {"", "ab", "<<<<c", "c"},
        {"MAXCHAR=3", "abc", "d[e", "abc"},
        {"NUMBER", "6", "x5-", "65"},
        {"NUMBER MINVAL=1 MAXVAL=64", "6", "5", "6"},
        {"NUMBER", "999999999", "99", "999999999"},  // more than a number can hold
        {"READONLY", "abc", "d<", "abc"},
    };
    for (const Typed& c : cases) {
        PagePlayer page(Field(c.attributes));
        auto& field = page.Get<_EditWnd>("field");
        field.SetText(c.before);
        page.Click({5, 5});
        for (const char key : c.typed) {
            static const std::map<char, int> kKeys = {{'<', kKeyBackspace}, {'[', kKeyHome},  {']', kKeyEnd},
                                                      {'{', kKeyLeft},      {'}', kKeyRight}, {'X', kKeyDelete}};
            const auto special = kKeys.find(key);
            if (special != kKeys.end()) {
                page.Key(special->second);
            } else {
                page.Type({&key, 1});
            }
        }
        EXPECT_EQ(field.GetText(), c.after) << c.attributes << " " << c.before << " " << c.typed;
    }
}

// Stands still, since the caret blinks.
class StoppedClock {
public:
    explicit StoppedClock(uint32_t at) {
        ticks = at;
        pl_SetClock(&kClock);
    }
    ~StoppedClock() { pl_SetClock(nullptr); }

    static inline uint32_t ticks;

private:
    static constexpr PlClock kClock = {[] { return ticks; }, [](uint32_t) {}};
};

TEST(EditField, ShowsThePartThatIsTypedIn) {
    const StoppedClock clock(0);
    PagePlayer page(Field(""));  // room for five characters and the caret's
    page.Click({5, 5});
    page.Type("abcdefgh");
    clock.ticks = 600;
    EXPECT_EQ(page.Drawn(), "0,0:defgh_");
    clock.ticks = 0;
    EXPECT_EQ(page.Drawn(), "0,0:defgh");
    page.Key(kKeyHome);
    EXPECT_EQ(page.Drawn(), "0,0:abcde");
    page.Key(kKeyEnd);
    page.Drawn();
    page.Get<_EditWnd>("field").SetText("ab");
    EXPECT_EQ(page.Drawn(), "0,0:ab") << "a shorter text must not be scrolled out of sight";
}

TEST(EditField, HasItsTextInAnotherColourWhileItTakesTheKeys) {
    PagePlayer page(Field("",
                          "<FONT><NAME>test</NAME><DEFAULT_FG>202020</DEFAULT_FG><MOUSEOVER_FG>404040"
                          "</MOUSEOVER_FG></FONT>"));
    page.Get<_EditWnd>("field").SetText("a");
    for (const Argb color : {0xFF101010, 0xFF202020}) {  // drawn at half their brightness
        page.Drawn();
        EXPECT_EQ(test::DrawnGlyphs(page.glib.calls).at(0).color, color);
        page.Click({5, 5});
    }
}

TEST(EditField, ShowsWhatLooksLikeATag) {
    const StoppedClock clock(0);
    for (const auto& [attributes, shown] : {std::pair{"", "0,0:<b>a"}, {"READONLY", "0,0:ab"}}) {
        PagePlayer page(Field(attributes));
        page.Get<_EditWnd>("field").SetText(*attributes ? "a<co>b" : "<b>a");
        EXPECT_EQ(page.Drawn(), shown);
    }
}

TEST(EditField, HidesAPasswordButGivesItToItsForm) {
    const StoppedClock clock(0);
    PagePlayer page(Field("PASSWORD FORM=1"));
    page.Click({5, 5});
    page.Type("pw");
    EXPECT_EQ(page.Drawn(), "0,0:**");
    std::string body;
    page.Get("panel").AppendFormData(1, body, true);
    EXPECT_EQ(body, "&field=pw");
}

TEST(EditField, PressesThePagesButtonOnEnterAlone) {
    PagePlayer page(Field("") + "<WINDOW TYPE=BUTTON NAME=ok>" + At(0, 50, 60, 70) +
                    "<HOTKEY VIRTUAL>VK_RETURN</HOTKEY></WINDOW><WINDOW TYPE=BUTTON NAME=back>" + At(70, 50, 130, 70) +
                    "<HOTKEY VIRTUAL>VK_ESCAPE</HOTKEY></WINDOW>");
    page.Click({5, 5});
    page.Heard();
    page.Type("\r");  // the same key, as a character
    page.Key(kKeyEnter);
    page.Frame();
    EXPECT_EQ(page.Heard(), "ok");
    EXPECT_EQ(page.Get<_EditWnd>("field").GetText(), "");
    EXPECT_FALSE(page.Get("field").HasFocus());

    page.Click({5, 5});
    page.Heard();
    page.Key(kKeyEscape);
    page.Frame();
    EXPECT_EQ(page.Heard(), "");
    EXPECT_TRUE(page.Get("field").HasFocus());
}

TEST(EditField, OfSeveralLinesScrollsBesideItsBar) {
    PagePlayer page("<WINDOW TYPE=MULTILINE_EDIT NAME=notes>" + At(0, 0, 122, 36) + "</WINDOW>");
    auto& notes = page.Get<_MEditWnd>("notes");
    notes.SetText("one\ntwo");
    EXPECT_EQ(page.Drawn(), "0,0:one|0,12:two");
    notes.SetText("one\ntwo\nthree");
    EXPECT_TRUE(page.Get("MEDITWND_SCROLL").IsVisible());
    page.Click({110, 35});  // the bar's lower arrow
    EXPECT_EQ(page.Drawn(), "0,0:two|0,12:three");

    page.Click({5, 5});
    page.Key(kKeyHome);
    page.Key(kKeyEnter);
    EXPECT_EQ(notes.GetText(), "\r\none\ntwo\nthree");
}

TEST(EditField, OfSeveralLinesMayBringMoreThanFit) {
    PagePlayer page("<WINDOW TYPE=MULTILINE_EDIT NAME=notes>" + At(0, 0, 122, 24) +
                    "<STRING TYPE=ID>one\ntwo\nthree</STRING></WINDOW>");
    EXPECT_TRUE(page.Get("MEDITWND_SCROLL").IsVisible());
}

}  // namespace

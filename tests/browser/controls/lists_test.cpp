// Scroll bars, lists and combo boxes. The font's characters are 8 x 12 and advance by 10.
#include <gmock/gmock.h>

#include "browser/controls/combo_box.h"
#include "core/text/text.h"
#include "platform/keys.h"
#include "platform/message.h"
#include "tests/support/page_player.h"

namespace {

// What a window tells of its items: "pressed 2=7" is the item 2 with the value 7.
struct ItemEar {
    std::string heard;

    void ListenTo(PagePlayer& page, std::string_view window) {
        const WndHandler hear = [](WndCode code, const WndMsg& message, intptr_t ear) {
            const ItemMsg& item = static_cast<const ItemMsg&>(message);
            reinterpret_cast<ItemEar*>(ear)->heard +=
                text_Format("%s %d=%d ",
                            {code == kWndItemPressed ? "pressed" : "chosen", item.index, static_cast<int>(item.value)});
        };
        page->AddHandler("page", window, WndMask(kWndItemPressed), hear, reinterpret_cast<intptr_t>(this));
    }
    std::string Take() { return std::exchange(heard, {}); }
};

std::string Items(std::initializer_list<std::string_view> texts, const std::string& attributes = "") {
    std::string items = "<ITEMS JUSTIFY=LEFT VJUSTIFY=TOP " + attributes + ">";
    for (const std::string_view text : texts) items += "<ITEM>" + std::string(text) + "</ITEM>";
    return items + "</ITEMS>";
}

std::string List(const std::string& name, const std::string& inside) {
    return "<WINDOW TYPE=LIST NAME=" + name + ">" + inside + "</WINDOW>";
}

std::string Texts(const _ListWnd& list) {
    std::string texts;
    for (int i = 0; i < list.GetItemCount(); ++i) texts.append(list.GetItemText(i)).append("|");
    return texts;
}

TEST(ScrollBar, HasAShuttleAsLongAsThePageIsToTheWhole) {
    PagePlayer page("<WINDOW TYPE=SCROLL NAME=bar>" + At(0, 0, 22, 240) + "</WINDOW>");
    auto& bar = page.Get<_ScrollWnd>("bar");
    const _Window& shuttle = page.Get("SCROLLWND_SHUTTLE");
    const struct {
        int page, minimum, maximum, position;
        WndRect shuttle;
    } cases[] = {
        {10, 0, 90, 0, {0, 20, 22, 41}},
        {10, 0, 90, 90, {0, 199, 22, 220}},
        {10, 0, 1000, 0, {0, 20, 22, 40}},  // at least 20 long
        {10, 5, 2, 7, {0, 20, 22, 220}},    // no range: it fills the track
        {10, INT32_MIN, INT32_MAX, 0, {0, 110, 22, 130}},
    };
    for (const auto& c : cases) {
        bar.SetPageSize(c.page);
        bar.SetRange(c.minimum, c.maximum);
        bar.SetPos(c.position);
        EXPECT_EQ(shuttle.GetRect(), c.shuttle) << c.minimum << " to " << c.maximum;
    }
}

TEST(ScrollBar, FollowsItsArrowsItsTrackAndADrag) {
    PagePlayer page("<WINDOW TYPE=SCROLL NAME=bar>" + At(100, 100, 340, 122) +
                    "<ORIENTATION>horizontal</ORIENTATION></WINDOW>");
    auto& bar = page.Get<_ScrollWnd>("bar");
    bar.SetRange(0, 90);  // with 10 to a page the shuttle is 21 long, and a position about 2 units
    const auto position_after = [&](GPoint click) {
        page.Click(click);
        return bar.GetPos();
    };
    EXPECT_EQ(position_after({330, 110}), 1);
    EXPECT_EQ(position_after({300, 110}), 11);
    EXPECT_EQ(position_after({110, 110}), 10);
    EXPECT_EQ(position_after({121, 110}), 0);

    page.MoveTo({125, 110});
    page.Press();
    page.MoveTo({225, 119});
    EXPECT_EQ(bar.GetPos(), 50);
    page.MoveTo({799, 500});
    EXPECT_EQ(bar.GetPos(), 90);
    page.MoveTo({0, 0});
    EXPECT_EQ(bar.GetPos(), 0);
    page.Release();
    page.MoveTo({225, 110});
    EXPECT_EQ(bar.GetPos(), 0);

    bar.SetPos(33);
    page.MoveTo({190, 110});
    page.Press();
    page.MoveTo({190, 111});
    EXPECT_EQ(bar.GetPos(), 33) << "who only takes hold of it changes nothing";
    page.Release();
}

TEST(List, IsScrolledAndClicked) {
    PagePlayer page(List("list", At(100, 100, 300, 153) + Items({"one", "two", "three", "four", "five", "six"})));
    auto& list = page.Get<_ListWnd>("list");
    ItemEar ear;
    ear.ListenTo(page, "list");
    EXPECT_EQ(page.Drawn(), "100,100:one|100,112:two|100,124:three|100,136:four");
    page.Click({110, 150});
    EXPECT_EQ(ear.Take(), "pressed 4=0 ") << "the strip below the last row belongs to the next item";

    page.MoveTo({110, 113});
    page.Frame();
    page->OnMouse(static_cast<uint32_t>(PlMessageId::kMouseWheel), -1);
    EXPECT_EQ(list.GetTop(), 2);
    for (const auto& [key, top] : {std::pair{kKeyUp, 1}, {kKeyPageDown, 2}, {kKeyPageUp, 0}}) {
        page.Key(key);
        EXPECT_EQ(list.GetTop(), top) << key;
    }

    page.Click({110, 113});
    EXPECT_EQ(ear.Take(), "pressed 1=0 ");
    page.Click({290, 140});  // the bar's lower arrow
    list.ShowItem(2, false);
    EXPECT_EQ(page.Drawn(), "100,100:two|100,112:four|100,124:five|100,136:six");
    page.DoubleClick({110, 113});
    EXPECT_EQ(ear.Take(), "pressed 3=0 chosen 3=0 ");
    EXPECT_EQ(list.GetSelectedIndex(), 3);
    EXPECT_EQ(list.GetSelectedCount(), 1);

    list.EnableItem(4, false);
    page.Click({110, 125});
    EXPECT_EQ(ear.Take(), "");
    EXPECT_EQ(list.GetSelectedIndex(), 3);

    // Far down in a list that becomes short, one must still see its items.
    for (int i = 0; i < 4; ++i) list.DeleteItem(0);
    EXPECT_EQ(page.Drawn(), "100,100:five|100,112:six");
}

TEST(List, ShowsItsItemsAlsoBehindABarAtItsLeft) {
    PagePlayer page(
        List("list", At(0, 0, 100, 24) + Items({"a", "b", "c"}) + "<SCROLLBAR>" + At(0, 0, 14, 24) + "</SCROLLBAR>"));
    EXPECT_EQ(page.Drawn(), "0,0:a|0,12:b");
}

TEST(List, LosesWhatStandsBehindAMisspeltStateOnlyAmongItsItems) {
    const std::string misspelt = " TYPE=COLOR STATE=PRESSED>FF000001</";
    PagePlayer page(List("items", "<ITEMS><ITEM>a</ITEM><APPEARANCE" + misspelt + "APPEARANCE><ITEM>b</ITEM></ITEMS>") +
                    List("bar", "<SCROLLBAR><SHUTTLE" + misspelt + "SHUTTLE></SCROLLBAR>" + Items({"a", "b"})) +
                    List("own", "<APPEARANCE" + misspelt + "APPEARANCE>" + Items({"a", "b"})));
    for (const auto& [name, texts] : {std::pair{"items", "a|"}, {"bar", "a|b|"}, {"own", "a|b|"}})
        EXPECT_EQ(Texts(page.Get<_ListWnd>(name)), texts) << name;
}

TEST(List, SelectsSeveralOnlyWhereThePageSaysSo) {
    PagePlayer page(List("one", At(0, 0, 100, 60) + Items({"a", "b", "c"})) +
                    List("more", At(200, 0, 300, 60) + Items({"a", "b", "c"}, "MULTISELECT")));
    auto& one = page.Get<_ListWnd>("one");
    auto& more = page.Get<_ListWnd>("more");
    for (_ListWnd* list : {&one, &more}) {
        EXPECT_EQ(list->GetSelectedIndex(), 0) << "without any selection";
        list->SelectItem(0);
        list->SelectItem(2);
        EXPECT_FALSE(list->SelectItem(3));
    }
    EXPECT_EQ(one.GetSelectedCount(), 1);
    EXPECT_EQ(more.GetSelectedCount(), 2);
    page.Click({210, 5});
    EXPECT_FALSE(more.IsItemSelected(0));
    EXPECT_TRUE(more.IsItemSelected(2));

    one.EnableItem(1, false);
    one.SelectItem(1);
    EXPECT_EQ(one.GetSelectedCount(), 0) << "a disabled item can't be selected";
}

TEST(List, OfAGroupClearsTheChoiceInTheOthers) {
    PagePlayer page(List("a", At(0, 0, 100, 60) + "<GROUP>3</GROUP>" + Items({"x"})) +
                    List("b", At(200, 0, 300, 60) + "<GROUP>3</GROUP>" + Items({"y"})));
    page.Click({5, 5});
    page.Click({205, 5});
    EXPECT_EQ(page.Get<_ListWnd>("a").GetSelectedCount(), 0);
    EXPECT_EQ(page.Get<_ListWnd>("b").GetSelectedCount(), 1);
}

TEST(List, IsSortedByTextOrByNumber) {
    const struct {
        ItemOrder order;
        bool ascending;
        std::string_view expected;
    } cases[] = {
        {ItemOrder::kByText, true, "|10|9|abc|B||"},
        {ItemOrder::kByText, false, "B|abc|9|10|||"},
        {ItemOrder::kByNumber, true, "9|10||abc|B||"},
        {ItemOrder::kByNumber, false, "10|9|B|abc|||"},
    };
    for (const auto& c : cases) {
        PagePlayer page(List("list", At(0, 0, 100, 60)));
        auto& list = page.Get<_ListWnd>("list");
        for (const OptionalText text : {OptionalText(), OptionalText("10"), OptionalText("B"), OptionalText("9"),
                                        OptionalText("abc"), OptionalText("")}) {
            list.AddItem(text, text ? 1 : 0);
        }
        list.SortItems(c.order, c.ascending);
        EXPECT_EQ(Texts(list), c.expected);
        EXPECT_EQ(list.GetItemValue(5), 0) << "an item without a text is always the last";
    }
}

TEST(List, MakesItemsOfAPairsList) {
    PagePlayer page(
        List("list",
             At(0, 0, 100, 60) + "<ITEMS><ITEM PAIRS_LIST>N=Fi%41rst&amp;A=12;X=1;N=Second&amp;A=x1</ITEM></ITEMS>"));
    auto& list = page.Get<_ListWnd>("list");
    EXPECT_EQ(Texts(list), "FiArst|Second|");
    EXPECT_EQ(list.GetItemValue(0), 12);
    list.SelectItem(0);
    EXPECT_EQ(list.GetValue(), std::nullopt) << "only texts are values of a form";
    list.SelectItem(1);
    EXPECT_EQ(list.GetValue(), "x1");
}

std::string Combo(const std::string& name, int left) {
    return "<WINDOW TYPE=COMBOBOX NAME=" + name + ">" + At(left, 0, left + 100, 20) + "<LIST_BOX>" +
           At(0, 20, 100, 80) + Items({"red", "green", "blue"}) + "</LIST_BOX></WINDOW>";
}

TEST(ComboBox, OpensItsListAndShowsWhatWasPicked) {
    PagePlayer page(Combo("a", 0) + Combo("b", 200) + "<WINDOW TYPE=BUTTON NAME=below>" + At(0, 20, 100, 80) +
                    "</WINDOW>");
    auto& a = page.Get<_ComboWnd>("a");
    auto& b = page.Get<_ComboWnd>("b");
    ItemEar ear;
    ear.ListenTo(page, "a");
    EXPECT_EQ(page.Drawn(), "0,0:redred");

    page.Click({10, 10});
    EXPECT_TRUE(a.list.IsVisible());
    page.Heard();
    page.Click({10, 35});
    EXPECT_EQ(ear.Take(), "pressed 1=0 ");
    EXPECT_FALSE(a.list.IsVisible());
    EXPECT_EQ(page.Drawn(), "200,0:redgreen");
    EXPECT_THAT(page.Heard(), testing::Not(testing::HasSubstr("below"))) << "the click was the list's";

    page.Click({10, 10});
    page.Click({210, 10});
    EXPECT_FALSE(a.list.IsVisible()) << "one at a time";
    EXPECT_TRUE(b.list.IsVisible());
    page.Click({500, 500});
    EXPECT_FALSE(b.list.IsVisible());

    page.Click({10, 10});
    page.Key(kKeyEscape);
    EXPECT_FALSE(a.list.IsVisible());

    page.Click({10, 10});
    page->SetScreen("page");  // left by a hot key, and entered again
    page.Frame();
    EXPECT_FALSE(a.list.IsVisible());
}

// A page of a service may be written so, by mistake or not: the two opened each other until the game ended.
TEST(ComboBox, OpensByItselfWithinAnotherOfTheSameName) {
    const std::string inner = Combo("a", 0);
    PagePlayer page(inner.substr(0, inner.rfind("</WINDOW>")) + Combo("a", 200) + "</WINDOW>");
    auto& outer = page.Get<_ComboWnd>("a");
    auto& other = dynamic_cast<_ComboWnd&>(**std::ranges::find(outer.GetChildren(), "a", &_Window::GetName));
    page.Click({210, 10});
    EXPECT_TRUE(other.list.IsVisible());
    EXPECT_FALSE(outer.list.IsVisible());
    page.Click({10, 10});
    EXPECT_TRUE(outer.list.IsVisible());
    EXPECT_FALSE(other.list.IsVisible());
}

}  // namespace

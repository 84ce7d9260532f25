// Check boxes, radio buttons and spin lists. The font's characters are 8 x 12 and advance by 10.
#include <gmock/gmock.h>

#include "browser/controls/check_box.h"
#include "browser/controls/radio.h"
#include "browser/controls/spin_list.h"
#include "tests/support/page_player.h"

namespace {

std::string Window(const std::string& type_and_name, const std::string& inside) {
    return "<WINDOW TYPE=" + type_and_name + ">" + inside + "</WINDOW>";
}

TEST(CheckBox, KeepsItsStateInTheMenuVariableOfItsName) {
    PagePlayer page(Window("CHECKBOX NAME=box GLOBAL_VAR", At(10, 10, 30, 30)));
    auto& box = page.Get<_CheckWnd>("box");
    const struct {
        OptionalName value;
        int state;
        std::string_view after_click;
    } cases[] = {
        {"checked", 1, "UNCHECKED"}, {"Unchecked", 0, "CHECKED"}, {"yes", 2, "UNCHECKED"}, {{}, 2, "UNCHECKED"}};
    for (const auto& c : cases) {
        box.SetValue(c.value);
        EXPECT_EQ(box.IsChecked(), c.state);
        page.Click({20, 20});
        EXPECT_EQ(page->GetVariable("box"), c.after_click);
    }
}

TEST(CheckBox, HasItsLabelBesideItOrInside) {
    PagePlayer page(
        Window("CHECKBOX NAME=a", At(10, 10, 30, 30) + "<STRING JUSTIFY=RIGHT VJUSTIFY=CENTER>on</STRING>") +
        Window("CHECKBOX NAME=b AS_BUTTON", At(110, 10, 210, 30) + "<STRING JUSTIFY=RIGHT>on</STRING>"));
    EXPECT_EQ(page.Drawn(), "32,14:on|192,10:on");
}

TEST(Radio, ClearsTheRestOfItsGroupUnderTheSameParent) {
    const auto radio = [](const std::string& name, int left, const std::string& group) {
        return Window("RADIO NAME=" + name, At(left, 0, left + 20, 20) + "<GROUP>" + group + "</GROUP>");
    };
    PagePlayer page(radio("a", 0, "1") + radio("b", 50, "1") + radio("c", 100, "2") +
                    Window("PANEL NAME=inner", At(0, 100, 100, 200) + radio("d", 0, "1")));
    const auto checked = [&] {
        std::string names;
        for (const char* name : {"a", "b", "c", "d"}) {
            if (page.Get<_RadioWnd>(name).IsChecked()) names += name;
        }
        return names;
    };
    for (const GPoint click : {GPoint{10, 10}, GPoint{110, 10}, GPoint{10, 110}}) page.Click(click);
    EXPECT_EQ(checked(), "acd");
    page.Heard();
    page.Get<_RadioWnd>("b").SetChecked(true);
    EXPECT_EQ(checked(), "bcd");
    EXPECT_EQ(page.Heard(), "b") << "as if clicked";
    page.Get<_RadioWnd>("b").SetChecked(true);
    page.Get<_RadioWnd>("b").SetChecked(false);
    EXPECT_EQ(checked(), "cd");
    EXPECT_EQ(page.Heard(), "");
}

TEST(SpinList, StepsRoundPastHiddenItems) {
    PagePlayer page(
        Window("SPINLIST NAME=spin",
               At(0, 0, 100, 20) + "<SPINUP>" + At(100, 0, 120, 10) + "</SPINUP><SPINDOWN>" + At(100, 10, 120, 20) +
                   "</SPINDOWN><ITEMS JUSTIFY=LEFT VJUSTIFY=TOP><ITEM VALUE=5>a</ITEM><ITEM VALUE=6>b</ITEM>"
                   "<ITEM VALUE=7>c</ITEM></ITEMS>"));
    auto& spin = page.Get<_SpinListWnd>("spin");
    std::string values;
    const WndHandler hear = [](WndCode, const WndMsg& message, intptr_t values) {
        *reinterpret_cast<std::string*>(values) += std::to_string(static_cast<const ItemMsg&>(message).value);
    };
    page->AddHandler("page", "spin", WndMask(kWndSpinChanged), hear, reinterpret_cast<intptr_t>(&values));
    spin.ShowItem(1, false);
    page.Click({110, 5});
    EXPECT_EQ(page.Drawn(), "0,0:c");
    page.Click({110, 5});
    page.Click({110, 15});
    EXPECT_EQ(values, "757");

    EXPECT_EQ(spin.SelectByValue(6), 1);
    EXPECT_EQ(page.Drawn(), "") << "a hidden item stays the current one, unseen";
    EXPECT_EQ(spin.SelectByValue(99), 3);
    EXPECT_EQ(spin.GetSelectedText(), "a");

    spin.SetSelectedIndex(2);
    spin.DeleteItem(2);
    EXPECT_EQ(page.Drawn(), "") << "the current item is gone";
    EXPECT_EQ(spin.GetSelectedValue(), 0);
    spin.DeleteItem(-1);
    page.Click({110, 5});
    EXPECT_EQ(spin.GetSelectedText(), "");
}

}  // namespace

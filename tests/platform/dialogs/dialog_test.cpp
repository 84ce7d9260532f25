// Dialogs without a display, fed with the events that a desktop would send.
#include "platform/dialogs/dialog.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include "platform/code_page.h"
#include "platform/dialogs/dialog_window.h"
#include "platform/window.h"

namespace {

using enum PlControlKind;
using testing::ElementsAre;

enum Id { kField = 10, kCheck, kRed, kGreen, kList, kDrop, kLoner };

// Positions and sizes are in dialog units, and the tests click at coordinates inside these boxes:
// (14, 35) lies in the check box at 10, 30. The order matters too. kList stands between kGreen and
// kLoner and so ends the radio group, and the arrow keys go by it.
constexpr PlControlRow kRows[] = {
    {kField, kTextField, "", 10, 10, 80, 12},    {kCheck, kCheckBox, "Check", 10, 30, 80, 12},
    {kRed, kRadioButton, "Red", 10, 50, 80, 12}, {kGreen, kRadioButton, "Green", 10, 70, 80, 12},
    {kList, kListBox, "", 100, 50, 80, 40},      {kLoner, kRadioButton, "Another group", 10, 90, 80, 12},
    {kDrop, kDropDown, "", 100, 10, 80, 12},     {kPlOk, kDefaultButton, "OK", 100, 100, 50, 14},
};
constexpr PlDialogLayout kLayout = {"Test", 200, 120, kRows};

// Opens a real dialog window on SDL's dummy driver, feeds it SDL events and collects in heard what
// the handler is told.
class DialogWindow : public testing::Test {
protected:
    void SetUp() override {
        // SDL reads the variable when its video part starts, so it must be set before the window
        // is opened.
        SDL_setenv("SDL_VIDEODRIVER", "dummy", 1);
        for (const int id : {kList, kDrop}) dialog.Control(id).items = {{"one"}, {"two"}};
        window = PlDialogWindow::Open(dialog);
        ASSERT_TRUE(window);
        // The first frame may already cause events. They are cleared so that a test hears only its
        // own.
        window->Frame();
        heard.clear();
    }

    void TearDown() override {
        window.reset();
        pl_ReleaseWindow();
        SDL_setenv("SDL_VIDEODRIVER", "", 1);
    }

    // Two frames pass after each event, so a press and its release never fall into the same frame.
    void Send(const SDL_Event& event) {
        EXPECT_TRUE(window->Take(event));
        for (int frame = 0; frame < 2; ++frame) window->Frame();
    }

    // In dialog units.
    void Click(int x, int y) {
        SDL_MouseButtonEvent button = {.type = SDL_MOUSEBUTTONDOWN,
                                       .windowID = window->Id(),
                                       .button = SDL_BUTTON_LEFT,
                                       .state = SDL_PRESSED,
                                       .x = x * kPixelsPerDialogUnit,
                                       .y = y * kPixelsPerDialogUnit};
        Send({.button = button});
        button.type = SDL_MOUSEBUTTONUP;
        button.state = SDL_RELEASED;
        Send({.button = button});
    }

    void Press(SDL_Scancode key) {
        // The braces fill just the first member of the keysym, the scancode, so the dialog has to
        // go by that and not by the key's symbol.
        Send({.key = {.type = SDL_KEYDOWN, .windowID = window->Id(), .state = SDL_PRESSED, .keysym = {key}}});
        Send({.key = {.type = SDL_KEYUP, .windowID = window->Id(), .state = SDL_RELEASED, .keysym = {key}}});
    }

    static PlDialogEvent Clicked(int id) { return {PlDialogEvent::kClicked, id}; }

    std::vector<PlDialogEvent> heard;
    // The handler uses heard, and the window works on the dialog. Declared in this order, each is
    // destroyed before what it depends on.
    PlDialog dialog{kLayout, [this](PlDialog&, PlDialogEvent event) { heard.push_back(event); }};
    std::unique_ptr<PlDialogWindow> window;
};

TEST_F(DialogWindow, ButtonsAndChoicesAreClicked) {
    // kLoner is checked beforehand to show that choosing in the other group leaves it alone.
    dialog.CheckRadio(kLoner);
    Click(14, 35);
    Click(14, 55);
    Click(28, 75);  // on its text
    Click(120, 106);
    // A disabled control neither reports the next click nor changes its mark.
    dialog.Control(kCheck).enabled = false;
    Click(14, 35);

    EXPECT_THAT(heard, ElementsAre(Clicked(kCheck), Clicked(kRed), Clicked(kGreen), Clicked(kPlOk)));
    // Choosing green unchecked red; the other three keep their marks.
    for (const int id : {kCheck, kRed, kGreen, kLoner}) EXPECT_EQ(dialog.Control(id).checked, id != kRed) << id;
}

TEST_F(DialogWindow, TypingFillsAFieldInTheGamesCodePage) {
    Click(50, 15);
    SDL_Event typed = {.text = {.type = SDL_TEXTINPUT, .windowID = window->Id()}};
    // The three bytes after "5 " are the euro sign in UTF-8. It is stored as the single byte 0x80,
    // and backspace then takes the exclamation mark.
    SDL_strlcpy(typed.text.text, "5 \xE2\x82\xAC!", sizeof typed.text.text);
    Send(typed);
    Press(SDL_SCANCODE_BACKSPACE);
    Press(SDL_SCANCODE_RETURN);
    Press(SDL_SCANCODE_ESCAPE);

    EXPECT_EQ(dialog.Control(kField).text, "5 \x80");
    // Enter takes the focus from the field before it clicks OK, so a handler can check the text
    // before the dialog ends.
    EXPECT_THAT(heard,
                ElementsAre(PlDialogEvent{PlDialogEvent::kFocusLost, kField}, Clicked(kPlOk), Clicked(kPlCancel)));
}

// Enter must not take back what was chosen before it.
TEST_F(DialogWindow, TheKeyboardChoosesAndGoesOn) {
    Click(14, 55);
    // Up from the first radio button goes to the row before it, the check box, which Space then
    // toggles.
    Press(SDL_SCANCODE_UP);
    Press(SDL_SCANCODE_SPACE);
    Press(SDL_SCANCODE_KP_ENTER);
    EXPECT_TRUE(dialog.Control(kCheck).checked);
    EXPECT_THAT(heard, ElementsAre(Clicked(kRed), Clicked(kCheck), Clicked(kPlOk)));
}

// A time that is left may change the one that is entered.
TEST_F(DialogWindow, AHandlerMayRewriteTheFieldThatTheCaretIsIn) {
    Click(50, 15);
    // Written while the caret is in the field. Leaving the field must not put back the text that
    // it held when it was entered.
    dialog.Control(kField).text = "0:05";
    Click(120, 66);
    EXPECT_EQ(dialog.Control(kField).text, "0:05");
}

TEST_F(DialogWindow, ListsAreChosenFrom) {
    // Two clicks on the second item: the first selects it, the second counts as a double click.
    Click(120, 66);
    Click(120, 66);
    // The first click opens the list, and the second lands below the closed box, which ends at 22,
    // on the second item.
    Click(120, 15);
    Click(120, 39);
    EXPECT_EQ(dialog.Control(kList).selected, 1);
    EXPECT_EQ(dialog.Control(kDrop).selected, 1);
    EXPECT_THAT(heard, ElementsAre(PlDialogEvent{PlDialogEvent::kSelected, kList},
                                   PlDialogEvent{PlDialogEvent::kDoubleClicked, kList},
                                   PlDialogEvent{PlDialogEvent::kSelected, kDrop}));
}

// A dedicated server must never wait for a click.
TEST(Dialog, AnswersItsDefaultAtOnceWhereNobodyCanClick) {
    // A handler that ends on OK or on Cancel is reached either way and gives its 7. One that waits
    // for another control is never answered, and the result is 0.
    for (const auto& [ends_on, result] : {std::pair{kPlOk, 7}, {kPlCancel, 7}, {kCheck, 0}}) {
        const int button = ends_on;
        const auto handler = [button](PlDialog& dialog, PlDialogEvent event) {
            if (event.Clicked(button)) dialog.End(7);
        };
        EXPECT_EQ(pl_RunDialog(kLayout, handler), result);
    }
}

TEST(CodePage, EveryCharacterSurvivesTheWayThroughUnicode) {
    // Starts at 1 and so leaves out the terminator. Codes that Windows-1252 leaves undefined, such
    // as 0x81, have to survive as well.
    std::string all;
    for (int character = 1; character <= UINT8_MAX; ++character) all += static_cast<char>(character);
    EXPECT_EQ(pl_FromUtf8(pl_ToUtf8(all)), all);
    EXPECT_EQ(pl_ToUtf8("a\xE4\x99"), "a\xC3\xA4\xE2\x84\xA2");
    // Characters without a place in the code page, here an emoji and a Cyrillic letter, are
    // dropped without a substitute.
    EXPECT_EQ(pl_FromUtf8("a\xF0\x9F\x98\x80\xD0\x96z"), "az");
    // Bytes that are not valid UTF-8 are kept as they are: the lone F6, and the C3 at the end
    // whose second byte is missing.
    EXPECT_EQ(pl_FromUtf8("K\xF6ln, K\xC3\xB6ln, K\xC3"), "K\xF6ln, K\xF6ln, K\xC3");  // of an older file
}

}  // namespace

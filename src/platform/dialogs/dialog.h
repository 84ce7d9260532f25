// platform/dialogs/dialog.h
//
// Dialogs in windows of their own, described as tables of rows. They need no graphics device. The handler is told what
// the player does; it reads and changes the controls as plain data, and ends the dialog with a result.
//
//     constexpr PlControlRow kRows[] = {{kPlOk, PlControlKind::kDefaultButton, "OK", 10, 10, 50, 14}};
//     pl_RunDialog({"Ready?", 70, 34, kRows}, [](PlDialog& dialog, PlDialogEvent event) {
//         if (event.Clicked(kPlOk)) dialog.End(1);
//     });
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Escape and the window's close box count as a click on kPlCancel, with or without such a button. The close box is
// told as kClosed before that.
inline constexpr int kPlOk = 1;
inline constexpr int kPlCancel = 2;

enum class PlControlKind {
    kLabel,
    kGroupBox,
    kButton,
    kDefaultButton,  // Enter clicks it
    kCheckBox,
    kRadioButton,  // radio buttons in successive rows exclude one another
    kTextField,
    kTextView,  // several lines, read only
    kListBox,
    kDropDown,
    kMenu,      // of the bar at the top; the items in the rows that follow are its own
    kMenuItem,  // a click is reported; `checked` puts a mark before it
};

// Places and sizes are in dialog units, an eighth of a line of text each; a menu bar lies above them. In the texts of
// buttons and menus "&&" stands for "&", and a single one marks a letter.
struct PlControlRow {
    int id;
    PlControlKind kind;
    const char* text;
    int x, y, width, height;
};

struct PlDialogLayout {
    const char* caption;
    int width, height;
    std::span<const PlControlRow> rows;
};

struct PlListItem {
    std::string text;
    intptr_t value = 0;  // the owner's
};

struct PlControl {
    PlControlRow row = {};
    std::string text;
    std::string drawn_text;  // of a text field: as its window has last shown it
    bool visible = true;
    bool enabled = true;
    bool bold = false;
    bool checked = false;
    std::vector<PlListItem> items;        // of a list box or a drop-down list
    std::span<const int> tab_stops = {};  // of a list box; dialog units from its left side
    int selected = -1;                    // among the items; -1: none

    // Of the selected item; nothing without one.
    std::optional<intptr_t> SelectedValue() const;

    // By text. The same item stays selected.
    void SortItems();
};

struct PlDialogEvent {
    enum Kind { kOpened, kClicked, kSelected, kDoubleClicked, kFocusLost, kClosed };

    Kind kind;
    int id = 0;  // of the control

    bool Clicked(int control) const { return kind == kClicked && id == control; }
    bool operator==(const PlDialogEvent&) const = default;
};

class PlDialog {
public:
    using Handler = std::function<void(PlDialog&, PlDialogEvent)>;

    // Tells the handler kOpened.
    PlDialog(const PlDialogLayout& layout, Handler handler);

    // The id must be in the table.
    PlControl& Control(int id);
    PlControl* Find(int id);  // null when it is not
    std::span<PlControl> Controls() { return controls_; }

    // Checks one radio button and clears the others of its group.
    void CheckRadio(int id);

    void End(int result) { result_ = result; }
    std::optional<int> Result() const { return result_; }

    // What the player does. A click checks a radio button or turns a check box over before the handler hears of it;
    // hidden and disabled controls do not react.
    void Notify(PlDialogEvent event);
    void ClickDefault();

    const PlDialogLayout& Layout() const { return layout_; }

    std::string caption;

private:
    PlDialogLayout layout_;
    Handler handler_;
    std::vector<PlControl> controls_;
    std::optional<int> result_;
};

// Shows the dialog until the handler ends it, and answers its result. Where nobody can click, the default button is
// clicked at once, then Cancel; a dialog that neither of them ends answers 0.
int pl_RunDialog(const PlDialogLayout& layout, PlDialog::Handler handler);

// A dialog that stays open beside the running game. Its handler runs only within Frame.
class PlModelessDialog {
public:
    // Without a window where nobody can click or the machine gives none; it then hears nothing after kOpened.
    PlModelessDialog(const PlDialogLayout& layout, PlDialog::Handler handler);
    ~PlModelessDialog();

    // Call every tick. Draws the dialog now and then, and tells the handler what was done to it.
    void Frame();

    PlDialog& Dialog() { return dialog_; }

private:
    PlDialog dialog_;
    std::unique_ptr<class PlDialogWindow> window_;
    uint32_t last_frame_ms_ = 0;
};

// tests/support/page_player.h
//
// Pages of the browser, worked as a player does it. Places are page units. Unless a test says otherwise, nothing is
// really drawn, a page unit is a pixel, and there are no files but the font "test" of test_font.h, which every page
// has.
//
//     PagePlayer page("<WINDOW TYPE=BUTTON NAME=go><POSITION>...</POSITION></WINDOW>");
//     page.Click({20, 10});
//     EXPECT_EQ(page.Heard(), "go");
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "browser/menu.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"

// A POSITION element.
std::string At(int left, int top, int right, int bottom);

struct PageStage {
    GSize display = {800, 600};
    bool for_pictures = false;  // really drawn, when GALESWORN_PICTURES names a folder for Save
    bool sample_game = false;   // with its files, and its defines
    PageOrigin origin = PageOrigin::kLocal;
    uint32_t flags = 0;  // MenuFlags
};

class PagePlayer {
public:
    // The windows stand on a panel "panel" that fills the screen "page".
    explicit PagePlayer(std::string_view windows, const PageStage& stage = {});
    ~PagePlayer();

    _GameMenu* operator->() const { return menu_; }
    template <class Wnd = _Window>
    Wnd& Get(std::string_view name) const {
        return dynamic_cast<Wnd&>(*menu_->FindWindow({}, name));
    }

    // Each of these is a message; only Frame updates the page.
    void MoveTo(GPoint at);
    void Press();
    void Release();
    void DoubleClick(GPoint at);
    void Key(int key);
    void Type(std::string_view text);

    void Frame(int count = 1);
    void Click(GPoint at);                // with the frames that it takes
    void ClickOn(std::string_view name);  // its middle

    // The names of the windows that were activated since the last time, joined by blanks.
    std::string Heard();
    // The texts of a frame, as test::DrawnLines has them.
    std::string Drawn();
    // The filled areas of a frame, each "left,top,right,bottom=colour", joined by blanks.
    std::string Fills();

    void Save(const std::string& name);

    const std::unique_ptr<ScratchFolder> folder;
    test::GLibSession glib;

private:
    void Draw();

    _GameMenu* menu_;
    std::string heard_;
};

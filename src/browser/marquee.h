// browser/marquee.h
//
// Credits that roll upwards (TYPE "MARQUEE_WND"), and begin anew when the last line has passed. Its DATASOURCE names
// a configuration file:
//     [ENV]   SCROLL_RATE=0.5, CENTER_X=400, VERTICAL_SPACE=20
//     [TEXT]  TEXT=Words_of_a_line,Arial16b      a line in that font; "_" is a blank and "@" a comma
//             TEXT=<CR>                          an empty line
//             TEXT=~CFFFFCC00  TEXT=~JC          colour and justification (L, R, else centred) from here on
//             TEXT=~Ilogo.tga                    a picture, centred on CENTER_X
//             TEXT=~F10|20|logo.tga              a picture at that place, seen while its line passes
#pragma once

#include "browser/window.h"

class _MarqueeWnd : public _Window {
public:
    bool ParseElement(const MarkupNode& element) override;
    void Draw() override;

private:
    struct Credit {
        std::string text;
        int font = 0;
        int image = 0;                // in place of the text
        std::optional<GPoint> fixed;  // a picture that stands still, from the window's corner
        WndLayout::Side side = WndLayout::kStart;
        Argb color = 0;
        int start = 0;  // where the line stands at first, from the page's top
    };

    void ReadCredits(std::string_view file);
    void AddCredit(std::string_view line, std::string_view font, Credit& style);
    void DrawCredit(const Credit& credit, const WndRect& area) const;

    std::vector<Credit> credits_;
    float rate_ = 1;    // page units for each frame
    float rolled_ = 0;  // how far they have come
    int center_x_ = 400;
    int line_height_ = 0;
    int next_line_ = 0;  // from the window's top, while they are read
};

// browser/marquee.cpp
#include "browser/marquee.h"

#include <algorithm>

#include "browser/caches.h"
#include "core/files/config.h"
#include "core/text/strings.h"

namespace {

constexpr int kFadeLength = 50;  // of a picture that stands still, at both edges
constexpr int kRightMargin = 5;
constexpr Argb kWhite = 0xFFFFFFFF;

std::string Spell(std::string_view written) {
    std::string text(written);
    std::ranges::replace(text, '_', ' ');
    std::ranges::replace(text, '@', ',');
    return text;
}

}  // namespace

bool _MarqueeWnd::ParseElement(const MarkupNode& element) {
    if (!_Window::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (child->Is("DATASOURCE")) ReadCredits(wnd_FileName(child->Text(), GetOrigin()));
    }
    SetClipRect(ScreenRect());
    return true;
}

void _MarqueeWnd::ReadCredits(std::string_view file) {
    if (!config_LoadDefault(file)) return;
    if (const auto rate = config_GetSectionValueDefault("ENV", "SCROLL_RATE")) rate_ = rate->real;
    if (const auto center = config_GetSectionValueDefault("ENV", "CENTER_X")) center_x_ = center->integer;
    if (const auto height = config_GetSectionValueDefault("ENV", "VERTICAL_SPACE")) line_height_ = height->integer;

    Credit style = {.color = kWhite};
    config_FindSectionDefault("TEXT");
    while (const auto line = config_GetNextElementDefault("TEXT", 1)) {
        const auto font = config_GetElementDefault("TEXT", 2);
        AddCredit(line->text, font ? font->text : "", style);
    }
    config_FreeDefault();
}

// A line that begins with "~" can change how the following ones look.
void _MarqueeWnd::AddCredit(std::string_view line, std::string_view font, Credit& style) {
    Credit credit = style;
    credit.start = ScreenRect().top + next_line_;
    if (const auto color = str_PrefixNoCase(line, "~C")) {
        style.color = sys_ParseHex(*color);
        return;
    }
    if (const auto side = str_PrefixNoCase(line, "~J")) {
        const char letter = side->empty() ? ' ' : str_UpperChar(side->front());
        style.side = letter == 'L' ? WndLayout::kStart : letter == 'R' ? WndLayout::kEnd : WndLayout::kCenter;
        return;
    }
    if (const auto place = str_PrefixNoCase(line, "~F")) {
        const size_t first = place->find('|'), second = place->find('|', first + 1);
        if (first == std::string_view::npos || second == std::string_view::npos) return;
        credit.fixed = GPoint{sys_ParseInt(*place), sys_ParseInt(place->substr(first + 1))};
        credit.image = imgc_Load(wnd_FileName(std::string(place->substr(second + 1)), GetOrigin()));
        if (credit.image) credits_.push_back(credit);
        return;
    }
    if (const auto picture = str_PrefixNoCase(line, "~I")) {
        credit.image = imgc_Load(wnd_FileName(std::string(*picture), GetOrigin()));
        if (!credit.image) return;
        credits_.push_back(credit);
    } else if (!str_EqualNoCase(line, "<CR>")) {
        credit.text = Spell(line);
        credit.font = fontc_Find(wnd_FileName(std::string(font), GetOrigin()));
        credits_.push_back(credit);
    }
    next_line_ += line_height_;
}

void _MarqueeWnd::Draw() {
    if (!BeginDraw()) return;
    DrawOwnLook();
    DrawFrame();
    const WndRect area = ScreenRect();
    rolled_ += rate_;
    if (!credits_.empty() && static_cast<float>(credits_.back().start) - rolled_ < static_cast<float>(area.top)) {
        rolled_ = 0;
    }
    for (const Credit& credit : credits_) DrawCredit(credit, area);
    EndDraw();
    DrawChildren();
}

void _MarqueeWnd::DrawCredit(const Credit& credit, const WndRect& area) const {
    const PageScale scale = {scale_x_, scale_y_};
    const int y = static_cast<int>(static_cast<float>(credit.start) - rolled_);
    const GSize size = credit.image ? imgc_Size(credit.image) : fontc_Measure(credit.font, credit.text);
    const auto place = [&](GPoint at) { return WndRect{at.x, at.y, at.x + size.width, at.y + size.height}; };
    if (credit.fixed) {
        const int inside = std::clamp(std::min(y - area.top, area.bottom - y), 0, kFadeLength);
        const Argb alpha = static_cast<Argb>(inside * 255 / kFadeLength);
        const GPoint at = {area.left + credit.fixed->x, area.top + credit.fixed->y};
        if (alpha) imgc_Draw(credit.image, place(at), scale, 0, alpha << 24 | (kWhite & 0xFFFFFF));
        return;
    }
    if (y >= area.bottom || y + size.height <= area.top) return;
    if (credit.image) {
        imgc_Draw(credit.image, place({center_x_ - size.width / 2, y}), scale);
        return;
    }
    const int room = area.right - area.left - size.width;
    const int indent = credit.side == WndLayout::kStart ? 0
                       : credit.side == WndLayout::kEnd ? room - kRightMargin
                                                        : room / 2;
    fontc_DrawLine(credit.font, credit.text, credit.color, scale, {.at = {area.left + indent, y}});
}

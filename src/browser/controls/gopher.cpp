// browser/controls/gopher.cpp
#include "browser/controls/gopher.h"

#include <algorithm>

#include "browser/caches.h"
#include "browser/controls/server_table.h"
#include "core/text/strings.h"

namespace {

constexpr std::string_view kFirstLevel = "LEVEL0";

// A column of a level. A class of its own, so that the page's other windows are not taken for one.
struct GopherCategory : _StaticWnd {};

// What a button or a text of a category knows beside its text.
struct GopherChoice {
    std::string text_template;  // empty: the text stays as it is
    std::string filter;
    std::string table;  // whose players are counted
};
template <class Wnd>
struct GopherItem : Wnd, GopherChoice {};

std::string ReadAttribute(const MarkupNode& element, std::string_view name, std::string_view missing = {}) {
    const MarkupAttr* attribute = element.Attribute(name);
    return attribute ? attribute->Value() : std::string(missing);
}

std::string JoinFilters(const std::string& chosen, const std::string& next) {
    return chosen.empty() || next.empty() ? chosen + next : chosen + "|" + next;
}

std::string FillIn(std::string text, const _GLBTableWnd& table) {
    using Sum = _GLBTableWnd::PlayerSum;
    str_Replace(text, "%PlayersFiltered", std::to_string(table.SumPlayers(Sum::kPlaying)));
    str_Replace(text, "%PlayersCapacity", std::to_string(table.SumPlayers(Sum::kCapacity)));
    return text;
}

bool IsLevel(std::string_view name) { return name.starts_with("LEVEL"); }

}  // namespace

void _GopherWnd::Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) {
    _Window::Create(name, parent, rect, element);
    back_.Create("GOPHER_BACK_NAV", this, back_.GetRect(), nullptr);
    back_.AddAction({.type = _WindowAction::kGopher, .file = GetName()});
    back_.Show(false);
    for (const std::string& target : targets_) {
        if (_Window* window = FindOnPage(target)) window->Show(false);
    }
    for (_Window* child : GetChildren()) {
        if (!IsLevel(child->GetName())) continue;
        child->Show(child->GetName() == kFirstLevel);
        ArrangeLevel(*child);
    }
    RefreshTexts(*this);
}

bool _GopherWnd::ParseElement(const MarkupNode& element) {
    if (!_Window::ParseElement(element)) return false;
    for (const MarkupNode* child : element.children) {
        if (child->Is("TARGET")) targets_.push_back(child->Text());
        if (child->Is("GOPHER_BACK")) ReadPart(back_, *child);
        if (!child->Is("FILTERS")) continue;
        for (const MarkupNode* category : child->children) {
            if (category->Is("CATEGORY")) ReadCategory(*category);
        }
    }
    return true;
}

void _GopherWnd::ReadCategory(const MarkupNode& element) {
    const std::string level_name = ReadAttribute(element, "LEVEL", kFirstLevel);
    _Window* level = FindChild(level_name);
    if (!level) {
        level = new _Window;
        level->Create(level_name, this, {0, 0, Width(), Height()}, nullptr);
    }
    auto* category = new GopherCategory;
    category->Create("CATEGORY", level, {}, &element);

    const auto add = [&](auto* item, const MarkupNode& from, std::string_view default_name) {
        item->Create(default_name, category, {}, &from);
        item->SetText(from.Text());
        item->filter = ReadAttribute(from, "FILTER");
        item->table = ReadAttribute(from, "TABLE");
        if (from.Text().find('%') != std::string::npos) item->text_template = from.Text();
        return item;
    };
    for (const MarkupNode* child : element.children) {
        if (child->Is("INFO")) add(new GopherItem<_StaticWnd>, *child, "GOPHER_INFO");
        if (!child->Is("ITEM")) continue;
        auto* button = add(new GopherItem<_ButtonWnd>, *child, "GOPHER_BUTTON");
        button->AddAction({.type = _WindowAction::kGopher,
                           .text = ReadAttribute(*child, "TARGET"),
                           .file = GetName(),
                           .field = level_name,
                           .fourth = button->filter});
    }
}

// The categories side by side, and the items of each below one another.
void _GopherWnd::ArrangeLevel(_Window& level) {
    std::vector<_Window*> categories;
    for (_Window* child : level.GetChildren()) {
        if (dynamic_cast<GopherCategory*>(child)) categories.push_back(child);
    }
    if (categories.empty()) return;
    const int text_height = fontc_Measure(GetFont(), "W").height;
    const int width = Width() / static_cast<int>(categories.size());
    const int top = -back_.Height() / 2;
    int left = 0;
    for (_Window* category : categories) {
        category->SetRect({left, top, left + width, top + Height()});
        left += width;
        if (category->GetChildren().empty()) continue;

        const _Window& first = *category->GetChildren().front();
        const GSize size = {first.Width(), first.Height()};
        GPoint at = {width / 2 - (size.width - first.GetRect().left) / 2,
                     first.GetRect().top + 2 * text_height + size.height};
        for (_Window* item : category->GetChildren()) {
            item->SetRect({at.x, at.y, at.x + size.width, at.y + size.height});
            at.y += size.height + text_height;
        }
    }
}

void _GopherWnd::HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) {
    if (IsOwn(sender) && code == kWndGopherRequest) {
        const _WindowAction& choice = *static_cast<const ActionMsg&>(message).action;
        Leave(choice.field);
        if (choice.text.empty()) {
            GoBack();
        } else {
            GoTo(choice.text, choice.field);
        }
        if (!choice.fourth.empty()) {
            filter_ = JoinFilters(filter_, choice.fourth);
            if (!IsLevel(choice.text)) FilterTables(*this);
        }
        RefreshTexts(*this);
    }
    _Window::HandleMessage(sender, code, message);
}

// The back button names no level: it leaves whatever is shown.
void _GopherWnd::Leave(std::string_view level) {
    if (level.empty()) {
        for (_Window* child : GetChildren()) child->Show(false);
    } else if (_Window* window = FindChild(level)) {
        window->Show(false);
    }
}

// To a level or a table.
void _GopherWnd::GoTo(std::string_view target, const std::string& from_level) {
    if (_Window* window = FindOnPage(target)) window->Show();
    const bool to_start = target == kFirstLevel;
    if (!to_start) steps_.push_back({from_level, filter_.size()});
    back_.Show(!to_start);
}

void _GopherWnd::GoBack() {
    const Step step = steps_.empty() ? Step{std::string(kFirstLevel), 0} : steps_.back();
    if (!steps_.empty()) steps_.pop_back();
    if (_Window* level = FindChild(step.level)) level->Show();
    back_.Show(!steps_.empty());
    filter_.resize(std::min(step.filter_length, filter_.size()));
    FilterTables(*this);
}

void _GopherWnd::FilterTables(_Window& under) {
    if (auto* table = dynamic_cast<_GLBTableWnd*>(&under)) return table->ApplyFilter(filter_);
    for (_Window* child : under.GetChildren()) FilterTables(*child);
}

// Tries each choice's filter on its table, and leaves the table with the filter of the choices made.
void _GopherWnd::RefreshTexts(_Window& under) {
    for (_Window* child : under.GetChildren()) {
        if (!child->IsVisible()) continue;
        RefreshTexts(*child);
        const auto* choice = dynamic_cast<GopherChoice*>(child);
        if (!choice || choice->text_template.empty()) continue;
        auto* table = dynamic_cast<_GLBTableWnd*>(FindOnPage(choice->table));
        if (!table) continue;
        table->ApplyFilter(JoinFilters(filter_, choice->filter));
        dynamic_cast<_StaticWnd*>(child)->SetText(FillIn(choice->text_template, *table));
        table->ApplyFilter(filter_);
    }
}

_Window* _GopherWnd::FindOnPage(std::string_view name) {
    _Window* top = this;
    while (top->GetParent()) top = top->GetParent();
    return name.empty() ? nullptr : top->FindChild(name);
}

void _GopherWnd::Notify(MenuNotice notice, const MenuNoticeData& data) {
    _Window::Notify(notice, data);
    if (notice == MenuNotice::kServersRead) RefreshTexts(*this);
}

// platform/dialogs/dialog.cpp
#include "platform/dialogs/dialog.h"

#include <SDL.h>

#include <algorithm>
#include <cassert>

#include "platform/dialogs/box.h"
#include "platform/dialogs/dialog_controls.h"
#include "platform/dialogs/dialog_window.h"
#include "platform/screen_cover.h"
#include "platform/sdl_window.h"

namespace {

constexpr int kIdleFrameMs = 50;  // often enough for a blinking caret
constexpr uint32_t kSideFrameMs = 30;
constexpr int kMostSideFrames = 8;  // of one call, for a burst of keys

bool IsRadio(const PlControl& control) { return control.row.kind == PlControlKind::kRadioButton; }

bool IsInput(const SDL_Event& event) { return event.type >= SDL_KEYDOWN && event.type <= SDL_MOUSEWHEEL; }

// The other windows go on hearing what happens to them, but no keys and no clicks.
void Route(const SDL_Event& event, PlDialogWindow& window) {
    if (window.Take(event) || PlScreenCover::Take(event) || IsInput(event)) return;
    pl_TakeEvent(event);
}

void ShowUntilEnded(PlDialog& dialog) {
    const std::unique_ptr<PlDialogWindow> window = PlDialogWindow::Open(dialog);
    while (window && !dialog.Result()) {
        window->Frame();
        SDL_Event event;
        const int patience = window->HasInput() || dialog.Result() ? 0 : kIdleFrameMs;
        for (bool more = SDL_WaitEventTimeout(&event, patience); more; more = SDL_PollEvent(&event)) {
            Route(event, *window);
            if (event.type == SDL_QUIT) return;
        }
    }
    if (!window) dialog.ClickDefault();
}

bool IsOfMenu(const PlControlRow& row) {
    return row.kind == PlControlKind::kMenu || row.kind == PlControlKind::kMenuItem;
}

}  // namespace

std::optional<intptr_t> PlControl::SelectedValue() const {
    if (selected < 0 || selected >= std::ssize(items)) return std::nullopt;
    return items[selected].value;
}

void PlControl::SortItems() {
    const std::optional<intptr_t> value = SelectedValue();
    std::ranges::stable_sort(items, {}, &PlListItem::text);
    if (value) selected = static_cast<int>(std::ranges::find(items, *value, &PlListItem::value) - items.begin());
}

PlDialog::PlDialog(const PlDialogLayout& layout, Handler handler)
    : caption(layout.caption), layout_(layout), handler_(std::move(handler)) {
    const int bar = std::ranges::any_of(layout.rows, IsOfMenu) ? kMenuBarHeight : 0;
    layout_.height += bar;
    for (const PlControlRow& row : layout.rows) {
        controls_.push_back({row, row.text});
        controls_.back().row.y += bar;
    }
    handler_(*this, {PlDialogEvent::kOpened});
}

PlControl* PlDialog::Find(int id) {
    const auto found = std::ranges::find(controls_, id, [](const PlControl& control) { return control.row.id; });
    return found == controls_.end() ? nullptr : &*found;
}

PlControl& PlDialog::Control(int id) {
    PlControl* control = Find(id);
    assert(control);
    return *control;
}

PlModelessDialog::PlModelessDialog(const PlDialogLayout& layout, PlDialog::Handler handler)
    : dialog_(layout, std::move(handler)), window_(pl_IsAttended() ? PlDialogWindow::Open(dialog_) : nullptr) {}

PlModelessDialog::~PlModelessDialog() = default;

void PlModelessDialog::Frame() {
    if (!window_ || (SDL_GetTicks() - last_frame_ms_ < kSideFrameMs && !window_->HasInput())) return;
    last_frame_ms_ = SDL_GetTicks();
    int frames = 0;
    do window_->Frame();
    while (window_->HasInput() && ++frames < kMostSideFrames);
}

void PlDialog::CheckRadio(int id) {
    size_t first = &Control(id) - controls_.data();
    while (first > 0 && IsRadio(controls_[first - 1])) --first;
    for (size_t i = first; i < controls_.size() && IsRadio(controls_[i]); ++i) {
        controls_[i].checked = controls_[i].row.id == id;
    }
}

void PlDialog::Notify(PlDialogEvent event) {
    if (result_) return;
    if (PlControl* control = Find(event.id)) {
        if (!control->visible || !control->enabled) return;
        if (event.kind == PlDialogEvent::kClicked && IsRadio(*control)) CheckRadio(event.id);
        if (event.kind == PlDialogEvent::kClicked && control->row.kind == PlControlKind::kCheckBox) {
            control->checked = !control->checked;
        }
    }
    handler_(*this, event);
}

void PlDialog::ClickDefault() {
    const auto row = std::ranges::find(layout_.rows, PlControlKind::kDefaultButton, &PlControlRow::kind);
    if (row != layout_.rows.end()) Notify({PlDialogEvent::kClicked, row->id});
}

int pl_RunDialog(const PlDialogLayout& layout, PlDialog::Handler handler) {
    PlDialog dialog(layout, std::move(handler));
    if (pl_IsAttended()) {
        ShowUntilEnded(dialog);
    } else {
        dialog.ClickDefault();
    }
    dialog.Notify({PlDialogEvent::kClicked, kPlCancel});  // unheard when the dialog has ended
    return dialog.Result().value_or(0);
}

// browser/controls/check_box.h
//
// A box to tick (TYPE "CHECKBOX"), with its label beside it or, "AS_BUTTON", inside it. One with GLOBAL_VAR keeps its
// state in the menu variable of its name.
#pragma once

#include "browser/static_text.h"

enum class CheckState { kUnchecked, kChecked, kUndefined };

class _CheckWnd : public _ButtonWnd {
public:
    int IsChecked() const override { return static_cast<int>(check_); }  // a CheckState

    void SetCheck(CheckState check);  // sends nothing
    void SetChecked(bool checked) { SetCheck(checked ? CheckState::kChecked : CheckState::kUnchecked); }

    // As a menu variable has it: "CHECKED" or "UNCHECKED"; anything else is undefined.
    void SetValue(std::optional<std::string_view> value) override;
    std::optional<std::string> GetValue() const override;

    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Draw() override;

private:
    void DrawLabel() const;

    CheckState check_ = CheckState::kUnchecked;
    bool as_button_ = false;
};

// browser/controls/radio.h
//
// A button of a group of which one is checked (TYPE "RADIO"). Checking one, by a click or by SetChecked, clears the
// others of its group under the same parent. Lists and tables are radio windows too: choosing in one of a group
// clears the choice in the others.
#pragma once

#include "browser/static_text.h"

// What a window is, beside being a window, to take part in a group.
class RadioGroupMember {
public:
    virtual int GetGroup() const = 0;  // 0: none
    virtual void Uncheck() = 0;

protected:
    ~RadioGroupMember() = default;
};

// Clears the others of that group among the siblings of the window.
void radio_ClearOthers(const _Window& chosen, int group);

class _RadioWnd : public _ButtonWnd, public RadioGroupMember {
public:
    void SetGroup(int group) { group_ = group; }
    int GetGroup() const override { return group_; }

    int IsChecked() const override { return checked_; }

    // Checking activates the window, as a click does. Clearing sends nothing, and may leave a group without a check.
    virtual void SetChecked(bool checked);
    void Uncheck() override { SetChecked(false); }

    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Draw() override;

protected:
    WndState ShownState() const override { return checked_ ? WndState::kSelected : _ButtonWnd::ShownState(); }

private:
    bool checked_ = false;
    int group_ = 0;
};

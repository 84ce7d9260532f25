// browser/controls/radio_edit.h
//
// A radio button that turns into a field when it is clicked a second time (TYPE "RADIOEDIT"): the last option of a
// group, whose value the player types in. When the field loses the keys, its text goes onto the button.
#pragma once

#include "browser/controls/edit.h"
#include "browser/controls/radio.h"

class _RadioEditWnd : public _Window, public RadioGroupMember {
public:
    _RadioEditWnd();

    int GetGroup() const override { return radio_.GetGroup(); }
    void SetChecked(bool checked);
    void Uncheck() override { SetChecked(false); }

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    // The button and the field hear for it.
    void AddListener(uint32_t mask, WndHandler handler, intptr_t context) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Draw() override;

private:
    void ShowField(bool shown);

    _RadioWnd radio_;
    _EditWnd field_;
    bool armed_ = false;  // the next click shows the field
};

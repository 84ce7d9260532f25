// browser/controls/edit.h
//
// Fields to type into: one line (TYPE "EDIT"), or several with a scroll bar (TYPE "MULTILINE_EDIT"). A press gives a
// field the keys. Every change sends kWndTextChanged; Enter in a single line sends kWndTextEntered and presses the
// screen's button for Enter. A single line can filter a server table while one types.
#pragma once

#include "browser/controls/scroll_bar.h"
#include "glib/device/caps.h"

class _EditWnd : public _StaticWnd {
public:
    void SetText(std::string_view text) override;
    void ClearText() override;
    void SetFocus() override;  // he goes on where the text ends

    // At the caret, as if typed. Nothing happens in a read-only field, or when a number would leave its range.
    void InsertChar(char character, int count = 1);
    void InsertText(std::string_view text, int count = 1);
    void DeleteChars(int count);

    bool IsPassword() const { return password_; }

    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Draw() override;

protected:
    virtual bool IsMultiLine() const { return false; }
    virtual void OnEnter(int repeat);

    bool HandleTyping(WndCode code, const WndMsg& message);  // false when it is something else
    std::string ShownText() const;                           // stars for a password
    bool IsCaretShown() const;                               // it blinks
    int caret_ = 0;                                          // its place in the text

private:
    void OnKeyDown(const KeyMsg& key);
    void AfterChange();
    void SendFilters();
    void KeepCaretInView(const std::string& text, int room);

    bool read_only_ = false, password_ = false, number_ = false;
    int max_length_ = 0x8000;
    int minimum_ = INT32_MIN, maximum_ = INT32_MAX;
    int first_ = 0;  // the first character that is seen
};

class _MEditWnd : public _EditWnd {
public:
    _MEditWnd() { scroll_.SetOwnedByParent(false); }

    void SetText(std::string_view text) override;

    void Create(std::string_view name, _Window* parent, const WndRect& rect, const MarkupNode* element) override;
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;
    void Draw() override;

protected:
    bool IsMultiLine() const override { return true; }
    void OnEnter(int repeat) override { InsertText("\r\n", repeat); }

private:
    GSize TextBox() const;  // what the scroll bar leaves
    void Relayout();

    _ScrollWnd scroll_;
    int first_line_ = 0;
};

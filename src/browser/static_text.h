// browser/static_text.h
//
// A window that shows a text: one line, or a wrapped block. It is the base of every class that has a text. With a FORM
// number it gives its name and text to that form.
#pragma once

#include "browser/window.h"

class _StaticWnd : public _Window {
public:
    bool ParseElement(const MarkupNode& element) override;
    void Draw() override;
    std::optional<std::string> GetValue() const override { return text_; }
    void AppendFormData(int form, std::string& body, bool deep) const override;

    // "{hot}" before a letter makes it a hot key.
    virtual void SetText(std::string_view text);
    // The same with the text that the window's string file has under that key; the key itself when it has none.
    void SetTextByKey(std::string_view key);
    virtual void SetTextInt(int number);
    virtual void ClearText();
    virtual const std::string& GetText() const { return text_; }
    virtual int GetTextInt() const;  // 0 for a text that is no number

    // For what people type: "<b>" is then shown, and does not make the rest bold.
    virtual void ShowTags();

protected:
    // Draws another text in the same place and way, as a combo box does with its item's.
    void DrawText(std::string_view text, int hot_letter = -1) const;
    void FitToText();  // gives a window that the page left without a width or a height those of its text
    std::string LookUp(std::string_view key) const;

    std::string text_;
    int hot_letter_ = -1;  // its place in the text
    WndLayout layout_;
    int edge_ = 0;  // free on each side
    bool wraps_ = false;
    uint32_t text_flags_ = 0;  // for the font cache

private:
    std::optional<WndHotkey> hotkey_;  // of the hot letter
};

// A text that can be pressed. While it is, it holds the mouse. Its TOGGLE_STRING takes turns with its text.
class _ButtonWnd : public _StaticWnd {
public:
    bool ParseElement(const MarkupNode& element) override;
    void HandleMessage(const _Window& sender, WndCode code, const WndMsg& message) override;

    // Of check boxes and radio buttons: 0 or 1, and a check box may also be 2, undefined.
    virtual int IsChecked() const { return 0; }

private:
    std::string toggle_text_;
    int toggle_hot_letter_ = -1;
};

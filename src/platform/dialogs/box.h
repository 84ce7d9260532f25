// platform/dialogs/box.h
//
// Modal message boxes. They work before the window exists and after the graphics device is gone.
// The text always goes to the error stream too; where nobody can click, that is all, and the answer is OK, or No.
#pragma once

#include <string_view>

enum class PlBoxKind {
    kNotice,           // OK
    kWarning,          // OK, with a warning sign
    kError,            // OK, with an error sign
    kWarningOrCancel,  // OK and Cancel, with a warning sign
    kQuestion,         // Yes (kOk) and No (kCancel), which Enter and Escape choose
};

enum class PlAnswer { kOk, kCancel };

// Written with its field names, since the two texts are easily swapped: pl_Box({.caption = c, .text = t}).
struct PlBox {
    std::string_view caption = {};
    std::string_view text = {};
    PlBoxKind kind = PlBoxKind::kNotice;
};

PlAnswer pl_Box(const PlBox& box);

// An error box for a program that is about to die: a process of its own shows it, and this returns at once.
// A fault handler may call it.
void pl_BoxAfterFault(const char* caption, const char* text);

// Somebody can answer a box or a dialog: there is a display, and the program said that a person is at it.
// The game says so as it starts; a dedicated server takes it back, and tests never say it.
bool pl_IsAttended();
void pl_SetAttended(bool attended);

// platform/dialogs/box.cpp
#include "platform/dialogs/box.h"

#include <SDL.h>
#include <spawn.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include "platform/code_page.h"
#include "platform/dialogs/dialog.h"
#include "platform/dialogs/side_window.h"
#include "platform/program.h"
#include "platform/sdl_window.h"
#include "platform/window.h"

namespace {

constexpr SDL_MessageBoxButtonData kButtons[] = {
    {SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, static_cast<int>(PlAnswer::kOk), "OK"},
    {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, static_cast<int>(PlAnswer::kCancel), "Cancel"},
};

constexpr SDL_MessageBoxButtonData kYesAndNo[] = {
    {0, static_cast<int>(PlAnswer::kOk), "Yes"},
    {SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT | SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT,
     static_cast<int>(PlAnswer::kCancel), "No"},
};

bool g_attended = false;

std::string ForDesktop(std::string_view game_text) {
    std::string text = pl_ToUtf8(game_text);
    std::erase(text, '\r');
    for (size_t at; (at = text.find('\t')) != std::string::npos;) text.replace(at, 1, "    ");  // boxes know no tabs
    return text;
}

Uint32 SignOf(PlBoxKind kind) {
    if (kind == PlBoxKind::kNotice || kind == PlBoxKind::kQuestion) return SDL_MESSAGEBOX_INFORMATION;
    return kind == PlBoxKind::kError ? SDL_MESSAGEBOX_ERROR : SDL_MESSAGEBOX_WARNING;
}

PlAnswer Unanswered(PlBoxKind kind) { return kind == PlBoxKind::kQuestion ? PlAnswer::kCancel : PlAnswer::kOk; }

// Where the desktop has no boxes of its own.
PlAnswer AskInDialog(const PlBox& box) {
    using enum PlControlKind;
    constexpr int kWidth = 260, kCharactersInLine = 54, kText = 10;
    int lines = 0;
    for (size_t begin = 0, end; begin <= box.text.size(); begin = end + 1) {
        end = std::min(box.text.find('\n', begin), box.text.size());
        lines += 1 + static_cast<int>(end - begin) / kCharactersInLine;
    }
    const bool question = box.kind == PlBoxKind::kQuestion;
    const bool may_cancel = question || box.kind == PlBoxKind::kWarningOrCancel;
    const int y = 18 + 9 * lines;
    const PlControlRow rows[] = {
        {kText, kLabel, "", 10, 8, kWidth - 20, y - 10},
        {kPlOk, question ? kButton : kDefaultButton, question ? "Yes" : "OK", kWidth - (may_cancel ? 116 : 60), y, 50,
         14},
        {kPlCancel, question ? kDefaultButton : kButton, question ? "No" : "Cancel", kWidth - 60, y, 50, 14},
    };
    const auto hear = [&](PlDialog& dialog, PlDialogEvent event) {
        if (event.kind == PlDialogEvent::kOpened) {
            dialog.caption = box.caption;
            dialog.Control(kText).text = box.text;
        }
        if (event.Clicked(kPlOk)) dialog.End(static_cast<int>(PlAnswer::kOk));
        if (event.Clicked(kPlCancel)) dialog.End(static_cast<int>(may_cancel ? PlAnswer::kCancel : PlAnswer::kOk));
    };
    const PlDialogLayout layout = {"", kWidth, y + 22, std::span(rows).first(may_cancel ? 3 : 2)};
    return static_cast<PlAnswer>(pl_RunDialog(layout, hear));
}

PlAnswer Ask(const PlBox& box, const std::string& caption, const std::string& text) {
    const PlBoxKind kind = box.kind;
    const bool may_cancel = kind == PlBoxKind::kWarningOrCancel || kind == PlBoxKind::kQuestion;
    const SDL_MessageBoxData data = {
        .flags = SignOf(kind) | SDL_MESSAGEBOX_BUTTONS_LEFT_TO_RIGHT,
        .window = pl_FrontWindow(),
        .title = caption.c_str(),
        .message = text.c_str(),
        .numbuttons = may_cancel ? 2 : 1,
        .buttons = kind == PlBoxKind::kQuestion ? kYesAndNo : kButtons,
    };
    int pressed = 0;
    if (SDL_ShowMessageBox(&data, &pressed) != 0) return AskInDialog(box);
    // Closing the box counts as Cancel.
    return may_cancel && pressed != static_cast<int>(PlAnswer::kOk) ? PlAnswer::kCancel : PlAnswer::kOk;
}

}  // namespace

PlAnswer pl_Box(const PlBox& box) {
    const std::string caption = ForDesktop(box.caption);
    const std::string text = ForDesktop(box.text);
    std::fprintf(stderr, "%s%s%s%s", caption.c_str(), caption.empty() ? "" : ": ", text.c_str(),
                 text.ends_with('\n') ? "" : "\n");
    return pl_IsAttended() ? Ask(box, caption, text) : Unanswered(box.kind);
}

void pl_BoxAfterFault(const char* caption, const char* text) {
    if (g_attended && pl_SdlWindow() != nullptr && pl_HasDisplay()) {
        const char* const words[] = {"galesworn", kShowBoxOption, caption, text, nullptr};
        if (posix_spawn(nullptr, kOwnProgram, nullptr, nullptr, const_cast<char**>(words), environ) == 0) return;
    }
    for (const char* piece : {caption, ": ", text, "\n"}) {
        if (write(STDERR_FILENO, piece, std::strlen(piece)) < 0) return;
    }
}

bool pl_IsAttended() { return g_attended && pl_HasDisplay(); }

void pl_SetAttended(bool attended) { g_attended = attended; }

// platform/dialogs/dialog_controls.h
//
// How a dialog's controls look and react, within a frame of Dear ImGui. For platform/dialogs/dialog_window.cpp.
#pragma once

#include <span>
#include <vector>

#include "platform/dialogs/dialog.h"

struct ImFont;

inline constexpr int kMenuBarHeight = 12;  // dialog units

// What the player did in one frame.
struct PlDialogInput {
    std::vector<PlDialogEvent> events;
    bool enter = false;  // and no open list used the key
    bool escape = false;
};

void pl_SetDialogLook();

// Typing and choosing from lists change the controls at once; clicks are only reported.
PlDialogInput pl_DrawControls(std::span<PlControl> controls, ImFont* bold_font);

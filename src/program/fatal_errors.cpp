// program/fatal_errors.cpp
//
// The ways out that core/sys.h offers to every room. They stand here because they take the graphics down.
#include <cstdlib>

#include "core/sys.h"
#include "picture/video/video.h"
#include "platform/dialogs/box.h"
#include "platform/window.h"
#include "session/input/mouse.h"

namespace {

constexpr int kFatalExitCode = -1;

}  // namespace

void sys_FatalExit() {
    pl_DestroyWindow();
    vid_Shutdown();
    pl_ReleaseWindow();
    std::exit(kFatalExitCode);
}

void sys_FatalError(std::string_view text) {
    const std::string kept(text);  // it may belong to a graphics object
    vid_Shutdown();
    Mouse_ShowCursor();
    pl_Box({.caption = "Program Error", .text = kept, .kind = PlBoxKind::kError});
    sys_FatalExit();
}

void sys_WarningBox(const char* caption, const char* text) {
    Mouse_ShowCursor();
    const PlAnswer answer = pl_Box({.caption = caption != nullptr ? caption : "SOFTWARE WARNING",
                                    .text = text != nullptr ? text : "NULL",
                                    .kind = PlBoxKind::kWarningOrCancel});
    if (answer == PlAnswer::kCancel) sys_FatalExit();
    Mouse_HideCursor();
}

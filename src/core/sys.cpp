// core/sys.cpp
#include "core/sys.h"

#include <cstdlib>
#include <vector>

#include "glib/video.h"
#include "platform/box.h"
#include "platform/files.h"
#include "platform/time.h"
#include "platform/window.h"
#include "session/mouse.h"

namespace {

constexpr int kFatalExitCode = -1;
constexpr size_t kMaxEarlyErrorLength = 1023;
constexpr size_t kMaxLoadErrors = 64;
constexpr size_t kMaxDetailLength = 63;

struct ListedError {
    LoadError kind;
    std::string module;
    std::string detail;
};

std::vector<ListedError> g_load_errors;

const char* TextOf(LoadError kind) {
    switch (kind) {
        case LoadError::kOutOfMemory: return "Memory allocation failed";
        case LoadError::kFileNotFound: return "Critical file not found";
        case LoadError::kTooMuchMemory: return "Too much memory allocated";
    }
    return "";
}

// With its line end; empty when the text has fewer lines.
std::string_view LineOf(std::string_view text, int number) {
    for (;; --number) {
        const size_t end = text.find('\n');
        const std::string_view line = end == text.npos ? text : text.substr(0, end + 1);
        if (number == 0) return line;
        text.remove_prefix(line.size());
    }
}

}  // namespace

std::string sys_GameFolder() { return pl_WorkingFolder(); }

uint64_t sys_PerfFrequency() { return kPerfFrequency; }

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

void sys_EarlyErrorBox(EarlyError error) {
    const std::optional<std::string> lines = pl_ReadTextFile("earlyerr.txt");
    pl_Box({.text = lines ? LineOf(*lines, static_cast<int>(error)).substr(0, kMaxEarlyErrorLength)
                          : "Error: Unable to open EARLYERR.TXT"});
}

void sys_AddError(LoadError kind, std::string_view detail, std::string_view module) {
    if (g_load_errors.size() == kMaxLoadErrors) return;
    g_load_errors.push_back({kind, std::string(module), std::string(detail.substr(0, kMaxDetailLength))});
}

void sys_ClearErrors() { g_load_errors.clear(); }

std::optional<std::string> sys_FormatErrors(int index) {
    if (index < 0 || index >= std::ssize(g_load_errors)) return std::nullopt;
    const ListedError& error = g_load_errors[index];
    return error.module + ": " + TextOf(error.kind) + (error.detail.empty() ? "" : " - '" + error.detail + "'") + '\n';
}

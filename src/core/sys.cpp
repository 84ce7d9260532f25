// core/sys.cpp
#include "core/sys.h"

#include <vector>

#include "platform/dialogs/box.h"
#include "platform/files.h"
#include "platform/time.h"

namespace {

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

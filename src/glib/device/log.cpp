// glib/device/log.cpp
#include "glib/device/log.h"

#include <cstdarg>
#include <cstdio>

#include "core/text/strings.h"
#include "core/text/text.h"
#include "glib/device/hardware.h"
#include "platform/files.h"
#include "platform/time.h"

namespace {

// Takes text for the log and puts it into the file or into the string set by DivertLog. Printf
// formats into a fixed buffer and hands the line to Log, which expands the two marker texts and
// picks the target. The file is made with its header when the first text arrives.
constexpr std::string_view kLogFile = "ghw.txt";
constexpr size_t kRuleLength = 64;
constexpr size_t kLongestLine = 2048;

bool g_file_begun = false;
std::string* g_sink = nullptr;

std::string Rule() { return std::string(kRuleLength, '-') + '\n'; }

std::string Header() {
    const PlDateTime now = pl_LocalTime();
    const std::string title = text_Format("GHW.TXT - LOG FILE - %i/%i/%i, %i:%02i:%02i\n",
                                          {now.month, now.day, now.year, now.hour, now.minute, now.second});
    return Rule() + title + Rule() + "GLib4 Release Version\nCompiled for DirectX 9.0b/c\n" + Rule() +
           "OS:        OS_Other\n" + Ghw::ProcessorReport() + Rule();
}

std::string Expand(std::string_view text) {
    // The whole text has to be the marker; inside a longer line it stays as written.
    if (str_EqualNoCase(text, Ghw::kLogBreak)) return Rule();
    if (str_EqualNoCase(text, Ghw::kLogGuid)) return "GUID:       " + Ghw::GuidText(Ghw::Hardware().guid) + '\n';
    return std::string(text);
}

}  // namespace

void Ghw::Log(std::string_view text) {
    // Returns before the file is begun, so a diverted log has no header.
    if (g_sink) {
        *g_sink += Expand(text);
        return;
    }
    // The flag follows the result of the write. If the file cannot be made, this text is dropped
    // and the next one tries again.
    if (!g_file_begun) g_file_begun = pl_WriteTextFile(kLogFile, Header());
    if (g_file_begun) pl_AppendTextFile(kLogFile, Expand(text));
}

void Ghw::Printf(const char* format, ...) {
    char line[kLongestLine];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    Log(line);
}

void Ghw::DivertLog(std::string* sink) {
    g_sink = sink;
    // Also when a sink is set, so the file starts anew once the diversion ends.
    g_file_begun = false;
}

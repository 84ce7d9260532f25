// glib/device/log.h
//
// The graphics log, "ghw.txt" in the game's folder. The first line of a run starts the file anew, below a report
// on the machine. A line that cannot be written is lost without a word.
#pragma once

#include <string>
#include <string_view>

namespace Ghw {

// Two texts that stand for a whole line.
inline constexpr std::string_view kLogBreak = "<BREAK>";  // a rule of dashes
inline constexpr std::string_view kLogGuid = "<GUID>";    // the current adapter's identifier

// Writes the text as it stands: the caller ends the line.
void Log(std::string_view text);

// Cut after 2,047 characters.
[[gnu::format(printf, 1, 2)]] void Printf(const char* format, ...);

// From now on texts are appended to `sink` and the file is left alone. Null starts the file anew.
void DivertLog(std::string* sink);

}  // namespace Ghw

namespace GLib {
using Ghw::Log;
}

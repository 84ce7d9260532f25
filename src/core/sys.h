// core/sys.h
//
// What every room may ask of the running program: its name and version, the state of its window, the message
// pump, and the ways to tell the player that something is wrong.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/switches.h"

class DumpFile;

inline constexpr char sys_TitleText[] = "Ironmere: Galesworn";
inline constexpr char sys_VersionText[] = "V1.6.9.2";
inline constexpr char sys_BuildText[] = "V1.6.9";  // the short form, for the menus

struct SystemBlock {
    uint32_t start_tick = 0;  // pl_Ticks when the window opened
    uint32_t physical_memory_mb = 0;

    std::atomic<bool> has_focus = true;  // the timer's thread reads it
    bool active = true;                  // the player has not gone to another program
    bool block_screen_saver = false;

    // Kept by the video system.
    int32_t display_width = 0;
    int32_t display_height = 0;
    bool windowed = true;

    bool dump_enabled = true;
    bool dump_stack_trace = true;
    const char* dump_file = nullptr;  // without a name there is no dump
    std::string map_file;             // names the functions in the dump

    void (*exit_hook)() = nullptr;                  // the window was destroyed
    void (*crash_hook)(bool dump_saved) = nullptr;  // the program is dying
    void (*shutdown_hook)() = nullptr;              // the game has ended, in whatever way
    void (*dump_hook)(DumpFile&) = nullptr;         // adds the game's own lines to the dump
};

inline SystemBlock SysBlock;

// Set when the window is closed. The menus and the renderer stop on it.
inline bool sys_QuitFlag = false;

inline int32_t sys_ScreenWidth() { return SysBlock.display_width; }
inline int32_t sys_ScreenHeight() { return SysBlock.display_height; }

// The folder that the game runs in, without a closing separator.
std::string sys_GameFolder();

// What pl_PerfCounter counts in a second.
uint64_t sys_PerfFrequency();

// Hands every waiting message to the window. True, once, after the window was destroyed.
// States call it in their ticks, and long loads between their steps.
bool sys_PumpMessages();

// Closes the window and ends the process with exit code -1.
[[noreturn]] void sys_FatalExit();

// Takes the graphics down, shows the text and ends the process with exit code -1.
[[noreturn]] void sys_FatalError(std::string_view text);

// For trouble that the game can live with: OK returns, Cancel ends the process. Either text may be null.
void sys_WarningBox(const char* caption, const char* text);

// What can go wrong before the string tables are there. The values are lines of "earlyerr.txt".
enum class EarlyError { kNoMmx = 0, kNoHeap = 2, kNoArchive = 3, kNoErrorStrings = 4 };

// Shows that line, and returns.
void sys_EarlyErrorBox(EarlyError error);

enum class LoadError { kOutOfMemory = 1, kFileNotFound = 2, kTooMuchMemory = 3 };

// Adds to the list that the loading screen shows. It keeps the first 64 errors, and 63 characters of a detail.
void sys_AddError(LoadError kind, std::string_view detail, std::string_view module);

// Call once they were shown: a list that is not empty abandons the next mission too.
void sys_ClearErrors();

// One error of the list as a line of text; nothing past the end of the list.
std::optional<std::string> sys_FormatErrors(int index);

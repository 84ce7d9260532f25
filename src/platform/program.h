// platform/program.h
//
// The process: how it is entered, which file it runs from, and the one other program that it starts.
#pragma once

#include <span>
#include <string>
#include <string_view>

inline constexpr char kOwnProgram[] = "/proc/self/exe";

// Followed by a caption and a text, it makes the program show that box and nothing else (pl_BoxAfterFault).
inline constexpr char kShowBoxOption[] = "--show-box";

// Prepares the process and runs `game` with the command line as one text. Answers the exit code.
int pl_Main(int argc, char** argv, int (*game)(std::string_view command_line));

// Joins the words so that the game's tokenizer splits them as they were. Double quotes in a word are lost.
std::string pl_JoinCommandLine(std::span<const char* const> words);

// The whole path of the program's file; empty when the system does not tell.
std::string pl_ProgramPath();

// Texts follow the user's language, but numbers are always written with a point.
void pl_UseUserLocale();

// Starts a program of the game's folder, whose output goes to a file. False when it isn't there or does not start.
bool pl_StartProgram(const std::string& path, std::span<const char* const> words, const std::string& output_file);
int pl_ProcessNumber();  // of this one

// Opens an http or https address in the desktop's browser. The address may come from a fetched page, so anything
// else is refused (false).
bool pl_OpenWebAddress(const std::string& address);

// core/files/file_copy.h
//
// Copies of loose files, so that nothing of the player's is lost.
#pragma once

#include <string>
#include <string_view>

// Written with its field names: sys_CopyFileKeepTime({.to = backup, .from = script}).
struct FileCopy {
    std::string_view to;
    std::string_view from;
};

// The copy gets the times at which the source was last read and written. After a failure (false) the destination
// is as it was; a file cannot be copied onto itself.
bool sys_CopyFileKeepTime(const FileCopy& copy);

// For a file of the player's that the game cannot use, and will write anew: keeps it as NAME.old, which only its owner
// can read, and says so. Nothing for a file that is missing or empty.
void sys_SetFileAside(std::string_view file, std::string_view problem);

// False for a file that could not be kept so: writing it anew would lose what is in it.
bool sys_MayReplace(std::string_view file);

inline std::string sys_SetAsideNote;  // what has been said about them, a line each

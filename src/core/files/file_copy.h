// core/files/file_copy.h
//
// Backups of loose files.
#pragma once

#include <string_view>

// Written with its field names: sys_CopyFileKeepTime({.to = backup, .from = script}).
struct FileCopy {
    std::string_view to;
    std::string_view from;
};

// The copy gets the times at which the source was last read and written. After a failure (false) the destination
// is as it was; a file cannot be copied onto itself.
bool sys_CopyFileKeepTime(const FileCopy& copy);

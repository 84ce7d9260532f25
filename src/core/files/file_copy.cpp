// core/files/file_copy.cpp
#include "core/files/file_copy.h"

#include "platform/files.h"

bool sys_CopyFileKeepTime(const FileCopy& copy) {
    if (copy.to.empty() || copy.from.empty() || pl_IsSameFile(copy.to, copy.from)) return false;
    const std::optional<PlFound> source = pl_FileInfo(copy.from);  // before the reading changes its times
    if (!source) return false;
    const std::optional<std::vector<uint8_t>> bytes = pl_ReadFile(copy.from);
    if (!bytes || bytes->size() != source->size || !pl_WriteFile(copy.to, *bytes)) return false;

    // The copy is whole, and counts even where the disk keeps no times.
    pl_SetFileTimes(copy.to, source->times);
    return true;
}

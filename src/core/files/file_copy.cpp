// core/files/file_copy.cpp
#include "core/files/file_copy.h"

#include <string>

#include "core/error_log.h"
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

void sys_SetFileAside(std::string_view file, std::string_view problem) {
    const std::vector<uint8_t> bytes = pl_ReadFile(file).value_or(std::vector<uint8_t>());
    const std::string name(file), kept = name + ".old";
    if (bytes.empty() || !pl_WriteFile(kept, bytes, PlReaders::kOwnerOnly)) return;
    sys_ReportError("%s is not used: %s. It is kept as %s.", name.c_str(), std::string(problem).c_str(), kept.c_str());
}

// core/files/file_copy.cpp
#include "core/files/file_copy.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/error_log.h"
#include "platform/files.h"

namespace {

std::vector<std::string> g_not_kept;

}  // namespace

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
    const std::optional<std::vector<uint8_t>> bytes = pl_ReadFile(file);
    if (bytes ? bytes->empty() : !pl_FileInfo(file)) return;
    if (!sys_MayReplace(file)) return;  // it has been said
    const std::string name(file), kept = name + ".old";
    std::string note = name + " is not used: " + (bytes ? std::string(problem) : "you may not read it") + ". ";
    if (bytes && pl_WriteFile(kept, *bytes, PlReaders::kOwnerOnly)) {
        note += "It is kept as " + kept + ".";
    } else {
        note += "It cannot be copied, and so it stays as it is: nothing new is kept there.";
        g_not_kept.push_back(name);
    }
    sys_ReportError("%s", note.c_str());
    sys_SetAsideNote += note + "\n";
}

bool sys_MayReplace(std::string_view file) { return std::ranges::count(g_not_kept, file) == 0; }

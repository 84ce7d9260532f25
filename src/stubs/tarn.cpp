// stubs/tarn.cpp
//
// Stands in for tarn/ until it is built.
#include "tarn/tarn_np_manager.h"
#include "tarn/tarn_system.h"

std::string tarn_TimeString() { return {}; }
std::string tarn_ProgramName() { return {}; }
void tarn_AppendLine(const char*, std::string_view) {}
void tarn_DeleteFile(const char*) {}
uint32_t tarn_ResolveHost(const char*, bool) { return 0; }

void TarnLog::SetFileName(const char*) {}
void TarnLog::Enable(bool) {}
void TarnNPManager::FlushLogs() {}

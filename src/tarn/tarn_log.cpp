// tarn/tarn_log.cpp
#include "tarn/tarn_log.h"

#include "core/text/text.h"
#include "platform/files.h"
#include "tarn/tarn_system.h"

namespace {

constexpr size_t kMostWaiting = 4096;

}  // namespace

void TarnLog::SetFileName(const char* file) {
    Flush();
    file_ = file;
}

void TarnLog::Line(std::string_view text) {
    if (!IsOn()) return;
    waiting_ += text_Format("%s: %s\n", {tarn_TimeString(), text});
    if (waiting_.size() >= kMostWaiting) Flush();
}

void TarnLog::Flush() {
    if (!waiting_.empty()) pl_AppendTextFile(file_, waiting_);
    waiting_.clear();
}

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

void TarnLog::Packet(std::string_view way, PlAddress peer, size_t bytes) {
    if (IsOn()) Line(text_Format("%s %s:%u %u bytes", {way, tarn_IpToText(peer.ip), peer.port, bytes}));
}

void TarnLog::Flush() {
    if (!waiting_.empty()) pl_AppendTextFile(file_, waiting_);
    waiting_.clear();
}

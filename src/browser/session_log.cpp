// browser/session_log.cpp
#include "browser/session_log.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <string>

#include "platform/files.h"
#include "platform/time.h"

namespace {

constexpr char kLogFile[] = "_mnulib2.txt";
constexpr size_t kBytesPerRow = 16;

PlFile g_log;

std::string Stamp() {
    using namespace std::chrono;
    const PlDateTime now = pl_UtcTime();
    const auto milliseconds = time_point_cast<std::chrono::milliseconds>(system_clock::now()).time_since_epoch() % 1s;
    char stamp[64];
    std::snprintf(stamp, sizeof stamp, "%04d-%02d-%02d %02d:%02d:%02d:%03d  ", now.year, now.month, now.day, now.hour,
                  now.minute, now.second, static_cast<int>(milliseconds.count()));
    return stamp;
}

std::string DumpRow(ByteSpan row) {
    std::string codes = "\t", characters = "\t[";
    for (size_t i = 0; i < kBytesPerRow; ++i) {
        char code[4] = "   ";
        if (i < row.size()) {
            std::snprintf(code, sizeof code, "%02X ", row[i]);
            characters += row[i] < 32 || row[i] > 122 ? '.' : static_cast<char>(row[i]);
        }
        codes += code;
    }
    return codes + characters + "]\n";
}

}  // namespace

void mlog_Start() {
    g_log = pl_Open(kLogFile, PlMode::kCreatePrivate);
    const std::time_t now = std::time(nullptr);
    mlog_Write(std::string("Pagewell session data log : ") + std::asctime(std::gmtime(&now)) +
               "\nVersion: 2.0.0.1\n\n");
}

void mlog_Close() { g_log = {}; }

void mlog_Write(std::string_view text) { g_log.WriteText(text); }

void mlog_WriteStamped(std::string_view text) {
    if (g_log) mlog_Write(Stamp() + std::string(text));
}

void mlog_Dump(ByteSpan bytes) {
    for (; g_log && !bytes.empty(); bytes = bytes.subspan(std::min(bytes.size(), kBytesPerRow)))
        mlog_Write(DumpRow(bytes.first(std::min(bytes.size(), kBytesPerRow))));
}

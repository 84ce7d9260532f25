// session/screens/screenshot.cpp
#include "session/screens/screenshot.h"

#include <vector>

#include "core/files/file.h"
#include "core/switches.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "glib/glib.h"

namespace {

constexpr int kMostScreenshots = 99999;
constexpr size_t kLongestPacket = 128;
constexpr uint8_t kRunPacket = 0x80;
constexpr uint8_t kRunLengthTrueColor = 10;

std::vector<uint32_t> BottomRowFirst(std::span<const uint32_t> pixels, GSize size) {
    std::vector<uint32_t> ordered;
    for (int row = size.height - 1; row >= 0; --row) {
        for (const uint32_t pixel : pixels.subspan(static_cast<size_t>(row) * size.width, size.width))
            ordered.push_back(pixel & 0xFFFFFF);
    }
    return ordered;
}

void AppendPackets(std::vector<uint8_t>& out, std::span<const uint32_t> pixels) {
    const auto starts_run = [&](size_t at) { return at + 1 < pixels.size() && pixels[at] == pixels[at + 1]; };
    for (size_t at = 0, count = 0; at < pixels.size(); at += count) {
        const bool run = starts_run(at);
        const auto belongs = [&](size_t next) { return run ? pixels[next] == pixels[at] : !starts_run(next); };
        for (count = 1; count < kLongestPacket && at + count < pixels.size() && belongs(at + count);) ++count;

        out.push_back(static_cast<uint8_t>((run ? kRunPacket : 0) | (count - 1)));
        for (const uint32_t pixel : pixels.subspan(at, run ? 1 : count)) {
            for (const int shift : {0, 8, 16}) out.push_back(static_cast<uint8_t>(pixel >> shift));
        }
    }
}

}  // namespace

void ss_NextFileName() {
    const bool tga = ss_CaptureFlag || sys_StartSwitches.tga_screenshots;
    for (int number = 0; number < kMostScreenshots; ++number) {
        const std::string file = text_Format("SS%05d.%s", {number, tga ? "tga" : "jpg"});
        if (file_ExistsPlain(file)) continue;
        if (tga) return ss_TakeTgaSnapshot(file);
        GLib::TakeSnapshot(file.c_str(), GPictureFile::Jpeg);
        return;
    }
}

void ss_TakeTgaSnapshot(std::string_view file) {
    const gfx::Rect view = GLib::GetViewportRect();
    const GSize size = {view.right - view.left, view.bottom - view.top};
    std::vector<uint32_t> pixels(static_cast<size_t>(size.width) * size.height);
    if (GLib::CaptureBackBuffer(nullptr, pixels) == GERR_OK) ss_WriteTga(file, pixels, size);
}

void ss_WriteTga(std::string_view file, std::span<const uint32_t> pixels, GSize size) {
    std::vector<uint8_t> bytes = {0, 0, kRunLengthTrueColor, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    for (const int side : {size.width, size.height})
        bytes.insert(bytes.end(), {static_cast<uint8_t>(side), static_cast<uint8_t>(side >> 8)});
    bytes.insert(bytes.end(), {24, 0});
    AppendPackets(bytes, BottomRowFirst(pixels, size));
    pl_WriteFile(sys_ChangeExt(FileExt("tga"), file), bytes);
}

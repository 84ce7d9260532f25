// tests/support/glib_session.h
//
// The graphics library, up and running for as long as a test needs it:
//
//     test::GLibSession glib;                                     // draws nothing, records every call
//     test::GLibSession glib(test::Drawing::OpenGL, {64, 48});    // real pixels, in a hidden window
//
// Shaders are allowed up to 1.4, alpha is tested against 128, and the log goes into `log`, not into a file.
#pragma once

#include <string>
#include <vector>

#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "platform/gfx/call_log.h"

namespace test {

enum class Drawing { Recorded, OpenGL };

class GLibSession {
public:
    explicit GLibSession(Drawing drawing = Drawing::Recorded, GSize size = {640, 480});
    ~GLibSession();

    gfx::Device& Device() const { return *GLib::GetDevice(); }

    // Begins a scene on a cleared back buffer.
    void BeginFrame(gfx::Argb clear_color = 0xFF000000);

    // The back buffer as 0x00RRGGBB, top row first.
    std::vector<uint32_t> Pixels() const;
    uint32_t Pixel(int x, int y) const;

    // Loses the device and brings it back, the way the game's frames do.
    void LoseAndRecoverDevice();

    bool Logged(std::string_view text) const { return log.find(text) != std::string::npos; }

    gfx::CallLog calls;  // since the device was made ready; stays empty with OpenGL
    std::string log;
};

}  // namespace test

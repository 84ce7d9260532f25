// tests/support/test_device.cpp
#include "tests/support/test_device.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <stdexcept>

namespace test {

// Opens graphics devices for tests and turns what they draw into pictures to compare or save. The
// backend choice is global, so it is set just before the adapters are opened and put back to
// automatic afterwards, which drops any choice made earlier.
UseOpenGL::UseOpenGL() {
    // The final 0 keeps a value that the environment already has.
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    gfx::ChooseBackend(gfx::BackendChoice::OpenGL);
}

UseOpenGL::~UseOpenGL() { gfx::ChooseBackend(gfx::BackendChoice::Automatic); }

TestDevice::TestDevice(gfx::BackendChoice backend, const gfx::PresentParams& params) {
    std::optional<UseOpenGL> open_gl;
    if (backend == gfx::BackendChoice::OpenGL) open_gl.emplace();
    gfx::ChooseBackend(backend);
    if (const auto adapters = gfx::Adapters::Open()) device_ = adapters->CreateDevice(params);
    // Put back before the check, so that a throw does not leave the choice behind.
    gfx::ChooseBackend(gfx::BackendChoice::Automatic);
    if (!device_) throw std::runtime_error("no graphics device");
}

gfx::Picture PictureOf(gfx::Surface& surface) {
    gfx::Picture picture(surface.Width(), surface.Height());
    picture.pixels = surface.ReadArgb();
    return picture;
}

gfx::Picture Screenshot(gfx::Device& device) { return PictureOf(*device.BackBuffer()); }

bool SavePng(const gfx::Picture& picture, const std::string& path) {
    const std::vector<uint8_t> file = gfx::EncodePng(picture);
    std::ofstream out(path, std::ios::binary);
    out.write(reinterpret_cast<const char*>(file.data()), file.size());
    // Flushing first lets a failed write show in the result.
    return !file.empty() && out.flush();
}

// Alpha counts too. 0xFF102030 against 0xFF142033 differs by 3, 0, 4 and 0, which gives 4.
int ColorDistance(Argb a, Argb b) {
    int distance = 0;
    for (int shift = 0; shift < 32; shift += 8)
        distance =
            std::max(distance, std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF)));
    return distance;
}

}  // namespace test

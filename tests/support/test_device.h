// tests/support/test_device.h
//
// A graphics device for tests, and a way to look at what it drew:
//
//     test::TestDevice device(gfx::BackendChoice::OpenGL, {.width = 64, .height = 48});
//     device->Clear(gfx::kClearTarget, 0xFF102030);
//     EXPECT_EQ(test::Screenshot(*device).At(3, 4), 0xFF102030);
//     test::SavePng(test::Screenshot(*device), "/tmp/look.png");
//
// OpenGL is the real one, in a window that nobody sees.
#pragma once

#include <string>

#include "platform/gfx/adapters.h"
#include "platform/gfx/pictures/picture_codec.h"

namespace test {

// While it lives, adapters that are opened (by GLib::Init too) are those of OpenGL.
class UseOpenGL {
public:
    UseOpenGL();
    ~UseOpenGL();
};

// Throws when the device cannot be had.
class TestDevice {
public:
    explicit TestDevice(gfx::BackendChoice backend, const gfx::PresentParams& params = {});

    gfx::Device& operator*() const { return *device_; }
    gfx::Device* operator->() const { return device_.get(); }

private:
    std::unique_ptr<gfx::Device> device_;
};

gfx::Picture PictureOf(gfx::Surface& surface);
gfx::Picture Screenshot(gfx::Device& device);  // of the back buffer
bool SavePng(const gfx::Picture& picture, const std::string& path);

// The largest difference between two colours in any one channel.
int ColorDistance(Argb a, Argb b);

}  // namespace test

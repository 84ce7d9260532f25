// tests/support/glib_session.cpp
#include "tests/support/glib_session.h"

#include <stdexcept>

#include "glib/device/render_states.h"
#include "tests/support/test_device.h"

namespace test {
namespace {

constexpr int kAlphaReference = 128;
constexpr uint32_t kRgb = 0x00FFFFFF;

GResult InitOn(Drawing drawing) {
    const UseOpenGL until_the_adapters_are_open;
    if (drawing == Drawing::Recorded) gfx::ChooseBackend(gfx::BackendChoice::Null);
    return GLib::Init();
}

}  // namespace

GLibSession::GLibSession(Drawing drawing, GSize size) {
    Ghw::DivertLog(&log);
    if (InitOn(drawing) != GERR_OK || GLib::CreateDevice(0, {size.width, size.height}) != GERR_OK) {
        Ghw::DivertLog(nullptr);
        throw std::runtime_error("the graphics library did not start:\n" + log);
    }
    GLib::SetShaderLimits(kShader11, kShader14);
    GLib::SetAlphaTest(kAlphaReference);
    if (drawing == Drawing::Recorded) Device().Record(&calls);
}

GLibSession::~GLibSession() {
    GLib::SetResetCallback(nullptr, nullptr);
    GLib::SetShaderLimits(kShaderNone, kShaderNone);
    GLib::ReleaseD3D();
    Ghw::DesiredStates() = {};  // or the next device would cull as this one's last material did
    Ghw::DivertLog(nullptr);
}

void GLibSession::BeginFrame(gfx::Argb clear_color) {
    GLib::BeginScene();
    GLib::SetClearColor(clear_color);
    GLib::ClearRect(nullptr, GClear::ColorAndDepth);
}

std::vector<uint32_t> GLibSession::Pixels() const {
    std::vector<uint32_t> pixels = Device().BackBuffer()->ReadArgb();
    for (uint32_t& pixel : pixels) pixel &= kRgb;
    return pixels;
}

uint32_t GLibSession::Pixel(int x, int y) const { return Pixels().at(y * Device().BackBuffer()->Width() + x); }

void GLibSession::LoseAndRecoverDevice() {
    for (const gfx::DeviceStatus status : {gfx::DeviceStatus::Lost, gfx::DeviceStatus::NotReset}) {
        Device().ProvokeStatus(status);
        GLib::CheckDevice();
    }
    if (GLib::CheckDevice() != GERR_OK) throw std::runtime_error("the device did not come back:\n" + log);
}

}  // namespace test

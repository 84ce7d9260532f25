// glib/device/device_life.cpp
//
// The life of the graphics device: opened, made, reset into another mode or after a loss, and ended.
#include <algorithm>
#include <utility>

#include "glib/buffers.h"
#include "glib/device/frame.h"
#include "glib/device/ghw.h"
#include "glib/device/hardware.h"
#include "glib/device/render_states.h"
#include "glib/held.h"
#include "glib/images/image.h"
#include "glib/textures/env_cube.h"
#include "platform/window.h"

namespace {

// Owns the adapters, the device and the hardware record that the rest of GLib reads through
// Ghw::Hardware(). The order is Init, CreateDevice, then ChangeMode or CheckDevice as needed,
// Shutdown and ReleaseD3D. Both ChangeMode and CheckDevice go through Reset, which drops
// everything that lives on the device, resets it and makes those objects again. CreateDevice
// shares the restoring half, so buffers whose owners outlive a device come back with the next one.
constexpr int kBytesPerMb = 1 << 20;

std::unique_ptr<gfx::Adapters> g_adapters;
std::unique_ptr<gfx::Device> g_device;
GHardware g_hardware;
void (*g_before_reset)() = nullptr;
void (*g_after_reset)() = nullptr;

// The count is 0 while g_adapters is null, so whoever passes this test may use g_adapters.
bool IsAdapter(int adapter) { return adapter >= 0 && adapter < GLib::GetAdapterCount(); }

const char* StyleName(const GDisplayMode& mode) { return mode.windowed ? "Windowed" : "Fullscreen"; }

void LogAdapter(int adapter, const gfx::AdapterId& id) {
    const auto [product, version, sub_version, build] = id.driver_version;
    Ghw::Printf("Device %d:  %s\n", adapter, id.description.c_str());
    Ghw::Printf("           %s\n", id.driver.c_str());
    Ghw::Printf("           %d.%d.%d.%d\n", product, version, sub_version, build);
    Ghw::Printf("           %04X %04X %04X\n", id.vendor_id, id.device_id, id.subsystem_id);
    Ghw::Printf("           %s\n", Ghw::GuidText(id.guid).c_str());
}

void LogAbilities(const GDisplayCaps& caps, const gfx::Caps& abilities) {
    Ghw::Log(caps.Has(kCapsCertified) ? "Driver:   WHQL certified\n" : "Driver:   non-WHQL certified\n");
    // Features always sets levels 6 and 7, so 7 is what remains when neither 9 nor 8 is present.
    Ghw::Printf("Driver:   DX%d level\n", caps.Has(kCapsDriverLevel9) ? 9 : caps.Has(kCapsDriverLevel8) ? 8 : 7);

    const auto has = [&caps](uint32_t feature) { return caps.Has(feature) ? "YES" : "NO"; };
    Ghw::Printf("Supports: T&L:%s  HWVS:%s  HWPS:%s  PALSKIN:%s\n", has(kCapsHardwareTransform),
                has(kCapsVertexShaders), has(kCapsPixelShaders), has(kCapsPaletteSkinning));

    // The raw versions are needed here, as GDisplayCaps holds only feature bits. 0xFFFE0200 prints
    // as 2.0: the masks drop the upper half.
    const uint32_t vs = abilities.vertex_shader_version;
    const uint32_t ps = abilities.pixel_shader_version;
    Ghw::Printf("Max VS Version:%u.%u\nMax PS Version:%u.%u\n", vs >> 8 & 0xFF, vs & 0xFF, ps >> 8 & 0xFF, ps & 0xFF);
}

void LogAntialiasing(std::span<const int> offered, int asked) {
    if (offered.empty()) {
        if (asked != 0) Ghw::Log("AA not supported: 0\n");
        return;
    }
    Ghw::Log("Maskable AA: ");
    for (const int samples : offered) Ghw::Printf("%dx ", samples);
    Ghw::Log("\n");
}

void MeasureMemory() {
    // GetVideoMemory answers -1 for an unknown adapter, which would become about 4 billion if it
    // were cast unclamped; 0 is logged as unknown.
    g_hardware.video_memory = static_cast<uint32_t>(std::max<int64_t>(Ghw::GetVideoMemory(g_hardware.adapter), 0));
    if (g_hardware.video_memory != 0)
        Ghw::Printf("Approx Vid Mem: %uMb\n", g_hardware.video_memory / kBytesPerMb);
    else
        Ghw::Log("Approx Vid Mem: Unknown\n");

    g_hardware.texture_memory = g_device->AvailableTextureMemory();
    Ghw::Printf("Approx Tex Mem: %5.1fMb\n", static_cast<double>(g_hardware.texture_memory) / kBytesPerMb);
}

void ExamineAdapter() {
    const auto keeps = [](gfx::Format format) { return g_adapters->FormatOk(0, gfx::ResourceType::Texture, format); };
    g_hardware.dxt1 = keeps(gfx::Format::Dxt1);
    g_hardware.dxt3 = keeps(gfx::Format::Dxt3);
    g_hardware.dxt5 = keeps(gfx::Format::Dxt5);

    const gfx::AdapterId& id = g_adapters->Id();
    g_hardware.guid = id.guid;
    // Must come before GetDisplayInfo, which applies the workarounds: with small_textures set, a
    // reported 4096 becomes 256, and so does max_texture_side.
    g_hardware.workarounds = Ghw::DetectVendor(id);

    const GDisplayCaps caps = GLib::GetDisplayInfo();
    g_hardware.max_anisotropy = g_adapters->GetCaps().max_anisotropy;
    g_hardware.max_texture_side = caps.max_texture_width;
    // The materials' own number of stages is the upper bound, however many textures the adapter
    // can combine.
    g_hardware.usable_stages = std::min(caps.max_simultaneous_textures, kMaterialStages);
    LogAbilities(caps, g_adapters->GetCaps());
}

// Called only once the device has taken the mode, so a failed ChangeMode leaves the window as it
// was. CheckDevice keeps the mode and does not come here.
void ShapeWindow(const GDisplayMode& mode) {
    pl_SetWindowMode({mode.width, mode.height}, mode.windowed ? PlWindowStyle::kFramed : PlWindowStyle::kFullScreen);
}

// The device refuses a reset for as long as one of these holds an object of its default pool.
void ReleaseDeviceObjects() {
    GDynamicIB::PreResetCB();
    GDynamicVB::PreResetCB();
    GStaticIB::PreResetCB();
    GStaticVB::PreResetCB();
    GTexRT::PreResetCB();
    GEnvCube::PreResetCB();
    Ghw::CloseFrameObjects();
}

// Makes things again in the reverse order of ReleaseDeviceObjects; a new pair belongs at mirrored
// places in both. The states come last, since a device that is new or has been reset holds
// Direct3D's defaults and not what was set before.
void RestoreDeviceObjects() {
    Ghw::OpenFrameObjects();
    GEnvCube::PostResetCB();
    GTexRT::PostResetCB();
    GStaticVB::PostResetCB();
    GStaticIB::PostResetCB();
    GDynamicVB::PostResetCB();
    GDynamicIB::PostResetCB();
    Ghw::ForceStates();
    GLib::ApplyDefaultSetup();
}

// The display that holds changes only when this succeeds, so that the next try goes back to the old one.
bool Reset(const GDisplay& display) {
    Ghw::Log("Resetting device....\n");
    // After a failed reset the next try calls this again with no g_after_reset in between, so the
    // callback must bear being called twice in a row.
    if (g_before_reset) g_before_reset();
    ReleaseDeviceObjects();
    // On failure the objects stay released: buffers answer false to Exists() until a later reset
    // succeeds.
    if (!g_device->Reset(display.params)) return false;

    // Recorded before anything is restored, so that whatever reads Ghw::Hardware() meanwhile sees
    // the new display.
    g_hardware.display = display;
    RestoreDeviceObjects();
    // Runs after the buffers exist again, so the owner can refill the static ones, which come back
    // empty.
    if (g_after_reset) g_after_reset();
    Ghw::SendBaseStates();
    Ghw::ResendGamma();
    return true;
}

// SweepCount grows with every sweep, so code that remembers an older value can tell that shared
// objects have been freed since.
void FreeSharedObjects() {
    GLib::FreeAllImages();
    GLib::FreeAllMaterials();
    GLib::FreeAllTextures();
    ++GLib::SweepCount;
}

}  // namespace

GResult GLib::Init() {
    if (g_adapters) {
        Log("Error: GLib has already been initted\n");
        return GERR_ALREADY;
    }
    g_adapters = gfx::Adapters::Open();
    if (!g_adapters) {
        Log("Error: Could not create Direct3D9 object\n");
        return GERR_NO_D3D;
    }
    g_hardware = {};
    g_hardware.certified = g_adapters->Id().whql_level != 0;  // the video test asks before there is a device
    for (int adapter = 0; adapter < GetAdapterCount(); ++adapter) LogAdapter(adapter, g_adapters->Id());
    Log(Ghw::kLogBreak);
    return GERR_OK;
}

GResult GLib::ReleaseD3D() {
    if (!g_adapters) return GERR_NOT_READY;
    // The device must go before the adapters it was made from.
    if (g_device) Shutdown();
    g_adapters.reset();
    return GERR_OK;
}

gfx::Adapters* GLib::GetD3D() { return g_adapters.get(); }

gfx::Device* GLib::GetDevice() { return g_device.get(); }

int GLib::GetAdapterCount() { return g_adapters ? g_adapters->Count() : 0; }

// Null for an adapter that does not exist; GetAdapterCaps uses this as its test.
const char* GLib::GetAdapterName(int adapter) {
    return IsAdapter(adapter) ? g_adapters->Id().description.c_str() : nullptr;
}

std::optional<GGuid> GLib::GetAdapterGuid(int adapter) {
    if (!IsAdapter(adapter)) return std::nullopt;
    return g_adapters->Id().guid;
}

// The checks and ChooseDisplay come before anything is changed, so a failure up to there leaves
// the hardware record as it was. The reset callbacks are not called for a new device.
GResult GLib::CreateDevice(int adapter, const GDisplayMode& mode) {
    if (g_device) return GERR_ALREADY;
    if (!g_adapters) return GERR_NO_D3D;
    if (!IsAdapter(adapter)) return GERR_BAD_ARG;
    Ghw::Printf("CreateDevice:  device:%d   %dx%d  Z  %s  %s  aa%d  v%d\n", adapter, mode.width, mode.height,
                StyleName(mode), Ghw::ModeTypeName(mode.type), mode.antialias, mode.vsync);

    const std::optional<GDisplay> display = Ghw::ChooseDisplay(*g_adapters, mode);
    if (!display) return GERR_FAIL;
    g_device = g_adapters->CreateDevice(display->params);
    if (!g_device) {
        Ghw::Printf("Failed to initialize...  (%8X)\n", GERR_FAIL);
        return GERR_FAIL;
    }
    // The record is filled before the measuring: MeasureMemory reads the adapter from it, and
    // GetDisplayInfo, called by ExamineAdapter, reads the adapter and the display.
    g_hardware.adapter = adapter;
    g_hardware.display = *display;
    MeasureMemory();
    ExamineAdapter();
    LogAntialiasing(display->antialias_samples, mode.antialias);
    Log(Ghw::kLogBreak);
    ShapeWindow(mode);

    FreeAllMaterials();
    FreeAllTextures();
    RestoreDeviceObjects();  // of owners that outlived an earlier device
    Ghw::OpenDrawBuffers();
    CreateDefaultMaterials();
    SetFogMode(kFogUnset);
    Ghw::SendBaseStates();
    return GERR_OK;
}

// When no display fits, the device is left alone. When the reset itself fails, the device objects
// are already gone, but the old display is still on record and CheckDevice can go back to it.
GResult GLib::ChangeMode(const GDisplayMode& mode) {
    if (!g_device) return GERR_NOT_READY;
    Ghw::Printf("ChangeDeviceMode:  device:%d   %dx%d  %s  %s  aa%d\n", g_hardware.adapter, mode.width, mode.height,
                StyleName(mode), Ghw::ModeTypeName(mode.type), mode.antialias);

    const std::optional<GDisplay> display = Ghw::ChooseDisplay(*g_adapters, mode);
    if (!display) return GERR_FAIL;
    if (!Reset(*display)) {
        Ghw::Printf("Failed to reinitialize...  (%8X)\n", GERR_FAIL);
        return GERR_FAIL;
    }
    ShapeWindow(mode);
    Log(Ghw::kLogBreak);
    return GERR_OK;
}

GResult GLib::CheckDevice() {
    if (!g_device) return GERR_NOT_READY;
    // A minimised window counts as a lost device, so no reset is tried until it is shown again.
    if (pl_IsWindowMinimised()) return GERR_DEVICE_LOST;
    if (g_device->TestStatus() == gfx::DeviceStatus::Ok) return GERR_OK;
    if (g_device->TestStatus() == gfx::DeviceStatus::Lost) return GERR_DEVICE_LOST;
    // Reached when the device is neither working nor still lost, and so can be reset. The answer
    // is GERR_FAIL even if that works; GERR_OK comes from a later call.
    Reset(g_hardware.display);
    return GERR_FAIL;
}

// Replaces the earlier pair. Either may be null, as Reset tests each before calling it.
void GLib::SetResetCallback(void (*before_reset)(), void (*after_reset)()) {
    g_before_reset = before_reset;
    g_after_reset = after_reset;
}

// Shared objects are freed while the device still exists, and this happens even if there is none.
// The buffers' objects remain with their owners, marked to be made again by the next CreateDevice.
void GLib::Shutdown() {
    FreeSharedObjects();
    Ghw::CloseDrawBuffers();
    GObject::ReportLive();
    if (!g_device) return;
    ReleaseDeviceObjects();
    Log("Destroying device....\n");
    g_device.reset();
}

// The device lives on, so the default materials are made again at once. Unlike in Shutdown, the
// report comes before the freeing.
void Ghw::DestroyAllObjects() {
    Log("Call to: Ghw.DestroyAllObjects\n");
    GObject::ReportLive();
    GLib::DumpImages();
    FreeSharedObjects();
    GLib::CreateDefaultMaterials();
}

// Refers to the one live record, whose values change with a new device or a reset; copy what must
// outlast that.
const GHardware& Ghw::Hardware() { return g_hardware; }

// Changes only the record, not the device. The old value is returned so that the caller can put it
// back.
int Ghw::ExchangeStencilBits(int bits) { return std::exchange(g_hardware.display.stencil_bits, bits); }

// 64 bits wide, so that -1 for no adapter stays distinct from any 32-bit size.
int64_t Ghw::GetVideoMemory(int adapter) { return IsAdapter(adapter) ? int64_t{g_adapters->Id().video_memory} : -1; }

// This and the two below are filled in by ExamineAdapter, so they mean something only after
// CreateDevice.
bool Ghw::HasDXT1() { return g_hardware.dxt1; }

bool Ghw::HasDXT3() { return g_hardware.dxt3; }

bool Ghw::HasDXT5() { return g_hardware.dxt5; }

bool Ghw::IsMultisampled() { return g_hardware.display.params.samples != 0; }

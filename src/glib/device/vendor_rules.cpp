// glib/device/vendor_rules.cpp
#include "glib/device/vendor_rules.h"

#include <algorithm>
#include <initializer_list>

#include "core/byte_reader.h"
#include "core/text/text.h"
#include "glib/device/log.h"
#include "platform/gfx/adapters.h"

namespace {

struct Adapter {
    uint32_t device;
    uint32_t subsystem;
    int driver_build;
    std::string guid;

    bool Is(std::initializer_list<uint32_t> devices) const { return std::ranges::count(devices, device) > 0; }
    bool IsBetween(uint32_t first, uint32_t last) const { return device >= first && device <= last; }
};

constexpr uint32_t kVendor3dfx = 0x121A;

// This driver does not name its maker.
constexpr std::string_view kUnnamed3dfxGuid = "D7B70EE0-4340-11CF-7D-63-01-20-A5-C2-C9-35";
constexpr uint32_t kUnnamed3dfxDevice = 2;

constexpr std::string_view kLate3dfxGuids[] = {
    "D7B71CFA-4342-11CF-7D-63-01-20-A7-C2-C9-35",
    "D7B71CFA-4342-11CF-CF-67-01-20-A6-C2-C9-35",
    "D7B71CFA-4342-11CF-7D-63-01-20-A5-C2-C9-35",
    "D7B71CFA-4342-11CF-EE-62-01-20-A6-C2-C9-35",
};

void Enable(bool& workaround, const char* name) {
    workaround = true;
    Ghw::Printf("%s workaround enabled\n", name);
}

void NvidiaRules(const Adapter& adapter, GWorkarounds& out) {
    if (adapter.driver_build < 650) Enable(out.multilight, "Multilight");
    if (adapter.driver_build >= 4000 && adapter.driver_build < 4300) Enable(out.multipass, "Multipass");

    if (adapter.Is({0x0020})) out.small_textures = adapter.guid == "D7B71E3E-4360-11CF-DD-73-51-25-A6-C2-C9-35";
    if (adapter.Is({0x0100, 0x0101, 0x0103})) {
        out.nvidia_early_family = true;
        if (adapter.guid == "D7B71E3E-4240-11CF-1F-77-20-70-BF-C2-CD-35") Enable(out.small_textures, "Texsize");
    }
    if (adapter.Is({0x0110, 0x0111, 0x0113})) Enable(out.static_vb, "StaticVB");
    out.nvidia_family_1 = adapter.IsBetween(0x0250, 0x025F);
    out.nvidia_family_2 = adapter.device >= 0x0300;
    out.keep_dxt5 = out.nvidia_early_family || out.static_vb || out.nvidia_family_1 ||
                    adapter.IsBetween(0x0150, 0x0153) || adapter.Is({0x0200});
}

void ThreeDfxRules(const Adapter& adapter, GWorkarounds& out) {
    out.small_textures = out.resend_states = true;
    out.no_texture_ops = out.prefers_three_stages = adapter.Is({1, 2, 3, 5});
    if (adapter.Is({2})) {
        const bool late = std::ranges::count(kLate3dfxGuids, adapter.guid) > 0;
        out.forced_setups = late ? GForcedSetups::ThreeDfxC : GForcedSetups::ThreeDfxB;
    }
    if (adapter.Is({5})) {
        Ghw::Log("VOODOO3\n");
        out.no_current_first = true;
        out.forced_setups = GForcedSetups::ThreeDfxA;
    }
}

void AtiRules(const Adapter& adapter, GWorkarounds& out) {
    if (adapter.Is({0x4742})) {
        out.forced_setups = GForcedSetups::AtiA;
        out.no_texture_ops = true;
    }
    if (adapter.Is({0x4C42, 0x4C49, 0x4C4D, 0x4C50, 0x4C52})) {
        out.forced_setups = GForcedSetups::AtiB;
        Ghw::Log("Tristrip workaround enabled\n");
    }
    out.ati_family = adapter.Is({0x514C, 0x514E, 0x514F});
}

void IntelRules(const Adapter& adapter, GWorkarounds& out) {
    out.no_current_first = adapter.Is({0x7121, 0x7125}) || (adapter.Is({0x7800}) && adapter.subsystem != 0x01001092);
}

void NoTextureOps(const Adapter&, GWorkarounds& out) { out.no_texture_ops = true; }

struct Vendor {
    uint32_t id;
    const char* log_line;
    void (*rules)(const Adapter&, GWorkarounds&);
};

constexpr Vendor kVendors[] = {
    {0x10DE, "VENDOR_NVIDIA\n", NvidiaRules}, {kVendor3dfx, "VENDOR_3DFX\n", ThreeDfxRules},
    {0x1002, "VENDOR_ATI\n", AtiRules},       {0x8086, "VENDOR_INTEL\n", IntelRules},
    {0x10D9, nullptr, NoTextureOps},          {0x1142, nullptr, NoTextureOps},
    {0x104C, "VENDOR_DIAMOND\n", nullptr},    {0x1163, "VENDOR_DIAMOND\n", nullptr},
    {0x102B, "VENDOR_MATROX\n", nullptr},     {0x003D, "VENDOR_REAL3D\n", nullptr},
    {0x110B, "VENDOR_LEADTEK\n", nullptr},    {0x105D, "VENDOR_NUMBER9\n", nullptr},
};

}  // namespace

GWorkarounds Ghw::DetectVendor(const gfx::AdapterId& id) {
    Adapter adapter = {id.device_id, id.subsystem_id, id.driver_version.back(), GuidText(id.guid)};
    uint32_t vendor_id = id.vendor_id;
    if (adapter.guid == kUnnamed3dfxGuid) {
        vendor_id = kVendor3dfx;
        adapter.device = kUnnamed3dfxDevice;
    }

    GWorkarounds workarounds;
    const Vendor* vendor = std::ranges::find(kVendors, vendor_id, &Vendor::id);
    if (vendor == std::end(kVendors)) return workarounds;
    if (vendor->log_line) Log(vendor->log_line);
    if (vendor->rules) vendor->rules(adapter, workarounds);
    return workarounds;
}

std::string Ghw::GuidText(const std::array<uint8_t, 16>& guid) {
    ByteReader in(guid);
    std::string text = text_Format("%08X-%04X-%04X", {in.U32(), in.U16(), in.U16()});
    while (in.Left() > 0) text += text_Format("-%02X", {in.U8()});
    return text;
}

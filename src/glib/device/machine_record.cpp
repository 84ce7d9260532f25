// glib/device/machine_record.cpp
//
// The processor and the memory, as the log and the choice of video settings see them.
#include "core/machine/cpu_info.h"
#include "core/text/text.h"
#include "glib/device/ghw.h"
#include "glib/device/hardware.h"
#include "platform/time.h"

namespace {

// Measures the processor's clock and gathers facts on processor, memory and adapter into a record
// and a text for the log. The measurement spans the time from a reading at program start to a
// second one at the first call of CpuSpeed, which keeps the result for later callers.
// GetDeviceRecord and ProcessorReport both go through it, so whichever comes first may have to
// wait.
constexpr uint64_t kHzPerMhz = 1'000'000;
constexpr int kBytesPerMb = 1 << 20;
constexpr size_t kNameLength = 4;

constexpr uint32_t kMeasuringMs = 100;
constexpr int kReadingTries = 10;

struct ClockReading {
    uint64_t cycles;
    uint64_t time;
};

// The two clocks at one moment. Of several tries the one that took the least time was not interrupted.
ClockReading ReadClocks() {
    ClockReading best = {};
    uint64_t least_spread = UINT64_MAX;
    for (int attempt = 0; attempt < kReadingTries; ++attempt) {
        const uint64_t before = pl_TimeStampCounter();
        const uint64_t time = pl_PerfCounter();
        const uint64_t spread = pl_TimeStampCounter() - before;
        if (spread >= least_spread) continue;
        least_spread = spread;
        // The middle of the two cycle counts is taken as the moment of the time reading: 1000
        // before and 1060 after give 1030, with a spread of 60.
        best = {before + spread / 2, time};
    }
    return best;
}

// Read during static initialisation, so that the time spent starting up counts towards the 100 ms.
const ClockReading g_at_start = ReadClocks();

// The cycle counter runs at one rate whether the processor works or rests. So the start itself is measured, and what it
// lacks of the time can be slept away.
uint64_t MeasureCpuSpeed() {
    // Multiplied before the division, which would otherwise cut the time to whole seconds.
    const uint64_t passed_ms = (pl_PerfCounter() - g_at_start.time) * 1000 / kPerfFrequency;
    // After 30 ms it sleeps for 70, after 100 or more not at all. Without the test the unsigned
    // difference would wrap to a huge sleep.
    if (passed_ms < kMeasuringMs) pl_Sleep(static_cast<uint32_t>(kMeasuringMs - passed_ms));
    const ClockReading end = ReadClocks();
    // Uses the time that really passed, so a sleep that overruns does not falsify the speed.
    const double seconds = static_cast<double>(end.time - g_at_start.time) / kPerfFrequency;
    const double hz = static_cast<double>(end.cycles - g_at_start.cycles) / seconds;
    // Cuts to whole MHz and adds one: 2999.6 becomes 3000, and an exact 3000 becomes 3001.
    return (static_cast<uint64_t>(hz / kHzPerMhz) + 1) * kHzPerMhz;
}

int CpuMhz() { return static_cast<int>(Ghw::CpuSpeed() / kHzPerMhz); }

// Cuts to whole units of 1,048,576 bytes: one and a half megabytes give 1.
int Megabytes(uint64_t bytes) { return static_cast<int>(bytes / kBytesPerMb); }

}  // namespace

uint64_t Ghw::CpuSpeed() {
    // A local static is initialised once, so later calls neither sleep nor measure.
    static const uint64_t hz = MeasureCpuSpeed();
    return hz;
}

GDeviceRecord Ghw::GetDeviceRecord() {
    const CpuInfo cpu = sys_DetectCpu();
    GDeviceRecord record = {.cpu_vendor = cpu.vendor == "AuthenticAMD" ? GCpuVendor::Amd : GCpuVendor::Intel,
                            .cpu_mhz = CpuMhz(),
                            .memory_mb = Megabytes(cpu.memory.total_physical),
                            .video_memory = Hardware().video_memory};
    // Processor and memory are already filled in; the adapter's ids, driver version and name keep
    // their defaults.
    if (!GLib::GetD3D()) return record;

    const gfx::AdapterId& id = GLib::GetD3D()->Id();
    record.vendor_id = static_cast<uint16_t>(id.vendor_id);
    record.device_id = static_cast<uint16_t>(id.device_id);
    record.driver_version = id.driver_version;
    record.name = id.description.substr(0, kNameLength);
    return record;
}

std::string Ghw::ProcessorReport() {
    std::string report;
    const auto add = [&report](const char* format, auto... values) { report += text_Format(format, {values...}); };

    const CpuInfo cpu = sys_DetectCpu();
    add("CPU class: %s ~%iMhz (%i)  with:%s%s%s\n", cpu.vendor, CpuMhz(), cpu.processors, cpu.mmx ? " MMX" : " -",
        cpu.amd_3dnow ? " 3DNOW" : " -", cpu.sse ? " SIMD" : " -");
    add("           %i/%i/%i/%i\n", cpu.type, cpu.family, cpu.model, cpu.stepping);
    if (cpu.cache_known) {
        add("           L1 chip cache: %iK/%iK (code/data)\n", cpu.cache.l1_code_kb, cpu.cache.l1_data_kb);
        add("           L2 chip cache: %iK\n", cpu.cache.l2_kb);
    } else {
        report += "           chip cache: unknown\n";
    }
    add("Memory:    Physical:  %4iMb  (%iMb available)\n", Megabytes(cpu.memory.total_physical),
        Megabytes(cpu.memory.available_physical));
    // The line named Page File shows the commit figures.
    add("           Page File: %4iMb  (%iMb available)\n", Megabytes(cpu.memory.total_commit),
        Megabytes(cpu.memory.available_commit));
    return report;
}

// tests/glib/device/hardware_test.cpp
//
// When these fail, the game takes rendering paths that the card cannot run, or "ghw.txt" misleads who reads it.
#include "glib/device/hardware.h"

#include <gmock/gmock.h>

#include "glib/device/frame.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "platform/time.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"

namespace {

using test::GLibSession;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// A session on another card than the usual one.
class CardSession {
public:
    // The card is set before the session is made, because a session takes the card it finds when
    // it starts. It is put back at once, so that the next session gets the usual one.
    explicit CardSession(const gfx::AdapterProfile& card) {
        gfx::SetNullAdapterProfile(card);
        glib.emplace();
        gfx::SetNullAdapterProfile({});
    }
    // An optional, since a plain member would be built before the constructor's body runs and so
    // before the card is set.
    std::optional<GLibSession> glib;
};

size_t Occurrences(std::string_view text, std::string_view part) {
    size_t count = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++count;
    return count;
}

// In a window the interval is 0 whatever is asked for. In full screen a forced mode of 0 leaves
// the choice to vsync, 2 without vsync and 4 with it are taken as they are, and 5 gives 0 although
// vsync is on.
TEST(GLibDisplay, PresentIntervalFollowsVsyncUnlessItIsForced) {
    const struct {
        bool windowed, vsync;
        int forced, interval;
    } cases[] = {
        {true, true, 0, 0},   {true, true, 2, 0},  {false, false, 0, 0}, {false, true, 0, 1},
        {false, false, 2, 2}, {false, true, 4, 4}, {false, true, 5, 0},
    };
    GLibSession glib;
    for (const auto& c : cases) {
        Ghw::SetPresentIntervalMode(c.forced);
        ASSERT_EQ(GLib::ChangeMode({.windowed = c.windowed, .vsync = c.vsync}), GERR_OK);
        const gfx::PresentParams& params = glib.Device().Params();
        EXPECT_EQ(params.interval, c.interval) << c.windowed << c.vsync << c.forced;
        // This follows from the mode being forced, not from the interval that results: the last
        // row runs at 60 Hz with an interval of 0.
        EXPECT_EQ(params.at_60_hz, !c.windowed && c.forced != 0) << "a faster display is held back";
    }
    Ghw::SetPresentIntervalMode(0);
}

// A mode is a place in the list of sample counts that the card offers, starting at 1. With 2x and
// 4x on offer, mode 2 gives 4 samples, while 3, 0 and -1 lie outside the list and turn
// antialiasing off without failing the mode change.
TEST(GLibDisplay, AntialiasingModesCountThroughWhatTheCardOffers) {
    GLibSession glib;
    EXPECT_EQ(GLib::GetDisplayInfo().antialias_modes, 2);
    EXPECT_TRUE(glib.Logged("Maskable AA: 2x 4x \n"));
    for (const auto& [mode, samples] : {std::pair{1, 2}, {2, 4}, {3, 0}, {0, 0}, {-1, 0}}) {
        ASSERT_EQ(GLib::ChangeMode({.antialias = mode}), GERR_OK);
        EXPECT_EQ(glib.Device().Params().samples, samples);
        EXPECT_EQ(Ghw::IsMultisampled(), samples != 0);
    }
}

TEST(GLibDisplay, TypesAreSearchedRowByRowAndAWindowTakesTheDesktops) {
    const struct {
        GModeType type;
        GResult result;
        // A format that is tried writes one such line, so the count tells where the search ended:
        // 1 is a hit at the first row, 20 or 10 a search in vain, and 0 a type turned down before
        // any try.
        size_t rows;
        const char* last_row;
    } cases[] = {
        {GModeType::Color32Depth32, GERR_MODE_OK, 1, "D3DFMT_X8R8G8B8  D3DFMT_X8R8G8B8  D3DFMT_D24S8\nFound"},
        {GModeType::Color16Depth32, GERR_FAIL, 20, "D3DFMT_X4R4G4B4  D3DFMT_X4R4G4B4  D3DFMT_D24X8\nUnable"},
        {GModeType::Desktop16, GERR_FAIL, 10, "D3DFMT_X4R4G4B4  D3DFMT_X4R4G4B4  D3DFMT_D15S1\nUnable"},
        {GModeType{7}, GERR_BAD_ARG, 0, "640x480  <Unknown>\n"},
    };
    GLibSession glib;
    for (const auto& c : cases) {
        glib.log.clear();
        EXPECT_EQ(GLib::ValidateDisplayMode(0, 640, 480, c.type), c.result);
        EXPECT_EQ(Occurrences(glib.log, "Testing display format"), c.rows);
        EXPECT_THAT(glib.log, HasSubstr(c.last_row));
    }

    glib.log.clear();
    // The full-screen change tries 30 rows, ten more than the validation of the same type above.
    // Its failure must leave a device that still works.
    EXPECT_EQ(GLib::ChangeMode({.windowed = false, .type = GModeType::Color16Depth32}), GERR_FAIL);
    EXPECT_EQ(Occurrences(glib.log, "Testing display format"), 30u);
    EXPECT_EQ(GLib::CheckDevice(), GERR_OK);
    EXPECT_EQ(GLib::ChangeMode({.windowed = true, .type = GModeType::Color16Depth32}), GERR_OK);
}

TEST(GLibDisplay, ACardWithoutHardwareTransformHasNoWideFullScreen) {
    const CardSession card({.caps = {.hardware_transform = false}});
    EXPECT_EQ(GLib::ChangeMode({1280, 1024, false}), GERR_FAIL);
    EXPECT_EQ(GLib::ChangeMode({1024, 768, false}), GERR_OK);
    EXPECT_EQ(GLib::ChangeMode({1280, 1024, true}), GERR_OK);
}

TEST(GLibCaps, ShaderLimitsHideWhatTheSettingsForbid) {
    const struct {
        // The bits that must be gone from the full set 0x1FFF. Vertex shaders 1.1 bring back 0x80,
        // pixel shaders 1.1 bring back 0x300 and pixel shaders 1.4 the last, 0x400. With no
        // shaders 0x187F is left.
        uint32_t vertex, pixel, hidden;
    } cases[] = {
        {kShaderNone, kShaderNone, 0x780},
        {kShader11, kShaderNone, 0x700},
        {kShader11, kShader11, 0x400},
        {kShader11, kShader14, 0},
    };
    GLibSession glib;
    for (const auto& c : cases) {
        GLib::SetShaderLimits(c.vertex, c.pixel);
        EXPECT_EQ(GLib::GetDisplayCaps().features, 0x1FFF & ~c.hidden);
        EXPECT_EQ(GLib::GetDisplayInfo().features, 0x1FFFu);
    }
}

TEST(GLibCaps, AnOldCardIsDescribedByWhatItLacks) {
    // Height and aspect are 0 in this profile, yet the caps must give usable numbers, 256 and 8.
    // Pixel shaders 1.3 are enough for the feature bits 0x300 but not for 0x400, which takes 1.4.
    const CardSession card({.id = {.description = "Old card", .vendor_id = 0x121A, .device_id = 5, .whql_level = 0},
                            .caps = {.max_texture_height = 0,
                                     .max_texture_aspect = 0,
                                     .max_simultaneous_textures = 2,
                                     .max_vertex_blend_matrices = 4,
                                     .pixel_shader_version = gfx::PixelShaderVersion(1, 3),
                                     .stream_offsets = false}});
    const GDisplayCaps caps = GLib::GetDisplayInfo();
    EXPECT_EQ(caps.features, 0x3CFu);
    EXPECT_EQ(caps.max_texture_width, 256);
    EXPECT_EQ(caps.max_texture_height, 256);
    EXPECT_EQ(caps.max_texture_aspect, 8);
    EXPECT_FALSE(caps.texture_ops);
    EXPECT_THAT(card.glib->log, HasSubstr("VENDOR_3DFX\nVOODOO3\nDriver:   non-WHQL certified\nDriver:   DX8 level\n"
                                          "Supports: T&L:YES  HWVS:YES  HWPS:YES  PALSKIN:NO\n"
                                          "Max VS Version:2.0\nMax PS Version:1.3\n"));

    const GDeviceRecord record = Ghw::GetDeviceRecord();
    EXPECT_EQ(record.name, "Old ");
    EXPECT_EQ(record.vendor_id, 0x121A);
    EXPECT_EQ(record.video_memory, GLib::GetD3D()->Id().video_memory);
    EXPECT_EQ(record.memory_mb, pl_MemoryStatus().total_physical >> 20);  // also above 4 GB
}

// The vendor alone does not settle the workarounds: three NVIDIA devices get three different sets.
// Some leave no line in the log, keep_dxt5 for one, so the result and the log are compared
// separately.
TEST(GLibVendors, KnownCardsGetTheirWorkaroundsAndOthersNone) {
    // The row with this GUID has another vendor id than the 0x121A of the old card above and must
    // still come out as 3DFX, so there the driver's GUID decides.
    constexpr GGuid kUnnamedDriver = {0xE0, 0x0E, 0xB7, 0xD7, 0x40, 0x43, 0xCF, 0x11,
                                      0x7D, 0x63, 0x01, 0x20, 0xA5, 0xC2, 0xC9, 0x35};
    const struct {
        uint32_t vendor, device;
        uint16_t build;
        GGuid guid;
        GWorkarounds expected;
        const char* log;
    } cases[] = {
        {0, 0, 0, {}, {}, ""},
        {0x102B, 1, 0, {}, {}, "VENDOR_MATROX\n"},
        {0x10DE,
         0x0110,
         620,
         {},
         {.static_vb = true, .multilight = true, .keep_dxt5 = true},
         "VENDOR_NVIDIA\nMultilight workaround enabled\nStaticVB workaround enabled\n"},
        {0x10DE,
         0x025F,
         4299,
         {},
         {.multipass = true, .keep_dxt5 = true, .nvidia_family_1 = true},
         "VENDOR_NVIDIA\nMultipass workaround enabled\n"},
        {0x10DE, 0x0300, 650, {}, {.nvidia_family_2 = true}, "VENDOR_NVIDIA\n"},
        {0x1002, 0x4C49, 0, {}, {.forced_setups = GForcedSetups::AtiB}, "VENDOR_ATI\nTristrip workaround enabled\n"},
        {0x8086, 0x7800, 0, {}, {.no_current_first = true}, "VENDOR_INTEL\n"},
        {0x1234,
         9,
         0,
         kUnnamedDriver,
         {.no_texture_ops = true,
          .prefers_three_stages = true,
          .small_textures = true,
          .resend_states = true,
          .forced_setups = GForcedSetups::ThreeDfxB},
         "VENDOR_3DFX\n"},
    };
    for (const auto& c : cases) {
        std::string log;
        Ghw::DivertLog(&log);
        const gfx::AdapterId id = {
            .driver_version = {6, 14, 10, c.build}, .vendor_id = c.vendor, .device_id = c.device, .guid = c.guid};
        EXPECT_EQ(Ghw::DetectVendor(id), c.expected) << c.log;
        EXPECT_EQ(log, c.log);
    }
    // Ghw still points to a string that lived in the loop's body, so the log has to be turned away
    // from it before anything else is written.
    Ghw::DivertLog(nullptr);
}

TEST(GLibGamma, TheRampIsAPowerCurveAndNonsenseIsNeutral) {
    GLibSession glib;
    GLib::SetGamma(2);
    // (128 / 255)^2 * 65535 is 16512.5, of which the whole part is kept.
    EXPECT_EQ(Ghw::GammaRamp()[128], 16512);
    EXPECT_TRUE(glib.Logged("Setting Gamma to 2.00\n"));
    for (const float gamma : {0.0f, -1.0f, 1e9f, NAN, 1.0f}) {
        GLib::SetGamma(gamma);
        // The neutral ramp spreads 0 to 255 over 16 bits by the factor 257, so that 255 becomes
        // exactly 65535.
        for (const int level : {0, 1, 128, 255}) EXPECT_EQ(Ghw::GammaRamp()[level], 257 * level) << gamma;
    }
}

TEST(GLibModes, OnlyTheElevenHaveASize) {
    EXPECT_EQ(vid_ModeSize(1), (GSize{640, 480}));
    EXPECT_EQ(vid_ModeSize(11), (GSize{2048, 1536}));
    EXPECT_EQ(vid_ModeSize(0), GSize{});
    EXPECT_EQ(vid_ModeSize(12), GSize{});
}

TEST(GLibLog, EachRunStartsTheFileAnewUnderItsHeader) {
    const ScratchFolder folder;
    folder.PutText("ghw.txt", "from the last run\n");
    Ghw::DivertLog(nullptr);
    // Log takes its text as it stands, so "%s" comes out unchanged. The "<break>" after it is
    // turned into the line of 64 dashes.
    Ghw::Log("100%s\n");
    Ghw::Log("<break>");
    Ghw::Log(Ghw::kLogGuid);
    // A long text is cut to 2047 characters. One more would fail the check on the file's end,
    // which wants the GUID's line directly before the first x.
    Ghw::Printf("%s", std::string(5000, 'x').c_str());

    const std::string rule = std::string(64, '-') + '\n';
    const std::string log = pl_ReadTextFile("ghw.txt").value();
    EXPECT_THAT(log, StartsWith(rule + "GHW.TXT - LOG FILE - "));
    EXPECT_THAT(log, HasSubstr("\nCPU class: "));
    EXPECT_THAT(log, EndsWith("Mb available)\n" + rule + "100%s\n" + rule +
                              "GUID:       00000000-0000-0000-00-00-00-00-00-00-00-00\n" + std::string(2047, 'x')));
}

TEST(GLibCpu, TheClockIsTheCycleCountersRateInWholeMegahertz) {
    const uint64_t cycles = pl_TimeStampCounter();
    const uint64_t time = pl_PerfCounter();
    pl_Sleep(200);
    // The time is measured and not taken as 200 ms, since a sleep can last longer. 600 million
    // cycles in 0.2 s make 3 GHz.
    const double hz = static_cast<double>(pl_TimeStampCounter() - cycles) * kPerfFrequency / (pl_PerfCounter() - time);

    EXPECT_NEAR(static_cast<double>(Ghw::CpuSpeed()), hz, hz / 4);
    // The factor is 64 bits wide because hertz outgrow 32 bits: 5000 MHz are 5,000,000,000.
    EXPECT_EQ(Ghw::CpuSpeed(), Ghw::GetDeviceRecord().cpu_mhz * uint64_t{1'000'000});
}

}  // namespace

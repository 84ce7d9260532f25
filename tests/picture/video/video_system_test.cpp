// tests/picture/video/video_system_test.cpp
#include <gmock/gmock.h>

#include "cine/cross_fade.h"
#include "core/sys.h"
#include "glib/device/ghw.h"
#include "glib/images/image_import.h"
#include "glib/load_screen.h"
#include "glib/text/text_draw.h"
#include "picture/video/level_graphics.h"
#include "picture/video/video.h"
#include "picture/video/video_dialog.h"
#include "picture/video/video_test.h"
#include "platform/time.h"
#include "render/drawing/screen_quads.h"
#include "session/game_text.h"
#include "settings/game_cfg.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_device.h"
#include "tools/string_table_writer.h"

namespace {

using testing::HasSubstr;
using testing::Not;

// Eleven low bits, compared with GameCfg.tested_modes after a test in which each mode worked.
constexpr uint32_t kAllModes = 0x7FF;
// Has no alpha byte, so a pixel must be masked with 0xFFFFFF before it is compared.
constexpr Argb kGaugeRed = 0xEB0000;

// Fixture that starts the video system on one of two devices. Open lists a null adapter with a
// profile of the test's choice and leaves the mode to the test. OpenWithPixels takes OpenGL and
// sets 640x480 at once, for tests that read the screen back. The destructor puts the globals back,
// so tests may change them freely.
class Video : public testing::Test {
protected:
    Video() {
        GameTexts.main = text_LoadResource("gametext.bin", 0);
        SysBlock.physical_memory_mb = 2048;
        // Tests run in a window unless they clear this switch, as the one for refused full-screen
        // modes does.
        sys_StartSwitches.windowed = true;
    }

    ~Video() override {
        // The load screen's picture belongs to the device, so it is released before the shutdown
        // takes the device away.
        vid_ReleaseLoadScreen();
        vid_Shutdown();
        gfx::SetNullAdapterProfile({});
        GameTexts = {};
        GameCfg = {};
        sys_StartSwitches = {};
    }

    // The profile is set before the devices are listed, so that the listing finds this card. A
    // failed ASSERT leaves just this function, and the calling test goes on.
    static void Open(const gfx::AdapterProfile& card = {}) {
        gfx::SetNullAdapterProfile(card);
        ASSERT_TRUE(vid_InitDeviceList() && vid_ListDevices());
    }

    static void OpenWithPixels() {
        // Needs its name: an unnamed temporary would be gone before the next line creates the
        // device.
        const test::UseOpenGL open_gl;
        ASSERT_TRUE(vid_InitDeviceList() && vid_SetDisplayMode(kMode640x480));
    }

    static void LoadPicture() {
        PffImage picture;
        ASSERT_EQ(ImportPCXFromPff32(picture, "loadscrn.pcx"), ImportResult::kOk);
        vid_CreateLoadScreen(picture);
    }

    static gfx::Picture Screen() { return test::Screenshot(*GLib::GetDevice()); }

    // In pixels.
    static int BarLength() {
        const gfx::Picture screen = Screen();
        int length = 0;
        for (int x = 0; x < HudScreen.width; ++x) length += (screen.At(x, hud_ScaleY(742)) & 0xFFFFFF) == kGaugeRed;
        return length;
    }

    // Members are built before the constructor's body and destroyed after the destructor's, so the
    // sample game is there while gametext.bin is loaded and until the video system is down.
    SampleGame game;
};

TEST_F(Video, TheDisplayModeIsPublishedWithItsShaderLevel) {
    Open();
    GameCfg.quality = {.antialias_mode = 1, .shader_usage_level = 1};
    GameCfg.hw3d_deviceno = 5;  // of another machine
    // A leftover value, to show that setting the mode works the layout out afresh and brings it
    // back to 0.
    HudLayoutValues.text_top = 40;
    ASSERT_TRUE(vid_SetDisplayMode(kMode1280x720));

    EXPECT_EQ(VideoSystem, (VideoState{true, kMode1280x720, 1}));
    // The clip rectangle includes its last pixel, hence 1279 and 719 for a screen of 1280 by 720.
    EXPECT_EQ(HudScreen.clip, (gfx::Rect{0, 0, 1279, 719}));
    EXPECT_EQ(SysBlock.display_height, 720);
    EXPECT_EQ(HudLayoutValues.text_top, 0);
    EXPECT_TRUE(GLib::GetDisplayCaps().Has(kCapsPixelShaders11));
    // With shader_usage_level at 1 the published caps stop at pixel shaders 1.1.
    EXPECT_FALSE(GLib::GetDisplayCaps().Has(kCapsPixelShaders14));
}

TEST_F(Video, ARefusedModeStepsDownBeforeItFails) {
    Open({.caps = {.hardware_transform = false}});  // such a card gets no full screen wider than 1024
    // The limit to 1024 concerns full screen, so the fixture's window has to be switched off.
    sys_StartSwitches.windowed = false;
    ASSERT_TRUE(vid_SetDisplayMode(kMode1600x1200));
    EXPECT_EQ(VideoSystem.mode, kMode1024x768);

    // A change during play does not step down as the first setting does: it reports failure and
    // the old mode stays.
    EXPECT_FALSE(vid_ChangeDisplayMode({false, kMode1920x1080}));
    EXPECT_EQ(HudScreen.width, 1024);

    // The devices must be listed again for the second profile to count. That card makes no device
    // at all, so stepping down finds nothing and the call fails.
    vid_Shutdown();
    Open({.makes_devices = false});
    EXPECT_FALSE(vid_SetDisplayMode(kMode800x600));
}

TEST_F(Video, ChangingTheModeLosesNeitherPictureNorFont) {
    OpenWithPixels();
    LoadPicture();
    FontRef font = font_Create("Arial16b.fnt");
    // Draws picture, gauge and text as one scene and returns its pixels. The scene is closed
    // before the screenshot is taken.
    const auto frame = [&] {
        GLib::BeginScene();
        GLib::ClearRect(nullptr, GClear::ColorAndDepth);
        vid_DrawLoadScreenImage();
        vid_DrawLoadGauge(50);
        font_DrawCentreScaled(font, {512, 700}, 0xFFFFFF, "Loading");
        GLib::EndScene();
        return Screen().pixels;
    };
    const std::vector<Argb> before = frame();
    // Makes sure that there are bright pixels to lose. Two blank frames would also be equal in the
    // comparison at the end.
    EXPECT_GT(std::ranges::count(before, 0xFFFEFEFE), 50);

    ASSERT_TRUE(vid_ChangeDisplayMode({false, kMode1280x720}));
    // frame() also draws in the new mode, which BarLength below needs, since it looks at the
    // screen as it was left.
    EXPECT_EQ(frame().size(), 1280u * 720);
    EXPECT_EQ(BarLength(), (358 + 2) / 2);
    ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode640x480}));
    // Back in the first mode, picture, gauge and text must match the first frame pixel for pixel.
    EXPECT_TRUE(frame() == before);
    font_Release(font);
}

TEST_F(Video, TheGaugeCreepsAheadByTenAtMostAndStartsOverForTheNextLoad) {
    OpenWithPixels();
    // Calls vid_DrawLoadProgress the given number of times and returns how many frames that really
    // produced, which may be fewer.
    const auto frames = [](int percent, int calls) {
        const uint32_t before = Ghw::FrameNumber();
        while (calls-- > 0) vid_DrawLoadProgress(percent);
        return Ghw::FrameNumber() - before;
    };
    // Turns the bar's length back into percent, rounding up because the bar is cut to whole
    // pixels. 13 percent of 181 is 23.5, drawn as 23, and (2300 + 180) / 181 gives 13 again.
    const auto shown = [] { return (BarLength() * 100 + 180) / 181; };  // the whole bar is 181 pixels
    EXPECT_EQ(frames(50, 1), 0u);                                       // without a picture

    LoadPicture();
    frames(0, 1);
    EXPECT_LT(frames(3, 500), 100u);  // once it has caught up, one in 100 ms
    // Each wait is just over the 100 ms, so each call may draw once. Twelve steps would go beyond
    // 13, but the gauge stops at 3 + 10.
    for (int i = 0; i < 12; ++i) {
        pl_Sleep(101);
        EXPECT_EQ(frames(3, 1), 1u);
    }
    EXPECT_EQ(shown(), 13);

    // While the gauge is behind the real progress it draws at each call and gains one percent: 13
    // + 7 = 20, far from the 95 reported.
    EXPECT_EQ(frames(95, 7), 7u);
    EXPECT_EQ(shown(), 20);
    // A percentage below the last one means a new load, so the bar falls back to 2 instead of
    // waiting at 20.
    frames(1, 1);
    EXPECT_EQ(shown(), 2);

    GLib::GetDevice()->ProvokeStatus(gfx::DeviceStatus::Lost);
    // On a lost device nothing is presented, however far the load has come.
    EXPECT_EQ(frames(60, 1), 0u);
}

TEST_F(Video, LevelAfterLevelLeavesNothingOnTheDevice) {
    Open();
    GameCfg.quality = {.shadow_quality = 2, .fbeffects_level = 3, .shader_usage_level = 2};
    ASSERT_TRUE(vid_SetDisplayMode(kMode640x480));
    vid_ComputeBudgets();
    vid_RecreateDynamicBuffers();
    // The counts to return to. They are taken with the mode set and the budgets and dynamic
    // buffers made, so that those do not pass for a leak.
    const int objects = GObject::LiveCount();
    const auto device_objects = GLib::GetDevice()->LiveObjectCount();

    for (int level = 0; level < 2; ++level) {
        LoadPicture();
        vid_BeginLevel(52);
        vid_LoadLevelSteps(62);
        vid_LoadLevelResources(72);
        // Proves that the level made something that could be left behind. Without it, equal counts
        // would say little.
        EXPECT_TRUE(CineTarget.target && DamageFlashMaterial.Get());

        // Level objects that block a reset have to be let go before it and made again after it,
        // which is the callbacks' work. They are taken off again right after the change.
        GLib::SetResetCallback(vid_OnDeviceLost, vid_OnDeviceReset);
        // The second round takes the mode one lower, so that it too is a real change and not the
        // mode that is already set.
        EXPECT_TRUE(vid_ChangeDisplayMode({true, kMode800x600 - level}));
        GLib::SetResetCallback(nullptr, nullptr);

        vid_ShowReloadScreen();
        vid_FreeRenderTargets();
        vid_ReleaseDynamicBuffers();
        vid_FreeLevelResources();
        // The sweep comes after the level's own releases. The redraw that follows must then do
        // without its picture.
        Ghw::DestroyAllObjects();
        vid_RedrawLoadProgress();  // its picture went with the sweep
        EXPECT_EQ(GObject::LiveCount(), objects);
        EXPECT_EQ(GLib::GetDevice()->LiveObjectCount(), device_objects);
    }
    // Called with the level's resources already freed, so it has to cope with finding nothing to
    // release.
    vid_LostDevice();
}

// Runs the whole card test without a user and keeps what its message boxes said.
class CardTest : public Video {
protected:
    // A file of this name makes vid_RunVideoTest skip its work, so one left behind would let these
    // tests pass untested.
    CardTest() { std::remove("_VIDTEST.TXT"); }

    bool Run() {
        bool passed = false;
        // ErrorsOf returns the texts of the boxes, so the verdict has to come out through the
        // captured variable.
        told = ErrorsOf([&] { passed = vid_RunVideoTest(); });
        return passed;
    }

    std::string told;  // the boxes' texts
};

TEST_F(CardTest, APassedTestIsRememberedUntilTheCardChanges) {
    Open({.id = {.description = "A card whose name is longer than is stored",
                 .guid = {0x78, 0x56, 0x34, 0x12, 2, 1, 4, 3, 0xAB}}});
    // Nothing has been remembered yet, and that counts as a changed card.
    EXPECT_TRUE(vid_DeviceChanged());
    EXPECT_THAT(vid_DeviceInformation({.caps = GLib::GetAdapterCaps(0)}), HasSubstr(vid_Text("MEETS_REQUIREMENTS")));
    ASSERT_TRUE(Run());
    EXPECT_EQ(GameCfg.highest_tested_mode, kMode2048x1536);
    EXPECT_EQ(GameCfg.quality_limits.terrain_texdetail, 3);
    EXPECT_THAT(told, HasSubstr("1920 x 1080: works"));
    EXPECT_THAT(told, HasSubstr("Chosen for you: 1024x768"));
    EXPECT_EQ(GLib::GetDevice(), nullptr);

    // Clearing and loading again shows that the results were written to the settings file and not
    // merely kept in memory.
    GameCfg = {};
    cfg_Load();
    EXPECT_EQ(GameCfg.tested_modes, kAllModes);
    EXPECT_EQ(GameCfg.quality.shader_usage_level, 2);
    // The first three groups are stored with the low byte first: 78 56 34 12 reads 12345678, and
    // 2, 1 reads 0102. The bytes from AB on keep their order.
    EXPECT_EQ(GameCfg.hw3d_guid, "12345678-0102-0304-AB00000000000000");
    EXPECT_FALSE(vid_DeviceChanged());
    // The one card here has number 0. A number below the list, just behind it or far behind it
    // must count as a change and not be used as an index.
    for (const int number : {-1, 1, 3}) {
        GameCfg.hw3d_deviceno = number;
        EXPECT_TRUE(vid_DeviceChanged());
    }
}

TEST_F(CardTest, ACardWithLittleMemoryLosesTheLargeModes) {
    Open({.id = {.description = "Small", .video_memory = 64 << 20}});
    ASSERT_TRUE(Run());
    EXPECT_EQ(GameCfg.highest_tested_mode, kMode1280x1024);
    EXPECT_THAT(told, HasSubstr("1600 x 1200: fails"));
    // After the failure at 1600 x 1200 the larger modes are not mentioned at all.
    EXPECT_THAT(told, Not(HasSubstr("1920 x")));
}

TEST_F(CardTest, AnUnqualifiedCardIsRefusedUnlessTheMarkerSkipsTheTest) {
    Open({.caps = {.hardware_transform = false}});
    EXPECT_FALSE(Run());
    EXPECT_THAT(told, HasSubstr(vid_Text("CARD_NOT_QUALIFIED")));

    // The marker counts by being there, since the file is empty.
    game.PutText("_VIDTEST.TXT", "");
    EXPECT_TRUE(Run());
    // The joined string is empty only if both parts are: no box was shown and no card name was
    // stored.
    EXPECT_EQ(told + GameCfg.hw3d_name, "");
}

TEST_F(CardTest, TheDialogRecommendsTheBestCardAndDescribesTheChosenOne) {
    // One-letter texts let the expected strings show which messages were chosen and in what order.
    game.Put("odd.bin",
             EncodeStringTable("[Vidtest]\nRECOMMENDATION=Take %s%n%s\nNO_TNL=T\nNO_MULTITEXTURES=M\nNO_WHQL=W\n"
                               "NO_DIRECTX9=9\nHAS_SHADERS=S\nMEETS_REQUIREMENTS=Fine\n"));
    GameTexts.main = text_LoadResource("odd.bin", 0);
    const auto card = [](const char* name, int textures, uint32_t features) {
        return VidDevice{name, "", {.max_simultaneous_textures = textures, .features = features}};
    };
    const VidDevice cards[] = {card("Poor", 1, 0), card("Old", 2, kCapsHardwareTransform), card("New", 8, ~0u)};
    // The handler refers to cards, which is declared first and so outlives the dialog.
    PlDialog dialog(kVideoTestDialog,
                    [&](PlDialog& self, PlDialogEvent event) { vid_TestDialogProc(self, event, cards); });
    // A click may raise a message box, as OK does on an unfit card. ErrorsOf takes it in, and its
    // text is dropped here.
    const auto click = [&](int id) { ErrorsOf([&] { dialog.Notify({PlDialogEvent::kClicked, id}); }); };
    // A reference, so it shows the text as it is after each later click.
    const std::string& information = dialog.Control(kDeviceInformationView).text;

    EXPECT_TRUE(dialog.Control(kFirstDeviceButton + 2).bold && dialog.Control(kFirstDeviceButton + 2).checked);
    // Only the first %s is filled in. What follows stays as plain text, so a table with too many
    // placeholders does no harm.
    EXPECT_EQ(dialog.Control(kRecommendationLabel).text, "Take New%n%s");
    EXPECT_EQ(information, "\r\nNew:\r\n\r\nSFine");

    click(kFirstDeviceButton);
    EXPECT_EQ(information, "\r\nPoor:\r\n\r\nTM");
    // OK on a card without the basics is refused, and the dialog stays open without a result.
    click(kPlOk);
    EXPECT_FALSE(dialog.Result());

    click(kFirstDeviceButton + 1);
    // A card with the basics is told what else it lacks, while the poor one above heard of its two
    // basic faults alone. This one may be accepted.
    EXPECT_EQ(information, "\r\nOld:\r\n\r\n9W");
    click(kPlOk);
    EXPECT_EQ(dialog.Result(), 1);
    EXPECT_EQ(GameCfg.hw3d_deviceno, 1);
    EXPECT_EQ(GameCfg.hw3d_name, "Old");
}

}  // namespace

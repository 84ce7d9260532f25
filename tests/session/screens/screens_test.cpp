// Key help, screenshots and the loading screen.
#include <gmock/gmock.h>

#include "glib/images/image_import.h"
#include "glib/load_screen.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/key_actions.h"
#include "session/input/key_names.h"
#include "session/input/keyboard.h"
#include "session/screens/game_fonts.h"
#include "session/screens/key_help.h"
#include "session/screens/loading_screen.h"
#include "session/screens/screenshot.h"
#include "session/session_info.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr size_t kRowsThatFit = 23;

TEST(KeyHelp, ListsWhatHasAKeyByCategoryAndTurnsRound) {
    input_OrderActionsById();
    KeyActions[kActionForward].key1 = KeyActions[kActionForward].key2 = 0;
    KeyActions[kActionQuit] = {.id = kActionQuit, .category = ActCategory::kSystem, .joy_button = 2};
    key_HelpOpen();
    std::multiset<std::string> listed, expected;
    std::vector<std::string> titles;
    const int pages = key_HelpPageCount();
    for (int page = 0; page < pages; ++page, key_HelpStepPage(true)) {
        EXPECT_LE(key_HelpPage().rows.size(), kRowsThatFit);
        for (const HelpRow& row : key_HelpPage().rows) listed.insert(row.label);
        if (titles.empty() || titles.back() != key_HelpPage().title) titles.push_back(key_HelpPage().title);
    }
    using enum ActCategory;
    for (const KeyAction& action : KeyActions) {
        const bool secret = action.category == kNone || action.category == kCheat || action.category == kDebug;
        if (!secret && (action.key1 != 0 || action.key2 != 0 || action.mouse != 0))
            expected.insert(action.label.c_str());
    }
    EXPECT_EQ(listed, expected);
    EXPECT_FALSE(listed.contains("!Forward"));
    EXPECT_EQ(std::set(titles.begin(), titles.end()).size(), titles.size()) << "a category is in two places";
    const std::string first = key_HelpPage().page_line;
    key_HelpStepPage(false);
    EXPECT_EQ(key_HelpPage().page_line, text_Format("!Page %i of %i", {pages, pages})) << "before " << first;

    KeyActions = {};
    key_HelpOpen();
    key_HelpStepPage(true);
    EXPECT_TRUE(key_HelpPage().rows.empty());
}

TEST(KeyHelp, NamesBindings) {
    input_OrderActionsById();
    const std::pair<KeyAction, const char*> cases[] = {
        {KeyActions[kActionForward], "W"},
        {KeyActions[kActionScope], "XX/ XXor XXmouse 2"},
        {KeyActions[kActionScopeZeroUp], "XXCtrl - XX' XXor XXCtrl-XXMouse Whl Up"},
        {{.key1 = kKeyLeftBracket, .key2 = 200, .key2_mod = kKeyAlt}, "[ XXor XXAlt - KEY 200"},
        {{.flags = ActFlag::kAlwaysAlt, .key2 = kKeyPadEnter}, "XXNumpad Enter *"},
        {{.joy_button = 5}, ""},
    };
    for (const auto& [action, text] : cases) EXPECT_EQ(key_BindingText(action), text);
}

TEST(KeyHelp, TheSampleGameHasAWordForEveryRow) {
    const SampleGame folder;
    GameTexts.main = text_LoadResourceKeep("gametext.bin");
    GameTexts.key_help = text_LoadResourceKeep("keyhelp.bin");
    input_OrderActionsById();
    key_HelpOpen();
    for (int page = 0; page < key_HelpPageCount(); ++page, key_HelpStepPage(true)) {
        std::string all = key_HelpPage().title;
        for (const HelpRow& row : key_HelpPage().rows) all += row.keys + row.label;
        EXPECT_THAT(all, Not(testing::ContainsRegex("XX|[!|]")));
    }
    EXPECT_EQ(key_JoystickButtonName(5), "Button 5");
    EXPECT_EQ(key_JoystickButtonName(129), "Hat up");
    GameTexts = {};
}

TEST(Screenshot, PacketsRunAcrossRowsFromTheBottomUp) {
    const ScratchFolder folder;
    const auto packets = [&](std::vector<uint32_t> pixels, GSize size) {
        ss_WriteTga("shot.any", pixels, size);
        return folder.Read("shot.tga").substr(18);
    };
    EXPECT_EQ(packets({0x414141, 0x424242, 0x434343, 0xFF434343, 0x434343}, {5, 1}),
              "\x01"
              "AAABBB\x82"
              "CCC");
    EXPECT_EQ(packets(std::vector<uint32_t>(300, 0x717273), {20, 15}), "\xFFsrq\xFFsrq\xABsrq");

    std::vector<uint32_t> pixels;
    for (uint32_t at = 0; at < 600; ++at) pixels.push_back(0xFF000000 | (at < 300 ? at : at / 3 * 0x1F3));
    packets(pixels, {200, 3});
    PffImage read;
    ASSERT_EQ(ImportTGAFromPff32(read, "shot.tga"), ImportResult::kOk);
    EXPECT_TRUE(std::ranges::equal(read.pixels, pixels));
}

TEST(Screenshot, TakesTheFirstFreeNumberOfItsKind) {
    const ScratchFolder folder;
    test::GLibSession glib(test::Drawing::OpenGL, {64, 48});
    glib.BeginFrame(0xFF102030);
    GLib::EndScene();
    GLib::Present();
    folder.PutText("SS00000.jpg", "kept");
    ss_NextFileName();
    ss_CaptureFlag = true;
    ss_NextFileName();
    ss_CaptureFlag = false;

    EXPECT_EQ(folder.Read("SS00000.jpg"), "kept");
    EXPECT_TRUE(folder.Read("SS00001.jpg").starts_with("\xFF\xD8"));
    EXPECT_EQ(folder.Read("SS00000.tga").substr(12, 10), "\x40\0\x30\0\x18\0\xFF\x30\x20\x10"s);
}

TEST(LoadingScreen, ANetworkedGameWritesTheServersTextsIntoThePicture) {
    const SampleGame folder;
    test::GLibSession glib(test::Drawing::OpenGL, {800, 600});
    HudScreen = ScreenRecord::OfSize(800, 600);
    GameRecord.mission_file = "none.bms";
    SessionInfo.server_name = "Harbour";
    SessionInfo.custom_text = "Be kind";
    const auto picture = [&](ConnectType type) {
        net_SetConnectType(type);
        load_DrawLoadingScreen();
        glib.BeginFrame();
        vid_DrawLoadScreenImage();
        GLib::EndScene();
        return glib.Pixels();
    };
    const std::vector<uint32_t> networked = picture(ConnectType::kLan), alone = picture(ConnectType::kNone);
    const auto differ = [&](int top, int bottom) {
        return !std::equal(&alone[top * 800], &alone[bottom * 800], &networked[top * 800]);
    };
    EXPECT_TRUE(differ(25, 60));
    EXPECT_FALSE(differ(100, 500));
    EXPECT_TRUE(differ(544, 565));
    EXPECT_FALSE(load_HasOwnPicture());
    vid_ReleaseLoadScreen();
    SessionInfo = {};
}

}  // namespace

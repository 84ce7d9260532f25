// The running cinematic: its clock, its cameras and bars, and the editor's ways of telling the time.
#include "cine/player.h"

#include <gmock/gmock.h>

#include "cine/cinematics.h"
#include "cine/editor/edit_mode.h"
#include "cine/editor/editor.h"
#include "cine/editor/event_dialogs.h"
#include "cine/editor/event_types.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/events/texts.h"
#include "core/math/geometry.h"
#include "session/game_text.h"
#include "session/input/text_entry.h"
#include "tests/support/scratch_folder.h"
#include "tools/string_table_writer.h"

namespace {

using testing::ElementsAre;

class Cinematic : public testing::Test {
protected:
    Cinematic() {
        CinePlayer = {};
        CineEditor = {};
    }
    ~Cinematic() override {
        cine_Clear();
        CinePlayer = {};
        CineEditor = {};
        GameTexts = {};
    }

    static void Play(int ticks) {
        while (ticks-- > 0) cine_Tick();
    }

    ScratchFolder folder;
};

TEST(CineScreen, BarsLeaveAWidePicture) {
    const struct {
        int width, height, bar;
    } cases[] = {{1024, 768, 96}, {1280, 1024, 152}, {800, 600, 75},
                 {1280, 768, 24}, {1920, 1080, 0},   {1920, 800, -140}};
    for (const auto& [width, height, bar] : cases) {
        const CineScreen screen = cine_ScreenOf({0, 0, width, height});
        EXPECT_EQ(screen.top_bar.bottom, bar) << width;
        EXPECT_EQ(screen.picture.bottom, height - bar) << width;
    }
}

TEST(CineTime, IsWrittenAndReadAlike) {
    const std::pair<int32_t, const char*> cases[] = {
        {62, "00:00:62"}, {63, "00:01:01"}, {100, "00:01:38"}, {187, "00:02:62"}};
    for (const auto& [ticks, text] : cases) EXPECT_EQ(cine_FormatTicks(ticks), text);
    for (int32_t ticks = 0; ticks < 20'000; ++ticks) ASSERT_EQ(cine_ParseTicks(cine_FormatTicks(ticks)), ticks);
    EXPECT_EQ(cine_ParseTicks("2"), 7500);
    EXPECT_EQ(cine_ParseTicks("0:0:5"), 5);
    EXPECT_EQ(cine_ParseTicks("soon"), 0);
}

TEST_F(Cinematic, BarsStayAfterTheyHaveComeAndAreGoneAfterTheyHaveLeft) {
    cine_New<CineLetterbox>({0, 10}).fade = CineFade::kIn;
    cine_New<CineLetterbox>({20, 10}).fade = CineFade::kOut;
    CinePlayer.tick = -1;
    Play(6);
    EXPECT_TRUE(CinePlayer.bars.fading);
    EXPECT_NEAR(CinePlayer.bars.opacity, 0.6, 0.01);
    Play(10);
    EXPECT_TRUE(CinePlayer.bars.shown);
    Play(20);
    EXPECT_FALSE(CinePlayer.bars.shown || CinePlayer.bars.fading);
}

TEST_F(Cinematic, ItEndsWithItsLastEvent) {
    cine_New<CineLetterbox>({0, 5});
    CinePlayer.playing = true;
    CinePlayer.tick = -1;
    for (int tick = 0; tick < 5; ++tick) {
        cine_Frame();
        EXPECT_TRUE(cine_IsPlaying()) << tick;
    }
    cine_Frame();
    EXPECT_FALSE(cine_IsPlaying());
}

// A fourth line is not shown. A long one is typed to its end, at 5 ticks a character.
TEST_F(Cinematic, ATextLastsAsLongAsItsTyping) {
    folder.Put("t.bin", EncodeStringTable("[CineText]\nSHORT=ab\nLINES=a\\r\\nb\nLONG=a\\nb\\nc\\nd\nLONGER=" +
                                          std::string(100, 'x')));
    GameTexts.mission = text_LoadResourceKeep("t.bin");
    const std::pair<const char*, int32_t> cases[] = {
        {"SHORT", 70}, {"LINES", 82}, {"LONG", 62 + 3 * 4 + 2 * 12}, {"LONGER", 100 * 5}};
    for (const auto& [id, ticks] : cases) {
        auto& typed = cine_New<CineTeletype>({0, 10});
        typed.SetText(id);
        EXPECT_EQ(typed.span.duration, ticks) << id;
    }
}

TEST_F(Cinematic, ACameraTurnsTheShortWayAlongItsCurve) {
    const struct {
        CineCurve curve;
        float part;  // of the way, at half the time
    } cases[] = {{CineCurve::kLinear, 0.5f},
                 {CineCurve::kEaseIn, 0.2929f},
                 {CineCurve::kEaseOut, 0.7071f},
                 {CineCurve::kSCurve, 0.5f},
                 {static_cast<CineCurve>(7), 0.5f}};
    for (const auto& [curve, part] : cases) {
        cine_Clear();
        CineCameraPath path = {.camera = 2, .curve = curve};
        path.end.at = {{100 * kFixOne, 0, 0}, -kQuarterTurn, 0, 0};
        cine_NewPlayCamera({0, 100}, path);
        CinePlayer.tick = -1;
        Play(51);
        const Placement& view = CinePlayer.views[2];
        EXPECT_NEAR(view.pos.x / double{kFixOne}, 100 * part, 0.1);
        EXPECT_NEAR(view.yaw / double{kQuarterTurn}, -part, 0.001);
        EXPECT_EQ(CinePlayer.updated, (std::array{true, false, true, false}));
    }
}

// A shot may keep its target at one side of the picture. The target must not slip below the middle there.
TEST(CineSight, ATargetAtTheSideStaysAtTheMiddlesHeight) {
    math_InitSinTable();
    const FixVec3 target = {10 * kFixOne, 0, 10 * kFixOne};
    const std::pair<int32_t, double> cases[] = {{0, 45}, {kQuarterTurn / 3 * 2, 63.435}, {-kQuarterTurn / 2, 54.736}};
    for (const auto& [yaw, degrees] : cases)
        EXPECT_NEAR(cine_PitchTowards({}, target, yaw) / double{kQuarterTurn} * 90, degrees, 0.3) << yaw;
}

// The window deletes the event while the game still asks for one of its fields.
TEST_F(Cinematic, AnAnswerForADeletedEventIsDropped) {
    CineEvent& event = cine_New<CineImageFade>({0, 62});
    CineEditor.selected = event.id;
    CineEditor.mouse_free = true;
    cine_OpenField();
    ASSERT_TRUE(input_IsTyping());
    cine_Unlink(event);
    key_EditLine({.key = kKeyEnter, .character = kKeyEnter});
    EXPECT_FALSE(CineEditor.prompt_open || input_IsTyping());
}

// The clock goes back by playing all of it again, and shots take effect on the way.
TEST_F(Cinematic, TheEditorsClockGoesBothWays) {
    cine_New<CineLetterbox>({10, 10}).fade = CineFade::kIn;
    cine_EditorSeek(-1);
    EXPECT_EQ(std::pair(CineEditor.tick, CinePlayer.tick), std::pair(0, 0));
    cine_EditorSeek(25);
    EXPECT_TRUE(CinePlayer.bars.shown);
    cine_EditorSeek(-20);
    EXPECT_EQ(CineEditor.tick, 5);
    EXPECT_FALSE(CinePlayer.bars.shown);
}

// By half seconds of the clock, also when they move an event.
TEST_F(Cinematic, ShiftAndAnArrowStepByHalfSeconds) {
    const struct { int32_t from, left, right; } cases[] = {{0, 0, 32}, {40, 0, 63}, {62, 0, 63}, {63, 32, 94}};
    const auto press = [](uintptr_t key) {
        for (const uintptr_t down : {uintptr_t{kKeyShift}, key}) key_OnKeyDown({PlMessageId::kKeyDown, down});
        cine_EditModeTick();
        for (const uintptr_t up : {key, uintptr_t{kKeyShift}}) key_OnKeyUp({PlMessageId::kKeyUp, up});
        cine_EditModeTick();
    };
    CineEvent& event = cine_New<CineImageFade>({0, 0});
    for (const auto& [from, left, right] : cases) {
        for (const auto& [key, to] : {std::pair(kKeyLeft, left), {kKeyRight, right}}) {
            CineEditor.selected = kNoCineEvent;
            CineEditor.tick = from;
            press(key);
            EXPECT_EQ(CineEditor.tick, to) << from;
        }
        CineEditor.selected = event.id;
        CineEditor.tick = from;
        event.span = {100, 62};
        press(kKeyRight);
        EXPECT_EQ(event.span.start, 100 + right - from) << from;
    }
}

// Before a shot that comes later, its camera would show a place that nobody has chosen.
TEST_F(Cinematic, AnEditedCinematicBeginsWithTheCameraOfItsEarliestShot) {
    CineEditor.open = true;
    for (const auto& [start, first] : {std::pair{0, 2}, {48, 2}, {49, 0}}) {
        cine_Clear();
        cine_NewMoveCamera({start, 500}, {.camera = 1});
        cine_NewMoveCamera({start, 400}, {.camera = 2});
        cine_ResetCameras();
        EXPECT_EQ(CinePlayer.camera, first) << start;
    }
}

// Without an object, and from its first tick on.
TEST_F(Cinematic, AShakyCameraShakes) {
    CineCameraPath path = {.camera = 1};
    for (CineCameraEnd* end : {&path.begin, &path.end}) {
        end->link.angle_mode = CineAngleMode::kShaky;
        end->link.angles.yaw = kQuarterTurn / 90;
    }
    cine_NewPlayCamera({0, 100}, path);
    CinePlayer.tick = -1;
    std::set<int32_t> yaws;
    for (int tick = 0; tick < 60; ++tick) {
        Play(1);
        yaws.insert(CinePlayer.views[1].yaw >> 18);
    }
    EXPECT_GT(yaws.size(), 20u);
}

TEST_F(Cinematic, TheMarkersCamerasFollowOneAnother) {
    cine_NewFromCamera(2);
    cine_RemoveSystemEvents();
    std::vector<std::pair<int32_t, int32_t>> spans;
    for (const auto& event : CinePlayer.events) spans.emplace_back(event->span.start, event->span.End());
    EXPECT_THAT(spans,
                ElementsAre(std::pair(0, 682), std::pair(558, 682), std::pair(558, 1240), std::pair(1147, 1240)));
}

TEST_F(Cinematic, AnEventThatIsChangedBeforeItsTimeLeavesThePictureAsItIs) {
    CineEditFade& fade = cine_New<CineEditFade>({100, 62});
    fade.from_camera = 2;
    CineLetterbox& bars = cine_New<CineLetterbox>({200, 62});
    for (CineEvent* event : std::initializer_list<CineEvent*>{&fade, &bars}) cine_ShowChanged(*event);
    EXPECT_EQ(CinePlayer.camera, 0);
    EXPECT_FALSE(CinePlayer.cross_fade.on || CinePlayer.bars.fading);
}

// Where nobody can click, a dialog is opened and its OK pressed at once: that alone must change nothing.
TEST_F(Cinematic, ADialogStoresWhatItShows) {
    for (const bool ticks : {false, true}) {
        CinePlayer.editor_flags.SetIf(ticks, CineEditorFlag::kShowTicks);
        for (int type = 1; type <= kInsertedTypes; ++type) {
            CineEditor.tick = 100 + type;
            CineEvent& event = cine_NewDefaultEvent(static_cast<CineEventType>(type));
            std::string before, after;
            event.Write(before);
            const CineSpan span = event.span;
            EXPECT_TRUE(cine_EditEvent(event));
            event.Write(after);
            EXPECT_EQ(std::pair(event.span.start, event.span.duration), std::pair(span.start, span.duration));
            const bool is_image = type == 1;  // which gets a colour behind it
            EXPECT_TRUE(after == before || is_image) << type << after;
        }
    }
}

}  // namespace

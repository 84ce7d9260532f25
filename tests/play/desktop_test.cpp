// The game in a real window, on an X server of its own, under keys and a mouse that come from outside the program.
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>

#include <thread>

#include "cine/cinematics.h"
#include "cine/editor/editor.h"
#include "cine/player.h"
#include "core/files/file.h"
#include "core/math/geometry.h"
#include "core/sys.h"
#include "platform/dialogs/box.h"
#include "platform/dialogs/dialog.h"
#include "platform/screen_cover.h"
#include "platform/time.h"
#include "session/game_loop.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/session.h"
#include "tests/support/scripted_player.h"

namespace {

class XServer {
public:
    XServer() {
        int pipe_ends[2];
        if (pipe(pipe_ends) != 0) throw std::runtime_error("no pipe");
        pid_ = fork();
        if (pid_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);
            std::ignore = std::freopen("/dev/null", "w", stderr);  // it complains of each display that is taken
            execlp("Xvfb", "Xvfb", "-displayfd", std::to_string(pipe_ends[1]).c_str(), "-screen", "0", "1600x1200x24",
                   "-nolisten", "tcp", "-noreset", nullptr);
            _exit(127);
        }
        close(pipe_ends[1]);
        for (char digit = 0; read(pipe_ends[0], &digit, 1) == 1 && digit != '\n';) display_ += digit;
        close(pipe_ends[0]);
        if (display_ == ":") throw std::runtime_error("Xvfb does not start");
    }
    ~XServer() {
        kill(pid_, SIGTERM);
        waitpid(pid_, nullptr, 0);
    }

    const std::string& Display() const { return display_; }

private:
    pid_t pid_ = 0;
    std::string display_ = ":";
};

// Answers what it prints. It fails when a window goes while it looks through them all, and is then asked again.
std::string Xdo(const std::string& words) {
    for (int tries_left = 5;; --tries_left) {
        std::FILE* pipe = popen(("xdotool " + words).c_str(), "r");
        std::string output;
        for (int next = 0; (next = std::fgetc(pipe)) != EOF;) output += static_cast<char>(next);
        const int result = pclose(pipe);
        if (result == 0 || tries_left == 0) {
            EXPECT_EQ(result, 0) << words;
            return output;
        }
    }
}

struct Desktop {
    Desktop() { player.Folder().PutText("game.cfg", "version = 26\nhw3d_res640x480 = 1\ngame_res = 1\n"); }

    // There is no window manager to hand the focus out.
    void Open() {
        player.Launch();
        window = std::to_string(std::stol(Xdo("search --class THGAMECLASS")));
        Do("mousemove --window " + window + " 100 100 windowfocus " + window);
        ASSERT_TRUE(Until([] { return SysBlock.has_focus.load(); }));
    }

    // From the menu, and past the opening.
    bool StartMission() {
        player.ChooseMission();
        const bool runs = Until([this] { return player.IsInMission(); });
        cine_Clear();
        return runs;
    }

    void Do(const std::string& words) {
        Xdo(words);
        player.Wait(1);
    }

    // The window layer takes real time to believe in a change of focus.
    bool Until(const std::function<bool()>& condition) {
        return player.WaitUntil([&] { return pl_Sleep(20), condition(); }, 500);
    }

    XServer server;
    ScriptedPlayer player{{.display = server.Display()}};
    std::string window;
};

PLAY(Desktop, TheViewFollowsTheMouseAndLosingTheFocusLetsGoOfAll) {
    Desktop desktop;
    ScriptedPlayer& player = desktop.player;
    desktop.Open();
    ASSERT_TRUE(desktop.StartMission());
    player.Wait(Seconds(1));
    const auto view = [&] { return std::pair(player.Soldier().loc.yaw, player.Soldier().loc.pitch); };
    const auto start = view();
    EXPECT_EQ(start, std::pair(kQuarterTurn, 0)) << "taking the mouse has turned him";

    // Far beyond the window's edge and back, every count turning him equally.
    constexpr int32_t kCount = 32 << 16;
    int32_t counts = 0;
    for (const int step : {300, 300, 300, 300, 1, -7, -597, -597}) {
        desktop.Do("mousemove_relative -- " + std::to_string(step) + " 0");
        player.Wait(3);
        counts += step;
        EXPECT_EQ(view(), std::pair(start.first - counts * kCount, start.second)) << counts;
    }
    desktop.Do("mousemove_relative -- 0 -20");
    player.Wait(Seconds(1));
    const auto turned = view();
    EXPECT_EQ(turned, std::pair(start.first, start.second + 20 * kCount));

    desktop.Do("keydown w mousedown 2");
    ASSERT_TRUE(desktop.Until([] { return key_IsDown('W') && MouseState.buttons != 0; }));
    EXPECT_THAT(Xdo("mousemove 5 5 getmouselocation"), testing::Not(testing::StartsWith("x:5 y:5 ")));

    desktop.Do("windowfocus 0");  // nobody's
    ASSERT_TRUE(desktop.Until([] { return !SysBlock.has_focus; }));
    EXPECT_FALSE(key_IsDown('W') || MouseState.buttons != 0);
    player.Wait(Seconds(1));
    const auto left_at = view();
    EXPECT_THAT(Xdo("mouseup 2 keyup w mousemove 5 5 getmouselocation"), testing::StartsWith("x:5 y:5 "));
    desktop.Do("mousemove --window " + desktop.window + " 600 400");

    desktop.Do("windowfocus " + desktop.window);
    ASSERT_TRUE(desktop.Until([] { return SysBlock.has_focus.load(); }));
    player.Wait(8);
    EXPECT_EQ(view(), left_at) << "coming back has turned him";

    desktop.Do("key alt+F4");
    EXPECT_TRUE(desktop.Until([&] { return player.HasEnded(); }));
}

PLAY(Desktop, AWindowForALargerPictureStaysOnTheScreen) {
    Desktop desktop;
    desktop.player.Folder().PutText("game.cfg", "version = 26\nhw3d_res2048x1536 = 1\ngame_res = 11\n");
    desktop.Open();
    EXPECT_THAT(Xdo("getwindowgeometry " + desktop.window), testing::HasSubstr("Geometry: 1600x1200"));
    desktop.Do("mousemove --window " + desktop.window + " 1599 1199");
    EXPECT_TRUE(desktop.Until([] { return MouseState.x == 2047 && MouseState.y == 1535; }));
}

PLAY(Desktop, ClosingTheWindowEndsTheLoadingScreen) {
    Desktop desktop;
    desktop.Open();
    desktop.player.WhileLoading([] { Xdo("key alt+F4"); });
    desktop.player.ChooseMission();
    EXPECT_TRUE(desktop.Until([&] { return desktop.player.HasEnded(); }));
    EXPECT_THAT(desktop.player.Folder().Read("ghw.txt"), testing::HasSubstr("Mission loading aborted 5"));
}

PLAY(Desktop, TheContinuePromptWaitsForAClickOrTheClosingOfTheWindow) {
    Desktop desktop;
    ScriptedPlayer& player = desktop.player;
    player.Folder().Put("m1_range.pcx", file_Load("loadscrn.pcx"));
    desktop.Open();
    const auto come_to_the_prompt = [&] {
        desktop.player.ChooseMission();
        ASSERT_TRUE(desktop.Until([] { return state_Current == &kGameLoopState; }));
        player.Wait(Seconds(2));
        ASSERT_FALSE(player.IsInMission());
    };
    come_to_the_prompt();
    desktop.Do("mousemove --window " + desktop.window + " 500 300");
    EXPECT_TRUE(desktop.Until([] { return MouseState.x == 500 && MouseState.y == 300; }));
    player.Wait(1);
    player.Picture("continue_prompt");
    desktop.Do("click 1");
    ASSERT_TRUE(desktop.Until([&] { return player.IsInMission(); }));
    cine_Clear();
    player.Wait(8);
    EXPECT_EQ(player.Soldier().loc.yaw, kQuarterTurn);

    ASSERT_TRUE(player.LeaveMission());
    player.Wait(Seconds(0.5));  // the menu comes back
    come_to_the_prompt();
    desktop.Do("key alt+F4");
    EXPECT_TRUE(desktop.Until([&] { return player.HasEnded(); }));
}

// The game waits while a dialog is open, so whoever answers it stands beside the game. However busy the machine is, he
// waits for the dialog, and clicks until it has closed.
std::jthread Answer(std::vector<std::pair<std::string, std::string>> clicks_by_title) {
    return std::jthread([=](const std::stop_token& stop) {
        for (const auto& [title, clicks] : clicks_by_title) {
            const auto is_open = [&] {  // the search by name overlooks dialogs
                const std::string names = Xdo("search --onlyvisible --class THGAMECLASS getwindowname %@");
                return names.find(title + "\n") != std::string::npos || stop.stop_requested();
            };
            while (!is_open()) pl_Sleep(50);
            while (is_open() && !stop.stop_requested()) Xdo(clicks);
        }
    });
}

std::string ClickAt(int x, int y) {
    return "mousemove " + std::to_string(x) + " " + std::to_string(y) + " sleep 0.5 mousedown 1 sleep 0.5 mouseup 1 ";
}

PLAY(Desktop, AnAuthorSavesACinematicAndTheMissionOpensWithIt) {
    Desktop desktop;
    ScriptedPlayer& player = desktop.player;
    desktop.Open();
    pl_SetAttended(true);
    ASSERT_TRUE(desktop.StartMission());
    player.Wait(Seconds(1));
    player.Press(kKeyBackquote);
    player.TypeLine("cinedit");
    ASSERT_TRUE(CineEditor.open);
    player.Press(kKeyF4);

    const GPoint window = {473, 466}, question = {520, 406};  // both in the middle of the screen
    {
        const std::jthread insert = Answer({{"Insert Event", ClickAt(680, 596) + ClickAt(921, 546)},  // "Letterbox", OK
                                            {"Edit Letterbox Fade", ClickAt(921, 546)}});
        desktop.Do(ClickAt(window.x + 106, window.y + 50));  // "Insert Event"
        ASSERT_TRUE(desktop.Until([] { return CinePlayer.events.size() == 1; }));
    }  // he may still be clicking, and there is only one mouse

    const std::jthread save =
        Answer({{"Select Backup CIN file Location", ClickAt(question.x + 382, question.y + 362)}});  // "Save"
    desktop.Do(ClickAt(window.x + 106, window.y + 242));  // "Save, Exit && Restart"
    EXPECT_TRUE(desktop.Until([] { return !CineEditor.open && cine_IsPlaying(); }));
    EXPECT_EQ(CinePlayer.events.size(), 1u);
    EXPECT_THAT(pl_ReadTextFile("m1_range.cin").value_or(""), testing::HasSubstr("BEGIN LETTERBOX"));
    pl_SetAttended(false);
}

// A condition of the shell's. He waits a minute at most.
bool ComesTrue(const std::string& condition) {
    const std::string wait = "for tenth in $(seq 600); do " + condition + " && exit; sleep 0.1; done; exit 1";
    return std::system(("exec > /dev/null 2>&1; " + wait).c_str()) == 0;
}

// Somebody clicks beside the question first. False when he cannot answer it after that without looking for it.
bool StaysInFront(const std::string& beside) {
    constexpr char kHasFocus[] = "[ \"$(xdotool getwindowfocus getwindowname)\" = Question ]";
    bool stays = false;
    std::jthread person([&] {
        EXPECT_TRUE(ComesTrue(kHasFocus));
        const std::string box = std::to_string(std::stol(Xdo("getwindowfocus")));
        Xdo("mousemove " + beside + " sleep 0.5 mousedown 1 sleep 0.1 mouseup 1 sleep 0.5");
        stays = ComesTrue(kHasFocus);
        Xdo("windowactivate --sync " + box + " key Return");
    });
    pl_Box({.caption = "Question", .text = "Well?"});
    person.join();
    return stays;
}

// What breaks without it: the box is behind the window that was clicked, and the game waits for an answer.
PLAY(Desktop, ABoxStaysInFrontOfWhatItWasOpenedOver) {
    Desktop desktop;
    ASSERT_EQ(std::system("openbox --sm-disable > /dev/null 2>&1 &"), 0);  // it ends with the screen
    ASSERT_TRUE(ComesTrue("xdotool get_num_desktops"));
    desktop.Open();
    pl_SetAttended(true);
    {
        const PlScreenCover cover;
        EXPECT_TRUE(StaysInFront("20 20")) << "the black ground";
    }
    const PlModelessDialog dialog({"Dialog", 300, 200, {}}, [](PlDialog&, PlDialogEvent) {});
    EXPECT_TRUE(StaysInFront("520 780")) << "a dialog";
    pl_SetAttended(false);
}

}  // namespace

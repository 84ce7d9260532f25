// tests/support/scripted_player.h
//
// A player for tests. The whole program runs from its entry on a copy of the sample game, with a clock that only the
// play moves on. The player acts as a person can, through the window's messages. Between his steps the game stands
// still, and the play may look at anything in it.
//
//     PLAY(Farm, IsReachedOnFoot) {
//         ScriptedPlayer player;
//         ASSERT_TRUE(player.StartMission());
//         player.Press('X');
//         EXPECT_TRUE(player.WalkTo(Metres(480, -520)));
//         player.Picture("at_the_farm");
//     }
//
// Plays run on the device that draws nothing. With GALESWORN_PICTURES=folder they run on OpenGL, and Picture saves
// there.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

#include "code/dcb.h"
#include "platform/gfx/states.h"
#include "platform/keys.h"
#include "platform/message.h"
#include "tests/support/metres.h"
#include "tests/support/play.h"
#include "tests/support/scratch_folder.h"

class _ListWnd;
class _Window;

constexpr int Seconds(double seconds) { return static_cast<int>(seconds * 62.5); }

struct PlayOptions {
    std::string switches = "";  // of the command line
    bool opengl = false;
    bool films = false;          // those before the title
    std::string display = "";    // an X server to open a real window on
    int ticks_per_frame = 8;     // at most, within one wait; up to 30
    bool opening = false;        // he watches what a mission opens with; else he begins at once
    uint32_t clock = 1'000'000;  // the milliseconds at which his machine's clock begins
};

// Something whose time goes on with the player's, tick by tick: another machine, or the line between the two.
class Company {
public:
    virtual ~Company() = default;
    virtual void BeginTicks(int ticks) = 0;
    virtual void EndTicks() = 0;
};

enum class Button { kLeft, kRight, kMiddle };

class ScriptedPlayer {
public:
    explicit ScriptedPlayer(const PlayOptions& options = {});
    ~ScriptedPlayer();  // closes the window, and lets the program end

    // The game's folder. Files that are put there before the launch win over the archive's.
    const SampleGame& Folder() const { return folder_; }

    // Starts the program and waits for its main menu. Whatever else the player does first, does this too.
    void Launch();

    // Clicks a window of the menus' current page by its name, once it can be worked. False when it can't. Of a list,
    // the item of that number is clicked.
    bool ClickWindow(const std::string& name, int item = -1);
    bool ClickWindow(_Window& window, int item = -1);

    // The same for a cell of a table.
    bool ClickCell(const std::string& table, int row, int column);

    // From the main menu, and past the continue prompt. False when it does not come to run.
    bool StartMission(const std::string& file = "m1_range.bms");
    bool ChooseMission(const std::string& file = "m1_range.bms");  // does not wait for it to load

    // Does that once, when the next loading screen has been drawn. It must not wait.
    void WhileLoading(std::function<void()> act);

    // By the pause prompt's letters. False when the mission does not run again, or the menu does not come.
    bool RestartMission();
    bool LeaveMission();

    // From the summary of a mission that has ended, once it is complete. Its picture gets that name.
    bool LeaveSummary(const std::string& picture = "summary");

    bool IsInMenu() const;
    bool IsInMission() const;
    bool HasEnded() const;  // the program

    // His soldier; only while a mission runs.
    PersonDcb& Soldier() const;

    // Time. Conditions are asked after every `step` ticks; false when the time runs out first.
    void Wait(int ticks);
    bool WaitUntil(const std::function<bool()>& condition, int most_ticks = Seconds(30), int step = 1);

    Company* company = nullptr;

    // Keys, numbered as in platform/keys.h. Only Press and Type take time.
    void Hold(int key);
    void Release(int key);
    void Press(int key, int modifier = kKeyNone);
    void Type(const std::string& text);
    void TypeLine(const std::string& text);  // and Enter

    // The mouse. Only Click takes time.
    void MoveMouse(int dx, int dy);
    void PointAt(PlPoint pixel);
    void Hold(Button button);
    void Release(Button button);
    void Click(Button button = Button::kLeft);
    void TurnWheel(int notches);  // forward

    void SetFocus(bool focused);
    void CloseWindow();

    // What takes a person a while. Each answers whether he managed it.
    bool Face(int32_t yaw, int32_t pitch = 0);
    bool AimAt(FixVec3 point);
    bool WalkTo(FixVec3 point, double within_metres = 1.5, int most_ticks = Seconds(120));  // in a straight line
    bool ShootDead(DCB& target, int most_ticks = Seconds(20));
    bool Take(const std::string& weapon);  // in hand, by its category's digit

    // At the motor pool there: what it offers, and then the vehicle of that entry, once it has come. Null when not.
    const _ListWnd* OpenMotorPool(FixVec3 place);
    DCB* CallVehicle(int entry = 0);

    // Saves the last frame as NAME.png.
    void Picture(const std::string& name);

private:
    void ClickPlace(const gfx::Rect& place);  // of a page
    void PostMouse(PlMessageId id, int wheel = 0);
    void PostKey(int key, char character);
    bool TurnTowards(int32_t yaw, int32_t pitch);
    bool WaitForMission();

    PlayOptions options_;
    SampleGame folder_;
    std::unique_ptr<class SteppedProgram> program_;
    int ticks_to_search_ = 0;
    uint32_t held_ = 0;  // kMouseWord bits
    PlPoint moved_;      // since the game last looked
};

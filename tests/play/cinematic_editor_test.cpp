// An author works on a mission's opening with the edit mode's keys. The editor's window is tried in desktop_test.cpp.
#include <gmock/gmock.h>

#include "cine/cinematics.h"
#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "platform/files.h"
#include "session/input/text_entry.h"
#include "tests/support/scripted_player.h"

namespace {

void ToggleEditor(ScriptedPlayer& player) {
    player.Wait(Seconds(1));  // a line within a second of the last is dropped
    player.Press(kKeyBackquote);
    player.TypeLine("cinedit");
}

template <class Event>
Event& Last() {
    return dynamic_cast<Event&>(*CinePlayer.events.back());
}

PLAY(CinematicEditor, KeysMakeShotsAndFadesAndSaveThem) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    ToggleEditor(player);
    ASSERT_TRUE(CineEditor.open);
    const FixVec3 start = player.Soldier().loc.pos;
    EXPECT_GE(CinePlayer.events.size(), 8u) << "the mission's opening is there to be changed";
    CinePlayer.file = "m1_range.end";
    player.Press(kKeyF4);
    EXPECT_TRUE(CinePlayer.events.empty());
    EXPECT_EQ(std::exchange(CinePlayer.file, ""), "m1_range.end") << "a new closing would replace the opening";

    for (const int key : {int{'N'}, int{kKeyRightBracket}, int{kKeyEnter}}) player.Press(key);
    player.PointAt({320, 400});
    player.Click();
    player.Press(kKeyEnter);
    ASSERT_EQ(CinePlayer.events.size(), 1u);
    EXPECT_EQ(Last<CineLetterbox>().fade, CineFade::kOut);
    EXPECT_EQ(Last<CineLetterbox>().span.duration, 62);
    EXPECT_FALSE(CineEditor.mouse_free) << "a pick leaves the mouse with the camera";

    player.Press(kKeyRight, kKeyShift);
    player.Press(kKeyRight, kKeyShift);
    EXPECT_EQ(CineEditor.tick, 63);
    player.Press('N');
    player.Press(kKeyRightBracket);
    player.Press(kKeyRightBracket);
    player.Press(kKeyEnter);
    ASSERT_TRUE(input_IsTyping());
    player.TypeLine("2");
    for (int question = 0; question < 3; ++question) player.Press(kKeyEnter);
    ASSERT_EQ(CinePlayer.events.size(), 2u);
    const int32_t yaw = CineEditor.camera.yaw;
    player.MoveMouse(20, 0);
    player.Wait(2);
    EXPECT_NE(CineEditor.camera.yaw, yaw) << "typed answers have taken the mouse from the camera";
    player.Hold('W');
    player.Wait(20);
    player.Release('W');
    player.Press('2', kKeyShift);
    const CineCameraPath path = Last<CineMoveCamera>().path;
    EXPECT_EQ(std::pair(path.camera, Last<CineMoveCamera>().span.start), std::pair(2, 63));
    EXPECT_NE(path.begin.at.pos, path.end.at.pos);

    // A teletype shows a text of the mission's briefing, which begins later.
    player.Press('N');
    for (int kind = 1; kind < 5; ++kind) player.Press(kKeyRightBracket);
    player.Press(kKeyEnter);
    player.TypeLine("12");
    player.Wait(2);
    ASSERT_EQ(CinePlayer.events.size(), 3u);
    EXPECT_EQ(std::pair(std::string(Last<CineTeletype>().text_id), Last<CineTeletype>().span.start),
              std::pair(std::string("STRINFORMATION012"), 465));
    CinePlayer.events.pop_back();

    player.Press('N');
    player.Press(kKeyEnter);
    player.Type("i");  // does not load anew
    player.Press(kKeyEscape);
    EXPECT_FALSE(CineEditor.new_type || input_IsTyping());
    EXPECT_EQ(CinePlayer.events.size(), 2u);

    player.Press('T');
    EXPECT_EQ(CineEditor.lines.back(), "CINE File Saved.");
    const std::string script = pl_ReadTextFile("m1_range.cin").value_or("");
    EXPECT_THAT(script, testing::HasSubstr("CINDEX         CAMERA2"));
    ASSERT_TRUE(script.starts_with("BACKUP_DIR"));
    pl_WriteTextFile("m1_range.cin", script.substr(script.find('\n') + 1));
    player.Press(kKeyF4);
    CinePlayer.backup_folder = "old/";
    player.Press('I');
    ASSERT_EQ(CinePlayer.events.size(), 2u);
    EXPECT_EQ(CinePlayer.backup_folder, "old/") << "a script that names no folder keeps the author's";
    EXPECT_NEAR(Last<CineMoveCamera>().path.end.at.pos.x, path.end.at.pos.x, kFixOne / 500);

    EXPECT_EQ(player.Soldier().loc.pos, start) << "the keys have moved him";
    const auto [tick, camera] = std::pair(CineEditor.tick, CineEditor.camera);
    ToggleEditor(player);
    EXPECT_FALSE(CineEditor.open);
    EXPECT_TRUE(pl_FileInfo("m1_range.oln"));
    ToggleEditor(player);
    EXPECT_EQ(CinePlayer.backup_folder, "old/") << "opened again, it goes on where he left it";
    EXPECT_EQ(std::pair(CineEditor.tick, CineEditor.camera), std::pair(tick - 1, camera));
    ToggleEditor(player);
    EXPECT_TRUE(player.WalkTo(start + Metres(0, 5)));
    ASSERT_TRUE(player.LeaveMission());
    EXPECT_EQ(CineEditor.camera, Placement{}) << "the next mission's map may have nothing there";
}

}  // namespace

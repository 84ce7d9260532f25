// Cinematics as text files: what a game plays of them, and what the editor reads and writes back.
#include "cine/script/script.h"

#include <gmock/gmock.h>

#include "cine/cinematics.h"
#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/player.h"
#include "session/game_record.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::ElementsAre;

class CineScript : public testing::Test {
protected:
    CineScript() {
        CinePlayer = {};
        CineEditor = {};
        GameRecord.mission_file = "duel.bms";
    }
    ~CineScript() override {
        cine_Clear();
        CinePlayer = {};
        CineEditor = {};
        GameRecord = {};
    }

    void Load(std::string_view script) {
        cine_Clear();
        folder.PutText("duel.cin", script);
        cine_Load("duel.cin");
    }

    // "type start-end" of each event.
    static std::vector<std::string> Events() {
        std::vector<std::string> events;
        for (const auto& event : CinePlayer.events) {
            events.push_back(std::to_string(static_cast<int>(event->GetType())) + " " +
                             std::to_string(event->span.start) + "-" + std::to_string(event->span.End()));
        }
        return events;
    }

    template <class Event>
    static Event& At(size_t index) {
        return dynamic_cast<Event&>(*CinePlayer.events.at(index));
    }

    ScratchFolder folder;
};

// Scripts of missions rely on what the block before has said, and on the order of a camera's keys.
TEST_F(CineScript, ABlockKeepsWhatTheOneBeforeHasSaid) {
    Load(R"(
BEGIN TEXTFADE
    TICKS_START 10
    TICKS_DURATION 100
    FONTINDEX 2
END
begin letterbox
    ticks_duration 62
end
BEGIN MOVECAMERA
    TICKS_START 30
    TICKS_DURATION 100
    CINDEX CAMERA1
    FOV 6553600
    CBEGIN 1.5 -2 3 270 12.750 0
    CEND 1 2 3 -90 0 0
END
BEGIN CHAPTERMARKER
    TICKS_START 500
    TICKS_DURATION 5
END)");
    EXPECT_THAT(Events(), ElementsAre("2 0-62", "10 0-82", "7 10-110", "6 500-531"));
    EXPECT_EQ(At<CineLetterbox>(0).fade, CineFade::kOut);
    const CineCameraPath& path = At<CinePlayCamera>(1).path;
    EXPECT_EQ(std::pair(path.camera, path.fov), std::pair(1, kCineFov));
    EXPECT_EQ(path.begin.at.pos, (FixVec3{98304, -131072, 196608}));
    EXPECT_EQ(path.begin.at.yaw, path.end.at.yaw);
    EXPECT_EQ(path.begin.at.pitch, 12 * 11930465);
}

TEST_F(CineScript, AGameStopsAtABlockThatItDoesNotPlay) {
    for (const char* block : {"SOUNDMARKER", "MOVEOBJECT", "SUBIMAGEFADE", "NONSENSE"}) {
        Load(std::string("BEGIN IMAGEFADE\nEND\nBEGIN ") + block + "\nEND\nBEGIN TEXTFADE\nEND\n");
        EXPECT_THAT(Events(), ElementsAre("1 0-0")) << block;
    }
}

// In the editor an author's slip costs him the line or the block that it is in, and he hears where it is.
TEST_F(CineScript, AMistakeIsReportedAndTheEditorReadsOn) {
    CineEditor.open = true;
    const struct {
        const char* mistake;
        const char* report;
        bool has_block = false;
    } cases[] = {
        {"BEGIN TELETYP\nTTID A\nEND", "line 3, \"TELETYP\""},
        {"END", "line 3, \"END\""},
        {"TICKS_STRAT 5", "line 3, \"TICKS_STRAT\""},
        {"BEGIN LETTERBOX\nFADETYP FADEIN\nEND", "line 4, \"FADETYP\"", true},
        {"BEGIN LETTERBOX\nFADETYPE FADE-IN\nEND", "line 4, \"FADE-IN\"", true},
        {"BEGIN LETTERBOX\nFLAGS LAST\nEND", "line 4, \"LAST\"", true},
        {"BEGIN LETTERBOX", "line 4, \"BEGIN\""},
    };
    for (const auto& c : cases) {
        const std::string script = std::string("BEGIN IMAGEFADE\nEND\n") + c.mistake + "\nBEGIN TEXTFADE\nEND\n";
        const std::string errors = ErrorsOf([&] { Load(script); });
        EXPECT_THAT(errors, testing::StartsWith(std::string("duel.cin, ") + c.report)) << c.mistake;
        EXPECT_EQ(std::ranges::count(errors, '\n'), 1) << errors;
        EXPECT_EQ(CinePlayer.events.size(), c.has_block ? 3u : 2u) << c.mistake;
    }
    EXPECT_THAT(ErrorsOf([&] { Load("BEGIN TEXTFADE\n"); }), testing::HasSubstr("no END"));
}

// Numbers of cameras and fonts lead into tables.
TEST_F(CineScript, NumbersThatNameNothingAreTakenAsTheFirst) {
    Load("BEGIN TEXTFADE\nFONTINDEX 77\nEND\nBEGIN EDITFADE\nEND\nBEGIN MOVECAMERA\nEND\n");
    EXPECT_EQ(At<CineEditFade>(1).from_camera, 0);
    EXPECT_EQ(At<CinePlayCamera>(2).path.camera, 0);
}

constexpr std::string_view kEveryBlock =
    "BACKUP_DIR\t\"old\\\"\n"
    "EDITOR_FLAGS\tShow_Ticks \n"
    "PRIMARYCAMERA_INDEX CAMERA2\n\n"
    "BEGIN IMAGEFADE\n\tTICKS_START    1\n\tTICKS_DURATION 93\n\tPAUSETICKS     23\n\tFADETYPE       FADESTAY\n"
    "\tFADESOURCE     RGB\n\tFILENAME       \"a b.tga\"\n\tRGB            10, 20, 30\nEND\n\n"
    "BEGIN LETTERBOX\n\tTICKS_START    2\n\tTICKS_DURATION 62\n\tFADETYPE       FADESTAY\nEND\n\n"
    "BEGIN MOVECAMERA\n\tTICKS_START    3\n\tTICKS_DURATION 100\n\tCINDEX         CAMERA2\n"
    "\tCBEGIN         1.500 -2.250 3.000 1.000 359.000 180.000\n"
    "\tCEND           1000.125 -900.000 40.000 90.000 0.000 0.000\n"
    "\tCBEGIN_COM     1 7 1.000 2.000 3.000 3 8 1.000 2.000 3.000 4.000 5.000 6.000\n"
    "\tCEND_COM       2 9 -1.000 0.000 0.500 2 10 0.000 271.000 0.000 0.000 0.000 0.000\n"
    "\tFOV            3276800\n\tCURVE_TYPE     3\n\tCURVE_PARAM    0.250000\nEND\n\n"
    "BEGIN EDITFADE\n\tTICKS_START    4\n\tTICKS_DURATION 60\n\tCINDEX_BEGIN   CAMERA2\n\tCINDEX_END     "
    "CAMERA3\nEND\n\n"
    "BEGIN TELETYPE\n\tTICKS_START    5\n\tTICKS_DURATION 372\n\tTTID           LOCALE\n\tTEXT_POINT     040 600\n"
    "\tFONTINDEX      1\nEND\n\n"
    "BEGIN CHAPTERMARKER\n\tTICKS_START    6\n\tTICKS_DURATION 31\nEND\n\n"
    "BEGIN TEXTFADE\n\tFLAGS          RENDER_LAST\n\tTICKS_START    7\n\tTICKS_DURATION 300\n"
    "\tTTID           \"Hold on, men; // go\"\n\tTEXT_POINT     010 020\n\tTEXT_DIMENSION 300 040\n"
    "\tFONTINDEX      -2\n\tFADEIN_TICKS   11\n\tFADEOUT_TICKS  12\nEND\n\n"
    "BEGIN SUBIMAGEFADE\n\tTICKS_START    8\n\tTICKS_DURATION 90\n\tFILENAME       \"map.pcx\"\n"
    "\tIMAGE_RECT     001 002 030 040\n\tFADEIN_TICKS   13\n\tFADEOUT_TICKS  14\n\tPAUSETICKS  15\nEND\n\n"
    "BEGIN SOUNDMARKER\n\tTICKS_START    9\n\tTICKS_DURATION 10\nEND\n\n"
    "BEGIN MOVEOBJECT\n\tTICKS_START    10\n\tTICKS_DURATION 20\n\tOBJECT_SSN     012\n"
    "\tOBJECT_BEGIN   1.000 2.000 3.000 001 090 181\n\tOBJECT_END     4.000 5.000 6.000 000 000 359\nEND\n\n";

// An author's work must survive his next look at it, cameras included.
TEST_F(CineScript, TheEditorWritesBackAllThatItHasRead) {
    CineEditor.open = true;
    Load(kEveryBlock);
    ASSERT_TRUE(cine_SaveTo("copy.cin"));
    std::string written = folder.Read("copy.cin");
    std::erase(written, '\r');
    EXPECT_EQ(written, kEveryBlock);
}

TEST_F(CineScript, SavingKeepsEarlierVersionsAndLosesNothingWhenItFails) {
    CineEditor.open = true;
    Load("BACKUP_DIR \"old/\"\nBEGIN SOUNDMARKER\nEND\n");
    folder.PutText("old/duel.cin", "0");
    for (const int32_t start : {1, 2}) {
        CinePlayer.events[0]->span.start = start;
        ASSERT_TRUE(cine_Save());
    }
    EXPECT_EQ(folder.Read("old/duel.c01"), "0");
    EXPECT_THAT(folder.Read("old/duel.c00"), testing::HasSubstr("TICKS_START    1"));
    EXPECT_EQ(folder.Read("old/duel.cin"), folder.Read("duel.cin"));
    EXPECT_THAT(folder.Read("duel.cin"), testing::HasSubstr("TICKS_START    2"));

    EXPECT_FALSE(cine_SaveTo("missing/duel.cin"));
    EXPECT_EQ(CinePlayer.events.size(), 1u);
}

TEST_F(CineScript, NoDamageUpsetsTheReader) {
    for (const bool edited : {false, true}) {
        CineEditor.open = edited;
        const auto play = [&](const Bytes& bytes) {
            cine_Clear();
            folder.Put("duel.cin", bytes);
            cine_Start("duel.cin");
            for (int tick = 0; tick < 12; ++tick) cine_Frame();
            cine_DrawOverlays();
        };
        ErrorsOf([&] { ForEachDamage(ToBytes(std::string(kEveryBlock)), play, 5); });
    }
}

}  // namespace

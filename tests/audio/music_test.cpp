// The music's scripts and its stream.
#include "audio/music.h"

#include <gmock/gmock.h>

#include "tests/support/damage.h"
#include "tests/support/ear.h"
#include "tests/support/scratch_folder.h"

namespace {

constexpr char kChoosing[] = R"(
    again: get 1 if high  play low goto again
    high:  play high goto again
    event: set 3 set 2 native GFB clear return)";

class Music : public testing::Test {
protected:
    // At half the rate they sound an octave lower: 441 Hz on the left, or 882 Hz.
    static Bytes Bank(size_t count) {
        return EncodeMusicBank({{"low", Tone(882, count), Signal(count)}, {"high", Tone(1764, count), Signal(count)}});
    }

    Music() { folder_.Put("m.sbf", Bank(20000)); }
    ~Music() override { music_Close(); }

    bool Play(const Bytes& script) {
        folder_.Put("m.bin", script);
        return music_Play("M.SBF", "m.bin", "any");
    }
    bool Play(const std::string& text) { return Play(AssembleMusicScript("test.script", text, {"low", "high"})); }

    Recording Listen(int frames) {
        Recording all = {2};
        for (int i = 0; i < frames; ++i) {
            music_Update();
            std::ranges::copy(ear_.Hear(735).samples, std::back_inserter(all.samples));
        }
        return all;
    }

    ScratchFolder folder_;
    Ear ear_;
};

TEST_F(Music, FollowsItsVariablesWithoutAGap) {
    ASSERT_TRUE(Play(kChoosing));
    Listen(2);
    const Recording calm = Listen(120);
    EXPECT_NEAR(calm.Frequency(), 441, 2);
    EXPECT_GT(calm.Loudness(0), 10 * calm.Loudness(1));

    music_SetVar(1, 1);
    music_PostEvent(256);
    EXPECT_EQ(music_GetVar(2), 0);
    music_PostEvent(7);  // ends the piece at once
    EXPECT_EQ(music_GetVar(2), 7);
    Listen(45);
    EXPECT_NEAR(Listen(30).Frequency(), 882, 4);

    music_SetVolume(0);
    Listen(48);
    EXPECT_LT(Listen(5).Loudness(0), 1);
}

TEST_F(Music, ScriptsReckon) {
    const std::pair<std::string, int32_t> cases[] = {
        {"push 7 push 3 - push -5 *", -20},
        {"push -7 push 2 %", -1},
        {"push 7 push 0 /", 0},
        {"push -2147483648 push -1 /", 0},
        {"push 2 push 3 <", -1},
        {"push -8 push 1 byte 29", -4},
        {"push 4 push 4 native GGRnd", 4},
        {"push 300 native GSDV", 255 << 16},
        {"push 5 address 9 native FSet clear push 4 address 9 native FIsSet", -1},
        {"push 1 byte 53 byte 2 byte 0 byte 2 byte 9 byte 1 byte 10 byte 1 byte 20", 20},  // select
        {"push 9 push 2 byte 53 byte 1 byte 0 byte 2 byte 7 byte 1 byte 10", 9},           // beyond its entries
        {"push 11 push 12 byte 56 byte 2 byte 4 byte 4", 12},                              // parameters
        {"push 6 set 5 address 5 byte 11 byte 8 byte 4 byte 4 byte 8", 6},                 // a copy into a local
        {"push 255 set 5 byte 40 byte 20 get 5", 0},                                       // a byte wraps
    };
    for (const auto& [text, result] : cases) {
        ASSERT_TRUE(Play(text + " set 0 end: play low goto end"));
        music_SetVar(0, 99);
        music_Update();
        EXPECT_EQ(music_GetVar(0), result) << text;
    }
}

TEST_F(Music, ASavedStateComesBackAndAWildOneDoesNoHarm) {
    ASSERT_TRUE(Play("play low over: play high goto over"));
    music_SetVar(4, 44);
    Listen(1);
    MusicState state = music_SaveState();
    ASSERT_TRUE(Play("play low over: play high goto over"));
    music_RestoreState(state);
    EXPECT_EQ(music_GetVar(4), 44);
    Listen(2);
    EXPECT_NEAR(Listen(30).Frequency(), 882, 4);

    state.variable_count = state.position = state.label = 0xFFFFFFF0;
    music_RestoreState(state);
    EXPECT_GT(Listen(90).Loudness(0), 1000);
}

TEST_F(Music, DamagedFilesAndEndlessScriptsDoNotStopTheGame) {
    for (const char* endless : {"push 1 on: goto on", "on: push 1 goto on", "set 0", "byte 200"}) {
        ASSERT_TRUE(Play(endless));
        music_Update();
    }
    const Bytes script = AssembleMusicScript("test.script", kChoosing, {"low", "high"});
    ForEachDamage(script, [&](const Bytes& damaged) {
        Play(damaged);
        music_PostEvent(1);
        music_Update();
    });

    // Only the header, a block's head and the table steer the player.
    Bytes bank = Bank(8);
    bank.erase(bank.begin() + 48, bank.end() - 64);
    bank[16] = 48;
    bank[17] = 0;
    ASSERT_TRUE(Play(script));
    ForEachDamage(bank, [&](const Bytes& damaged) {
        music_Close();
        folder_.Put("m.sbf", damaged);
        music_Play("m.sbf", "m.bin", "music");
        music_Update();
        ear_.Hear(40);
    });
}

TEST(GameMusic, TheFallenHearsNoMoreOfTheFight) {
    const SampleGame game;
    const Ear ear;
    ASSERT_TRUE(music_Play("GAMEMUS.SBF", "GAMEMUS.BIN", "music"));
    const auto fights_begun = [&] {
        constexpr int kFrames = 60 * 12, kFightsSoFar = 13;
        int count = 0;
        for (int frame = 0; frame < kFrames; ++frame) {
            const int32_t before = music_GetVar(kFightsSoFar);
            music_Update();
            count += music_GetVar(kFightsSoFar) != before;
            ear.Hear(735);
        }
        return count;
    };
    music_SetVar(kMusicVarHealth, 100);
    music_SetVar(kMusicVarEnemyDistance, 5);
    music_SetVar(kMusicVarTargeted, 1);
    EXPECT_GE(fights_begun(), 2);
    music_SetVar(kMusicVarHealth, 0);
    EXPECT_EQ(fights_begun(), 0);
    music_Close();
}

}  // namespace

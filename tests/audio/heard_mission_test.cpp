// The sample mission, listened to. With GALESWORN_RECORDING=file it is kept: 16 bits, stereo, 44,100 Hz.
#include <gmock/gmock.h>

#include <numeric>

#include "audio/music.h"
#include "code/objects/explosions.h"
#include "mission/dialogs.h"
#include "tests/support/ear.h"
#include "tests/support/scripted_player.h"
#include "tools/game_files.h"

namespace {

constexpr int kTicksPerPull = 4;

PLAY(HeardMission, StepsShotsMusicAndTheRadioComeOutClean) {
    pl_SetAudioByHand(true);
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    ASSERT_TRUE(sfx_SoundOn);

    Recording all = {2};
    const auto listen = [&](double seconds) {
        Recording part = {2};
        for (int tick = 0; tick < Seconds(seconds); tick += kTicksPerPull) {
            player.Wait(kTicksPerPull);
            snd_TimerTick();
            std::array<int16_t, 2 * (44100 * kTicksPerPull * 16 / 1000)> pulled;
            pl_PullAudio(pulled);
            std::ranges::copy(pulled, std::back_inserter(part.samples));
        }
        std::ranges::copy(part.samples, std::back_inserter(all.samples));
        return part.Loudness(0);
    };

    EXPECT_GT(listen(3), 30);  // the music
    music_SetVolume(0);
    listen(1.2);
    EXPECT_THAT(listen(0.5), testing::AllOf(testing::Gt(10), testing::Lt(200)));  // wind and surf

    player.Hold('W');
    const double steps = listen(2);
    player.Release('W');
    EXPECT_GT(steps, 30);
    player.Hold(Button::kLeft);
    EXPECT_GT(listen(1.5), 5 * steps);

    player.SetFocus(false);
    player.Wait(2);
    std::array<int16_t, 2000> unfocused;
    pl_PullAudio(unfocused);
    EXPECT_THAT(unfocused, testing::Each(0));
    player.SetFocus(true);

    player.Release(Button::kLeft);
    listen(2);
    dcb_BlastAt({player.Soldier().loc.pos + Metres(0, 20)}, &player.Soldier(),
                0);  // a barrel that his bullet has burst
    EXPECT_GT(listen(1), 3 * steps);
    listen(2);
    const double quiet = listen(0.5);
    ASSERT_TRUE(dlgmgr_PlayByName("dlg001"));
    EXPECT_GT(listen(1.5), 5 * quiet + 100);  // the radio

    const auto [lowest, highest] = std::ranges::minmax(all.samples);
    EXPECT_GT(lowest, INT16_MIN);
    EXPECT_LT(highest, INT16_MAX);
    EXPECT_NEAR(std::accumulate(all.samples.begin(), all.samples.end(), 0.0) / all.samples.size(), 0, 20);
    if (const char* file = getenv("GALESWORN_RECORDING"))
        WriteWholeFile(file, {reinterpret_cast<const uint8_t*>(all.samples.data()), 2 * all.samples.size()});
}

}  // namespace

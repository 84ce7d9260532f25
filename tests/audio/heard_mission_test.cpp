// The sample mission, listened to. With GALESWORN_RECORDING=file it is kept: 16 bits, stereo, 44,100 Hz.
#include <gmock/gmock.h>

#include <numeric>

#include "audio/music.h"
#include "code/objects/explosions.h"
#include "mission/dialogs.h"
#include "terrain/query.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/ear.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "tools/game_files.h"
#include "weapons/collide.h"

namespace {

constexpr int kTicksPerPull = 4;

// His own steps are the quietest that he must hear: they are louder than this, and the island is mostly quieter.
constexpr double kStep = 200;

// Takes the place of his loudspeakers, and keeps all that came out.
class Loudspeakers {
public:
    explicit Loudspeakers(ScriptedPlayer& player) : player_(player) {}

    Recording Hear(double seconds) {
        Recording part = {2};
        for (int tick = 0; tick < Seconds(seconds); tick += kTicksPerPull) {
            player_.Wait(kTicksPerPull);
            snd_TimerTick();
            std::array<int16_t, 2 * (44100 * kTicksPerPull * 16 / 1000)> pulled;
            pl_PullAudio(pulled);
            std::ranges::copy(pulled, std::back_inserter(part.samples));
        }
        std::ranges::copy(part.samples, std::back_inserter(all.samples));
        return part;
    }

    Recording all = {2};

private:
    ScriptedPlayer& player_;
};

// The loudness of each tenth of a second, the quietest first.
std::vector<double> Moments(const Recording& heard) {
    constexpr size_t kTenth = 2 * 4410;
    std::vector<double> moments;
    for (size_t i = 0; i + kTenth <= heard.samples.size(); i += kTenth) {
        const auto first = heard.samples.begin() + i;
        moments.push_back(Recording{2, {first, first + kTenth}}.Loudness(0));
    }
    std::ranges::sort(moments);
    return moments;
}

// The first mission's sounds without the island's, which would hide a step that is missing.
constexpr const char* kQuietMission = R"(
    terrain isle1
    hour 9
    weapon WPN_M4AUTO
    start 262 -770
    dialog 1 farm1 "The farm is ahead.")";

PLAY(HeardMission, StepsShotsMusicAndTheRadioComeOutClean) {
    pl_SetAudioByHand(true);
    ScriptedPlayer player;
    PutMission(player.Folder(), "m1_range", kQuietMission);
    ASSERT_TRUE(player.StartMission());
    ASSERT_TRUE(sfx_SoundOn);

    Loudspeakers speakers(player);
    const auto listen = [&](double seconds) { return speakers.Hear(seconds).Loudness(0); };

    EXPECT_GT(listen(3), 30);  // the music
    music_SetVolume(0);
    listen(1.2);
    EXPECT_LT(listen(0.5), 5);

    player.Hold('W');
    const Recording walk = speakers.Hear(2);
    const double steps = walk.Loudness(0);
    player.Release('W');
    EXPECT_GT(Moments(walk).back(), kStep);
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

    const Recording& all = speakers.all;
    const auto [lowest, highest] = std::ranges::minmax(all.samples);
    EXPECT_GT(lowest, INT16_MIN);
    EXPECT_LT(highest, INT16_MAX);
    EXPECT_NEAR(std::accumulate(all.samples.begin(), all.samples.end(), 0.0) / all.samples.size(), 0, 20);
    if (const char* file = getenv("GALESWORN_RECORDING"))
        WriteWholeFile(file, {reinterpret_cast<const uint8_t*>(all.samples.data()), 2 * all.samples.size()});
}

// Out of doors it is never silent, and wind and surf do not cover his own steps.
PLAY(HeardMission, TheIslandIsHeardWhereverHeStandsAndCoversNothing) {
    pl_SetAudioByHand(true);
    ScriptedPlayer player;
    PutMission(player.Folder(), "outdoors", R"(
        terrain isle1
        include isle1.scenery
        hour 23
        start 410 -330)");
    ASSERT_TRUE(player.StartMission("outdoors.bms"));
    music_SetVolume(0);
    Loudspeakers speakers(player);
    speakers.Hear(1.2);  // the music ends
    EXPECT_LT(Moments(speakers.Hear(1)).back(), kStep) << "all owls call at once";
    const struct {
        const char* name;
        double x, y;
    } places[] = {
        {"beach", 262, -795}, {"quay", 790, -636}, {"ridge", 528, -400}, {"wood", 410, -330}, {"field", 266, -600}};
    for (const double hour : {10, 23}) {
        env_JumpToTime(math_Trunc(hour * kClockHour));
        for (const auto& place : places) {
            SCOPED_TRACE(testing::Message() << place.name << " at " << hour);
            FixVec3 at = Metres(place.x, place.y);
            at.z = polytrn_GetHeightInterp(at.x, at.y) + Metres(0, 0, 1.3).z;
            player.Soldier().loc.pos = player.Soldier().prev_loc.pos = at;
            collide_BuildLists();
            speakers.Hear(3);
            const std::vector<double> island = Moments(speakers.Hear(4));
            EXPECT_GT(island.front(), 15);
            EXPECT_LT(island[island.size() / 2], kStep);
        }
    }
}

}  // namespace

// The sound device's side, through SDL's driver that writes what it plays to a file.
#include "platform/audio_out.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include <thread>

#include "audio/mixer/speakers.h"
#include "audio/sound_system.h"
#include "tests/support/scratch_folder.h"

namespace {

// One frame as the device gets it, while each of our channels holds its number.
std::vector<int16_t> FrameAtTheDevice(int channels, int device_channels) {
    const ScratchFolder folder;
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    setenv("SDL_AUDIODRIVER", "disk", 1);
    setenv("SDL_DISKAUDIOFILE", (folder.Path() + "/played").c_str(), 1);

    constexpr int kFrames = 8820;
    std::vector<int16_t> samples(kFrames * channels);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<int16_t>(i % channels + 1);
    EXPECT_TRUE(pl_OpenAudio(44100, channels, kFrames));
    pl_WriteAudio(0, samples);
    for (int tries = 0; tries < 500 && pl_AudioCursor().value_or(0) < kFrames / 2; ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    pl_CloseAudio();
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    unsetenv("SDL_AUDIODRIVER");

    // Silence comes first, if the device was quicker than we were.
    const std::string played = folder.Read("played");
    std::vector<int16_t> frame(device_channels);
    const size_t bytes = frame.size() * sizeof(int16_t);
    for (size_t at = 0; at + bytes <= played.size() && frame[0] == 0; at += bytes)
        std::memcpy(frame.data(), &played[at], bytes);
    return frame;
}

}  // namespace

// Otherwise a shot from behind comes out of the subwoofer.
TEST(AudioOut, OddNumbersOfSpeakersAreWiredAsTheDeviceHasThem) {
    EXPECT_THAT(FrameAtTheDevice(2, 2), testing::ElementsAre(1, 2));
    EXPECT_THAT(FrameAtTheDevice(5, 6), testing::ElementsAre(1, 2, 3, 0, 4, 5));
    EXPECT_THAT(FrameAtTheDevice(7, 7), testing::ElementsAre(1, 2, 3, 4, 7, 5, 6));
}

// Otherwise it is silent, or only what is in front is heard.
TEST(AudioOut, ADeviceThatRefusesSoManySpeakersPlaysForFewer) {
    const std::string stereo = R"(
        pcm.plug { @args [ SLAVE ] @args.SLAVE { type string } type plug slave.pcm $SLAVE }
        pcm.default { type null })";
    const std::pair<int, std::string> cards[] = {{2, stereo}, {6, stereo + " pcm.surround51 { type null }"}};
    const ScratchFolder folder;
    setenv("SDL_AUDIODRIVER", "alsa", 1);
    for (const auto& [most, devices] : cards) {
        const std::string file = std::to_string(most) + ".conf";
        folder.PutText(file, devices);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        setenv("ALSA_CONFIG_PATH", (folder.Path() + "/" + file).c_str(), 1);
        for (const int wanted : {8, 7, 6, 2}) {
            snd_Start({wanted, 44100});
            EXPECT_TRUE(sfx_SoundOn) << wanted;
            EXPECT_EQ(Speakers.channels, std::min(wanted, most)) << wanted;
        }
        snd_Stop();
    }
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    unsetenv("SDL_AUDIODRIVER");
    unsetenv("ALSA_CONFIG_PATH");
}

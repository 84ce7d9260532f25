// Samples, channels, the mix and the output.
#include <gmock/gmock.h>

#include "audio/mixer/reverb.h"
#include "audio/mixer/stream.h"
#include "core/sys.h"
#include "tests/support/damage.h"
#include "tests/support/ear.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::Gt;
using testing::Lt;

Bytes Wave(int tag, int channels, int bits, int block, const Bytes& data, std::string_view more_chunks = "") {
    ByteWriter out;
    out.Text("RIFF....WAVEfmt ");
    for (const int field : {16, tag | channels << 16, 11025, 0, block | bits << 16}) out.U32(field);
    out.Text(more_chunks);
    out.Text("data");
    out.U32(data.size());
    out.Append(data);
    return out.bytes;
}

using namespace std::string_view_literals;
const Bytes kImaWave = Wave(0x11, 1, 4, 5, {100, 0, 0, 0, 0x78, 0, 1, 200, 0, 0x44}, "fact\4\0\0\0\5\0\0\0"sv);

std::vector<int> ValuesOf(const Sample& sample, int count) {
    if (sample.value_bytes == 1)
        return {reinterpret_cast<int8_t*>(sample.data), reinterpret_cast<int8_t*>(sample.data) + count};
    return {reinterpret_cast<int16_t*>(sample.data), reinterpret_cast<int16_t*>(sample.data) + count};
}

TEST(Samples, AreConvertedAndGetAGuard) {
    const LoadedSample bytes(Wave(1, 1, 8, 1, {0x80, 0x90, 0x70}, "LIST\4\0\0\0INFO"sv));
    ASSERT_TRUE(bytes.sample);
    EXPECT_EQ(bytes.sample->rate, 0x4000u);
    EXPECT_THAT(ValuesOf(*bytes.sample, 5), ElementsAre(0, 16, -16, 0, 16));  // it ends loud, so it wraps

    const LoadedSample ima(kImaWave);
    ASSERT_TRUE(ima.sample);
    EXPECT_THAT(ValuesOf(*ima.sample, 5), ElementsAre(100, 99, 112, 256, 32767));

    for (const Bytes& refused : {Wave(1, 2, 16, 4, Bytes(8)), Wave(1, 1, 24, 3, Bytes(9)),
                                 Wave(0x11, 1, 4, 8, Bytes(8)), Wave(1, 1, 16, 2, Bytes(1))})
        EXPECT_FALSE(LoadedSample(refused).sample);
}

TEST(Samples, DamagedOnesAreRefusedOrLoopAtAnyPitch) {
    const Ear ear;
    const size_t before = HeapBytesInUse();
    for (const Bytes& file :
         {kImaWave, EncodeWave(Tone(882, 6), 44100), ToBytes("AUD1\3\0\0\0\0\0\1\0\1\0\0\0abc"sv)}) {
        ASSERT_TRUE(LoadedSample(file).sample);
        ForEachDamage(file, [&](const Bytes& damaged) {
            const LoadedSample loaded(damaged);
            snd_LoopOnChannel(4, loaded.sample, 0, 255, 1);
            snd_LoopOnChannel(5, loaded.sample, 0, 255, 0x7FFFFFFF);
            ear.Hear(16);
        });
    }
    EXPECT_EQ(HeapBytesInUse(), before);
}

TEST(Mixer, GainsAndStepsAreExact) {
    const Ear ear;
    const LoadedSample slow(EncodeWave(Tone(882, 50), 11025));
    const auto& channel = snd_Channel[4];
    snd_LoopOnChannel(4, slow.sample, 0, 255, 0x18000);
    ear.Hear(1);
    EXPECT_THAT(std::span(channel.gains).first(4), ElementsAre(19478, 19478, 0, 30716));
    EXPECT_EQ(channel.step, 192u);
    snd_LoopOnChannel(4, slow.sample, 64, 255, kNormalPitch);
    ear.Hear(1);
    EXPECT_THAT((std::array{channel.gains[0], channel.gains[4], channel.gains[5]}), ElementsAre(27714, 6120, -6124));
}

TEST(Mixer, EveryModePutsASourceIntoItsSpeaker) {
    struct Case {
        int mode;
        std::vector<int> pans;  // of each speaker; -1 for the woofer
    };
    const Case cases[] = {{2, {48, 208}},
                          {3, {48, 208}},
                          {4, {32, 224, 96, 160}},
                          {5, {32, 224, 0, 96, 160}},
                          {6, {32, 224, 0, -1, 96, 160}},
                          {7, {32, 224, 0, -1, 90, 166, 128}},
                          {8, {32, 224, 0, -1, 100, 156, 64, 192}}};
    const LoadedSample tone(Tone(1764, 500));
    for (const auto& [mode, pans] : cases) {
        const Ear ear(mode);
        for (int speaker = 0; speaker < std::ssize(pans); ++speaker) {
            if (pans[speaker] < 0) continue;
            snd_LoopOnChannel(4, tone.sample, pans[speaker], 255, kNormalPitch);
            const Recording heard = ear.HearSettled(500);
            for (int other = 0; other < heard.channels; ++other)
                EXPECT_NEAR(heard.Loudness(other), other == speaker ? 5750 : 0, 250)
                    << mode << ' ' << speaker << ' ' << other;
        }
    }
}

TEST(Mixer, TheQuietestChannelGivesWayAndHandlesGoStale) {
    const Ear ear;
    const LoadedSample first(Tone(882, 500)), second(Tone(882, 2000));
    const ChannelHandle oldest = snd_Play(first.sample, 0, 200, kNormalPitch, nullptr);
    for (int i = 1; i < 14; ++i) ASSERT_TRUE(snd_Play(first.sample, 0, 200, kNormalPitch, nullptr));
    EXPECT_FALSE(snd_Play(second.sample, 0, 100, kNormalPitch, nullptr));
    const ChannelHandle loud = snd_Play(second.sample, 0, 101, kNormalPitch, nullptr);
    EXPECT_EQ(loud & 63, 12u);
    EXPECT_FALSE(snd_ChannelHandleValid(oldest));

    ear.Hear(2000);
    EXPECT_TRUE(snd_ChannelHandleValid(loud));
    ear.Hear(1);
    EXPECT_FALSE(snd_ChannelHandleValid(loud));
    EXPECT_TRUE(snd_Play(first.sample, 0, 1, kNormalPitch, nullptr));
}

TEST(Mixer, TheScriptsVoiceMovesLips) {
    const Ear ear;
    const LoadedSample tone(Tone(882, 8000));
    snd_PlayOnChannel(kDialogueChannel, tone.sample, 0, 255, 0, kNormalPitch, nullptr);
    ear.Hear(8000);
    EXPECT_EQ(sfx_VoiceLevel(), 0);
    snd_PlayOnChannel(kScriptVoiceChannel, tone.sample, 0, 255, 0, kNormalPitch, nullptr);
    ear.Hear(8000);
    EXPECT_GT(sfx_VoiceLevel(), 100);
}

TEST(Mixer, AnAdpcmBlockHasItsRightSideFirst) {
    const Ear ear;
    Bytes block(1024);
    for (size_t run = 8; run < block.size(); run += 8) std::fill_n(&block[run], 4, 0xF7);
    snd_SetStreamVolume(255);
    mix_QueueStreamAdpcm(block, kMostAdpcmBlockValues + 1);
    EXPECT_EQ(mix_StreamPending(), 0);
    mix_QueueStreamAdpcm(block, kMostAdpcmBlockValues);
    const Recording heard = ear.HearSettled(900);
    EXPECT_GT(heard.Loudness(1), 10 * heard.Loudness(0) + 1000);
}

TEST(SoundOutput, RunsOnWithoutASeamAndIsSilentWithoutFocus) {
    const Ear ear;
    const LoadedSample tone(Tone(882, 500));
    snd_LoopOnChannel(4, tone.sample, 48, 255, kNormalPitch);
    std::vector<int16_t> heard;
    const auto pull = [&](size_t frames) {
        std::vector<int16_t> part(2 * frames);
        pl_PullAudio(part);
        return part;
    };
    for (size_t tick = 0; tick < 30; ++tick) {
        snd_TimerTick();
        pl_SetAudible(false);
        ASSERT_THAT(pull(20), Each(0));
        pl_SetAudible(true);
        std::ranges::copy(pull(100 + tick * 977 % 3000), std::back_inserter(heard));
    }
    ASSERT_GT(heard.size(), 4 * 17640u);
    ASSERT_GT((Recording{2, heard}.Loudness(0)), 5000);
    for (size_t i = 2000; i < heard.size(); ++i) ASSERT_EQ(heard[i], heard[i - 100]) << i;

    pull(9000);  // the mixer has fallen behind
    EXPECT_THAT(pull(500), Each(0));
    snd_TimerTick();
    EXPECT_GT((Recording{2, pull(500)}.Loudness(0)), 5000);
}

// How many of the next 20 ticks a line of half a second takes.
int TicksOfALine() {
    const LoadedSample tone(Tone(882, 22050));
    const ChannelHandle line = snd_PlayOnChannel(kDialogueChannel, tone.sample, 0, 255, 0, kNormalPitch, nullptr);
    int ticks = 0;
    for (; ticks < 20 && snd_ChannelHandleValid(line); ++ticks) snd_TimerTick();
    return ticks;
}

TEST(SoundOutput, SoundsLastAsLongWithoutADeviceAndEndAtOnceWithoutSpeakers) {
    setenv("SDL_AUDIODRIVER", "none such", 1);
    snd_Start({2, 44100});
    EXPECT_FALSE(sfx_SoundOn);
    EXPECT_THAT(TicksOfALine(), AllOf(Gt(10), Lt(20)));
    snd_Start({1, 44100});
    EXPECT_EQ(TicksOfALine(), 0);
    unsetenv("SDL_AUDIODRIVER");
    snd_Stop();
}

TEST(SoundOutput, SoundsEndWhileNobodyHearsThemAndALostDeviceIsOpenedAgain) {
    const Ear ear;
    SysBlock.has_focus = false;
    EXPECT_THAT(TicksOfALine(), AllOf(Gt(10), Lt(20)));
    SysBlock.has_focus = true;

    pl_CloseAudio();
    pl_SetAudioByHand(false);
    setenv("SDL_AUDIODRIVER", "none such", 1);
    EXPECT_THAT(TicksOfALine(), AllOf(Gt(10), Lt(20)));
    snd_RestoreDevice();  // the player comes back sooner than the device
    unsetenv("SDL_AUDIODRIVER");

    pl_SetAudioByHand(true);
    for (int tick = 0; tick < 30; ++tick) snd_TimerTick();
    EXPECT_TRUE(pl_AudioCursor());
}

TEST(Reverb, ReadsItsOddNumbersAndNamesTheLineOfAnError) {
    const std::string good = "title\r\n; note\r\n20H, 1F\r\n128\r\n1 2\r\n\r\n-5\r\n255,0 rest\r\n";
    EXPECT_EQ(mix_LoadReverbPresets(good), std::nullopt);
    EXPECT_THAT(ReverbPresets[0].gains_c, ElementsAre(32 * 257, 25 * 257, 0, 0));
    EXPECT_EQ(ReverbPresets[0].delay_b, -2816);
    EXPECT_EQ(ReverbPresets[0].delay_a, 110);
    EXPECT_EQ(mix_LoadReverbPresets("title\r\n1 2\r\nx"), "REVERB: \"x\" Bad Number - Line #0003\r\n");
    EXPECT_EQ(mix_LoadReverbPresets(std::string(159, 'a')), "REVERB: Error L - Line #0001 in 12345678.123\r\n");
    ForEachDamage(ToBytes(good), [](const Bytes& text) { mix_LoadReverbPresets(AsText(text)); });
}

}  // namespace

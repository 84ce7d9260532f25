// audio/mixer/speakers.cpp
#include "audio/mixer/speakers.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kThirdOfFull = 10922.2998f;
constexpr int kBackLeftBus = 4, kBackRightBus = 5;

struct Speaker {
    int angle, bus;
};

struct Layout {
    int32_t first_mode, last_mode;
    int speaker_count;
    std::array<Speaker, 7> speakers;  // by rising angle
    int16_t low_gain;
    SpeakerGains ambience, left_stream, right_stream;
};

// clang-format off
constexpr Layout kLayouts[] = {
    {8, 8, 7, {{{0, 2}, {32, 0}, {64, 6}, {100, 4}, {156, 5}, {192, 7}, {224, 1}}}, 0x1555,
     {0x1800, 0x1800, 0x1800, 0x4000, 0x1800, 0x1800, 0x1800, 0x1800},
     {0x7000, 0, 0x3000, 0x1555, 0x3000, -0x2000, 0x2000, -0x1000},
     {0, 0x7000, 0x3000, 0x1555, -0x2000, 0x3000, -0x1000, 0x2000}},
    {7, 7, 6, {{{0, 2}, {32, 0}, {90, 4}, {128, 6}, {166, 5}, {224, 1}}}, 0x1555,
     {0x1C00, 0x1C00, 0x1C00, 0x4000, 0x1C00, 0x1C00, 0x1C00, 0},
     {0x7000, 0, 0x3000, 0x1555, 0x3000, -0x2000, 0x2000, 0},
     {0, 0x7000, 0x3000, 0x1555, -0x2000, 0x3000, 0x2000, 0}},
    {5, 6, 5, {{{0, 2}, {32, 0}, {96, 4}, {160, 5}, {224, 1}}}, 0x1555,
     {0x2200, 0x2200, 0x2200, 0x4000, 0x2200, 0x2200, 0, 0},
     {0x7FFF, 0, 0x2FFF, 0x1555, 0x3FFF, -0x2FFF, 0, 0},
     {0, 0x7FFF, 0x2FFF, 0x1555, -0x2FFF, 0x3FFF, 0, 0}},
    {4, 4, 4, {{{32, 0}, {96, 6}, {160, 7}, {224, 1}}}, 0x1555,
     {0x2B00, 0x2B00, 0, 0x4000, 0, 0, 0x2B00, 0x2B00},
     {0x7FFF, 0, 0, 0x1555, 0, 0, 0x3FFF, -0x2FFF},
     {0, 0x7FFF, 0, 0x1555, 0, 0, -0x2FFF, 0x3FFF}},
    {2, 3, 3, {{{48, 0}, {128, kBackLeftBus}, {208, 1}}}, 0x2800,
     {0x2B00, 0x2B00, 0, 0x7800, -0x2B00, 0x2B00, 0, 0},
     {0x7FFF, 0, 0, 0x2800, 0, 0, 0, 0},
     {0, 0x7FFF, 0, 0x2800, 0, 0, 0, 0}},
};
// clang-format on

int Apart(int a, int b) { return std::min(std::abs(a - b), 256 - std::abs(a - b)); }

int16_t Share(int part, int whole) {
    return static_cast<int16_t>(kThirdOfFull * std::pow(double{static_cast<float>(part) / whole}, 0.75));
}

// Shared between the two speakers on either side.
SpeakerGains PanGains(const Layout& layout, int pan) {
    int before = layout.speaker_count - 1;
    for (int i = 0; i < layout.speaker_count; ++i) {
        if (layout.speakers[i].angle <= pan) before = i;
    }
    const Speaker first = layout.speakers[before], second = layout.speakers[(before + 1) % layout.speaker_count];
    const int to_first = Apart(pan, first.angle), to_second = Apart(pan, second.angle);

    SpeakerGains gains = {};
    gains[first.bus] = Share(to_second, to_first + to_second);
    gains[second.bus] = Share(to_first, to_first + to_second);
    gains[kLowBus] = layout.low_gain;
    return gains;
}

// Two speakers make a sound seem to come from behind by playing it against each other.
void OpposeBack(SpeakerGains& gains) {
    const int back = gains[kBackLeftBus] * 80 >> 7;
    gains[kBackLeftBus] = static_cast<int16_t>(gains[0] >= gains[1] ? back : -back);
    gains[kBackRightBus] = static_cast<int16_t>(-gains[kBackLeftBus]);
}

}  // namespace

void snd_SetupSpeakers(int32_t mode) {
    Speakers = {};
    for (const Layout& layout : kLayouts) {
        if (mode < layout.first_mode || mode > layout.last_mode) continue;
        Speakers = {mode == 3 ? 2 : mode, {}, layout.ambience, layout.left_stream, layout.right_stream};
        for (int pan = 0; pan < 256; ++pan) {
            Speakers.pans[pan] = PanGains(layout, pan);
            if (Speakers.channels == 2) OpposeBack(Speakers.pans[pan]);
        }
    }
}

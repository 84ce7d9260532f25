// tools/sounds/synth.cpp
#include "tools/sounds/synth.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "tools/noise.h"
#include "tools/sounds/speech.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr int kControlEvery = 16;  // values between two looks at the glides and the envelope
constexpr float kDecaysToSilence = 7;
constexpr float kEdgeSeconds = 0.01f, kLoopOverlapSeconds = 0.1f;
constexpr float kNoFilter = 0;

enum class Source { kNoise, kGrains, kSine, kSaw, kSquare, kPulse, kSpeech };
constexpr std::string_view kSourceNames[] = {"noise", "grains", "sine", "saw", "square", "pulse", "speech"};

// From the first value to the second, fast at first.
struct Glide {
    float from, to;

    float At(float left) const { return from == to ? from : to * std::pow(from / to, left); }
};

struct Part {
    Source source;
    Glide pitch, low, high, band;
    float sharpness, glide;
    float attack, hold, decay;
    float level;
    float beat, beat_depth, waver;
    Signal speech;  // in place of what a source makes value by value
};

// A state-variable filter, which stays calm while its frequency moves.
struct Filter {
    float g = 0, damping = 1, scale = 0, s1 = 0, s2 = 0;
    float low = 0, band = 0, high = 0;

    void Tune(float frequency, float sharpness, int rate) {
        g = std::tan(kPi * std::min(frequency / rate, 0.45f));
        damping = 1 / sharpness;
        scale = 1 / (1 + g * (g + damping));
    }

    const Filter& Run(float in) {
        high = (in - (damping + g) * s1 - s2) * scale;
        band = g * high + s1;
        low = g * band + s2;
        s1 = g * high + band;
        s2 = g * band + low;
        return *this;
    }
};

Glide GlideOf(const RecipeLine& line, std::string_view key) {
    const float from = line.Value(key, 0);
    return {from, line.Value(key, from, 1)};
}

Part ReadPart(const RecipeLine& line, Hearing ear) {
    const auto name = std::ranges::find(kSourceNames, line.Word(0));
    if (name == std::end(kSourceNames)) line.Fail("no such source");
    const float side = ear == Hearing::kBoth ? 0 : line.Value("side", 0) * (ear == Hearing::kLeft ? -1 : 1);
    return {.source = static_cast<Source>(name - kSourceNames),
            .pitch = GlideOf(line, "hz"),
            .low = GlideOf(line, "low"),
            .high = GlideOf(line, "high"),
            .band = GlideOf(line, "band"),
            .sharpness = line.Value("q", 0.7f),
            .glide = line.Value("glide", line.Value("decay", 1)),
            .attack = line.Value("attack", 0.0005f),
            .hold = line.Value("hold", line.Has("decay") ? 0 : 1000),
            .decay = line.Value("decay", 0.01f),
            .level = line.Value("level", 1) * std::min(1 + side, 1.0f),
            .beat = line.Value("beat", 0),
            .beat_depth = line.Value("beat", 1, 1),
            .waver = line.Value("waver", 0)};
}

float Envelope(const Part& part, float time) {
    const float swell =
        time < part.attack ? time / part.attack : std::exp(std::min(part.attack + part.hold - time, 0.0f) / part.decay);
    const float wave = 0.5f + 0.5f * std::cos(2 * kPi * part.beat * time);
    return part.level * swell * (1 - part.beat_depth * (1 - wave * wave));
}

// Rounds a jump off, which would otherwise whistle.
float Rounded(float phase, float step) {
    if (phase < step) return -(phase / step - 1) * (phase / step - 1);
    return phase > 1 - step ? ((phase - 1) / step + 1) * ((phase - 1) / step + 1) : 0;
}

float Saw(float phase, float step) { return 2 * phase - 1 - Rounded(phase, step); }

float Oscillate(Source source, float phase, float step, uint32_t& random) {
    random = random * 1664525 + 1013904223;
    const float noise = static_cast<int32_t>(random) / 2147483648.0f;
    switch (source) {
        case Source::kNoise: return noise;
        case Source::kGrains: return std::abs(noise) < step ? 4 * noise / step : 0;
        case Source::kSine: return std::sin(2 * kPi * phase);
        case Source::kSaw: return Saw(phase, step);
        case Source::kSquare: return Saw(phase, step) - Saw(phase < 0.5f ? phase + 0.5f : phase - 0.5f, step);
        case Source::kPulse: return phase < 0.3f ? (1 + noise) * 2 * (1 - phase / 0.3f) - 0.3f : -0.3f;
        case Source::kSpeech: break;
    }
    return 0;
}

void Play(const Part& part, std::span<float> out, int rate, uint32_t seed) {
    const float seconds = part.attack + part.hold + kDecaysToSilence * part.decay;
    size_t count = std::min(out.size(), static_cast<size_t>(seconds * rate));
    if (part.source == Source::kSpeech) count = std::min(count, part.speech.size());
    Filter low, high, band;
    float phase = 0, loudness = 0;
    uint32_t random = static_cast<uint32_t>(WhiteNoise(0, 0, seed) * 1e9f);
    for (size_t start = 0; start < count; start += kControlEvery) {
        const float time = static_cast<float>(start) / rate, left = std::exp(-time / part.glide);
        const float wavering = part.waver != 0 ? 1 + part.waver * SmoothNoise(time * 14, 0.5f, seed) : 1;
        const float step = part.pitch.At(left) * wavering / rate;
        const float rise = (Envelope(part, time + float{kControlEvery} / rate) - loudness) / kControlEvery;
        if (part.low.from != kNoFilter) low.Tune(part.low.At(left), part.sharpness, rate);
        if (part.high.from != kNoFilter) high.Tune(part.high.At(left), 0.7f, rate);
        if (part.band.from != kNoFilter) band.Tune(part.band.At(left) * wavering, part.sharpness, rate);

        for (size_t i = start; i < std::min(start + kControlEvery, count); ++i) {
            float value = part.source == Source::kSpeech ? part.speech[i] : Oscillate(part.source, phase, step, random);
            phase += phase + step < 1 ? step : step - 1;
            if (part.low.from != kNoFilter) value = low.Run(value).low;
            if (part.high.from != kNoFilter) value = high.Run(value).high;
            if (part.band.from != kNoFilter) value = band.Run(value).band;
            out[i] += value * (loudness += rise);
        }
    }
}

// "A4" is 440 Hz; "Bb2" and "F#3" lie a half tone off. An "x" leaves the part's pitch.
float PitchOfNote(const RecipeLine& line, const std::string& note) {
    const size_t tone = std::string_view("C.D.EF.G.A.B").find(note.front());
    if (tone == std::string_view::npos || note.size() < 2) line.Fail(note + " is no note");
    const int shift = note[1] == '#' ? 1 : note[1] == 'b' ? -1 : 0;
    return 440 * std::exp2(note.back() - '4' + (static_cast<int>(tone) + shift - 9) / 12.0f);
}

// "speech en-gb+m3 175 ... words Over and out."
Signal SpeechOf(const RecipeLine& line, int rate) {
    std::string words;
    for (auto word = std::ranges::find(line.words, "words"); word != line.words.end() && ++word != line.words.end();)
        words += *word + ' ';
    return Speak(words, line.Word(1), static_cast<int>(line.Number(2)), rate);
}

// "spoken" in place of a number: until all has been said, and a fifth for the end to fade in.
float SecondsOf(const SoundRecipe& recipe, int rate) {
    if (recipe.head.Word(2) != "spoken") return recipe.head.Number(2);
    float seconds = 0;
    for (const RecipeLine& part : recipe.parts) {
        if (part.Word(0) == kSourceNames[static_cast<int>(Source::kSpeech)])
            seconds = std::max(seconds, part.Value("at", 0) + static_cast<float>(SpeechOf(part, rate).size()) / rate);
    }
    return seconds * 1.25f;
}

// Once, or once for each of its notes.
void AddPart(const RecipeLine& line, Signal& out, int rate, uint32_t seed, Hearing ear) {
    std::vector<std::string> notes = {"x"};
    if (line.Has("notes")) notes.assign(std::ranges::find(line.words, "notes") + 1, line.words.end());
    const size_t count = notes.size() * static_cast<size_t>(line.Value("times", 1));
    for (size_t i = 0; i < count; ++i) {
        const std::string& note = notes[i % notes.size()];
        const size_t start = static_cast<size_t>((line.Value("at", 0) + i * line.Value("step", 0)) * rate);
        if (note == "." || start >= out.size()) continue;
        Part part = ReadPart(line, ear);
        if (part.source == Source::kSpeech) part.speech = SpeechOf(line, rate);
        if (note != "x") part.pitch.from = part.pitch.to = PitchOfNote(line, note);
        Play(part, std::span(out).subspan(start), rate, seed + static_cast<uint32_t>(i));
    }
}

// Each echo is duller than the last.
void AddEcho(Signal& signal, size_t delay, float share) {
    float dull = 0;
    for (size_t i = delay; i < signal.size() && share != 0; ++i)
        signal[i] += share * (dull += 0.25f * (signal[i - delay] - dull));
}

void RemoveOffset(Signal& signal, int rate) {
    Filter filter;
    filter.Tune(22, 0.7f, rate);
    for (float& value : signal) value = filter.Run(value).high;
}

// What goes on after the end is blended into the beginning, so the last value leads into the first.
void CloseLoop(Signal& signal, size_t count) {
    const size_t overlap = signal.size() - count;
    for (size_t i = 0; i < overlap; ++i)
        signal[i] = std::lerp(signal[count + i], signal[i], static_cast<float>(i) / overlap);
    signal.resize(count);
}

void FadeOut(Signal& signal, size_t count) {
    for (size_t i = 0; i < count; ++i) signal[signal.size() - 1 - i] *= static_cast<float>(i) / count;
}

// A drive above 0 rounds the peaks off, which brings the rest up.
void Level(Signal& signal, float drive, float peak) {
    float largest = 1e-6f;
    for (const float value : signal) largest = std::max(largest, std::abs(value));
    for (float& value : signal) value = peak * (1 + drive) * value / (largest + drive * std::abs(value));
}

}  // namespace

Signal Synthesise(const SoundRecipe& recipe, int rate, uint32_t seed, Hearing ear) {
    const RecipeLine& head = recipe.head;
    const size_t count = static_cast<size_t>(SecondsOf(recipe, rate) * rate);
    Signal signal(count + (head.Has("loop") ? static_cast<size_t>(kLoopOverlapSeconds * rate) : 0));
    for (const RecipeLine& part : recipe.parts) AddPart(part, signal, rate, seed * 7919 + part.number * 131, ear);

    const float echo = head.Value("echo", 0) * (ear == Hearing::kRight ? 1.5f : 1);
    AddEcho(signal, static_cast<size_t>(echo * rate), head.Value("echo", 0, 1));
    Level(signal, head.Value("drive", 0), 1);
    RemoveOffset(signal, rate);
    if (head.Has("loop")) {
        CloseLoop(signal, count);
    } else {
        FadeOut(signal, ear == Hearing::kBoth ? count / 5 : static_cast<size_t>(kEdgeSeconds * rate));
    }
    Level(signal, 0, head.Value("peak", 0.9f));
    return signal;
}

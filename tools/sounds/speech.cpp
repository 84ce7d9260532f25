// tools/sounds/speech.cpp
#include "tools/sounds/speech.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <map>
#include <stdexcept>
#include <tuple>

#include "core/byte_reader.h"
#include "tools/game_files.h"

namespace {

constexpr size_t kRateAt = 24, kSamplesAt = 44;  // in its wave files, which have one channel of 16 bits

bool Run(std::vector<std::string> words) {
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    pid_t child = 0;
    int status = -1;
    return posix_spawnp(&child, arguments[0], nullptr, nullptr, arguments.data(), environ) == 0 &&
           waitpid(child, &status, 0) == child && status == 0;
}

Signal Resampled(const Signal& signal, float step) {
    Signal out(signal.empty() ? 0 : static_cast<size_t>((signal.size() - 1) / step));
    for (size_t i = 0; i < out.size(); ++i) {
        const size_t before = static_cast<size_t>(i * step);
        out[i] = std::lerp(signal[before], signal[before + 1], i * step - before);
    }
    return out;
}

Signal Record(const std::string& words, const std::string& voice, int speed, int rate) {
    const std::string file =
        std::filesystem::temp_directory_path() / ("galesworn_speech_" + std::to_string(getpid()) + ".wav");
    if (!Run({"espeak-ng", "-w", file, "-v", voice, "-s", std::to_string(speed), "--", words}))
        throw std::runtime_error("espeak-ng, which packages.txt names, cannot say \"" + words + "\"");
    const Bytes wave = ReadWholeFile(file);
    std::filesystem::remove(file);

    ByteReader in(wave);
    in.Seek(kRateAt);
    const float step = static_cast<float>(in.U32()) / rate;
    in.Seek(kSamplesAt);
    Signal spoken;
    while (in.Left() >= sizeof(int16_t)) spoken.push_back(in.I16() / 32768.0f);
    return step > 0 ? Resampled(spoken, step) : Signal();
}

}  // namespace

const Signal& Speak(const std::string& words, const std::string& voice, int speed, int rate) {
    static std::map<std::tuple<std::string, std::string, int, int>, Signal> g_spoken;
    const auto [spoken, is_new] = g_spoken.try_emplace({words, voice, speed, rate});
    if (is_new) spoken->second = Record(words, voice, speed, rate);
    return spoken->second;
}

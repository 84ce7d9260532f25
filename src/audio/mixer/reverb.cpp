// audio/mixer/reverb.cpp
#include "audio/mixer/reverb.h"

#include <algorithm>
#include <cstdio>

#include "audio/channels.h"
#include "core/byte_reader.h"
#include "core/files/file.h"
#include "core/sys.h"
#include "core/text/strings.h"

namespace {

constexpr char kEndMark = '<';
constexpr int kLongestLine = 158, kLongestGap = 80, kMostDigits = 10;
constexpr int32_t kValuesPerMs = 22;

int32_t g_level = 0;

int DigitOf(char c) { return static_cast<int>(std::string_view("0123456789ABCDEF").find(str_UpperChar(c))); }

// After an error it reads nothing more.
struct PresetReader {
    std::string_view text;
    size_t at = 0;
    std::optional<std::string> error;

    bool AtEnd() const { return error || at >= text.size(); }
    char Peek() const { return AtEnd() ? kEndMark : text[at]; }

    void Fail(const std::string& before, const char* after) {
        char line[8];
        std::snprintf(line, sizeof line, "%04d",
                      static_cast<int>(1 + std::ranges::count(text.substr(0, at), '\r')) % 10000);
        if (!error) error = "REVERB: " + before + " - Line #" + line + after + "\r\n";
    }

    void SkipLine() {
        for (int length = 0; !AtEnd() && text[at] != '\r'; ++at) {
            if (++length > kLongestLine) return Fail("Error L", " in 12345678.123");
        }
    }

    char NextDataLine() {
        do {
            SkipLine();
            while (static_cast<uint8_t>(Peek()) <= ' ') ++at;
        } while (Peek() == ';' || Peek() == '>');
        return Peek();
    }

    int32_t Number() {
        for (int gap = 0; gap < kLongestGap && (Peek() == ' ' || Peek() == ','); ++gap) ++at;
        const char first = Peek();
        if (first != '-' && !str_IsDigit(first)) {
            Fail(std::string("\"") + (static_cast<uint8_t>(first) < ' ' ? '!' : first) + "\" Bad Number", "");
            return 0;
        }
        at += first == '-';
        int32_t decimal = 0, hexadecimal = 0;
        for (int digits = 0; digits < kMostDigits && DigitOf(Peek()) >= 0; ++digits, ++at) {
            decimal = decimal * 10 + DigitOf(Peek());
            hexadecimal = hexadecimal * 16 + DigitOf(Peek());
        }
        const bool marked = str_UpperChar(Peek()) == 'H';
        at += marked;
        return (marked ? hexadecimal : decimal) * (first == '-' ? -1 : 1);
    }

    int32_t Delay() {
        NextDataLine();
        return -kValuesPerMs * Number();
    }

    static uint16_t Gain(int32_t byte) { return static_cast<uint16_t>((byte & 255) * 257); }

    std::array<uint16_t, 2> Gains() {
        NextDataLine();
        return {Gain(Number()), Gain(Number())};
    }

    void Read(ReverbPreset& preset) {
        const int32_t a = Number(), b = Number();
        preset.gains_c = {Gain(a), Gain(b), Gain(a >> 8), Gain(b >> 8)};
        preset.delay_b = Delay();
        preset.gains_b = Gains();
        preset.delay_a = Delay();
        preset.gains_a = Gains();
    }
};

}  // namespace

void snd_LoadReverbDef() {
    const MemBytes file = file_ExistsPlain("reverb.def") ? file_LoadPlain("reverb.def") : MemBytes{};
    if (const std::optional<std::string> error = mix_LoadReverbPresets(AsText(file))) sys_FatalError(*error);
}

std::optional<std::string> mix_LoadReverbPresets(std::string_view text) {
    PresetReader in{text};
    for (ReverbPreset& preset : ReverbPresets) {
        if (in.NextDataLine() == kEndMark) break;
        in.Read(preset);
    }
    return in.error;
}

void snd_SetReverbLevel(int32_t level) { g_level = std::clamp<int32_t>(level, 0, ReverbPresets.size() - 1); }

int32_t snd_GetReverbLevel() { return g_level; }

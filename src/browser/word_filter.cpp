// browser/word_filter.cpp
//
// A text is read from the left by the first rule that fits at each place. Some rules are a matter of choice ("c" before
// "e" may sound as s or as k): then the text is read several times, and a word is listed with all its readings.
#include "browser/word_filter.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "browser/web_text.h"
#include "core/files/config.h"
#include "core/files/file.h"
#include "core/text/strings.h"

namespace {

constexpr int kHighestLevel = 16;
constexpr size_t kMostWords = 4096;
constexpr size_t kMostSounds = 16;  // of a listed word; the rest of a longer one does not count
constexpr size_t kLongestLine = 255;

// What must stand before the spelling.
constexpr uint8_t kAfterSpace = 0x4, kNotAfterSpace = 0x8, kAfterConsonant = 0x10;
// What must follow it.
constexpr uint8_t kBeforeSyllable = 0x4;  // a consonant, then a vowel other than u
constexpr uint8_t kBeforeEOrI = 0x10, kNotBeforeEOrI = 0x20, kAtWordEnd = 0x40, kWithinWord = 0x80;
// How the rule is used.
constexpr uint8_t kChoice = 1, kLineOnly = 2, kNoChoiceInList = 4;

struct SoundRule {
    std::string_view spelling;
    std::string_view sound;  // empty: silent
    uint8_t before = 0, after = 0, use = 0;
};

constexpr SoundRule kRules[] = {
    {"1", "I", 0, kBeforeSyllable},
    {"1e", "E", 0, kWithinWord},
    {"1", "i"},
    {"|", "I", 0, kBeforeSyllable},
    {"|e", "E", 0, kWithinWord},
    {"|", "i"},
    {"0", "O", 0, kBeforeSyllable},
    {"00", "U"},
    {"0u", "U", 0, kAtWordEnd},
    {"0u", "ow"},
    {"0w", "ow"},
    {"0", "o"},
    {"ai", "A"},
    {"ay", "A", kAfterConsonant},
    {"ah", "u", 0, 0, kChoice},
    {"a", "A", 0, kBeforeSyllable, kChoice},
    {"a", "a"},
    {"e", "E", 0, kBeforeSyllable},
    {"e", "", kAfterConsonant, kAtWordEnd},
    {"ey", "A", kAfterConsonant},
    {"ei", "E", 0, kWithinWord},
    {"ei", "A", 0, kAtWordEnd},
    {"e", "E", 0, 0, kChoice},
    {"e", "e"},
    {"i", "I", 0, kBeforeSyllable, kChoice},
    {"ie", "E"},
    {"i", "i"},
    {"o", "O", 0, kBeforeSyllable},
    {"oo", "U"},
    {"ou", "U", 0, kAtWordEnd},
    {"ou", "ow"},
    {"ow", "ow"},
    {"o", "o"},
    {"u", "U", 0, kBeforeSyllable, kChoice},
    {"u", "u"},
    {"y", "E", kNotAfterSpace, 0, kChoice},
    {"y", "y", kNotAfterSpace},
    {"b", "b"},
    {"ch", "ch", 0, 0, kChoice | kNoChoiceInList},
    {"c", "k", 0, kNotBeforeEOrI},
    {"ck", "k"},
    {"c", "s", 0, kBeforeEOrI, kChoice},
    {"c", "k"},
    {"d", "d"},
    {"f", "f"},
    {"gg", "g"},
    {"g", "g"},
    {"h", "", 0, 0, kChoice | kLineOnly},
    {"h", "h"},
    {"j", "j"},
    {"k", "k"},
    {"ll", "l"},
    {"l", "l"},
    {"m", "m"},
    {"ng", "ng", 0, 0, kChoice},
    {"n", "n"},
    {"ph", "f"},
    {"p", "p"},
    {"q", "k"},
    {"r", "r"},
    {"sh", "sh", 0, 0, kChoice | kNoChoiceInList},
    {"sch", "sh", 0, 0, kChoice},
    {"s", "s"},
    {"th", "th", 0, 0, kChoice},
    {"tch", "ch", 0, 0, kChoice},
    {"t", "t"},
    {"v", "v"},
    {"wh", "wh"},
    {"w", "w"},
    {"x", "x"},
    {"y", "y", kAfterSpace},
    {"z", "z"},
};
constexpr size_t kRuleCount = std::size(kRules);
static_assert(kRuleCount == 72);

// Each sound as one character: the first rule that has it, counted from 1; 0 for silence.
constexpr std::array<char, kRuleCount> kSoundCodes = [] {
    std::array<char, kRuleCount> codes = {};
    for (size_t rule = 0; rule < kRuleCount; ++rule) {
        if (kRules[rule].sound.empty()) continue;
        size_t first = 0;
        while (kRules[first].sound != kRules[rule].sound) ++first;
        codes[rule] = static_cast<char>(first + 1);
    }
    return codes;
}();

struct ListedWord {
    std::string sounds;
    WordHits classes;  // 1 for each that it belongs to
};

std::vector<ListedWord> g_words;
std::vector<std::string> g_exclusions;
int g_level = kHighestLevel;

bool IsOneOf(char c, std::string_view characters) {
    return characters.find(str_LowerChar(c)) != std::string_view::npos;
}
bool IsConsonant(char c) { return str_UpperChar(c) >= 'A' && str_UpperChar(c) <= 'Z' && !IsOneOf(c, "aeiou"); }
bool IsVowelLike(char c) { return IsOneOf(c, "aeiou01|"); }

// The next letter of the same word; npos at its end.
size_t NextLetter(std::string_view text, size_t from) {
    for (size_t at = from; at < text.size() && text[at] != ' '; ++at) {
        if (IsConsonant(text[at]) || IsVowelLike(text[at])) return at;
    }
    return std::string_view::npos;
}

bool FitsBefore(uint8_t before, std::string_view text, size_t at) {
    const bool after_space = at > 0 && text[at - 1] == ' ';
    if (before & kAfterSpace && !after_space) return false;
    if (before & kNotAfterSpace && after_space) return false;
    return !(before & kAfterConsonant) || (at > 0 && IsConsonant(text[at - 1]));
}

bool FitsAfter(uint8_t after, std::string_view text, size_t end) {
    if (after == 0) return true;
    const size_t next = NextLetter(text, end);
    const bool word_ends = next == std::string_view::npos;
    const bool e_or_i = !word_ends && IsOneOf(text[next], "ei");
    if (after & kBeforeSyllable) {
        const size_t second = word_ends ? next : NextLetter(text, next + 1);
        if (second == std::string_view::npos || !IsConsonant(text[next])) return false;
        if (!IsVowelLike(text[second]) || IsOneOf(text[second], "u")) return false;
    }
    if (after & kBeforeEOrI && !e_or_i) return false;
    if (after & kNotBeforeEOrI && e_or_i) return false;
    if (after & kAtWordEnd && !word_ends) return false;
    return !(after & kWithinWord) || !word_ends;
}

enum class Mode { kList, kLine };

// The choices of one reading: bit n of its number turns the n-th choice down.
struct Reading {
    Mode mode;
    uint32_t number;
    int level;
    int choices = 0;
    bool accepted_any = false;  // so that another reading would differ

    bool Accepts(const SoundRule& rule) {
        if (rule.use & kLineOnly && mode == Mode::kList) return false;
        const bool is_choice = rule.use & kChoice && !(rule.use & kNoChoiceInList && mode == Mode::kList);
        if (!is_choice || choices >= level) return true;
        const bool accepts = !(number >> choices++ & 1);
        accepted_any = accepted_any || accepts;
        return accepts;
    }
};

// A sound that is repeated counts once.
std::string SoundsOf(std::string_view text, Reading& reading) {
    std::string sounds;
    for (size_t at = 0; at < text.size();) {
        const auto fits = [&](const SoundRule& rule) {
            return str_PrefixNoCase(text.substr(at), rule.spelling) && FitsBefore(rule.before, text, at) &&
                   FitsAfter(rule.after, text, at + rule.spelling.size()) && reading.Accepts(rule);
        };
        const SoundRule* rule = text[at] == ' ' ? std::end(kRules) : std::ranges::find_if(kRules, fits);
        if (rule == std::end(kRules)) {
            ++at;
            continue;
        }
        const char sound = kSoundCodes[rule - kRules];
        if (sound != 0 && (sounds.empty() || sounds.back() != sound)) sounds += sound;
        at += rule->spelling.size();
    }
    return sounds;
}

// Calls add(sounds) for each way to read a listed word, while it answers true.
template <class Add>
void ReadAllWays(std::string_view word, Add add) {
    bool more = true;
    for (uint32_t number = 0; more; ++number) {
        Reading reading = {Mode::kList, number, kHighestLevel};
        const std::string sounds = SoundsOf(word, reading).substr(0, kMostSounds);
        more = (sounds.empty() || add(sounds)) && reading.accepted_any;
    }
}

// Each of the letters once, if any; "off" is a word.
bool IsClasses(std::string_view piece) {
    const std::string letters = str_UpperCopy(web_Trim(piece));
    return letters.find_first_not_of("ORSF") == std::string::npos &&
           std::ranges::all_of(letters, [&](char letter) { return std::ranges::count(letters, letter) == 1; });
}

void ListWord(std::string_view item) {
    // Blanks arrive as commas as well. So the classes are the last piece, and those before it that can be nothing else.
    size_t comma = std::min(item.rfind(','), item.size());
    while (comma > 0 && comma < item.size()) {
        const size_t before = item.rfind(',', comma - 1);
        if (before == std::string_view::npos || !IsClasses(item.substr(before + 1, comma - before - 1))) break;
        comma = before;
    }
    const auto has = [letters = str_UpperCopy(item.substr(comma))](char letter) {
        return static_cast<int>(letters.find(letter) != std::string::npos);
    };
    const WordHits classes = {has('O'), has('R'), has('S')};
    if (!classes.Any()) return;  // those of class F are not counted
    ReadAllWays(item.substr(0, comma), [&](const std::string& sounds) {
        if (g_words.size() < kMostWords) g_words.push_back({sounds, classes});
        return g_words.size() < kMostWords;
    });
}

void ListExclusion(std::string_view item) {
    ReadAllWays(item, [](const std::string& sounds) {
        if (g_exclusions.size() < kMostWords) g_exclusions.push_back(sounds);
        return g_exclusions.size() < kMostWords;
    });
}

void ReadItems(std::string_view section, void (*list)(std::string_view item)) {
    if (!config_FindSectionDefault(section)) return;
    while (const std::optional<ConfigElement> item = config_GetValueDefault("ITEM")) list(item->text);
}

void CountHits(std::string_view sounds, WordHits& hits) {
    std::vector<bool> excluded(sounds.size());
    for (size_t at = 0; at < sounds.size(); ++at) {
        const auto begins = [&](const std::string& word) { return sounds.substr(at).starts_with(word); };
        if (const auto found = std::ranges::find_if(g_exclusions, begins); found != g_exclusions.end())
            std::fill_n(excluded.begin() + at, found->size(), true);
    }
    for (size_t at = 0; at < sounds.size(); ++at) {
        for (const ListedWord& word : g_words) {
            if (!sounds.substr(at).starts_with(word.sounds)) continue;
            const auto first = excluded.begin() + at;
            if (std::find(first, first + word.sounds.size(), false) == first + word.sounds.size()) continue;
            hits.o += word.classes.o;
            hits.r += word.classes.r;
            hits.s += word.classes.s;
        }
    }
}

}  // namespace

void wordfilter_Load(const char* file) {
    g_words.clear();
    g_exclusions.clear();
    const FoldersFirstScope host_may_change_it;
    if (!config_LoadDefault(file)) return;
    ReadItems("WORDS", ListWord);
    ReadItems("EXCLUSIONS", ListExclusion);
    config_FreeDefault();
}

void wordfilter_SetLevel(int level) { g_level = std::clamp(level, 0, kHighestLevel); }

WordHits wordfilter_Filter(std::string_view line) {
    WordHits hits;
    line = line.substr(0, kLongestLine);
    for (int number = 0;; ++number) {
        Reading reading = {Mode::kLine, static_cast<uint32_t>(number), g_level};
        CountHits(SoundsOf(line, reading), hits);
        if (!reading.accepted_any || number + 1 >= g_level) return hits;
    }
}

// audio/sets/profiles.cpp
#include <algorithm>
#include <deque>
#include <string>

#include "audio/sets/loop_curves.h"
#include "audio/sound_banks.h"
#include "audio/sound_profiles.h"
#include "code/avatars/avatars.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "core/error_log.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"

namespace {

constexpr int32_t kOnePercent = 655;
constexpr size_t kLongestProfileName = 63, kLongestSoundName = 23;
constexpr int kExpectedProfiles = 128, kFurtherProfiles = 20;

struct NamedProfile {
    SoundProfile profile = {};
    std::string name;
    std::array<std::string, kSoundSlotCount> sound_names;
    LoopCurves curves = {};
};

struct CurveKey {
    const char* word;
    int32_t LoopCurves::*field;
};

constexpr CurveKey kCurveKeys[] = {
    {"medloopfadeinstart", &LoopCurves::medium_in_start},    {"medloopfadeinend", &LoopCurves::medium_in_end},
    {"medloopfadeoutstart", &LoopCurves::medium_out_start},  {"medloopfadeoutend", &LoopCurves::medium_out_end},
    {"medlooppitchstart", &LoopCurves::medium_pitch_start},  {"medlooppitchend", &LoopCurves::medium_pitch_end},
    {"medlooppitchstartp", &LoopCurves::medium_first_pitch}, {"medlooppitchendp", &LoopCurves::medium_last_pitch},
    {"crsloopfadeinstart", &LoopCurves::cruise_in_start},    {"crsloopfadeinend", &LoopCurves::cruise_in_end},
    {"crslooppitchstartp", &LoopCurves::cruise_first_pitch}, {"crslooppitchendp", &LoopCurves::cruise_last_pitch},
};

// By voice number, and by VoiceKey. "BM1" and "BM6" stand twice on purpose.
constexpr std::string_view kVoicePrefixes[] = {"BM1", "BM1", "BM2", "BM3", "BM4", "BM5",
                                               "BM6", "BF1", "BF2", "BM6", "RM2", "RF1"};
constexpr std::string_view kVoiceSuffixes[] = {"DEATH",          "MEDIC_REQUEST", "SURFACE_BREATH",
                                               "SURFACE_GASP",   "WATER_GAG",     "DEATH_K",
                                               "RECRUIT_ACCEPT", "RECRUIT",       "TANK_COMAND"};

// Items point at them, so they must never move.
std::deque<NamedProfile> g_profiles;

int32_t Fixed(double value) { return static_cast<int32_t>(std::clamp(value, -32768.0, 32767.0) * kFixOne); }

// There is room for any number, but authors look for this line.
void LogMoreThanExpected() {
    const int used = static_cast<int>(g_profiles.size()), beyond = used - kExpectedProfiles;
    if (beyond < 0 || beyond % kFurtherProfiles != 0) return;
    sys_ErrLog(
        text_Format("Sounds: Sound Profile memory expanded, allocated %i, used %i", {used + kFurtherProfiles, used}));
}

void sfx_ParseProfileLine(NamedProfile& open, const ParseTokens& line) {
    for (int slot = 0; slot < kSoundSlotCount; ++slot) {
        if (!line.Is(0, kSoundSlotNames[slot])) continue;
        open.sound_names[slot] = std::string_view(line.Word(1)).substr(0, kLongestSoundName);
        open.profile.slots[slot] = {nullptr, Fixed(line.Real(2)), Fixed(line.Real(3)), line.Int(4)};
    }
    for (const CurveKey& key : kCurveKeys) {
        if (line.Is(0, key.word)) open.curves.*key.field = line.Int(1) * kOnePercent;
    }
}

}  // namespace

const SoundProfile* sfx_FindProfile(std::string_view name) {
    for (const NamedProfile& each : g_profiles) {
        if (str_EqualNoCase(each.name, name)) return &each.profile;
    }
    return g_profiles.empty() ? nullptr : &g_profiles.front().profile;
}

void sfx_LoadProfiles(const char* file) {
    sfx_FreeProfiles();
    NamedProfile* open = nullptr;
    const auto read = [&](const ParseTokens* line, int) {
        if (!line || line->Is(0, "end")) {
            open = nullptr;
        } else if (line->Is(0, "begin")) {
            open = &g_profiles.emplace_back();
            open->name = std::string_view(line->Word(1)).substr(0, kLongestProfileName);
            LogMoreThanExpected();
        } else if (open) {
            sfx_ParseProfileLine(*open, *line);
        }
        return 0;
    };
    ParseASCIIFile(file, read, kTextSeed);
}

void sfx_ResolveProfiles() {
    for (NamedProfile& each : g_profiles) {
        for (int slot = 0; slot < kSoundSlotCount; ++slot)
            each.profile.slots[slot].set = sfx_FindSound(each.sound_names[slot]);
    }
}

void sfx_FreeProfiles() { g_profiles.clear(); }

const SoundSet* sfx_ProfileSound(const DCB& object, int slot) {
    if (!object.def || slot < 0 || slot >= kSoundSlotCount) return nullptr;
    const bool female = object.combo && object.combo->sex == Sex::kFemale;
    const SoundSlot* slots = female ? object.def->sounds.female_slots : object.def->sounds.slots;
    return slots ? slots[slot].set : nullptr;
}

LoopCurves sfx_LoopCurves(const SoundProfile* profile) {
    for (const NamedProfile& each : g_profiles) {
        if (&each.profile == profile) return each.curves;
    }
    return {};
}

std::string_view sfx_VoiceSetName(const DCB* soldier) {
    const PersonDcb* person = AsPerson(soldier);
    return kVoicePrefixes[person && person->loadout < std::size(kVoicePrefixes) ? person->loadout : 0];
}

const SoundSet* sfx_VoiceSound(const DCB* soldier, VoiceKey key) {
    const size_t index = static_cast<size_t>(key);
    if (index >= std::size(kVoiceSuffixes)) return nullptr;
    return sfx_FindSound(std::string(sfx_VoiceSetName(soldier)).append("_").append(kVoiceSuffixes[index]));
}

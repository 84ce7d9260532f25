// audio/sound_effects.cpp
#include "audio/sound_effects.h"

#include <algorithm>
#include <cstdio>

#include "audio/named_sounds.h"
#include "audio/sets/bank.h"
#include "audio/sound_system.h"
#include "audio/world/listener.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "mission/dialogs.h"
#include "session/game_record.h"

namespace {

constexpr int32_t kSpeedOfSound = 330;

struct RecentKey {
    const void* key;  // null = free
    int32_t ticks;
};

std::array<RecentKey, 32> g_recent;

}  // namespace

void sfx_PlayUI(const SoundSet* sound) { sfx_PlayUIParam(0, sound, 0); }

void sfx_PlayUIParam(int32_t pan, const SoundSet* sound, int32_t distance) {
    if (!sfx_SoundOn) return;
    sndtrig_PlaySet(
        sound,
        {.pan = static_cast<uint8_t>(pan), .volume = static_cast<uint8_t>(sfx_EffectsVolume), .distance = distance});
}

bool sfx_MarkRecent(const void* key, int32_t ticks) {
    const auto free = std::ranges::find(g_recent, nullptr, &RecentKey::key);
    if (free == g_recent.end() || std::ranges::count(g_recent, key, &RecentKey::key) != 0) return false;
    *free = {key, ticks};
    return true;
}

bool sfx_PlayDialogueLine(int32_t number) {
    char name[16];
    std::snprintf(name, sizeof name, "dlg%03i", number);
    return number != 0 && dlgmgr_PlayByName(name);
}

void sfx_LoadMissionVoices() {
    sfx_SpeedOfSound = kSpeedOfSound;
    const std::string dialogs = sys_ChangeExt(FileExt("dbf"), GameRecord.mission_file);
    if (file_Exists(dialogs)) dlgmgr_Load(dialogs);
    std::ranges::transform(kNamedSoundNames, NamedSounds.begin(), sfx_FindSound);
    sfx_ClearDelayed();
}

void sfx_Tick() {
    for (RecentKey& recent : g_recent) {
        if (recent.key && --recent.ticks <= 0) recent = {};
    }
}

// browser/caches/sounds.cpp
#include <string>
#include <vector>

#include "browser/caches.h"
#include "core/text/strings.h"

namespace {

struct CachedSounds {
    std::string file;
    SndTrigFile bank;
};

std::vector<CachedSounds> g_sounds;

}  // namespace

int sndc_Load(std::string_view file) {
    const auto same_file = [&](const CachedSounds& sounds) { return str_EqualNoCase(sounds.file, file); };
    if (const auto found = std::ranges::find_if(g_sounds, same_file); found != g_sounds.end())
        return static_cast<int>(found - g_sounds.begin()) + 1;

    SndTrigFile bank;
    if (!sndtrig_Load(file, bank)) return 0;
    g_sounds.push_back({std::string(file), std::move(bank)});
    return static_cast<int>(g_sounds.size());
}

void sndc_Play(std::string_view set, const SndTrigPlayParams& params, int sound) {
    if (sound < 1 || sound > std::ssize(g_sounds)) return;
    sndtrig_PlayByName(set, params, g_sounds[sound - 1].bank);
}

void sndc_Clear() {
    for (CachedSounds& sounds : g_sounds) sndtrig_Free(sounds.bank);
    g_sounds.clear();
}

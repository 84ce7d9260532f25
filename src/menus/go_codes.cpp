// menus/go_codes.cpp
#include "menus/go_codes.h"

#include <string>

#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "session/game_text.h"
#include "session/messages.h"

namespace {

constexpr std::string_view kWords[] = {"UNIFORM", "VICTOR", "WHISKEY", "XRAY", "YANKEE", "ZULU"};

}  // namespace

const SoundSet* cmap_AnnounceGoCode(const DCB* speaker, FlagSet<GoCodeOption> options, int code) {
    std::string sound_name(speaker ? sfx_VoiceSetName(speaker) : "");
    if (code >= 0 && code < std::ssize(kWords)) {
        sound_name.append("_GC_").append(kWords[code]);
        const std::string_view line = text_Get("Hud", text_Format("HUD_CMAP_GOCODE%s", {kWords[code]}));
        if (!line.empty() && !options.Has(GoCodeOption::kNoText)) msg_AddChatLine(line);
    }
    const SoundSet* sound = sfx_FindSound(sound_name);
    if (!options.Has(GoCodeOption::kNoSound)) sfx_PlayUI(sound);
    return sound;
}

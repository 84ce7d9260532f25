// mission/script/commands/world.cpp
//
// Those that start something at a place answer 0 when they have, and 1 when they could not.
#include "audio/music.h"
#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "characters/animation/actions.h"
#include "code/ammo/ammo_effects.h"
#include "code/objects/mission_actions.h"
#include "core/math/math.h"
#include "core/random.h"
#include "effects/effect_instance.h"
#include "effects/particle_system.h"
#include "hud/mission_messages.h"
#include "mission/areas.h"
#include "mission/events/events.h"
#include "mission/script/commands/routines.h"
#include "mission/script/help_files.h"
#include "mission/script/voice.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/session.h"
#include "weapons/hull_traces.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kStraightDown = -kQuarterTurn + 0x40;
constexpr int32_t kShellHeight = 200 * kFixOne;

// Behind a mission's summary, or a game's result, the plot goes on. But a shell would hang in the air there.
bool WorldStandsStill() { return SessionClock.frozen || (NetGame.networked && MissionRun.end_sequence); }

bool EffectAtMarker(int32_t name, int32_t marker_key) {
    const DCB* marker = name ? mission_FindEffectMarker(marker_key) : nullptr;
    if (marker) ptl_SpawnEffectAt(marker->loc.pos, ptl_FindEffectByHash(name));
    return marker;
}

// From 8 m above him and within 3 m.
bool EffectOverPlayer(int32_t name) {
    if (!name || !LocalPlayer.dcb) return false;
    const uint32_t chance = wac_StepRandom();
    const FixVec3 offset = {6 * static_cast<int16_t>(chance >> 16), 6 * static_cast<int16_t>(chance), 8 * kFixOne};
    ptl_SpawnEffectAt(LocalPlayer.dcb->loc.pos + offset, ptl_FindEffectByHash(name), LocalPlayer.dcb,
                      FixVec3{0, 0, -kFixOne / 2});
    return true;
}

bool CanFire(int32_t ammo) { return !WorldStandsStill() && ammo > 0 && &ammo_GetDef(ammo) != &ammo_GetDef(0); }

bool FireFromMarker(int32_t ammo, int32_t marker_key) {
    const DCB* marker = CanFire(ammo) ? mission_FindEffectMarker(marker_key) : nullptr;
    if (marker) wpn_PlayFireEffect(marker->loc, nullptr, ammo);
    return marker;
}

bool ShellArea(int32_t ammo, int32_t area_id) {
    const MissionArea* area = CanFire(ammo) && area_id ? mission_FindArea(area_id) : nullptr;
    if (!area) return false;
    const auto between = [](int32_t least, int32_t most) {
        return least + math_MulFixRound(most - least, math_Rand16C());
    };
    const int32_t x = between(area->min_x, area->max_x), y = between(area->min_y, area->max_y);
    const int32_t surface = collide_TraceSegment({x, y, area->min_z + 400 * kFixOne}, nullptr, false).height;
    wpn_PlayFireEffect({{x, y, surface + between(kShellHeight, kShellHeight + 50 * kFixOne)}, 0, kStraightDown},
                       nullptr, ammo);
    return true;
}

// Within 25 m of him.
bool ShellPlayer(int32_t ammo) {
    if (!CanFire(ammo) || !LocalPlayer.dcb) return false;
    const auto chance = static_cast<int32_t>(wac_StepRandom());
    const FixVec3 offset = {25 * (chance << 8 >> 15), 25 * (chance << 16 >> 15), kShellHeight};
    wpn_LaunchRound({LocalPlayer.dcb->loc.pos + offset, 0, kStraightDown}, nullptr, ammo);
    return true;
}

bool SoundAt(int32_t name, const DCB* object) {
    if (object) sfx_Play3DFull(object, sfx_FindSoundByHash(name), object->loc.pos);
    return object;
}

// The heading is in degrees from where he looks, to the right; a pan counts to the left.
int32_t SoundFrom(int32_t name, int32_t distance, int32_t heading) {
    const SndTrigPlayParams how = {.pan = static_cast<uint8_t>(-(heading % 360) * 256 / 360),
                                   .volume = static_cast<uint8_t>(sfx_EffectsVolume),
                                   .distance = distance};
    if (NetGame.has_local_player) sndtrig_PlaySet(sfx_FindSoundByHash(name), how);
    return 0;
}

bool OverRadio(std::string_view file, DCB* speaker) {
    if (LocalPlayer.dcb) return wac_Speak(file, *LocalPlayer.dcb, speaker);
    wac_SpeakUnheard(file);
    return false;
}

std::string WithNumber(std::string_view text, int32_t number) { return text_Format("%s %i", {text, number}); }

// For having killed a bystander (0) or a comrade (1).
bool Lose(int32_t reason) {
    if (reason != 0 && reason != 1) return false;
    const char* key = reason == 0 ? "STRMISC_KILLEDGREEN" : "STRMISC_KILLEDBLUE";
    const char* text = text_Get("Misc", key);
    if (Server.mission_ended) return true;
    hud_ShowSystemMessage(text, 0, key);
    hud_SetLoseMessage(text);
    hud_SetMissionResult(text, false);
    server_MissionEnd(2);
    return true;
}

int32_t ForceAnim(int32_t action) {
    wac_ForcedAnim = action;
    msg_AddConsoleLine(action ? text_Format("force anim_%s", {anim_ActionName(action)}) : "force anim OFF");
    return 0;
}

// clang-format off
constexpr WacNamedRoutine kRoutines[] = {
    {"fx2tgt",   [](int32_t effect, int32_t marker) { return !EffectAtMarker(effect, marker); }},
    {"fxrain",   [](int32_t effect) { return !EffectOverPlayer(effect); }},
    {"targetfx", [](int32_t marker) { return event_StartFlyover(marker), 0; }},
    {"ammo2tgt", [](int32_t ammo, int32_t marker) { return !FireFromMarker(ammo, marker); }},
    {"ammoarea", [](int32_t ammo, int32_t area) { return !ShellArea(ammo, area); }},
    {"ammorain", [](int32_t ammo) { return !ShellPlayer(ammo); }},

    {"sound2tgt", [](int32_t sound, int32_t marker) { return !sound || !SoundAt(sound, mission_FindEffectMarker(marker)); }},
    {"SS2SSN",    [](int32_t sound, DCB& o) { return SoundAt(sound, &o); }},
    {"sound",     [](int32_t sound, int32_t distance, int32_t heading) { return SoundFrom(sound, distance, heading); }},
    {"wave",      [](std::string_view file) { return !OverRadio(file, nullptr); }},
    {"SSNradio",  [](DCB& o, std::string_view file) { return OverRadio(file, &o); }},
    {"SSNwave",   [](DCB& o, std::string_view file, int32_t range) { return wac_Speak(file, o, &o, range); }},
    {"music",     [](int32_t piece) { return music_PlayPiece(piece); }},

    {"text",    [](std::string_view text) { return msg_AddChatLine(text), 1; }},
    {"text#",   [](std::string_view text, int32_t number) { return msg_AddChatLine(WithNumber(text, number)), 1; }},
    {"consol",  [](std::string_view text) { return msg_AddConsoleLine(text), 1; }},
    {"consol#", [](std::string_view text, int32_t number) { return msg_AddConsoleLine(WithNumber(text, number)), 1; }},

    {"win",       [](int32_t side) { return server_MissionEnd(side), 1; }},
    {"lose",      [](int32_t reason) { return Lose(reason); }},
    {"forceanim", [](int32_t action) { return ForceAnim(action); }},
    {"Help",      [] { return wac_WriteHelp(); }},
};
// clang-format on

}  // namespace

std::span<const WacNamedRoutine> wac_WorldRoutines() { return kRoutines; }

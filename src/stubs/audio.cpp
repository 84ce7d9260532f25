// stubs/audio.cpp
//
// Stands in for audio/ until it is built.
#include "audio/music.h"
#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "audio/sound_system.h"

void snd_Start(SoundFormat) {}
void snd_Stop() {}
void snd_StopAll() {}
void snd_RestoreDevice() {}
void snd_TimerTick() {}

void music_Update() {}
void music_Close() {}

const SoundSet* sfx_FindSound(std::string_view) { return nullptr; }
void sndtrig_PreloadSet(const SoundSet*) {}
int32_t sndtrig_Range(const SoundSet&) { return 0; }

void sfx_Play3DFull(const DCB*, const SoundSet*, FixVec3) {}
void sfx_Play3DFar(FixVec3, const SoundSet*, const DCB*) {}
void sfx_PlayAttached(const DCB&, const SoundSet*) {}
void sfx_QueueDelayed(DelayedSound, FixVec3, int32_t, const SoundSet*) {}

const SoundProfile* sfx_FindProfile(std::string_view) { return nullptr; }
void sfx_ClearProfiles() {}
void sfx_LoadProfiles(const char*) {}
void sfx_FreeProfiles() {}

void sfx_PlayUIParam(int32_t, const SoundSet*, int32_t) {}

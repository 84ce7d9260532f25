// audio/sound_effects.h
//
// Playing sound sets without a place in the world, the volumes, and a mission's sounds as a whole. A null set plays
// nothing.
#pragma once

#include <cstdint>

struct SoundSet;

// 0 to 255; the menus set them.
inline int32_t sfx_EffectsVolume = 255;
inline int32_t sfx_DialogueVolume = 255;

void sfx_PlayUI(const SoundSet* sound);

// As if from that side and distance (16.16).
void sfx_PlayUIParam(int32_t pan, const SoundSet* sound, int32_t distance);

// Keeps one source from repeating itself: true, and the caller plays its sound, unless the key was marked within so
// many ticks or the table is full.
bool sfx_MarkRecent(const void* key, int32_t ticks);

// Starts the mission's dialog "dlg%03i". False for 0, and when it does not start.
bool sfx_PlayDialogueLine(int32_t number);

// At a mission's start, after the banks: its dialogs, and the named sounds (audio/named_sounds.h).
void sfx_LoadMissionVoices();

// Each once a tick.
void sfx_TickDelayed();
void sfx_Tick();

void sfx_StopTracked();  // the loops of all objects
void sfx_StopAll();      // every channel

// audio/sound_system.h
//
// The sound output and its mixer. The mixer runs on the timer's thread, so whoever starts, stops or restores
// the output holds sys_LockSound (core/sound_lock.h) meanwhile.
#pragma once

#include <cstdint>

struct SoundFormat {
    int32_t channels;
    int32_t rate;  // samples in a second
};

inline bool sfx_SoundOn = false;  // the output runs
inline bool sfx_MixerOn = false;  // so does the mixer, also for an output that could not be opened

void snd_Start(SoundFormat format);

// May be called again and again, and without snd_Start.
void snd_Stop();

// Silences every channel of the mixer.
void snd_StopAll();

// Opens the output anew, when the player comes back to the game.
void snd_RestoreDevice();

// Mixes the next stretch; the timer calls it every 33 ms. Without the focus nothing is heard, but all goes on.
void snd_TimerTick();

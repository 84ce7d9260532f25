// platform/audio_out.h
//
// The machine's loudspeakers, as one ring of 16-bit frames that plays round and round. The caller writes ahead of the
// play cursor. What was played is wiped, so a writer that falls behind gives silence and no echo.
//
// A frame's channels: front left, front right, then, as far as there are any, front centre, low frequency, back left,
// back right, and back centre (of 7) or side left and side right (of 8). Four channels have no centre and no low
// frequency, five no low frequency.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

// Starts to play a silent ring on the default device. False when there is none, or none for so many channels.
bool pl_OpenAudio(int32_t rate, int32_t channels, uint32_t ring_frames);
void pl_CloseAudio();

// The frame that plays next. Nothing when the device is gone.
std::optional<uint32_t> pl_AudioCursor();

// Whole frames, from that one on and round the ring's end.
void pl_WriteAudio(uint32_t frame, std::span<const int16_t> samples);

// While it is not audible the device is silent and the cursor stands still.
void pl_SetAudible(bool audible);

// Takes the device's place from the next opening on, so that sound can be heard faster than in real time: nothing
// plays but what pl_PullAudio takes out of the ring.
void pl_SetAudioByHand(bool by_hand);
void pl_PullAudio(std::span<int16_t> samples);

// mission/script/voice.h
//
// The script's voice: one wave file at a time, heard from an object or over the radio, while somebody's lips move.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

struct DCB;
struct SoundSet;

// Ends what is being said, and plays the file at the source: over the radio when that is the local player. Without a
// range (16.16) the last one holds. False when the file cannot be played, or is not one of the game's folder.
bool wac_Speak(std::string_view file, DCB& source, DCB* speaker, std::optional<int32_t> range = std::nullopt);

// For a host without a player or without sound: nothing plays, but the voice is busy until the file would have ended,
// since scripts wait for that, and the guests hear it.
void wac_SpeakUnheard(std::string_view file);

bool wac_IsSpeaking();
void wac_StopVoice();

// Whose face talks; null when nobody's does.
DCB* wac_Speaker();

// Follows the voice's source, and notices its end. Call once a tick.
void wac_StreamFrame();

// One of the set's files over the radio. False when the voice is busy, or there is no set or no local player.
bool voice_PlayForDcb(const SoundSet* set, DCB* speaker);

// One of the set's samples from the object's mouth. False when the voice is busy: it is then played as any sound.
bool wac_PlayStreamAtObject(const SoundSet* set, DCB& object);

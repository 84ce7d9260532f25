// tools/sounds/speech.h
//
// Spoken lines for the radio, from the speech synthesiser "espeak-ng" of the machine that builds the game.
#pragma once

#include "tools/sounds/synth.h"

// `voice` is one of its names, such as "en-gb+m3"; the speed is in words a minute. Throws when it cannot speak.
const Signal& Speak(const std::string& words, const std::string& voice, int speed, int rate);

// hud/voice_macros.h
//
// What soldiers say when their players choose from the radio menu or the emote menu.
#pragma once

struct DCB;
struct SoundSet;

enum class MacroKind { kRadio = 3, kEmote = 9 };

// Shows the line of that entry (from 1) as it suits the speaker and his place, and answers its voice; null without one.
const SoundSet* hud_BuildMacroMessage(const DCB& speaker, int entry, MacroKind kind);

// session/input/text_entry.h
//
// The one line that the player types into during a game: a console command, a chat line, a saved game's name.
// While it is open it takes every key. The HUD draws it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "session/input/keyboard.h"

enum class EntryMode { kNone = 0, kLine = 1, kWait = 2, kSaveName = 3 };

// Gets the line on Enter, and null on Escape.
using EntryDone = void (*)(const char* line);

inline constexpr int32_t kNoEntryId = -1;

struct TextEntryState {
    EntryMode mode = EntryMode::kNone;
    std::string prompt;
    std::string line;
    size_t max_length = 0;
    EntryDone done = nullptr;
    int32_t id = kNoEntryId;  // the key action that opened it
    int32_t save_slot = 0;
};

const TextEntryState& input_TextEntry();
inline bool input_IsTyping() { return input_TextEntry().mode != EntryMode::kNone; }

// Opens a line of up to size - 1 characters, 99 at most. One that is open already keeps its text, behind `initial`, and
// its prompt when that is empty. Nothing happens without `done`.
void input_BeginTextEntry(int size, std::string_view prompt, std::string_view initial, EntryDone done, int32_t id);

// Enter saves the game into that slot under the line. Either way out, the game goes on.
void input_BeginSaveNameEntry(EntryDone done, int max_length, std::string_view prompt, std::string_view initial,
                              int32_t slot);

// Only shows the prompt, and ignores every key until input_EndTextEntry.
void input_BeginKeyWait(EntryDone done, std::string_view prompt);

void input_EndTextEntry();

void key_EditLine(const KeyEvent& event);

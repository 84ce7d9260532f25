// session/input/text_entry.cpp
#include "session/input/text_entry.h"

#include <algorithm>
#include <array>

#include "core/text/strings.h"
#include "netgame/net_game.h"
#include "platform/keys.h"
#include "session/input/input_frame.h"
#include "session/input/player_state.h"
#include "session/overlays.h"
#include "session/saved_game.h"
#include "settings/profile.h"

namespace {

constexpr int kLongestLine = 99;
constexpr uint8_t kDelete = 0x7F;

TextEntryState g_entry;
std::array<std::string, 5> g_history;  // newest first
int g_history_position = -1;
std::string g_last_line;

void SetLine(std::string_view text) { g_entry.line = std::string(text.substr(0, g_entry.max_length)); }

void Remember(const std::string& line) {
    if (std::ranges::none_of(g_history, [&](const std::string& known) { return str_EqualNoCase(known, line); })) {
        std::shift_right(g_history.begin(), g_history.end(), 1);
        g_history[0] = line;
    }
    g_last_line = line;
}

void Recall(int key) {
    if (key == kKeyUp) SetLine(g_last_line);
    if (key == kKeyDown) SetLine(g_history[g_history_position = (g_history_position + 1) % std::ssize(g_history)]);
    if (key >= kKeyF1 && key < kKeyF1 + kChatMacros) SetLine(profile_Active().macros[key - kKeyF1]);
}

// The line is closed before its routine runs, which may open the next.
void Finish() {
    const TextEntryState entry = g_entry;
    Remember(entry.line);
    input_EndTextEntry();
    if (entry.mode == EntryMode::kSaveName) {
        game_Save(entry.save_slot, entry.line);
        return game_Resume();
    }
    if (entry.id == kActionConsoleStayOpen) input_BeginTextEntry(kLongestLine + 1, "", "", entry.done, entry.id);
    entry.done(entry.line.c_str());
}

void Cancel() {
    const TextEntryState entry = g_entry;
    input_EndTextEntry();
    entry.done(nullptr);
    if (entry.mode == EntryMode::kSaveName) game_Resume();
}

// kActionNull when the line is not for one of these.
int32_t NextChatChannel() {
    switch (g_entry.id) {
        case kActionTeamChat: return kActionGlobalChat;
        case kActionGlobalChat: return input_HasCrew() ? kActionCrewChat : kActionLocalChat;
        case kActionCrewChat: return kActionLocalChat;
        case kActionLocalChat: return NetGame.IsTeamGame() ? kActionTeamChat : kActionGlobalChat;
        default: return kActionNull;
    }
}

void Open(EntryMode mode, EntryDone done, int max_length, std::string_view prompt, std::string_view line) {
    g_entry = {mode, std::string(prompt.substr(0, kLongestLine)), "",
               static_cast<size_t>(std::min(max_length, kLongestLine)), done};
    SetLine(line);
    pl_ForgetDeadKey();  // on many keyboards the console's key is one
}

}  // namespace

const TextEntryState& input_TextEntry() { return g_entry; }

void input_BeginTextEntry(int size, std::string_view prompt, std::string_view initial, EntryDone done, int32_t id) {
    if (!done || size < 2) return;
    const TextEntryState before = g_entry.mode == EntryMode::kLine ? g_entry : TextEntryState();
    Open(EntryMode::kLine, done, size - 1, prompt.empty() ? before.prompt : prompt, std::string(initial) + before.line);
    g_entry.id = id;
}

void input_BeginSaveNameEntry(EntryDone done, int max_length, std::string_view prompt, std::string_view initial,
                              int32_t slot) {
    if (!done || max_length < 1) return;
    Open(EntryMode::kSaveName, done, max_length, prompt, initial);
    g_entry.save_slot = slot;
}

void input_BeginKeyWait(EntryDone done, std::string_view prompt) {
    if (done) Open(EntryMode::kWait, done, 0, prompt, "");
}

void input_EndTextEntry() {
    g_entry = {};
    g_history_position = -1;
}

void key_EditLine(const KeyEvent& event) {
    if (g_entry.mode != EntryMode::kLine && g_entry.mode != EntryMode::kSaveName) return;
    const uint8_t typed = event.character;
    if (typed == kKeyEnter) return Finish();
    if (typed == kKeyEscape) return Cancel();

    if (typed == 0) {
        if (g_entry.mode == EntryMode::kLine) Recall(event.key);
    } else if (typed == kKeyBackspace) {
        if (!g_entry.line.empty()) g_entry.line.pop_back();
    } else if (typed == '\\' && NextChatChannel() != kActionNull) {
        key_DoAction({NextChatChannel()});
    } else if (typed >= ' ' && typed != kDelete && g_entry.line.size() < g_entry.max_length) {
        g_entry.line += static_cast<char>(typed);
    }
}

// mission/dialogs.cpp
#include "mission/dialogs.h"

#include <algorithm>
#include <string>
#include <vector>

#include "audio/channels.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "core/error_log.h"
#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/session.h"

namespace {

constexpr size_t kNameBytes = 24, kDialogBytes = 52, kLineBytes = 68, kIdDefinitionBytes = 32;
constexpr size_t kMaxQueued = 16, kMaxStarted = 255, kMaxSounding = 256;
constexpr int32_t kSilentLineTicks = 12;

struct DialogLine {
    std::string audio;     // a sample of the bank, and the key of its subtitle
    std::string text_key;  // else the number after its last "_" is the subtitle's
    int32_t pause;         // ticks before it
};

struct Dialog {
    std::string name;
    std::vector<DialogLine> lines;
};

struct Playing {
    const Dialog* dialog;
    size_t next_line = 0;
    int32_t ticks_left = 0;
    bool pausing = false;   // else the time is that of the line before
    bool counting = false;  // that line has been shown in a frame
};

struct Sounding {
    ChannelHandle channel;
    std::string audio;
};

struct DialogManager {
    std::vector<Dialog> dialogs;
    SndTrigFile bank;
    std::vector<Playing> queue;
    std::vector<std::string> started;
    std::vector<Sounding> sounding;
    ChannelHandle channel = kNoChannel;  // of the latest line
    int32_t latest_ticks = 0;            // that it still lasts; on a dedicated server it does not sound
};

DialogManager g_radio;

DialogLine ReadLine(ByteReader in) {
    DialogLine line;
    in.Skip(4);
    line.audio = in.Text(kNameBytes);
    line.text_key = in.Text(kNameBytes);
    in.Skip(1);
    line.pause = in.U8() * kTicksPerSecond / 10;
    return line;
}

bool ReadDialog(ByteReader& in, Dialog& dialog) {
    ByteReader head(in.Take(kDialogBytes));
    head.Skip(4);
    dialog.name = head.Text(kNameBytes);
    const size_t count = head.U32();
    if (!head.Ok() || count > in.Left() / kLineBytes) return false;
    while (dialog.lines.size() < count) dialog.lines.push_back(ReadLine(ByteReader(in.Take(kLineBytes))));
    return true;
}

bool ReadDialogs(ByteReader in, std::vector<Dialog>& dialogs) {
    if (in.Text(4) != "DLG0") return false;
    in.Skip(8);
    const size_t id_count = in.U32(), id_offset = in.U32(), count = in.U32(), offset = in.U32();
    if (id_count != 0) in.Seek(id_offset + id_count * kIdDefinitionBytes);  // they are for the editor
    in.Seek(offset);
    if (!in.Ok() || count > in.Left() / kDialogBytes) return false;
    dialogs.resize(count);
    return std::ranges::all_of(dialogs, [&](Dialog& dialog) { return ReadDialog(in, dialog); });
}

const Dialog* Find(std::string_view name) {
    const auto found =
        std::ranges::find_if(g_radio.dialogs, [&](const Dialog& d) { return str_EqualNoCase(d.name, name); });
    return found == g_radio.dialogs.end() ? nullptr : &*found;
}

std::string NameOf(int32_t number) { return text_Format("dlg%.3d", {number}); }

// Twice its length, on purpose: the pauses of dialogs are written for that.
int32_t TicksOf(const Sample* sample) {
    const int32_t ticks = sample ? snd_SampleTicks(*sample) : 0;
    return ticks > 0 ? 2 * ticks : kSilentLineTicks;
}

// Null for a line without one.
const char* SubtitleOf(const DialogLine& line) {
    const TextTable* texts = GameTexts.mission.get();
    if (const char* text = text_Find(texts, "Mission Dialog", line.audio)) return text;
    const size_t mark = line.text_key.rfind('_');
    return mark == std::string::npos ? nullptr : text_GetEntry(texts, parse_Int(line.text_key.substr(mark + 1)));
}

void Sound(Sample* sample, const std::string& audio) {
    const auto volume = static_cast<uint8_t>(sfx_DialogueVolume);
    g_radio.channel = snd_PlayOnChannel(kDialogueChannel, sample, 0, volume, 0, kNormalPitch, nullptr);
    if (g_radio.sounding.size() < kMaxSounding) g_radio.sounding.push_back({g_radio.channel, audio});
}

// Answers how long it lasts.
int32_t Play(const DialogLine& line, const std::string& audio) {
    Sample* sample = sndtrig_GetSample(audio, g_radio.bank);
    g_radio.latest_ticks = sample ? snd_SampleTicks(*sample) : 0;
    if (!sample) msg_AddConsoleLine(text_Format("EX Cannot load audio: %s", {audio}));
    if (sample) Sound(sample, audio);
    if (const char* subtitle = SubtitleOf(line)) msg_AddChatLine(subtitle);
    return TicksOf(sample);
}

bool LatestLineSounds() {
    if (g_radio.latest_ticks > 0) return true;
    return !g_radio.sounding.empty() && snd_ChannelHandleValid(g_radio.sounding.back().channel);
}

void PlayNextLine(Playing& playing) {
    const DialogLine& line = playing.dialog->lines[playing.next_line];
    ServerDialogLine message = {.line = static_cast<uint16_t>(playing.next_line)};
    message.dialog = playing.dialog->name;
    if (NetGame.is_host) net_SendMessage(kToOthers, message);
    playing = {playing.dialog, playing.next_line + 1, Play(line, line.audio)};
}

// False when it has ended.
bool Advance(Playing& playing, bool may_count) {
    if (playing.ticks_left > 0) {
        if (playing.counting) --playing.ticks_left;
        playing.counting = playing.counting || may_count;
        return true;
    }
    if (!playing.pausing && LatestLineSounds()) return true;
    if (playing.next_line == playing.dialog->lines.size()) return false;
    if (playing.counting && !playing.pausing) {
        playing.pausing = true;
        playing.ticks_left = playing.dialog->lines[playing.next_line].pause;
    }
    if (playing.ticks_left == 0) PlayNextLine(playing);
    return true;
}

}  // namespace

bool dlgmgr_Load(std::string_view file) {
    dlgmgr_Free();
    const MemBytes bytes = file_Load(file);
    if (!bytes) return false;
    if (!ReadDialogs(ByteReader(bytes), g_radio.dialogs)) {
        sys_ReportError("%s: not a dialog file, or a damaged one", std::string(file).c_str());
        dlgmgr_Free();
        return false;
    }
    const std::string bank = sys_ChangeExt(FileExt("lwf"), file);
    sndtrig_Load(file_Exists(bank) ? bank : sys_ChangeExt(FileExt("pwf"), file), g_radio.bank);
    return true;
}

void dlgmgr_Free() {
    snd_StopChannel(g_radio.channel);
    sndtrig_Free(g_radio.bank);
    g_radio = {};
}

bool dlgmgr_PlayByName(std::string_view name) {
    const Dialog* dialog = Find(name);
    if (!dialog) return false;
    // A full list loses its newest, not its oldest, on purpose.
    if (g_radio.started.size() == kMaxStarted) g_radio.started.pop_back();
    g_radio.started.push_back(dialog->name);
    if (g_radio.queue.size() == kMaxQueued) return false;
    g_radio.queue.push_back({dialog});
    return true;
}

void dlgmgr_PlayLine(std::string_view name, int32_t voice, int32_t line_index) {
    const Dialog* dialog = Find(name);
    if (!dialog || static_cast<size_t>(line_index) >= dialog->lines.size()) return;
    const DialogLine& line = dialog->lines[line_index];
    const std::string own = std::to_string(voice) + line.audio;
    Play(line, sndtrig_GetSample(own, g_radio.bank) ? own : line.audio);
}

void dlgmgr_Frame(bool frame_drawn) {
    if (g_radio.latest_ticks > 0) --g_radio.latest_ticks;
    for (auto playing = g_radio.queue.begin(); playing != g_radio.queue.end();)
        playing = Advance(*playing, frame_drawn) ? playing + 1 : g_radio.queue.erase(playing);
    dlgmgr_ReleaseAudio();
}

void dlgmgr_ReleaseAudio() {
    std::vector<Sounding>& sounding = g_radio.sounding;
    for (auto line = sounding.begin(); line != sounding.end();) {
        if (snd_ChannelHandleValid(line->channel)) {
            ++line;
            continue;
        }
        if (std::ranges::count(sounding, line->audio, &Sounding::audio) == 1)
            sndtrig_UnloadSample(line->audio, g_radio.bank);
        line = sounding.erase(line);
    }
}

void dlgmgr_ClearQueue() { g_radio.queue.clear(); }

void dlgmgr_Reset() {
    g_radio.queue.clear();
    g_radio.started.clear();
}

void dlgmgr_MarkFinished(int32_t number) {
    const Dialog* dialog = Find(NameOf(number));
    if (dialog && g_radio.started.size() < kMaxStarted) g_radio.started.push_back(dialog->name);
}

bool dlgmgr_IsQueued(int32_t number) {
    const Dialog* dialog = g_radio.queue.empty() ? nullptr : Find(NameOf(number));
    return dialog && std::ranges::count(g_radio.queue, dialog, &Playing::dialog) > 0;
}

bool dlgmgr_IsFinished(int32_t number) {
    const Dialog* dialog = g_radio.started.empty() ? nullptr : Find(NameOf(number));
    return dialog && std::ranges::count(g_radio.started, dialog->name) > 0 && !dlgmgr_IsQueued(number);
}

// audio/music/player.cpp
#include <algorithm>

#include "audio/mixer/stream.h"
#include "audio/music.h"
#include "audio/music/script.h"
#include "audio/sound_system.h"
#include "core/files/file.h"

namespace {

constexpr uint32_t kPcm8Format = 1;
constexpr uint32_t kLargestBlock = 65535;
constexpr int32_t kFullVolume = 255;

struct BankHeader {
    std::array<uint8_t, 4> magic;
    uint32_t unused, format, unused_too, table, count;
};

struct BankEntry {
    std::array<char, 16> name;
    uint32_t offset;
    int32_t bytes;
    uint32_t block_bytes;
    int32_t values;
};
static_assert(sizeof(BankHeader) == 24 && sizeof(BankEntry) == 32);

struct Bank {
    PlFile file;
    uint32_t format;
    std::vector<BankEntry> entries;  // at least one
    MusicScripts scripts;
};

// What is left of the piece that plays.
struct Piece {
    uint64_t offset = 0;
    int32_t bytes = 0, values = 0;
    int32_t fade_step = 0;  // for each block
    std::vector<uint8_t> block;
};

std::optional<Bank> g_bank;
std::optional<RunningScript> g_script;  // while the music streams
Piece g_piece;
int32_t g_volume = kFullVolume;

template <class Record>
bool ReadRecords(const PlFile& file, uint64_t offset, std::span<Record> records) {
    return file.ReadAt(offset, {reinterpret_cast<uint8_t*>(records.data()), records.size_bytes()}) ==
           records.size_bytes();
}

std::optional<Bank> music_OpenBank(std::string_view bank_file, std::string_view script_file) {
    PlFile file = pl_Open(bank_file, PlMode::kRead);
    BankHeader header;
    if (!ReadRecords(file, 0, std::span(&header, 1)) || AsText(header.magic) != "SBF0") return std::nullopt;
    if (header.count == 0 || header.count > file.Size() / sizeof(BankEntry)) return std::nullopt;
    std::vector<BankEntry> entries(header.count);
    std::optional<MusicScripts> scripts = music_LoadScripts(file_Load(script_file));
    if (!scripts || !ReadRecords(file, header.table, std::span(entries))) return std::nullopt;
    return Bank{std::move(file), header.format, std::move(entries), std::move(*scripts)};
}

// What a cut file lacks is silence.
void QueueBlock() {
    const ByteSpan block = ByteSpan(g_piece.block).first(g_bank->file.ReadAt(g_piece.offset, g_piece.block));
    snd_SetStreamVolume((music_PieceVolume.current >> 16) * g_volume >> 8);
    if (g_bank->format != kPcm8Format)
        return mix_QueueStreamAdpcm(block, std::min(g_piece.values, kMostAdpcmBlockValues));
    ByteReader in(block);
    const uint32_t byte_count = in.U32(), shifts = in.U32();
    mix_QueueStreamPcm8(in.Take(in.Left()), byte_count, shifts);
}

// True when the stream is full.
bool music_Pump() {
    if (g_piece.bytes <= 0) {
        music_RunScript(*g_script, 0);
        return false;
    }
    if (mix_StreamPending() >= kFullStream) return true;
    QueueBlock();
    g_piece.offset += g_piece.block.size();
    g_piece.bytes -= static_cast<int32_t>(g_piece.block.size());
    g_piece.values = std::max(g_piece.values, kMostAdpcmBlockValues) - kMostAdpcmBlockValues;
    music_PieceVolume.current = std::clamp(music_PieceVolume.current + g_piece.fade_step, 0, kFullVolume << 16);
    return false;
}

std::span<int32_t> Variables() {
    return g_script ? std::span(g_script->data).first(g_script->script->variable_bytes / 4) : std::span<int32_t>{};
}

}  // namespace

bool music_Play(std::string_view bank_file, std::string_view script_file, std::string_view script_name) {
    music_Close();
    if (sfx_SoundOn) g_bank = music_OpenBank(bank_file, script_file);
    if (!g_bank) return false;
    g_script = music_StartScript(g_bank->scripts, script_name);
    g_piece = {};
    g_volume = kFullVolume;
    music_PieceVolume = {kFullVolume << 16, kFullVolume << 16};
    mix_StopStream();
    return true;
}

void music_Update() {
    for (int pumps = 0; g_script && pumps < kFullStream; ++pumps) {
        if (music_Pump()) return;
    }
}

void music_Stop() {
    if (g_script) mix_StopStream();
    g_script.reset();
}

void music_Close() {
    music_Stop();
    g_bank.reset();
}

bool music_PlayPiece(int number) {
    if (!g_script) return true;
    if (number < 0 || number >= std::ssize(g_bank->entries)) return false;
    mix_StopStream();
    music_StartEntry(number);
    return true;
}

void music_SetVolume(int32_t volume) { g_volume = std::clamp(volume, 0, kFullVolume); }

void music_StartEntry(uint32_t index) {
    g_piece = {};
    if (!g_bank) return;
    const BankEntry& entry = g_bank->entries[index < g_bank->entries.size() ? index : 0];
    if (entry.block_bytes == 0 || entry.block_bytes > kLargestBlock) return;
    const int32_t blocks = std::max(entry.bytes / static_cast<int32_t>(entry.block_bytes), 1);
    g_piece = {entry.offset, entry.bytes, entry.values, (music_PieceVolume.target - music_PieceVolume.current) / blocks,
               std::vector<uint8_t>(entry.block_bytes)};
}

void music_EndEntry() { g_piece.bytes = 0; }

void music_SetVar(int number, int32_t value) {
    if (int32_t* variable = music_GetVarPtr(number)) *variable = value;
}

int32_t music_GetVar(int number) {
    const int32_t* variable = music_GetVarPtr(number);
    return variable ? *variable : 0;
}

int32_t* music_GetVarPtr(int number) {
    return number >= 0 && number < std::ssize(Variables()) ? &Variables()[number] : nullptr;
}

void music_PostEvent(int32_t value) {
    if (g_script) music_RunScript(*g_script, static_cast<uint8_t>(value));
}

MusicState music_SaveState() {
    MusicState state;
    if (!g_script) return state;
    state.variable_count = std::min(Variables().size(), state.variables.size());
    std::ranges::copy(Variables().first(state.variable_count), state.variables.begin());
    state.position = g_script->position;
    state.label = g_script->label;
    return state;
}

void music_RestoreState(const MusicState& state) {
    if (!g_script || state.size != sizeof state) return;
    const MusicScript& script = *g_script->script;
    std::copy_n(state.variables.begin(),
                std::min<size_t>({state.variable_count, state.variables.size(), Variables().size()}),
                Variables().begin());
    const bool inside = state.position >= script.code && state.position < g_script->Bytes().size() &&
                        state.label < script.labels.size();
    g_script->label = inside ? state.label : script.start_label;
    g_script->position = inside ? state.position : script.labels[script.start_label];
}

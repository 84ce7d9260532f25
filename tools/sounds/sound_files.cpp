// tools/sounds/sound_files.cpp
#include "tools/sounds/sound_files.h"

#include <cmath>
#include <stdexcept>

namespace {

constexpr uint32_t kBankMagic = 0x4C574631;
constexpr size_t kMostParts = 8;
constexpr size_t kBlockPairs = 2048, kBlockBytes = 8 + 2 * kBlockPairs;

uint32_t Fixed(float value) { return static_cast<uint32_t>(std::lround(value * 65536)); }

// A count is written elsewhere; these are the eight offsets.
void WriteOffsets(ByteWriter& out, const std::vector<size_t>& offsets) {
    if (offsets.size() > kMostParts) throw std::runtime_error("a sound has more than eight layers or takes");
    for (const size_t offset : offsets) out.U32(offset);
    out.Zeros(4 * (kMostParts - offsets.size()));
}

size_t WriteLayer(ByteWriter& out, const LayerPlan& layer, const std::vector<std::string>& files) {
    std::vector<size_t> members;
    for (const std::string& file : layer.files) {
        members.push_back(out.Size());
        out.U32(std::ranges::find(files, file) - files.begin());
        for (const uint32_t field : {Fixed(layer.pitch), 0u, uint32_t(layer.volume), 255u, 0u, 0u}) out.U32(field);
    }
    const size_t start = out.Size();
    for (const int field : {int(members.size()), 0, layer.far_range, layer.near_range}) out.U16(field);
    out.U32(layer.flags);
    out.Zeros(4);
    WriteOffsets(out, members);
    return start;
}

// Its layers go into the file at once.
void WriteSet(ByteWriter& record, ByteWriter& out, const SetPlan& set, const std::vector<std::string>& files) {
    std::vector<size_t> layers;
    for (const LayerPlan& layer : set.layers) layers.push_back(WriteLayer(out, layer, files));
    record.Zeros(4);
    record.Text(set.name, 24);
    for (const uint32_t field : {Fixed(set.pitch), Fixed(set.pitch_range), uint32_t(layers.size())}) record.U32(field);
    WriteOffsets(record, layers);
    record.U32(set.range);
    record.Zeros(4);
}

// A quiet block is stored louder and played attenuated, which keeps its eight bits busy.
int Headroom(std::span<const float> values) {
    float peak = 0;
    for (const float value : values) peak = std::max(peak, std::abs(value));
    int shift = 0;
    while (shift < 7 && peak * (2 << shift) < 1) ++shift;
    return shift;
}

void WriteMusicBlock(ByteWriter& out, std::span<const float> left, std::span<const float> right) {
    const int shifts[] = {Headroom(left), Headroom(right)};
    const auto stored = [](float value, int shift) { return 128 + std::lround(value * (127 << shift)); };
    out.U32(2 * left.size());
    out.U32(shifts[0] | shifts[1] << 8);
    for (size_t i = 0; i < left.size(); ++i) {
        out.bytes.push_back(stored(left[i], shifts[0]));
        out.bytes.push_back(stored(right[i], shifts[1]));
    }
    out.Zeros(2 * (kBlockPairs - left.size()));
}

}  // namespace

Bytes EncodeWave(const Signal& signal, int rate) {
    ByteWriter out;
    out.Text("RIFF");
    out.U32(36 + 2 * signal.size());
    out.Text("WAVEfmt ");
    for (const int field : {16, 1 | 1 << 16, rate, 2 * rate, 2 | 16 << 16}) out.U32(field);
    out.Text("data");
    out.U32(2 * signal.size());
    for (const float value : signal) out.U16(std::lround(value * 32767));
    return out.bytes;
}

Bytes EncodeSoundBank(const std::vector<SetPlan>& sets, std::vector<std::string> files) {
    for (const SetPlan& set : sets) {
        for (const LayerPlan& layer : set.layers) files.insert(files.end(), layer.files.begin(), layer.files.end());
    }
    std::ranges::sort(files);
    files.erase(std::unique(files.begin(), files.end()), files.end());

    ByteWriter out, records;
    for (const uint32_t field : {24u, kBankMagic, uint32_t(files.size()), 0u, 0u, 0u}) out.U32(field);
    for (const std::string& file : files) out.Text(file.substr(0, file.rfind('.')), 52);
    for (const SetPlan& set : sets) WriteSet(records, out, set, files);

    out.PatchU32(16, out.Size());
    for (const size_t field : {size_t{12}, sets.size(), out.Size() + 12}) out.U32(field);
    out.Append(records.bytes);
    out.PatchU32(20, out.Size());
    for (const std::string& file : files) out.Text(file, 256);
    return out.bytes;
}

MadeBank ReadSoundBank(ByteSpan bank) {
    ByteReader in(bank);
    in.Skip(8);
    const uint32_t files = in.U32();
    in.Skip(4);
    const uint32_t sets_at = in.U32(), files_at = in.U32();
    in.Seek(sets_at + 4);
    MadeBank contents = {in.U32()};
    in.Seek(files_at);
    while (contents.files.size() < files) contents.files.emplace_back(in.Text(256));
    return contents;
}

Bytes EncodeMusicBank(const std::vector<MusicPiece>& pieces) {
    ByteWriter out, table;
    out.Text("SBF0");
    for (const uint32_t field : {0u, 1u, 0u, 0u, uint32_t(pieces.size())}) out.U32(field);
    for (const MusicPiece& piece : pieces) {
        const size_t start = out.Size();
        for (size_t at = 0; at < piece.left.size(); at += kBlockPairs) {
            const size_t pairs = std::min(kBlockPairs, piece.left.size() - at);
            WriteMusicBlock(out, std::span(piece.left).subspan(at, pairs), std::span(piece.right).subspan(at, pairs));
        }
        table.Text(piece.name, 16);
        for (const size_t field : {start, out.Size() - start, kBlockBytes, piece.left.size()}) table.U32(field);
    }
    out.PatchU32(16, out.Size());
    out.Append(table.bytes);
    return out.bytes;
}

// audio/music/script_file.cpp
#include <algorithm>

#include "audio/music/script.h"
#include "core/text/strings.h"

namespace {

constexpr uint32_t kLargestArea = 0x10000;
constexpr uint32_t kMostScripts = 256;
constexpr uint32_t kNumbersInAByte = 256;  // the code names labels, constants and natives by a byte

// Marks the reader as overrun when the table or a place in it lies outside.
std::vector<uint32_t> ReadPlaces(ByteReader& in, uint32_t table, uint32_t count) {
    std::vector<uint32_t> places;
    if (count != 0) in.Seek(table);
    for (uint32_t i = 0; i < count && in.Ok(); ++i) places.push_back(in.U32());
    for (const uint32_t place : places) in.Seek(place);
    return places;
}

std::optional<MusicScript> ReadScript(ByteSpan file, size_t start) {
    ByteReader in(file.subspan(start));
    in.Skip(8);
    MusicScript script = {
        .name = std::string(in.Text(16)), .start = start, .variable_bytes = in.U32(), .local_bytes = in.U32()};
    script.code = in.U32();
    const uint32_t labels = in.U32(), label_count = in.U32();
    script.start_label = in.U32();
    const uint32_t constants = in.U32(), constant_count = in.U32();
    in.Skip(4);
    script.parameters = in.U32();
    script.handler = in.U32();

    script.labels = ReadPlaces(in, labels, label_count);
    script.constants = ReadPlaces(in, constants, std::min(constant_count, kNumbersInAByte));
    in.Seek(std::max(script.code, script.handler));
    const bool fits = std::max({script.variable_bytes, script.local_bytes, script.parameters}) <= kLargestArea;
    if (!in.Ok() || !fits || script.start_label >= script.labels.size()) return std::nullopt;
    return script;
}

}  // namespace

std::optional<MusicScripts> music_LoadScripts(ByteSpan file) {
    ByteReader in(file);
    if (in.Text(4) != "SCR0") return std::nullopt;
    in.Skip(4);
    const uint32_t script_count = in.U32(), script_table = in.U32(), native_count = in.U32(), native_names = in.U32();
    const std::vector<uint32_t> starts = ReadPlaces(in, script_table, script_count);

    MusicScripts loaded = {.file = {file.begin(), file.end()}};
    if (native_count != 0) in.Seek(native_names);
    for (uint32_t i = 0; i < std::min(native_count, kNumbersInAByte); ++i) {
        const size_t length = in.U8();
        loaded.natives.emplace_back(in.Text(length - 1));
    }
    if (!in.Ok() || starts.empty() || starts.size() > kMostScripts) return std::nullopt;

    for (const uint32_t start : starts) {
        std::optional<MusicScript> script = ReadScript(file, start);
        if (!script) return std::nullopt;
        loaded.scripts.push_back(std::move(*script));
    }
    return loaded;
}

RunningScript music_StartScript(const MusicScripts& scripts, std::string_view name) {
    const auto named = std::ranges::find_if(scripts.scripts,
                                            [&](const MusicScript& each) { return str_EqualNoCase(each.name, name); });
    const MusicScript& script = named != scripts.scripts.end() ? *named : scripts.scripts.front();
    return {&scripts, &script, std::vector<int32_t>((script.variable_bytes + script.local_bytes + 3) / 4),
            script.labels[script.start_label], script.start_label};
}

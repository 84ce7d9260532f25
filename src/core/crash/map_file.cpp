// core/crash/map_file.cpp
#include "core/crash/map_file.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

#include "core/text/strings.h"
#include "platform/crash.h"

namespace {

// A symbol's line has five words at most; of a longer line only the count matters.
struct MapLine {
    // Views into the text being parsed, so they last only as long as it does.
    std::array<std::string_view, 5> words;
    size_t count = 0;
};

// Cuts the first line off the text, without its LF or CR LF. A last line with no line end is taken
// too, which leaves the text empty.
std::span<char> TakeLine(std::span<char>& text) {
    std::span<char> line(text.begin(), std::ranges::find(text, '\n'));
    text = text.subspan(std::min(line.size() + 1, text.size()));
    if (!line.empty() && line.back() == '\r') line = line.first(line.size() - 1);
    return line;
}

// Closes up the word where it stands, over the quotes that it drops.
std::string_view TakeWord(std::span<char>& line) {
    // `kept` never passes `read`, so no unread character is overwritten. From "a b"c d the word is
    // a bc, and d is left; an unclosed quote runs to the end of the line.
    size_t read = 0, kept = 0;
    for (bool quoted = false; read < line.size() && (quoted || line[read] != ' '); ++read) {
        if (line[read] == '"')
            quoted = !quoted;
        else
            line[kept++] = line[read];
    }
    const std::string_view word(line.data(), kept);
    line = line.subspan(std::min(read + 1, line.size()));
    return word;
}

MapLine SplitLine(std::span<char> line) {
    MapLine split;
    while (!line.empty()) {
        const std::string_view word = TakeWord(line);
        // Several spaces in a row give empty words, which must not count, or the columns would
        // shift.
        if (word.empty()) continue;
        if (split.count < split.words.size()) split.words[split.count] = word;
        ++split.count;
    }
    return split;
}

// The first word needs a colon; then come name and address, and the object is last. A fourth word
// of five is ignored.
std::optional<MapSymbol> SymbolOf(const MapLine& line) {
    if ((line.count != 4 && line.count != 5) || line.words[0].find(':') == std::string_view::npos) return std::nullopt;
    MapSymbol symbol = {.name = line.words[1], .object = line.words[line.count - 1]};
    const std::string_view address = line.words[2];
    // The digits must have no 0x before them: from_chars would stop at the x and read 0.
    std::from_chars(address.data(), address.data() + address.size(), symbol.address, 16);
    return symbol;
}

}  // namespace

std::string map_MapFileName(std::string_view program_path) {
    // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole path is the name.
    // Only the name is put in lower case, not the folder.
    const size_t name_start = program_path.rfind('/') + 1;
    const std::string name = str_LowerCopy(sys_ChangeExt(FileExt("map"), program_path.substr(name_start)));
    return std::string(program_path.substr(0, name_start)) + name;
}

// Alters the text, and the symbols point into it, so it must outlive them. Lines before the
// "Address" heading are passed over, and symbols beyond the room are dropped.
std::span<MapSymbol> map_ParseText(std::span<char> text, std::span<MapSymbol> room) {
    size_t count = 0;
    for (bool past_header = false; !text.empty() && count < room.size();) {
        const MapLine line = SplitLine(TakeLine(text));
        if (line.count >= 2 && str_EqualNoCase(line.words[0], "Address")) past_header = true;
        if (const std::optional<MapSymbol> symbol = SymbolOf(line); symbol && past_header) room[count++] = *symbol;
    }
    // A stable sort would allocate; where the names lie in the text tells their order as well.
    std::ranges::sort(room.first(count), {}, [](const MapSymbol& s) { return std::pair(s.address, s.name.data()); });
    return room.first(count);
}

std::span<MapSymbol> map_ReadFile(const char* path) {
    const std::span<char> text = pl_FaultReadFile(path);
    // A line gives one symbol at most, and the last may lack its line feed: 3 line feeds need room
    // for 4.
    const std::span<std::byte> room = pl_FaultMemory((std::ranges::count(text, '\n') + 1) * sizeof(MapSymbol));
    return map_ParseText(text, {reinterpret_cast<MapSymbol*>(room.data()), room.size() / sizeof(MapSymbol)});
}

const MapSymbol* map_FindSymbol(std::span<const MapSymbol> symbols, uint64_t address) {
    const auto above = std::ranges::upper_bound(symbols, address, {}, &MapSymbol::address);
    if (above == symbols.begin()) return nullptr;
    // Goes back to the first symbol of that address. With symbols at 10, 20, 20 and 30, address 25
    // gives the first 20. Both searches need the order that map_ParseText made.
    return &*std::ranges::lower_bound(symbols, above[-1].address, {}, &MapSymbol::address);
}

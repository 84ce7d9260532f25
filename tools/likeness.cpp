// tools/likeness.cpp
#include "tools/likeness.h"

#include <algorithm>
#include <iomanip>
#include <map>
#include <span>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "tools/text_source.h"

namespace {

struct Line {
    std::string text, keyword, value;
    size_t indent;
};

using Lines = std::span<const Line>;

std::vector<Line> LinesOf(std::string_view text) {
    std::vector<Line> lines;
    std::istringstream in{std::string(text)};
    for (std::string row; std::getline(in, row);) {
        Line& line = lines.emplace_back(row, "", "", IndentOf(row));
        std::istringstream(row) >> line.keyword >> std::quoted(line.value);
    }
    return lines;
}

bool IsOuter(const Line& line) { return line.indent == 0 && !line.keyword.empty() && !line.keyword.starts_with(';'); }

// The lines between the outer ones that stand around lines[at].
Lines BlockAround(Lines lines, size_t at) {
    size_t first = at;
    while (first > 0 && !IsOuter(lines[first - 1])) --first;
    return {lines.begin() + first, std::find_if(lines.begin() + at, lines.end(), IsOuter)};
}

Lines BlockNamed(Lines lines, const std::string& name) {
    const auto head =
        std::ranges::find_if(lines, [&](const Line& line) { return IsOuter(line) && line.value == name; });
    if (head == lines.end()) throw std::runtime_error("like " + name + ": nothing has that name");
    return BlockAround(lines, head - lines.begin() + 1);
}

// A line, with those that stand further in after it, up to its own "end".
Lines WithInnerBlock(Lines block, size_t at) {
    const size_t indent = block[at].indent;
    const auto after = block.begin() + at + 1;
    if (after == block.end() || after->keyword.empty() || after->indent <= indent) return block.subspan(at, 1);
    const auto end =
        std::find_if(after, block.end(), [&](const Line& l) { return !l.keyword.empty() && l.indent <= indent; });
    return {block.begin() + at, end == block.end() ? end : end + 1};
}

std::string Likeness(Lines lines, size_t at) {
    const Line& like = lines[at];
    const Lines own = BlockAround(lines, at), model = BlockNamed(lines, like.value);
    std::string text;
    for (size_t next = 0; next < model.size();) {
        const Lines part = WithInnerBlock(model, next);
        const Line& first = part.front();
        if (first.keyword == "like") throw std::runtime_error("like " + like.value + ": that is itself like another");
        const bool replaced = std::ranges::any_of(own, [&](const Line& line) {
            return line.indent == first.indent && line.keyword == first.keyword &&
                   (part.size() == 1 || line.value == first.value);
        });
        if (!replaced) {
            for (const Line& line : part) text += line.text + '\n';
        }
        next += part.size();
    }
    return text;
}

// Of two things with one number the game finds the first: a saved game would hand out the other weapon.
void CheckNumbers(Lines lines) {
    std::map<std::string, std::string> owners;  // by keyword and number
    std::string owner;
    for (const Line& line : lines) {
        if (IsOuter(line)) owner = line.value;
        if (line.keyword != "id" && line.keyword != "statid") continue;
        const auto& [first, is_new] = owners.emplace(line.keyword + ' ' + line.value, owner);
        if (!is_new && first->second != owner)  // a thing may be defined anew
            throw std::runtime_error(first->first + " belongs to both " + first->second + " and " + owner);
    }
}

}  // namespace

std::string WithLikenessesWrittenOut(std::string_view text) {
    const std::vector<Line> lines = LinesOf(text);
    std::string whole;
    for (size_t at = 0; at < lines.size(); ++at)
        whole += lines[at].keyword == "like" ? Likeness(lines, at) : lines[at].text + '\n';
    CheckNumbers(LinesOf(whole));
    return whole;
}

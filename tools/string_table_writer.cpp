// tools/string_table_writer.cpp
#include "tools/string_table_writer.h"

#include <sstream>
#include <stdexcept>

#include "core/text/strings.h"
#include "platform/code_page.h"

namespace {

template <class Named>
Named* FindByName(std::vector<Named>& list, std::string_view name) {
    const auto found = std::ranges::find_if(
        list, [&](const Named& each) { return std::ranges::equal(each.name, name, {}, str_UpperChar, str_UpperChar); });
    return found == list.end() ? nullptr : &*found;
}

std::string Unescape(std::string_view written) {
    constexpr std::string_view kLetters = "nrts\\";
    constexpr std::string_view kMeanings = "\n\r\t \\";
    std::string text;
    for (size_t i = 0; i < written.size(); ++i) {
        if (written[i] != '\\') {
            text += written[i];
            continue;
        }
        const size_t escape = ++i < written.size() ? kLetters.find(written[i]) : std::string_view::npos;
        if (escape == std::string_view::npos) throw std::runtime_error("unknown escape");
        text += kMeanings[escape];
    }
    return text;
}

StringGroup& OpenGroup(std::vector<StringGroup>& groups, std::string_view line) {
    if (!line.ends_with(']')) throw std::runtime_error("\"]\" is missing");
    const std::string name(line.substr(1, line.size() - 2));
    StringGroup* group = FindByName(groups, name);
    return group ? *group : groups.emplace_back(StringGroup{name});
}

void AddItem(StringGroup* group, std::string_view line) {
    const bool escaped = line.starts_with('\\');
    line.remove_prefix(escaped);
    const size_t equals = line.find('=', escaped);
    if (equals == 0 || equals == std::string_view::npos) throw std::runtime_error("neither [group] nor item=text");
    if (!group) throw std::runtime_error("an item before the first group");
    const std::string name(line.substr(0, equals));
    if (FindByName(group->items, name)) throw std::runtime_error(name + " is in [" + group->name + "] already");
    group->items.push_back({name, Unescape(line.substr(equals + 1))});
}

void WriteTerminated(ByteWriter& out, std::string_view text) {
    out.Text(text);
    out.U8(0);
}

Bytes GroupTable(const std::vector<StringGroup>& groups) {
    ByteWriter names;
    for (const StringGroup& group : groups) WriteTerminated(names, group.name);

    ByteWriter out;
    out.U32(groups.size());
    const size_t records_size = 8 * groups.size();
    for (const StringGroup& group : groups) {
        out.U32(records_size + names.Size());
        out.U32(group.items.size());
        for (const StringItem& item : group.items) WriteTerminated(names, item.name);
    }
    out.Append(names.bytes);
    return std::move(out.bytes);
}

}  // namespace

std::vector<StringGroup> ParseStringSource(std::string_view source) {
    std::vector<StringGroup> groups;
    StringGroup* group = nullptr;
    std::istringstream lines{pl_FromUtf8(source)};
    int line_number = 1;
    for (std::string line; std::getline(lines, line); ++line_number) {
        try {
            if (line.starts_with('[')) {
                group = &OpenGroup(groups, line);
            } else if (!line.empty() && !line.starts_with(';')) {
                AddItem(group, line);
            }
        } catch (const std::runtime_error& error) {
            throw std::runtime_error("line " + std::to_string(line_number) + ": " + error.what());
        }
    }
    return groups;
}

Bytes EncodeStringTable(const std::vector<StringGroup>& groups) {
    constexpr size_t kHeaderSize = 16;
    constexpr size_t kEntrySize = 16;
    ByteWriter entries;
    ByteWriter texts;
    for (const StringGroup& group : groups) {
        for (const StringItem& item : group.items) {
            entries.U32(texts.Size());
            entries.Align(kEntrySize);
            WriteTerminated(texts, item.text);
        }
    }

    ByteWriter out;
    out.U32(0);
    out.U32(kHeaderSize + entries.Size() + texts.Size());
    out.U32(0);
    out.U32(entries.Size() / kEntrySize);
    out.Append(entries.bytes);
    out.Append(texts.bytes);
    out.Append(GroupTable(groups));
    return std::move(out.bytes);
}

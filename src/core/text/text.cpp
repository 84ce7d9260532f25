// core/text/text.cpp
//
// A table's file: 16 bytes of header, 16 for each entry (the first four are the offset of its text), the texts, and
// the group table: a count, for each group the offset of its item names and their number, the groups' names, and the
// item names of one group after the other.
#include "core/text/text.h"

#include <algorithm>
#include <span>

#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/files/file.h"
#include "core/text/strings.h"

namespace {

constexpr size_t kEntrySize = 16;
constexpr size_t kGroupSize = 8;

std::unique_ptr<TextTable> g_override;

bool ReadTexts(TextTable& table, ByteReader& in) {
    const size_t count = in.U32();
    if (count > in.Left() / kEntrySize) return false;
    const std::string_view file = AsText(table.file);
    const size_t texts_start = in.Offset() + count * kEntrySize;
    const size_t terminated_end = file.rfind('\0') + 1;  // a text that starts before this also ends

    table.entries.resize(count);
    for (TextEntry& entry : table.entries) {
        const size_t start = texts_start + ByteReader(in.Take(kEntrySize)).U32();
        if (start >= terminated_end) return false;
        entry.text = &file[start];
    }
    return in.Ok();
}

// Items beyond the last entry have no text, and are left out.
void ReadItemNames(TextTable& table, TextGroup& group, size_t item_count, ByteReader& names) {
    for (size_t i = 0; i < item_count && names.Ok(); ++i) {
        const std::string_view item = names.TerminatedText();
        if (group.first_entry + i < table.entries.size())
            table.entries[group.first_entry + group.entry_count++].item = item;
    }
}

bool ReadGroups(TextTable& table, ByteReader& in) {
    const size_t count = in.U32();
    if (count > in.Left() / kGroupSize) return false;
    const size_t lists_base = in.Offset();
    ByteReader records(in.Take(count * kGroupSize));
    table.groups.resize(count);
    for (TextGroup& group : table.groups) group.name = in.TerminatedText();

    size_t next_entry = 0;
    for (TextGroup& group : table.groups) {
        const size_t list = lists_base + records.U32();
        const size_t item_count = records.U32();
        if (item_count == 0) continue;
        if (list < in.Offset()) return false;  // the lists follow each other
        in.Seek(list);
        group.first_entry = next_entry;
        ReadItemNames(table, group, item_count, in);
        next_entry += group.entry_count;
    }
    return in.Ok();
}

bool ReadIndex(TextTable& table) {
    ByteReader in(table.file);
    in.Skip(4);
    const uint32_t group_table = in.U32();
    in.Skip(4);
    if (!ReadTexts(table, in)) return false;
    in.Seek(group_table);
    return ReadGroups(table, in);
}

const char* FindInGroup(const TextTable& table, const TextGroup& group, std::string_view item) {
    for (const TextEntry& entry : std::span(table.entries).subspan(group.first_entry, group.entry_count)) {
        if (str_EqualNoCase(entry.item, item)) return entry.text;
    }
    return nullptr;
}

const char* FindInAnyGroup(const TextTable* table, std::string_view item) {
    if (!table) return nullptr;
    for (const TextGroup& group : table->groups) {
        if (const char* text = FindInGroup(*table, group, item)) return text;
    }
    return nullptr;
}

}  // namespace

std::unique_ptr<TextTable> text_LoadResource(std::string_view name, uint32_t owner) {
    auto table = std::make_unique<TextTable>();
    table->file = file_Load(name);
    if (!table->file) return nullptr;
    if (!ReadIndex(*table)) {
        sys_ReportError("%s is refused as a string table: its names or texts lie outside the file",
                        std::string(name).c_str());
        return nullptr;
    }
    mem_SetName(table->file.data(), "TEXTMGR Resource");
    mem_SetOwner(table->file.data(), owner);
    return table;
}

std::unique_ptr<TextTable> text_LoadResourceKeep(std::string_view name) {
    return text_LoadResource(name, kMemOwnerNobody);
}

bool text_LoadOverride(std::string_view name) {
    g_override.reset();
    if (!name.empty()) g_override = text_LoadResourceKeep(name);
    return g_override != nullptr;
}

const char* text_Find(const TextTable* table, std::string_view group, std::string_view item) {
    const char* text = text_FindOwn(g_override.get(), group, item);
    return text ? text : text_FindOwn(table, group, item);
}

const char* text_FindItem(const TextTable* table, std::string_view item) {
    const char* text = FindInAnyGroup(g_override.get(), item);
    return text ? text : FindInAnyGroup(table, item);
}

const char* text_FindOwn(const TextTable* table, std::string_view group, std::string_view item) {
    if (!table) return nullptr;
    const auto found =
        std::ranges::find_if(table->groups, [&](const TextGroup& each) { return str_EqualNoCase(each.name, group); });
    return found == table->groups.end() ? nullptr : FindInGroup(*table, *found, item);
}

const char* text_GetEntry(const TextTable* table, size_t index) {
    return table && index < table->entries.size() ? table->entries[index].text : nullptr;
}

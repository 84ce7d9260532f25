// core/text/settings_list.cpp
#include "core/text/settings_list.h"

#include <cstring>

#include "core/files/parse.h"
#include "core/text/strings.h"

namespace {

constexpr char kBlanks[] = " \t\n\f\r";
constexpr char kTokenEnds[] = " \t\n\f\r[:],=";

// The next character that is not a blank.
char Peek(const char*& text) {
    text += std::strspn(text, kBlanks);
    return *text;
}

bool Accept(const char*& text, char mark) {
    if (Peek(text) != mark) return false;
    ++text;
    return true;
}

std::string_view TakeToken(const char*& text) {
    Peek(text);
    const std::string_view token(text, std::strcspn(text, kTokenEnds));
    text += token.size();
    return token;
}

void ReadName(const char*& text, std::span<char> field) {
    str_CopyN(field, TakeToken(text));
    str_Upper(field.data());
}

bool ReadSection(const char*& text, SettingsEntry& entry) {
    entry = {};
    ReadName(text, entry.section);
    if (Accept(text, ':')) ReadName(text, entry.subsection);
    return Accept(text, ']');
}

std::string EntryText(const SettingsEntry& entry, const SettingsEntry* previous) {
    std::string text;
    if (!previous || !str_Equal(entry.section, previous->section) ||
        !str_Equal(entry.subsection, previous->subsection)) {
        text.append("[")
            .append(entry.section)
            .append(*entry.subsection ? ":" : "")
            .append(entry.subsection)
            .append("]");
    }
    text += entry.name;
    if (entry.value) text.append("=").append(std::to_string(entry.value));
    return text;
}

bool AppendWhole(std::span<char> field, std::string_view piece) {
    return std::strlen(field.data()) + piece.size() < field.size() && str_CatN(field, piece);
}

}  // namespace

bool settings_Read(SettingsList& list, const char* text) {
    list.count = 0;
    SettingsEntry entry{};
    while (text && Peek(text)) {
        if (Accept(text, '[') && !ReadSection(text, entry)) return false;
        ReadName(text, entry.name);
        entry.value = Accept(text, '=') ? parse_Int(TakeToken(text)) : 0;
        if (list.count == list.room.size()) return false;
        list.room[list.count++] = entry;
        if (!Accept(text, ',') && *text != '[' && *text != '\0') return false;
    }
    return true;
}

bool settings_Write(const SettingsList& list, std::span<char> field) {
    if (field.empty()) return false;
    field[0] = '\0';
    for (size_t i = 0; i < list.count; ++i) {
        if (i > 0 && !AppendWhole(field, ",")) return false;
        if (!AppendWhole(field, EntryText(list.room[i], i > 0 ? &list.room[i - 1] : nullptr))) return false;
    }
    return true;
}

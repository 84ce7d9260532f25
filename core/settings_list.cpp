// core/settings_list.cpp
#include "core/settings_list.h"

#include <cstdlib>
#include <cstring>

#include "core/strings.h"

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

void ReadName(const char*& text, std::span<char> field) {
    Peek(text);
    const size_t length = std::strcspn(text, kTokenEnds);
    str_CopyN(field, {text, length});
    str_Upper(field.data());
    text += length;
}

// A value ends with its digits, so that whatever sticks to them is noticed. A word without digits is 0.
int32_t ReadValue(const char*& text) {
    Peek(text);
    char* end;
    const long value = std::strtol(text, &end, 10);
    text = end != text ? end : text + std::strcspn(text, kTokenEnds);
    return static_cast<int32_t>(value);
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
        entry.value = Accept(text, '=') ? ReadValue(text) : 0;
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

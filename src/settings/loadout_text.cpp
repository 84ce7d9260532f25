// settings/loadout_text.cpp
#include "settings/loadout_text.h"

#include <algorithm>

#include "core/byte_reader.h"
#include "core/files/parse.h"

std::vector<LoadoutItem> loadout_Read(std::span<const char> text) {
    ByteReader in(AsBytes({text.data(), text.size()}));
    const auto number = [&] {
        const std::string_view field = in.TerminatedText();
        return field.empty() ? kLoadoutDefault : parse_Int(field);
    };
    std::vector<LoadoutItem> items;
    for (std::string_view name = in.TerminatedText(); !name.empty(); name = in.TerminatedText()) {
        items.push_back({std::string(name), number(), number(), number()});
    }
    return items;
}

LoadoutText loadout_Write(std::span<const LoadoutItem> items) {
    LoadoutText text = {};
    size_t size = 0;
    for (const LoadoutItem& item : items) {
        std::string entry = item.weapon + '\0';
        for (const int32_t value : {item.clips, item.second_clips, item.ammo_type})
            entry += std::to_string(value) + '\0';
        if (item.weapon.empty() || size + entry.size() >= text.chars.size()) continue;
        std::ranges::copy(entry, text.chars.begin() + size);
        size += entry.size();
    }
    return text;
}

// mission/loadout.cpp
#include "mission/loadout.h"

#include <algorithm>
#include <vector>

#include "core/files/parse.h"
#include "core/text/strings.h"
#include "session/game_record.h"
#include "settings/weapon_list.h"

namespace {

// Up to the empty text, or the end.
std::vector<std::string_view> TextsOf(std::string_view list) {
    std::vector<std::string_view> texts;
    while (!list.empty() && list.front() != '\0') {
        texts.push_back(list.substr(0, list.find('\0')));
        list.remove_prefix(std::min(texts.back().size() + 1, list.size()));
    }
    return texts;
}

bool IsName(std::string_view text) {
    const auto is_letter = [](char c) { return str_LowerChar(c) != str_UpperChar(c); };
    return parse_Int(text) == 0 && std::ranges::any_of(text, is_letter);
}

bool IsUnavailable(const LoadoutItem& item) {
    const std::optional<int> row = wpndef_FindByName(item.weapon);
    return !row || GameRecord.weapon_availability[*row] == kWeaponNever;
}

}  // namespace

std::string loadout_Normalise(std::string_view list) {
    const std::vector<std::string_view> texts = TextsOf(list.substr(0, kMaxLoadoutBytes));
    std::string whole;
    for (size_t at = 0; at < texts.size();) {
        std::string entry;
        for (int field = 0; field < 4; ++field) {
            const bool missing = at == texts.size() || (field == 3 && IsName(texts[at]));
            entry.append(missing ? "-1" : texts[at++]).push_back('\0');
        }
        if (whole.size() + entry.size() >= kMaxLoadoutBytes) break;
        whole += entry;
    }
    return whole.empty() ? whole : whole + '\0';
}

int loadout_AllowedClass(int char_class) {
    int allowed = char_class;
    for (int tries = 0; tries <= kClassEngineer - kClassMedic; ++tries) {
        if (GameRecord.class_mask >> allowed & 1) return allowed;
        allowed = allowed < kClassMedic || allowed >= kClassEngineer ? kClassMedic : allowed + 1;
    }
    return char_class;
}

void loadout_Filter(std::string_view list) {
    std::vector<LoadoutItem> items = loadout_Read(std::span(list));
    std::erase_if(items, IsUnavailable);
    if (items.empty()) items.push_back({"WPN_KNIFE"});
    GameRecord.loadout = loadout_Write(items);
}

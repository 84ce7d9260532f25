// settings/weapon_list.cpp
#include "settings/weapon_list.h"

#include <algorithm>
#include <vector>

#include "core/byte_reader.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "session/game_text.h"
#include "settings/game_cfg.h"

namespace {

// Turns "weapon.def" into a table of rows for the menus and answers questions about them.
// wpndef_Load passes each line to a Reader, which opens a row at "weapon", fills it through
// kKeywords and adds it to g_rows at its "end". The order of the rows carries meaning: variants
// stand right behind their weapon, and availability goes by row number. Loading again replaces the
// table, which ends earlier spans from wpndef_Rows.
constexpr size_t kNameLength = 31;

std::vector<LoadoutWeapon> g_rows;

// A copy, since the table goes when the expansion changes.
std::string Description(const ParseTokens& line) {
    const char* text = text_Find(GameTexts.menu.get(), "WepDes", line.Word(1));
    return text ? text : "";
}

// The place of the line's value among the words; -1 for another.
int WordIndex(const ParseTokens& line, std::initializer_list<std::string_view> words, int token = 1) {
    const auto found = std::ranges::find_if(words, [&](std::string_view word) { return line.Is(token, word); });
    return found == words.end() ? -1 : static_cast<int>(found - words.begin());
}

// "secondary" is word 2 of the list, counted from 0, and becomes WeaponClass 2, so the words must
// stay in the order of the enum. Another word leaves the class as it was.
void ReadClass(LoadoutWeapon& weapon, const ParseTokens& line) {
    const int index = WordIndex(line, {"accessory", "primary", "secondary", "grenade"});
    if (index >= 0) weapon.weapon_class = static_cast<WeaponClass>(index);
}

// The colours add up over the line, so one that names red and blue is for both sides.
void ReadTeams(LoadoutWeapon& weapon, const ParseTokens& line) {
    for (int token = 1; token < line.count; ++token) {
        if (WordIndex(line, {"red", "violet"}, token) >= 0) weapon.team_filter.Set(TeamFilter::kRed);
        if (WordIndex(line, {"blue", "yellow"}, token) >= 0) weapon.team_filter.Set(TeamFilter::kBlue);
    }
}

// Bit 0 is the medic and bit 4 the engineer: "sniper engineer" sets 2 and 16. wpndef_MayCarry
// tests the same bits by class number, so the two must keep one order.
void ReadCharacters(LoadoutWeapon& weapon, const ParseTokens& line) {
    for (int token = 1; token < line.count; ++token) {
        const int index = WordIndex(line, {"medic", "sniper", "gunner", "rifleman", "engineer"}, token);
        if (index >= 0) weapon.char_filter.Set(static_cast<CharFilter>(1 << index));
    }
}

void ReadFlags(LoadoutWeapon& weapon, const ParseTokens& line) {
    for (int token = 1; token < line.count; ++token) {
        for (const WeaponFlagName& name : wpn_FlagNames) {
            if (!line.Is(token, name.word)) continue;
            weapon.flags.Set(name.flags);
            weapon.flags2.Set(name.flags2);
        }
    }
}

// of_variants marks the keywords that a variant may set too; for a variant the others are passed
// over, and its fields keep their defaults.
struct Keyword {
    const char* word;
    bool of_variants;
    void (*read)(LoadoutWeapon& w, const ParseTokens& t);
};

constexpr Keyword kKeywords[] = {
    {"clipsize", true, [](auto& w, auto& t) { w.clip_size = t.Int(1); }},
    {"clipweight", true, [](auto& w, auto& t) { w.clip_weight = t.Float(1); }},
    {"maxclips", true, [](auto& w, auto& t) { w.max_clips = t.Int(1); }},
    {"round_type", true, [](auto& w, auto& t) { w.round_type = Description(t); }},
    {"startrounds", true, [](auto& w, auto& t) { w.start_rounds = t.Int(1); }},
    {"loadout_selectable", false, [](auto& w, auto& t) { w.selectable = t.Int(1) != 0; }},
    {"loadout_subclasses", false, [](auto& w, auto& t) { w.subclasses = std::max(t.Int(1), 0); }},
    {"loadout_menu_textid", false, [](auto& w, auto& t) { w.menu_text = Description(t); }},
    {"loadout_menu_ttdesc", false, [](auto& w, auto& t) { w.tooltip = std::string_view(t.Word(1)).substr(0, 63); }},
    {"loadout_menu_icon", false, [](auto& w, auto& t) { w.icon = std::string_view(t.Word(1)).substr(0, 32); }},
    {"weaponweight", false, [](auto& w, auto& t) { w.weapon_weight = t.Float(1); }},
    {"weapon_class", false, ReadClass},
    {"teamfilter", false, ReadTeams},
    {"charfilter", false, ReadCharacters},
    {"flags", false, ReadFlags},
};

struct Reader {
    std::optional<LoadoutWeapon> open;
    bool in_action = false;
    int32_t variants_left = 0;

    // Needs an open row. A weapon with loadout_subclasses 2 sets variants_left to 2, so the next
    // two rows are variants and count it down to 0; the row after them is a weapon again.
    void Close() {
        variants_left = open->is_variant ? variants_left - 1 : open->subclasses;
        if (g_rows.size() < kLoadoutWeapons) g_rows.push_back(*open);
        open.reset();
    }

    void Line(const ParseTokens& line) {
        if (!open) {
            if (!line.Is(0, "weapon")) return;
            open = {.name = std::string(std::string_view(line.Word(1)).substr(0, kNameLength)),
                    .is_variant = variants_left > 0};
        } else if (in_action || line.Is(0, "action")) {
            // An action block has its own "end", which must not close the weapon; its lines are
            // skipped.
            in_action = !line.Is(0, "end");
        } else if (line.Is(0, "end")) {
            Close();
        } else {
            for (const Keyword& keyword : kKeywords) {
                if (line.Is(0, keyword.word) && (keyword.of_variants || !open->is_variant)) keyword.read(*open, line);
            }
        }
    }
};

}  // namespace

void wpndef_Load() {
    // Row 0 is there before the reading starts, so the first weapon gets number 1 and is never a
    // variant.
    g_rows = {{.name = "None"}};
    Reader reader;
    const auto read = [&](const ParseTokens* line, int) {
        if (line) reader.Line(*line);
        return 0;
    };
    ParseASCIIFile("weapon.def", read, kTextSeed);
}

std::span<const LoadoutWeapon> wpndef_Rows() { return g_rows; }

std::optional<int> wpndef_FindByName(std::string_view name) {
    const auto row =
        std::ranges::find_if(g_rows, [&](const LoadoutWeapon& w) { return str_EqualNoCase(w.name, name); });
    return row == g_rows.end() ? std::nullopt : std::optional(static_cast<int>(row - g_rows.begin()));
}

// A class outside medic to engineer skips only the class filter; the weapon must still be
// selectable and fit the side. That test comes first so that no shift by a negative number takes
// place.
bool wpndef_MayCarry(const LoadoutWeapon& weapon, size_t side, int char_class) {
    const int number = char_class - kClassMedic;
    const bool any_class = number < 0 || number > kClassEngineer - kClassMedic;
    return weapon.selectable && (any_class || weapon.char_filter.Has(static_cast<CharFilter>(1 << number))) &&
           weapon.team_filter.Has(side == 0 ? TeamFilter::kBlue : TeamFilter::kRed);
}

std::vector<LoadoutItem> wpndef_StandardIssue(size_t side, int char_class) {
    std::vector<LoadoutItem> items = {{side == 0 ? "WPN_KNIFE" : "WPN_KNIFE2"}};
    if (char_class == kClassMedic) items.push_back({"WPN_MEDPACK"});
    return items;
}

WeaponAvailability wpndef_SetAvailability(std::span<const char> list) {
    WeaponAvailability by_row = cfg_AllOf<kLoadoutWeapons>(kWeaponAlways);
    ByteReader in(AsBytes({list.data(), list.size()}));
    for (std::string_view name = in.TerminatedText(); !name.empty(); name = in.TerminatedText()) {
        // Read before the lookup, so that an unknown name uses up its value as well and the next
        // pair starts in the right place.
        const int32_t value = parse_Int(in.TerminatedText());
        if (const std::optional<int> row = wpndef_FindByName(name)) by_row[*row] = value;
    }
    return wpndef_SetAvailability(by_row);
}

WeaponAvailability wpndef_SetAvailability(const WeaponAvailability& by_row) {
    WeaponAvailability values = by_row;
    for (size_t row = 0; row < values.size(); ++row) {
        if (values[row] == -1) values[row] = kWeaponByMission;
        // Rows are taken in rising order, so the value passes down: with a weapon in row 4 and
        // variants in 5 and 6, row 5 copies 4 and row 6 copies 5. Row 0 is no variant, so row - 1
        // exists.
        if (row < g_rows.size() && g_rows[row].is_variant) values[row] = values[row - 1];
    }
    return values;
}

void wpndef_WeaponList(std::span<LoadoutEntry> entries, const LoadoutText& loadout) {
    std::ranges::fill(entries, LoadoutEntry{});
    size_t count = 0;
    const auto add = [&](std::string_view name, WeaponDef* weapon) {
        if (count == entries.size()) return;
        entries[count].name = name;
        entries[count++].weapon = weapon;
    };
    for (const LoadoutItem& item : loadout_Read(loadout)) {
        WeaponDef* weapon = wpn_FindByName(item.weapon);
        add(item.weapon, weapon);
        // An unknown name keeps its entry, with a null weapon.
        if (!weapon) continue;
        for (WeaponDef& subclass : wpn_Subclasses(*weapon)) add(subclass.name, &subclass);
    }
}

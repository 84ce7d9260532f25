// code/avatars/charattr.cpp
#include "code/avatars/charattr.h"

#include <algorithm>
#include <array>

#include "code/def_line.h"
#include "core/bounded_writer.h"
#include "core/error_log.h"
#include "core/files/config.h"
#include "core/files/crc32.h"
#include "core/math/math.h"
#include "core/text/text.h"
#include "mission/debug_page.h"

namespace {

// Turns the numbered sections of the definition file into one record per class and answers
// questions about them. Two tables of keyword, attribute and member pointer drive the reading, the
// lookup and the check value alike. A separate array of forbidden attributes holds for every class
// at once; item types, the check value and the debug page read past it. charattr_Load rebuilds the
// records but leaves that array as it is. charattr_SetValue writes into the records themselves, so
// a changed value also changes the check value.
constexpr char kFile[] = "charattr.def";
constexpr int kMaxClasses = 16;

struct CharAttrRecord {
    float stealth, hit_point_bonus, mana_bonus;
    float recoil_mute, reload_mute, crosshair_mute, crosshair_spread_mute, scope_mute;
    FlagSet<Ability> abilities;
    int32_t jungle_item, desert_item, arctic_item;
    int32_t run_modifier;
};

std::vector<CharAttrRecord> g_classes;  // class n is entry n - 1: the file's numbers have no gaps
// Indexed by the value of the attribute. It starts all false, so nothing is forbidden at first.
std::array<bool, kCharAttrCount> g_forbidden;

// The member pointer lets one loop read, find or write out any attribute of that type without a
// case for each.
template <typename Value>
struct Field {
    std::string_view word;
    CharAttr attr;
    Value CharAttrRecord::*member;
};

// The order of these two tables is that of the check value.
constexpr Field<float> kRealFields[] = {
    {"STEALTH", CharAttr::kStealth, &CharAttrRecord::stealth},
    {"HPBONUS", CharAttr::kHitPointBonus, &CharAttrRecord::hit_point_bonus},
    {"MANABONUS", CharAttr::kManaBonus, &CharAttrRecord::mana_bonus},
    {"RECOIL_MUTE", CharAttr::kRecoilMute, &CharAttrRecord::recoil_mute},
    {"RELOAD_MUTE", CharAttr::kReloadMute, &CharAttrRecord::reload_mute},
    {"XHAIR_MUTE", CharAttr::kCrosshairMute, &CharAttrRecord::crosshair_mute},
    {"XHAIRDX_MUTE", CharAttr::kCrosshairSpreadMute, &CharAttrRecord::crosshair_spread_mute},
    {"SCOPE_MUTE", CharAttr::kScopeMute, &CharAttrRecord::scope_mute},
};
// Kept apart from the reals because these are read from the integer side of a configuration
// element.
constexpr Field<int32_t> kIntFields[] = {
    {"JUNGLE_CAMMO", CharAttr::kJungleItem, &CharAttrRecord::jungle_item},
    {"DESERT_CAMMO", CharAttr::kDesertItem, &CharAttrRecord::desert_item},
    {"ARCTIC_CAMMO", CharAttr::kArcticItem, &CharAttrRecord::arctic_item},
    {"RUN_MODIFIER", CharAttr::kRunModifier, &CharAttrRecord::run_modifier},
};

constexpr char kAbilitiesKey[] = "ATTRIBUTES";
constexpr DefChoice<Ability> kAbilities[] = {
    {"AutoScope", Ability::kAutoScope}, {"SpreadBonus", Ability::kSpreadBonus}, {"KnifeBonus", Ability::kKnifeBonus},
    {"Medic", Ability::kMedic},         {"WaterGirl", Ability::kWaterGirl},
};

struct OptionBit {
    CharAttr attr;
    uint16_t bit;
};

// A set bit means forbidden. Attributes without a row here, such as kStealth and the three items,
// are not carried by the word.
constexpr OptionBit kOptionBits[] = {
    {CharAttr::kRunModifier, 0x1},      {CharAttr::kAbilities, 0x2},    {CharAttr::kCrosshairMute, 0x4},
    {CharAttr::kRecoilMute, 0x8},       {CharAttr::kScopeMute, 0x10},   {CharAttr::kReloadMute, 0x20},
    {CharAttr::kHitPointBonus, 0x1000}, {CharAttr::kManaBonus, 0x2000},
};

// Indexed from kClassMedic, so the order must follow the class constants: class 7 is entry 2,
// "gunner".
constexpr const char* kPlayerClassLabels[] = {"medic", "sniper", "gunner", "rifleman", "engineer"};

std::string SectionOf(int char_class) { return "CHARACTER" + std::to_string(char_class); }

CharAttrRecord* RecordOf(int char_class) {
    // Class 1 is entry 0; zero, negative and too large numbers give null. The pointer holds only
    // until charattr_Load fills the vector again.
    return char_class >= 1 && char_class <= std::ssize(g_classes) ? &g_classes[char_class - 1] : nullptr;
}

bool IsAllowed(CharAttr attr) {
    // A negative value turns into a huge index, so one comparison covers both ends. Whatever lies
    // outside the array counts as forbidden.
    const auto index = static_cast<size_t>(attr);
    return index < g_forbidden.size() && !g_forbidden[index];
}

// Where a class keeps an attribute; null for an unused class and for an attribute that is not in the table.
template <typename Value, size_t N>
Value* Stored(const Field<Value> (&fields)[N], int char_class, CharAttr attr) {
    CharAttrRecord* record = RecordOf(char_class);
    const auto field = std::ranges::find(fields, attr, &Field<Value>::attr);
    return record && field != std::end(fields) ? &(record->*field->member) : nullptr;
}

// Any attribute as a real, forbidden or not.
std::optional<float> StoredAsReal(int char_class, CharAttr attr) {
    if (const float* value = Stored(kRealFields, char_class, attr)) return *value;
    if (const int32_t* value = Stored(kIntFields, char_class, attr)) return static_cast<float>(*value);
    const CharAttrRecord* record = RecordOf(char_class);
    // The abilities stand in neither table, so they need a case of their own.
    if (record && attr == CharAttr::kAbilities) return static_cast<float>(record->abilities.Bits());
    return std::nullopt;
}

CharAttrRecord ReadClass(const std::string& section, ConfigContext& config) {
    const auto first_value = [&](std::string_view key) {
        return config_GetSectionNextElement(section, key, 1, config);
    };

    CharAttrRecord record{};
    // A key that is absent takes the value of a default ConfigElement, so the class still gets a
    // complete record.
    for (const auto& field : kRealFields) record.*field.member = first_value(field.word).value_or(ConfigElement{}).real;
    for (const auto& field : kIntFields)
        record.*field.member = first_value(field.word).value_or(ConfigElement{}).integer;

    int position = 1;
    // Only the first call names the section; the later ones pass just the key and a rising
    // position, so they depend on what that call left in `config`. The list ends at the first
    // position without an element, and unknown words are skipped.
    for (auto name = first_value(kAbilitiesKey); name; name = config_GetElement(kAbilitiesKey, ++position, config)) {
        if (const auto* ability = def_FindWord(kAbilities, name->text)) record.abilities.Set(ability->value);
    }
    return record;
}

void CheckHeader(const ParseTokens& line) {
    // Compares with the classes that were really loaded, so g_classes must be filled first. With
    // sections 1, 2 and 4 in the file only two classes exist, and [CHARACTER4] is reported.
    for (int char_class = 1; RecordOf(char_class); ++char_class) {
        if (line.Word(0) == "[" + SectionOf(char_class) + "]") return;
    }
    line.Report(0, "not read: sections are [CHARACTER1] to [CHARACTER16], without a gap");
}

void CheckKeyLine(const ParseTokens& written) {
    std::string text;
    // The words are joined and split again with the first "=" blanked out, so "HPBONUS=5" and
    // "HPBONUS = 5" both end as the words HPBONUS and 5.
    for (int index = 0; index < written.count; ++index) text.append(written.Word(index)).push_back(' ');
    const size_t equals = text.find('=');
    if (equals == std::string::npos) return written.Report(0, "needs \"=\" and a value");

    text[equals] = ' ';
    ParseTokens line = sys_TokenizeLine(text);
    // Tokens made from a bare string do not know where it came from; without these two a report
    // could not point at the author's line.
    line.file = written.file;
    line.line_number = written.line_number;
    if (line.Is(0, kAbilitiesKey)) {
        // The choice itself is dropped, since ReadClass has already stored the abilities; the call
        // is made for its report.
        for (int index = 1; index < line.count; ++index) def_Choose(kAbilities, line, index, "unknown ability");
    } else if (def_FindWord(kRealFields, line.Word(0)) || def_FindWord(kIntFields, line.Word(0))) {
        def_Real(line, 1);
    } else {
        line.Report(0, "unknown keyword");
    }
}

// The configuration reader passes over what it does not understand and keeps no line numbers, so the text is gone
// through once more, only to tell its author.
void ReportWrongLines() {
    const auto check = [](const ParseTokens* line, int) {
        if (line) line->Word(0)[0] == '[' ? CheckHeader(*line) : CheckKeyLine(*line);
        return 0;
    };
    ParseASCIIFile(kFile, check, 0);
}

std::string ClassLabel(int char_class) {
    if (!RecordOf(char_class)) return text_Format("(%d) Invalid Character Type", {char_class});
    // A class may be defined without being one that players choose: class 3 gives "(3) class 3",
    // class 7 "(7) gunner".
    if (char_class < kClassMedic || char_class > kClassEngineer)
        return text_Format("(%d) class %d", {char_class, char_class});
    return text_Format("(%d) %s", {char_class, kPlayerClassLabels[char_class - kClassMedic]});
}

}  // namespace

void charattr_Load() {
    // Cleared before the file is opened, so a failed load leaves no class of the previous one.
    g_classes.clear();
    ConfigContext config;
    if (!config_Load(kFile, config)) return sys_ErrLog("Server ERROR! Could not load charattr definitions.");

    // Stops at the first missing number. Going on past a gap would break the rule that class n is
    // entry n - 1.
    for (int number = 1; number <= kMaxClasses && config_FindSection(SectionOf(number), config); ++number) {
        g_classes.push_back(ReadClass(SectionOf(number), config));
    }
    // Comes last because CheckHeader looks at the loaded classes.
    if (!config.binary) ReportWrongLines();
}

std::optional<float> charattr_GetValue(int char_class, CharAttr attr) {
    // StoredAsReal would answer for these two as well; they are refused here to keep to the
    // promised range.
    if (!IsAllowed(attr) || attr == CharAttr::kAbilities || attr == CharAttr::kRunModifier) return std::nullopt;
    return StoredAsReal(char_class, attr);
}

std::optional<int32_t> charattr_GetIntAttribute(int char_class, CharAttr attr) {
    const int32_t* value = Stored(kIntFields, char_class, attr);
    return value && IsAllowed(attr) ? std::optional(*value) : std::nullopt;
}

int32_t charattr_GetItemType(int char_class, CharAttr attr) {
    const int32_t* value = Stored(kIntFields, char_class, attr);
    return value && attr != CharAttr::kRunModifier ? *value : 0;
}

bool charattr_SetValue(int char_class, CharAttr attr, float value) {
    CharAttrRecord* record = RecordOf(char_class);
    if (!record || !IsAllowed(attr)) return false;

    if (attr == CharAttr::kAbilities) {
        // The flag word arrives as a real: 13.0 becomes 0xD, which is kAutoScope, kKnifeBonus and
        // kMedic. A float holds whole numbers exactly up to 2^24, far above the flags in use.
        record->abilities = FlagSet<Ability>::FromBits(math_Trunc(value));
        return true;
    }
    // Only the reals are searched, so the items and the run modifier cannot be changed and give
    // false.
    float* stored = Stored(kRealFields, char_class, attr);
    if (stored) *stored = value;
    return stored != nullptr;
}

bool charattr_HasFlag(int char_class, FlagSet<Ability> abilities) {
    const CharAttrRecord* record = RecordOf(char_class);
    return record && IsAllowed(CharAttr::kAbilities) && record->abilities.HasAny(abilities);
}

// Unlike IsAllowed, at() throws std::out_of_range for a value outside the array.
void charattr_SetForbidden(CharAttr attr, bool forbidden) { g_forbidden.at(static_cast<size_t>(attr)) = forbidden; }

bool charattr_IsForbidden(CharAttr attr) { return !IsAllowed(attr); }

uint16_t charattr_PackOptions() {
    uint16_t options = 0;
    // With only recoil and hit point bonus forbidden the word is 0x8 + 0x1000 = 0x1008.
    for (const auto& [attr, bit] : kOptionBits) options |= IsAllowed(attr) ? 0 : bit;
    return options;
}

void charattr_UnpackOptions(uint16_t options) {
    // A clear bit permits its attribute again, so the word replaces the earlier settings of all
    // attributes in the table.
    for (const auto& [attr, bit] : kOptionBits) charattr_SetForbidden(attr, options & bit);
}

uint32_t charattr_RecordCrc(int char_class, uint32_t key) {
    const CharAttrRecord* record = RecordOf(char_class);
    if (!record) return 0;

    // The bytes written are 4 + 1 + 8 x 4 for the reals + 4 for the abilities + 4 x 4 for the
    // integers = 57. A new member needs a row in a table, or it stays out of the check value.
    std::array<uint8_t, 5 + sizeof(CharAttrRecord)> buffer;
    BoundedWriter out(buffer);
    out.I32(1);  // "the class is in use"
    // Fits a byte, as RecordOf has limited it to 16 at most. It makes equal records of different
    // classes differ.
    out.U8(static_cast<uint8_t>(char_class));
    for (const auto& field : kRealFields) out.F32(record->*field.member);
    out.U32(record->abilities.Bits());
    for (const auto& field : kIntFields) out.I32(record->*field.member);
    return key ^ sys_Crc32(out.Written());
}

std::vector<std::string> charattr_DebugLines(int char_class) {
    std::vector<std::string> lines = {"CharAttr Display - Character " + ClassLabel(char_class), "[Attribbute Array]"};
    for (int kind = 0; kind < kCharAttrCount; ++kind) {
        const auto attr = static_cast<CharAttr>(kind);
        // Read without regard to the ban, so the page shows the value beside "Not Allowed". Number
        // 1, which is no attribute, shows 0.
        const float value = StoredAsReal(char_class, attr).value_or(0);
        lines.push_back(
            text_Format("%03d - %12s Value: %3.2f", {kind, IsAllowed(attr) ? "Is Allowed" : "Not Allowed", value}));
    }
    return lines;
}

void charattr_DebugClassName(int char_class) {
    constexpr Argb kWhite = 0xFFFFFFFF;
    constexpr int kLineHeight = 16;
    int y = 0;
    for (const std::string& line : charattr_DebugLines(char_class)) {
        debug_DrawText(kWhite, 0, y, line);
        y += kLineHeight;
    }
}

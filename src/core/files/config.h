// core/files/config.h
//
// Configuration files: "[SECTION]" headers and "key=value, value" lines, as text with CR LF line ends or in the
// binary "CBIN" form. Select a section, then read its keys.
//
// Each section has a cursor that only moves forward. Asking for the same key again gives its next line, and a key
// that lies before the cursor is not found until the section is selected again.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

using ConfigValue = std::variant<int32_t, float, std::string>;

struct ConfigEntry {
    std::string key;
    std::vector<ConfigValue> values;
};

struct ConfigSection {
    std::string name;  // lower case
    std::vector<ConfigEntry> entries;
};

struct ConfigContext {
    std::vector<ConfigSection> sections;  // in file order
    bool binary = false;

    std::optional<size_t> section;  // the selected one
    size_t current_entry = 0;       // what config_GetElement reads
    size_t resume_entry = 0;        // where the next search starts
};

// A value in each of the forms that a caller may want. A text is 0 as a number; a real is cut towards zero.
struct ConfigElement {
    int32_t integer = 0;
    float real = 0;
    std::string text;  // integers as "%d", reals as "%f"
};

// False, and no sections, when the file is missing, empty or damaged.
bool config_Load(std::string_view name, ConfigContext& context);
void config_Free(ConfigContext& context);

// Selects the first section of that name, without regard to case. After false none is selected and every read fails.
bool config_FindSection(std::string_view name, ConfigContext& context);

// The next line with this key: its first value as the numbers, all its values joined by ", " as the text.
std::optional<ConfigElement> config_GetValue(std::string_view key, ConfigContext& context);

// Value n, counted from 1, of the next line with this key. The cursor moves on even when the line has fewer.
std::optional<ConfigElement> config_GetNextElement(std::string_view key, int n, ConfigContext& context);

// Value n of the line that config_GetNextElement found last, which must have this key.
std::optional<ConfigElement> config_GetElement(std::string_view key, int n, ConfigContext& context);

// Selects the section and reads from its start.
std::optional<ConfigElement> config_GetSectionNextElement(std::string_view section, std::string_view key, int n,
                                                          ConfigContext& context);

// The same on the default context, for those who read one file at a time.
bool config_LoadDefault(std::string_view name);
bool config_Reload(std::string_view name);
void config_FreeDefault();
bool config_FindSectionDefault(std::string_view name);
std::optional<ConfigElement> config_GetValueDefault(std::string_view key);
std::optional<ConfigElement> config_GetNextElementDefault(std::string_view key, int n);
std::optional<ConfigElement> config_GetElementDefault(std::string_view key, int n);
std::optional<ConfigElement> config_GetSectionValueDefault(std::string_view section, std::string_view key);
std::optional<ConfigElement> config_GetSectionNextElementDefault(std::string_view section, std::string_view key, int n);

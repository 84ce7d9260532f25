// core/files/config.cpp
#include "core/files/config.h"

#include <algorithm>
#include <charconv>

#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/files/config_file.h"
#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "platform/code_page.h"

namespace {

// Loads a configuration file into a context and answers reads from it by section and key. Loading
// picks the text or the binary parser by the file's first bytes, and both yield the same sections.
// Selecting a section rewinds its cursor, each search moves the cursor on, and the value found is
// handed out as integer, real and text at once. The default functions all share this one context,
// so loading another file through them replaces the sections of the one before.
ConfigContext g_default;

std::string RealAsText(float real) {
    char text[64];
    // Six decimals in every locale, so 1.5 becomes "1.500000". The longest float takes 47
    // characters, which fits.
    return {text, std::to_chars(text, std::end(text), real, std::chars_format::fixed, 6).ptr};
}

ConfigElement InAllForms(const ConfigValue& value) {
    if (const auto* integer = std::get_if<int32_t>(&value))
        return {*integer, static_cast<float>(*integer), std::to_string(*integer)};
    if (const auto* real = std::get_if<float>(&value)) return {math_Trunc(*real), *real, RealAsText(*real)};
    return {.text = std::get<std::string>(value)};
}

std::optional<ConfigElement> Element(const ConfigEntry& entry, int n) {
    // Callers make sure that n is at least 1, since n - 1 is the index.
    if (n > std::ssize(entry.values)) return std::nullopt;
    return InAllForms(entry.values[n - 1]);
}

std::span<const ConfigEntry> SelectedEntries(const ConfigContext& context) {
    // With nothing selected there are no entries, which makes every search fail without a test of
    // its own.
    if (!context.section) return {};
    return context.sections[*context.section].entries;
}

// Moves the cursor up to the next entry with this key, and past it.
const ConfigEntry* Search(std::string_view key, ConfigContext& context) {
    const std::span<const ConfigEntry> entries = SelectedEntries(context);
    while (context.resume_entry < entries.size()) {
        const ConfigEntry& entry = entries[context.resume_entry];
        if (str_EqualNoCase(entry.key, key)) return &entries[context.resume_entry++];
        // Trails the search at the last entry passed over. A hit does not set it;
        // config_GetNextElement does that itself.
        context.current_entry = context.resume_entry;
        // The cursor stays on this line, so later searches stop here too. Only asking for the
        // line's own key gets past it, because the key is compared first: with "a=1", "b= " and
        // "c=3", c is found only after b was asked for, or when the search starts behind b.
        if (entry.values.empty() && !context.binary) break;  // in a text, such a line bars the way
        ++context.resume_entry;
    }
    return nullptr;
}

}  // namespace

bool config_Load(std::string_view name, ConfigContext& context) {
    // Done first, so that each failure below leaves an empty context.
    config_Free(context);
    const size_t size = file_GetSize(name).value_or(0);
    if (size == 0) return false;
    MemBytes file = mem_TempBytes(size);
    mem_SetName(file.data(), name);
    if (!file_ReadAll(name, file)) return false;

    if (!AsText(file).starts_with(kConfigBinaryMark)) {
        const std::string text = pl_FromUtf8(AsText(file));
        parse_ReportLoneLineFeed(name, text);
        context.sections = config_ParseText(text);
        return true;
    }
    auto sections = config_ParseBinary(file);
    if (!sections) {
        sys_ReportError("%s is refused as a configuration file: its records do not add up", std::string(name).c_str());
        return false;
    }
    // Replaces the whole context, so no section is selected and the cursor is at the start.
    context = {.sections = std::move(*sections), .binary = true};
    return true;
}

void config_Free(ConfigContext& context) { context = {}; }

bool config_FindSection(std::string_view name, ConfigContext& context) {
    // The name is cut and lowered just as the stored ones were, so an overlong name still matches.
    const auto found = std::ranges::find(context.sections, config_SectionName(name), &ConfigSection::name);
    context.section.reset();
    if (found != context.sections.end()) context.section = found - context.sections.begin();
    // Rewinds even when the same section was selected already, which is how a caller reads its
    // keys again.
    context.current_entry = context.resume_entry = 0;
    return context.section.has_value();
}

std::optional<ConfigElement> config_GetValue(std::string_view key, ConfigContext& context) {
    const ConfigEntry* entry = Search(key, context);
    if (!entry) return std::nullopt;

    // A key without values still counts as found and gives zeros and an empty text.
    ConfigElement line = Element(*entry, 1).value_or(ConfigElement{});
    for (size_t i = 1; i < entry->values.size() && line.text.size() < kMaxConfigText; ++i)
        line.text += ", " + InAllForms(entry->values[i]).text;
    // Cuts the joined text to 255 characters and drops blanks at its end. The values 1 and 2.5
    // give the text "1, 2.500000" with 1 as the integer.
    line.text.resize(line.text.find_last_not_of(' ', kMaxConfigText - 1) + 1);
    return line;
}

std::optional<ConfigElement> config_GetNextElement(std::string_view key, int n, ConfigContext& context) {
    // An n below 1 is turned away before the search, so the cursor does not move.
    const ConfigEntry* entry = n < 1 ? nullptr : Search(key, context);
    if (!entry) return std::nullopt;
    // The search stopped one past its hit. Remembering the hit lets config_GetElement fetch more
    // values of the same line.
    context.current_entry = context.resume_entry - 1;
    return Element(*entry, n);
}

std::optional<ConfigElement> config_GetElement(std::string_view key, int n, ConfigContext& context) {
    const std::span<const ConfigEntry> entries = SelectedEntries(context);
    const size_t current = context.current_entry;
    if (n < 1 || current >= entries.size() || !str_EqualNoCase(entries[current].key, key)) return std::nullopt;
    // The next search goes on behind this line, wherever the cursor stood before.
    context.resume_entry = current + 1;
    return Element(entries[current], n);
}

std::optional<ConfigElement> config_GetSectionNextElement(std::string_view section, std::string_view key, int n,
                                                          ConfigContext& context) {
    // The result can be ignored: a section that is not there leaves none selected, and the read
    // then gives nothing.
    config_FindSection(section, context);
    return config_GetNextElement(key, n, context);
}

bool config_LoadDefault(std::string_view name) { return config_Load(name, g_default); }
bool config_Reload(std::string_view name) { return config_LoadDefault(name); }
void config_FreeDefault() { config_Free(g_default); }
bool config_FindSectionDefault(std::string_view name) { return config_FindSection(name, g_default); }
std::optional<ConfigElement> config_GetValueDefault(std::string_view key) { return config_GetValue(key, g_default); }

std::optional<ConfigElement> config_GetNextElementDefault(std::string_view key, int n) {
    return config_GetNextElement(key, n, g_default);
}

std::optional<ConfigElement> config_GetElementDefault(std::string_view key, int n) {
    return config_GetElement(key, n, g_default);
}

std::optional<ConfigElement> config_GetSectionValueDefault(std::string_view section, std::string_view key) {
    config_FindSectionDefault(section);
    return config_GetValueDefault(key);
}

std::optional<ConfigElement> config_GetSectionNextElementDefault(std::string_view section, std::string_view key,
                                                                 int n) {
    return config_GetSectionNextElement(section, key, n, g_default);
}

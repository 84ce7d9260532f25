// effects/particles/definition_files.cpp
#include "effects/particles/definition_files.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/files/key_tree.h"
#include "core/files/parse.h"
#include "core/files/pff.h"
#include "core/text/strings.h"
#include "effects/particles/library.h"
#include "glib/load_screen.h"

namespace {

using Values = std::vector<std::string>;

constexpr std::string_view kExtension = ".ptl";
constexpr std::string_view kEditorSection = "[tabledef_edithandles]";  // and all that follows: the table editor's
constexpr size_t kTableRows = 32, kTableColumns = 8;

Values ValuesOf(const ParseTokens& line) {
    Values values;
    for (int i = 1; i < line.count; ++i) {
        std::string word = line.Word(i);
        if (word == ";" || word == "," || word == "=") continue;
        const bool goes_on = std::erase(word, ',') + std::erase(word, '=') > 0;
        const bool ends = std::erase(word, ';') > 0 && !goes_on;
        values.push_back(std::move(word));
        if (ends) break;
    }
    return values;
}

std::string NameIn(PtlValues values) { return values.empty() ? "" : values[0].substr(0, kMaxDefName); }

EffectDef MakeEffect(const BaseDef& base, PtlValues parts) {
    EffectDef effect{base};
    for (const std::string& part : parts.first(std::min(parts.size(), kMaxEffectParts)))
        effect.part_names.push_back(part.substr(0, kMaxDefName));
    return effect;
}

void AppendRow(TableDef& table, size_t& filled, PtlValues row) {
    for (size_t i = 0; i < std::min(row.size(), kTableColumns) && filled < table.values.size(); ++i)
        table.values[filled++] = static_cast<uint8_t>(parse_Int(row[i]));
}

// Importing

std::optional<Values> ValuesOf(const KvSection& section, const std::string& key) {
    const auto found = section.keys.find(key);
    if (found == section.keys.end()) return std::nullopt;
    Values values;
    for (const KvValue& value : found->second) values.push_back(value.text);
    return values;
}

TableDef ImportTable(const BaseDef& base, const KvSection& section) {
    TableDef table{base};
    size_t filled = 0;
    for (size_t row = 1; row <= kTableRows; ++row) {
        const std::optional<Values> values = ValuesOf(section, "tl" + std::to_string(row));
        if (!values) break;
        AppendRow(table, filled, *values);
    }
    return table;
}

// Here the digit of a key does say which graphic it is for.
std::optional<ParticleGraphic> ImportGraphic(ParticleDraft draft, const KvSection& section, int digit) {
    const std::optional<Values> picture = ValuesOf(section, "graphic" + std::to_string(digit));
    if (!picture) return std::nullopt;
    ptl_ApplyKey(draft, "graphic1", *picture);

    const std::string prefix = "g" + std::to_string(digit) + "_";
    const bool animated = section.keys.contains(prefix + "flip_frames");
    for (const auto& [key, unused] : section.keys) {
        if (key.starts_with(prefix) && (animated || key != prefix + "flip_rate"))
            ptl_ApplyKey(draft, key, *ValuesOf(section, key));
    }
    return draft.def.graphics[0];
}

ParticleDef ImportParticle(const BaseDef& base, const KvSection& section) {
    ParticleDraft draft{{base}};
    draft.def.orbital_axis = {0, 1, 0};
    for (const auto& [key, unused] : section.keys) {
        if (key == "id" || key.starts_with("graphic") || !ptl_GraphicKey(key).empty()) continue;
        Values values = *ValuesOf(section, key);
        if ((key == "flags" || key == "move") && values.size() == 1) values = str_SplitArgs(values[0]);
        ptl_ApplyKey(draft, key, values);
    }

    ParticleDef def = draft.def;
    def.graphic_count = 0;
    for (int digit = 1; digit <= kMaxGraphics; ++digit) {
        if (const auto graphic = ImportGraphic(draft, section, digit)) def.graphics[def.graphic_count++] = *graphic;
    }
    return def;
}

bool MayImport(ParticleLibrary& library, const std::string& name) {
    if (library.IsNameFree(name)) return true;
    if (!library.hook.routine) return false;
    const int answer = library.hook.Send(PtlEvent::kNameInUse, name.c_str());
    return answer != 2 && answer != 3;
}

}  // namespace

void DefinitionReader::ReadAll(const std::string& folder, std::string_view second_extension) {
    for (const std::string_view extension : {kExtension, second_extension}) {
        for (const PlFound& found : pl_Find(folder + "*" + std::string(extension))) {
            const FoldersFirstScope loose_files;
            ReadFile(folder + found.name);
            vid_RedrawLoadProgress();
        }
    }
    for (int slot = 0; slot < kArchiveSlots; ++slot) {
        const PffArchive* archive = file_GetArchive(slot);
        if (!archive) continue;
        for (const PffEntry& entry : archive->entries) {
            const bool wanted =
                str_SuffixNoCase(entry.name, kExtension) || str_SuffixNoCase(entry.name, second_extension);
            if (entry.in_use && wanted) ReadFile(entry.name);
        }
    }
    vid_RedrawLoadProgress();
}

void DefinitionReader::ReadFile(std::string_view name) {
    file_ = name.substr(0, kMaxDefFileName);
    ParseASCIIFile(
        name, [this](const ParseTokens* line, int) { return line && ReadLine(*line) ? 0 : 1; }, kTextSeed);
}

bool DefinitionReader::ReadLine(const ParseTokens& line) {
    constexpr std::pair<std::string_view, Section> kHeaders[] = {
        {"[effectdef]", Section::kEffect}, {"[particledef]", Section::kParticle}, {"[tabledef]", Section::kTable}};

    const std::string key = str_LowerCopy(line.Word(0));
    for (const auto& [header, section] : kHeaders) {
        if (key != header) continue;
        section_ = section;
        return true;
    }
    if (key.find(kEditorSection) != std::string::npos) return false;

    switch (section_) {
        case Section::kNone: return false;
        case Section::kEffect: ReadEffectLine(key, ValuesOf(line)); break;
        case Section::kParticle: ReadParticleLine(key, ValuesOf(line)); break;
        case Section::kTable: ReadTableLine(key, ValuesOf(line)); break;
    }
    return true;
}

void DefinitionReader::ReadEffectLine(std::string_view key, PtlValues values) {
    if (key == "id") effect_name_ = NameIn(values);
    if (key == "pdefs") effect_ = MakeEffect({effect_name_, file_}, values);
    if (key == "}" && effect_) library_.Add(*std::exchange(effect_, std::nullopt));
}

void DefinitionReader::ReadParticleLine(std::string_view key, PtlValues values) {
    if (key == "{") {
        draft_.def.graphic_count = 0;
    } else if (key == "}") {
        draft_.def.file = file_;
        if (std::exchange(draft_open_, false)) library_.Add(draft_.def);
    } else {
        draft_open_ |= key == "id";
        ptl_ApplyKey(draft_, key, values);
    }
}

void DefinitionReader::ReadTableLine(std::string_view key, PtlValues values) {
    if (key == "{") {
        table_ = TableDef{{"", file_}};
        table_values_ = 0;
    }
    if (!table_) return;

    // Any other key with a "t" in it counts as a row, on purpose.
    if (key == "id") {
        table_->name = NameIn(values);
        table_rows_ = 0;
    } else if (key == "}") {
        library_.Add(*std::exchange(table_, std::nullopt));
    } else if (key.find('t') != std::string_view::npos && table_rows_++ < kTableRows) {
        AppendRow(*table_, table_values_, values);
    }
}

int ptl_ImportDefinitions(ParticleLibrary& library, std::string_view file, std::string_view text) {
    const std::vector<KvSection> sections = kvtree_Parse(text);
    for (const KvSection& section : sections) {
        const BaseDef base = {NameIn(ValuesOf(section, "id").value_or(Values())),
                              std::string(file.substr(0, kMaxDefFileName))};
        const auto is = [&](std::string_view kind) { return section.name == kind && MayImport(library, base.name); };
        if (is("tabledef")) library.Add(ImportTable(base, section));
        if (is("particledef")) library.Add(ImportParticle(base, section));
        if (is("effectdef")) library.Add(MakeEffect(base, ValuesOf(section, "pdefs").value_or(Values())));
    }
    return static_cast<int>(sections.size());
}

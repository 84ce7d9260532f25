// effects/particles/definition_files.h
//
// Reads the ".ptl" files into a library. A file is a series of records, one statement to a line, with blanks around
// the "=". What is not understood is passed over.
//
//     [effectdef]
//     {
//     id = Effect_SmokePuff;
//     pdefs = puff, sparks;
//     }
#pragma once

#include <optional>

#include "effects/particles/definition_keys.h"

struct ParseTokens;
struct ParticleLibrary;

// The section and an open record carry over from one file to the next.
class DefinitionReader {
public:
    explicit DefinitionReader(ParticleLibrary& library) : library_(library) {}

    // The loose files of the folder first, which therefore win; then those of the archives.
    void ReadAll(const std::string& folder, std::string_view second_extension);
    void ReadFile(std::string_view name);

    // False: the rest of the file is not to be read.
    bool ReadLine(const ParseTokens& line);

private:
    enum class Section { kNone, kEffect, kParticle, kTable };

    void ReadEffectLine(std::string_view key, PtlValues values);
    void ReadParticleLine(std::string_view key, PtlValues values);
    void ReadTableLine(std::string_view key, PtlValues values);

    ParticleLibrary& library_;
    Section section_ = Section::kNone;
    std::string file_;

    std::string effect_name_;
    std::optional<EffectDef> effect_;

    ParticleDraft draft_;
    bool draft_open_ = false;

    std::optional<TableDef> table_;
    size_t table_values_ = 0, table_rows_ = 0;
};

// For tools: records in the looser form of core/files/key_tree.h. One whose name is in use is dropped, unless the
// library's hook wants it. Answers how many sections the text has.
int ptl_ImportDefinitions(ParticleLibrary& library, std::string_view file, std::string_view text);

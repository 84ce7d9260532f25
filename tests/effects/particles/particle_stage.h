// A particle system whose definitions are written in the test, with ";" for the ends of lines.
#pragma once

#include <sstream>

#include "core/files/parse.h"
#include "effects/particle_system.h"
#include "effects/particles/definition_files.h"
#include "effects/particles/manager.h"

inline void ReadDefinitions(ParticleLibrary& library, const std::string& text) {
    DefinitionReader reader(library);
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line, ';');) {
        std::istringstream parts(line);
        for (std::string part; std::getline(parts, part);) {
            const ParseTokens tokens = sys_TokenizeLine(part);
            if (tokens.count > 0 && !reader.ReadLine(tokens)) return;
        }
    }
}

// One emitter, and an effect of the same name.
inline std::string Emitter(const std::string& name, const std::string& keys) {
    return "[particledef];{;id = " + name + ";" + keys + ";};[effectdef];{;id = " + name + ";pdefs = " + name + ";};";
}

struct ParticleStage {
    explicit ParticleStage(const std::string& definitions) {
        ptl_SetManager(std::make_unique<ParticleManager>());
        ReadDefinitions(Library(), definitions);
        Library().ResolveDefs();
    }
    ~ParticleStage() { ptl_DestroyManager(); }

    static ParticleLibrary& Library() { return ptl_Manager()->library; }
    static ParticleSystem& Start(std::string_view name, FixVec3 at = {}) {
        return *ptl_SpawnEffect({.name = name, .position = at})->systems.at(0);
    }
    static void Run(int ticks) {
        while (ticks-- > 0) ptl_Manager()->Step(0.016f);
    }
};

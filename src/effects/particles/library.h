// effects/particles/library.h
//
// All particle definitions, in the order in which they were read; of two with one name the first is found. Records
// stay where they are. Add them, then ResolveDefs turns their names of each other into pointers.
#pragma once

#include <deque>

#include "effects/particles/definitions.h"
#include "effects/particles/texture_pages.h"

enum class PtlEvent {
    kInstanceMade,     // the object is the EffectInstance
    kInstanceRemoved,  // likewise; 0 keeps its record in use
    kSystemStarted,    // the ParticleSystem
    kSystemDestroyed,  // likewise; 0 leaves it to the hook to delete
    kNameInUse,        // the name of an imported record; 2 and 3 drop the record
    kMessage,          // a text
};

// For tools and tests; the game installs none.
struct PtlEventHook {
    int (*routine)(PtlEvent event, const void* object, void* user) = nullptr;
    void* user = nullptr;

    int Send(PtlEvent event, const void* object) const { return routine ? routine(event, object, user) : 1; }
    [[gnu::format(printf, 2, 3)]] void Message(const char* format, ...) const;
};

SystemClass ptl_PickClass(FlagSet<PtlFlag> flags, FlagSet<PtlMove> move);

struct ParticleLibrary {
    std::deque<TableDef> tables;
    std::deque<ParticleDef> particles;
    std::deque<EffectDef> effects;
    TexturePages textures;
    PtlEventHook hook;

    TableDef& Add(TableDef table);
    ParticleDef& Add(ParticleDef def);  // also picks its class and asks for its pictures
    EffectDef& Add(EffectDef effect);

    template <class Def>
    Def& Clone(Def copy, std::string_view name) {
        copy.name = name.substr(0, kMaxDefName);
        if constexpr (requires { copy.modifiers; }) copy.modifiers = 0;
        return Add(std::move(copy));
    }

    // Null when there is none. A table with modifiers is derived when it is first asked for.
    TableDef* FindTable(std::string_view name, uint32_t modifiers = 0);
    ParticleDef* FindParticle(std::string_view name);
    EffectDef* FindEffect(std::string_view name);
    bool IsNameFree(std::string_view name);

    // False when a name is missing, which the hook is told. Effects that need it cannot be started.
    bool ResolveDefs();
    bool Resolve(EffectDef& effect);
    bool Resolve(ParticleDef& def);
};

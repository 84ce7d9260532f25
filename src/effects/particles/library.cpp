// effects/particles/library.cpp
#include "effects/particles/library.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

#include "core/text/strings.h"

namespace {

struct ClassRow {
    SystemClass system_class;
    uint32_t flags, move;  // what it can do
};

// The simplest first.
constexpr ClassRow kClasses[] = {
    {SystemClass::kPlain, 0x1FB700F7, 0x3},
    {SystemClass::kExtended, 0x1FFFEDF7, 0x7},
    {SystemClass::kTopAlign, 0x1FFFEDFF, 0x7},
};

template <class Def>
Def* FindNamed(std::deque<Def>& defs, std::string_view name) {
    const auto found = std::ranges::find_if(defs, [&](const Def& def) { return str_EqualNoCase(def.name, name); });
    return found == defs.end() ? nullptr : &*found;
}

void Derive(TableDef& table, const PtlCurve& base) {
    table.values = base;
    if (table.modifiers & kCurveInverted)
        std::ranges::transform(base, table.values.begin(), [](uint8_t value) { return 255 - value; });
    if (table.modifiers & kCurveReversed) std::ranges::reverse(table.values);
}

bool ResolveTable(ParticleLibrary& library, FuncRef& func) {
    func.values = nullptr;
    if (func.name.empty()) return true;
    const TableDef* table = library.FindTable(func.name, func.modifiers);
    if (table)
        func.values = &table->values;
    else
        library.hook.Message("UNRESOLVED: missing TBLDEF %s", func.name.c_str());
    return table != nullptr;
}

bool ResolveLook(ParticleLibrary& library, ParticleLook& look) {
    for (FuncRef* func : {&look.alpha_func, &look.red_func, &look.green_func, &look.blue_func, &look.scale_func}) {
        if (!ResolveTable(library, *func)) return false;
    }
    return true;
}

}  // namespace

void PtlEventHook::Message(const char* format, ...) const {
    if (!routine) return;
    char text[512];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    Send(PtlEvent::kMessage, text);
}

SystemClass ptl_PickClass(FlagSet<PtlFlag> flags, FlagSet<PtlMove> move) {
    for (const ClassRow& row : kClasses) {
        if (!(flags.Bits() & ~row.flags) && !(move.Bits() & ~row.move)) return row.system_class;
    }
    return SystemClass::kNone;
}

TableDef& ParticleLibrary::Add(TableDef table) { return tables.emplace_back(std::move(table)); }

ParticleDef& ParticleLibrary::Add(ParticleDef def) {
    def.system_class = ptl_PickClass(def.flags, def.move);
    def.graphic_count = std::max(def.graphic_count, 1);
    for (int i = 0; i < def.graphic_count; ++i) textures.Refer(def.graphics[i]);
    return particles.emplace_back(std::move(def));
}

EffectDef& ParticleLibrary::Add(EffectDef effect) { return effects.emplace_back(std::move(effect)); }

TableDef* ParticleLibrary::FindTable(std::string_view name, uint32_t modifiers) {
    const TableDef* base = nullptr;
    for (TableDef& table : tables) {
        if (!str_EqualNoCase(table.name, name)) continue;
        if (table.modifiers == modifiers) return &table;
        if (table.modifiers == 0) base = &table;
    }
    if (!base) return nullptr;

    TableDef& derived = Add(*base);
    derived.modifiers = modifiers;
    Derive(derived, base->values);
    return &derived;
}

ParticleDef* ParticleLibrary::FindParticle(std::string_view name) { return FindNamed(particles, name); }
EffectDef* ParticleLibrary::FindEffect(std::string_view name) { return FindNamed(effects, name); }

bool ParticleLibrary::IsNameFree(std::string_view name) {
    return !FindTable(name) && !FindParticle(name) && !FindEffect(name);
}

bool ParticleLibrary::ResolveDefs() {
    for (TableDef& table : tables) {
        if (const TableDef* base = table.modifiers != 0 ? FindTable(table.name) : nullptr) Derive(table, base->values);
    }
    bool all = true;
    for (EffectDef& effect : effects) all &= Resolve(effect);
    for (ParticleDef& def : particles) all &= Resolve(def);
    return all;
}

bool ParticleLibrary::Resolve(EffectDef& effect) {
    effect.parts.clear();
    for (const std::string& name : effect.part_names) {
        ParticleDef* part = FindParticle(name);
        if (!part) hook.Message("UNRESOLVED: EFFDEF %s missing PARDEF %s", effect.name.c_str(), name.c_str());
        if (!part || !Resolve(*part)) {
            effect.parts.clear();
            return effect.resolved = false;
        }
        effect.parts.push_back(part);
    }
    return effect.resolved = true;
}

bool ParticleLibrary::Resolve(ParticleDef& def) {
    if (def.has_child && !def.child) def.child = FindParticle(def.child_id);

    def.tables_resolved = ResolveTable(*this, def.emit_rate_func) && ResolveLook(*this, def);
    for (int i = 0; i < def.graphic_count && def.tables_resolved; ++i)
        def.tables_resolved = ResolveLook(*this, def.graphics[i]);
    return (!def.has_child || def.child) && def.tables_resolved;
}

// effects/particles/definition_keys.h
//
// The keys of a [particledef] record, for those who read or write one.
#pragma once

#include <span>

#include "effects/particles/definitions.h"

using PtlValues = std::span<const std::string>;

// A record that is being read, with what its keys remember.
struct ParticleDraft {
    ParticleDef def;
    int graphic = 0;                    // the one that "g1_" to "g4_" keys apply to, whatever their digit
    std::array<int32_t, 3> color = {};  // the last one read, in any record: fills in for missing numbers
};

// `key` is in lower case. One that is unknown is ignored; values that are missing change nothing.
void ptl_ApplyKey(ParticleDraft& draft, std::string_view key, PtlValues values);

// "g2_scale" gives "scale"; any other key gives nothing.
std::string_view ptl_GraphicKey(std::string_view key);

// The records as the files hold them, with plain line ends. A derived table gives no text.
std::string ptl_WriteTableDef(const TableDef& table);
std::string ptl_WriteEffectDef(const EffectDef& effect);
std::string ptl_WriteParticleDef(const ParticleDef& def);

struct PtlFuncKey {
    const char* key;
    FuncRef ParticleLook::*member;
};
inline constexpr PtlFuncKey kLookFuncKeys[] = {
    {"scale_func", &ParticleLook::scale_func}, {"alpha_func", &ParticleLook::alpha_func},
    {"red_func", &ParticleLook::red_func},     {"green_func", &ParticleLook::green_func},
    {"blue_func", &ParticleLook::blue_func},
};

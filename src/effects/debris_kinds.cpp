// effects/debris_kinds.cpp
#include "core/text/strings.h"
#include "effects/debris.h"

namespace {

using Fx = StockEffectName;
using Snd = NamedSoundName;

// clang-format off
constexpr DebrisKind kKinds[] = {
    {"HULL", 1.0f, 0, 0, 0, 1.0f, 1, 0,
     {}, {}, {}, {},
     {}, {}, false, false},
    {"WHEEL", 0.3f, 0, 3.5f, 14, 0.5f, 48, 0.45f,
     Fx("Effect_VexpM"), Fx("Effect_DustBounceF"), Fx("Effect_SmlSplash"), Fx("Effect_BurnScar"),
     Snd("IMP_DEBMED_LAND"), Snd("IMP_DEBMED_WATER"), true, false},
    {"CHUNK_S", 0.5f, 0.75f, 2.5f, 16, 1.0f, 12, 0.35f,
     Fx("Effect_VexpS"), Fx("Effect_DustBounceS"), Fx("Effect_SmlSplash"), {},
     Snd("IMP_DEBSML_LAND"), Snd("IMP_DEBSML_WATER"), false, false},
    {"CHUNK_M", 0.4f, 0.5f, 1.5f, 4, 1.0f, 6, 0.25f,
     Fx("Effect_VexpM"), Fx("Effect_DustBounceS"), Fx("Effect_MedSplash"), {},
     Snd("IMP_DEBMED_LAND"), Snd("IMP_DEBMED_WATER"), false, false},
    {"CHUNK_L", 0.15f, 0.25f, 0.5f, 1.5f, 1.0f, 1, 0.1f,
     Fx("Effect_VexpL"), Fx("Effect_DustBounceF"), Fx("Effect_LargeSplash"), {},
     Snd("IMP_DEBLRG_LAND"), Snd("IMP_DEBLRG_WATER"), true, false},
    {"ROCK_S", 0.2f, 0.5f, 1.5f, 4, 1.0f, 12, 0.2f,
     Fx("Effect_PDust_S"), Fx("Effect_DustBounce"), Fx("Effect_SmlSplash"), {},
     Snd("IMP_DEBSML_LAND"), Snd("IMP_DEBSML_WATER"), false, false},
    {"ROCK_M", 0.1f, 0.25f, 1.5f, 3, 1.0f, 6, 0.15f,
     Fx("Effect_PDust_M"), Fx("Effect_DustBounce"), Fx("Effect_MedSplash"), {},
     Snd("IMP_DEBMED_LAND"), Snd("IMP_DEBMED_WATER"), false, false},
    {"ROCK_L", 0.05f, 0.1f, 0.5f, 1.5f, 1.0f, 2, 0.1f,
     {}, Fx("Effect_DustBounce"), Fx("Effect_LargeSplash"), {},
     Snd("IMP_DEBLRG_LAND"), Snd("IMP_DEBLRG_WATER"), true, false},
    {"CHUNKNP_S", 0.5f, 0.75f, 2.5f, 16, 1.0f, 12, 0.35f,
     {}, Fx("Effect_DustBounceS"), Fx("Effect_SmlSplash"), {},
     Snd("IMP_DEBSML_LAND"), Snd("IMP_DEBSML_WATER"), false, false},
    {"CHUNKNP_M", 0.4f, 0.5f, 1.5f, 4, 1.0f, 6, 0.25f,
     {}, Fx("Effect_DustBounceS"), Fx("Effect_MedSplash"), {},
     Snd("IMP_DEBMED_LAND"), Snd("IMP_DEBMED_WATER"), false, false},
    {"CHUNKNP_L", 0.15f, 0.25f, 0.5f, 1.5f, 1.0f, 1, 0.1f,
     {}, Fx("Effect_DustBounceS"), Fx("Effect_LargeSplash"), {},
     Snd("IMP_DEBLRG_LAND"), Snd("IMP_DEBLRG_WATER"), true, false},
    {"CACTUS_", 0.15f, 0.25f, 0.5f, 1.5f, 1.0f, 1, 0.1f,
     {}, Fx("Effect_DustBounceS"), Fx("Effect_MedSplash"), {},
     Snd("IMP_DEBMED_LAND"), Snd("IMP_DEBMED_WATER"), false, true},
    {"CHUNKSF_M", 0.4f, 0.5f, 1.5f, 4, 1.0f, 6, 0.25f,
     Fx("Effect_VexpSL"), Fx("Effect_DustBounceS"), Fx("Effect_MedSplash"), {},
     Snd("IMP_DEBMED_LAND"), Snd("IMP_DEBMED_WATER"), false, false},
};
// clang-format on

}  // namespace

uint8_t debris_KindByName(std::string_view name) {
    for (uint8_t number = 0; number < std::size(kKinds); ++number) {
        if (str_EqualNoCase(kKinds[number].name, name)) return number;
    }
    return 0;
}

const DebrisKind& debris_Kind(uint8_t number) { return kKinds[number < std::size(kKinds) ? number : 0]; }

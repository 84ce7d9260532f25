// audio/named_sounds.h
//
// The sounds that the game's own rules play. They are looked up once, at a mission's start; a name that is not in the
// list does not compile.
//
//     sfx_PlayUI(sfx_NamedSound("NV_ON"));
#pragma once

#include <array>
#include <string_view>

#include "core/listed_name.h"

struct SoundSet;

// clang-format off
inline constexpr std::array<std::string_view, 84> kNamedSoundNames = {
    "FARP_SELECT", "GF_SCOPE", "GF_SCOPE_ZERO", "NV_ON", "NV_OFF", "DRY_CLAYSATCH", "IMP_DEBSML_WATER",
    "IMP_DEBSML_LAND", "IMP_DEBMED_WATER", "IMP_DEBMED_LAND", "IMP_DEBLRG_WATER", "IMP_DEBLRG_LAND", "IMP_VCL_DROP",
    "EXPLO_SHIP_TINY", "EXPLO_SHIP_SM", "EXPLO_SHIP_MED", "EXPLO_SHIP_LG", "EXPLO_SHIP_SM", "EXPLO_VEHCL_LG",
    "EXPLO_HELO_WATER", "EXPLO_HELO_LAND", "EXPLO_HELO_AIR", "TIRE_SKID", "WIN_WHOOSH", "TEXT_END", "THUNDER",
    "LPNV_RAIN_L", "LPNV_RAIN_R", "PUP_EMPTY", "GLASS_SMASH", "MEDIC_KIT_USE", "MEDIC_VOICE", "SURFACE_WTR",
    "BODYWATER1", "FLAG_DO_OT", "FLAG_PU_OT", "FLAG_SV_OT", "FLAG_DO_T", "FLAG_PU_T", "FLAG_SV_T", "FLAG_DO_P",
    "FLAG_PU_P", "FLAG_SV_P", "FLAG_VXDO_OT", "FLAG_VXPU_OT", "FLAG_VXSV_OT", "FLAG_VXDO_T", "FLAG_VXPU_T",
    "FLAG_VXSV_T", "FLAG_VXDO_P", "FLAG_VXPU_P", "FLAG_VXSV_P", "FLAG_WIN_OT", "FLAG_WIN_T", "FLAG_WIN_P",
    "FLAG_VWIN_OT", "FLAG_VWIN_T", "FLAG_VWIN_P", "SPGOAL_PU", "NEW_GOAL", "PSP_THREAT_T", "PSP_THREAT_OT", "PSP_WIN",
    "PSP_LOST", "PSP_LOSTVX", "PSP_THREATVX_OT", "PU_CSCREEN_BUTN", "PU_CSCREEN_CLOSE", "PU_CSCREEN_OPEN",
    "PU_EXIT_CONFIRM", "PU_STATMESSAGE", "PROMOTION", "TO_CROUCH", "TO_PRONE", "TO_STAND", "VX_BERZERKER",
    "VX_BERZERKER_NEUT", "VX_WARN_TEAM", "VX_WARN_NEUT", "MORTAR_REQ", "MP_COMMAND1", "HITTONE", "KILLTONE",
    "HEADSHOTTONE",
};
// clang-format on

using NamedSoundName = ListedName<kNamedSoundNames>;

// Null where the banks have no such set.
inline std::array<const SoundSet*, kNamedSoundNames.size()> NamedSounds;

inline const SoundSet* sfx_NamedSound(NamedSoundName name) { return NamedSounds[name.index]; }

// For what cannot be taken.
inline const SoundSet* sfx_RefusalSound() { return sfx_NamedSound("PUP_EMPTY"); }

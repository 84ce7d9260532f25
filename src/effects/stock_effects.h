// effects/stock_effects.h
//
// The particle effects that the game's own rules start. They are looked up once, at a mission's start; a name that is
// not in the list does not compile.
//
//     ptl_SpawnEffectAt(where, ptl_StockEffect("Effect_SmlSplash"));
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/listed_name.h"

// clang-format off
inline constexpr std::array<std::string_view, 78> kStockEffectNames = {
    "Effect_AirExp", "Effect_BigSplash", "Effect_BullVDirt", "Effect_BullVFlesh", "Effect_BullVGrass",
    "Effect_BullVMetal", "Effect_BullVMud", "Effect_BullVSand", "Effect_BullVSnow", "Effect_BullVStone",
    "Effect_DirtExp", "Effect_pover_bana", "Effect_pover_cact", "Effect_pover_cbls", "Effect_pover_mrsh",
    "Effect_pover_palm", "Effect_pover_pine", "Effect_pover_scrb", "Effect_pover_spin", "Effect_SmokePuff",
    "Effect_TreeFoliageExp", "Effect_TreeWoodExp", "Effect_WaterExp", "Effect_sboatwake", "Effect_sboatwakef",
    "Effect_snowwake", "Effect_DirtWake", "Effect_WaterSplash", "Effect_Boatexp_Bub2m", "Effect_Boatexp_Bub2s",
    "Effect_Boatexp_Bubm", "Effect_Boatexp_Bubs", "Effect_Boatexp_Lastbubm", "Effect_Boatexp_Lastbubs",
    "Effect_Boatexp_Oilm", "Effect_Boatexp_Shockm", "Effect_Boatexp_Shocks", "Effect_DebrisExp",
    "Effect_DebrisFlamel", "Effect_DebrisFlamem", "Effect_DebrisFlames", "Effect_DebrisSmokel", "Effect_DebrisSmokem",
    "Effect_DebrisSmokes", "Effect_DemoDust", "Effect_DemoDustM", "Effect_GiantExp", "Effect_ManFire",
    "Effect_ManFires", "Effect_MedSplash", "Effect_LargeSplash", "Effect_RwDust", "Effect_RwWater", "Effect_RwSnow",
    "Effect_RwGrass", "Effect_RwSand", "Effect_ShipSmoke", "Effect_SmlSplash", "Effect_VexpS", "Effect_VexpM",
    "Effect_VexpL", "Effect_VexpSL", "Effect_BurnScar", "Effect_DustBounce", "Effect_DustBounceS",
    "Effect_DustBounceF", "Effect_HeloGroundHit", "Effect_Type5Bubs", "Effect_Type6Bubs", "Effect_Boat01Steam",
    "Effect_BoatExpSec", "Effect_PDust_S", "Effect_PDust_M", "Effect_PDust_L", "Effect_ShockWater",
    "Effect_underH2O1", "Effect_shalH2O", "Effect_surfaceRings",
};
// clang-format on

using StockEffectName = ListedName<kStockEffectNames>;

// Effect numbers; 0 while there is no such effect.
inline std::array<int32_t, kStockEffectNames.size()> StockEffects;

inline int32_t ptl_StockEffect(StockEffectName name) { return StockEffects[name.index]; }

// Once the definitions are loaded. Reports the names that have none.
void ptl_ResolveStockEffects();

// hud/tips.h
//
// The panel that explains a vehicle, a gun or a sight when the player first meets it.
#pragma once

#include <algorithm>
#include <cstdint>

enum class Tip : int32_t {
    kNone = 0,
    kGroundVehicle = 2,
    kGroundVehicleH = 3,
    kHelicopter = 4,
    kBoat = 5,
    kEmplacedGun = 6,
    kNightVision = 7,
    kScopeElevation = 8,
    kSpectator = 9,
    kScopeUseBinoculars = 15,
    kBinocularRange = 16,
    kMortarUseDesignator = 17,
    kDesignatorHelpsMortar = 18,
};

inline constexpr int32_t kKeyboardTipTicks = 620, kGameplayTipTicks = 1240;
inline constexpr int32_t kTipFadeTicks = 64;

// How often there was occasion for the tips that are shown only the first times.
struct TipCounts {
    int32_t night_vision = 0, scope = 0, binoculars = 0, mortar = 0, designator = 0;
};

struct TipPanelState {
    Tip tip = Tip::kNone;
    int32_t ticks = 0;  // that it is still shown
    TipCounts counts;
};
inline TipPanelState TipPanel;

// In place of the one that is shown, unless the player has switched tips of its kind off.
void hud_ShowTip(Tip tip);

inline void hud_FadeTip() { TipPanel.ticks = std::min(TipPanel.ticks, kTipFadeTicks); }

void hud_DrawTips(bool map_shown);

// hud/instruments/panels.cpp
//
// Which instruments show, by the detail level and by where the soldier sits, and in which order.
#include <utility>

#include "code/dcb.h"
#include "code/weapons/weapondef.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/instruments/instruments.h"
#include "hud/instruments/status_texts.h"
#include "hud/marks/use_prompts.h"
#include "hud/textures.h"
#include "netgame/net_game.h"
#include "session/spectator.h"

namespace {

constexpr int32_t kLastHandCategory = 9;  // those above are vehicles' weapons

void DrawWaypointLine() {
    if (hud_WaypointSwitch && hud_Shows(HudGroup::kWaypoint) && NetGame.game_type != GameType::kAdvanceAndSecure)
        hud_DrawWaypointInfo();
}

void DrawClock() {
    if (!hud_Shows(HudGroup::kClock)) return;
    hud_DrawMissionClock();
    hud_DrawPlayerCount();
}

void DrawForSpectator() {
    if (Spectator.target && Spectator.mode != SpectateMode::kFree) {
        const HudContextState own = std::exchange(HudContext, dcb_FillHudInfo(*Spectator.target));
        if (hud_Shows(HudGroup::kHealth)) hud_DrawHealthBar();
        if (hud_Shows(HudGroup::kTeam)) hud_DrawTeamLabel();
        HudContext = own;
    } else {
        DrawWaypointLine();
    }
    DrawClock();
}

void DrawPosture() {
    hud_DrawStanceIcons();
    if (HudContext.vehicle) hud_DrawCrewPanel();
}

void DrawWeapon() {
    hud_DrawWeaponName();
    hud_DrawClip();
    hud_DrawWeaponIcon();
}

// On foot and at a gun the posture goes with the weapon, on purpose; riders always see theirs, with their vehicle.
void DrawWeaponAndPosture() {
    if (!hud_Shows(HudGroup::kWeapon)) return;
    hud_DrawWeaponName();
    hud_DrawClip();
    DrawPosture();
    hud_DrawWeaponIcon();
}

void DrawBySeat() {
    if (!HudContext.vehicle) return DrawWeaponAndPosture();
    switch (HudContext.seat) {
        case SeatKind::kGunner: DrawWeaponAndPosture(); break;
        case SeatKind::kPassenger:
            DrawPosture();
            if (hud_Shows(HudGroup::kWeapon)) DrawWeapon();
            break;
        case SeatKind::kController:
        case SeatKind::kDriver:
            hud_DrawVehicleIcon();
            DrawPosture();
            if (HudContext.weapon && HudContext.weapon->category > kLastHandCategory) DrawWeapon();
            break;
        default: break;
    }
}

bool IsFlying() { return HudContext.height_above_ground != 0 || HudContext.altitude != 0 || HudContext.climb != 0; }

}  // namespace

void hud_DrawPanels() {
    if (Spectator.on) return DrawForSpectator();

    hud_DrawSpriteParts(HudPictures.static_frame, HudPictures.static_frame_parts, kHudWhite, HudPos.static_frame.at);
    if (hud_Shows(HudGroup::kHealth)) hud_DrawHealthBar();
    DrawBySeat();
    hud_DrawHeatBar();
    hud_DrawGearIcons();
    hud_DrawCarriedIcon();
    DrawClock();
    if (hud_Shows(HudGroup::kHeight) && IsFlying()) hud_DrawHeightGauge();
    hud_DrawUsePrompts();
    DrawWaypointLine();
    if (hud_Shows(HudGroup::kPower)) hud_DrawPowerBar();
    if (hud_Shows(HudGroup::kTeam)) hud_DrawTeamLabel();
    if (hud_Shows(HudGroup::kSlotBar)) hud_DrawSlotBar();
}

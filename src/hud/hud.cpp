// hud/hud.cpp
//
// The display's frame: what is drawn, in which order; and its life from a mission's start to its end.
#include "hud/hud.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "hud/cockpit.h"
#include "hud/context.h"
#include "hud/hud_mode.h"
#include "hud/instruments/instruments.h"
#include "hud/instruments/message_lines.h"
#include "hud/instruments/status_texts.h"
#include "hud/map/radar.h"
#include "hud/marks/aiming.h"
#include "hud/marks/hit_directions.h"
#include "hud/marks/name_tags.h"
#include "hud/marks/objective_panels.h"
#include "hud/marks/world_symbols.h"
#include "hud/projection.h"
#include "hud/textures.h"
#include "mission/mission_header.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kElementsShown = 0x2;                       // in HudLevel
constexpr int32_t kShowsInstrument = 0x1, kShowsRadar = 0x2;  // in GameRecord.showgun

constexpr int32_t kGridOriginType = 2043;
constexpr uint32_t kMapTurnedFlag = 0x20;  // of the mission
constexpr int32_t kSameHeight = 2 * kFixOne;
constexpr uint8_t kLockWarningKey = 255;
constexpr uint16_t kLockWarningTicks = 20;

const SoundSet* g_lock_warning = nullptr;

DCB* FindGridOrigin() {
    for (DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (marker.def && marker.def->type_id == kGridOriginType) return &marker;
    }
    return nullptr;
}

Argb GoalColor(int32_t above_player) {
    if (above_player < -kSameHeight) return 0xFF20407F;
    return above_player > kSameHeight ? 0xFF7F5000 : 0xFF007000;
}

void WarnOfLock(const DCB& player) {
    if (LocalPlayer.lock_warn == 0 || Spectator.on || GameRecord.hud_detail == kHudDetailNone) return;
    sfx_PlayAttachedEx(player, g_lock_warning,
                       {.position = player.loc.pos, .key = kLockWarningKey, .lifetime = kLockWarningTicks});
}

void DrawAim(DCB& player) {
    const DCB* vehicle = HudContext.vehicle;
    if (vehicle && vehicle->def->attrib.Has(ItemAttrib::kEWeap) && HudContext.seat == SeatKind::kController)
        hud_DrawGunAimPip();
    if (vehicle && player.controlled->def->attrib2.Has(ItemAttrib2::kIsTurret)) hud_DrawTurretPip();
    hud_DrawWorldMarkers(player);
}

void DrawElements(DCB& player) {
    const bool plays = !Spectator.on;
    if (plays && GameRecord.showgun & kShowsInstrument && HudContext.slot) hud_DrawInstrumentModel();
    DrawAim(player);
    hud_DrawPanels();
    hud_DrawGameInfo();
    hud_DrawFlagCarrier();
    hud_DrawSpecModeLabel();
    if (plays) LocalPlayer.binocular_view ? hud_DrawRangeReadout() : hud_DrawScopeInfo();
    hud_DrawObjectiveSymbols();
    hud_DrawTakeoverState();
    hud_DrawVehicleClassSymbols();
    hud_DrawVehicleDisplay();
    if (GameRecord.showgun & kShowsRadar && hud_Shows(HudGroup::kRadar)) hud_DrawRadar();
    hud_DrawNameTags();
    if (!NetGame.networked) hud_DrawMessageLog();  // else the frame draws it, for the fallen too
    hud_DrawOrders();
    if (plays) hud_DrawObjectiveInfo();
    hud_DrawImpactPreview();
}

}  // namespace

void hud_LoadFxDef() {
    hud_ReadLayoutFiles();
    g_lock_warning = sfx_FindSound("LPLOCKONME");
    hud_WaypointSwitch = 1;
    HudContext = {};
    hud_Reset();
    hud_ResetMarkers();
    hud_GoalMarkerObject = FindGridOrigin();
    HudMapTurn = BmsHeader.flags.Bits() & kMapTurnedFlag ? static_cast<uint32_t>(kHalfTurn) : 0;
    HudOrders = {};
    HudTimers = {};
    HudSpot = {};
    HudTargetTicks = 0;
}

void hud_ResetModels() {
    HudFxModels.instrument.model = nullptr;
    for (HudFxModel& power : HudFxModels.powers) power.model = nullptr;
    hud_ForgetTextures();
    HudContext = {};
    hud_GoalMarkerObject = nullptr;
    g_lock_warning = nullptr;
}

void hud_ApplyDetail() { hud_SetDeclutter(Spectator.on ? kHudDetailNone : GameRecord.hud_detail); }

void hud_Reset() {
    hud_ClearTrackedObjects();
    hud_ClearHitDirections();
    hud_ApplyDetail();
    hud_ResetIconFades();
}

void hud_Tick() {
    hud_TickTimers();
    hud_TimeStep();
    Spectator.label_ticks = std::max(Spectator.label_ticks - 1, 0);
    const DCB* player = LocalPlayer.dcb;
    if (!player) return;
    if (!player->flags.Has(DcbFlag::kDead))
        WarnOfLock(*player);
    else
        HudMapMode = MapMode::kClosed;
}

void hud_Draw() {
    DCB* player = LocalPlayer.dcb;
    if (MissionRun.end_sequence || LocalPlayer.whiteout != 0 || !player) return;
    HudContext = dcb_FillHudInfo(*player);
    hud_ViewObject = player;
    hud_CrosshairObject = HudContext.target;
    if (HudContext.goal_number != 0) HudGoalColor = GoalColor(HudContext.goal.z - player->loc.pos.z);
    if (GameRecord.hud_detail == kHudDetailNone) return hud_DrawSpecModeLabel();

    hud_BeginProjection(player->loc.pos);
    if (HudLevel & kElementsShown) DrawElements(*player);
}

void hud_TickTimers() {
    for (int32_t& left : HudTimers) left = std::max(left - 1, 0);
}

void hud_CycleMapMode() {
    HudMapMode = HudMapMode == MapMode::kClosed  ? MapMode::kFirst
                 : HudMapMode == MapMode::kFirst ? MapMode::kSecond
                                                 : MapMode::kClosed;
}

HudSavedState hud_SaveState() {
    HudSavedState record = {};
    std::memcpy(record.data(), &hud_WaypointSwitch, sizeof hud_WaypointSwitch);
    return record;
}

bool hud_LoadState(std::span<const uint8_t> section) {
    if (section.size() != sizeof(HudSavedState)) return false;
    std::memcpy(&hud_WaypointSwitch, section.data(), sizeof hud_WaypointSwitch);
    return true;
}

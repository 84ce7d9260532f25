// weapons/local_player.cpp
#include "weapons/local_player.h"

#include <algorithm>
#include <utility>

#include "characters/chase_camera.h"
#include "characters/world_update.h"
#include "code/dcb_pool.h"
#include "code/weapons/aiming.h"
#include "code/weapons/inventory.h"
#include "core/error_log.h"
#include "hud/markers.h"
#include "hud/tips.h"
#include "mission/mission_header.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "platform/dialogs/box.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "session/session.h"
#include "settings/weapon_list.h"
#include "weapons/player/aim.h"
#include "weapons/player/goals.h"
#include "weapons/player/gun_pose.h"
#include "weapons/player/impact_preview.h"
#include "weapons/player/saved_image.h"
#include "weapons/player/troop_input.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr float kLeastMapZoom = 0.0625f;
constexpr int32_t kMapToRadarScale = 8;

constexpr int32_t kHurtFade = 2, kWhiteoutFade = 4;
constexpr int32_t kSettledShade = 196;

Inventory g_local_slots;  // his inventory where the host keeps none for him

bool g_had_binoculars = false;

int NumberOf(const InvSlot* slot) {
    const Inventory& slots = *LocalPlayer.slots;
    const auto found = std::ranges::find(slots, slot, [](const InvSlot& each) { return &each; });
    return found == slots.end() ? kAnySlot : static_cast<int>(found - slots.begin());
}

// A start

void ResetRecord() {
    LocalPlayer = {.sight_dot = 1, .nvg = BmsHeader.flags.Has(MissionFlag::kNightVision)};
    AimTransition = RaiseTransition = {};
    g_had_binoculars = false;
    player_ResetControls();

    const float zoom = 1 - BmsHeader.map_zoom;
    const float scale = (zoom >= kLeastMapZoom ? std::min(zoom, 1.0f) : kLeastMapZoom) * kFixOne;
    LocalPlayer.radar_scale = static_cast<int32_t>(scale);
    LocalPlayer.map_scale = static_cast<int32_t>(scale * kMapToRadarScale);
}

void ReportMissingSoldier() {
    pl_Box(
        {.text = "Could not find player dcb in list of dcbs sent from the server!\r\n\r\n", .kind = PlBoxKind::kError});
}

void TakeIdentity(DCB& soldier) {
    const SideChoice& side = GameRecord.SideOf(soldier.team);
    soldier.char_class = side.char_class;
    AsPerson(&soldier)->loadout = side.voice;
    if (!NetGame.IsClient()) soldier.name = GameRecord.player_name;  // the host may tell two of one name apart
    soldier.prev_slot = nullptr;
    soldier.view_offset = {0, 0, kEyeHeight};
}

void GiveLoadout(DCB& soldier, SrvPlayer* refreshed_by_host) {
    std::array<LoadoutEntry, kLoadoutWeapons> weapon_list = {};
    wpndef_WeaponList(weapon_list, GameRecord.loadout);

    Inventory& slots = *LocalPlayer.slots;
    inv_Clear(slots, soldier);
    wpnslots_loadall(soldier, slots, weapon_list);
    inv_StartRoundsByClass(slots, soldier.char_class, LocalPlayer.class_counts);
    inv_RefillAll(slots, &soldier);
    if (refreshed_by_host) server_RefreshLoadout(*refreshed_by_host);

    player_SelectWeapon(LocalPlayer.wanted_slot);
    player_ResetAim();
    LocalPlayer.session_mode = GameRecord.view_value;
    sys_ErrLog("player_initplayer: loading all weapons for dev");
}

// A tick

void UpdateBinoculars(const DCB& soldier) {
    const bool can_hold_still = soldier.hit_points >= 1 && !MissionRun.end_sequence && !LocalPlayer.moving_keys;
    LocalPlayer.binocular_raised = LocalPlayer.binoculars && can_hold_still;
    const bool looks = LocalPlayer.binocular_raised && ChaseCamera.mode != kCameraChase;
    if (!std::exchange(LocalPlayer.binocular_view, looks) && looks) player_PickViewJitter();

    if (std::exchange(g_had_binoculars, LocalPlayer.binoculars) == LocalPlayer.binoculars) return;
    if (!LocalPlayer.binocular_view) return hud_FadeTip();
    if (std::exchange(TipPanel.counts.binoculars, 1) == 0) hud_ShowTip(Tip::kBinocularRange);
}

// Such a weapon comes up when he fires it.
void UpdateHandGun(const DCB& soldier) {
    const WeaponDef* weapon = player_HeldWeapon();
    if (!weapon || !weapon->Has(WeaponFlag::kHandGunUp) || AimTransition.active) return;
    const bool up = soldier.flags.Has(DcbFlag::kHasFired);
    if (up != AimTransition.rest) return;
    AimTransition.slot = soldier.cur_slot;
    up ? pose_MoveToEye(*weapon) : pose_MoveToRest(*weapon);
}

// A mortar is served kneeling. He may also begin a mission with it, or get out of a car: then he stands, and while he
// keeps it no key makes him kneel.
void KneelForMortar(const DCB& soldier) {
    constexpr uint32_t kTicksToBeGranted = 16;
    if (!objwpn_FlagTest(WeaponFlag::kForceCrouch, soldier.cur_slot) || LocalPlayer.chosen_slot != soldier.cur_slot)
        return;
    const bool is_on_foot = !soldier.controlled && !soldier.flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden});
    if (is_on_foot && !LocalPlayer.want_crouch && gameTick % kTicksToBeGranted == 0)
        client_SendViewMode(Posture::kCrouch);
}

// The dead let go of their keys unheard.
void DropWhatKeysHold(const DCB& soldier) {
    if (!soldier.flags.Has(DcbFlag::kDead)) return;
    LocalPlayer.fire_hold_tick = 0;
    LocalPlayer.return_slot = nullptr;
}

void FadeFlashes() {
    const auto fade = [](int32_t& level, int32_t step) { level = std::max(level - step, 0); };
    fade(LocalPlayer.hurt_level, kHurtFade);
    fade(LocalPlayer.hit_flash, kHurtFade);
    fade(LocalPlayer.whiteout, kWhiteoutFade);
    if (LocalPlayer.fade_count > 1) LocalPlayer.fade_count = std::max(LocalPlayer.fade_count - 1, kSettledShade);
}

}  // namespace

bool player_initPlayer() {
    ResetRecord();
    LocalPlayer.dcb = player_FindOwnDcb();
    if (!LocalPlayer.dcb) {
        ReportMissingSoldier();
        return false;
    }
    DCB& soldier = *LocalPlayer.dcb;
    LocalPlayer.wanted_slot = kPrimaryWeaponSlot;
    TakeIdentity(soldier);

    SrvPlayer* record = NetGame.is_host ? server_FindPlayerByObject(soldier) : nullptr;
    LocalPlayer.slots = record ? &record->slots : &g_local_slots;
    if (!record) sys_ErrLog("player_initPlayer: not using net weapon slots");
    if (PreviousMission.player_carried) {
        if (record && !NetGame.networked) server_RefreshLoadout(*record);  // his kinds of rounds
        player_AdoptLocalSlots();
    } else {
        GiveLoadout(soldier, NetGame.networked ? nullptr : record);
    }

    soldier.flags.Clear(DcbFlag::kHidden);
    player_ResetCrosshair();
    player_ListGoals();
    return true;
}

void player_UpdateFrame() {
    if (!LocalPlayer.dcb) return;
    UpdateBinoculars(*LocalPlayer.dcb);
    UpdateHandGun(*LocalPlayer.dcb);
    KneelForMortar(*LocalPlayer.dcb);
    DropWhatKeysHold(*LocalPlayer.dcb);
    pose_StepTransitions();
    player_UpdateFieldOfView();
    FadeFlashes();
    player_UpdateGoal();
    action_UpdateRunning();
    for (int32_t* left : {&LocalPlayer.medic_wait, &LocalPlayer.lock_warn}) *left = std::max(*left - 1, 0);
    if (!NetGame.networked && !MissionRun.end_sequence) LocalPlayer.finish_tick = WorldTicks;
    player_PredictImpact();
}

DCB* player_FindOwnDcb() {
    for (DCB& soldier : dcb_People()) {
        if (soldier.flags.Has(DcbFlag::kPlayer) && soldier.net_id == net_GetLocalConnectionId()) return &soldier;
    }
    return nullptr;
}

InvSlot* player_HeldSlot() {
    InvSlot* slot = LocalPlayer.dcb ? LocalPlayer.dcb->cur_slot : nullptr;
    return slot && slot->weapon ? slot : nullptr;
}

WeaponDef* player_HeldWeapon() { return player_HeldSlot() ? player_HeldSlot()->weapon : nullptr; }

void player_KeepLocalSlots() {
    if (!LocalPlayer.slots) return;
    const int held = NumberOf(LocalPlayer.dcb ? LocalPlayer.dcb->cur_slot : nullptr);
    CarriedKit = {*LocalPlayer.slots,
                  held != kAnySlot ? held : LocalPlayer.wanted_slot,
                  NumberOf(LocalPlayer.special_slot),
                  LocalPlayer.class_counts,
                  LocalPlayer.bucket_counts,
                  LocalPlayer.dcb ? AsPerson(LocalPlayer.dcb)->carried_weight : 0,
                  GameRecord.loadout};
}

// What a weapon was doing, its heat and its effects belong to the mission before.
void player_AdoptLocalSlots() {
    if (!LocalPlayer.dcb || !LocalPlayer.slots) return;
    Inventory& slots = *LocalPlayer.slots;
    for (size_t number = 0; number < slots.size(); ++number) {
        const InvSlot& kept = CarriedKit.slots[number];
        slots[number] = {.weapon = kept.weapon,
                         .holder = LocalPlayer.dcb,
                         .clip_rounds = kept.clip_rounds,
                         .zero = kept.zero,
                         .zero_range = kept.zero_range,
                         .zero_angle = kept.zero_angle,
                         .zoom = kept.zoom};
        if (kept.weapon) LocalPlayer.dcb->flags2.Set(inv_GearOf(*kept.weapon));
    }
    AsPerson(LocalPlayer.dcb)->carried_weight = CarriedKit.weight;
    LocalPlayer.class_counts = CarriedKit.class_counts;
    LocalPlayer.bucket_counts = CarriedKit.bucket_counts;
    LocalPlayer.special_slot = CarriedKit.special != kAnySlot ? &slots[CarriedKit.special] : nullptr;
    if (CarriedKit.held == kAnySlot || !slots[CarriedKit.held].weapon)
        return static_cast<void>(player_SelectWeapon(kAnySlot));

    player_TakeInHand(slots[CarriedKit.held]);
}

void player_ResetCrosshair() {
    if (InvSlot* slot = player_HeldSlot()) slot->crosshair = 0;
}

void player_ForgetObject(const DCB& object) {
    const auto forget = [&](DCB*& link) { link = link == &object ? nullptr : link; };
    forget(LocalPlayer.view_target);
    forget(LocalPlayer.map_cursor);
    forget(LocalPlayer.goal);
    std::ranges::for_each(LocalPlayer.marked, forget);
    std::ranges::for_each(LocalPlayer.goal_list, forget);
}

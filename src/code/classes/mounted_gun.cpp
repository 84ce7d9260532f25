// code/classes/mounted_gun.cpp
//
// `gun_yaw` and `gun_pitch` are what the barrel falls short of the gun's own angles: they count to the right, and down.
#include "code/classes/mounted_gun.h"

#include "ai/ai_record.h"
#include "audio/positional.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "audio/sound_system.h"
#include "code/dcb_pool.h"
#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "code/seats/gunner.h"
#include "code/seats/seats.h"
#include "code/weapons/aiming.h"
#include "code/weapons/gun_groups.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "effects/effect_instance.h"
#include "effects/object_effects.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "picture/scene/object_passes.h"
#include "picture/scene/player_view.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"
#include "server/rules/scoring.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kIdleThinkTicks = 992, kMountedThinkTicks = 62, kDyingThinkTicks = 31;

constexpr int32_t kTurretStep = 9621300;                                              // in a think
constexpr int32_t kPlayersLead = math_Degrees(90), kComputersLead = math_Degrees(4);  // of the view before a turret

constexpr uint32_t kMountCheckMask = 127;
constexpr int32_t kTicksBetweenCalls = 124;
constexpr uint8_t kSpinDownTicks = 60;
constexpr int kSpinPerTickLeft = 32;

int32_t Angle(int16_t offset) { return offset << 16; }
int16_t Offset(int32_t angle) { return static_cast<int16_t>(angle >> 16); }

bool IsOnWreck(const DCB& gun) {
    const DCB* parent = gun.parent;
    return parent && parent->def && parent->def->attrib.Has(ItemAttrib::kPlayerControl) &&
           parent->flags.Has(DcbFlag::kDead);
}

// The mount

// A client that has lost the gun's parent drops the gun, and asks for both.
void AskForBoth(VehicleDcb& gun) {
    net_SendToHost(ClientRequestObject{.object = dcb_GetHandle(gun.parent)});
    objwpn_LeaveGroup(*gun.parent);
    net_SendToHost(ClientRequestObject{.object = dcb_GetHandle(&gun)});
    dcb_Free(&gun);
}

void ShareFate(DCB& gun, DCB& vehicle) {
    gun.flags.Clear({DcbFlag::kDead, DcbFlag::kHusk});
    gun.hit_points = vehicle.hit_points;
    gun.interior_refs = vehicle.interior_refs;
    for (const DcbFlag shared : {DcbFlag::kHidden, DcbFlag::kIndoors})
        gun.flags.SetIf(vehicle.flags.Has(shared), shared);
}

// A gun on the hull itself turns the vehicle's own turret.
void SteerTurretOf(DCB& parent, const VehicleDcb& gun) {
    AiRecord* ai = parent.ai;
    if (!ai || !ai->def) return;
    int32_t yaw = Angle(gun.gun_yaw), pitch = Angle(gun.gun_pitch);
    if (ai->def->type == AiType::kGround) ai->turret_place.yaw = ai->turret_place2.yaw = yaw;

    const InvSlot* slot = objwpn_GetMountedSlot(parent);
    if (ai->def->type != AiType::kHelo || !slot || !slot->weapon) return;
    objwpn_Clamp(yaw, slot->weapon->yaw_range, -slot->weapon->yaw_range);
    objwpn_Clamp(pitch, slot->weapon->pitch_max, slot->weapon->pitch_min);
    ai->turret_place.yaw = ai->turret_place2.yaw = yaw;
    ai->turret_place.pitch = ai->turret_place2.pitch = pitch;
}

void SitOnMount(VehicleDcb& gun, DCB& parent) {
    gun.flags.Set(DcbFlag::kStatic);
    const GpmUserpoint* mount = dcb_Userpoint(parent.graphic, static_cast<uint8_t>(gun.mount_point));
    if (!mount) {
        gun.loc = parent.loc;
        gun.prev_loc = parent.prev_loc;
        gun.mat = dcb_CurrentMatrix(parent);
        return;
    }
    if (mount->sub_object <= 0) SteerTurretOf(parent, gun);
    objdraw_RunPreDraw(parent);
    gun.prev_loc = gun.loc;
    gun.loc = objwpn_PointPlacement(parent, *parent.graphic, *mount);
    gun.mat = dcb_BuildMatrix(gun);
}

// What it is mounted on may not be known yet when the gun is made.
void TakeMount(VehicleDcb& gun) {
    const AttachedWeapon* mount = objwpn_MountOn(gun.parent, gun);
    gun.mount_point = mount ? static_cast<int8_t>(mount->point) : kUnknownMountPoint;
    if (!mount) return;
    const ItemDefS& carrier = *gun.parent->def;
    gun.gun_slot.holder = gun.parent;
    gun.gun_role.SetIf(carrier.controller_weapon == gun.mount_index + 1, GunRole::kServesController);
    gun.gun_role.SetIf(carrier.gunner_weapon == gun.mount_index + 1, GunRole::kServesGunner);
}

// False when the gun has nothing more to do in this tick.
bool FollowParent(VehicleDcb& gun) {
    DCB& parent = *gun.parent;
    if (IsOnWreck(gun)) {
        gun.flags.Set(DcbFlag::kHidden);
        return false;
    }
    if (parent.freed) {
        if (!NetGame.IsClient()) gun.parent = nullptr;  // before a stranger takes its slot
        if (NetGame.IsClient() && (gameTick & kMountCheckMask) == kMountCheckMask) AskForBoth(gun);
        return false;
    }
    if (!gun.gun_slot.weapon) return false;
    if (gun.mount_point == kUnknownMountPoint) TakeMount(gun);
    objwpn_MountSlot(gun);
    if (dcb_IsVehicle(parent)) ShareFate(gun, parent);
    // A turret's own gun goes out of sight with it.
    if (dcb_IsEWeapCarrier(parent)) gun.flags.SetIf(parent.flags.Has(DcbFlag::kHidden), DcbFlag::kHidden);
    SitOnMount(gun, parent);
    return true;
}

// The gunner

// At a limit it is the gunner's view that gives way.
void HoldWithin(int16_t& offset, int32_t upper, int32_t lower, int32_t gun_angle, int32_t& view_angle) {
    int32_t angle = Angle(offset);
    if (!objwpn_Clamp(angle, upper, lower)) return;
    offset = Offset(angle);
    view_angle = gun_angle - angle;
}

void KeepWithinLimits(VehicleDcb& gun, DCB& gunner) {
    const AimLimits limits = objwpn_AimLimits(&gun.gun_slot, gun);
    const bool turns_all_round = limits.yaw_max >= math_Degrees(180) || limits.yaw_max < limits.yaw_min;
    if (!turns_all_round) {
        HoldWithin(gun.gun_yaw, limits.yaw_max, limits.yaw_min, gun.loc.yaw, gunner.loc.yaw);
    }
    HoldWithin(gun.gun_pitch, limits.pitch_max, limits.pitch_min, gun.loc.pitch, gunner.loc.pitch);
}

// A tank's commander tells the player at the other gun to fire.
void PassOnCommand(VehicleDcb& gun, const DCB& gunner) {
    const DCB* own_gun = LocalPlayer.dcb ? objwpn_MannedGun(*LocalPlayer.dcb) : nullptr;
    if (!own_gun || !gun.parent || own_gun->parent != gun.parent || !gunner.control_bits.Has(Control::kHorn)) return;
    if (static_cast<int32_t>(gameTick) - gun.com2gun_tick <= kTicksBetweenCalls) return;
    gun.com2gun_tick = static_cast<int32_t>(gameTick);
    if (player_IsLocal(gunner)) return;
    sfx_Play3DFull(&gunner, sfx_VoiceSound(&gunner, VoiceKey::kTankCommand), gunner.loc.pos);
    msg_AddChatLine(text_Get("HUD", "HUD_COM2GUN"));
}

void AttendToGunner(VehicleDcb& gun) {
    if (gun.holder->controlled != &gun) {
        gun.holder = nullptr;
        gun.seat_riders[kGunSeat] = kNoHandle;
        return objwpn_LetGo(gun.gun_slot);
    }
    KeepWithinLimits(gun, *gun.holder);
    PassOnCommand(gun, *gun.holder);
    gun.think_timer = 0;
}

// A turret turns at its own pace, and the gunner's view may be only so far ahead of it.
void TurnTurret(VehicleDcb& gun, DCB& gunner) {
    constexpr int32_t kHalfUnit = 0x8000;
    const int32_t yaw = Angle(gun.gun_yaw) + kHalfUnit, pitch = Angle(gun.gun_pitch) + kHalfUnit;
    int32_t lag = gun.loc.yaw - gunner.loc.yaw - yaw;
    if (player_IsLocal(gunner) || !gunner.flags.Has(DcbFlag::kPlayer)) {
        const int32_t most = player_IsLocal(gunner) ? kPlayersLead : kComputersLead;
        lag = std::clamp(lag, -most, most);
        gunner.loc.yaw = gun.loc.yaw - lag - yaw;
    }
    gun.gun_yaw = Offset(yaw + std::clamp(lag, -kTurretStep, kTurretStep));
    gun.gun_pitch =
        Offset(pitch + std::clamp(gun.loc.pitch - gunner.loc.pitch - pitch, -kTurretStep, kTurretStep) - gunner.recoil);
}

void FollowView(VehicleDcb& gun, DCB& gunner) {
    if (gun.def->attrib2.Has(ItemAttrib2::kIsTurret)) return TurnTurret(gun, gunner);
    gun.gun_yaw = Offset(gun.loc.yaw - gunner.loc.yaw);
    gun.gun_pitch = Offset(gun.loc.pitch - gunner.recoil - gunner.loc.pitch);
}

// Firing

void RunFireLoop(VehicleDcb& gun) {
    InvSlot& slot = gun.gun_slot;
    if (slot.fire_loop_ticks == 0 || !slot.weapon) return;
    if (sfx_SoundOn)
        sfx_PlayAttachedEx(gun, slot.weapon->fire_loop.set,
                           {.position = gun.loc.pos, .lifetime = slot.fire_loop_ticks});
    gun.spin_down = kSpinDownTicks;
    if (--slot.fire_loop_ticks == 0) sfx_Play3DFull(&gun, slot.weapon->trail_off.set, gun.loc.pos);
}

void SpinBarrels(VehicleDcb& gun) {
    if (gun.spin_down > 0) gun.barrel_spin += --gun.spin_down * kSpinPerTickLeft;
}

// The end

void Wreck(DCB& gun, int32_t think_ticks) {
    if (gun.holder) seat_LeaveIfHost(*gun.holder);
    dcb_MarkDestroyed(gun);
    gun.think_timer = think_ticks;
}

void BlowApart(DCB& gun, int32_t think_ticks) {
    Wreck(gun, think_ticks);
    sfx_Play3DFar(gun.loc.pos, gun.def->sounds.death.set, &gun);
    ptl_SpawnEffectAt(gun.loc.pos, gun.def->effects.death.effect);
}

bool IsBeforeHisEyes(const VehicleDcb& gun) {
    const DCB* player = LocalPlayer.dcb;
    return player && objwpn_MannedGun(*player) == &gun && SceneView.inside == player &&
           player->cur_slot == &gun.gun_slot && gun.gun_slot.weapon && gun.gun_slot.weapon->first_person_model;
}

}  // namespace

void mountgun_Bind(DCB& object) {
    VehicleDcb* gun = dcb_RequireVehicle(object);
    if (!gun || !gun->def) return;
    objwpn_WeaponInfo(gun->gun_slot, *gun);
    if (gun->graphic && gun->gun_slot.weapon) {
        gun->camera_point = objwpn_MountByName("CAMERA", gun->graphic);
        gun->gunner_point = objwpn_MountByName("USEGUN", gun->graphic);
        gun->gun_barrels = objwpn_FindBarrels(*gun, gun->gun_slot.weapon);
    }
    TakeMount(*gun);
    mountgun_Frame(*gun);
}

void mountgun_Frame(DCB& object) {
    VehicleDcb* gun = dcb_RequireVehicle(object);
    if (!gun || (gun->parent && !FollowParent(*gun))) return;
    if (gun->holder) AttendToGunner(*gun);
    RunFireLoop(*gun);
    SpinBarrels(*gun);
}

void ewep_Think(DCB& object, ThinkEvent event, const ObjectHit&) {
    VehicleDcb* gun = dcb_RequireVehicle(object);
    if (!gun || !gun->def) return;
    if (gun->flags.Has(DcbFlag::kHusk)) {
        gun->think_timer = kIdleThinkTicks;
        return;
    }
    if (gun->holder) {
        FollowView(*gun, *gun->holder);
    } else if (gun->parent) {
        gun->interior_refs = gun->parent->interior_refs;
        gun->think_timer = kMountedThinkTicks;
    } else if (gun->think_timer <= 0) {
        gun->think_timer = kIdleThinkTicks;
    }

    if (!NetGame.is_host) {
        if (event == ThinkEvent::kDestroyed) BlowApart(*gun, kIdleThinkTicks);
    } else if (gun->flags.Has(DcbFlag::kDead)) {
        server_SendPlayerState(*gun, kWholeObject);
        Wreck(*gun, kDyingThinkTicks);
    } else if (gun->hit_points <= 0) {
        BlowApart(*gun, kDyingThinkTicks);
        server_ScoreWithUpdate(*gun, gun->killer);
    }
}

void ewep_PreRender(const DCB& object) {
    const VehicleDcb* gun = AsVehicle(&object);
    if (!gun) return;
    ControlRegisters[ControlDriver("EWEAP_GUNYAW")].value = gun->gun_yaw;
    ControlRegisters[ControlDriver("EWEAP_GUNPITCH")].value = gun->gun_pitch;
    ControlRegisters[ControlDriver("WEAP_SPIN")].value = gun->barrel_spin;
    ControlRegisters[ControlDriver("HEAT_GLOW")].value =
        gun->gun_slot.weapon ? std::min(wpn_HeatLevel(gun->gun_slot), kHottestToFire) : 0;
}

void ewep_Draw(GpmRModel& mesh, uint32_t draw_flags, DCB& gun, int) {
    const VehicleDcb* record = AsVehicle(&gun);
    if (IsOnWreck(gun) || (record && IsBeforeHisEyes(*record))) return;
    objdraw_RunPreDraw(gun);
    objdraw_DrawWhole(mesh, draw_flags, dcb_CurrentMatrix(gun), gun.husk_final ? 0 : gun.hidden_parts | HiddenRooms);
}

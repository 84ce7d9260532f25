// characters/soldier/lifecycle.cpp
//
// How a soldier begins: when he is created, and whenever he is put somewhere anew.
#include "ai/event_routines.h"
#include "ai/route.h"
#include "characters/local_view.h"
#include "characters/soldier.h"
#include "characters/soldier/net_state.h"
#include "characters/soldier/steps.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/objects/hit_points.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "effects/effect_instance.h"
#include "mission/create_object.h"
#include "mission/groups.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "picture/shadows/shadow.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr int kTicksToStandUp = 12;
constexpr int kTicksAfterLoading = 124;
constexpr int32_t kFirstLookAhead = math_Metres(3);

// One of sixteen times, with neighbouring ids far apart.
int SettlingTicks(int32_t id) { return ((id & 0xC) + ((id & 2) + (id & 1) * 4) * 8) * 8 + 10; }

AnimMotion Animate(DCB& soldier, int ticks) {
    AnimMotion motion;
    while (ticks-- > 0) motion = anim_UpdateDcb(soldier);
    return motion;
}

void StartAction(DCB& soldier, int32_t action) {
    soldier_SetAction(soldier, action);
    soldier.anim_upper_request = action;
}

int32_t HeightAboveSupport(PersonDcb& soldier, const AnimMotion& motion) {
    soldier.support_count = 0;
    const int32_t height = soldier_GroundContact(soldier, motion).height;
    soldier.support_count = 0;
    return height;
}

// His eyes too, which would else come upright only after his body.
void Straighten(PersonDcb& soldier) {
    soldier_BodyPitch(soldier) = soldier.loc.roll = soldier.head_roll = soldier.lean = soldier.pitch_follow = 0;
    soldier.flags2.Clear(DcbFlag2::kPitchRecovery);
}

// Upright, and with no network state to follow.
void StandStraight(PersonDcb& soldier) {
    soldier_FaceWholly(soldier, soldier.loc.yaw);
    Straighten(soldier);
    soldier.loc.pitch = soldier.prev_loc.roll = 0;
    soldier.net_target = soldier.loc.pos;
    soldier.net_yaw = soldier.loc.yaw;
    if (!soldier.anim_main) anim_SetUpFromItem(soldier);
}

void RememberThePlace(PersonDcb& soldier) {
    soldier.respawn_loc = soldier.loc.pos;
    soldier.respawn_yaw = soldier.loc.yaw;
    soldier.respawn_flags = soldier.flags;
    soldier.respawn_flags.Clear(kDead);
}

void ForgetEnemies(PersonDcb& soldier) {
    soldier.last_attacker = soldier.target_obj = nullptr;
    soldier.alert_count = 0;
    if (soldier.placement_rec) soldier.placement_rec->lock_target = nullptr;
}

// A computer soldier's start

void Arm(PersonDcb& soldier) {
    const ItemDefS& item = *soldier.def;
    const auto ammo = [](std::string_view name) {
        return static_cast<uint8_t>(name.empty() ? 0 : ammo_FindByName(name));
    };
    soldier.ammo_close = ammo(item.ammo_closeattack);
    soldier.ammo_main = ammo(item.ammo_easyrocket);
    soldier.ammo_second = ammo(item.ammo_advancedrocket);
    soldier.ammo_marker = ammo(item.ammo_marker3);
    soldier.launch_close = objwpn_MountByName(item.launchups_closeattack, soldier.graphic);
    soldier.launch_main = objwpn_MountByName(item.launchups_rocket, soldier.graphic);
    soldier.launch_marker = objwpn_MountByName(item.launchups_marker3, soldier.graphic);
    soldier.clip_rounds = static_cast<int16_t>(item.clip_size);
}

int32_t FirstAction(const PersonDcb& soldier) {
    const PlacementRec* record = soldier.placement_rec;
    int32_t action = record && record->patrol ? kAnimWalkForward : kAnimIdle;
    if (soldier.flags.Has(kSeatChangeAsked)) action = soldier_ActionOr(soldier, kAnimSit, action);
    if (soldier.flags.Has(kOnGuard)) action = soldier_ActionOr(soldier, kAnimGuard, action);
    if (record && record->order == kOrderHoldGround) action = kAnimIdle2;
    if (record && record->order == kOrderFollowPlayer) action = kAnimIdle;
    return soldier_ActionInWash(soldier, action);
}

DCB* FindSpawner(const PersonDcb& soldier) {
    if (soldier.mission_group == 0) return nullptr;
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.mission_group == soldier.mission_group && dcb_HasAttrib(object, ItemAttrib::kSpawnPoint))
                return &object;
        }
    }
    return nullptr;
}

// A reset

void StandUp(PersonDcb& soldier) {
    StartAction(soldier, soldier_ActionOr(soldier, kAnimOutOfGround, kAnimIdle2));
    if (soldier.anim_main) {
        soldier.loc.pos.z -= std::min(HeightAboveSupport(soldier, Animate(soldier, kTicksToStandUp)), 0);
    }
    if (soldier.def) ptl_SpawnEffectAt(soldier.loc.pos, soldier.def->effects.spawn.effect);
}

void MakeWhole(PersonDcb& soldier) {
    soldier.flags.Clear(kDead);
    soldier.flags2.Clear(kMarksOfDeath);
    soldier.hit_parts = 0;
    soldier.hit_reaction = 0;
    soldier.state_timer = 0;  // what is left of a body's time would become a cooldown
    Straighten(soldier);
    ptl_DetachFromObject(soldier);
    if (!soldier.def) return;
    soldier.clip_rounds = static_cast<int16_t>(soldier.def->clip_size);
    soldier.hit_points = soldier.def->hit_points;
    soldier.ammo_class1 = soldier.def->mana;
}

void Forget(DCB*& link, const DCB& object) {
    if (link == &object) link = nullptr;
}

void BeForgottenByPeople(const DCB& soldier) {
    for (PersonDcb& other : dcb_People()) {
        if (&other == &soldier) continue;
        for (DCB** link : {&other.target_obj, &other.last_attacker, &other.holder, &other.fired_at, &other.look_target,
                           &other.look_last, &other.look_last2}) {
            Forget(*link, soldier);
        }
        if (other.placement_rec) Forget(other.placement_rec->lock_target, soldier);
    }
}

void ShakeOffFollowers(PersonDcb& soldier) {
    if (soldier.controlled) seat_Leave(soldier.controlled, soldier);
    for (DCB& vehicle : dcb_Vehicles()) {
        if (vehicle.placement_rec) Forget(vehicle.placement_rec->lock_target, soldier);
    }
    BeForgottenByPeople(soldier);
}

}  // namespace

void soldier_RegisterClasses() {
    movefn_Register("org0", soldier_MoveOrg0);
    movefn_Register("org1", soldier_MoveOrg1);
    movefn_Register("org2", soldier_MoveOrg2);
    for (const std::string_view name : {"org0", "org1"}) {
        aifn_Register(name, {aifn_SoldierEvent, soldier_InitOrg, soldier_GetWaypoint, soldier_NetSyncOrg});
    }
    aifn_Register("plyr", {aifn_PlayerEvent, soldier_InitPlyr, soldier_GetWaypoint, soldier_NetSyncPlyr});
}

void soldier_InitPlyr(DCB& object) {
    PersonDcb* person = dcb_RequirePerson(object);
    if (!person || !object.def) return;
    PersonDcb& soldier = *person;

    soldier.control_bits.Clear({Control::kProne, Control::kCrouch});
    dcb_InitFromDef(soldier);
    if (!NetGame.networked) LocalPlayer.dcb = &soldier;
    if (player_IsLocal(soldier)) {
        LocalPlayer.hurt_level = LocalPlayer.lock_warn = 0;
        if (!soldier.shadow_id) soldier.shadow_id = shadow_Register(soldier);
        player_ResetBreathing();
        player_ResetViewSway();
    }

    soldier.weapon_index = static_cast<uint8_t>(wpn_GetIndexByName("WPN_M4AUTO"));
    dcb_HealToMax(soldier);
    soldier.ammo_class1 = soldier.def->mana;
    soldier.ssn = kFirstPlayerSsn + (soldier.player_no == kNoPlayer ? 0 : soldier.player_no);

    StandStraight(soldier);
    StartAction(soldier, kAnimIdle);
    Animate(soldier, SettlingTicks(soldier.net_id));
}

void soldier_InitOrg(DCB& object) {
    PersonDcb* person = dcb_RequirePerson(object);
    if (!person || !object.def) return;
    PersonDcb& soldier = *person;

    StandStraight(soldier);
    RememberThePlace(soldier);
    soldier.last_attacker = soldier.fired_at = nullptr;
    soldier.goal_point.z = soldier.loc.pos.z;
    // Of a soldier the mission's seconds are how often he comes back, on purpose.
    if (soldier.placement_rec)
        soldier.respawns = static_cast<int16_t>(soldier.placement_rec->respawn_time / kTicksPerSecond);
    Arm(soldier);

    StartAction(soldier, FirstAction(soldier));
    if (soldier_IsSeated(soldier)) {
        soldier.parent = soldier.controlled->parent;
        soldier_SetAction(soldier, soldier_GunnerAction(soldier, soldier.controlled->def->sounds.phrase_set));
    }
    soldier_SettlePose(soldier);
    soldier_SetTargetPoint(soldier, soldier.prev_loc.pos + math_AlongYaw(soldier.loc.yaw, kFirstLookAhead));

    soldier.spawner = FindSpawner(soldier);
    if (soldier.spawner && soldier.spawner->team != soldier.team) soldier.flags.Set(kHidden);
}

std::optional<Destination> soldier_GetWaypoint(DCB& object) {
    DCB* target = object.placement_rec ? object.placement_rec->lock_target : nullptr;
    if (!target) return {};
    return Destination{target, target->loc};
}

void soldier_SetTargetPoint(PersonDcb& soldier, FixVec3 point) {
    soldier.aim_point = point;
    soldier.target_obj = nullptr;
}

void soldier_Reset(DCB& object) {
    PersonDcb* person = AsPerson(&object);
    if (!person) return;
    PersonDcb& soldier = *person;

    RememberThePlace(soldier);
    soldier.prev_loc.pos = soldier.loc.pos;
    soldier.vel = {};
    soldier.spin = {};
    soldier.z_step = soldier.jump_timer = soldier.support_count = 0;
    soldier_FaceWholly(soldier, soldier.loc.yaw);
    ForgetEnemies(soldier);
    if (!player_IsLocal(soldier)) soldier.look_target = nullptr;
    if (PlacementRec* record = soldier.placement_rec) record->order_key = ai_NearestGroupPoint(record->order, soldier);
    if (NetGame.is_host) ShakeOffFollowers(soldier);

    // His footing is sought among what stands at the new place, not the old.
    collide_GatherPairs();
    collide_ResolveObject(soldier);

    soldier.anim_queued = kAnimReset;
    if (!soldier_IsDead(soldier)) StandUp(soldier);
    MakeWhole(soldier);
}

void soldier_SettlePose(DCB& object) {
    PersonDcb* soldier = AsPerson(&object);
    if (!soldier || !object.placement_rec || !object.anim_main) return;
    const int ticks = SettlingTicks(object.ssn);
    if (object.controlled) {
        Animate(object, ticks);
        return;
    }

    // The mission gives the place of his feet.
    AnimMotion motion;
    for (int i = 0; i < ticks; ++i) object.loc.pos.z += (motion = anim_UpdateDcb(object)).z;
    object.loc.pos.z += motion.h;
    object.loc.pos.z += (motion = anim_UpdateDcb(object)).z;

    if (const int32_t height = HeightAboveSupport(*soldier, motion); height < kFixOne) object.loc.pos.z -= height;
}

void anim_SettleAfterLoad(DCB& object) { Animate(object, kTicksAfterLoading); }

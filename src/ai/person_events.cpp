// ai/person_events.cpp
#include "ai/event_routines.h"
#include "characters/animation/actions.h"
#include "characters/hit_reaction.h"
#include "code/ammo/ammodef.h"
#include "code/items/itemdef.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "code/seats/seats.h"
#include "core/math/geometry.h"
#include "effects/effect_instance.h"
#include "mission/events/relations.h"
#include "mission/groups.h"
#include "mission/placement_rec.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "server/rules/scoring.h"
#include "session/session.h"
#include "weapons/rounds.h"

namespace {

constexpr int32_t kPlayerThinkTicks = 64;
constexpr int kFirstLimb = 5;  // the parts before it are the trunk
constexpr int32_t kHitTilt = math_Degrees(8);
constexpr FixVec3 kHitEffectOffset = {0, 0, -kFixOne / 2};
constexpr int32_t kLimbSlowness = 256;  // against the round that tears it off
constexpr ThinkEvent kUnnamedHitEvent{5};

// By part: what hangs on it, and goes with it.
constexpr uint32_t kCarriedParts[] = {0,       0x1E67C, 0x1E678, 0x1E670, 0x1E668, 0x10200, 0x8400,
                                      0x20800, 0x41000, 0x10000, 0x8000,  0x20000, 0x40000, 0x4000};

// From the front on against the clock.
enum Side { kFront = 0, kBack = 2 };

int SideOfHit(const DCB& soldier, const RoundSlot& round) {
    return static_cast<int>((static_cast<uint32_t>(soldier.loc.yaw - math_Bearing(round.vel)) + 0xA0000000) >> 30);
}

void ChooseDeathPose(PersonDcb& soldier, const ObjectHit& hit) {
    soldier.death_action = dcb_DeathPoseId(hit.part, SideOfHit(soldier, *hit.round), DeathKind::kByPart);
}

void RaiseAlarm(DCB& soldier) {
    if (soldier.placement_rec) soldier.placement_rec->alert = kAlertRed;
    mission_Group(soldier.mission_group).state = kAlertRed;
}

void StartHitEffect(DCB& soldier, int32_t effect) {
    ptl_DetachFromObject(soldier);
    soldier.effect = ptl_SpawnEffectAt(soldier.loc.pos, effect, &soldier, kHitEffectOffset);
}

void Tilt(DCB& soldier, int side) {
    if (side == kFront || side == kBack) soldier.prev_loc.roll = side == kFront ? kHitTilt : -kHitTilt;
}

bool LosesLimbs(const DCB& soldier) {
    if (!NetGame.is_host || soldier.flags.HasAny({DcbFlag::kPlayer, DcbFlag::kDead})) return false;
    return soldier.hit_points <= 0 && !soldier.def->attrib.Has(ItemAttrib::kNoDismember);
}

// What comes off is a second soldier, of whom nothing else is drawn.
void Sever(PersonDcb& soldier, const ObjectHit& hit) {
    const uint32_t carried = hit.part < std::ssize(kCarriedParts) ? kCarriedParts[hit.part] : 0;
    const uint32_t parts = (PartBit(hit.part) | carried) & ~soldier.hit_parts;
    if (parts == 0) return;
    soldier.hit_parts |= parts;

    PersonDcb* limb = AsPerson(dcb_Clone(soldier));
    if (!limb) return;
    const FixVec3 push = hit.round->vel;
    limb->hit_parts = ~parts;
    limb->hit_points = 0;
    limb->effect = nullptr;
    limb->respawns = 0;
    limb->ssn = 0;
    limb->vel += {push.x / kLimbSlowness, push.y / kLimbSlowness, push.z / kLimbSlowness};
}

void TakeHit(PersonDcb& soldier, const ObjectHit& hit) {
    if (soldier.flags.Has(DcbFlag::kPlayer)) {
        server_ScorePlayerEvent(hit.round ? hit.round->holder : nullptr, soldier);
    } else {
        RaiseAlarm(soldier);
    }
    if (!hit.round) return;

    const AMMODEF& ammo = ammo_GetDef(hit.round->ammo_type);
    ChooseDeathPose(soldier, hit);
    soldier_HitKnockback(ammo.secondary_anim, soldier, Knockback{ammo.kz_physics}, hit.round->loc.pos,
                         hit.round->holder);
    if (ammo.secondary_effect != 0) StartHitEffect(soldier, ammo.secondary_effect);
    if (hit.part < kFirstLimb && !soldier.flags.Has(DcbFlag::kDead)) Tilt(soldier, SideOfHit(soldier, *hit.round));
    soldier_HitReaction(soldier, &ammo, hit.round->holder);
    if (hit.part > 0 && LosesLimbs(soldier)) Sever(soldier, hit);
    if (ammo.secondary_effect != 0) soldier.death_action = kAnimDeathFire;
}

void LeaveSeat(DCB& player) {
    if (!player.controlled) return;
    NetGame.is_host ? seat_LeaveIfHost(player) : seat_SendLeaveRequest(player, player.controlled);
}

bool IsWithin(const DCB& player, const DCB& marker) {
    const FixVec3 way = marker.loc.pos - player.loc.pos;
    const auto [less, more] = std::minmax({math_Abs(way.x), math_Abs(way.y)});
    return int64_t{more} + less / 2 <= marker.bound_radius;
}

// Events ask how far along his route he and his team have come.
void NoteRoutePoints(const DCB& player) {
    const int32_t route = player.placement_rec ? player.placement_rec->order : 0;
    if (route == 0 || (player.team != 1 && player.team != 2)) return;
    for (int32_t point = 0; point < mission_Route(route).count; ++point) {
        const DCB* marker = mission_Waypoint(route, point);
        if (!marker || !IsWithin(player, *marker)) continue;
        event_BitSetWord2(player.team, route, point);
        event_BitSetWord(player.ssn, route, point);
    }
}

}  // namespace

void aifn_SoldierEvent(DCB& object, ThinkEvent event, const ObjectHit& hit) {
    PersonDcb* soldier = dcb_RequirePerson(object);
    if (!soldier) return;
    if (event == ThinkEvent::kRoundHit) {
        TakeHit(*soldier, hit);
    } else if (event == ThinkEvent::kDestroyed) {
        soldier->hit_points = 0;
        if (hit.round) ChooseDeathPose(*soldier, hit);
    } else {
        soldier->think_timer = kTicksPerSecond;
    }
}

void aifn_PlayerEvent(DCB& object, ThinkEvent event, const ObjectHit& hit) {
    using enum ThinkEvent;
    PersonDcb* player = dcb_RequirePerson(object);
    if (!player || player->flags.Has(DcbFlag::kDead)) return;
    if (event == kRoundHit) TakeHit(*player, hit);

    const bool dies = player->hit_points <= 0;
    if (dies && player->death_action == 0) player->death_action = dcb_DeathPoseId(0, 0, DeathKind::kSecondPlain);
    if (dies) {
        player->anim_request = player->death_action;
        player->anim_queued = 0;
    }
    if (dies || (event == kDestroyed && NetGame.is_host)) LeaveSeat(*player);

    if (event != kRoundHit && event != kKnife && event != kDestroyed && event != kUnnamedHitEvent)
        player->flags2.Clear(kMarksOfDeath);  // he has survived the hit
    NoteRoutePoints(*player);
    player->think_timer = kPlayerThinkTicks;
}

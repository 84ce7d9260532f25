// server/targets.cpp
#include "server/targets.h"

#include <algorithm>

#include "code/ammo/ammo_counts.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/objects/frames.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/state.h"
#include "hud/markers.h"
#include "netgame/fired_rounds.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "netgame/weapon_messages.h"
#include "platform/time.h"
#include "server/host.h"
#include "session/score/score_events.h"
#include "session/session.h"
#include "tarn/udp_link.h"
#include "vehicles/service_point.h"
#include "weapons/line_of_sight.h"
#include "weapons/rounds.h"
#include "weapons/soldier_aim.h"
#include "weapons/target_sight.h"

namespace {

constexpr int32_t kViewRange = 1000 * kFixOne;
constexpr int32_t kViewAngle = math_Degrees(45);
constexpr int32_t kDesignatedKind = 1;

void CountShot(SrvPlayer& player, const WeaponDef* weapon) {
    ++player.shot_count;
    player.protected_until = 0;
    score_Event(NetGame.game_type, player.soldier, ScoreEvent::kShot, nullptr, wpn_GetIndexOfRecord(weapon));
}

// A player's shots as his own machine sends them

constexpr int32_t kLongestBurstTicks = 3 * kTicksPerSecond;  // that a line which has faltered may bring at once

// The upper bits of a round's id are its owner's number.
bool IsHisRound(const SrvPlayer& player, uint16_t id) {
    constexpr int kOwnerShift = 9;
    return id == kNoPendingRound || id >> kOwnerShift == player.number;
}

constexpr uint32_t kTicksBetweenMuzzles = 8;

FixVec3 MuzzleOf(DCB& soldier) { return soldier_GetWeaponOrigin(soldier.cur_slot, soldier).pos; }

// He may be a moment ahead of what is known of him here, or have gone on since his machine fired, the more so in a
// vehicle. On his feet he must have come there from a place where he was, with nothing between the two.
bool IsWhereHeWas(const SrvPlayer& player, FixVec3 muzzle) {
    constexpr uint32_t kMuzzlesInASecond = kTicksPerSecond / kTicksBetweenMuzzles;
    const DCB& soldier = *player.soldier;
    const DCB* bed = soldier.parent && dcb_IsVehicle(*soldier.parent) ? soldier.parent : nullptr;
    const FixVec3 now = MuzzleOf(*player.soldier);
    const FixVec3 then = player.muzzles[(gameTick / kTicksBetweenMuzzles - kMuzzlesInASecond) % player.muzzles.size()];
    const int32_t reach = 12 * kFixOne + std::min(math_Distance(now, then), 28 * kFixOne);
    const auto leads_there = [&](FixVec3 from) {
        if (!math_WithinSphere(muzzle - from, reach)) return false;
        std::optional<RoundQuery> way = rounds_InitQuery(from, muzzle);
        if (soldier.controlled || !way) return true;
        way->skip = {&soldier, bed};
        way->query_flags = AmmoFlag::kIgnoreFoliage;  // he runs through leaves
        return !rounds_HitTestWorld(*way).hit && los_TerrainClear({from}, {muzzle}, 0);
    };
    return leads_there(now) || std::ranges::any_of(player.muzzles, leads_there);
}

// In his hands, on the gun that he mans, or on the aircraft that he flies. Null when he has no such weapon.
InvSlot* SlotInHand(SrvPlayer& player, const WeaponDef& weapon) {
    DCB& soldier = *player.soldier;
    DCB* gun = soldier.ride_state == SeatKind::kController ? soldier.controlled : objwpn_MannedGun(soldier);
    if (gun) {
        InvSlot* slot = objwpn_GetMountedSlot(*gun);
        return slot && slot->weapon == &weapon ? slot : nullptr;
    }
    InvSlot& slot = player.slots[weapon.SlotNumber()];
    return slot.weapon == &weapon ? &slot : nullptr;
}

// Word of the reload may have been lost twice on its way, and that of the shot not.
bool Reloads(const SrvPlayer& player, const InvSlot& slot) {
    const auto last = player.reloads.find(&slot);
    const TarnUdpLink* line = player.connection->Link();
    if (last == player.reloads.end() || !line) return false;
    const ItemAction& reload = slot.weapon->Action(WeaponState::kReload);
    const int32_t ms = (std::max(reload.start_delay, 0) + std::max(reload.delay, 0)) * kTickMs;
    return static_cast<int32_t>(pl_Ticks() - last->second + 2 * line->RoundTrip()) < ms / 2;
}

bool HasRound(const InvSlot& slot, DCB& soldier) {
    return slot.weapon->HasClips() ? inv_LoadedRounds(slot, soldier) != 0
                                   : inv_HasAmmo(soldier, slot.weapon->ammo_class);
}

// 0 out of view; it grows as the object comes nearer and closer to the line of sight.
uint16_t ViewScore(const DCB& viewer, const DCB& object) {
    const FixVec3 to = object.loc.pos - viewer.loc.pos;
    if (!math_WithinSphere(to, kViewRange)) return 0;
    const int32_t off = math_AngleBetween(math_Bearing(to), viewer.loc.yaw);
    if (off >= kViewAngle) return 0;
    const double centred = 1 - double(off) / kViewAngle, near = 1 - double(math_Length(to)) / kViewRange;
    return static_cast<uint16_t>(centred * near * UINT16_MAX);
}

struct TargetReport {
    DCB& object;
    FixVec3 pos;
    int32_t radius;  // metres
    int32_t ticks;
    int32_t kind;
};

// Where everybody fights for himself, nobody but himself.
void TellTeam(const DCB& spotter, const TargetReport& report) {
    const auto metres = [](int32_t length) { return static_cast<int16_t>(length / kFixOne); };
    const auto& [object, pos, radius, ticks, kind] = report;
    ServerTargetReports told = {};
    told.reports.Add({.object = dcb_GetHandle(&object),
                      .pos = {metres(pos.x), metres(pos.y), metres(pos.z)},
                      .seconds = static_cast<uint16_t>(std::clamp(ticks / kTicksPerSecond, 0, UINT16_MAX + 0)),
                      .kind = static_cast<uint8_t>(kind),
                      .radius = static_cast<uint8_t>(std::clamp(radius, 0, UINT8_MAX + 0))});
    for (const SrvPlayer* player : server_Players()) {
        const bool is_friend = player->soldier == &spotter || (NetGame.HasSides() && player->team == spotter.team);
        if (!is_friend || !player->IsInGame()) continue;
        if (player->IsLocal())
            hud_SetTargetMarker(&object, pos, radius, ticks, kind);
        else
            net_SendMessage(ToPlayer(*player), told);
    }
}

}  // namespace

void server_ClientFiredRound(const Shot& shot) {
    SrvPlayer* player = shot.shooter ? server_FindPlayerByObject(*shot.shooter) : nullptr;
    if (player && shot.weapon) CountShot(*player, shot.weapon);  // not the shells of the barrage that he has called
    const RoundSlot* round = net_FireShot(shot, static_cast<int16_t>(player ? player->net_id : 0));
    if (NetGame.IsNetworkHost()) net_SendMessage(kToOthers, ServerRoundFired{.round = net_DescribeShot(shot, round)});
}

void server_TakeRemoteShot(SrvPlayer& player, const FiredRound& fired) {
    const WeaponDef* weapon = wpn_GetRecord(fired.weapon_index);
    const bool his = fired.shooter == dcb_GetHandle(player.soldier) && IsHisRound(player, fired.id);
    if (!his || !weapon || weapon->round_type != fired.ammo_index) return;
    const bool only_marks = ammo_GetDef(fired.ammo_index).flags.Has(AmmoFlag::kDesignateTarget);  // where he looks
    if (!only_marks && !IsWhereHeWas(player, fired.pos)) {
        return net_SendMessage(ToPlayer(player), ServerText{.sender = kServerSender,
                                                            .channel = ChatChannel::kDebug,
                                                            .text = AsFixedText{"RoundFired: Rejected - Too far"}});
    }
    InvSlot* slot = SlotInHand(player, *weapon);
    const DCB& soldier = *player.soldier;
    if (Server.start_delay > 0 || soldier.flags.Has(DcbFlag::kDead) || dcb_IsBeingServiced(soldier) || !slot ||
        !HasRound(*slot, *player.soldier) || Reloads(player, *slot) ||
        !player.shots.Spend(std::max(weapon->fire_cycle, 1), kLongestBurstTicks))
        return;

    inv_UseRound(*slot, *player.soldier);
    CountShot(player, weapon);
    net_FireAgain(fired, static_cast<int16_t>(player.net_id));
    for (const SrvPlayer* other : server_Players()) {
        if (other != &player && !other->IsLocal() && other->has_world)
            net_SendMessage(ToPlayer(*other), ServerRoundFired{.round = fired});
    }
}

void server_NoteMuzzle(SrvPlayer& player) {
    if (gameTick % kTicksBetweenMuzzles != 0 || player.IsLocal()) return;
    player.muzzles[gameTick / kTicksBetweenMuzzles % player.muzzles.size()] = MuzzleOf(*player.soldier);
}

void server_TakeReload(SrvPlayer& player, DCB& holder, int slot_number) {
    inv_RepackClips(slot_number, holder);
    const InvSlot* mounted = objwpn_GetMountedSlot(holder);
    const bool is_slot = mounted || (slot_number >= 0 && slot_number < std::ssize(player.slots));
    if (is_slot) player.reloads[mounted ? mounted : &player.slots[slot_number]] = pl_Ticks();
}

void server_TrackFire(int32_t radius, DCB& shooter, const Placement& place, int32_t ticks) {
    TellTeam(shooter, {shooter, place.pos, radius, ticks, kDesignatedKind});
}

void server_ReportEnemy(const DCB& spotter, int32_t seconds, int32_t report_kind) {
    using enum SightFlag;
    const Placement& view = spotter.loc;
    const SightQuery query = {.eye = {dcb_GetViewPoint(spotter), view.yaw, view.pitch, 0},
                              .asker = &spotter,
                              .flags = {kEyes, kEyesCone, kPeople, kVehicles, kMarkedHostile},
                              .mode = SightMode::kNearAndAhead,
                              .eyes = {kViewRange, kViewAngle},
                              .team = spotter.team};
    if (DCB* enemy = los_GatherTargets(query).best)
        TellTeam(spotter, {*enemy, enemy->loc.pos, 0, seconds * kTicksPerSecond, report_kind});
}

std::array<RankedTarget, kRankedTargets> obj_RankTargetsInView(const DCB& viewer) {
    std::array<RankedTarget, kRankedTargets> best = {};
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles}) {
        for (const DCB& object : dcb_Objects(pool)) {
            const bool moves = dcb_IsPerson(object) || dcb_IsVehicle(object);
            if (!moves || &object == &viewer || object.flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead})) continue;
            const uint16_t score = ViewScore(viewer, object);
            if (score <= best.back().score) continue;
            best.back() = {dcb_GetHandle(&object), score};
            std::ranges::sort(best, std::ranges::greater(), &RankedTarget::score);
        }
    }
    return best;
}

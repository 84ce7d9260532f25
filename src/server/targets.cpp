// server/targets.cpp
#include "server/targets.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "hud/markers.h"
#include "netgame/net_game.h"
#include "netgame/weapon_messages.h"
#include "session/score/score_events.h"
#include "weapons/rounds.h"

namespace {

constexpr int32_t kViewRange = 1000 * kFixOne;
constexpr int32_t kViewAngle = math_Degrees(45);
constexpr int32_t kDesignatedKind = 1;

// 0 out of view; it grows as the object comes nearer and closer to the line of sight.
uint16_t ViewScore(const DCB& viewer, const DCB& object) {
    const FixVec3 to = object.loc.pos - viewer.loc.pos;
    if (!math_WithinSphere(to, kViewRange)) return 0;
    const int32_t off = math_AngleBetween(math_Bearing(to), viewer.loc.yaw);
    if (off >= kViewAngle) return 0;
    const double centred = 1 - double(off) / kViewAngle, near = 1 - double(math_Length(to)) / kViewRange;
    return static_cast<uint16_t>(centred * near * UINT16_MAX);
}

}  // namespace

void server_ClientFiredRound(const Shot& shot) {
    SrvPlayer* player = shot.shooter ? server_FindPlayerByObject(*shot.shooter) : nullptr;
    if (player) {
        ++player->shot_count;
        player->is_protected = false;
        score_Event(NetGame.game_type, shot.shooter, ScoreEvent::kShot, nullptr, wpn_GetIndexOfRecord(shot.weapon));
    }
    const bool thrown = shot.weapon && shot.weapon->Has(WeaponFlag::kPowerThrow);
    rounds_Fire({.loc = shot.origin,
                 .shooter = shot.shooter,
                 .ammo = shot.ammo_index,
                 .weapon = shot.weapon,
                 .aimed = shot.shooter && shot.shooter->flags.Has(DcbFlag::kWeaponRaised),
                 .speed_scale = thrown ? shot.mode : uint8_t{0},
                 .attacker_id = static_cast<int16_t>(player ? player->net_id : 0),
                 .ignore_obj = shot.shooter ? shot.shooter->controlled : nullptr});
}

void server_TrackFire(int32_t radius, DCB& shooter, const Placement& place, int32_t ticks) {
    const SrvPlayer* own = server_LocalPlayer();
    if (own && own->team == shooter.team) hud_SetTargetMarker(&shooter, place.pos, radius, ticks, kDesignatedKind);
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

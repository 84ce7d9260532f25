// weapons/collision/target_sight.cpp
#include "weapons/target_sight.h"

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/seats/seats.h"
#include "code/weapons/aiming.h"
#include "core/random.h"
#include "mission/placement_rec.h"
#include "server/host.h"
#include "server/players.h"
#include "session/game_flags.h"
#include "session/session.h"
#include "weapons/line_of_sight.h"
#include "weapons/rounds.h"

namespace {

constexpr int32_t kTicksSeenAfterDeath = 16;
constexpr uint32_t kAhead = math_Degrees(60);
constexpr int32_t kSightingsOfHeldTarget = 60;
constexpr int32_t kLeanOut = 0x6000;  // indoors he also looks from a step ahead, past a window's frame
constexpr int16_t kImmune = -1;       // as an armour class

constexpr struct {
    SightFlag flag;
    PoolId pool;
} kSearchedPools[] = {
    {SightFlag::kPeople, PoolId::kPeople},
    {SightFlag::kVehicles, PoolId::kVehicles},
    {SightFlag::kStatics, PoolId::kStatics},
};

bool IsPlayer(const DCB* object) { return object && object->flags.Has(DcbFlag::kPlayer); }
bool Has(const DCB& object, ItemAttrib attrib) { return object.def && object.def->attrib.Has(attrib); }
bool IsSwimmer(const DCB& object) { return dcb_IsPerson(object) && object.flags.Has(DcbFlag::kInWater); }
bool IsLockedOn(const DCB& seeker, const DCB* target) {
    return seeker.placement_rec && seeker.placement_rec->lock_target == target;
}

// A key of 0 is not set, and names nobody.
bool NamesObject(int16_t key, const DCB& object) { return key != 0 && key == object.ssn; }
bool NamesPlayer(int16_t key, const DCB& object) { return key > 0 && key == object.net_id; }

bool IsNamedTarget(const DCB& asker, const DCB& candidate) {
    return NamesObject(asker.key_obj1, candidate) || NamesObject(asker.key_obj2, candidate) ||
           NamesPlayer(asker.key_player1, candidate) || NamesPlayer(asker.key_player2, candidate);
}

bool RidesIn(const DCB& rider, const DCB& vehicle) {
    return rider.controlled && (rider.controlled == &vehicle || seat_VehicleOf(rider.controlled) == &vehicle);
}

// Seeing

bool MayBeSeen(const SightQuery& query, const DCB& candidate) {
    const DCB& asker = *query.asker;
    if (candidate.type_index == 0 || &candidate == &asker || RidesIn(asker, candidate)) return false;
    const bool is_down = candidate.flags.Has(DcbFlag::kDead) || candidate.hit_points < 1;
    if (is_down && static_cast<int32_t>(gameTick) - candidate.death_tick > kTicksSeenAfterDeath) return false;
    const DCB* spared = query.flags.Has(SightFlag::kSpareHolder) ? asker.holder : nullptr;
    if (spared && (&candidate == spared || RidesIn(*spared, candidate))) return false;
    const bool players_are_safe =
        game_Flags.Has(GameFlag::kUnnoticedPlayer) || MissionRun.end_sequence || Server.start_delay > 0;
    if (players_are_safe && IsPlayer(&candidate)) return false;
    if (asker.key_player1 != 0 && !NamesPlayer(asker.key_player1, candidate)) return false;
    return asker.key_obj1 == 0 || NamesObject(asker.key_obj1, candidate);
}

bool SensorsReach(const SightQuery& query, const DCB& candidate, const Sighting& at) {
    const auto covers = [&](SightFlag flag, const Sensor& sensor) {
        return query.flags.Has(flag) && at.offset <= sensor.cone && at.distance <= sensor.range;
    };
    const auto shows = [&](int16_t signature) {
        return at.distance < int64_t{static_cast<uint16_t>(signature)} * kFixOne;
    };
    const Sensor eyes = {query.eyes.range, query.flags.Has(SightFlag::kEyesCone) ? query.eyes.cone : UINT32_MAX};

    if (covers(SightFlag::kHeat, query.heat) && shows(candidate.heat)) return true;
    if (covers(SightFlag::kRadar, query.radar) && (candidate.radar == 0 || shows(candidate.radar))) return true;
    if (covers(SightFlag::kEyes, eyes)) return true;
    return query.mode == SightMode::kMissilesOnly && IsLockedOn(candidate, query.asker);
}

bool HasClearLine(const DCB& asker, FixVec3 eye, const DCB& candidate, FixVec3 beside = {}) {
    return los_TraceFrom({dcb_GetViewPoint(candidate) + beside, &candidate}, {eye, &asker}, 0);
}

// Scoring. The distances are negated, so doubling a score makes it worse. It is worked out in 64 bits.

using Score = std::optional<int64_t>;

int64_t NearAndAheadScore(const SightQuery& query, const DCB& candidate, uint32_t offset, int32_t distance) {
    const uint32_t cone = query.eyes.cone;
    const int64_t ahead = cone != 0 ? (int64_t{cone} - offset) * kFixOne / cone : offset;
    int64_t score = std::max<int64_t>(ahead, 0) * 100 * kFixOne / std::max(distance, kFixOne);
    if (candidate.flags.Has(DcbFlag::kHasFired)) score *= 6;
    return IsPlayer(&candidate) ? score : 2 * score;
}

Score FightingScore(const SightQuery& query, const DCB& candidate, uint32_t offset, int32_t distance) {
    if (Has(candidate, ItemAttrib::kPlayerControl) && !candidate.holder) return std::nullopt;
    const PersonDcb* soldier = AsPerson(query.asker);
    const bool held_for_long =
        soldier && IsLockedOn(*soldier, &candidate) && soldier->sight_count > kSightingsOfHeldTarget;

    int64_t score = -distance;
    for (const bool is_worse : {offset > kAhead, held_for_long, candidate.hit_points < 0, IsSwimmer(candidate)}) {
        if (is_worse) score *= 2;
    }
    if (query.mode == SightMode::kVehiclesFirst) {
        if (dcb_IsVehicle(candidate)) return score >> 2;
        return dcb_IsPerson(candidate) ? 2 * score : score;
    }
    if (dcb_IsPerson(candidate) && placement_Has(candidate, PlacementFlag::kCoward)) return std::nullopt;
    return score;
}

// The fewer players there are, the less often a computer pilot's flare fools a player's missile.
bool SeesThroughFlare(const SightQuery& query, const DCB& candidate) {
    if (!rounds_IsFlare(&candidate) || !candidate.holder || IsPlayer(candidate.holder)) return false;
    if (!IsPlayer(query.asker->holder)) return false;
    const int32_t percent = server_PlayerCountPercent();
    return percent < 100 && (math_Rand16C() >> 2) % 101 >= percent;
}

Score BaseScore(const SightQuery& query, const DCB& candidate, uint32_t offset, int32_t distance) {
    const bool is_missile = Has(candidate, ItemAttrib::kMissile);
    const auto unless_swimming = [&](int64_t score) { return IsSwimmer(candidate) ? Score() : score; };
    switch (query.mode) {
        case SightMode::kAny: return 0;
        case SightMode::kMissilesFirst:
        case SightMode::kMissilesFirst2: return unless_swimming(is_missile ? -distance >> 4 : -distance);
        case SightMode::kNearAndAhead: return NearAndAheadScore(query, candidate, offset, distance);
        case SightMode::kSmallestAngle: return unless_swimming(-int64_t{offset});
        case SightMode::kSoldier:
        case SightMode::kSoldier2:
        case SightMode::kVehiclesFirst: return FightingScore(query, candidate, offset, distance);
        case SightMode::kMissilesOnly: return is_missile ? unless_swimming(-distance) : Score();
        case SightMode::kHottest:
            if (SeesThroughFlare(query, candidate)) return std::nullopt;
            return unless_swimming((-int64_t{offset} >> 12) + static_cast<uint16_t>(candidate.heat));
        default: return -distance;
    }
}

// Gathering

bool IsHostile(const SightQuery& query, const DCB& candidate) {
    if (query.flags.Has(SightFlag::kAllHostile) || IsNamedTarget(*query.asker, candidate)) return true;
    if (candidate.team != kNoTeam && candidate.team != query.team) return true;
    return query.flags.Has(SightFlag::kMarkedHostile) && (placement_Has(candidate, PlacementFlag::kHostileToAll) ||
                                                          placement_Has(*query.asker, PlacementFlag::kHostileToAll));
}

bool IsWorthShooting(const SightQuery& query, const DCB& candidate, PoolId pool) {
    if (candidate.flags.HasAny({DcbFlag::kHidden, DcbFlag::kNoTarget}) || !IsHostile(query, candidate)) return false;
    const ItemDefS* item = candidate.def;
    if (!item || item->armor_rounds != kImmune || item->armor_blasts != kImmune) return true;
    return pool == PoolId::kStatics && IsNamedTarget(*query.asker, candidate);
}

// The best candidates that the sensors reach, the best first; of equal ones the earlier.
class Ranking {
public:
    struct Entry {
        int32_t score;
        DCB* object;
    };

    explicit Ranking(const SightQuery& query) : query_(query), eye_frame_(math_MatFromPlacement(query.eye)) {
        query_.flags.Set(SightFlag::kNoTrace);
    }

    void Offer(DCB& candidate) {
        const Sighting at = los_CanSeeTarget(query_, candidate, eye_frame_, {});
        const std::optional<int32_t> score =
            at.seen ? los_ScoreTarget(query_, candidate, at.offset, at.distance) : std::nullopt;
        if (!score) return;

        size_t place = count_;
        for (; place > 0 && entries_[place - 1].score < *score; --place) entries_[place] = entries_[place - 1];
        entries_[place] = {*score, &candidate};
        count_ = std::min<size_t>(count_ + 1, kMaxSightings);
    }

    std::span<const Entry> Entries() const { return std::span(entries_).first(count_); }

private:
    SightQuery query_;
    FixMatrix eye_frame_;
    std::array<Entry, kMaxSightings + 1> entries_;  // the last takes the one that drops out
    size_t count_ = 0;
};

}  // namespace

Sighting los_CanSeeTarget(const SightQuery& query, const DCB& candidate, const FixMatrix& eye_frame,
                          FixVec3 eye_point) {
    if (!MayBeSeen(query, candidate)) return {};
    const Aim aim = objwpn_AimAngles(eye_frame, dcb_GetViewPoint(candidate) + query.beside);
    const auto [smaller, larger] = std::minmax<int64_t>({math_Abs(aim.yaw), math_Abs(aim.pitch)});
    const auto offset = static_cast<uint32_t>(larger + (5 * smaller >> 4));

    Sighting at = {false, aim.distance, aim.yaw, aim.pitch, offset};
    at.seen = SensorsReach(query, candidate, at) &&
              (query.flags.Has(SightFlag::kNoTrace) || HasClearLine(*query.asker, eye_point, candidate, query.beside));
    return at;
}

Sighting los_TraceForAi(const SightQuery& query, const DCB& candidate) {
    return los_CanSeeTarget(query, candidate, math_MatFromPlacement(query.eye), dcb_GetAimPoint(*query.asker));
}

bool los_TraceForAiAlt(DCB& first, DCB& second) { return HasClearLine(first, dcb_GetViewPoint(first), second); }

std::optional<int32_t> los_ScoreTarget(const SightQuery& query, const DCB& candidate, uint32_t offset,
                                       int32_t distance) {
    Score score = BaseScore(query, candidate, offset, distance);
    if (!score) return std::nullopt;
    const DCB& asker = *query.asker;
    // On purpose, as missions are made with it: this makes a negative score better, so soldiers shoot at the one named
    // last.
    if (asker.key_obj2 != 0 && !NamesObject(asker.key_obj2, candidate)) *score >>= 2;
    if (asker.key_player2 != 0 && !NamesPlayer(asker.key_player2, candidate)) *score >>= 2;
    return static_cast<int32_t>(std::clamp<int64_t>(*score, INT32_MIN, INT32_MAX));
}

GatheredTargets los_GatherTargets(const SightQuery& query, std::span<DCB*> list) {
    const DCB& asker = *query.asker;
    std::ranges::fill(list, nullptr);
    if (asker.placement_rec && query.team == kNoTeam && !placement_Has(asker, PlacementFlag::kHostileToAll)) return {};

    Ranking ranking(query);
    for (const auto& [flag, pool] : kSearchedPools) {
        if (!query.flags.Has(flag)) continue;
        for (DCB& candidate : dcb_Objects(pool)) {
            if (IsWorthShooting(query, candidate, pool)) ranking.Offer(candidate);
        }
    }
    if (query.flags.Has(SightFlag::kFlares)) {
        for (const FlareSlot& flare : rounds_Flares()) {
            if (flare.owner) ranking.Offer(*flare.owner);
        }
    }

    const FixVec3 eye = dcb_GetAimPoint(asker);
    const FixVec3 second_eye = eye + math_AlongYaw(asker.loc.yaw, kLeanOut);
    GatheredTargets gathered = {};
    for (const Ranking::Entry& entry : ranking.Entries()) {
        const bool visible = HasClearLine(asker, eye, *entry.object) ||
                             (asker.flags.Has(DcbFlag::kIndoors) && HasClearLine(asker, second_eye, *entry.object));
        if (!visible) continue;
        if (!gathered.best) gathered.best = entry.object;
        if (!list.empty()) list[gathered.found++] = entry.object;
        if (gathered.found == std::ssize(list)) break;
    }
    return gathered;
}

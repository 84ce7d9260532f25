// ai/targets.cpp
#include "ai/targets.h"

#include "ai/ai_record.h"
#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "mission/placement_rec.h"
#include "server/host.h"
#include "session/game_flags.h"
#include "session/session.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

namespace {

constexpr int kMostAttackers = 16;
constexpr int32_t kEvaluationTicks = 4 * kTicksPerSecond;
constexpr int32_t kNearnessAtOneMetre = 100 * kFixOne;
constexpr int32_t kShooterWeight = 6 * kFixOne;

bool IsAircraft(const DCB& object) { return object.ai && object.ai->def->type == AiType::kHelo; }

bool MayFly(const DCB& object) { return !object.ai || IsAircraft(object); }
bool IsPlain(const DCB& object) { return !object.flags.Has(DcbFlag::kPlayer) && !IsAircraft(object); }

bool IsNoticedPlayer(const DCB& object) {
    return object.flags.Has(DcbFlag::kPlayer) && Server.start_delay <= 0 &&
           !(player_IsLocal(object) && game_Flags.Has(GameFlag::kUnnoticedPlayer));
}

struct Pass {
    TargetCategory category;
    PoolId pool;
    bool (*admits)(const DCB&);
};

// Players rank with the aircraft, wherever they are.
constexpr Pass kPasses[] = {
    {TargetCategory::kAir, PoolId::kVehicles, MayFly},         {TargetCategory::kAir, PoolId::kPeople, IsNoticedPlayer},
    {TargetCategory::kGround, PoolId::kVehicles, IsPlain},     {TargetCategory::kOrganics, PoolId::kPeople, IsPlain},
    {TargetCategory::kDecorations, PoolId::kStatics, IsPlain},
};

int Rivals(const DCB& chooser, const DCB& candidate) { return candidate.attackers - (chooser.ai->enemy == &candidate); }

bool IsFairGame(const DCB& chooser, const DCB& candidate) {
    if (!ai_IsFoe(chooser, candidate)) return false;
    if (&candidate == &chooser || candidate.hit_points <= 0) return false;
    if (candidate.flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden, DcbFlag::kNoTarget})) return false;
    return Rivals(chooser, candidate) <= kMostAttackers || chooser.ai->def->combat_flags.Has(AiTactic::kNoCap);
}

// 1.0 straight ahead, and less towards the edge; nothing outside the sensor's field. Lengths are whole metres.
std::optional<int32_t> Centredness(int32_t field, int32_t off_nose, int32_t distance, int32_t reach) {
    if (static_cast<uint32_t>(off_nose) >= static_cast<uint32_t>(field | 3) / 2 || distance > reach)
        return std::nullopt;
    return static_cast<int32_t>(static_cast<uint32_t>(((field | 1) - off_nose) * kFixOne) /
                                static_cast<uint32_t>(field | 1));
}

// The first who attacks him deters others. From the second on each attracts more of them, on purpose.
int32_t CrowdFactor(int attackers) {
    if (attackers <= 0) return kFixOne;
    return attackers < kMostAttackers ? kFixOne - (kFixOne >> attackers) : 0;
}

// Nothing for one that no sensor reaches.
std::optional<int32_t> Score(const DCB& chooser, const DCB& candidate, bool flies) {
    const AiDef& def = *chooser.ai->def;
    const int32_t off_nose = ai_OffNose(chooser, candidate);
    const int32_t distance = math_Length(candidate.loc.pos - chooser.loc.pos) >> 16;
    const auto by = [&](int32_t fov, int32_t range, int32_t signature) {
        return Centredness(ai_FieldOfView(fov, flies), off_nose, distance, std::min(range >> 16, signature));
    };
    std::optional<int32_t> score = by(def.radar_fov, def.radar_dist, candidate.radar);
    if (!score) score = by(def.view_fov, def.view_dist, candidate.heat);
    if (!score) return std::nullopt;

    score = math_MulFixRound(*score, kNearnessAtOneMetre / std::max(distance, 1));
    if (candidate.flags.Has(DcbFlag::kHasFired)) score = math_MulFixRound(*score, kShooterWeight);
    return math_MulFixRound(*score, CrowdFactor(Rivals(chooser, candidate)));
}

struct Choice {
    DCB* best = nullptr;
    int32_t score = 0;
};

// True when it has met the assigned target, which ends the search.
bool Scan(DCB& chooser, const Pass& pass, bool flies, Choice& choice) {
    for (DCB& candidate : dcb_Objects(pass.pool)) {
        if (!IsFairGame(chooser, candidate) || !pass.admits(candidate)) continue;
        const std::optional<int32_t> score = Score(chooser, candidate, flies);
        const bool assigned = &candidate == chooser.ai->assigned_target;
        if (!score || !(assigned || *score > choice.score) || !los_TraceForAiAlt(chooser, candidate)) continue;
        choice = {&candidate, *score};
        if (assigned) return true;
    }
    return false;
}

DCB* Select(DCB& chooser, bool flies) {
    if (!chooser.ai) return nullptr;
    chooser.flags.Clear(DcbFlag::kHasFired);
    if (chooser.team == kNoTeam && !placement_Has(chooser, PlacementFlag::kHostileToAll)) return nullptr;
    Choice choice;
    // A higher priority decides only between equals, on purpose.
    for (const TargetCategory category : chooser.ai->def->target_order) {
        if (chooser.ai->def->priority[static_cast<int>(category)] == 0) continue;
        for (const Pass& pass : kPasses) {
            if (pass.category == category && Scan(chooser, pass, flies, choice)) return choice.best;
        }
    }
    return choice.best;
}

}  // namespace

bool ai_IsFoe(const DCB& vehicle, const DCB& other) {
    return (other.team != kNoTeam && other.team != vehicle.team) ||
           placement_Has(vehicle, PlacementFlag::kHostileToAll);
}

int32_t ai_BearingTo(const DCB& from, const DCB& to) { return math_Bearing(to.loc.pos - from.loc.pos); }

int32_t ai_OffNose(const DCB& from, const DCB& to) { return ai_CoarseAngle(ai_BearingTo(from, to) - from.loc.yaw); }

void ai_SetTarget(DCB& object, DCB* enemy) {
    if (!object.ai || !object.placement_rec || object.ai->enemy == enemy) return;
    if (DCB* before = object.ai->enemy; before && before->attackers > 0) --before->attackers;
    object.ai->enemy = object.placement_rec->lock_target = enemy;
    if (enemy) ++enemy->attackers;
}

std::optional<Destination> ai_GetTarget(DCB& object) {
    if (!object.ai || !object.ai->enemy) return std::nullopt;
    return Destination{object.ai->enemy, object.ai->enemy->loc};
}

void ai_FindByKey(AiRecord& ai, int32_t key) {
    DCB* found = key != 0 ? dcb_FindByKeyInPools({PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}, key) : nullptr;
    ai.assigned_target = AsPerson(found) && found->flags.Has(DcbFlag::kDead) ? nullptr : found;
}

DCB* ai_SelectTargetGround(DCB& object) { return Select(object, false); }

DCB* ai_SelectTargetHelo(DCB& object) { return Select(object, true); }

DCB* ai_EvaluateTarget(DCB& object) {
    if (!object.ai || object.ai->eval_ticks <= kEvaluationTicks) return nullptr;
    object.ai->eval_ticks = 0;
    DCB* chosen = Select(object, IsAircraft(object));
    ai_SetTarget(object, chosen);
    return chosen;
}

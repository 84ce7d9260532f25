// code/weapons/range_table.cpp
#include "code/weapons/range_table.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "code/ammo/ammodef.h"
#include "code/def_line.h"
#include "code/weapons/weapondef.h"
#include "core/math/math.h"
#include "terrain/sky/env_def.h"
#include "weapons/rounds.h"

namespace {

constexpr int32_t kFirstElevation = 16 * kDefAnglePerDegree;
constexpr int32_t kHeightAboveWater = 100 * kFixOne;
constexpr int32_t kTopSpeed = 1219;  // metres a second, where the table of drag ends

// No round that makes sense is up for longer. One that is counts as landed.
constexpr int32_t kLongestFlight = 5 * 60 * kDefTicksPerSecond;

// All that a trial round's flight depends on. Many weapons fire alike, and do so in every mission, so each trial is
// made only once.
struct TrialConditions {
    int32_t velocity, min_stable_velocity, max_age, drag;
    int32_t count, step;

    auto operator<=>(const TrialConditions&) const = default;
};
struct TrialResult {
    std::array<int32_t, kRangeTableSize> elevations = {};
    int32_t max_range = 0;
};
std::map<TrialConditions, TrialResult> g_results;

int32_t MetresPerSecond(FixVec3 velocity) {
    const double per_tick = std::hypot(velocity.x, velocity.z);
    return static_cast<int32_t>(std::min<double>(per_tick * kDefTicksPerSecond / kFixOne, kTopSpeed));
}

class FiringRange {
public:
    explicit FiringRange(int round_type)
        : ammo_(ammo_GetDef(round_type)),
          speed_(static_cast<int32_t>(int64_t{ammo_.velocity} * kFixOne / kDefTicksPerSecond)) {
        round_.ammo_type = round_type;
        round_.loc.pos.z = EnvDef.water_level + kHeightAboveWater;  // all that drag asks of its place
    }

    int32_t ElevationFor(int64_t distance) {
        if (speed_ <= 0) return 0;

        Trial last = Fire(kFirstElevation), before = last;
        for (int32_t step = kFirstElevation; step != 0;) {
            step /= 2;
            before = last;
            last = Fire(last.elevation + (last.distance > distance ? -step : step));
        }
        const bool before_was_closer = std::abs(before.distance - distance) < std::abs(last.distance - distance);
        return before_was_closer ? before.elevation : last.elevation;
    }

    // The farthest that any round so far got before it tumbled or died.
    int32_t MaxRange() const { return static_cast<int32_t>(std::min<int64_t>(max_range_, INT32_MAX)); }

private:
    struct Trial {
        int32_t elevation;
        int64_t distance;
    };

    Trial Fire(int32_t elevation) {
        const SinCos aim = math_SinCos(elevation);
        round_.vel = {math_MulRot(speed_, aim.cos), 0, math_MulRot(speed_, aim.sin)};

        int64_t distance = 0, height = 0;
        bool spent = false;
        for (int32_t age = 1; height >= 0 && age <= kLongestFlight; ++age) {
            distance += round_.vel.x;
            height += round_.vel.z;
            round_.vel.z -= kRoundGravity;
            rounds_ApplyDrag(0, round_, false);

            if (!spent && (age >= ammo_.max_age || MetresPerSecond(round_.vel) < ammo_.min_stable_velocity)) {
                spent = true;
                max_range_ = std::max(max_range_, distance);
            }
        }
        return {elevation, distance};
    }

    const AMMODEF& ammo_;
    const int32_t speed_;
    RoundSlot round_ = {};
    int64_t max_range_ = 0;
};

}  // namespace

void wpn_InitScopeViews() {
    for (WeaponDef& weapon : wpn_Records()) {
        weapon.range_table = {};
        if (weapon.Has(WeaponFlag::kScoped) || (weapon.Has(WeaponFlag::kSighted) && weapon.zero_steps != 0)) {
            wpn_BuildRangeTable(weapon, weapon.zero_steps, weapon.zero_step * kFixOne);
        }
    }
}

void wpn_BuildRangeTable(WeaponDef& weapon, int count, int32_t step) {
    const AMMODEF& ammo = ammo_GetDef(weapon.round_type);
    const TrialConditions conditions = {ammo.velocity, ammo.min_stable_velocity, ammo.max_age, ammo.drag, count, step};
    const auto [known, is_new] = g_results.try_emplace(conditions);
    TrialResult& result = known->second;
    if (is_new) {
        FiringRange range(weapon.round_type);
        for (int i = 0; i <= count && i < kRangeTableSize; ++i)
            result.elevations[i] = range.ElevationFor(int64_t{i} * step);
        result.max_range = range.MaxRange();
    }
    weapon.range_table = result.elevations;
    weapon.max_range = result.max_range;
}

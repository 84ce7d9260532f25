// vehicles/contact/simple.cpp
//
// Here `wheel_air` is each wheel's rebound. Wheels 0 and 2 are the left ones.
#include "render/models/gpm_model.h"
#include "vehicles/contact/dynamics.h"
#include "vehicles/contact/settling.h"

namespace {

constexpr int32_t kRestingFall = 500;
constexpr int32_t kHighestLift = 10 * kFixOne;
constexpr int32_t kFaintDepth = 50;
constexpr int32_t kTipsOverAt = math_Degrees(80);
constexpr int32_t kSlowTurn = 0x10841C4;

double Damage(const Settling& s, bool) { return 0.000025 * math_Abs(s.vehicle.speed) * s.physics.mass; }

constexpr CollisionRules kRules = {.damage = Damage, .wheels = 0, .steering = kCarProbes, .swings = true};

void Rebound(Settling& s) {
    for (int wheel = 0; wheel < 4; ++wheel) {
        int32_t &rebound = s.vehicle.wheel_air[wheel], &compression = s.vehicle.wheel_offset[wheel];
        rebound = std::clamp(s.physics.shock, 0, 10) * std::max(rebound, compression) >> 3;
        rebound = std::min(rebound, s.spheres[0].radius);
        compression = std::max(compression - rebound, 0);
    }
}

// A spring takes up less of the depth the further it is in already.
void Compress(Settling& s) {
    const int32_t travel = s.spheres[0].radius / 4;
    for (int wheel = 0; wheel < 4 && travel > 0; ++wheel) {
        int32_t& compression = s.vehicle.wheel_offset[wheel];
        if (s.depth[wheel] <= travel / 64) continue;
        const int64_t pressed = int64_t{s.physics.spring} * std::min(s.depth[wheel], travel - compression) >> 3;
        const auto taken = static_cast<int32_t>((256 - (pressed + compression) * 64 / travel) * pressed >> 8);
        s.depth[wheel] -= taken;
        compression += taken;
    }
}

int32_t BounceOf(const Settling& s) {
    int32_t sum = 0;
    for (int wheel = 0; wheel < 4; ++wheel) sum += s.Touches(wheel) ? s.vehicle.wheel_air[wheel] : 0;
    return s.physics.spring != 0 ? std::max(sum / 16, 0) : 0;
}

// Takes what all wheels share off their depths, and answers it.
int32_t Lift(Settling& s) {
    const std::span wheels = std::span(s.depth).first(4);
    const int32_t lift = std::min(std::ranges::min(wheels), kHighestLift);
    for (int32_t& depth : wheels) depth = depth - lift < kFaintDepth ? 0 : depth - lift;
    return lift;
}

// One pair of wheels, and how far it lies from the centre.
struct Pair {
    int32_t depth, lever;
};

struct Tilt {
    int32_t correction, height;
};

// Beyond its tipping point nothing holds it, and it is only nudged back.
Tilt TiltOnto(Pair raises, Pair lowers, int32_t lift, int32_t angle, int32_t& rate) {
    if (math_Abs(angle) >= kTipsOverAt) {
        if (math_Abs(rate) < kSlowTurn) rate -= (angle + 16) >> 5;
        return {};
    }
    rate = aiveh_Decay(rate, 4);
    const int32_t rise = raises.depth - lowers.depth;
    const int32_t lever = math_Abs(rise > 0 ? raises.lever : lowers.lever);
    const int32_t span = raises.lever + lowers.lever;
    const auto at_centre = static_cast<int32_t>(span != 0 ? int64_t{math_Abs(rise)} * lever / span : 0);
    return {lever != 0 ? math_Atan2(rise, lever) : 0, std::min(raises.depth, lowers.depth) + at_centre + lift};
}

void Stand(Settling& s) {
    VehicleDcb& vehicle = s.vehicle;
    const bool steady = (s.Touches(0) && s.Touches(3)) || (s.Touches(1) && s.Touches(2));
    if (steady) {
        vehicle.spin.roll /= 2;
        vehicle.spin.pitch /= 2;
        if (vehicle.vel.z < 0) vehicle.vel.z -= vehicle.vel.z >> 2;
    }
    Compress(s);
    if (steady) vehicle.vel.z += BounceOf(s);

    const int32_t lift = Lift(s);
    const int32_t inset = s.spheres[0].radius;
    const auto pair = [&](int a, int b, int32_t reach) {
        return Pair{(s.depth[a] + s.depth[b] + 1) >> 1, reach - inset};
    };
    Tilt roll = TiltOnto(pair(0, 2, s.footprint.max_y), pair(1, 3, -s.footprint.min_y), lift, vehicle.loc.roll,
                         vehicle.spin.roll);
    Tilt pitch = TiltOnto(pair(0, 1, s.footprint.max_x), pair(2, 3, -s.footprint.min_x), lift, vehicle.loc.pitch,
                          vehicle.spin.pitch);
    (roll.height <= pitch.height ? roll : pitch).correction /= 2;

    vehicle.spin.roll += roll.correction / 2;
    vehicle.loc.roll += roll.correction / 2;
    vehicle.spin.pitch += pitch.correction / 2;
    vehicle.loc.pitch += pitch.correction / 2;
    vehicle.loc.pos.z += std::max({math_Length(roll.height, pitch.height), s.depth[4], s.depth[5], s.depth[6]});
}

}  // namespace

void aiveh_SimpleDynamics(VehicleDcb& vehicle, Amphibious amphibious) {
    if (!vehicle.graphic) return;
    if (contact_IsStill(vehicle, kRestingFall)) {
        contact_UndoFall(vehicle);
        return;
    }
    vehicle.flags.Clear(DcbFlag::kKeptAwake);

    Settling s = contact_Begin(vehicle, INT32_MAX);
    contact_AddCarProbes(s, RearWheels::kLeftFirst);
    s.wheel_height -= vehicle.wheel_offset[0];
    contact_Collide(s, kRules);
    if (amphibious == Amphibious::kYes) contact_FloatWheels(s);
    contact_CrossWaterline(s, 4, s.wheel_height, s.spheres[0].radius / 2);
    Rebound(s);
    vehicle.flags.SetIf(!s.AnyWheelDown(), DcbFlag::kAirborne);
    if (s.AnyWheelDown()) Stand(s);
    contact_Finish(vehicle);
}

// vehicles/body/springs.cpp
#include "vehicles/body/springs.h"

#include <cmath>
#include <numbers>

#include "code/items/itemdef.h"
#include "core/math/geometry.h"

namespace {

constexpr float kTopOfSwing = 1.57f;
constexpr int32_t kFallingSpeed = -2000;
constexpr int kMostShock = 10;

constexpr int32_t kStraightAhead = math_Degrees(2);  // steering within this
constexpr int32_t kFullTilt = 8192;
constexpr int32_t kBikeLeansFrom = 4097;  // its speed
constexpr int32_t kBikeUpright = 256;
constexpr int32_t kBoatUpright = 160;
constexpr int32_t kRightingRate = 0x2468AC;

// What "spring_comp" leaves of the full travel unused.
int32_t UnusedTravel(const VehicleDcb& vehicle) { return (100 - vehicle.def->physics.spring_comp) * kFullTravel / 100; }

double Advance(WheelSpring& spring, float radians) {
    // Kept within a turn, or a boat that has bobbed for days would lose the small steps.
    spring.phase = std::fmod(spring.phase + radians, 2 * std::numbers::pi_v<float>);
    return std::min((std::sin(double{spring.phase}) + 1) / 2, 1.0);
}

int32_t Swing(VehicleDcb& vehicle, int wheel, float radians) {
    WheelSpring& spring = vehicle.wheel_springs[wheel];
    const int32_t before = vehicle.wheel_offset[wheel];
    const int32_t offset = vehicle.wheel_offset[wheel] = math_Trunc(spring.amplitude * Advance(spring, radians));
    spring.free_travel = kFullTravel - offset;
    spring.amplitude = math_Trunc(spring.amplitude * 0.99);
    if (offset != 0) return offset - before;

    const VehiclePhysics& physics = vehicle.def->physics;
    spring.amplitude =
        spring.amplitude * (kMostShock + 1 - std::clamp(physics.shock, 0, kMostShock)) / (kMostShock + 1);
    if (vehicle.spring_energy > 0) vehicle.spring_energy -= physics.spring * 2 * kWheelStroke * kWheelStroke >> 4;
    if (vehicle.vel.z < kFallingSpeed) spring.amplitude >>= 2;
    return -before;
}

int32_t Compress(VehicleDcb& vehicle, int wheel, int32_t stroke, int32_t cost) {
    WheelSpring& spring = vehicle.wheel_springs[wheel];
    int32_t& offset = vehicle.wheel_offset[wheel];
    const int32_t stop = kFullTravel - UnusedTravel(vehicle);
    spring.phase = kTopOfSwing;
    if (offset > stop) {
        spring.amplitude = stop;
        spring.energy = 0;
        return 0;
    }
    offset += stroke;
    spring.free_travel -= stroke;
    spring.energy = std::max(spring.energy - cost, -1);
    spring.amplitude = std::min(offset, stop);
    if (vehicle.spring_energy > 0) vehicle.spring_energy -= cost;
    return stroke;
}

int32_t MostTilt(const VehicleDcb& vehicle) { return math_Trunc(vehicle.def->physics.lean * 0.1 * kFullTilt); }

int32_t RollRate(double degrees) { return math_Trunc(degrees * kOneDegree); }

}  // namespace

int32_t aiveh_SpringFast(VehicleDcb& vehicle, int wheel) { return Swing(vehicle, wheel, 0.2616667f); }

int32_t aiveh_SpringSlow(VehicleDcb& vehicle, int wheel) { return Swing(vehicle, wheel, 0.08722222f); }

int32_t aiveh_SpringRelease(VehicleDcb& vehicle, int wheel, int32_t stroke) {
    return Compress(vehicle, wheel, stroke, vehicle.def->physics.spring * stroke * stroke);
}

int32_t aiveh_SpringReleaseLinear(VehicleDcb& vehicle, int wheel, int32_t stroke) {
    return Compress(vehicle, wheel, stroke, vehicle.def->physics.spring * stroke / 2);
}

void aiveh_DropWheel(VehicleDcb& vehicle, int wheel, int32_t clearance) {
    if (clearance <= 0) return;
    vehicle.wheel_offset[wheel] = std::max(vehicle.wheel_offset[wheel] - clearance, 0);
    vehicle.wheel_springs[wheel].free_travel = kFullTravel - vehicle.wheel_offset[wheel];
}

void aiveh_CalmSprings(VehicleDcb& vehicle, int wheels) {
    const auto is_calm = [&](const WheelSpring& spring) { return spring.amplitude <= UnusedTravel(vehicle) / 100; };
    if (std::ranges::all_of(std::span(vehicle.wheel_springs).first(wheels), is_calm)) vehicle.spring_energy = 0;
}

int32_t aiveh_Bob(VehicleDcb& vehicle) {
    return math_Trunc(vehicle.spring_energy * Advance(vehicle.wheel_springs[0], 0.03488889f));
}

// `tumble_ground` tells the bike's own fall step that it leans.
void aiveh_LeanBike(VehicleDcb& bike, int32_t tilt) {
    const double rate = bike.def->physics.lean_velocity * 0.01;
    const bool moves = bike.speed >= kBikeLeansFrom;
    const bool tilted = math_Abs(tilt) > kBikeUpright && !bike.flags.Has(DcbFlag::kAirborne);
    bike.tumble_ground = moves || tilted;
    if (moves && math_Abs(bike.steer) > kStraightAhead) {
        const int side = bike.steer < 0 ? -1 : 1;
        bike.spin.roll = side * tilt <= MostTilt(bike) ? RollRate(side * rate) : 0;
    } else if (tilted) {
        bike.spin.roll = RollRate(rate * -tilt / kFullTilt);
    } else if (!moves) {
        bike.spin.roll = 0;
    }
}

// The roll gathers speed over the first half of the way to its limit, and loses it over the second.
void aiveh_LeanSteer(VehicleDcb& boat, int32_t tilt) {
    boat.tumble_ground = 1;
    const int side = boat.steer < 0 ? -1 : 1;
    if (side != (boat.lean_prev < 0 ? -1 : 1)) boat.bank_span = 0;
    boat.lean_prev = boat.steer;

    const int32_t into_turn = side * tilt;
    if (math_Abs(boat.steer) <= kStraightAhead || into_turn < -kBoatUpright) {
        boat.spin.roll = math_Abs(tilt) <= kBoatUpright ? 0 : tilt < 0 ? kRightingRate : -kRightingRate;
        boat.bank_span = 0;
    } else if (into_turn > MostTilt(boat)) {
        boat.spin.roll = 0;
    } else {
        if (boat.bank_span == 0) {
            boat.bank_ref = math_Abs(tilt);
            boat.bank_span = static_cast<int16_t>(math_Abs(MostTilt(boat) - boat.bank_ref));
        }
        const double done =
            boat.bank_span != 0 ? std::min(1.0 * math_Abs(math_Abs(tilt) - boat.bank_ref) / boat.bank_span, 1.0) : 1;
        const int32_t gain = RollRate(boat.def->physics.lean_velocity * 0.001 * (1 - 2 * done));
        boat.spin.roll = side * std::max(side * boat.spin.roll + gain, 0);
    }
}

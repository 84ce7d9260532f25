// vehicles/drive/engine.cpp
#include "code/dcb_pool.h"
#include "code/objects/frames.h"
#include "code/objects/reactions.h"
#include "core/random.h"
#include "core/state.h"
#include "effects/wash.h"
#include "netgame/net_game.h"
#include "terrain/sky/env_def.h"
#include "vehicles/body/noises.h"
#include "vehicles/drive/drive.h"

namespace {

constexpr int32_t kRacesAfter = 30;  // ticks in the air
constexpr int32_t kRacesEvery = 124;
constexpr int32_t kEngineHeight = kFixOne * 3 / 2;
constexpr int32_t kRotorDeceleration = 0xB60B;
constexpr int32_t kWashRadius = 12 * kFixOne, kWashHeight = 30 * kFixOne;

// The rotors of a flight do not come up in step.
int32_t AnyAcceleration() {
    const int32_t draw = math_Rand16() % 100;
    return draw <= 33 ? kRotorAcceleration : draw <= 66 ? 0x27D26 : 0x22221;
}

void TurnRotor(VehicleDcb& vehicle, bool driven, int32_t deceleration) {
    if (!driven) vehicle.rotor_accel = 0;
    vehicle.rotor_speed =
        std::clamp(vehicle.rotor_speed + (driven ? vehicle.rotor_accel : -deceleration), 0, kFullRotorSpeed);
    vehicle.spin_angle += vehicle.rotor_speed;
}

void StartRotor(VehicleDcb& helicopter) {
    const bool cold = helicopter.rotor_speed < kFullRotorSpeed / 20 && !aiveh_IsLatched(helicopter, Noise::kEngine);
    if (cold && drive_EyesAboveWater(*helicopter.holder)) aiveh_Play(helicopter, SoundSlotNamed("enginestart"));
    dcb_StartEffectEmitters(helicopter);
    helicopter.rotor_accel = kRotorAcceleration;
}

void BlowDownwash(VehicleDcb& helicopter, int32_t strength, int32_t speed_share) {
    WashHandle& zone = helicopter.ai->cursor.wash_zone;
    const DcbHandle id = dcb_GetHandle(&helicopter);
    if (zone == kNoWash) zone = wash_Alloc(kWashRadius, id, kWashRadius, strength);
    if (zone != kNoWash) wash_SetTransform(dcb_CurrentMatrix(helicopter), kWashHeight, zone, id, strength, speed_share);
}

void SoundGears(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    const bool reverses = drive.ai.want_speed < 0 && vehicle.speed < 0;
    if (reverses ? aiveh_Latch(vehicle, Noise::kReversing)
                 : drive.ai.want_speed > 0 && aiveh_Unlatch(vehicle, Noise::kReversing)) {
        aiveh_Play(vehicle, SoundSlotNamed("enginereverse"));
    }
}

}  // namespace

// Loops are asked for only in the last tick before a frame.
void drive_SoundEngine(Drive& drive, int32_t turning) {
    VehicleDcb& vehicle = drive.vehicle;
    AiRecord& ai = drive.ai;
    if (!state_LastTick || vehicle.flags.Has(DcbFlag::kHidden)) return;
    if (drive_IsDrivable(vehicle) && !vehicle.holder) return;
    const bool afloat = drive.chassis == Chassis::kBoat;
    const bool races = !afloat && vehicle.air_ticks > kRacesAfter;
    const int32_t speed = afloat && vehicle.speed == 0 ? math_Length(vehicle.vel) : vehicle.speed;
    const int32_t top_speed = drive.top_speed != 0   ? drive.top_speed
                              : ai.cruise_speed != 0 ? ai.cruise_speed
                                                     : ai.want_speed;
    if (top_speed != 0 || !afloat) sfx_VehicleLoop(speed, vehicle, top_speed, 0, top_speed, races, turning);
    if (!vehicle.holder) return;

    SoundGears(drive);
    if (!races || ai.sound_ticks <= kRacesEvery) return;
    ai.sound_ticks = 0;
    aiveh_Play(vehicle, SoundSlotNamed("enginehighrev"));
}

void drive_SoundSkid(Drive& drive) {
    if (!state_LastTick) return;
    if (drive.IsSliding() && drive.vehicle.speed != 0 && !drive.IsAirborne()) return aiveh_Skid(drive.vehicle);
    aiveh_Unlatch(drive.vehicle, Noise::kSkid);
}

void drive_SoundHorn(VehicleDcb& vehicle) {
    if (!vehicle.flags.Has(DcbFlag::kHorn)) {
        aiveh_Unlatch(vehicle, Noise::kHorn);
    } else if (aiveh_Latch(vehicle, Noise::kHorn)) {
        aiveh_Play(vehicle, SoundSlotNamed("SSAudio1"));
    }
}

void drive_SoundIgnition(VehicleDcb& vehicle, bool stops_loop) {
    if (!drive_IsDrivable(vehicle)) return;
    if (vehicle.holder) {
        if (aiveh_Latch(vehicle, Noise::kEngine) && drive_EyesAboveWater(*vehicle.holder))
            aiveh_Play(vehicle, SoundSlotNamed("enginestart"));
    } else if (aiveh_Unlatch(vehicle, Noise::kEngine)) {
        if (stops_loop) sfx_VehicleLoop(0, vehicle, 0, 0, 0, false, 0);
        if (!env_IsUnderWater(vehicle.loc.pos.z + kEngineHeight)) aiveh_Play(vehicle, SoundSlotNamed("enginestop"));
    }
}

void aiveh_SpinRotorGround(VehicleDcb& vehicle) {
    if (vehicle.ai->def->type != AiType::kGround) return;
    if (vehicle.rotor_accel == 0 && vehicle.holder)
        vehicle.rotor_accel = drive_IsDrivable(vehicle) ? kRotorAcceleration : AnyAcceleration();
    TurnRotor(vehicle, vehicle.holder != nullptr, kRotorAcceleration);
}

bool aiveh_SpinRotor(VehicleDcb& helicopter) {
    const AiRecord& ai = *helicopter.ai;
    if (ai.def->type != AiType::kHelo) return true;
    const bool driven = helicopter.holder || (!drive_IsDrivable(helicopter) && ai.lift_height != 0);
    if (driven && helicopter.rotor_accel == 0) {
        if (drive_IsDrivable(helicopter)) StartRotor(helicopter);
        if (!drive_IsDrivable(helicopter)) helicopter.rotor_accel = AnyAcceleration();
    }
    TurnRotor(helicopter, driven, kRotorDeceleration);

    const int32_t player_speed = helicopter.def->physics.player_speed;
    const int32_t top_speed = player_speed != 0 ? player_speed : ai.cruise_speed;
    const int32_t speed = math_FlatLength(helicopter.vel);
    const int32_t strength = math_DivFix(helicopter.rotor_speed, kFullRotorSpeed);
    const int32_t speed_share = top_speed > 0 ? math_DivFix(std::min(speed, top_speed), top_speed) : kFixOne;
    // Dust is raised by all but one that stands on its skids, so one that hovers on the spot counts as just moving.
    BlowDownwash(helicopter, strength, std::max<int32_t>(speed_share, helicopter.flags.Has(DcbFlag::kAirborne)));
    if (state_LastTick) sfx_SpeedLoops(strength * 100 >> 16, helicopter, helicopter.rotor_speed, kFullRotorSpeed);
    return !NetGame.is_host || helicopter.rotor_speed == kFullRotorSpeed;
}

void drive_Finish(Drive& drive) {
    drive_TurnTurret(drive.ai);
    drive_SoundHorn(drive.vehicle);
    drive_SoundIgnition(drive.vehicle);
    if (drive.chassis != Chassis::kBike || drive_IsDrivable(drive.vehicle)) aiveh_SpinRotorGround(drive.vehicle);
    drive.ai.sound_ticks = std::min(drive.ai.sound_ticks, kRacesEvery) + 1;
}

// effects/particles/emission.cpp
//
// When particles are born, and what they are given.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "effects/particles/emitter.h"
#include "effects/wash.h"

namespace {

using Birth = ParticleSystem::Birth;

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kRadiansPerDegree = kPi / 180;
constexpr float kShortestInterval = 0.00001f;

// A draw of our own, 0 to 32,767: the C library's takes a lock, and a particle is made of some thirty draws.
uint32_t Draw() {
    static uint32_t state = 1;
    state = state * 214013 + 2531011;
    return state >> 16 & 0x7FFF;
}

float Fraction() { return static_cast<float>(Draw() & 1023) / 1023; }
float Between(float from, float to) { return Fraction() * (to - from) + from; }

float Sign(const ParticleSystem& system) {
    return system.Has(PtlFlag::kSignedRotations) ? 1.0f : (Draw() & 1 ? 1.0f : -1.0f);
}

float TurnRate(const ParticleSystem& system, float rate, float adj) { return ptl_Stray(Sign(system) * rate, adj); }

// Between two angles from the axis.
Vec3 DirectionAround(ParticleSystem& system, Vec3 axis, float outer, float inner, bool distributed = false) {
    const float tilt = Between(inner, outer) * kRadiansPerDegree;
    const float anywhere = Fraction() * 2 * kPi;
    const float azimuth = distributed ? system.last_azimuth + 2 * kPi / system.def.emit_burst : anywhere;
    system.last_azimuth = azimuth;
    return ptl_FrameAround(axis).ToWorld(
        {std::sin(tilt) * std::sin(azimuth), std::cos(tilt), std::sin(tilt) * std::cos(azimuth)});
}

// In one of the walls that are left of a box around its hollow. Without a hollow they lean to one side, on purpose.
Vec3 InBox(const ParticleSystem& system, Vec3 offset) {
    constexpr float Vec3::*kAxes[] = {&Vec3::x, &Vec3::y, &Vec3::z};
    const Vec3 size = system.def.emit_shape_size, skip = system.def.emit_shape_size_skip;
    const auto wall = kAxes[Draw() % 3];
    offset.*wall += Sign(system) * skip.*wall * 0.5f;
    for (const auto axis : kAxes) {
        if (axis == wall)
            offset.*axis += (offset.*axis > 0 ? 0.5f : -0.5f) * Fraction() * (size.*axis - skip.*axis);
        else
            offset.*axis += ptl_Stray(0, size.*axis * 0.5f);
    }
    return offset;
}

// No shape is filled evenly, on purpose: effects are made by how they look.
Vec3 OffsetInShape(ParticleSystem& system, Vec3 axis) {
    const Vec3 size = system.def.emit_shape_size, skip = system.def.emit_shape_size_skip;
    Vec3 offset = {0, system.def.y_offset, 0};
    if (system.def.emit_shape == EmitShape::kBox) return InBox(system, offset);
    if (system.def.emit_shape == EmitShape::kEllipsoid) {
        const Vec3 out = DirectionAround(system, axis, 360, 0);
        offset += {out.x * Between(skip.x, size.x), out.y * Between(skip.y, size.y), out.z * Between(skip.z, size.z)};
    } else if (system.def.emit_shape == EmitShape::kRing) {
        const Vec3 out = DirectionAround(system, axis, 90, 90);
        offset += {out.x * Between(skip.x, size.x), 0, out.z * Between(skip.z, size.z)};
        const float side = Sign(system);
        offset.y += side * Between(skip.y, size.y);
    }
    return offset;
}

Particle NewParticle(ParticleSystem& system, const Birth& birth) {
    const ParticleDef& def = system.def;
    Particle particle = {};
    const ParticleGraphic& graphic = def.graphics[Draw() % def.graphic_count];
    particle.graphic = &graphic;
    particle.scale = ptl_Stray(graphic.scale, graphic.scale_adj);
    // A colour that the file leaves out is opaque whatever the alpha, on purpose.
    particle.color = static_cast<Argb>(math_Trunc(graphic.alpha * 255)) << 24 | graphic.colors[Draw() & 3];
    particle.life = ptl_Stray(system.particle_life, system.life_spread);
    particle.rotation = Fraction() * def.orientationadj.z + def.orientation.z;
    particle.rotation_speed = TurnRate(system, def.roll_rot, def.roll_rot_adj);
    particle.phase_rate = kFullPhase / particle.life;

    particle.position = OffsetInShape(system, birth.direction) + birth.position;
    const Vec3 heading = DirectionAround(system, birth.direction, def.spread, def.spread_skip, birth.distributed);
    particle.velocity = heading * ptl_Stray(def.speed, def.speed_adj);
    particle.serial = system.next_serial++;

    particle.life -= birth.pre_age;
    particle.phase = birth.pre_age * particle.phase_rate;
    return particle;
}

void Inherit(const ParticleSystem& system, Particle& particle, const Particle& parent) {
    const ParticleShown shown = ptl_Shown(parent, system.tint);
    const Argb taken = (system.Has(PtlFlag::kUseParentAlpha) ? 0xFF000000 : 0) |
                       (system.Has(PtlFlag::kUseParentColor) ? 0x00FFFFFF : 0);
    particle.color = (particle.color & ~taken) | (shown.color & taken);
    if (system.Has(PtlFlag::kUseParentScale)) particle.scale = shown.scale;
    if (system.Has(PtlFlag::kUseParentRotations)) particle.rotation = parent.rotation;
}

// Counted in particles and not in bursts, on purpose.
EmitClock ChildClock(const ParticleSystem& system, const Particle& particle) {
    const ParticleDef& child = system.child->def;
    const float rate = ptl_Stray(child.emit_rate, child.emit_rate_adj);
    const float duration = ptl_Stray(child.emit_dur, child.emit_dur_adj);
    if (system.Has(PtlFlag::kOnMyDeath)) return {particle.life, 1 / rate, child.emit_burst};
    return {child.emit_delay, 1 / rate, math_Trunc(rate * duration)};
}

// Takes the vertical to the orbit's axis.
EmitFrame OrbitFrame(Vec3 axis) {
    const Vec3 y = vec_Normalize(axis);
    if (y == Vec3{}) return {};
    const Vec3 x = vec_Normalize(vec_Cross(y, std::abs(y.z) > 0.95f ? Vec3{0, 1, 0} : Vec3{0, 0, 1}));
    return {x, y, vec_Normalize(vec_Cross(x, y))};
}

void GiveExtendedState(const ParticleSystem& system, Particle& particle, const Birth& birth) {
    const ParticleDef& def = system.def;
    particle.yaw = Fraction() * def.orientationadj.x + def.orientation.x;
    particle.yaw_speed = TurnRate(system, def.yaw_rot, def.yaw_rot_adj);
    particle.pitch = Fraction() * def.orientationadj.y + def.orientation.y;
    particle.pitch_speed = TurnRate(system, def.pitch_rot, def.pitch_rot_adj);
    particle.orbital_speed = TurnRate(system, def.orbitalspeed, def.orbitalspeed_adj) * kRadiansPerDegree;
    if (system.Has(PtlFlag::kFocalWind)) particle.wash = wash_FoliagePush(math_VecFromD3D(particle.position));

    if (def.flags.HasAll({PtlFlag::kControlledAlignment, PtlFlag::kYawAndPitch}) && birth.parent &&
        system.parent_class != SystemClass::kPlain) {
        particle.yaw = birth.parent->yaw;
        particle.pitch = birth.parent->pitch;
        particle.rotation = birth.parent->rotation;
    }
    if (def.move.Has(PtlMove::kOrbit))
        particle.position = birth.position + OrbitFrame(def.orbital_axis).ToWorld(particle.position - birth.position);
}

// A full array ends the burst.
void EmitBurst(ParticleSystem& system, Birth birth) {
    constexpr int32_t kMostTries = kParticlePoolBytes / 64;  // particles that die at birth never fill it
    for (int32_t i = 0; i < std::min(system.def.emit_burst, kMostTries) && !system.IsFull(); ++i) {
        system.Emit(birth);
        birth.distributed = system.Has(PtlFlag::kBurstDistribute);
    }
}

// Sets the time to the next burst. When that is no time that could pass, the emission is over.
void Rewind(EmitClock& clock, const FuncRef& rate_curve, float phase) {
    const float time =
        rate_curve.values ? clock.interval * 128 / (*rate_curve.values)[ptl_CurveIndex(phase)] : clock.interval;
    clock.to_next = std::max(time, kShortestInterval);
    if (!std::isfinite(time) || time <= 0) clock.left = 0;
}

}  // namespace

float ptl_Stray(float value, float adj) { return (Fraction() - 0.5f) * 2 * adj + value; }

EmitFrame ptl_FrameAround(Vec3 direction) {
    const Vec3 y = vec_Normalize(direction);
    if (!(vec_Dot(y, y) >= 0.99f) || y.y == 1) return {};
    const Vec3 x = vec_Normalize(vec_Cross(y, std::abs(y.z) == 1 ? Vec3{0, -1, 0} : Vec3{0, 0, 1}));
    return {x, y, vec_Normalize(vec_Cross(x, y))};
}

bool ParticleSystem::Emit(const Birth& birth) {
    if (IsFull()) return false;
    Particle particle = NewParticle(*this, birth);
    if (birth.parent) Inherit(*this, particle, *birth.parent);
    if (child) particle.child = ChildClock(*this, particle);
    if (!(birth.age < particle.life || particle.life < 0)) return false;

    if (def.system_class != SystemClass::kPlain) GiveExtendedState(*this, particle, birth);
    ptl_ExtendBox(*this, particle.position);
    particles.push_back(particle);
    return true;
}

void ptl_EmitTimed(ParticleSystem& system, float dt) {
    EmitClock& clock = system.clock;
    clock.to_next = std::max(clock.to_next, -dt);  // a delay below 0 is no head start without end
    system.unspent_time += dt;
    for (float pre_age = 0; clock.left > 0 && system.unspent_time - clock.to_next > 0; pre_age += clock.to_next) {
        system.unspent_time -= clock.to_next;
        EmitBurst(system, {system.position, system.direction, system.unspent_time, pre_age});
        if (!system.Has(PtlFlag::kForeverEmit)) clock.left -= system.def.emit_burst;
        Rewind(clock, system.def.emit_rate_func, system.emit_phase);
    }
}

void ptl_FeedChild(ParticleSystem& system, float dt) {
    ParticleSystem& child = *system.child;
    for (Particle& particle : system.particles) {
        EmitClock& clock = particle.child;
        if (clock.left <= 0) continue;
        if (!(dt - clock.to_next > 0)) {
            clock.to_next -= dt;
            continue;
        }
        float time = dt;
        for (float pre_age = 0; clock.left > 0 && time - clock.to_next > 0; pre_age += clock.interval) {
            time -= std::max(clock.to_next, 0.0f);
            EmitBurst(child, {particle.position, particle.velocity, time, pre_age, &particle});
            clock.left -= child.def.emit_burst;
            Rewind(clock, child.def.emit_rate_func, particle.phase);  // what is left of the step is lost, on purpose
        }
    }
}

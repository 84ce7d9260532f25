// effects/particles/emitter.cpp
#include "effects/particles/emitter.h"

#include <algorithm>
#include <cmath>

#include "core/math/math_float.h"
#include "effects/particles/library.h"
#include "effects/wash.h"
#include "platform/gfx/matrix.h"
#include "render/view.h"

namespace {

constexpr float kGravityPerPercent = -0.0981f;
constexpr float kDragPerPercent = 0.01f;
constexpr float kFarAway = 1e15f;
constexpr float kLeastRadius = 0.01f;
constexpr float kLargestRadius = 8000;  // that the world's fixed point can still add to
constexpr int kWashLookEvery = 16;      // steps of a particle's phase

// What a particle takes of the pool.
constexpr size_t kPlainBytes = 72, kChildBytes = 12, kExtendedBytes = 20;

// Starting

// Later intervals are made from this one, so the curve's first value counts in all of them, on purpose.
float IntervalAt(const ParticleDef& def, float rate) {
    return def.emit_rate_func.values ? 1 / ((*def.emit_rate_func.values)[0] * rate / 128) : 1 / rate;
}

void SetEmission(ParticleSystem& system, float duration, float rate) {
    const double particles = std::trunc(duration * rate) * system.def.emit_burst;
    const bool endless = system.Has(PtlFlag::kForeverEmit) || !system.emitting || particles > kEndlessEmissions;
    system.clock.left = endless ? kEndlessEmissions : particles > 0 ? static_cast<int32_t>(particles) : 0;
    system.clock.interval = IntervalAt(system.def, rate);
}

// As many as can be alive at once.
double CapacityFor(const ParticleDef& def, size_t emitters) {
    if (def.emit_maxoverride != 0) return def.emit_maxoverride;
    const float rate = (def.emit_rate + def.emit_rate_adj) * (def.emit_rate_func.values ? 2 : 1);
    const float bursts = std::min((def.emit_dur + def.emit_dur_adj) * rate + 1, (def.age + def.age_adj) * rate + 1);
    return std::trunc(static_cast<double>(emitters) * bursts) * def.emit_burst;
}

void TakeRoom(ParticleSystem& system, size_t emitters, const PtlEventHook& hook) {
    const ParticleDef& def = system.def;
    const double wanted = CapacityFor(def, emitters);
    const size_t each =
        kPlainBytes + (def.child ? kChildBytes : 0) + (def.system_class == SystemClass::kPlain ? 0 : kExtendedBytes);
    if (!(wanted >= 0 && wanted * each <= system.world.pool_bytes_left))
        return hook.Message("SYSTEM: %s could not alloc mem for %d particles", def.name.c_str(), math_Trunc(wanted));

    system.capacity = static_cast<size_t>(wanted);
    system.pool_bytes = system.capacity * each;
    system.world.pool_bytes_left -= system.pool_bytes;
    system.particles.reserve(system.capacity);
    hook.Message("SYSTEM: %s Alloced mem for %d particles", def.name.c_str(), math_Trunc(wanted));
}

// Stepping

void BuryDead(ParticleSystem& system, float dt) {
    const bool clips = system.Has(PtlFlag::kInitialYClip);
    std::vector<Particle>& particles = system.particles;
    for (size_t i = 0; i < particles.size();) {
        if (particles[i].life >= dt && !(clips && particles[i].position.y < system.position.y)) {
            ++i;
            continue;
        }
        particles[i] = particles.back();
        particles.pop_back();
    }
}

// Away from the emitter: gravity, which is negative, pulls the other way.
Vec3 Outwards(const ParticleSystem& system, Vec3 from) {
    const Vec3 out = vec_Normalize(from - system.position), mask = system.def.gravity_mask;
    const EmitFrame& frame = system.frame;
    return frame.ToWorld(
        {vec_Dot(out, frame.x) * mask.x, vec_Dot(out, frame.y) * mask.y, vec_Dot(out, frame.z) * mask.z});
}

void BlowAbout(Particle& particle, size_t index) {
    const FixVec3 at = math_VecFromD3D(particle.position);
    if ((index + ptl_CurveIndex(particle.phase)) % kWashLookEvery == kWashLookEvery - 1)
        particle.wash = wash_FoliagePush(at);
    if (particle.wash == kNoWash) return;
    particle.velocity = math_VecToD3D(wash_ParticlePush(particle.wash, at, math_VecFromD3D(particle.velocity)));
}

void Orbit(const ParticleSystem& system, Particle& particle, float dt) {
    if (system.def.orbital_axis == Vec3{}) return;
    const Mat4 turn = mat4_RotationQuaternion(quat_RotationAxis(system.def.orbital_axis, dt * particle.orbital_speed));
    particle.position = system.position + mtx_RotateVector(turn, particle.position - system.position);
    particle.velocity = mtx_RotateVector(turn, particle.velocity);
}

void MoveExtended(const ParticleSystem& system, Particle& particle, size_t index, float dt) {
    if (system.Has(PtlFlag::kGlobalWind)) particle.position += system.world.wind * dt;
    if (system.Has(PtlFlag::kFocalWind)) BlowAbout(particle, index);
    particle.yaw += dt * particle.yaw_speed;
    particle.pitch += dt * particle.pitch_speed;
    if (system.def.move.Has(PtlMove::kOrbit)) Orbit(system, particle, dt);
    if (system.Has(PtlFlag::kPositionRelative)) particle.position += system.position - system.previous_position;
}

void Extend(Vec3& low, Vec3& high, Vec3 point) {
    low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
    high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
}

void Move(ParticleSystem& system, float dt) {
    const ParticleDef& def = system.def;
    const bool falls = def.move.Has(PtlMove::kNormal), moves = falls || def.move.Has(PtlMove::kGravitate);
    const bool extended = def.system_class != SystemClass::kPlain;
    const float pull = dt * (def.gravity * kGravityPerPercent), drag = dt * (def.drag * kDragPerPercent);
    const float ageing = system.Has(PtlFlag::kNeverAge) ? 0 : dt;

    Vec3 low = {kFarAway, kFarAway, kFarAway}, high = -low;
    for (Particle& particle : system.particles) {
        if (moves) {  // without either word they do not even age, on purpose
            particle.position += particle.velocity * dt;
            particle.velocity += falls ? Vec3{0, pull, 0} : Outwards(system, particle.position) * pull;
            particle.velocity -= particle.velocity * drag;
            particle.rotation += dt * particle.rotation_speed;
            particle.life -= ageing;
            particle.phase += dt * particle.phase_rate;
            if (extended) MoveExtended(system, particle, &particle - system.particles.data(), dt);
        }
        Extend(low, high, particle.position);
    }
    system.box_min = low;
    system.box_max = high;
}

void DieAtWaterSurface(ParticleSystem& system) {
    if (!system.water_level || !system.def.flags.HasAny({PtlFlag::kBelowWater, PtlFlag::kAboveWater})) return;
    for (Particle& particle : system.particles) {
        if ((particle.position.y > *system.water_level) != system.Has(PtlFlag::kBelowWater)) continue;
        particle.life = 0;
        if (system.Has(PtlFlag::kOnMyDeath)) particle.child.to_next = 0;
    }
}

bool WaitsToBeSeen(ParticleSystem& system, bool instance_visible) {
    if (!system.Has(PtlFlag::kNoVisNoUpdate)) return false;
    if (system.particles.empty()) system.box_min = system.box_max = system.position;
    return system.clock.left > 0 && (!instance_visible || !system.IsInView());
}

void Step(ParticleSystem& system, float dt) {
    system.tint = system.Has(PtlFlag::kAmbientColor) ? system.world.ambient_tint : system.world.light_tint;
    if (system.child) ptl_FeedChild(system, dt);
    BuryDead(system, dt);
    Move(system, dt);
    DieAtWaterSurface(system);
    if (system.emitting) ptl_EmitTimed(system, dt);
    system.previous_position = system.position;
    system.emit_phase += dt * system.emit_phase_rate;
}

// How far a corner of a picture can be from its particle.
float PictureReach(const ParticleDef& def) {
    float size = 0;
    for (int i = 0; i < def.graphic_count; ++i) {
        const ParticleGraphic& graphic = def.graphics[i];
        size = std::max(size,
                        (std::abs(graphic.scale) + std::abs(graphic.scale_adj)) * (graphic.scale_func.values ? 2 : 1));
    }
    return size * 0.71f;
}

}  // namespace

ParticleSystem::ParticleSystem(ParticleDef& definition, ParticleWorld& shared, const SystemStart& start,
                               const ParticleSystem* parent_system, const PtlEventHook& hook)
    : def(definition),
      world(shared),
      parent_class(parent_system ? parent_system->def.system_class : SystemClass::kNone),
      position(start.position),
      previous_position(start.position),
      emitting(start.emitting && !parent_system),
      particle_life(def.age),
      life_spread(def.age_adj),
      box_min(start.position),
      box_max(start.position) {
    // What does not shine by itself is lit by the sky.
    for (int i = 0; i < def.graphic_count; ++i) {
        if (def.graphics[i].blend == PtlBlend::kBlend) definition.flags.Set(PtlFlag::kAmbientColor);
    }
    if (world.has_water) water_level = world.water_level;
    Aim(start.direction);

    const float duration = ptl_Stray(def.emit_dur, def.emit_dur_adj);
    SetEmission(*this, duration, ptl_Stray(def.emit_rate, def.emit_rate_adj));
    clock.to_next = def.emit_delay;
    emit_phase_rate = kFullPhase / (duration + def.emit_delay);
    emit_phase = -(def.emit_delay / emit_phase_rate);  // divided, on purpose: so it starts at about 0

    TakeRoom(*this, parent_system ? parent_system->capacity : 1, hook);
    hook.Send(PtlEvent::kSystemStarted, this);
}

ParticleSystem::~ParticleSystem() { world.pool_bytes_left += pool_bytes; }

bool ParticleSystem::Update(float dt, bool instance_visible) {
    if (!WaitsToBeSeen(*this, instance_visible)) Step(*this, dt);
    const bool alive = IsAlive();
    if (!alive && child) child->Stop();
    return alive;
}

bool ParticleSystem::IsAlive() const {
    const bool in_time = emit_phase < kFullPhase || !emitting || Has(PtlFlag::kForeverEmit);
    return (clock.left > 0 && in_time) || !particles.empty();
}

void ParticleSystem::MoveTo(Vec3 to) {
    if (particles.empty()) {
        box_min = box_max = to;
    } else if (Has(PtlFlag::kPositionRelative)) {
        box_min += to - position;
        box_max += to - position;
    }
    position = to;
}

void ParticleSystem::Aim(Vec3 towards) {
    if (!Has(PtlFlag::kEmitVector)) return;
    direction = vec_Normalize(towards);
    frame = ptl_FrameAround(direction);
}

void ParticleSystem::SetIntensity(float share) {
    if (IsChild()) return;  // its parent's particles have clocks of their own
    const float stray = 2 * share - 1;
    SetEmission(*this, stray * def.emit_dur_adj + def.emit_dur, stray * def.emit_rate_adj + def.emit_rate);
}

void ParticleSystem::SetAgeBias(float share) {
    if (def.age_adj < 0) return;
    particle_life = def.age_adj * (2 * share - 1) + def.age;
    life_spread = 0;
}

PtlSphere ParticleSystem::Bounds() const {
    return {(box_min + box_max) * 0.5f, std::max(vec_Length(box_max - box_min) / 2, kLeastRadius)};
}

bool ParticleSystem::IsInView() const {
    const PtlSphere bounds = Bounds();
    const float radius = bounds.radius + PictureReach(def);
    if (!(radius < kLargestRadius)) return true;
    const FixVec3 in_view = math_TransformPoint(SceneCamera.view, math_VecFromD3D(bounds.centre));
    return !view_SphereClipFlags(SceneCamera, in_view, math_FloatToFix(radius)).IsCulled();
}

void ptl_ExtendBox(ParticleSystem& system, Vec3 point) { Extend(system.box_min, system.box_max, point); }

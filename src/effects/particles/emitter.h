// effects/particles/emitter.h
//
// A ParticleSystem is one started ParticleDef: the emitter, and the particles that it has out. It is made with all the
// room that it will ever need, and is updated every tick until it says that it is dead. Everything here is floats in
// the device's axes.
#pragma once

#include <memory>
#include <optional>

#include "effects/particles/definitions.h"

struct PtlEventHook;

inline constexpr int32_t kEndlessEmissions = 0x7FFFFFF;
inline constexpr float kFullPhase = 256;  // the end of a life, and of a curve
inline constexpr Argb kNeutralTint = 0xFF808080;
inline constexpr size_t kParticlePoolBytes = 2 << 20;

// What all systems share.
struct ParticleWorld {
    Vec3 wind = {};  // metres a second
    Argb ambient_tint = kNeutralTint, light_tint = kNeutralTint;
    float water_level = 0;
    bool has_water = false;
    size_t pool_bytes_left = kParticlePoolBytes;  // a system that finds no room has no particles
};

// When an emitter next emits.
struct EmitClock {
    float to_next = 0, interval = 0;
    int32_t left = 0;  // particles
};

struct Particle {
    Vec3 position, velocity;
    float life;               // seconds left
    float phase, phase_rate;  // 0 at birth, kFullPhase at death
    float scale;
    float rotation, rotation_speed;
    const ParticleGraphic* graphic;
    Argb color;
    uint8_t serial;
    uint16_t wash;  // the rotor wash that has caught it

    EmitClock child;
    float yaw, yaw_speed, pitch, pitch_speed;
    float orbital_speed;  // radians a second
};

// A particle's colour and size at this moment of its life.
struct ParticleShown {
    Argb color;
    float scale;
};

// Three axes at right angles.
struct EmitFrame {
    Vec3 x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1};

    Vec3 ToWorld(Vec3 v) const { return x * v.x + y * v.y + z * v.z; }
};

// The frame whose y is the direction; upright for one without length.
EmitFrame ptl_FrameAround(Vec3 direction);

struct PtlSphere {
    Vec3 centre;
    float radius;
};

struct SystemStart {
    Vec3 position = {}, direction = {};
    bool emitting = true;
};

struct ParticleSystem {
    ParticleSystem(ParticleDef& definition, ParticleWorld& shared, const SystemStart& start,
                   const ParticleSystem* parent_system, const PtlEventHook& hook);
    ParticleSystem(const ParticleSystem&) = delete;
    ~ParticleSystem();

    bool Update(float dt, bool instance_visible);  // answers IsAlive
    bool IsAlive() const;
    void Stop() { clock.left = 0; }

    void MoveTo(Vec3 to);  // the particles stay where they are
    void Aim(Vec3 towards);
    void SetIntensity(float share);  // 0 to 1: where within "emit_rate_adj" and "emit_dur_adj" it lies
    void SetAgeBias(float share);    // likewise within "age_adj"

    struct Birth {
        Vec3 position, direction;
        float age = 0;      // it is dropped when it would not have lived so long
        float pre_age = 0;  // it starts so much older
        const Particle* parent = nullptr;
        bool distributed = false;  // goes on around the axis from the one before
    };
    bool Emit(const Birth& birth);  // false when there is no room

    bool Has(PtlFlag flag) const { return def.flags.Has(flag); }
    bool IsFull() const { return particles.size() >= capacity; }
    bool IsChild() const { return parent_class != SystemClass::kNone; }  // only its parent feeds it and stops it
    PtlSphere Bounds() const;
    bool IsInView() const;

    const ParticleDef& def;
    ParticleWorld& world;
    SystemClass parent_class;
    ParticleSystem* child = nullptr;  // outlives this one

    Vec3 position, previous_position;
    Vec3 direction = {0, 1, 0};
    EmitFrame frame;
    std::optional<float> water_level;
    Argb tint = kNeutralTint;

    bool emitting;
    EmitClock clock;
    float unspent_time = 0;
    float emit_phase = 0, emit_phase_rate = 0;
    float particle_life, life_spread;
    float last_azimuth = 0;
    uint8_t next_serial = 0;

    std::vector<Particle> particles;  // in no order
    size_t capacity = 0, pool_bytes = 0;
    Vec3 box_min, box_max;  // of their centres
};

// A phase as an index into a curve, whatever a file has made of it.
inline int ptl_CurveIndex(float phase) { return phase > -1e9f && phase < 1e9f ? static_cast<int>(phase) & 255 : 0; }

inline ParticleShown ptl_Shown(const Particle& particle, Argb tint) {
    const ParticleGraphic& graphic = *particle.graphic;
    const int at = ptl_CurveIndex(particle.phase);
    const auto channel = [&](int shift, const FuncRef& func) {
        const uint32_t value = particle.color >> shift & 255;
        return func.values ? value * (*func.values)[at] >> 8 : value;
    };
    const auto tinted = [&](int shift, const FuncRef& func) {
        return std::min(channel(shift, func) * (tint >> shift & 255) >> 7, 255u) << shift;
    };

    ParticleShown shown = {channel(24, graphic.alpha_func) << 24 | tinted(16, graphic.red_func) |
                               tinted(8, graphic.green_func) | tinted(0, graphic.blue_func),
                           particle.scale};
    if (const PtlCurve* curve = graphic.scale_func.values) {
        const float part = particle.phase >= 0 && particle.phase < 1e9f ? particle.phase - int(particle.phase) : 0;
        shown.scale *= ((1 - part) * (*curve)[at] + part * (*curve)[std::min(at + 1, 255)]) / 128;
    }
    return shown;
}

// For the emitter's own two files.
float ptl_Stray(float value, float adj);  // anywhere within `adj` of the value
void ptl_ExtendBox(ParticleSystem& system, Vec3 point);
void ptl_EmitTimed(ParticleSystem& system, float dt);
void ptl_FeedChild(ParticleSystem& system, float dt);

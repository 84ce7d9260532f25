// session/input/force_feedback.cpp
#include "session/input/force_feedback.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "core/math/geometry.h"
#include "core/sys.h"
#include "platform/shared_block.h"
#include "session/input/joystick.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

constexpr PlWave kWaves[kFfEffects] = {PlWave::kConstant, PlWave::kConstant, PlWave::kSquare, PlWave::kSine,
                                       PlWave::kSquare};

constexpr uint32_t kTicksBetweenRumbles = 15;
constexpr int32_t kHitDuration = 1000;

struct EventKick {
    uint8_t FfStatusBlock::*timer;
    uint32_t angle;
    int32_t duration, strength;
};

// In the order in which they play: the last one is felt.
constexpr EventKick kEventKicks[] = {
    {&FfStatusBlock::timer2, 0x7FFFFF80, 1000, 600},  {&FfStatusBlock::timer7, 0, 1000, 800},
    {&FfStatusBlock::timer6, 0, 1000, 800},           {&FfStatusBlock::timer3, 0, 1000, 200},
    {&FfStatusBlock::timer4, 0x55555500, 2000, 2000}, {&FfStatusBlock::timer5, 0xAAAAAB00, 2000, 2000},
};

std::optional<FfDevice> g_prepared;
FfDevice* g_current = nullptr;

std::optional<PlSharedBlock> g_shared;
uint32_t g_frame_tick = 0, g_rumble_tick = 0;

bool Has(FfEffectKind kind) { return g_current && g_current->effects[kind].number; }

void Start(FfEffectKind kind, PlForce force) {
    if (!Has(kind)) return;
    FfEffect& effect = g_current->effects[kind];
    effect.force = force;
    ++effect.starts;
    pl_HapticPlay(*effect.number, kWaves[kind], force);
}

// What plays for ever is started only when it changes.
void Hold(FfEffectKind kind, const PlForce& force) {
    if (Has(kind) && g_current->effects[kind].force != force) Start(kind, force);
}

int32_t Limited(int32_t magnitude) { return std::clamp(magnitude, 0, kFullForce); }

PlForce Fading(int32_t magnitude, int32_t duration) {
    return {.magnitude = magnitude, .duration_us = duration, .fade_us = duration == kForever ? 0 : duration};
}

bool PlayerWantsForces() { return GameCfg.force_feedback && profile_Active().controls.force_feedback != 0; }

void Publish() {
    if (g_shared && !g_shared->Bytes().empty()) std::memcpy(g_shared->Bytes().data(), &FfStatus, sizeof FfStatus);
}

void PlayRaisedEvents() {
    if (FfStatus.hit_timer == kFfRaised) ffb_Kick(FfStatus.hit_direction, kHitDuration, FfStatus.hit_strength, true);
    for (const EventKick& kick : kEventKicks) {
        if (FfStatus.*kick.timer == kFfRaised)
            ffb_Kick(static_cast<int32_t>(kick.angle), kick.duration, kick.strength, false);
    }
}

void CountEventsDown(uint32_t ticks) {
    const auto count_down = [&](uint8_t& timer) {
        timer = static_cast<uint8_t>(timer - std::min<uint32_t>(timer, ticks));
    };
    count_down(FfStatus.hit_timer);
    for (const EventKick& kick : kEventKicks) count_down(FfStatus.*kick.timer);
}

int32_t Rumble() {
    return (FfStatus.rumble1 ? 5000 : 0) + (FfStatus.rumble2 ? 1000 : 0) + (FfStatus.rumble3 ? 2000 : 0) +
           math_MulFixRound(FfStatus.rumble_share, 2000);
}

}  // namespace

bool ff_Init() {
    ff_Shutdown();
    const PlPad* pad = joy_Selected();
    if (!pad || !pad->has_forces || !pl_HapticOpen(kSelectedPad)) return false;
    g_prepared = {.id = pad->id};
    for (int kind = 0; kind < kFfEffects; ++kind) g_prepared->effects[kind].number = pl_HapticCreate(kWaves[kind]);
    return ff_SelectDevice(&pad->id);
}

void ff_Shutdown() {
    g_current = nullptr;
    g_prepared.reset();
    pl_HapticClose();
}

bool ff_SelectDevice(const PlPadId* id) {
    ff_UseDevice(id && g_prepared && g_prepared->id == *id ? &*g_prepared : nullptr);
    return g_current != nullptr;
}

void ff_UseDevice(FfDevice* device) { g_current = device; }

void ff_OnActivate(bool inactive) {
    if (!g_current) return;
    pl_HapticPause(inactive);
    if (inactive) return;
    for (const FfEffectKind kind : {kFfSteady, kFfRumble}) Start(kind, g_current->effects[kind].force);
}

void ff_SetConstantForce(int32_t x, int32_t y) {
    x = std::clamp(x, -kFullForce, kFullForce);
    y = std::clamp(y, -kFullForce, kFullForce);
    Hold(kFfSteady, {x, y, Limited(math_Length(x, y)), kForever});
}

void ff_Kick(int32_t x, int32_t y, int32_t duration, bool shake) {
    if (!Has(kFfKick) || !Has(kFfShake)) return;
    const int32_t magnitude = Limited(math_Length(x, y));
    Start(kFfKick, {x, y, magnitude, duration == kForever ? kForever : duration / 2});
    if (shake) Start(kFfShake, Fading(magnitude / 2, duration));
}

void ff_SetRumble(int32_t magnitude) { Hold(kFfRumble, {.magnitude = Limited(magnitude), .duration_us = kForever}); }

void ff_Buzz(int32_t magnitude, int32_t duration) { Start(kFfBuzz, Fading(Limited(magnitude), duration)); }

void ff_StopAll() {
    ff_SetConstantForce(0, 0);
    ff_Kick(0, 0, 0, true);
    ff_SetRumble(0);
    ff_Buzz(0, kForever);
}

void ffb_Init() {
    g_shared.emplace(sys_TitleText, sizeof FfStatus);
    g_frame_tick = g_rumble_tick = 0;
    ffb_Clear();
}

void ffb_Shutdown() { g_shared.reset(); }

void ffb_Clear() {
    FfStatus = {};
    Publish();
    ff_StopAll();
}

void ffb_Frame(uint32_t tick) {
    const uint32_t ticks = tick - std::min(std::exchange(g_frame_tick, tick), tick);  // a new mission counts from 0
    if (ticks == 0) return;
    PlayRaisedEvents();
    Publish();
    CountEventsDown(ticks);

    g_rumble_tick = std::min(g_rumble_tick, tick);
    if (!PlayerWantsForces() || tick - g_rumble_tick < kTicksBetweenRumbles) return;
    g_rumble_tick = tick;
    ff_SetRumble(Rumble());
}

void ffb_Kick(int32_t angle, int32_t duration, int32_t strength, bool shake) {
    if (!PlayerWantsForces()) return;
    // With this factor any strength is the full force, on purpose: without it most would hardly be felt.
    const FixVec3 push = math_AlongYaw(angle, strength * kFixOne);
    ff_Kick(push.y, push.x, duration * 100, shake);
}

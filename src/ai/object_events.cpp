// ai/object_events.cpp
#include "ai/ai_record.h"
#include "ai/event_routines.h"
#include "audio/positional.h"
#include "code/classes/day_phase.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "code/objects/frames.h"
#include "code/objects/hit_points.h"
#include "core/math/geometry.h"
#include "effects/effect_instance.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"
#include "server/rules/scoring.h"
#include "session/session.h"
#include "vehicles/crew.h"
#include "vehicles/wreck.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

using enum DcbFlag;

namespace {

constexpr int32_t kSupportDepth = 10 * kFixOne;
constexpr int32_t kHomeReach = 2 * kFixOne;

// How long until an object thinks again. Nothing depends on the slow ones: a hit calls the routine by itself.
constexpr int32_t kWreckTicks = 1024;
constexpr int32_t kIdleTicks = 1920;
constexpr int32_t kSettleTicks = 32;
constexpr int32_t kLoopTicks = 16;
constexpr int32_t kFuseTicks = 4;
constexpr int32_t kBarrelFuseTicks = 10;

// The class "gnrl" counts in half seconds.
constexpr int32_t kHalfSecond = kTicksPerSecond / 2;

// Destructible things. On the host they go from whole to dead to wrecked; a client is told of the end.

enum class Stage { kWhole, kStruck, kDead, kWrecked };

Stage StageOf(const DCB& object) {
    if (object.flags.Has(kHusk)) return Stage::kWrecked;
    if (object.flags.Has(kDead)) return Stage::kDead;
    return object.hit_points <= 0 ? Stage::kStruck : Stage::kWhole;
}

void FindSupport(DCB& object) {
    if (!object.parent)
        object.parent = los_NearestHit(object.loc.pos, object.loc.pos - FixVec3{0, 0, kSupportDepth}, &object);
}

void Mark(DCB& object, FlagSet<DcbFlag> flags, int32_t think_ticks) {
    dcb_MarkDestroyed(object, flags);
    object.think_timer = think_ticks;
}

void Kill(DCB& object, FlagSet<DcbFlag> flags, int32_t think_ticks) {
    object.death_tick = 0;
    Mark(object, flags, think_ticks);
    server_ScoreWithUpdate(object, object.killer);
}

void AnnounceWreck(DCB& object, int32_t think_ticks) {
    server_SendPlayerState(object, kWholeObject);
    Mark(object, kHusk, think_ticks);
}

void ShowDestruction(DCB& object) {
    sfx_Play3DFar(object.loc.pos, object.def->sounds.death.set, &object);
    if (const int32_t effect = object.def->effects.death.effect; effect != 0)
        ptl_SpawnEffectAt(object.loc.pos, effect, &object);
}

void BreakOnClient(DCB& object, int32_t think_ticks) {
    Mark(object, {kDead, kHusk}, think_ticks);
    ShowDestruction(object);
}

// "gnrc": it blows up as a vehicle does.
void ThinkAsExploding(DCB& object, ThinkEvent event, const ObjectHit&) {
    if (!NetGame.is_host) {
        if (event != ThinkEvent::kDestroyed) return;
        aiveh_Wreck(object);
        return Mark(object, {kDead, kHusk}, kWreckTicks);
    }
    switch (StageOf(object)) {
        case Stage::kWhole: object.think_timer = 32 * kHalfSecond; break;
        case Stage::kStruck: Kill(object, kDead, kFuseTicks); break;
        case Stage::kDead:
            aiveh_Wreck(object);
            AnnounceWreck(object, kSettleTicks);
            break;
        case Stage::kWrecked: object.think_timer = kWreckTicks; break;
    }
}

// "gnrl": it breaks at once, and may have seats.
void ThinkAsBreaking(DCB& object, ThinkEvent event, const ObjectHit&) {
    aiveh_FreeVacatedSeats(object);
    const Stage stage = StageOf(object);
    if (stage == Stage::kWrecked) {
        object.think_timer = 32 * kHalfSecond;
    } else if (!NetGame.is_host) {
        if (event == ThinkEvent::kDestroyed) BreakOnClient(object, 32 * kHalfSecond);
    } else if (stage == Stage::kDead) {
        AnnounceWreck(object, kHalfSecond);
    } else if (stage == Stage::kStruck) {
        Kill(object, {kDead, kHusk}, kSettleTicks);
        ShowDestruction(object);
        server_SendPlayerState(object, kWholeObject);
    } else {
        object.think_timer = 60 * kHalfSecond;
    }
}

void Hum(DCB& object) {
    const SoundSet* loop = object.def->sounds.loops[0].set;
    if (loop)
        sfx_PlayAttachedEx(object, loop,
                           {.position = object.loc.pos, .velocity = object.vel, .lifetime = 2 * kLoopTicks});
    object.think_timer = loop ? kLoopTicks : kIdleTicks;
}

// "gnl2": a machine, which hums until it blows up.
void ThinkAsMachine(DCB& object, ThinkEvent event, const ObjectHit&) {
    if (!NetGame.is_host) {
        if (event == ThinkEvent::kDestroyed) BreakOnClient(object, kWreckTicks);
        if (!object.flags.Has(kDead)) return Hum(object);
        object.think_timer = kWreckTicks;
        return;
    }
    switch (StageOf(object)) {
        case Stage::kWhole: Hum(object); break;
        case Stage::kStruck:
            Kill(object, kDead, kSettleTicks);
            ShowDestruction(object);
            break;
        case Stage::kDead:
            server_SendBlastEvent(object);
            AnnounceWreck(object, kSettleTicks);
            break;
        case Stage::kWrecked: object.think_timer = kWreckTicks; break;
    }
}

// "brrl": it blows up and is gone. Nobody scores.
void ThinkAsBarrel(DCB& object, ThinkEvent, const ObjectHit&) {
    if (!NetGame.is_host) return;
    const Stage stage = StageOf(object);
    if (stage == Stage::kWhole) {
        object.think_timer = kIdleTicks;
    } else if (stage == Stage::kStruck) {
        Mark(object, kDead, kBarrelFuseTicks);
    } else {
        server_SendBlastEvent(object);
        server_RemoveObject(&object);
    }
}

// Capture flags

bool IsAtHome(const DCB& flag) {
    if (!flag.placement_rec) return true;
    const FixVec3 way = flag.placement_rec->home - flag.loc.pos;
    return math_FlatLength(way) < kHomeReach && math_Abs(way.z) < kHomeReach;
}

// On a vehicle it counts as lying about, however that moves.
bool LiesAbout(const DCB& flag) {
    const bool on_vehicle = flag.parent && (!flag.parent->def || dcb_IsVehicle(*flag.parent));
    const bool idle = flag.loc.pos.x == flag.flag_x && flag.loc.pos.y == flag.flag_y && !flag.holder;
    return (on_vehicle || idle) && !IsAtHome(flag);
}

void GoHome(DCB& flag) {
    dcb_ReturnToPlacement(flag);
    server_NotifyKindDestroyed(flag);
}

void ThinkAsFlag(DCB& flag, ThinkEvent event, const ObjectHit& hit) {
    if (!NetGame.is_host) return aifn_Park(flag, event, hit);
    flag.flag_ticks = LiesAbout(flag) ? flag.flag_ticks - 1 : dcb_FlagReturnTicks();
    if (flag.flag_ticks < 1) GoHome(flag);

    flag.flag_x = flag.loc.pos.x;
    flag.flag_y = flag.loc.pos.y;
    // Only the flag of the host's own side follows its carrier, on purpose. It shows nowhere: whoever looks for a
    // carried flag looks for its carrier.
    if (flag.holder && LocalPlayer.dcb && LocalPlayer.dcb->team == flag.team) {
        flag.loc.pos = {flag.holder->loc.pos.x, flag.holder->loc.pos.y, flag.loc.pos.z};
    }
    flag.think_timer = kTicksPerSecond;
}

}  // namespace

void worldobj_SelectStateValues(DCB& object, ThinkEvent event, const ObjectHit&) {
    if (event != ThinkEvent::kThink || !object.def || !object.def->sounds.has_shots) return;
    const ItemShot& shot = object.def->sounds.shots[worldobj_TimeOfDayPhase(object).phase];
    const GpmUserpoint* point = dcb_Userpoint(dcb_Model(object), object.def->sound_point);
    sfx_Play3DFar(point ? math_TransformPoint(dcb_CurrentMatrix(object), point->position) : object.loc.pos, shot.set,
                  &object);
    object.think_timer = shot.min_interval + math_MulFixRound(ai_Rand16(), shot.max_interval - shot.min_interval);
}

void aifn_RegisterWorldObjects() {
    aifn_Register("envs", {worldobj_SelectStateValues});
    aifn_Register("gnrc", {ThinkAsExploding, FindSupport});
    aifn_Register("gnrl", {ThinkAsBreaking, FindSupport});
    aifn_Register("gnl2", {ThinkAsMachine, FindSupport});
    aifn_Register("brrl", {ThinkAsBarrel, FindSupport});
    aifn_Register("flag", {ThinkAsFlag});
}
